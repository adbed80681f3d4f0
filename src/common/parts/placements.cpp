#include "common/parts/store_velocity_on_disable.h"
#include "enemies/paths/follow_path.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"

// Small components that place, turn or move things in a room or on a screen.

// Hangs itself on an object of that name, wherever that is.
class AttachToObject : public Component {
public:
    std::string objectName;
    FIELDS(objectName)

    void Start() override { Object().SetParent(FindObject(objectName)); }
};

// Turns all the time, in a pause too.
class AutoRotate : public Component {
public:
    float degreesPerSecond = 180;
    FIELDS(degreesPerSecond)

    void Update() override {
        float degrees = Object().LocalRotation().Degrees() + degreesPerSecond * Time::UnscaledDelta();
        Object().SetLocalRotation(Rotation(degrees));
    }
};

class DontDestroyOnLoadScript : public Component {
public:
    void Created() override { KeepAcrossScenes(Object()); }
};

// Makes several of the same kind look less alike.
class RandomModification : public Component {
public:
    bool flipX = false;
    float minScale = 0.8f, maxScale = 1;
    FIELDS(flipX, minScale, maxScale)

    void Start() override {
        Vec3 scale = Object().LocalScale();
        if (flipX) scale.x = scale.x * float(Random(0, 2)) == 0 ? -1 : 1;
        Object().SetLocalScale(scale * Random(minScale, maxScale));
    }
};

class Reposition : public Component {
public:
    Vec3 offset;
    FIELDS(offset)

    void Start() override { SetPosition(Position() + offset); }
};

// Whoever comes back into a room finds saws and enemies at the start of their way.
class RestoreToInitialPathPosition : public Component {
public:
    void Start() override { followPath = GetComponent<FollowPath>(); }
    void Enabled() override {
        if (!followPath || !followPath->_currentPoint) return;
        SetPosition(followPath->StartPoint);
        *followPath->_currentPoint = followPath->Path->GetPathEnumerator();
        followPath->_currentPoint->MoveNext();
    }

private:
    Ref<FollowPath> followPath;
};

void StoreVelocityOnDisable::Enabled() {
    if (velocity) GetComponent<Body>()->velocity = *velocity;
}

COMPONENT(AttachToObject)
COMPONENT(AutoRotate)
COMPONENT(DontDestroyOnLoadScript)
COMPONENT(RandomModification)
COMPONENT(Reposition)
COMPONENT(RestoreToInitialPathPosition)
COMPONENT(StoreVelocityOnDisable)
