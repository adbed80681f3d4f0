#include "hazards/traps/poisontrap.h"

#include "common/parts/effects.h"
#include "enemies/parts/align_with_ground.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"
#include "hazards/hero_trigger.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kDryingTime = 0.3f; // seconds
}

void Poisontrap::Created() {
    if (fxEffect) fxEffect->Play();
    startLifeTime = lifeTime;
}

// Called whenever the pool gives out this puddle, which sinks to the ground again.
void Poisontrap::Enabled() {
    lifeTime = startLifeTime;
    if (const auto ground = GetComponent<AlignWithGround>()) ground->SetEnabled(true);
    isDead = false;
}

// A puddle that no hero steps into dries up.
void Poisontrap::Update() {
    if (isDead) return;
    lifeTime -= Time::Delta();
    if (lifeTime <= 0) StartRoutine(DryUp());
}

Routine Poisontrap::DryUp() {
    isDead = true;
    Burst();
    co_await Seconds(kDryingTime);
    Object().SetActive(false);
}

// The puddle hurts the first hero who steps into it, also while it dries up, and is gone.
void Poisontrap::TriggerEntered(const Ref<Collider>& other) {
    if (!IsHeroTrigger(*other)) return;
    Burst();
    Object().SetActive(false);
    other->GetComponentInParent<PlatformerCharacter2D>()->DamagePlayer(hitDamage, {0, 1, 0}, damageInfo);
}

void Poisontrap::Burst() const {
    if (fxEffect) fxEffect->Stop();
    Effects::Show(fxDestroy, Position(), Object().WorldRotation());
}
COMPONENT(Poisontrap)
