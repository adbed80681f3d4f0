#include "enemies/shooters/shooting_object.h"

#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "common/current.h"
#include "core/game_master.h"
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
constexpr float kTurn = 180, kIdleTurn = 30; // degrees a second; a gun that isn't animated gets both
constexpr float kBlindAim = 30;              // degrees up and down toward a hero who isn't seen
constexpr float kNoLimit = 180;              // degrees
constexpr float kLaterRotationDelay = 1;     // seconds
constexpr float kEliteDamage = 1.5f;
constexpr int kSigns = 3;
constexpr Color kClear{1, 0, 0, 0};
constexpr AnimatorName kShoot = "Shoot";

Vec2 Delayed(const Ref<SceneObject>& point) {
    return Aiming::PlaceAgo(point->GetComponentInParent<PlatformerCharacter2D>(kInactiveToo), point,
                            ShootingObject::aimDelay);
}
}

void ShootingObject::Initialize() {
    if (isInitialized) return;
    isInitialized = true;
    damageableObjectEnemy = GetComponent<DamageableObjectEnemy>();
    initialAlwaysShootValue = alwaysShoot;
    Aiming::ChooseTarget(player);
    if (player) foundPlayerCenterPoint = player->playerCenter; // other components may aim before it has seen anybody
    firearm = GetComponentInChildren<Firearm>(kInactiveToo);

    const float danger = GameMaster::EnemiesGlobalDangerFactor, spread = randomReactionTime / 2;
    reactionTime = (reactionTimeFirst + Random(-spread, spread)) / danger;
    reactionTimeSecond = (reactionTimeSecond + Random(-spread, spread)) / danger;
    timeToFire = Aiming::Hastened(timeToFire / danger);
    timeToFireNow = Random(0.f, timeToFire); // so that a group doesn't fire in step

    flippableObject = GetComponent<FlippableObject>();
    if (whatToHit == LayerMask()) whatToHit = Aiming::SightLayers();
    for (const Ref<ParticleSystem>& sign : {fxSee_01, fxSee_02}) Aiming::PrepareSign(sign, kSigns);
}

float ShootingObject::ActualViewDistance() const {
    return Aiming::SightLength(xViewDistance, yViewDistance, viewDistanceModifier);
}

bool ShootingObject::IsShotBlocked() const {
    return !seePlayer && player && (player->Position() - Position()).Length() <= ActualViewDistance();
}

bool ShootingObject::IsAnyPlayerInDistance() const {
    return std::ranges::any_of(SessionData::FindInstance()->alivePlayers, [&](const Aiming::Hero& hero) {
        const Vec2 way = hero->Position() - Position();
        return std::abs(way.x) <= GameOptions::aspectRatioModifier * float(xViewDistance) &&
               std::abs(way.y) <= float(yViewDistance);
    });
}

Aiming::Hero ShootingObject::GetPlayerInCloseRange(int closeRange) const {
    if (!isInitialized) return nullptr;
    for (const Aiming::Hero& hero : SessionData::FindInstance()->alivePlayers)
        if ((Delayed(hero->playerCenter) - Vec2(firearm->Position())).Length() <= float(closeRange)) return hero;
    return nullptr;
}

// Once a hero is near, the enemy looks for him, counts down to its next shot, aims and fires. Each of these steps
// relies on what the one before has found.
void ShootingObject::Update() {
    CountBusyEnemy();
    const bool isDead = damageableObjectEnemy && damageableObjectEnemy->isDead;
    if (isDead || !IsAnyPlayerInDistance()) return;
    if (!IsInPlay(player)) Aiming::ChooseTarget(player);
    if (!foundPlayerCenterPoint) foundPlayerCenterPoint = player->playerCenter;
    BecomeEliteOnce();
    canAttackTimer -= Time::Delta();
    AdaptToCamouflage();

    const bool mayLook = World::FindInstance()->CanEnemiesAttack() && CanAttackTimer();
    if (mayLook)
        SearchPlayer();
    else
        seePlayer = false;
    CountDown();
    if (alwaysFlipToPlayer) FlipToPlayer();
    Aim();
    if (CanAttackTimer()) Fire();
}

// A hero in camouflage is seen only from near by, and isn't shot at blindly.
void ShootingObject::AdaptToCamouflage() {
    viewDistanceModifier = Aiming::SightFactor(player);
    if (!initialAlwaysShootValue) return;
    const bool isCamouflaged = ItemValue(player, Modifier::Camouflage) >= 1;
    alwaysShoot = World::FindInstance()->CanEnemiesAttack() && !isCamouflaged;
}

// A rhythm that went on through a freeze would run beside the one that begins after it.
void ShootingObject::Disabled() {
    StopRoutines();
    hasBeenStarted = false;
}

// BecomeEliteOnce cannot run in Start, because the damage model rolls for an elite in its own Start.
void ShootingObject::BecomeEliteOnce() {
    if (isEliteInitialized) return;
    isEliteInitialized = true;
    if (!damageableObjectEnemy || !damageableObjectEnemy->isElite) return;
    firearm->isElite = true;
    firearm->damage = int(float(firearm->damage) * kEliteDamage);
    timeToFire *= eliteTimeToFireFactor;
    timeToFireNow *= eliteTimeToFireFactor;
    shootDelayOnDamage = 0;
}

// Looks for its hero, and aims at him if it sees him. If it doesn't, its next look may be for another hero.
void ShootingObject::SearchPlayer() {
    const bool sawBefore = seePlayer;
    aimPoint = aimForHead ? player->playerTop : player->playerCenter;
    const bool isNear = (player->Position() - Position()).Length() <= ActualViewDistance();
    if (isNear) {
        seePlayer = firearm->fireThroughWalls || LookAlongCorridor();
    } else {
        seePlayer = false;
        Aiming::ChooseTarget(player);
    }

    if (seePlayer) foundPlayerCenterPoint = player->playerCenter;
    const bool mayAim = isShootingEventDriven ? keepAimingAfterShootEvent : IsFreeToAim();
    if ((seePlayer || alwaysShoot) && mayAim) CalculateShootingDirection();
    if (seePlayer) Notice(sawBefore);
}

// A shot needs a way of some width, so the enemy must see the hero along both edges of that way. Failing that, it looks
// from low down, where it may shoot below what is in between.
bool ShootingObject::LookAlongCorridor() {
    useLowAttack = false;
    const bool isOneEdgeFree = LookAlongEdge(-1), isOtherEdgeFree = LookAlongEdge(1);
    if (isOneEdgeFree && isOtherEdgeFree) return true;
    useLowAttack = lowFiringPoint && LookFrom(lowFiringPoint->Position(), {});
    return useLowAttack;
}

// `side` is 1 for the edge to the right of a shot's way, and -1 for the left one.
bool ShootingObject::LookAlongEdge(float side) {
    const Vec2 origin = Origin(), way = (Delayed(player->playerCenter) - origin).Unit();
    return LookFrom(origin, Vec2(way.y, -way.x) * (side * kCorridor / 2));
}

// Looks for one point of the hero after the other, and leaves the first that it sees in `aimPoint`. What the previous
// look has missed is left out: a shot there would be blocked. If it sees none, it chooses whom to look for next.
bool ShootingObject::LookFrom(Vec2 origin, Vec2 offset) {
    const Ref<SceneObject>& best = aimForHead ? player->playerTop : player->playerCenter;
    const Ref<SceneObject>& second = aimForHead ? player->playerCenter : player->playerTop;
    const std::array points{best, second, player->playerBottom};
    size_t next = 0;
    while (next < points.size() - 1 && points[next] != aimPoint) ++next;

    for (; next < points.size(); ++next) {
        aimPoint = points[next];
        const Vec2 way = Delayed(aimPoint) - origin;
        const RayHit hit = Physics::Ray(origin + offset, way, ActualViewDistance(), whatToHit);
        const bool isHero = hit && hit.collider->Object().layer == player->Object().layer; // a friend is no cover
        if (isHero) return true;
    }
    Aiming::ChooseTarget(player);
    return false;
}

// The enemy sees a hero. When he has just come into sight it gives a sign, and needs a moment before it shoots.
void ShootingObject::Notice(bool sawBefore) {
    const bool stillOwesShot = fireOnceAfterNoticingPlayer; // to a hero who was hidden for a moment
    const bool hasJustAppeared = !sawBefore && !stillOwesShot, isFirstTime = !seePlayerFirst;
    if (hasJustAppeared) timeToFireNow = std::max(reactionTime, timeToFireNow);
    if (!hasJustAppeared && !isFirstTime) return;

    Aiming::ShowSign(isFirstTime ? fxSee_01 : fxSee_02, particleSeePoint);
    if (firearm->fxShoot) firearm->fxShoot->Play();
    if (isFirstTime) reactionTime = reactionTimeSecond; // from now on it is on its guard
    seePlayerFirst = true;
    fireOnceAfterNoticingPlayer = true;
}

// Counts down to the next shot. The last part, the reaction time, passes only while there is somebody to shoot at.
void ShootingObject::CountDown() {
    const bool hasTarget = seePlayer || fireOnceAfterNoticingPlayer || firearm->isRandomDirectionShooter;
    if (hasTarget || timeToFireNow > reactionTime) timeToFireNow -= Time::Delta();

    warning.cooldown -= Time::Delta();
    const bool isShotNear = timeToFireNow <= reactionTime && timeToFireNow < beforeShootSoundTime;
    if (hasTarget && isShotNear) warning.Sound(beforeShootSound, Object());
    if (shootMarker) ShowMarker(hasTarget);
}

// The marker shrinks and appears as the shot comes closer. Without a target it can't be seen.
void ShootingObject::ShowMarker(bool hasTarget) {
    Color& color = shootMarker->GetComponent<SpriteRenderer>()->materialColor;
    if (!hasTarget) {
        color = kClear;
        return;
    }
    const float left = std::clamp(timeToFireNow / timeToFire, 0.f, 1.f); // a shot that is held back is long overdue
    shootMarker->SetLocalScale({2 * left, 2 * left, 2 * left});
    color = {1, 1, 1, 1 - left};
}

// Turns toward the hero whom it has seen last. Without one to aim at it lowers its gun.
void ShootingObject::Aim() {
    if (!HasSomebodyToAimAt()) {
        const bool hasTurnableGun = isFirearmRotatable || eventDrivenRotate;
        if (hasTurnableGun && IsBetweenSeries()) ReturnToIdlePostion();
        return;
    }
    TurnBody();
    if (isFirearmRotatable) {
        const bool isShooting = anim && anim->IsIn(kShoot);
        if (IsFreeToAim() && !isShooting) FireArmRotation();
    } else if (eventDrivenRotate) { // after its shot, until its animation lets it aim again
        const bool isSeriesOver = !seriesOfEvents || iShoot == 0;
        if (isSeriesOver) ReturnToIdlePostion();
    }
}

bool ShootingObject::HasSomebodyToAimAt() const {
    if (!seePlayer && !alwaysLookAtPlayer && !fireOnceAfterNoticingPlayer) return false;
    // A hero to the left or below is never too far away for it.
    const Vec2 way = Delayed(foundPlayerCenterPoint) - Vec2(firearm->firePoint->Position());
    return way.x < GameOptions::aspectRatioModifier * float(xViewDistance) && way.y < float(yViewDistance);
}

// Turns body and head to the hero. The head of an enemy that is slow to turn round waits for its body.
void ShootingObject::TurnBody() {
    if (hasDelay)
        TurnRoundSlowly();
    else if (MayTurnRound())
        FlipToPlayer();
    const bool isTurningRound = hasDelay && rotationDelay > 0 && !flippableObject->isFlippedToPlayer();
    if (lookingAtPlayer && !isTurningRound) HeadRotation(enemyHead, foundPlayerCenterPoint, leftLimit, rightLimit);
}

// An enemy keeps its side during a shot, and while it still has to shoot at a hero who has hidden.
bool ShootingObject::MayTurnRound() const {
    const bool isShooting = anim && (anim->IsIn(kShoot) || anim->NextState().name == kShoot.text);
    const bool owesShotToHidden = fireOnceAfterNoticingPlayer && !seePlayer;
    return !isShooting && !owesShotToHidden && IsFreeToAim();
}

// `rotationDelay` runs while the hero is behind its back.
void ShootingObject::TurnRoundSlowly() {
    flippableObject->playerCenterPoint = foundPlayerCenterPoint;
    if (flippableObject->isFlippedToPlayer()) {
        rotationDelay = kLaterRotationDelay;
        return;
    }
    rotationDelay -= Time::Delta();
    if (rotationDelay <= 0) FlipToPlayer();
}

void ShootingObject::FlipToPlayer() {
    if (isFlippable && foundPlayerCenterPoint)
        flippableObject->SetFacingRight(Delayed(foundPlayerCenterPoint).x > Position().x);
}

void ShootingObject::HeadRotation(const Ref<SceneObject>& head, const Ref<SceneObject>& target, int leftAngleGap,
                                  int rightAngleGap) {
    const Vec2 way = Delayed(target) - Vec2(head->Parent()->Position().x, head->Position().y);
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

void ShootingObject::CalculateShootingDirection() {
    if (!foundPlayerCenterPoint) return;
    const bool isBehind = (Position().x - Delayed(foundPlayerCenterPoint).x) * Object().LocalScale().x < 0;
    if (eventDrivenRotate && isBehind) return;
    const bool aimsAtMiddle = firearm->fireThroughWalls || !aimPoint;
    firearm->shootingDirection = Delayed(aimsAtMiddle ? foundPlayerCenterPoint : aimPoint) - Origin();
}

// The gun points along its next shot. While no hero is in sight, it stays like that or follows the hidden one, and an
// enemy that keeps looking at him holds it nearly level.
Rotation ShootingObject::GunTarget() const {
    const bool facingRight = flippableObject->facingRight;
    if (seePlayer) return Aiming::TurnAlong(firearm->shootingDirection, facingRight);
    const Vec2 way = alwaysRotateFirearm ? Delayed(foundPlayerCenterPoint) - Origin() : firearm->shootingDirection;
    const float limit = alwaysLookAtPlayer ? kBlindAim : kNoLimit;
    return Aiming::TurnAlong(way, facingRight, limit, limit);
}

void ShootingObject::FireArmRotation() {
    TurnGun(GunTarget(), kTurn);
}

void ShootingObject::ReturnToIdlePostion() {
    const Rotation straightAhead(0);
    TurnGun(straightAhead, kIdleTurn);
    if (enemyHead && !alwaysLookAtPlayer)
        enemyHead->SetLocalRotation(enemyHead->LocalRotation().Toward(straightAhead, kTurn * Time::Delta()));
}

// The hand turns at `handSpeed`, in degrees a second, and the gun in it turns by itself, too. Where the hand isn't
// animated, the gun makes both turns.
void ShootingObject::TurnGun(Rotation target, float handSpeed) {
    const float handStep = handSpeed * Time::Delta();
    float gunStep = kTurn * Time::Delta();
    if (animatedFirearmRotation)
        animatedFirearmRotation->targetAngle = animatedFirearmRotation->targetAngle.Toward(target, handStep);
    else
        gunStep += handStep;
    SceneObject& gun = firearm->Object();
    Aiming::SetTurn(gun, Object(), Aiming::TurnOf(gun, Object()).Toward(target, gunStep));
}

bool ShootingObject::IsBetweenSeries() const {
    return !shootingSeries || (iShoot == 0 && firearm->shootCountdown < 0);
}

// After the last shot of a series `iShoot` is 0 again.
void ShootingObject::CountShotOfSeries() {
    const bool isLast = iShoot >= bulletsInSeries - 1;
    iShoot = isLast ? 0 : iShoot + 1;
}

void ShootingObject::Fire() {
    if (alwaysShoot) {
        if (!hasBeenStarted) StartRoutine(isShootingEventDriven ? Shooting(timeToFire) : AutoShooting(timeToFire));
        return;
    }
    const bool isReady = timeToFireNow <= 0 && canShoot && !closeAttack;
    if (isReady) FireNext();
}

// Fires a single shot, or the next of a series, and begins the wait for the one after it.
void ShootingObject::FireNext() {
    if (isFirearmRotatable)
        firearm->shootingDirection = firearm->Object().WorldRotation() * Vec2(flippableObject->GetDirectionSign(), 0);
    Shoot();
    if (shootingSeries) CountShotOfSeries();
    const bool isInSeries = shootingSeries && iShoot != 0;
    if (!isInSeries) fireOnceAfterNoticingPlayer = false; // that hero has had his shots

    // The frame's overshoot counts toward the next shot, so that the rhythm is the same at any frame rate.
    const float overshoot = std::max(timeToFireNow, -Time::Delta());
    timeToFireNow = (isInSeries ? timeBetweenBullets : timeToFire) + overshoot;
}

// Most guns fire at once. Others begin an animation, whose event "Shoot" fires them.
void ShootingObject::Shoot() {
    const bool hasLooked = bool(aimPoint);
    if (!hasLooked) return;
    if (initShootSound) initShootSound->Play(Object());
    if (anim) anim->SetTrigger(useLowAttack ? "ShootLow" : kShoot);
    if (!isShootingEventDriven) {
        firearm->InitShoot();
        return;
    }
    if (!keepAimingAfterShootEvent) CalculateShootingDirection();
    if (firearm->firearmAnimator) firearm->firearmAnimator->SetTrigger("Attack");
}

Routine ShootingObject::AutoShooting(float interval) {
    hasBeenStarted = true;
    firearm->InitShoot();
    co_await Seconds(interval);
    hasBeenStarted = false;
}

Routine ShootingObject::Shooting(float interval) {
    hasBeenStarted = true;
    co_await Seconds(reactionTime);
    anim->SetTrigger(kShoot);
    co_await Seconds(interval - reactionTime);
    hasBeenStarted = false;
}

void ShootingObject::ReceiveEvent(const std::string& eventName) {
    if (eventName == "Rotate") isFirearmRotatable = true;
    if (eventName != "Shoot") return;
    firearm->InitShoot();
    if (eventDrivenRotate) isFirearmRotatable = false;
    if (seriesOfEvents) CountShotOfSeries();
}

void ShootingObject::OnDamage() {
    timeToFireNow += Aiming::DelayOfHit(shootDelayOnDamage, damageableObjectEnemy);
}

void ShootingObject::OnChangeIsFrozen(bool isFrozen) {
    if (isEliteInitialized) Aiming::SlowDown(timeToFire, eliteFrozen, isFrozen);
}
COMPONENT(ShootingObject)
