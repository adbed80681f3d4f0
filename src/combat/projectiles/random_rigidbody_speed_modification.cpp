#include "combat/projectiles/random_rigidbody_speed_modification.h"

#include "combat/projectiles/ammo.h"
#include "combat/projectiles/sinusoid_velocity_modifier.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/time.h"

namespace {
constexpr float kSlowest = 0.1f; // at a standstill it would forget which way it flies
}

void RandomRigidbodySpeedModification::UpdateVelocity() {
    actualTimeInterval -= Time::Delta();
    if (actualTimeInterval >= 0) return;
    actualTimeInterval = std::max(0.f, actualTimeInterval + timeInterval);
    const float first = GetComponent<Ammo>()->initialVelocityMagnitude;
    const float speed = std::max(kSlowest, Random(first - maxVelocityMinuend, first + maxVelocityAddend));
    const Ref<SinusoidVelocityModifier> wave = GetComponent<SinusoidVelocityModifier>();
    Vec2& velocity = wave ? wave->initialVelocity : GetComponent<Body>()->velocity;
    velocity = velocity.Unit() * speed;
    if (!wave) return;
    // Each height comes from the one before, and never leaves the range.
    Vec2& side = wave->initialVelocityPerpendicular;
    const float height = side.Length() * Random(minSinusAmpModifier, maxSinusAmpModifier);
    side = side.Unit() * std::max(minSinusAmpModifier, std::min(height, maxSinusAmpModifier));
}
COMPONENT(RandomRigidbodySpeedModification)
