#pragma once
#include "engine/objects/component.h"

// Components that switch other objects on and off. Those that only content uses are in the .cpp.

// Activates and deactivates objects once, after a delay.
class ObjectActivator : public Component {
public:
    Ref<SceneObject> activatedObject;
    std::vector<Ref<SceneObject>> activatedObjects, deactivatedObjects;
    float delay = 0; // seconds; 0 acts before anything starts
    bool autoDestroy = false;
    FIELDS(activatedObject, activatedObjects, deactivatedObjects, delay, autoDestroy)

    void Created() override;
    void Update() override;

private:
    void Activate();
};

// Activates an object once this one has been active for a while, and deactivates it together with this one.
class EnableObjectAfterTime : public Component {
public:
    float timeToEnable = 0.3f; // seconds
    Ref<SceneObject> objectToEnable;
    FIELDS(timeToEnable, objectToEnable)

    void Update() override;
    void Disabled() override;
};
