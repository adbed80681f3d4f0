#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

class Animator;
class Body;
class FlippableObject;
class FlyingAgent;
class ParticleSystem;
class PlatformerCharacter2D;

// The push that a flyer gets from a hit. It fades within a quarter of a second.
class HitKnockback : public Component {
public:
    Vec2 externalHitVelocity; // as it was at the hit
    float timeSinceWasHit = 0;

    void Add(Vec2 push); // adds to the rest of the previous push

    void FixedUpdate() override;

private:
    Vec2 Faded() const;
};

// For a component beside a FlyingObject that charges along a straight line. It tilts the figure itself.
class ICharger {
public:
    virtual ~ICharger() = default;
    virtual bool HasOwnDestination() const = 0;
    virtual bool HasClearLine() const = 0; // without one the flyer keeps approaching, however near it is
};

// Steers an enemy that flies: it roams until it sees a hero, then follows at a distance. Its origin is its middle. The
// FlyingAgent beside it does the moving. An attack that moves the flyer itself calls SetSteering(false) first.
class FlyingObject : public Component,
                     public IOnDamage,
                     public IOnChangeIsFrozen,
                     public IOnChangeIsPoison,
                     public IDisableOnFreeze,
                     public IDisableOnStun {
public:
    float rotateToDirectionFactor = 0; // 1 points the figure along its way
    bool flipToMovementDirection = true;
    float seePlayerRadius = 30;
    float followPlayerRadius = 15; // this near, a chase goes on behind walls
    bool isFollowingPlayer = false;
    Ref<ParticleSystem> particleOnSee; // a template, shown when a chase begins
    Ref<SceneObject> particleOnSeeTransform;
    float minimumPlayerDistance = 3;
    int idleMass = 20, activeMass = 200; // of the agent
    bool fallIfFrozen = true;
    bool alwaysGoToPlayer = false; // also follows a hero that it cannot see
    bool ignoreCollision = false;  // flies through rock; needs a FollowPlayerFlyingAgent
    FIELDS(rotateToDirectionFactor, flipToMovementDirection, seePlayerRadius, followPlayerRadius, isFollowingPlayer,
           particleOnSee, particleOnSeeTransform, minimumPlayerDistance, idleMass, activeMass, fallIfFrozen,
           alwaysGoToPlayer, ignoreCollision)

    Ref<FlyingAgent> agent;
    Ref<PlatformerCharacter2D> player; // the nearest living hero
    Ref<FlippableObject> flippableObject;
    Ref<Animator> animator; // its object is what gets tilted
    Ref<HitKnockback> hitKnockback;

    void SetSteering(bool steers); // switches this component and its agent
    void SetFlying(bool flies);    // the same, and false also lets it fall
    void Move(Vec2 step);          // slides along rock, unless it may fly through it
    // Moves away from a hero. `pace` is units in a sixtieth of a second, sideways and upward.
    void StepBack(const PlatformerCharacter2D& hero, Vec2 pace);

    float CalculateRotation(Vec2 direction) const; // the figure's tilt for this direction, in degrees
    void RotateTowardsDirection(Vec2 direction);
    void RotateTowardsDirection(float angle, float speed); // by `speed` degrees at most

    void Created() override;
    void Start() override;
    void Update() override;
    void Disabled() override;
    void OnDamage() override;
    void OnChangeIsFrozen(bool value) override;
    void OnChangeIsPoison(bool isPoisoned) override;

private:
    void StopForGood();
    void Steer();
    void Float();
    void FaceItsWay();
    void AdaptToCamouflage();
    void ChaseOrRoam();
    bool IsNearEnoughToSee(float distance) const;
    bool KeepsTrack(float distance) const;
    bool MustFollow() const;
    bool HasClearLineToHero() const;
    void Follow(float distance, bool isLineClear);
    bool CanAttackAlong(bool isLineClear) const;
    void GiveWayToHero(float distance);
    void ChoosePointOnCircle();
    void Approach();
    void Explore();
    void ChooseExplorationPoint();

    Ref<Body> body;
    Vec2 explorationPoint;
    float damageTakenTime = 0;            // seconds left of the chase that a hit began
    float acceleration = 0, maxSpeed = 0; // of the agent, before it was poisoned
    bool saveBeforePoison = false, initalAlwaysGoToPlayerValue = false;
    bool isInRange = false; // a free flyer holds its place on the circle around the hero
};
