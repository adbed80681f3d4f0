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
constexpr Vec3 kIntoDepth{0, 0, 2};                      // units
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
    Aiming::TargetRandomHero(player);
    if (IsElite()) BecomeElite();
}

// An elite rests less between two dashes. These are longer, hurt more and begin from farther away.
void FlyingMeleeAttacker::BecomeElite() {
    dashCooldown *= 0.5f;
    dashDuration *= 1.5f;
    attackDamage = attackDamage * 3 / 2;
    flyingObject->minimumPlayerDistance *= 1.5f;
}

// Dashes at a hero, and rests for a while. After that the flyer steers again, until a hero is in reach once more.
void FlyingMeleeAttacker::Update() {
    if (isDashing) return Dash();
    dashCooldownLeft -= EnemyDelta();
    if (dashCooldownLeft > 0) return;
    Aiming::TargetRandomHero(player);
    flyingObject->SetSteering(true);
    const bool mayAttack = IsHeroInReach() && World::FindInstance()->CanEnemiesAttack();
    if (!mayAttack) return;
    const bool isWayFree = CalculateDash(); // aims, too
    if (isWayFree) BeginDash();
}

// A flyer follows its hero up to `minimumPlayerDistance`, and dashes from there. It sees a camouflaged one later.
bool FlyingMeleeAttacker::IsHeroInReach() const {
    return IsInPlay(player) && DistanceToPlayer() <= flyingObject->minimumPlayerDistance * Aiming::SightFactor(player);
}

// Aims the dash at the hero, and returns true. With rock in between it keeps its old aim, and returns false.
bool FlyingMeleeAttacker::CalculateDash() {
    const Vec3 hero = player->playerCenter->Position();
    const bool isWayFree = !CommonTools::RaycastFromTo(Position(), hero, kWalls);
    if (isWayFree) AimDash(hero + kIntoDepth); // a part of the speed is lost there: the more, the nearer he is
    return isWayFree;
}

void FlyingMeleeAttacker::AimDash(Vec3 target) {
    dashingVelocity = (target - Position()).Unit() * dashSpeed;
    if (std::abs(dashingVelocity.y) < kLevelDash) dashingVelocity.y = 0;
    if (damageDealer) damageDealer->damageVelocity = dashingVelocity; // pushes the hero along
}

void FlyingMeleeAttacker::FaceDash() {
    if (flippableObject) flippableObject->SetFacingRight(dashingVelocity.x >= 0);
}

void FlyingMeleeAttacker::BeginDash() {
    isDashing = true;
    dashTimeLeft = dashDuration;
    cooliderEnabledAfterAttackStart = false;
    flyingObject->SetSteering(false); // its body stays kinematic, so that thin floors don't stop it
    animator->SetTrigger("Attack");
    if (attackSound) attackSound->Play(Object(), true);
    if (particleOnAttackTransform)
        Effects::Show(particleOnAttack, particleOnAttackTransform->Position(), Object().WorldRotation());
}

// Called in each frame from the beginning of the wind-up to the end of the lunge.
void FlyingMeleeAttacker::Dash() {
    flyingObject->SetSteering(false); // a hit with ice may have switched that on again
    FaceDash();
    flyingObject->RotateTowardsDirection(dashingVelocity);
    dashTimeLeft -= EnemyDelta();
    BecomeHarmfulAfterStart();
    const bool isOver = dashTimeLeft < 0;
    if (!isOver) return WindUpOrLunge();
    EndDash();
    dashCooldownLeft = dashCooldown; // only here: a dash that ice has cut short brings no rest
}

// While the flyer winds up, its aim follows the hero. With the animation "Attack" it lunges along that aim.
void FlyingMeleeAttacker::WindUpOrLunge() {
    const bool isLunging = animator->IsIn("Attack");
    if (isLunging)
        Lunge(dashingVelocity * EnemyDelta());
    else
        CalculateDash(); // aims at him, unless there is rock in between
}

// The first moments of a dash hurt nobody.
void FlyingMeleeAttacker::BecomeHarmfulAfterStart() {
    const bool isStillHarmless = dashTimeLeft >= dashDuration - kHarmlessStart;
    if (isStillHarmless || cooliderEnabledAfterAttackStart) return;
    cooliderEnabledAfterAttackStart = true;
    if (damageDealerCollider) damageDealerCollider->SetEnabled(true);
}

// Slides along rock without dipping its wings into it. Move alone only keeps its body out.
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

// A hit puts off the next dash, and ends one for which the flyer is still winding up. A lunge goes on.
void FlyingMeleeAttacker::OnDamage() {
    const bool hasStarted = bool(animator); // Start finds it
    if (!hasStarted || IsElite()) return;
    RestLonger();
    const bool isLunging = animator->IsIn("Attack");
    if (!isLunging) EndDash(); // even if there is none to end
}

// Each hit adds a little to the rest. That is never longer than a whole one, but at least kLeastRestByHit seconds.
void FlyingMeleeAttacker::RestLonger() {
    const float longerRest = std::min(dashCooldownLeft + kDelayByHit, dashCooldown);
    dashCooldownLeft = std::max(longerRest, kLeastRestByHit);
}

void FlyingMeleeAttacker::OnChangeIsFrozen(bool isFrozen) {
    if (isFrozen && isDashing) EndDash();
}
COMPONENT(FlyingMeleeAttacker)
