#include "combat/projectiles/sinusoid_velocity_modifier.h"

#include "combat/projectiles/ammo.h"
#include "common/geometry.h"
#include "core/game_master.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/time.h"

// Keeps the template's values, because each flight changes them.
void SinusoidVelocityModifier::Created() {
    thisRigidbody = GetComponent<Body>();
    ammo = GetComponent<Ammo>();
    initialAdditionalVelocity = additionalVelocity;
    initialCycle = std::max(cycle, 0.01f);
}

// A new flight begins a new wave. But when the heroes are back in its room, the projectile flies on as before.
void SinusoidVelocityModifier::Enabled() {
    const bool fliesOn = ammo && ammo->isLockedOnLevel;
    if (fliesOn) return;
    additionalVelocity = initialAdditionalVelocity;
    initialized = false;
    isInFan = false;
}

// Several that are shot together swing to different sides, and by different amounts.
void SinusoidVelocityModifier::SwingInFan(float amplitude) {
    additionalVelocity = amplitude;
    isInFan = true;
}

// Begins the wave, about the line on which the projectile has been shot. Acts only once in a flight.
void SinusoidVelocityModifier::Initialize() {
    if (initialized) return;
    initialized = true;
    cycle = initialCycle * Random(1.f, 1.25f);
    currentTime = cycle / 4; // where it moves fastest to the side: so it swings as far up as down
    FlyAlong(thisRigidbody->velocity, /*height=*/1);
}

// Lets the projectile go on with its wave, as high as before, about another line of flight. A velocity of 0 stops it.
void SinusoidVelocityModifier::Steer(Vec2 velocity) {
    FlyAlong(velocity, Height());
}

void SinusoidVelocityModifier::FlyAlong(Vec2 velocity, float height) {
    initialVelocity = velocity;
    const bool isFlying = velocity != Vec2();
    if (isFlying) isFlipped = velocity.x < 0; // what has stopped goes on looking to its side
    initialVelocityPerpendicular = SideOfFirstSwing() * height;
    MirrorPicture();
    if (isFlying) TurnAlong(velocity); // at once: mirrored only, it would be drawn flying backward
}

// Each shot of a fan swings to the left of its line first. A single one swings up, whether it flies left or right.
Vec2 SinusoidVelocityModifier::SideOfFirstSwing() const {
    const Vec2 leftOfLine = CommonTools::Perpendicular(initialVelocity.Unit());
    const bool fliesLeft = isFlipped;
    if (isInFan || !fliesLeft) return leftOfLine;
    return -leftOfLine; // which is up
}

// Lets the picture look to the side to which the projectile flies.
void SinusoidVelocityModifier::MirrorPicture() {
    const Vec3 scale = Object().LocalScale();
    const float width = std::abs(scale.x);
    Object().SetLocalScale({isFlipped ? -width : width, scale.y, scale.z});
}

// Tilts the picture to the way that it flies. To the left it is mirrored, and so stays upright.
void SinusoidVelocityModifier::TurnAlong(Vec2 velocity) {
    Object().SetWorldRotation(Rotation(velocity.Angle() + (isFlipped ? 180.f : 0.f)));
}

// Adds up the velocity of this moment: that along the line, and that of the wave to its side.
void SinusoidVelocityModifier::Calculate() {
    const float speedToSide = std::sin(2 * kPi * currentTime / cycle) * additionalVelocity;
    thisRigidbody->velocity = initialVelocity + initialVelocityPerpendicular * speedToSide;
    TurnAlong(thisRigidbody->velocity);
}

// Flies a step of the wave with the velocity of the step's middle: the wave is then the same at any frame rate. It goes
// faster as the run becomes more dangerous.
void SinusoidVelocityModifier::FixedUpdate() {
    Initialize(); // unless that was done as it was shot
    const bool isHeld = ammo && ammo->pausedVelocity;
    const bool hasStopped = initialVelocity == Vec2();
    if (isHeld || hasStopped) return;
    const float halfStep = Time::FixedDelta() * GameMaster::EnemiesGlobalDangerFactor / 2;
    currentTime += halfStep;
    Calculate();
    currentTime += halfStep;
}
COMPONENT(SinusoidVelocityModifier)
