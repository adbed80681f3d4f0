// Small components beside a flyer that only content names.
#include "common/current.h"
#include "common/layers.h"
#include "enemies/flying_object.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "engine/physics/flying_agent.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "hero/platformer_character_2d.h"

// Rooms place most enemies on the ground, but a flyer's origin is its middle. This lifts it before it starts.
class StartsAboveGround : public Component {
public:
    float height = 2.5f; // under a low ceiling it takes the middle
    float descent = 0;   // units from which it comes down, if it has to lie on the ground until it rises
    FIELDS(height, descent)

    void Start() override {
        const Vec2 probe = Vec2(Position()) + Vec2{0, kProbeHeight};
        const RayHit ground = Physics::Ray(probe, {0, -1}, kProbeHeight + height + descent, kGround);
        if (ground.distance == 0) return;
        const RayHit ceiling = Physics::Ray(probe, {0, 1}, 2 * height, kWalls);
        const float rise = ceiling ? std::min(height, (ground.distance + ceiling.distance) / 2) : height;
        SetPosition({probe.x, ground.point.y + rise, Position().z});
    }

private:
    static constexpr float kProbeHeight = 1; // clear of any bump in the ground
};
COMPONENT(StartsAboveGround, Order{order::kDamageModel - 1})

// Near a hero a wasp flies faster, and looks and sounds angry.
class W03WaspActionControl : public Component, public IOnChangeIsFrozen {
public:
    float normalSpeed = 10, closeToPlayerAttackSpeed = 20;
    Ref<SoundEventEmitter> flyNormalSound, flyFastSound; // optional; each plays while its object is active
    FIELDS(normalSpeed, closeToPlayerAttackSpeed, flyNormalSound, flyFastSound)
    NEEDS("parameters: Attack?")

    void Start() override {
        animator = GetComponentInChildren<Animator>();
        flyingObject = GetComponent<FlyingObject>();
    }

    void Update() override {
        const bool isNear = IsHeroWithin(flyingObject->followPlayerRadius, Position());
        animator->SetBool("Attack", isNear);
        flyingObject->agent->maxSpeed = isNear ? closeToPlayerAttackSpeed : normalSpeed;
        if (flyFastSound) flyFastSound->Object().SetActive(isNear);
        if (flyNormalSound) flyNormalSound->Object().SetActive(!isNear);
    }

    // In ice it falls, and needs to be solid to land.
    void OnChangeIsFrozen(bool isFrozen) override { GetComponent<Collider>()->isTrigger = !isFrozen; }

private:
    Ref<Animator> animator;
    Ref<FlyingObject> flyingObject;
};
COMPONENT(W03WaspActionControl)

// Gives each flyer its own speed and distance, so that a group spreads out. The upper whole numbers are never drawn.
class RandomFlyingModifier : public Component {
public:
    int minSpeed = 12, maxSpeed = 19;
    int minplayerDistance = 13, maxPlayerDistance = 20;
    float minAccelerationRate = 2, maxAccelerationRate = 5;
    float minDecelerationRateRate = 1, maxDecelerationRateRate = 3;
    int minExtraSpeed = 44, maxExtraSpeed = 57; // of a wasp near the hero
    FIELDS(minSpeed, maxSpeed, minplayerDistance, maxPlayerDistance, minAccelerationRate, maxAccelerationRate,
           minDecelerationRateRate, maxDecelerationRateRate, minExtraSpeed, maxExtraSpeed)

    void Start() override {
        FlyingObject& flyer = *GetComponent<FlyingObject>();
        flyer.agent->maxSpeed = float(Random(minSpeed, maxSpeed));
        flyer.minimumPlayerDistance = float(Random(minplayerDistance, maxPlayerDistance));
        flyer.agent->accelerationRate = Random(minAccelerationRate, maxAccelerationRate);
        flyer.agent->decelerationRate = Random(minDecelerationRateRate, maxDecelerationRateRate);
        if (const Ref<W03WaspActionControl> wasp = GetComponent<W03WaspActionControl>()) {
            wasp->normalSpeed = float(Random(minSpeed, maxSpeed));
            wasp->closeToPlayerAttackSpeed = float(Random(minExtraSpeed, maxExtraSpeed));
        }
    }
};
COMPONENT(RandomFlyingModifier)

// Points its object along the velocity of its body.
class RotateTowardsMovementDirection : public Component {
public:
    void Start() override { Update(); }
    void Update() override {
        const Vec2 velocity = GetComponent<Body>()->velocity;
        if (velocity != Vec2()) Object().SetWorldRotation(Rotation(velocity.Angle()));
    }
};
COMPONENT(RotateTowardsMovementDirection)

// Shows a picture that would be upside down upright and mirrored. It belongs on a child of what turns.
class RotateUpwards : public Component {
public:
    void LateUpdate() override {
        const float angle = Object().WorldRotation().Signed();
        if (std::abs(angle) <= 90) return;
        const Vec3 scale = Object().LocalScale();
        Object().SetLocalScale({-scale.x, scale.y, scale.z});
        Object().SetWorldRotation(Rotation(angle + 180));
    }
};
COMPONENT(RotateUpwards)
