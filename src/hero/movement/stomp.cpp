// A fall at full speed that kills what is below, or bounces off it.
#include "combat/combo_system.h"
#include "combat/damage/deal_damage_on_contact.h"
#include "combat/damageable_object_enemy.h"
#include "combat/gameplay_tools.h"
#include "common/object_pool.h"
#include "common/parts/lifetimes.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/time.h"
#include "hazards/check_player_trigger.h"
#include "hero/movement/stomp_shockwave.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "presentation/camera/camera_shake.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kSideRay = 1.5f, kSightDown = 100;      // units: where enemies below are looked for
constexpr float kAimedEnough = 1;                       // units beside the target
constexpr float kShortOfTarget = 1.5f;                  // units, so that the hero's edge hits it
constexpr float kShortestFall = 0.1f, kLongestFall = 2; // seconds
constexpr float kFrightens = 10;                        // units around the landing, in which creatures flee
constexpr int kFlee = 1;
constexpr float kBounceSpeed = 30;
constexpr float kPassedWithin = 5; // units above the feet, in which a floor may be that was just passed
constexpr float kBreaksWithin = 4; // units to both sides, in which crates and gold break

bool CanBeStomped(const SceneObject& object) {
    const bool hurtsOnTouch = object.GetComponent<CheckPlayerTrigger>() || object.GetComponent<DealDamageOnContact>();
    const Ref<DamageableObjectEnemy> enemy = object.GetComponentInParent<DamageableObjectEnemy>();
    return enemy && enemy->canPlayerStomp && !hurtsOnTouch;
}

// Returns the enemy between this place and the ground below whom a stomp would kill; of several, the lowest.
Ref<SceneObject> FindTargetBelow(Vec2 from) {
    const int enemies = Layers::Find("Enemy"), theirTriggers = Layers::Find("EnemyTrigger");
    Ref<SceneObject> lowest;
    for (const RayHit& hit : Physics::RayAll(from, {0, -1}, kSightDown, LayerMask{"EnemyTrigger", "Default"})) {
        SceneObject& object = hit.collider->Object();
        const bool isGround = object.layer != enemies && object.layer != theirTriggers;
        if (isGround) break;
        if (CanBeStomped(object)) lowest = object; // the hits come from above
    }
    return lowest;
}

// Returns whom a stomp from this place nearly hits: the enemy below its left side or else its right one, and of him the
// top if he has one.
Ref<SceneObject> FindTargetNearlyBelow(Vec3 place) {
    Ref<SceneObject> target = FindTargetBelow(place - Vec3(kSideRay, 0));
    if (!target) target = FindTargetBelow(place + Vec3(kSideRay, 0));
    const Ref<SceneObject> top = target ? target->FindChild("TopColider") : nullptr;
    return top ? top : target;
}

// Throws a piece of debris up. It is in the air for a second or two.
void ThrowDebris(SceneObject& piece) {
    Body& body = *piece.GetComponent<Body>();
    body.velocity = {float(Random(-12, 12)), float(Random(8, 32))}; // units a second
    if (Ref<ObjectTimeDestroy> life = piece.GetComponent<ObjectTimeDestroy>()) {
        life->disableInstead = true; // the pool throws it again
        life->life = Random(1.f, 2.f);
    }
    const float size = float(Random(3, 5));
    piece.SetLocalScale({size, size, size});
    piece.SetLocalRotation(Rotation(float(Random(0, 360))));
    body.angularVelocity = Random(250.f, 1000.f); // degrees a second
}

bool IsBreakable(const DamageableObjectEnemy& thing) {
    const DamageSource kind = thing.damageInfo.source;
    return kind == DamageSource::DestroyableItem || kind == DamageSource::DestroyableGold;
}

void ShowBounceOff(const DamageableObjectEnemy& enemy) {
    if (Ref<Animator> figure = enemy.GetComponentInChildren<Animator>())
        figure->SetTrigger(enemy.hasAnimatorBounceStompState ? "BounceStomp" : "Bounce");
    if (enemy.shieldAnimator) enemy.shieldAnimator->SetTrigger("Bounce");
}
}

// Begins a fall straight down at full speed. It takes the place of a dash, and sounds like one.
void HeroMovement::StartStomp() {
    isStomping = true;
    stompTimeLeft = kLongestFall;
    StopDash();
    if (soundDash) soundDash->Play();
    thisRigidbody->velocity = {0, -stompSpeed};
    stompStartY = Position().y;
}

// Called right after StartStomp. Turns the fall toward an enemy who stands nearly below, so that at least the edge of
// the hero hits him.
void HeroMovement::MovePlayerToCloseEnemyWhileStomping() {
    const Ref<SceneObject> target = FindTargetNearlyBelow(Position());
    if (!target) return;
    const Vec2 wayToTarget = target->Position() - Position();
    const bool hitsAnyway = std::abs(wayToTarget.x) <= kAimedEnough;
    if (!hitsAnyway) TurnStompAside(wayToTarget);
}

// Lets the hero fall so far aside that his edge hits the target.
void HeroMovement::TurnStompAside(Vec2 wayToTarget) {
    Vec2& velocity = thisRigidbody->velocity;
    const float secondsOfFall = std::max(kShortestFall, wayToTarget.y / velocity.y);
    const float wayAside = wayToTarget.x - std::copysign(kShortOfTarget, wayToTarget.x);
    velocity.x = wayAside / secondsOfFall;
}

// Lets a stomp go on: the hero falls at full speed, or lands. Called when it begins, in every frame of it, and when a
// fixed step has led to the ground.
void HeroMovement::StompPlayer() {
    ShowStomp(true);
    thisRigidbody->velocity.y = -stompSpeed;
    StandOnPassedFloor(); // which is ground, too
    if (isOnGround) LandStomp();
}

// At the speed of a stomp the hero may have fallen past a floor before it could hold him. Then he is put back onto it.
void HeroMovement::StandOnPassedFloor() {
    for (const Ref<SceneObject>& foot : groundCheckPoints) {
        const Vec3 above = foot->Position() + Vec3(0, kPassedWithin);
        const RayHit floor = Physics::Ray(above, {0, -1}, kPassedWithin, oneWayMask);
        const bool wasPassed = floor && floor.point.y < stompStartY; // and not above him from the start
        if (wasPassed) PutOntoFloor(floor);
    }
}

// From now on the floor holds the hero.
void HeroMovement::PutOntoFloor(const RayHit& floor) {
    SetPosition({Position().x, floor.point.y, Position().z});
    thisCollider->Ignore(floor.collider, false);
    isOnGround = true;
}

// All that happens where a stomp comes down.
void HeroMovement::LandStomp() {
    timeWasNotOnGround = 0; // no ordinary landing on top of this one
    GameplayTools::NeutralsInAreaReaction(Position(), kFrightens, kFlee);
    StopStompPlayer(kWithShake, kWithShockwave);
    StompDebris();
    ShowEffect(fxStompLand, Position(), fxStompPoolIdx);
    if (soundLandStomp) soundLandStomp->Play();
    Vibrate(0.3f, 0.05f, 0.1f);
    anim->SetTrigger("StompLand");
    StompDestroyDestruItems();
}

// A stomp that hits nothing ends after a while.
void HeroMovement::LimitStomp() {
    if (stompTimeLeft > 0) stompTimeLeft -= Time::FixedDelta();
    if (stompTimeLeft <= 0) StopStompPlayer(kWithShake, kWithShockwave);
}

// Ends the hero's stomp, wherever he is: in the air he falls on by himself. Only a landing can make a shockwave.
void HeroMovement::StopStompPlayer(bool doShake, bool doShockwave) {
    isStomping = false;
    thisRigidbody->velocity.y = 0;
    ShowStomp(false);
    if (doShockwave && isOnGround) StartShockwave();
    if (doShake) Shake(0.22f, 0.2f);
}

// The wave depends on how far the hero has fallen, also before the stomp.
void HeroMovement::StartShockwave() {
    const Ref<StompShockwave> wave = GetComponentInChildren<StompShockwave>(kInactiveToo);
    const bool isStillRunning = wave && wave->Object().IsActive();
    if (!wave || isStillRunning) return;
    wave->stompDistance = std::abs(Position().y - jumpPeakHeight);
    wave->Object().SetActive(true);
    wave->GenerateShockwave();
}

// Shows the pose and the speed lines of the fall, or takes them back.
void HeroMovement::ShowStomp(bool isShown) {
    ShowSpeedLines(stompAdd, isShown);
    if (stompAnimator) stompAnimator->SetBool("Visible", isShown);
    if (anim) anim->SetBool("Stomp", isShown);
    ChangeUpperBodyStompGroup(isShown);
}

void HeroMovement::ChangeUpperBodyStompGroup(bool stomp) {
    if (headAnimator) headAnimator->SetBool("Stomp", stomp);
}

// Throws up debris where a stomp has landed.
void HeroMovement::StompDebris() {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!pool || !stompDebris) return;
    for (int i = 0; i < stompDebrisCount; ++i) {
        const Ref<SceneObject> piece =
            pool->GetFromPoolRepositioned(stompDebris, Position(), Rotation(0), stompDebrisPoolIdx);
        if (!piece) return;
        ThrowDebris(*piece);
    }
}

// Breaks the crates and the gold on both sides of the landing.
void HeroMovement::StompDestroyDestruItems() {
    for (float side : {-1.f, 1.f}) BreakThingsBeside(side);
}

// Breaks the crates and the gold on that side, which are made like enemies.
void HeroMovement::BreakThingsBeside(float side) {
    for (const RayHit& hit : Physics::RayAll(Position() + Vec3(0, 1), {side, 0}, kBreaksWithin, LayerMask{"Enemy"})) {
        const bool brokeWithOneBefore = !hit.collider;
        if (brokeWithOneBefore) continue;
        const Ref<DamageableObjectEnemy> thing = hit.collider->GetComponent<DamageableObjectEnemy>();
        if (thing && !thing->isDead && IsBreakable(*thing)) BreakByStomp(*thing);
    }
}

void HeroMovement::BreakByStomp(DamageableObjectEnemy& thing) {
    thing.lastDamageInfo = {.source = DamageSource::Player, .type = DamageType::Stomp};
    thing.Kill({0, 1}, Hero());
    ComboSystem::RefreshCombos(); // breaking things keeps a combo alive
}

// Called when the hero touches something, of which only the tops of enemies matter here. A stomp hits an enemy there,
// and after any touch the hero may jump on.
void HeroMovement::TriggerEntered(const Ref<Collider>& other) {
    const bool isTopOfEnemy = other->Object().tag == "EnemyBounceCollider";
    if (!isTopOfEnemy) return;
    const Ref<DamageableObjectEnemy> enemy = other->GetComponentInParent<DamageableObjectEnemy>();
    if (isStomping && enemy) {
        if (enemy->isDead) return; // the stomp goes on through him
        HitFromAbove(enemy);
    }
    if (!isOnGround) jumpCountNow = 1; // as after a first jump
}

// Kills the enemy, or bounces off one that can't be killed in this way. With an enemy who allows neither, the stomp
// goes on.
void HeroMovement::HitFromAbove(const Ref<DamageableObjectEnemy>& enemy) {
    const bool throwsHeroUp = enemy->canPlayerBounce || enemy->canPlayerStomp;
    if (throwsHeroUp) Bounce();
    RenewDashes();
    if (enemy->canPlayerStomp)
        KillByStomp(*enemy);
    else
        ShowBounceOff(*enemy);
}

void HeroMovement::KillByStomp(DamageableObjectEnemy& enemy) {
    enemy.lastDamageInfo = {.source = DamageSource::Player, .type = DamageType::Stomp};
    HeroStats::IncrementStat(StatsNames::DamageDealt, enemy.Health);
    if (enemy.soundImpact) enemy.soundImpact->Play(Ref<SceneObject>(enemy.Object()));
    enemy.Kill({0, 1}, Hero());
    Shake(0.5f, CameraShake::kUsualTime);
    ShowEffect(fxStompLand, Position(), fxStompPoolIdx);
    Vibrate(0.4f);
}

// Ends the stomp, and throws the hero up from what he has landed on.
void HeroMovement::Bounce() {
    StopStompPlayer(kWithShake, kWithShockwave);
    thisRigidbody->velocity.y = kBounceSpeed * bulletTimeModifier;
    userControl->jumpCancelCount = 1; // letting go of Jump doesn't cut this short
    Vibrate(0.17f);
}
