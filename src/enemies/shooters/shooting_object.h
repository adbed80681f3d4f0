#pragma once
#include "common/parts/forwarders.h"
#include "common/types/damage_callbacks.h"
#include "enemies/shooters/aiming.h"

class AnimatedRotation;
class Animator;
class DamageableObjectEnemy;
class Firearm;
class FlippableObject;

// Shooting for an enemy without a state machine: it looks for a hero, turns, counts down and fires its gun. The enemy's
// other components control it through `canShoot`, `closeAttack` and `canAttackTimer`.
class ShootingObject : public Component,
                       public IOnDamage,
                       public IOnChangeIsPoison,
                       public IOnChangeIsFrozen,
                       public IDisableOnFreeze,
                       public IDisableOnStun,
                       public IAnimationEventListener {
public:
    static constexpr float aimDelay = 0.1f; // seconds: it aims at where a hero was

    // Seeing.
    int xViewDistance = 45, yViewDistance = 30; // to each side
    LayerMask whatToHit;                        // the layers that block sight; empty means walls and heroes
    bool aimForHead = false;
    Ref<SceneObject> secondFiringPoint;     // it looks and aims from there, not from the muzzle
    Ref<SceneObject> lowFiringPoint;        // the crouched firing point, used when no hero is seen otherwise
    Ref<ParticleSystem> fxSee_01, fxSee_02; // templates: noticing a hero for the first time, and again
    Ref<SceneObject> particleSeePoint;

    // Turning.
    bool isFlippable = true, alwaysFlipToPlayer = false;
    bool hasDelay = false; // it takes a while to turn round
    float rotationDelay = 0.5f;
    bool lookingAtPlayer = true, alwaysLookAtPlayer = false; // turns its head; the second even through walls
    Ref<SceneObject> enemyHead;
    int leftLimit = -360, rightLimit = 360; // degrees of the head: below 0 is up
    bool isFirearmRotatable = true, alwaysRotateFirearm = false;
    Ref<AnimatedRotation> animatedFirearmRotation;
    bool eventDrivenRotate = false; // the gun turns only between the events "Rotate" and "Shoot"

    // When it shoots, in seconds.
    float timeToFire = 2, eliteTimeToFireFactor = 0.5f;
    float reactionTimeFirst = 1, reactionTimeSecond = 0.5f, randomReactionTime = 0;
    float shootDelayOnDamage = 0.2f;
    bool alwaysShoot = false;                 // fires at regular intervals, even without seeing a hero
    bool fireOnceAfterNoticingPlayer = false; // fires once even if the hero hides again
    bool shootingSeries = false, aimingDuringSeries = false, seriesOfEvents = false;
    int bulletsInSeries = 0;
    float timeBetweenBullets = 0;
    bool canShoot = true, closeAttack = false;
    float canAttackTimer = 0; // it does nothing until this has run out

    // How a shot is shown.
    Ref<Animator> anim;                 // gets "Shoot" or "ShootLow"
    bool isShootingEventDriven = false; // the shot leaves at the animation's event "Shoot"
    bool keepAimingAfterShootEvent = true;
    Ref<SceneObject> shootMarker; // a marker that shrinks as the shot comes closer
    Ref<SoundTrigger> initShootSound, beforeShootSound;
    float beforeShootSoundTime = 0.5f;
    FIELDS(initShootSound, beforeShootSound, beforeShootSoundTime, lookingAtPlayer, xViewDistance, yViewDistance,
           timeToFire, anim, aimForHead, reactionTimeFirst, reactionTimeSecond, randomReactionTime, shootDelayOnDamage,
           fxSee_01, fxSee_02, particleSeePoint, keepAimingAfterShootEvent, enemyHead, leftLimit, rightLimit, whatToHit,
           shootMarker, isFlippable, alwaysFlipToPlayer, isFirearmRotatable, alwaysRotateFirearm,
           animatedFirearmRotation, eventDrivenRotate, alwaysLookAtPlayer, canShoot, closeAttack, secondFiringPoint,
           lowFiringPoint, isShootingEventDriven, alwaysShoot, fireOnceAfterNoticingPlayer, hasDelay, rotationDelay,
           shootingSeries, aimingDuringSeries, bulletsInSeries, timeBetweenBullets, seriesOfEvents, canAttackTimer,
           eliteTimeToFireFactor)
    NEEDS("fields if lookingAtPlayer: enemyHead", "anim states: Shoot", "anim parameters: Shoot ShootLow?",
          "anim events if isShootingEventDriven: Shoot", "anim events if eventDrivenRotate: Rotate",
          "parameters: Attack?")

    float timeToFireNow = 0; // the last part of this countdown runs only while a hero is seen
    Ref<Firearm> firearm;

    void Initialize(); // acts only on the first call
    const Aiming::Hero& Target() const { return player; }
    bool SeePlayer() const { return seePlayer; }
    bool IsShotBlocked() const; // its hero is near enough, but something is in the way
    bool CanAttackTimer() const { return canAttackTimer <= 0; }
    float ActualViewDistance() const;
    bool IsAnyPlayerInDistance() const;
    Aiming::Hero GetPlayerInCloseRange(int closeRange) const; // measured from the gun
    void CalculateShootingDirection();
    void FireArmRotation(bool toIdle); // turns the gun by one frame's step
    void FlipToPlayer();
    void Shoot();
    // Turns a head half-way toward `target`.
    static void HeadRotation(const Ref<SceneObject>& head, const Ref<SceneObject>& target, int leftAngleGap = -360,
                             int rightAngleGap = 360);

    void Start() override { Initialize(); }
    void Update() override;
    void Disabled() override;
    void OnDamage() override;
    void ReceiveEvent(const std::string& eventName) override;
    void OnChangeIsPoison(bool isPoisoned) override;
    void OnChangeIsFrozen(bool isFrozen) override;

private:
    void SetOwnPace();

    // The steps of a frame.
    void FightHero();
    void BecomeEliteOnce();
    void KeepTarget();
    void HoldBlindFire();
    void LookForHero();
    void SearchPlayer();
    bool ChooseAimPoint();
    bool AimAlongCorridor();
    bool AimOrChangeHero(Vec2 muzzle, float unitsToTheRight, size_t& part);
    bool SeesHeroAlong(Vec2 from, Vec2 way) const;
    void ReactToSight(bool sawHeroBefore);
    void NoticeFirstHero();
    void Notice(const Ref<ParticleSystem>& sign);
    void CountDown();
    void WarnOfShot();
    void ShowMarker();
    void TurnToHero();
    void TurnBodyAndHead();
    bool TurnRoundAfterDelay();
    void RaiseOrLowerGun();
    void FollowHeroWithGun();
    void TurnGun(Rotation target, float handSpeed);
    void ReturnToIdlePostion();
    void Fire();
    void FireInRhythm();
    void FireNext();
    void BeginCountdown(float seconds);
    void AimAlongBarrel();
    void BeginAnimatedShot();
    Routine AutoShooting(float interval);
    Routine Shooting(float interval);

    std::array<Ref<SceneObject>, 3> PartsToAimAt() const;
    bool OwesShot() const { return fireOnceAfterNoticingPlayer; } // to a hero whom it has noticed
    bool HasActed() const { return isEliteInitialized; }          // which is on from its first frame near a hero
    bool HasTarget() const;
    Vec2 Origin() const;
    Rotation GunTarget() const;
    bool IsInReactionTime() const { return timeToFireNow <= reactionTime; } // the last part of its countdown
    bool IsLastOfSeries() const { return iShoot >= bulletsInSeries - 1; }
    bool IsBetweenSeries() const;
    bool IsFreeToAim() const { return aimingDuringSeries || IsBetweenSeries(); }
    bool MayChangeDirection() const;
    bool HasSomebodyToAimAt() const;
    bool MayTurnRound() const;
    bool IsHeroBehind() const;
    void CountShotOfSeries();

    Aiming::Hero player; // the hero that it looks for
    Ref<SceneObject> foundPlayerCenterPoint, aimPoint;
    Ref<FlippableObject> flippableObject;
    Ref<DamageableObjectEnemy> damageableObjectEnemy;
    Aiming::ShotWarning warning;
    float viewDistanceModifier = 1, reactionTime = 0;
    int iShoot = 0; // the shot's number in the series
    bool isInitialized = false, isEliteInitialized = false, initialAlwaysShootValue = false, hasBeenStarted = false;
    bool seePlayer = false, seePlayerFirst = false, useLowAttack = false;
    bool posioned = false, eliteFrozen = false;
};
