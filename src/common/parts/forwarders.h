#pragma once
#include "engine/ui/ui_events.h"

struct Collision;

// Interfaces for events that a component forwards to another. Implement one beside Component to receive them.

class IMyPointerClickHandler { // called by a ClickableObject
public:
    virtual ~IMyPointerClickHandler() = default;
    virtual void OnPointerClick(const Ref<SceneObject>& clickedObject, const Pointer& eventData) = 0;
};

class ICollisionReceiver { // called by a CollisionProxy
public:
    virtual ~ICollisionReceiver() = default;
    virtual void CollisionEntered(const Collision& collision) = 0;
    virtual void TriggerEntered(const Ref<Collider>& other) = 0;
};

class IAnimationEventListener { // called by an AnimationEventForwarder
public:
    virtual ~IAnimationEventListener() = default;
    virtual void ReceiveEvent(const std::string& eventName) = 0;
};
