#pragma once
#include "common/parts/forwarders.h"
#include "common/types/damage_callbacks.h"
#include "enemies/shooters/aiming.h"
#include "enemies/state_machine_component.h"

class AnimatedRotation;
class Animator;
class DamageableObjectEnemy;
class Firearm;
class FlippableObject;

// An enemy that stands still: it notices a hero, turns, waits and shoots, and attacks in melee when the hero comes
// close. Each device runs its own copy. Subclasses replace single states or functions; SeriesShootingMachine is an
// example.
class ShootingStateMachine : public StateMachineComponent,
                             public IOnDamage,
                             public IOnKill,
                             public IOnChangeIsPoison,
                             public IOnChangeIsFrozen,
                             public IDisableOnFreeze,
                             public IDisableOnStun,
                             public IAnimationEventListener {
public:
    // Seeing.
    int xViewDistance = 0, yViewDistance = 0; // half the width and height of the box in which it looks
    LayerMask whatToHit;                      // empty means walls and heroes
    bool alwaysSeePlayer = false;             // also through walls
    // Looks from the muzzle instead of `secondFirePoint`; it always looks from the head too.
    bool lookFromFirePoint = false;

    // Turning. Limits are degrees from straight ahead. The "always" flags apply even while no hero is seen.
    Ref<FlippableObject> flippableObject;
    Ref<SceneObject> enemyHead;
    bool isLookingAtPlayer = false, isAlwaysLookingAtPlayer = false;
    int upHeadLimit = 360, downHeadLimit = 360;
    Ref<Firearm> firearm;
    Ref<SceneObject> secondFirePoint; // behind the muzzle: shots go from here through it
    bool isFirearmRotatable = false, isAlwaysFirearmRotatable = false;
    bool rotatableWhileAttacking = false;          // the gun is lowered for a close attack
    Ref<AnimatedRotation> animatedFirearmRotation; // is turned in place of the gun
    int upFirearmLimit = 90, downFirearmLimit = 90;
    int firearmRotationSpeed = 360; // multiply by 1.745 for degrees a second

    // Shooting, in seconds.
    float reactionTimeFirst = 1, reactionTime = 0.5f; // on first seeing a hero, and on seeing one again
    float timeToFire = 2, eliteTimeToFireFactor2 = 0.5f;
    float delayOnDamage = 0.1f;
    float canAttackTimer = 0;                 // no attack begins until this has run out
    bool fireOnceAfterNoticingPlayer = false; // without taking aim first
    bool canShoot = true;

    // Close attacks.
    bool hasAttackClose = true;
    float closeDamage = 10, closeAttackFeedbackModifier = 20; // the second pushes the hero away
    float closeAttackTime = 0.5f, closeAttackDistance = 5;

    // Warnings for the player.
    Ref<Animator> animator;
    Ref<SceneObject> glint; // is on from shortly before an attack to its last shot
    Ref<SoundTrigger> initShootSound, beforeShootSound;
    Ref<ParticleSystem> fxSee_01, fxSee_02; // templates: seeing a hero again, and for the first time
    Ref<SceneObject> particleSeePoint;
    FIELDS(xViewDistance, yViewDistance, whatToHit, alwaysSeePlayer, lookFromFirePoint, flippableObject, enemyHead,
           isLookingAtPlayer, isAlwaysLookingAtPlayer, upHeadLimit, downHeadLimit, firearm, secondFirePoint,
           isFirearmRotatable, isAlwaysFirearmRotatable, rotatableWhileAttacking, animatedFirearmRotation,
           upFirearmLimit, downFirearmLimit, firearmRotationSpeed, reactionTimeFirst, reactionTime, timeToFire,
           eliteTimeToFireFactor2, delayOnDamage, canAttackTimer, fireOnceAfterNoticingPlayer, canShoot, hasAttackClose,
           closeDamage, closeAttackFeedbackModifier, closeAttackTime, closeAttackDistance, animator, glint,
           initShootSound, beforeShootSound, fxSee_01, fxSee_02, particleSeePoint)
    NEEDS("animator parameters: Shoot", "animator states if hasAttackClose: AttackClose",
          "animator parameters if hasAttackClose: AttackClose")

    Ref<PlatformerCharacter2D> player;    // the target; dead only when all heroes are
    Ref<SceneObject> playerSeenTransform; // the point of the hero that it saw last

    bool SeePlayer() const { return seePlayer; } // states see the previous frame's value
    float TimeToFire() const;                    // seconds between shots, with all current modifiers
    bool PlayerInViewDistance() const;
    virtual bool PlayerInCloseRange();

    void Start() override;
    void Update() override;
    void Disabled() override { ShowGlint(false); }
    void OnDamage() override;
    void OnKill() override;
    void OnChangeIsPoison(bool isPoisoned) override { poisonModifier = isPoisoned ? 0.5f : 1; } // poison speeds it up
    void OnChangeIsFrozen(bool isFrozen) override;
    void ReceiveEvent(const std::string&) override {}

    struct StateInitial : StateOf<ShootingStateMachine> {
        using StateOf::StateOf;
        float seeingPlayerTime = 0;
        void Update() override;
    };
    struct StateIdleSeeing : StateOf<ShootingStateMachine> {
        using StateOf::StateOf;
        void OnEnter(State* previousState) override;
        void Update() override;
        void AimUntilShot();
    };
    struct StateIdleNotSeeing : StateOf<ShootingStateMachine> {
        using StateOf::StateOf;
        void Update() override;
    };
    struct StateShooting : StateOf<ShootingStateMachine> {
        using StateOf::StateOf;
        bool hasAlreadyShot = false;
        void OnEnter(State* previousState) override;
        void Update() override;
    };
    struct StateCloseAttack : StateOf<ShootingStateMachine> {
        using StateOf::StateOf;
        bool alreadyAttacked = true; // false from the beginning of a blow until it lands
        float actualToCloseAttackTime = 0;
        void OnEnter(State* previousState) override;
        void Update() override;

    private:
        bool HasBlowToLand() const { return !alreadyAttacked; } // from the beginning of a blow until it lands
        bool IsBlowUnderWay() const;
        void GiveUpBlowIfCutShort();
        void WaitToStrike();
        float ProgressOfBlow() const;
        void GoOnWithBlow();
    };

protected:
    static constexpr float kTurnRate = 100 * kDegrees; // degrees a second at a rotation speed of 1

    // The states to shift to. A subclass replaces them with its own after calling this class's Start.
    State *shootingState = nullptr, *seeingState = nullptr, *notSeeingState = nullptr, *closeAttackState = nullptr;
    void Watch(float wait); // shifts to `seeingState`, which shoots after `wait` seconds
    void EndAttack();       // waits the full time again, or goes idle when the hero is out of sight

    virtual bool SearchPlayer() { return SearchPlayer(/*checkCanShoot=*/false, /*overridePlayer=*/true); }
    bool SearchPlayer(bool checkCanShoot, bool overridePlayer);
    bool HasTarget(); // replaces a dead target; false when no hero is left
    bool IsInView(const Aiming::Hero& hero) const;
    bool HasClearLine() const;
    float viewDistance() const;

    virtual void RotateToPlayerDirection();
    virtual void NotSeeingRotateToPlayerDirection();
    void FlipToPlayer();
    Aiming::Hero WhomItFaces() const;
    void AimFirearmAt(Vec2 place);
    void HeadRotation(Vec2 targetPosition);
    void FirearmRotation(Vec2 position, int rotationSpeed);
    void FirearmRotation(Vec2 position, int rotationSpeed, int upLimit, int downLimit);
    void FirearmRotation(float directionAngle, int rotationSpeed); // also sets `targetRotation`
    virtual void FirearmRotation(Rotation rotationQuaternion, int rotationSpeed, bool inverse);
    // Turns a gun by `step` degrees at most. Where its hand is animated, that one turns it.
    void TurnGun(const Ref<Firearm>& gun, const Ref<AnimatedRotation>& hand, Rotation target, float step) const;
    Rotation FirearmTurn() const;
    bool IsAimed() const;

    Vec2 Barrel() const;
    void SetShootingDirection(Vec2 direction);
    void Shoot(); // along the barrel
    void ShowNoticing(const State* previousState) const;

    Ref<DamageableObjectEnemy> enemy;
    Ref<SceneObject> firePoint;
    Rotation targetRotation;
    bool seePlayer = false, flippedThisFrame = false;
    bool flipsToPlayer = true, alwaysFlipsToPlayer = true;
    float actualTimeToFire = 0, timeToFireNow = 0; // the full wait, and the seconds left of it
    float viewDistanceModifier = 1, poisonModifier = 1;

private:
    bool HasActed() const { return isEliteInitialized; } // which is on from its first frame, not only for elites
    void CompleteSettings();
    void AddStates();
    void BecomeEliteOnce();
    bool TakeTargetInView();
    bool SpotTarget(); // also sets `isSeenByHead`
    bool SpotTargetFrom(Vec2 eye);
    bool IsAboutToShoot() const;
    void ShowGlint(bool isShown);

    Aiming::ShotWarning warning;
    bool isSeenByHead = false; // and not from the gun, so it may not hit him
    bool isEliteInitialized = false, eliteFrozen = false;
};
