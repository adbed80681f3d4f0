#include "common/parts/activators.h"

#include "enemies/paths/follow_path.h"
#include "engine/time.h"

void ObjectActivator::Created() {
    if (delay == 0) Activate();
}

void ObjectActivator::Update() {
    const bool hasActed = delay <= 0; // without a delay Created has done it
    if (hasActed) return;
    delay -= Time::Delta();
    if (delay <= 0) Activate();
}

void ObjectActivator::Activate() {
    if (activatedObject) activatedObject->SetActive(true);
    for (const Ref<SceneObject>& object : activatedObjects)
        if (object) object->SetActive(true);
    for (const Ref<SceneObject>& object : deactivatedObjects)
        if (object) object->SetActive(false);
    if (autoDestroy) Destroy(Object());
}

void EnableObjectAfterTime::Update() {
    timeToEnable -= Time::Delta();
    if (timeToEnable < 0) objectToEnable->SetActive(true);
}

// The object goes back to its pool. Whoever takes it from there enables this component anew, and may set another time.
void EnableObjectAfterTime::Disabled() {
    constexpr float kNextTime = 0.7f; // seconds
    if (objectToEnable) objectToEnable->SetActive(false);
    SetEnabled(false);
    timeToEnable = kNextTime;
}

// Switches on one group after the other, once.
class ObjectSequenceActivator : public Component {
public:
    struct SequenceList {
        std::vector<Ref<SceneObject>> list;
        FIELDS(list)
    };
    std::vector<SequenceList> sequenceActivatorList;
    float timeBetweenActivation = 0, actualTimeBetweenActivation = 0; // seconds
    int iSequence = 0;                                                // the next group
    bool forceFirstActivation = false;                                // without waiting
    FIELDS(sequenceActivatorList, timeBetweenActivation, actualTimeBetweenActivation, iSequence, forceFirstActivation)

    void Start() override { actualTimeBetweenActivation = 0; }
    void Update() override {
        actualTimeBetweenActivation += Time::Delta();
        if (iSequence >= int(sequenceActivatorList.size())) return;
        if (actualTimeBetweenActivation < timeBetweenActivation && !forceFirstActivation) return;
        forceFirstActivation = false;
        actualTimeBetweenActivation = 0;
        for (const Ref<SceneObject>& object : sequenceActivatorList[size_t(iSequence++)].list) object->SetActive(true);
    }
};

// Keeps other objects off for as long as its own is on.
class DisableOthersWhileActive : public Component {
public:
    std::vector<Ref<SceneObject>> disabledObjects, actuallyDisabledObjects;
    FIELDS(disabledObjects, actuallyDisabledObjects)

    void Update() override {
        for (const Ref<SceneObject>& object : disabledObjects) {
            if (!object || !object->IsActiveSelf()) continue;
            object->SetActive(false);
            if (std::ranges::find(actuallyDisabledObjects, object) == actuallyDisabledObjects.end())
                actuallyDisabledObjects.push_back(object);
        }
    }
    void Disabled() override {
        for (const Ref<SceneObject>& object : std::exchange(actuallyDisabledObjects, {}))
            if (object) object->SetActive(true);
    }
};

// Shows a part only if its owner has another component: the rail is there only below an enemy that moves on it.
class EnableIfHasComponent : public Component {
public:
    CLASS_ENUM(ComponentType, FollowPath)
    ComponentType componentType = ComponentType::FollowPath;
    Ref<SceneObject> targetObject;
    FIELDS(componentType, targetObject)

    void Start() override {
        Object().SetActive(componentType == ComponentType::FollowPath && targetObject->GetComponent<::FollowPath>());
    }
};

COMPONENT(ObjectActivator, Order{order::kSceneActivator})
COMPONENT(EnableObjectAfterTime)
COMPONENT(ObjectSequenceActivator)
COMPONENT(DisableOthersWhileActive)
COMPONENT(EnableIfHasComponent)
