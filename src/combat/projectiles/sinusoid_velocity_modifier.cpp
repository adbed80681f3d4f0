#include "combat/projectiles/sinusoid_velocity_modifier.h"

#include "combat/projectiles/ammo.h"
#include "common/geometry.h"
#include "core/game_master.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/time.h"

void SinusoidVelocityModifier::Created() {
    thisRigidbody = GetComponent<Body>();
    ammo = GetComponent<Ammo>();
    initialAdditionalVelocity = additionalVelocity;
    initialCycle = std::max(cycle, 0.01f);
}

void SinusoidVelocityModifier::Enabled() {
    if (ammo && ammo->isLockedOnLevel) return;
    additionalVelocity = initialAdditionalVelocity;
    initialized = isInFan = false;
}

void SinusoidVelocityModifier::SwingInFan(float amplitude) {
    additionalVelocity = amplitude;
    isInFan = true;
}

void SinusoidVelocityModifier::Initialize() {
    if (std::exchange(initialized, true)) return;
    cycle = initialCycle * Random(1.f, 1.25f);
    currentTime = cycle / 4; // fastest to the side, so that it swings as far up as down
    initialVelocityPerpendicular = {0, 1};
    Steer(thisRigidbody->velocity);
}

void SinusoidVelocityModifier::Steer(Vec2 velocity) {
    initialVelocity = velocity;
    if (velocity != Vec2()) isFlipped = velocity.x < 0;
    const float side = isFlipped && !isInFan ? -1 : 1;
    initialVelocityPerpendicular =
        CommonTools::Perpendicular(velocity.Unit()) * (side * initialVelocityPerpendicular.Length());
    const Vec3 scale = Object().LocalScale();
    Object().SetLocalScale({std::copysign(scale.x, isFlipped ? -1.f : 1.f), scale.y, scale.z});
    if (velocity != Vec2()) TurnAlong(velocity); // at once: mirrored only, it would be drawn flying backward
}

void SinusoidVelocityModifier::TurnAlong(Vec2 velocity) {
    Object().SetWorldRotation(Rotation(velocity.Angle() + (isFlipped ? 180.f : 0.f)));
}

void SinusoidVelocityModifier::Calculate() {
    const float swing = std::sin(2 * kPi * currentTime / cycle) * additionalVelocity;
    thisRigidbody->velocity = initialVelocity + initialVelocityPerpendicular * swing;
    TurnAlong(thisRigidbody->velocity);
}

// A step is flown with the velocity of its middle: the wave is then the same at any frame rate.
void SinusoidVelocityModifier::FixedUpdate() {
    Initialize();
    if (initialVelocity == Vec2() || (ammo && ammo->pausedVelocity)) return;
    const float half = Time::FixedDelta() * GameMaster::EnemiesGlobalDangerFactor / 2;
    currentTime += half;
    Calculate();
    currentTime += half;
}
COMPONENT(SinusoidVelocityModifier)
