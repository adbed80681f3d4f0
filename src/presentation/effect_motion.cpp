#include "engine/animation/animator.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"
#include "presentation/move_comic_to_target_position.h"

namespace {
Vec3 PointOnWay(Vec3 from, Vec3 to, float part) {
    return from + (to - from) * part;
}
}

// Glides to its place beside its parent after the delay, and slows down before it gets there.
void MoveComicToTargetPosition::Update() {
    time += Time::Delta();
    const bool isThere = time > totalTime + delay;
    const float eased = (1 - std::cos(kPi * std::max(0.f, time - delay) / totalTime)) / 2;
    Object().SetLocalPosition(isThere ? targetOffset : PointOnWay(initialPosition, targetOffset, eased));
}

// Flies from something that may move to a fixed place.
class MoveObjectFromTo : public Component {
public:
    Vec3 targetPosition;
    bool destroyWhenReachTarget = false;
    float timeToDestroy = 1.5f; // seconds for its trail to fade
    Ref<SceneObject> source;
    float time = 0, speedModifier = 1;
    FIELDS(targetPosition, destroyWhenReachTarget, timeToDestroy, source, speedModifier)

    void Update() override {
        const bool isThere = (Position() - targetPosition).Length() < kNear;
        if (!source || (destroyWhenReachTarget && isThere)) End();
        time += Time::Delta() * speedModifier;
        if (source) SetPosition(PointOnWay(source->Position(), targetPosition, std::clamp(time, 0.f, 1.f)));
    }

private:
    static constexpr float kNear = 1;

    void End() {
        if (const Ref<ParticleSystem> trail = GetComponent<ParticleSystem>()) trail->Stop();
        Destroy(Object(), timeToDestroy);
        SetEnabled(false);
    }
};

class GrowWithTime : public Component {
public:
    float growTime = 1; // seconds to its full size
    FIELDS(growTime)

    void Start() override {
        initialScale = Object().LocalScale();
        Object().SetLocalScale({});
    }
    void Update() override {
        lifeTime += Time::Delta();
        const float part = growTime > 0 ? std::min(1.f, lifeTime / growTime) : 1;
        Object().SetLocalScale(initialScale * part);
    }

private:
    Vec3 initialScale;
    float lifeTime = 0;
};

// Makes a copy of its template once, when the animator comes into the state.
class InstantiateOnAnimatorState : public Component {
public:
    Ref<SceneObject> prefabToInstantiate, positionToSpawn;
    std::string animatorStateName;
    Ref<Animator> animator;
    int animatorLayer = 0;
    FIELDS(prefabToInstantiate, positionToSpawn, animatorStateName, animator, animatorLayer)

    void Update() override {
        const bool isInState = animator->IsIn(animatorStateName, animatorLayer);
        if (isInState && !wasInState && !done) {
            Instantiate(prefabToInstantiate, positionToSpawn->Position());
            done = true;
        }
        wasInState = isInState;
    }

private:
    bool wasInState = false, done = false;
};

class SetObjectZ : public Component {
public:
    float newZ = 0;
    FIELDS(newZ)

    void Created() override { SetPosition({Position().x, Position().y, newZ}); }
};

class SetParticleSortingLayer : public Component {
public:
    std::string sortingLayerName;
    FIELDS(sortingLayerName)

    void Start() override { GetComponent<ParticleSystem>()->sortingLayer = Asset<SortingLayer>(sortingLayerName); }
};

// Pictures are flat: turned about x or y they look narrower, and mirrored from a quarter turn on.
class SetRotation : public Component {
public:
    Vec3 rotation; // degrees about each axis
    FIELDS(rotation)

    void Start() override {
        const Vec3 scale = Object().LocalScale();
        const float width = std::cos(rotation.y * kDegrees), height = std::cos(rotation.x * kDegrees);
        Object().SetLocalScale({scale.x * width, scale.y * height, scale.z});
        Object().SetWorldRotation(Rotation(rotation.z));
    }
};

COMPONENT(MoveComicToTargetPosition)
COMPONENT(MoveObjectFromTo)
COMPONENT(GrowWithTime)
COMPONENT(InstantiateOnAnimatorState)
COMPONENT(SetObjectZ)
COMPONENT(SetParticleSortingLayer)
COMPONENT(SetRotation)
