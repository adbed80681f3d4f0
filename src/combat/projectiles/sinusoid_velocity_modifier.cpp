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

// Begins the wave, about the line on which the projectile has been shot. Acts only once in a flight. The wave begins at
// a quarter of its cycle, where it moves fastest to the side: so it swings as far up as down.
void SinusoidVelocityModifier::Initialize() {
    if (initialized) return;
    initialized = true;
    cycle = initialCycle * Random(1.f, 1.25f);
    currentTime = cycle / 4;
    initialVelocityPerpendicular = {0, 1}; // of length 1, for a wave of full height; Steer turns it
    Steer(thisRigidbody->velocity);
}

// Lets the projectile go on with its wave about another line of flight. A velocity of 0 ends the wave.
void SinusoidVelocityModifier::Steer(Vec2 velocity) {
    initialVelocity = velocity;
    const bool isFlying = velocity != Vec2();
    if (isFlying) isFlipped = velocity.x < 0; // what has stopped goes on looking to its side
    SwingAcrossLine();
    MirrorPicture();
    if (isFlying) TurnAlong(velocity); // at once: mirrored only, it would be drawn flying backward
}

// Turns the wave to its new line, as high as before. A single shot swings up first, also when it flies left.
void SinusoidVelocityModifier::SwingAcrossLine() {
    const Vec2 left = CommonTools::Perpendicular(initialVelocity.Unit());
    const bool swingsRightFirst = isFlipped && !isInFan;
    initialVelocityPerpendicular = left * (swingsRightFirst ? -Height() : Height());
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
