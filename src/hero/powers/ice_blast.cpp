#include "hero/powers/ice_blast.h"

#include "combat/damageable_object_enemy.h"
#include "common/prefab_reference.h"
#include "engine/physics/physics.h"
#include "engine/time.h"

namespace {
constexpr int kStep = 3;                               // units
constexpr float kFirstWave = 1 / 6.f, kLaterWaves = 1; // seconds that they take
}

// Sends out a wave, the first one faster than those after it. `isActive` stays off: a power that is on ends with its
// hero, but the frost outlives him.
void IceBlast::ApplyPower() {
    const float secondsOfWave = hasSentWave ? kLaterWaves : kFirstWave;
    hasSentWave = true;
    actualDuration = secondsOfWave + Duration(); // until those thaw whom the wave reaches last
    FlashFrame();
    SendWave(secondsOfWave);
    BeginAfterEffect(); // as EndPower does for a power that was on
}

// Lets a wave spread from where the hero is now, in the place of an earlier one.
void IceBlast::SendWave(float seconds) {
    startPosition = Position();
    if (const Ref<SceneObject> wave = PrefabReference::GetPrefab("Player_IceBlast")) Instantiate(wave, Position());
    StopRoutine(spreading);
    spreading = StartRoutine(Spread(seconds));
}

void IceBlast::StopWave() {
    StopRoutine(spreading);
    actualRadius = 0;
}

// Lets the wave grow for so many seconds, in steps that don't depend on the frame rate.
Routine IceBlast::Spread(float seconds) {
    const float steps = radius, secondsAStep = seconds / steps;
    actualRadius = 0;
    float passed = 0;
    for (float step = 0; step < steps; ++step) {
        while (passed < step * secondsAStep) {
            co_await NextFrame();
            passed += Time::Delta();
        }
        FreezeWave();
    }
    actualRadius = 0; // there is no wave any more
}

// Lets the wave grow by a step, and freezes all enemies that it has reached.
void IceBlast::FreezeWave() {
    actualRadius += kStep;
    FreezeEnemiesInWave();
    const bool isAsWideAsBurst = float(actualRadius) > Item(Modifier::SuperPowerDamageRange);
    if (isAsWideAsBurst) DealBurst(startPosition); // which some items add, and which hurts only once for each use
}

void IceBlast::FreezeEnemiesInWave() {
    const int count = Physics::InCircle(startPosition, float(actualRadius), LayerMask{"Enemy"}, collidersInRadius);
    for (const Ref<Collider>& reached : std::span(collidersInRadius).first(size_t(count)))
        if (const Ref<DamageableObjectEnemy> enemy = reached->GetComponent<DamageableObjectEnemy>())
            enemy->SetIsFrozen(true, Duration(), kind);
}
COMPONENT(IceBlast)
