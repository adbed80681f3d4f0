#pragma once
#include "engine/objects/component.h"

// Moves the main camera softly after the hero, and never shows what is outside the room.
class CameraController : public Component {
public:
    static constexpr int baseCameraDistance = 15; // in rooms; fights are seen from farther away

    void LevelStart();                             // off outside of rooms
    void SetCameraDistance(float, float, float) {} // there are no other distances yet

    void Start() override;
    void LateUpdate() override;
    void Destroyed() override;

private:
    void FindBorders();
    void Place();

    Rect borders_;
    Vec2 at_, last_;
    float ahead_ = 0, height_ = 0;
};
