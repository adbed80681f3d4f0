// The glow around a hero whose combo protects it.
#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/render/light2d.h"
#include "engine/render/particle_system.h"
#include "hero/health/hero_health.h"
#include "presentation/sound/sound_trigger.h"
#include "world/world.h"

namespace {
constexpr float kEndVolume = 0.25f;
constexpr float kRadius = 12, kRadiusAShield = 4;           // units of the hero's light
constexpr float kLightAlpha = 0.55f, kAlphaAShield = 0.15f; // of the light
constexpr float kGlowAShield = 0.14f;                       // alpha
constexpr float kLightFades = 0.5f;                         // seconds after his death
}

// In a secret room, where combo shields don't protect, the aura is hidden.
void HeroHealth::UpdateComboAura() {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room) return;
    if (room->isSecretLevel)
        DisableComboAura();
    else
        ShowComboShields();
}

// Shows by sparks, sound and light how many combo shields protect the hero.
void HeroHealth::ShowComboShields() {
    const bool wasShown = comboAuraActive; // in the last frame
    comboAuraActive = !isDead && comboShieldCounter > 0;
    ShowAuraBurst(/*begins=*/comboShieldCounter > 0 && !wasShown);
    UpdateAuraSound();
    SetShown(comboAura, comboAuraActive);
    for (const Ref<SceneObject>& spark : torvexSparks) SetShown(spark, comboAuraActive); // all over his figure
    UpdateAuraLight();
}

// The burst begins with the first shield, and stays until its last spark is out.
void HeroHealth::ShowAuraBurst(bool begins) {
    if (!comboAuraStart) return;
    const Ref<ParticleSystem> sparks = comboAuraStart->GetComponentInChildren<ParticleSystem>(kInactiveToo);
    const bool isBurning = sparks && sparks->Count() > 0;
    comboAuraStart->SetActive(begins || isBurning);
}

// Hums as long as a shield is up, and tells its end.
void HeroHealth::UpdateAuraSound() {
    if (!soundAura || soundAura->IsPlaying() == comboAuraActive) return;
    if (comboAuraActive) {
        soundAura->Play();
    } else {
        soundAura->Stop();
        SoundTrigger::PlayUISound("event:/UserInterface/Interface_Ingame/InGame_Player_5thCombo_Stop", kEndVolume);
    }
}

// The hero's light grows with each shield, and goes out when he dies.
void HeroHealth::UpdateAuraLight() {
    const float shields = float(comboShieldCounter);
    if (light2D) {
        const float life = isDead ? std::clamp((kLightFades - timeIsDead) / kLightFades, 0.f, 1.f) : 1;
        light2D->radius = kRadiusAShield * shields + kRadius;
        light2D->color.a = kAlphaAShield * shields * life + kLightAlpha * life;
    }
    for (const Ref<ParticleSystem>& glow : {comboAuraFront, comboAuraBack})
        if (glow) glow->startColor.a = kGlowAShield * shields;
}

// Hides and silences the aura. If the hero still has shields, ShowComboShields brings it back.
void HeroHealth::DisableComboAura() {
    if (soundAura) soundAura->Stop();
    SetShown(comboAuraStart, false);
    SetShown(comboAura, false);
    for (const Ref<SceneObject>& spark : torvexSparks) SetShown(spark, false);
}
