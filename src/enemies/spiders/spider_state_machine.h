#pragma once
#include "common/types/damage_callbacks.h"
#include "enemies/shooters/aiming.h"
#include "enemies/spiders/spider_paths.h"
#include "enemies/state_machine_component.h"

class Animator;
class Body;
class DamageableObjectEnemy;
class FlippableObject;

// Walks over floors, walls and ceilings on the loops of SpiderPaths, and leaps at a hero or to another surface. Both
// devices let it walk; only the host decides its leaps and landings.
class SpiderStateMachine : public StateMachineComponent,
                           public IDisableOnFreeze,
                           public IOnDamage,
                           public IDisableOnStun,
                           public IOnChangeIsFrozen {
public:
    Ref<SoundTrigger> jumpSoundTrigger;
    float attackPlayerDistance = 25;
    float walkingSpeed = 5;
    Ref<Animator> animator;       // it takes off when the state Jump begins, so the way there is its warning
    Ref<SceneObject> bottomPoint; // leaps are predicted from here
    Ref<Collider> airCollider;    // solid, and on only in the air; without one, its own box
    bool neverAttackPlayer = false;
    bool isBlockedByDamage = true; // a hit makes it pause, unless it is an elite
    bool canJumpRandomly = false;  // although it never attacks
    FIELDS(jumpSoundTrigger, attackPlayerDistance, walkingSpeed, animator, bottomPoint, airCollider, neverAttackPlayer,
           isBlockedByDamage, canJumpRandomly)
    NEEDS("animator states: Jump", "animator parameters: Jump Move? Fall?")

    bool CanAttackPlayer(); // a spider that doesn't see its target takes another one

    // What the host has decided. A loop or vertex that doesn't exist is ignored.
    void Leap(Vec2 velocity, bool facingRight);
    void ShiftStateWandering(int pathIndex, int targetVertex, bool facingRight, Vec2 place);

    void Start() override;
    void Update() override;
    void Disabled() override;
    void Collided(const Collision& collision) override;
    void OnDamage() override;
    void OnChangeIsFrozen(bool isFrozen) override;

private:
    struct StateLanding;
    struct StateJumping;
    struct StateWandering;
    struct Touch {
        Ref<Collider> rock;
        Vec2 normal;
    };

    bool HasStarted() const { return wandering != nullptr; }
    void FindParts();
    void AddStates();
    void SnapToNearestSurface();
    void WalkOnFrom(Vec2 place, int pathIndex, int targetVertex, bool facingRight);
    void RetryContact();
    void RotateTowardsMoveDirection(float rotationSpeed);
    void ClearLandingAnimationState();
    Vec2 Target() const;
    bool SeesTargetWithin(float distance) const;

    Aiming::Hero player;
    Ref<FlippableObject> flippableObject;
    Ref<Body> rigidbody;
    Ref<DamageableObjectEnemy> damageableObject;
    Ref<SpiderPaths> spiderPaths;
    StateLanding* landing = nullptr;
    StateWandering* wandering = nullptr;
    std::optional<Touch> awaitingCollision; // came while it wasn't landing, and is tried once more
    std::function<void()> whenStarted;      // what the host has told it before its Start
    float initialGravity = 0;
    Vec2 moveDirection, jumpVelocity;
};
