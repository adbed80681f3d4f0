#include "enemies/shooters/shooting_object.h"

#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "common/current.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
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
constexpr float kLaterRotationDelay = 1;     // seconds
constexpr float kEliteDamage = 1.5f;
constexpr int kSigns = 3;
constexpr AnimatorName kShoot = "Shoot";

Vec2 Delayed(const Ref<SceneObject>& point) {
    return Aiming::PlaceAgo(point->GetComponentInParent<PlatformerCharacter2D>(kInactiveToo), point,
                            ShootingObject::aimDelay);
}
}

void ShootingObject::Initialize() {
    if (std::exchange(isInitialized, true)) return;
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

void ShootingObject::Update() {
    ++GameData::ObjectCounter;
    if ((damageableObjectEnemy && damageableObjectEnemy->isDead) || !IsAnyPlayerInDistance()) return;
    if (!IsInPlay(player)) Aiming::ChooseTarget(player);
    if (!foundPlayerCenterPoint) foundPlayerCenterPoint = player->playerCenter;
    BecomeEliteOnce();
    canAttackTimer -= Time::Delta();

    const bool mayAttack = World::FindInstance()->CanEnemiesAttack();
    viewDistanceModifier = Aiming::SightFactor(player);
    if (initialAlwaysShootValue) alwaysShoot = mayAttack && ItemValue(player, Modifier::Camouflage) < 1;
    if (mayAttack && CanAttackTimer())
        SearchPlayer();
    else
        seePlayer = false;

    CountDown();
    if (alwaysFlipToPlayer) FlipToPlayer();
    Aim();
    if (CanAttackTimer()) Fire();
}

// A rhythm that went on through a freeze would run beside the one that begins after it.
void ShootingObject::Disabled() {
    StopRoutines();
    hasBeenStarted = false;
}

// BecomeEliteOnce cannot run in Start, because the damage model rolls for an elite in its own Start.
void ShootingObject::BecomeEliteOnce() {
    if (std::exchange(isEliteInitialized, true) || !damageableObjectEnemy || !damageableObjectEnemy->isElite) return;
    firearm->isElite = true;
    firearm->damage = int(float(firearm->damage) * kEliteDamage);
    timeToFire *= eliteTimeToFireFactor;
    timeToFireNow *= eliteTimeToFireFactor;
    shootDelayOnDamage = 0;
}

void ShootingObject::SearchPlayer() {
    const bool sawBefore = seePlayer;
    aimPoint = aimForHead ? player->playerTop : player->playerCenter;
    const bool isNear = (player->Position() - Position()).Length() <= ActualViewDistance();
    if (!isNear) Aiming::ChooseTarget(player);
    seePlayer = isNear && (firearm->fireThroughWalls || LookAlongCorridor());
    if (seePlayer) foundPlayerCenterPoint = player->playerCenter;
    if ((seePlayer || alwaysShoot) && (isShootingEventDriven ? keepAimingAfterShootEvent : IsFreeToAim()))
        CalculateShootingDirection();
    if (seePlayer) Notice(sawBefore);
}

// Both edges of a shot's way must be free; else it may still see the hero from low down.
bool ShootingObject::LookAlongCorridor() {
    useLowAttack = false;
    bool isFree = true;
    const Vec2 origin = Origin();
    for (float side : {-1.f, 1.f}) {
        const Vec2 way = (Delayed(player->playerCenter) - origin).Unit();
        isFree &= LookFrom(origin, Vec2(way.y, -way.x) * (side * kCorridor / 2));
    }
    useLowAttack = !isFree && lowFiringPoint && LookFrom(lowFiringPoint->Position(), {});
    return isFree || useLowAttack;
}

// Tries the point that it likes best, the other one, and the feet, going on from where the last look got to.
bool ShootingObject::LookFrom(Vec2 origin, Vec2 offset) {
    const auto reaches = [&](const Ref<SceneObject>& point) {
        aimPoint = point;
        const RayHit hit = Physics::Ray(origin + offset, Delayed(point) - origin, ActualViewDistance(), whatToHit);
        return hit && hit.collider->Object().layer == player->Object().layer; // a friend is no cover
    };
    const Ref<SceneObject> center = player->playerCenter, top = player->playerTop;
    if ((aimPoint == center || (aimForHead && aimPoint == top)) && reaches(aimPoint)) return true;
    if ((aimPoint == center || aimPoint == top) && reaches(aimForHead ? center : top)) return true;
    if (reaches(player->playerBottom)) return true;
    Aiming::ChooseTarget(player);
    return false;
}

void ShootingObject::Notice(bool sawBefore) {
    const bool isNews = !sawBefore && !fireOnceAfterNoticingPlayer;
    if (isNews) timeToFireNow = std::max(reactionTime, timeToFireNow);
    if (!isNews && seePlayerFirst) return;
    Aiming::ShowSign(seePlayerFirst ? fxSee_02 : fxSee_01, particleSeePoint);
    if (firearm->fxShoot) firearm->fxShoot->Play();
    if (!std::exchange(seePlayerFirst, true)) reactionTime = reactionTimeSecond;
    fireOnceAfterNoticingPlayer = true;
}

void ShootingObject::CountDown() {
    const bool isEager = seePlayer || fireOnceAfterNoticingPlayer || firearm->isRandomDirectionShooter;
    warning.cooldown -= Time::Delta();
    if (isEager || timeToFireNow > reactionTime) timeToFireNow -= Time::Delta();
    if (isEager && timeToFireNow <= reactionTime && timeToFireNow < beforeShootSoundTime)
        warning.Sound(beforeShootSound, Object());

    if (!shootMarker) return;
    const float left = std::clamp(timeToFireNow / timeToFire, 0.f, 1.f); // a shot that is held back is long overdue
    if (isEager) shootMarker->SetLocalScale({2 * left, 2 * left, 2 * left});
    shootMarker->GetComponent<SpriteRenderer>()->materialColor = isEager ? Color{1, 1, 1, 1 - left} : Color{1, 0, 0, 0};
}

void ShootingObject::Aim() {
    const Vec2 way = Delayed(foundPlayerCenterPoint) - Vec2(firearm->firePoint->Position());
    const bool isNear = way.x < GameOptions::aspectRatioModifier * float(xViewDistance) && way.y < float(yViewDistance);
    if (!isNear || !(seePlayer || alwaysLookAtPlayer || fireOnceAfterNoticingPlayer)) {
        if ((isFirearmRotatable || eventDrivenRotate) && IsBetweenSeries()) ReturnToIdlePostion();
        return;
    }
    TurnBody();
    if (isFirearmRotatable && IsFreeToAim() && !(anim && anim->IsIn(kShoot))) FireArmRotation(false);
    if (eventDrivenRotate && !isFirearmRotatable && (!seriesOfEvents || iShoot == 0)) ReturnToIdlePostion();
}

void ShootingObject::TurnBody() {
    if (!hasDelay) {
        const bool isShooting = anim && (anim->IsIn(kShoot) || anim->NextState().name == kShoot.text);
        if ((seePlayer || !fireOnceAfterNoticingPlayer) && !isShooting && IsFreeToAim()) FlipToPlayer();
    } else if (flippableObject->playerCenterPoint = foundPlayerCenterPoint; flippableObject->isFlippedToPlayer()) {
        rotationDelay = kLaterRotationDelay;
    } else {
        rotationDelay -= Time::Delta();
        if (rotationDelay > 0) return;
        FlipToPlayer();
    }
    if (lookingAtPlayer) HeadRotation(enemyHead, foundPlayerCenterPoint, leftLimit, rightLimit);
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

Rotation ShootingObject::GunTarget() const {
    const bool facingRight = flippableObject->facingRight;
    if (seePlayer) return Aiming::TurnAlong(firearm->shootingDirection, facingRight);
    const Vec2 way = alwaysRotateFirearm ? Delayed(foundPlayerCenterPoint) - Origin() : firearm->shootingDirection;
    const float limit = alwaysLookAtPlayer ? kBlindAim : 180;
    return Aiming::TurnAlong(way, facingRight, limit, limit);
}

void ShootingObject::FireArmRotation(bool toIdle) {
    const Rotation target = toIdle ? Rotation(0) : GunTarget();
    const float first = (toIdle ? kIdleTurn : kTurn) * Time::Delta();
    float step = kTurn * Time::Delta();
    if (animatedFirearmRotation)
        animatedFirearmRotation->targetAngle = animatedFirearmRotation->targetAngle.Toward(target, first);
    else
        step += first;
    SceneObject& gun = firearm->Object();
    Aiming::SetTurn(gun, Object(), Aiming::TurnOf(gun, Object()).Toward(target, step));
}

void ShootingObject::ReturnToIdlePostion() {
    FireArmRotation(true);
    if (enemyHead && !alwaysLookAtPlayer)
        enemyHead->SetLocalRotation(enemyHead->LocalRotation().Toward(Rotation(0), kTurn * Time::Delta()));
}

bool ShootingObject::IsBetweenSeries() const {
    return !shootingSeries || (iShoot == 0 && firearm->shootCountdown < 0);
}

bool ShootingObject::NextOfSeries() {
    iShoot = iShoot < bulletsInSeries - 1 ? iShoot + 1 : 0;
    return iShoot != 0;
}

void ShootingObject::Fire() {
    if (alwaysShoot) {
        if (!hasBeenStarted) StartRoutine(isShootingEventDriven ? Shooting(timeToFire) : AutoShooting(timeToFire));
        return;
    }
    if (timeToFireNow > 0 || !canShoot || closeAttack) return;
    if (isFirearmRotatable)
        firearm->shootingDirection = firearm->Object().WorldRotation() * Vec2(flippableObject->GetDirectionSign(), 0);
    Shoot();
    const bool goesOn = shootingSeries && NextOfSeries();
    // The frame's overshoot counts toward the next shot, so that the rhythm is the same at any frame rate.
    timeToFireNow = (goesOn ? timeBetweenBullets : timeToFire) + std::max(timeToFireNow, -Time::Delta());
    if (!goesOn) fireOnceAfterNoticingPlayer = false;
}

void ShootingObject::Shoot() {
    if (!aimPoint) return;
    if (initShootSound) initShootSound->Play(Object());
    if (anim) anim->SetTrigger(useLowAttack ? "ShootLow" : kShoot);
    if (!isShootingEventDriven) return firearm->InitShoot();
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
    if (seriesOfEvents) NextOfSeries();
}

void ShootingObject::OnDamage() {
    timeToFireNow += Aiming::DelayOfHit(shootDelayOnDamage, damageableObjectEnemy);
}

void ShootingObject::OnChangeIsFrozen(bool isFrozen) {
    if (isEliteInitialized) Aiming::SlowDown(timeToFire, eliteFrozen, isFrozen);
}
COMPONENT(ShootingObject)
