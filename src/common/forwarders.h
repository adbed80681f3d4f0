#pragma once
#include "engine/ui/ui_events.h"

struct Collision;

// What some components of content pass on to others. To be told, implement one of these beside Component.

class IMyPointerClickHandler { // by a ClickableObject
public:
    virtual ~IMyPointerClickHandler() = default;
    virtual void OnPointerClick(const Ref<SceneObject>& clickedObject, const Pointer& eventData) = 0;
};

class ICollisionReceiver { // by a CollisionProxy
public:
    virtual ~ICollisionReceiver() = default;
    virtual void CollisionEntered(const Collision& collision) = 0;
    virtual void TriggerEntered(const Ref<Collider>& other) = 0;
};

class IAnimationEventListener { // by an AnimationEventForwarder
public:
    virtual ~IAnimationEventListener() = default;
    virtual void ReceiveEvent(const std::string& eventName) = 0;
};
