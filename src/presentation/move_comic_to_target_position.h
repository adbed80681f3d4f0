#pragma once
#include "engine/objects/component.h"

// Slides a comic book to its place on the desk, once it is switched on.
class MoveComicToTargetPosition : public Component {
public:
    Vec3 targetOffset; // where it ends, in its parent
    float totalTime = 1.7f, delay = 0.5f;
    FIELDS(targetOffset, totalTime, delay)

    void Start() override { initialPosition = Object().LocalPosition(); }
    void Update() override;

private:
    Vec3 initialPosition;
    float time = 0;
};
