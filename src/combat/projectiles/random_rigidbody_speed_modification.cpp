#include "combat/projectiles/random_rigidbody_speed_modification.h"

#include "combat/projectiles/ammo.h"
#include "combat/projectiles/sinusoid_velocity_modifier.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/time.h"

namespace {
constexpr float kSlowest = 0.1f; // at a standstill it would forget which way it flies
}

// Every so often the projectile gets another speed, around that of the shot, and its wave another height.
void RandomRigidbodySpeedModification::UpdateVelocity() {
    actualTimeInterval -= Time::Delta(); // the time until the next change
    const bool isChangeDue = actualTimeInterval < 0;
    if (!isChangeDue) return;
    actualTimeInterval = std::max(0.f, actualTimeInterval + timeInterval);

    const float speedOfShot = GetComponent<Ammo>()->initialVelocityMagnitude;
    const float speed = std::max(kSlowest, Random(speedOfShot - maxVelocityMinuend, speedOfShot + maxVelocityAddend));
    if (const Ref<SinusoidVelocityModifier> wave = GetComponent<SinusoidVelocityModifier>()) {
        wave->initialVelocity = wave->initialVelocity.Unit() * speed;
        ChangeHeight(*wave);
    } else {
        Vec2& velocity = GetComponent<Body>()->velocity;
        velocity = velocity.Unit() * speed;
    }
}

// The first height is 1, and each one is that before times a factor. So all keep within the limits of the factor.
void RandomRigidbodySpeedModification::ChangeHeight(SinusoidVelocityModifier& wave) const {
    const float factor = Random(minSinusAmpModifier, maxSinusAmpModifier);
    const float height = wave.Height() * factor;
    wave.SetHeight(std::max(minSinusAmpModifier, std::min(height, maxSinusAmpModifier)));
}
COMPONENT(RandomRigidbodySpeedModification)
