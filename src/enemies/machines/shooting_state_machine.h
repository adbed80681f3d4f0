#pragma once
#include "common/forwarders.h"
#include "common/types/damage_callbacks.h"
#include "enemies/aiming.h"
#include "enemies/state_machine_component.h"

class AnimatedRotation;
class Animator;
class DamageableObjectEnemy;
class Firearm;
class FlippableObject;

// An enemy that stands its ground: it notices a hero, turns to him, waits, shoots, and strikes when he comes too near.
// Each device runs its own. Other kinds replace a state or an operation and keep the rest; SeriesShootingMachine shows
// how.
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
    LayerMask whatToHit;                      // none: walls and heroes
    bool alwaysSeePlayer = false;             // also through walls
    bool lookFromFirePoint = false;           // in place of secondFirePoint; the head is the other eye

    // Turning. Limits are degrees from straight ahead; "always" is also while it sees nobody.
    Ref<FlippableObject> flippableObject;
    Ref<SceneObject> enemyHead;
    bool isLookingAtPlayer = false, isAlwaysLookingAtPlayer = false;
    int upHeadLimit = 360, downHeadLimit = 360;
    Ref<Firearm> firearm;
    Ref<SceneObject> secondFirePoint; // behind the muzzle: shots go from here through it
    bool isFirearmRotatable = false, isAlwaysFirearmRotatable = false;
    bool rotatableWhileAttacking = false;          // the gun is lowered for a blow
    Ref<AnimatedRotation> animatedFirearmRotation; // is turned in place of the gun
    int upFirearmLimit = 90, downFirearmLimit = 90;
    int firearmRotationSpeed = 360; // times 1.745 are degrees a second

    // Shooting, in seconds.
    float reactionTimeFirst = 1, reactionTime = 0.5f; // when it first sees a hero, and sees him again
    float timeToFire = 2, eliteTimeToFireFactor2 = 0.5f;
    float delayOnDamage = 0.1f;
    float canAttackTimer = 0;                 // it doesn't begin before this has run out
    bool fireOnceAfterNoticingPlayer = false; // without taking aim first
    bool canShoot = true;

    // Striking.
    bool hasAttackClose = true;
    float closeDamage = 10, closeAttackFeedbackModifier = 20; // the second pushes the hero away
    float closeAttackTime = 0.5f, closeAttackDistance = 5;

    // What a player is told.
    Ref<Animator> animator; // triggers Shoot and AttackClose
    Ref<SceneObject> glint; // is on from shortly before an attack to its last shot
    Ref<SoundTrigger> initShootSound, beforeShootSound;
    Ref<ParticleSystem> fxSee_01, fxSee_02; // templates: it has seen him again, and for the first time
    Ref<SceneObject> particleSeePoint;
    FIELDS(xViewDistance, yViewDistance, whatToHit, alwaysSeePlayer, lookFromFirePoint, flippableObject, enemyHead,
           isLookingAtPlayer, isAlwaysLookingAtPlayer, upHeadLimit, downHeadLimit, firearm, secondFirePoint,
           isFirearmRotatable, isAlwaysFirearmRotatable, rotatableWhileAttacking, animatedFirearmRotation,
           upFirearmLimit, downFirearmLimit, firearmRotationSpeed, reactionTimeFirst, reactionTime, timeToFire,
           eliteTimeToFireFactor2, delayOnDamage, canAttackTimer, fireOnceAfterNoticingPlayer, canShoot, hasAttackClose,
           closeDamage, closeAttackFeedbackModifier, closeAttackTime, closeAttackDistance, animator, glint,
           initShootSound, beforeShootSound, fxSee_01, fxSee_02, particleSeePoint)

    Ref<PlatformerCharacter2D> player;    // its target, who may be dead when all are
    Ref<SceneObject> playerSeenTransform; // the point of him that it saw last

    bool SeePlayer() const { return seePlayer; } // states get the answer of the frame before
    float TimeToFire() const;                    // from shot to shot, as things are now
    bool PlayerInViewDistance() const;
    virtual bool PlayerInCloseRange();

    void Start() override;
    void Update() override;
    void Disabled() override { ShowGlint(false); }
    void OnDamage() override;
    void OnKill() override;
    void OnChangeIsPoison(bool isPoisoned) override { poisonModifier = isPoisoned ? 0.5f : 1; } // it is in a frenzy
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
    };

protected:
    // Each state takes two places in the list by which devices name them. Returns what to shift to.
    template <class S, class Machine> static const std::type_info* AddTwice(Machine& machine) {
        machine.AddState(machine.template Add<S>(machine));
        return &typeid(S);
    }
    // Where the states shift to. Another kind points them to its own, after this class's Start.
    const std::type_info *shootingState = nullptr, *seeingState = nullptr, *notSeeingState = nullptr,
                         *closeAttackState = nullptr;
    void Watch(float wait); // on to seeingState, which shoots after so many seconds
    void EndAttack();       // watches for the full time, or has lost him

    virtual bool SearchPlayer() { return SearchPlayer(false, true); }
    // The first: it can't shoot at what only its head sees. The second: it tries another hero when this one is hidden.
    virtual bool SearchPlayer(bool checkCanShoot, bool overridePlayer);
    bool HasTarget(); // replaces one who is dead; false when there is nobody left
    bool HasClearLine() const;
    float viewDistance() const;

    virtual void RotateToPlayerDirection();
    virtual void NotSeeingRotateToPlayerDirection();
    void FlipToPlayer();
    void Face(bool turnsFirearm, Vec2 aim, bool turnsHead, Vec2 look); // body, gun and head
    void HeadRotation(Vec2 targetPosition);
    void FirearmRotation(Vec2 position, int rotationSpeed);
    void FirearmRotation(Vec2 position, int rotationSpeed, int upLimit, int downLimit);
    void FirearmRotation(float directionAngle, int rotationSpeed); // becomes its targetRotation
    virtual void FirearmRotation(Rotation rotationQuaternion, int rotationSpeed, bool inverse);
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
    float actualTimeToFire = 0, timeToFireNow = 0; // the whole of this wait, and what is left of it
    float viewDistanceModifier = 1, poisonModifier = 1;

private:
    void AdaptToElite();
    bool IsAboutToShoot() const;
    void ShowGlint(bool isShown);

    Aiming::ShotWarning warning;
    bool isEliteInitialized = false, eliteFrozen = false;
};
