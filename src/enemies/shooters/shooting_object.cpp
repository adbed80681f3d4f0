#include "enemies/shooters/shooting_object.h"

#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "common/current.h"
#include "core/settings/game_options.h"
#include "enemies/enemy_time.h"
#include "enemies/parts/flippable_object.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hero/bonuses.h"
#include "hero/figure/animated_rotation.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"
#include "world/world.h"

namespace {
constexpr float kCorridor = 0.5f;            // units: so wide a way must be free for a shot
constexpr float kTurn = 180, kIdleTurn = 30; // degrees a second
constexpr float kBlindAim = 30;              // degrees up and down toward a hero who isn't seen
constexpr float kNoLimit = 180;              // degrees
constexpr float kLaterRotationDelay = 1;     // seconds
constexpr float kEliteDamage = 1.5f;
constexpr int kSigns = 3;
constexpr Color kClear{1, 0, 0, 0};
constexpr AnimatorName kShoot = "Shoot";

// An enemy aims at where a hero was just before, so that he can outrun the shot. Returns that for a point of him.
Vec2 PlaceJustBefore(const Ref<SceneObject>& point) {
    return Aiming::PlaceAgo(point->GetComponentInParent<PlatformerCharacter2D>(kInactiveToo), point,
                            ShootingObject::aimDelay);
}
}

// Gets the enemy ready to look and to shoot. It is called by its Start and, before that, by components beside it that
// need the gun and the target in their own Start. Only the first call counts.
void ShootingObject::Initialize() {
    if (isInitialized) return;
    isInitialized = true;
    damageableObjectEnemy = GetComponent<DamageableObjectEnemy>();
    flippableObject = GetComponent<FlippableObject>();
    firearm = GetComponentInChildren<Firearm>(kInactiveToo);
    initialAlwaysShootValue = alwaysShoot;
    if (whatToHit == LayerMask()) whatToHit = Aiming::SightLayers();
    Aiming::TargetRandomHero(player);
    if (player) foundPlayerCenterPoint = player->playerCenter; // other components may aim before it has seen anybody
    SetOwnPace();
    for (const Ref<ParticleSystem>& sign : {fxSee_01, fxSee_02}) Aiming::PrepareSign(sign, kSigns);
}

// Called once, as it overwrites the template's times. They vary, so that a group of enemies doesn't fire in step.
void ShootingObject::SetOwnPace() {
    const float pace = EnemyPace(), spread = randomReactionTime / 2;
    const auto vary = [&](float seconds) { return (seconds + Random(-spread, spread)) / pace; };
    reactionTime = vary(reactionTimeFirst); // until it has noticed its first hero
    reactionTimeSecond = vary(reactionTimeSecond);
    timeToFire = Aiming::Hastened(timeToFire / pace);
    timeToFireNow = Random(0.f, timeToFire);
}

float ShootingObject::ActualViewDistance() const {
    return Aiming::SightLength(xViewDistance, yViewDistance, viewDistanceModifier);
}

bool ShootingObject::IsShotBlocked() const {
    return !seePlayer && player && (player->Position() - Position()).Length() <= ActualViewDistance();
}

// Returns true when a hero is in the box in which the enemy looks. The box is wider on a wide screen.
bool ShootingObject::IsAnyPlayerInDistance() const {
    const float width = GameOptions::aspectRatioModifier * float(xViewDistance);
    const float height = float(yViewDistance);
    for (const Aiming::Hero& hero : SessionData::FindInstance()->alivePlayers) {
        const Vec2 way = hero->Position() - Position();
        const bool isInBox = std::abs(way.x) <= width && std::abs(way.y) <= height;
        if (isInBox) return true;
    }
    return false;
}

// Returns a hero who is so near to the gun, or none. Of two heroes that is the first, not the nearer one.
Aiming::Hero ShootingObject::GetPlayerInCloseRange(int closeRange) const {
    if (!isInitialized) return nullptr;
    for (const Aiming::Hero& hero : SessionData::FindInstance()->alivePlayers) {
        const Vec2 way = PlaceJustBefore(hero->playerCenter) - Vec2(firearm->Position());
        if (way.Length() <= float(closeRange)) return hero;
    }
    return nullptr;
}

void ShootingObject::Update() {
    CountBusyEnemy(); // RandomDirectionShooters take turns by this count
    const bool isDead = damageableObjectEnemy && damageableObjectEnemy->isDead;
    if (!isDead && IsAnyPlayerInDistance()) FightHero();
}

// Whom the enemy sees decides on all that follows. It fires last, as shots leave along the barrel, which turns before.
void ShootingObject::FightHero() {
    BecomeEliteOnce();
    KeepTarget();
    HoldBlindFire();
    canAttackTimer -= Time::Delta(); // with which its other components hold it back
    LookForHero();
    CountDown();
    WarnOfShot();
    TurnToHero();
    const bool isHeldBack = !CanAttackTimer();
    if (!isHeldBack) Fire();
}

// An enemy sees nobody when the heroes have only just come in, nor while `canAttackTimer` holds it back.
void ShootingObject::LookForHero() {
    viewDistanceModifier = Aiming::SightFactor(player); // a hero in camouflage is seen only from near by
    const bool mayLook = CanAttackTimer() && World::FindInstance()->CanEnemiesAttack();
    if (mayLook)
        SearchPlayer();
    else
        seePlayer = false;
}

// A hero who is out of play is given up for another one.
void ShootingObject::KeepTarget() {
    if (!IsInPlay(player)) Aiming::TargetRandomHero(player);
    if (!foundPlayerCenterPoint) foundPlayerCenterPoint = player->playerCenter;
}

// Some enemies shoot whether they see somebody or not. They hold their fire while their hero is in camouflage, and when
// the heroes have only just come into the room.
void ShootingObject::HoldBlindFire() {
    const bool shootsBlindly = initialAlwaysShootValue;
    if (!shootsBlindly) return;
    const bool isCamouflaged = ItemValue(player, Modifier::Camouflage) >= 1;
    alwaysShoot = World::FindInstance()->CanEnemiesAttack() && !isCamouflaged;
}

// A rhythm that went on through a freeze would run beside the one that begins after it.
void ShootingObject::Disabled() {
    StopRoutines();
    hasBeenStarted = false;
}

// An elite shoots faster and hits harder. Start would be too early: the damage model rolls for an elite in its own.
void ShootingObject::BecomeEliteOnce() {
    if (isEliteInitialized) return;
    isEliteInitialized = true; // for others than elites, too
    if (!damageableObjectEnemy || !damageableObjectEnemy->isElite) return;
    firearm->isElite = true;
    firearm->damage = int(float(firearm->damage) * kEliteDamage);
    timeToFire *= eliteTimeToFireFactor;
    timeToFireNow *= eliteTimeToFireFactor;
    shootDelayOnDamage = 0;
}

// Looks for its hero, turns the next shot toward him, and reacts to the sight of him.
void ShootingObject::SearchPlayer() {
    const bool sawHeroBefore = seePlayer;
    seePlayer = ChooseAimPoint();
    if (seePlayer) foundPlayerCenterPoint = player->playerCenter;

    const bool shootsAtHim = seePlayer || alwaysShoot;
    if (shootsAtHim && MayChangeDirection()) CalculateShootingDirection(); // toward the point that it has chosen
    if (seePlayer) ReactToSight(sawHeroBefore);
}

// Returns false while a shot, or a series of them, must keep the direction in which it began.
bool ShootingObject::MayChangeDirection() const {
    const bool leavesDuringAnimation = isShootingEventDriven;
    return leavesDuringAnimation ? keepAimingAfterShootEvent : IsFreeToAim();
}

// Chooses at which part of its hero the enemy aims. If it can't shoot at him, it gives him up for a random hero.
bool ShootingObject::ChooseAimPoint() {
    aimPoint = PartsToAimAt().front(); // unless a look along the corridor finds a better one
    const bool isNear = (player->Position() - Position()).Length() <= ActualViewDistance();
    if (isNear) return firearm->fireThroughWalls || AimAlongCorridor();
    Aiming::TargetRandomHero(player);
    return false;
}

// Returns the parts of its hero that it can aim at, the best one first.
std::array<Ref<SceneObject>, 3> ShootingObject::PartsToAimAt() const {
    if (aimForHead) return {player->playerTop, player->playerCenter, player->playerBottom};
    return {player->playerCenter, player->playerTop, player->playerBottom};
}

// The enemy must see a hero along both edges of a way that is wide enough for a shot, or else from low down.
bool ShootingObject::AimAlongCorridor() {
    useLowAttack = false;
    const Vec2 muzzle = Origin();
    size_t part = 0; // at which it aims: each look goes on with the one that the look before has found
    const bool isLeftEdgeFree = AimOrChangeHero(muzzle, -kCorridor / 2, part);
    const bool isRightEdgeFree = AimOrChangeHero(muzzle, kCorridor / 2, part);
    if (isLeftEdgeFree && isRightEdgeFree) return true;
    useLowAttack = lowFiringPoint && AimOrChangeHero(lowFiringPoint->Position(), 0, part);
    return useLowAttack;
}

// Aims at the first part of its hero that it sees, from `part` on. If there is none, it takes a random hero instead.
bool ShootingObject::AimOrChangeHero(Vec2 muzzle, float unitsToTheRight, size_t& part) {
    const Vec2 way = (PlaceJustBefore(player->playerCenter) - muzzle).Unit();
    const Vec2 eye = muzzle + Vec2{way.y, -way.x} * unitsToTheRight;
    const std::array parts = PartsToAimAt();
    for (; part < parts.size(); ++part) {
        aimPoint = parts[part];
        if (SeesHeroAlong(eye, PlaceJustBefore(aimPoint) - muzzle)) return true;
    }
    part = parts.size() - 1; // all of him that the next look tries
    Aiming::TargetRandomHero(player);
    return false;
}

bool ShootingObject::SeesHeroAlong(Vec2 from, Vec2 way) const {
    const RayHit hit = Physics::Ray(from, way, ActualViewDistance(), whatToHit);
    return hit && hit.collider->Object().layer == player->Object().layer; // a friend is no cover
}

// The enemy needs its reaction time before it shoots at a hero who has just appeared, but not if he had only hidden.
void ShootingObject::ReactToSight(bool sawHeroBefore) {
    const bool hasJustAppeared = !sawHeroBefore && !OwesShot();
    if (hasJustAppeared) timeToFireNow = std::max(reactionTime, timeToFireNow);
    const bool hasEverSeenHero = seePlayerFirst;
    if (!hasEverSeenHero)
        NoticeFirstHero();
    else if (hasJustAppeared)
        Notice(fxSee_02);
}

// After the first hero whom it sees, the enemy reacts faster to all others.
void ShootingObject::NoticeFirstHero() {
    seePlayerFirst = true;
    Notice(fxSee_01);
    reactionTime = reactionTimeSecond;
}

// Shows the player that the enemy has noticed a hero, with a sign and a flash of its gun. From now on it owes him a
// shot, even if he hides again: see OwesShot.
void ShootingObject::Notice(const Ref<ParticleSystem>& sign) {
    Aiming::ShowSign(sign, particleSeePoint);
    if (firearm->fxShoot) firearm->fxShoot->Play();
    fireOnceAfterNoticingPlayer = true;
}

// Returns true when there is somebody to shoot at: a hero whom it sees, or one who has hidden before its shot. An enemy
// that throws at random needs nobody.
bool ShootingObject::HasTarget() const {
    return seePlayer || OwesShot() || firearm->isRandomDirectionShooter;
}

// Counts down to the next shot. The last part, the reaction time, passes only while there is somebody to shoot at.
void ShootingObject::CountDown() {
    if (!IsInReactionTime() || HasTarget()) timeToFireNow -= Time::Delta();
}

// Shortly before a shot a sound warns of it, and some enemies have a marker that shows how much time is left.
void ShootingObject::WarnOfShot() {
    warning.cooldown -= Time::Delta();
    const bool isShotSure = IsInReactionTime() && HasTarget();
    if (isShotSure && timeToFireNow < beforeShootSoundTime) warning.Sound(beforeShootSound, Object());
    if (shootMarker) ShowMarker();
}

// The marker shrinks and appears as the shot comes closer. Without a target it can't be seen.
void ShootingObject::ShowMarker() {
    Color& color = shootMarker->GetComponent<SpriteRenderer>()->materialColor;
    if (!HasTarget()) {
        color = kClear;
        return;
    }
    const float left = std::clamp(timeToFireNow / timeToFire, 0.f, 1.f); // a shot that is held back is long overdue
    shootMarker->SetLocalScale({2 * left, 2 * left, 2 * left});
    color = {1, 1, 1, 1 - left};
}

// Turns toward the hero whom it has seen last. Without one to aim at it lowers its gun.
void ShootingObject::TurnToHero() {
    if (alwaysFlipToPlayer) FlipToPlayer(); // also without one
    if (HasSomebodyToAimAt()) {
        TurnBodyAndHead();
        RaiseOrLowerGun();
    } else {
        const bool hasTurnableGun = isFirearmRotatable || eventDrivenRotate;
        if (hasTurnableGun && IsBetweenSeries()) ReturnToIdlePostion(); // lowers it
    }
}

// A gun that an animation raises follows the hero only until its shot. Then it sinks, but not within a series.
void ShootingObject::RaiseOrLowerGun() {
    const bool mayGunFollow = isFirearmRotatable; // see ReceiveEvent
    if (mayGunFollow) return FollowHeroWithGun();
    const bool isInSeries = seriesOfEvents && iShoot != 0; // the next shot isn't the first
    if (eventDrivenRotate && !isInSeries) ReturnToIdlePostion();
}

// The gun keeps its direction during a shot and, for most enemies, during a series.
void ShootingObject::FollowHeroWithGun() {
    const bool isShooting = anim && anim->IsIn(kShoot);
    if (!isShooting && IsFreeToAim()) FireArmRotation(/*toIdle=*/false);
}

// The enemy goes on aiming at a hero who hides from it, until he is too far away to the right or above. To the left and
// below no distance is too far. That is intended, although it looks like a mistake.
bool ShootingObject::HasSomebodyToAimAt() const {
    const bool isAfterHero = seePlayer || alwaysLookAtPlayer || OwesShot();
    if (!isAfterHero) return false;
    const Vec2 way = PlaceJustBefore(foundPlayerCenterPoint) - Vec2(firearm->firePoint->Position());
    const bool isTooFarRight = way.x >= GameOptions::aspectRatioModifier * float(xViewDistance);
    const bool isTooHigh = way.y >= float(yViewDistance);
    return !isTooFarRight && !isTooHigh;
}

// Some enemies are slow to turn round: `hasDelay` is on for them. Their head stays as it is until the body has turned.
void ShootingObject::TurnBodyAndHead() {
    bool mayHeadTurn = true;
    if (hasDelay)
        mayHeadTurn = TurnRoundAfterDelay();
    else if (MayTurnRound())
        FlipToPlayer();
    if (lookingAtPlayer && mayHeadTurn) HeadRotation(enemyHead, foundPlayerCenterPoint, leftLimit, rightLimit);
}

// An enemy keeps its side during a shot, and while it still has to shoot at a hero who has hidden.
bool ShootingObject::MayTurnRound() const {
    const bool isShooting = anim && (anim->IsIn(kShoot) || anim->NextState().name == kShoot.text);
    const bool owesShotToHidden = OwesShot() && !seePlayer;
    return !isShooting && !owesShotToHidden && IsFreeToAim();
}

// Called in each frame for an enemy that is slow to turn round. It does so once the hero has been behind its back for a
// while; `rotationDelay` is what is left of that. Returns true when it faces him.
bool ShootingObject::TurnRoundAfterDelay() {
    flippableObject->playerCenterPoint = foundPlayerCenterPoint; // isFlippedToPlayer is about this hero
    const bool isFacingHero = flippableObject->isFlippedToPlayer();
    if (isFacingHero) {
        rotationDelay = kLaterRotationDelay;
        return true;
    }
    rotationDelay -= Time::Delta();
    const bool turnsNow = rotationDelay <= 0;
    if (turnsNow) FlipToPlayer();
    return turnsNow;
}

void ShootingObject::FlipToPlayer() {
    if (isFlippable && foundPlayerCenterPoint)
        flippableObject->SetFacingRight(PlaceJustBefore(foundPlayerCenterPoint).x > Position().x);
}

// Turns the head half-way toward `target`, but no further than the gaps allow.
void ShootingObject::HeadRotation(const Ref<SceneObject>& head, const Ref<SceneObject>& target, int leftAngleGap,
                                  int rightAngleGap) {
    const Vec2 way = PlaceJustBefore(target) - Vec2(head->Parent()->Position().x, head->Position().y);
    if (way.x == 0) return;
    // The head looks up at a hero above, also at one behind its back.
    const Ref<FlippableObject> body = head->GetComponentInParent<FlippableObject>(kInactiveToo);
    const float rise = Aiming::HalfRise(way, float(-leftAngleGap), float(rightAngleGap));
    Aiming::SetTurn(*head, body ? body->Object() : *head, Rotation(-rise));
}

Vec2 ShootingObject::Origin() const {
    if (useLowAttack) return lowFiringPoint->Position();
    return (secondFiringPoint ? secondFiringPoint : firearm->firePoint)->Position();
}

// Aims the next shot at the part of the hero that was seen last or, if it goes through walls, at his middle.
void ShootingObject::CalculateShootingDirection() {
    if (!foundPlayerCenterPoint) return;
    const bool canGunFollowHero = !eventDrivenRotate || !IsHeroBehind(); // an animation raises it only to the front
    if (!canGunFollowHero) return;
    const bool hasSeenPart = aimPoint && !firearm->fireThroughWalls;
    firearm->shootingDirection = PlaceJustBefore(hasSeenPart ? aimPoint : foundPlayerCenterPoint) - Origin();
}

bool ShootingObject::IsHeroBehind() const {
    const float toTheRight = PlaceJustBefore(foundPlayerCenterPoint).x - Position().x;
    const bool facesRight = Object().LocalScale().x < 0; // figures are drawn facing left, and mirrored
    return facesRight ? toTheRight < 0 : toTheRight > 0;
}

// Returns how to turn the gun: along the next shot or, for some kinds, toward a hero who hides.
Rotation ShootingObject::GunTarget() const {
    const bool facesRight = flippableObject->facingRight;
    if (seePlayer) return Aiming::TurnAlong(firearm->shootingDirection, facesRight);
    Vec2 way = firearm->shootingDirection;
    if (alwaysRotateFirearm) way = PlaceJustBefore(foundPlayerCenterPoint) - Origin();
    const float limit = alwaysLookAtPlayer ? kBlindAim : kNoLimit; // then its head follows him, but the gun hardly
    return Aiming::TurnAlong(way, facesRight, limit, limit);
}

// Turns the gun toward its hero. With `toIdle` it slowly sinks to where it points straight ahead.
void ShootingObject::FireArmRotation(bool toIdle) {
    if (toIdle)
        TurnGun(Rotation(0), kIdleTurn);
    else
        TurnGun(GunTarget(), kTurn);
}

// Called in each frame in which the gun has nobody to follow. Gun and head go back to where they point straight ahead.
void ShootingObject::ReturnToIdlePostion() {
    FireArmRotation(/*toIdle=*/true);
    if (enemyHead && !alwaysLookAtPlayer)
        enemyHead->SetLocalRotation(enemyHead->LocalRotation().Toward(Rotation(0), kTurn * Time::Delta()));
}

// Turns the gun and its hand toward `target`, each by its own step. Where no hand is animated, the gun makes both.
void ShootingObject::TurnGun(Rotation target, float handSpeed) {
    const float handStep = handSpeed * Time::Delta(), gunStep = kTurn * Time::Delta();
    const Ref<AnimatedRotation>& hand = animatedFirearmRotation;
    if (hand) hand->targetAngle = hand->targetAngle.Toward(target, handStep);
    SceneObject& gun = firearm->Object();
    const Rotation turned = Aiming::TurnOf(gun, Object()).Toward(target, hand ? gunStep : gunStep + handStep);
    Aiming::SetTurn(gun, Object(), turned);
}

bool ShootingObject::IsBetweenSeries() const {
    return !shootingSeries || (iShoot == 0 && firearm->shootCountdown < 0);
}

// `iShoot` is the number of the next shot in its series. After the last one it is 0, for a new series.
void ShootingObject::CountShotOfSeries() {
    iShoot = IsLastOfSeries() ? 0 : iShoot + 1;
}

// An enemy fires when its countdown is over, unless its other components forbid it. With `alwaysShoot` it fires at
// regular intervals instead, whether it sees a hero or not.
void ShootingObject::Fire() {
    if (alwaysShoot) return FireInRhythm();
    const bool isReady = timeToFireNow <= 0 && canShoot && !closeAttack;
    if (isReady) FireNext();
}

// Called in each frame. Fires, and begins an interval, whenever none is running.
void ShootingObject::FireInRhythm() {
    const bool isIntervalRunning = hasBeenStarted;
    if (isIntervalRunning) return;
    StartRoutine(isShootingEventDriven ? Shooting(timeToFire) : AutoShooting(timeToFire));
}

// Fires a single shot, or the next of a series, and begins the wait for the one after it.
void ShootingObject::FireNext() {
    if (isFirearmRotatable) AimAlongBarrel(); // it may not have turned to its hero yet
    Shoot();
    const bool wasLastShot = !shootingSeries || IsLastOfSeries();
    if (shootingSeries) CountShotOfSeries();
    if (wasLastShot) fireOnceAfterNoticingPlayer = false; // it owes that hero nothing more
    BeginCountdown(wasLastShot ? timeToFire : timeBetweenBullets);
}

// The last countdown has ended a little below 0, in the middle of this frame. The next one is shorter by that, so that
// the rhythm is the same at any frame rate.
void ShootingObject::BeginCountdown(float seconds) {
    const float overshoot = std::max(timeToFireNow, -Time::Delta());
    timeToFireNow = seconds + overshoot;
}

void ShootingObject::AimAlongBarrel() {
    const Vec2 straightAhead{flippableObject->GetDirectionSign(), 0};
    firearm->shootingDirection = firearm->Object().WorldRotation() * straightAhead;
}

// Fires the gun at once or, with `isShootingEventDriven`, begins the animation whose event "Shoot" fires it.
void ShootingObject::Shoot() {
    const bool hasEverAimed = bool(aimPoint);
    if (!hasEverAimed) return;
    if (initShootSound) initShootSound->Play(Object());
    if (anim) anim->SetTrigger(useLowAttack ? "ShootLow" : kShoot);
    if (isShootingEventDriven)
        BeginAnimatedShot();
    else
        firearm->InitShoot();
}

// The shot leaves later, at an event of the animation. Some enemies go on aiming until then, and others aim only now.
void ShootingObject::BeginAnimatedShot() {
    if (!keepAimingAfterShootEvent) CalculateShootingDirection();
    if (firearm->firearmAnimator) firearm->firearmAnimator->SetTrigger("Attack");
}

// Fires at once, and waits for the interval. `hasBeenStarted` is on meanwhile, so that FireInRhythm starts no other.
Routine ShootingObject::AutoShooting(float interval) {
    hasBeenStarted = true;
    firearm->InitShoot();
    co_await Seconds(interval);
    hasBeenStarted = false;
}

// Like AutoShooting, for a gun that the animation "Shoot" fires. That begins after the reaction time.
Routine ShootingObject::Shooting(float interval) {
    hasBeenStarted = true;
    co_await Seconds(reactionTime);
    anim->SetTrigger(kShoot);
    co_await Seconds(interval - reactionTime);
    hasBeenStarted = false;
}

// The animation says when the shot leaves and, with `eventDrivenRotate`, from when on the gun may turn for it.
void ShootingObject::ReceiveEvent(const std::string& eventName) {
    if (eventName == "Rotate") {
        isFirearmRotatable = true;
    } else if (eventName == "Shoot") {
        firearm->InitShoot();
        if (eventDrivenRotate) isFirearmRotatable = false;
        if (seriesOfEvents) CountShotOfSeries();
    }
}

void ShootingObject::OnDamage() {
    timeToFireNow += Aiming::DelayOfHit(shootDelayOnDamage, damageableObjectEnemy);
}

// While it is poisoned, the enemy waits twice as long between two shots.
void ShootingObject::OnChangeIsPoison(bool isPoisoned) {
    const bool isSlowedByPoison = posioned;
    if (isPoisoned == isSlowedByPoison) return;
    posioned = isPoisoned;
    timeToFire *= isPoisoned ? 2 : 0.5f;
}

// Elites, bosses and machines still shoot in the ice, but only half as often. `eliteFrozen` is on for all of them.
void ShootingObject::OnChangeIsFrozen(bool isFrozen) {
    const bool hasChanged = isFrozen != eliteFrozen;
    if (!HasActed() || !hasChanged) return;
    eliteFrozen = isFrozen;
    timeToFire *= isFrozen ? 2 : 0.5f;
}
COMPONENT(ShootingObject)
