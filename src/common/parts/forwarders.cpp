#include "common/parts/forwarders.h"

#include "common/object_pool.h"
#include "engine/animation/animator.h"
#include "engine/input/input.h"
#include "engine/physics/collider.h"
#include "engine/scratch.h"
#include "engine/ui/selectable.h"

// Tells somebody else that it was clicked.
class ClickableObject : public Component, public ClickHandler {
public:
    Ref<SceneObject> listener;
    FIELDS(listener)

    void Clicked(const Pointer& pointer) override {
        if (!listener) return;
        if (Ref<IMyPointerClickHandler> handler = listener->GetComponent<IMyPointerClickHandler>())
            handler->OnPointerClick(Object(), pointer);
    }
};

// Lets a part be hit in the place of the whole.
class CollisionProxy : public Component {
public:
    Ref<SceneObject> receiver;
    FIELDS(receiver)

    void Collided(const Collision& collision) override {
        if (Ref<ICollisionReceiver> whole = Receiver()) whole->CollisionEntered(collision);
    }
    void TriggerEntered(const Ref<Collider>& other) override {
        if (Ref<ICollisionReceiver> whole = Receiver()) whole->TriggerEntered(other);
    }

private:
    Ref<ICollisionReceiver> Receiver() const {
        return receiver ? receiver->GetComponent<ICollisionReceiver>() : nullptr;
    }
};

// Brings the events of an animation to the machine that waits for them, which sits beside the figure or above it.
class AnimationEventForwarder : public Component, public AnimationEvents {
public:
    bool eventListenerInTopParent = false;
    FIELDS(eventListenerInTopParent)

    void Start() override {
        // Above the top of an enemy is the room, whose other enemies must not hear its events.
        const Ref<SceneObject> parent = GetComponent<PrefabInfo>() ? nullptr : Object().Parent();
        listenersList = (parent ? *parent : Object()).GetComponentsInChildren<IAnimationEventListener>();
        if (!eventListenerInTopParent) return;
        for (Ref<SceneObject> object = Object(); object; object = object->Parent())
            if (object->IsActive())
                for (const auto& listener : object->GetComponents<IAnimationEventListener>())
                    listenersList.push_back(listener);
    }
    void AnimationEvent(const std::string& text) override { SendEvent(text); }
    void SendEvent(const std::string& eventName) {
        Scratch<Ref<IAnimationEventListener>> listeners;
        listeners.assign(listenersList.begin(), listenersList.end());
        for (const Ref<IAnimationEventListener>& listener : listeners)
            if (listener) listener->ReceiveEvent(eventName);
    }
    OPERATIONS(SendEvent)

private:
    std::vector<Ref<IAnimationEventListener>> listenersList;
};

// Answers the second mouse button, for the few things that it does in menus.
class OnRightMouseButtonClick : public Component, public HoverHandler {
public:
    std::vector<Binding> OnRMBClick;
    bool isOverObject = false;
    FIELDS(OnRMBClick, isOverObject)

    void PointerEntered(const Pointer&) override { isOverObject = true; }
    void PointerLeft(const Pointer&) override { isOverObject = false; }
    void Update() override {
        Ref<Button> button = GetComponent<Button>();
        if (isOverObject && Input::WasMousePressed(1) && (!button || button->IsInteractable()))
            CallAll(OnRMBClick, *this);
    }
};

COMPONENT(ClickableObject)
COMPONENT(CollisionProxy)
COMPONENT(AnimationEventForwarder)
COMPONENT(OnRightMouseButtonClick)
