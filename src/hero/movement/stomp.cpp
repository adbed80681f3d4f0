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
#include "hazards/check_player_trigger.h"
#include "hero/movement/stomp_shockwave.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kSideRay = 1.5f, kSightDown = 100; // units: where enemies below are looked for
constexpr float kAimedEnough = 1;                  // units beside the target
constexpr float kBeside = 1.5f;                    // units short of it, so that the hero's edge hits it
constexpr float kShortestFall = 0.1f;              // seconds
constexpr float kFrightened = 10;                  // units around the landing, in which creatures flee
constexpr int kFlee = 1;
constexpr float kBounceSpeed = 30;
constexpr float kBreaks = 4; // units to both sides, in which crates and gold break

bool HurtsOnTouch(const SceneObject& object) {
    return object.GetComponent<CheckPlayerTrigger>() || object.GetComponent<DealDamageOnContact>();
}

// Returns the thing on which a straight fall would land the hero: the last one before the ground.
Ref<SceneObject> FindTargetBelow(Vec2 from) {
    const int enemy = Layers::Find("Enemy"), trigger = Layers::Find("EnemyTrigger");
    Ref<SceneObject> found;
    for (const RayHit& hit : Physics::RayAll(from, {0, -1}, kSightDown, LayerMask{"EnemyTrigger", "Default"})) {
        const SceneObject& object = hit.collider->Object();
        if (object.layer != enemy && object.layer != trigger) break;
        const Ref<DamageableObjectEnemy> model = object.GetComponentInParent<DamageableObjectEnemy>();
        if (model && model->canPlayerStomp && !HurtsOnTouch(object)) found = hit.collider->Object();
    }
    return found;
}
}

void HeroMovement::StartStomp() {
    if (soundDash) soundDash->Play();
    thisRigidbody->velocity = {0, -stompSpeed};
    stompStartY = Position().y;
}

void HeroMovement::MovePlayerToCloseEnemyWhileStomping() {
    Ref<SceneObject> target;
    for (float side : {kSideRay, -kSideRay})
        if (Ref<SceneObject> found = FindTargetBelow(Position() + Vec3(side, 0))) target = found;
    if (!target) return;
    if (Ref<SceneObject> top = target->FindChild("TopColider")) target = top;
    const Vec2 way = target->Position() - Position();
    if (std::abs(way.x) <= kAimedEnough) return;
    Vec2& velocity = thisRigidbody->velocity;
    const float seconds = std::max(kShortestFall, way.y / velocity.y);
    velocity.x = (way.x - std::copysign(kBeside, way.x)) / seconds;
}

// Called at the start and in every frame of the fall.
void HeroMovement::StompPlayer() {
    ShowSpeedLines(stompAdd, true);
    thisRigidbody->velocity.y = -stompSpeed;
    if (stompAnimator) stompAnimator->SetBool("Visible", true);
    anim->SetBool("Stomp", true);
    ChangeUpperBodyStompGroup(true);
    for (const Ref<SceneObject>& point : groundCheckPoints) {
        const RayHit floor = Physics::Ray(point->Position() + Vec3(0, 5), {0, -1}, 5, oneWayMask);
        if (!floor || floor.point.y >= stompStartY) continue;
        SetPosition({Position().x, floor.point.y, Position().z});
        thisCollider->Ignore(floor.collider, false);
        isOnGround = true;
    }
    if (!isOnGround) return;
    timeWasNotOnGround = 0; // no ordinary landing on top of this one
    GameplayTools::NeutralsInAreaReaction(Position(), kFrightened, kFlee);
    StopStompPlayer(true, true);
    StompDebris();
    ShowEffect(fxStompLand, Position(), fxStompPoolIdx);
    if (soundLandStomp) soundLandStomp->Play();
    Vibrate(0.3f, 0.05f, 0.1f);
    anim->SetTrigger("StompLand");
    StompDestroyDestruItems();
}

void HeroMovement::StopStompPlayer(bool doShake, bool doShockwave) {
    isStomping = false;
    ShowSpeedLines(stompAdd, false);
    if (stompAnimator) stompAnimator->SetBool("Visible", false);
    anim->SetBool("Stomp", false);
    thisRigidbody->velocity.y = 0;
    ChangeUpperBodyStompGroup(false);
    const Ref<StompShockwave> wave = GetComponentInChildren<StompShockwave>(kInactiveToo);
    if (isOnGround && doShockwave && wave && !wave->Object().IsActive()) {
        wave->stompDistance = std::abs(Position().y - jumpPeakHeight);
        wave->Object().SetActive(true);
        wave->GenerateShockwave();
    }
    if (doShake) Shake(0.22f, 0.2f);
}

void HeroMovement::ChangeUpperBodyStompGroup(bool stomp) {
    if (headAnimator) headAnimator->SetBool("Stomp", stomp);
}

void HeroMovement::StompDebris() {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!pool || !stompDebris) return;
    for (int i = 0; i < stompDebrisCount; ++i) {
        const Ref<SceneObject> piece =
            pool->GetFromPoolRepositioned(stompDebris, Position(), Rotation(0), stompDebrisPoolIdx);
        if (!piece) return;
        const Ref<Body> body = piece->GetComponent<Body>();
        body->velocity = {float(Random(-12, 12)), float(Random(8, 32))};
        if (Ref<ObjectTimeDestroy> life = piece->GetComponent<ObjectTimeDestroy>()) {
            life->disableInstead = true;
            life->life = Random(1.f, 2.f);
        }
        const float size = float(Random(3, 5));
        piece->SetLocalScale({size, size, size});
        piece->SetLocalRotation(Rotation(float(Random(0, 360))));
        body->angularVelocity = Random(250.f, 1000.f);
    }
}

void HeroMovement::StompDestroyDestruItems() {
    const Vec2 from = Position() + Vec3(0, 1);
    for (float side : {-1.f, 1.f})
        for (const RayHit& hit : Physics::RayAll(from, {side, 0}, kBreaks, LayerMask{"Enemy"})) {
            if (!hit.collider) continue; // broke with the one before
            const Ref<DamageableObjectEnemy> thing = hit.collider->GetComponent<DamageableObjectEnemy>();
            if (!thing || thing->isDead) continue;
            const DamageSource what = thing->damageInfo.source;
            if (what != DamageSource::DestroyableItem && what != DamageSource::DestroyableGold) continue;
            thing->lastDamageInfo = {.source = DamageSource::Player, .type = DamageType::Stomp};
            thing->Kill({0, 1}, Hero());
            ComboSystem::RefreshCombos();
        }
}

void HeroMovement::TriggerEntered(const Ref<Collider>& other) {
    if (other->Object().tag != "EnemyBounceCollider") return;
    const Ref<DamageableObjectEnemy> enemy = other->GetComponentInParent<DamageableObjectEnemy>();
    if (isStomping && enemy) {
        if (enemy->isDead) return;
        HitFromAbove(enemy);
    }
    if (!isOnGround) jumpCountNow = 1; // whoever runs into an enemy may still jump
}

void HeroMovement::HitFromAbove(const Ref<DamageableObjectEnemy>& enemy) {
    if (enemy->canPlayerBounce || enemy->canPlayerStomp) {
        StopStompPlayer(true, true);
        Bounce();
        Vibrate(0.17f);
    }
    isDashingAllowed = 0;
    if (enemy->canPlayerStomp) {
        enemy->lastDamageInfo = {.source = DamageSource::Player, .type = DamageType::Stomp};
        HeroStats::IncrementStat(StatsNames::DamageDealt, enemy->Health);
        if (enemy->soundImpact) enemy->soundImpact->Play(Ref<SceneObject>(enemy->Object()));
        enemy->Kill({0, 1}, Hero());
        Shake(0.5f, 0.32f);
        ShowEffect(fxStompLand, Position(), fxStompPoolIdx);
        Vibrate(0.4f);
        return;
    }
    if (Ref<Animator> figure = enemy->GetComponentInChildren<Animator>())
        figure->SetTrigger(enemy->hasAnimatorBounceStompState ? "BounceStomp" : "Bounce");
    if (enemy->shieldAnimator) enemy->shieldAnimator->SetTrigger("Bounce");
}

void HeroMovement::Bounce() {
    thisRigidbody->velocity.y = kBounceSpeed * bulletTimeModifier;
    userControl->jumpCancelCount = 1;
}
