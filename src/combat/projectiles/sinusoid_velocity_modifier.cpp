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

// The pool has handed the projectile out for a new flight, which begins a new wave. Or the heroes are back in the room
// in which it flew, and it flies on as before.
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

// Begins the wave, about the line on which the projectile has been shot.
void SinusoidVelocityModifier::Initialize() {
    if (initialized) return;
    initialized = true;
    cycle = initialCycle * Random(1.f, 1.25f);
    currentTime = cycle / 4;               // fastest to the side, so that it swings as far up as down
    initialVelocityPerpendicular = {0, 1}; // its length is the wave's height; Steer turns it to the side
    Steer(thisRigidbody->velocity);
}

// Gives the wave another line to fly about, and turns the picture along it. The wave stays as high as it was. A
// velocity of 0 ends flight and wave for good, and the picture then keeps its side.
void SinusoidVelocityModifier::Steer(Vec2 velocity) {
    const bool isFlying = velocity != Vec2();
    if (isFlying) isFlipped = velocity.x < 0;
    const float heightOfWave = initialVelocityPerpendicular.Length();
    const bool swingsOtherWay = isFlipped && !isInFan; // a single shot swings up first, whether to the right or left
    const Vec2 side = CommonTools::Perpendicular(velocity.Unit());
    initialVelocity = velocity;
    initialVelocityPerpendicular = side * (swingsOtherWay ? -heightOfWave : heightOfWave);

    MirrorPicture();
    if (isFlying) TurnAlong(velocity); // at once: mirrored only, it would be drawn flying backward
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

// Gives the projectile the velocity of this moment of the wave.
void SinusoidVelocityModifier::Calculate() {
    const float swing = std::sin(2 * kPi * currentTime / cycle) * additionalVelocity;
    thisRigidbody->velocity = initialVelocity + initialVelocityPerpendicular * swing;
    TurnAlong(thisRigidbody->velocity);
}

// A step is flown with the velocity of its middle: the wave is then the same at any frame rate.
void SinusoidVelocityModifier::FixedUpdate() {
    Initialize();
    const bool isHeld = ammo && ammo->pausedVelocity;
    const bool hasStopped = initialVelocity == Vec2();
    if (isHeld || hasStopped) return;
    const float halfStep = Time::FixedDelta() * GameMaster::EnemiesGlobalDangerFactor / 2;
    currentTime += halfStep;
    Calculate();
    currentTime += halfStep;
}
COMPONENT(SinusoidVelocityModifier)
