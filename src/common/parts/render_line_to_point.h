#pragma once
#include "engine/objects/component.h"

// A line from its object to another one, such as the beam that ties a shield to its drone.
class RenderLineToPoint : public Component {
public:
    Ref<SceneObject> targetTransform;
    FIELDS(targetTransform)

    void DestroyMe(); // thins the line out; also happens when the target is gone

    void Update() override;

private:
    void ThinOut();

    bool isBeingDestroy = false;
};
