#pragma once
#include "engine/objects/component.h"

// Things that switch others on and off. Others of their kind stand in the .cpp, because only content names them.

// Once, after a delay. The one in a room's scene also finishes the room when its page is loaded.
class ObjectActivator : public Component {
public:
    Ref<SceneObject> activatedObject;
    std::vector<Ref<SceneObject>> activatedObjects, deactivatedObjects;
    float delay = 0; // seconds; 0 acts before anything starts
    bool autoDestroy = false;
    FIELDS(activatedObject, activatedObjects, deactivatedObjects, delay, autoDestroy)

    void Created() override;
    void Start() override;
    void Update() override;

private:
    void Activate();
};

// After its own object has been active for a while, and only as long as that is.
class EnableObjectAfterTime : public Component {
public:
    float timeToEnable = 0.3f; // seconds
    Ref<SceneObject> objectToEnable;
    FIELDS(timeToEnable, objectToEnable)

    void Update() override;
    void Disabled() override;
};
