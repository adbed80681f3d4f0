#include "enemies/flyers/flying_melee_attacker.h"

#include "combat/damage/deal_damage_on_contact.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/geometry.h"
#include "common/parts/effects.h"
#include "enemies/enemy_time.h"
#include "enemies/flying_object.h"
#include "enemies/parts/flippable_object.h"
#include "enemies/shooters/aiming.h"
#include "engine/animation/animator.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/render/particle_system.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"
#include "world/world.h"

namespace {
constexpr float kHarmlessStart = 0.3f;                   // seconds of a dash
constexpr float kDelayByHit = 0.2f, kLeastRestByHit = 1; // seconds
constexpr float kWings = 0.6f;                           // units around its middle
constexpr float kLevelDash = 1;                          // units a second: a dash that climbs less flies level
constexpr Vec3 kBehindHero{0, 0, 2};                     // aiming into the depth makes a lunge from near by slower
}

bool FlyingMeleeAttacker::IsElite() const {
    return GetComponent<DamageableObjectEnemy>()->isElite;
}

float FlyingMeleeAttacker::DistanceToPlayer() const {
    return (player->playerCenter->Position() - Position()).Length();
}

void FlyingMeleeAttacker::Start() {
    flyingObject = GetComponent<FlyingObject>();
    flippableObject = GetComponent<FlippableObject>();
    animator = GetComponentInChildren<Animator>();
    body = GetComponent<Body>();
    if (damageDealer) {
        damageDealerCollider = damageDealer->GetComponent<Collider>();
        damageDealerCollider->SetEnabled(false);
    }
    Effects::Prepare(particleOnAttack);
    Aiming::ChooseTarget(player);
    if (!IsElite()) return;
    dashCooldown *= 0.5f;
    dashDuration *= 1.5f;
    attackDamage = attackDamage * 3 / 2;
    flyingObject->minimumPlayerDistance *= 1.5f;
}

void FlyingMeleeAttacker::Update() {
    if (isDashing) return Dash();
    dashCooldownLeft -= EnemyDelta();
    if (dashCooldownLeft > 0) return;
    Aiming::ChooseTarget(player);
    flyingObject->SetSteering(true);
    if (IsInPlay(player) && DistanceToPlayer() <= flyingObject->minimumPlayerDistance * Aiming::SightFactor(player) &&
        World::FindInstance()->CanEnemiesAttack() && CalculateDash())
        BeginDash();
}

bool FlyingMeleeAttacker::CalculateDash() {
    const Vec3 target = player->playerCenter->Position() + kBehindHero;
    const bool isClear = !CommonTools::RaycastFromTo(Position(), target, kWalls);
    if (isClear) AimDash(target);
    if (damageDealer) damageDealer->damageVelocity = dashingVelocity;
    return isClear;
}

void FlyingMeleeAttacker::AimDash(Vec3 target) {
    isDashing = true;
    dashingVelocity = (target - Position()).Unit() * dashSpeed;
    if (std::abs(dashingVelocity.y) < kLevelDash) dashingVelocity.y = 0;
}

void FlyingMeleeAttacker::FaceDash() {
    if (flippableObject) flippableObject->SetFacingRight(dashingVelocity.x >= 0);
}

void FlyingMeleeAttacker::BeginDash() {
    flyingObject->SetSteering(false); // its body stays kinematic, so that thin floors don't stop it
    if (attackSound) attackSound->Play(Object(), true);
    dashTimeLeft = dashDuration;
    animator->SetTrigger("Attack");
    cooliderEnabledAfterAttackStart = false;
    if (particleOnAttackTransform)
        Effects::Show(particleOnAttack, particleOnAttackTransform->Position(), Object().WorldRotation());
}

void FlyingMeleeAttacker::Dash() {
    flyingObject->SetSteering(false); // a hit of ice switches it on
    FaceDash();
    flyingObject->RotateTowardsDirection(dashingVelocity);
    dashTimeLeft -= EnemyDelta();
    if (dashTimeLeft < dashDuration - kHarmlessStart && !std::exchange(cooliderEnabledAfterAttackStart, true) &&
        damageDealerCollider)
        damageDealerCollider->SetEnabled(true);

    if (dashTimeLeft < 0) {
        EndDash();
        dashCooldownLeft = dashCooldown;
    } else if (animator->IsIn("Attack")) {
        Lunge(dashingVelocity * EnemyDelta());
    } else {
        CalculateDash(); // the aim follows the hero until the lunge begins
    }
}

// Slides along rock without dipping its wings into it.
void FlyingMeleeAttacker::Lunge(Vec2 step) {
    for (const Vec2 part : {Vec2{step.x, 0}, Vec2{0, step.y}}) {
        const Vec3 before = Position();
        flyingObject->Move(part);
        std::array<Ref<Collider>, 1> rock;
        if (Physics::InCircle(Position(), kWings, kWalls, rock) > 0) SetPosition(before);
    }
}

void FlyingMeleeAttacker::EndDash() {
    isDashing = false;
    animator->SetTrigger("EndAttack");
    animator->ResetTrigger("Attack");
    if (damageDealerCollider) damageDealerCollider->SetEnabled(false);
}

void FlyingMeleeAttacker::OnDamage() {
    if (!animator || IsElite()) return;
    dashCooldownLeft = std::max(kLeastRestByHit, std::min(dashCooldownLeft + kDelayByHit, dashCooldown));
    if (!animator->IsIn("Attack")) EndDash();
}

void FlyingMeleeAttacker::OnChangeIsFrozen(bool isFrozen) {
    if (isFrozen && isDashing) EndDash();
}
COMPONENT(FlyingMeleeAttacker)
