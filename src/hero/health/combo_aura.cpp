// The glow around a hero whose combo protects it.
#include "common/parts/lifetimes.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/render/light2d.h"
#include "engine/render/particle_system.h"
#include "hero/health/hero_health.h"
#include "presentation/sound/sound_trigger.h"
#include "world/world.h"

void HeroHealth::UpdateComboAura() {
    const Ref<World> world = World::FindInstance();
    if (!world || !world->currentLevel) return;
    if (world->currentLevel->isSecretLevel) return DisableComboAura();
    if (comboAuraStart) {
        const Ref<ParticleSystem> burst = comboAuraStart->GetComponentInChildren<ParticleSystem>(kInactiveToo);
        SetShown(comboAuraStart, (!comboAuraActive && comboShieldCounter >= 1) || (burst && burst->Count() > 0));
    }
    comboAuraActive = !isDead && comboShieldCounter > 0;
    if (soundAura && soundAura->IsPlaying() != comboAuraActive) {
        if (comboAuraActive) {
            soundAura->Play();
        } else {
            soundAura->Stop();
            SoundTrigger::PlayUISound("event:/UserInterface/Interface_Ingame/InGame_Player_5thCombo_Stop", 0.25f);
        }
    }
    SetShown(comboAura, comboAuraActive);
    for (const Ref<SceneObject>& spark : torvexSparks) SetShown(spark, comboAuraActive);
    const float charges = float(comboShieldCounter);
    if (light2D) {
        const float life = isDead ? std::clamp((0.5f - timeIsDead) * 2, 0.f, 1.f) : 1;
        light2D->radius = 4 * charges + 12;
        light2D->color.a = 0.15f * charges * life + 0.55f * life;
    }
    for (const Ref<ParticleSystem>& glow : {comboAuraFront, comboAuraBack})
        if (glow) glow->startColor.a = 0.14f * charges;
}

void HeroHealth::DisableComboAura() {
    if (soundAura) soundAura->Stop();
    SetShown(comboAuraStart, false);
    SetShown(comboAura, false);
    for (const Ref<SceneObject>& spark : torvexSparks) SetShown(spark, false);
}
