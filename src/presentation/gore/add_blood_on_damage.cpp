#include "presentation/gore/add_blood_on_damage.h"

#include "combat/damageable_object_base.h"
#include "core/settings/game_options.h"
#include "engine/log.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "world/variants/choose_appearance.h"

// The wound isn't seen until its enemy is badly hurt.
void AddBloodOnDamage::Start() {
    spriteRenderer = GetComponent<SpriteRenderer>();
    particleSystem = GetComponent<ParticleSystem>();
    chooseAppearance = GetComponent<ChooseAppearance>();
    HideBlood();
    StopParticles();
    OnDamage(); // it may be hurt from the start
    if (damageableObject) ListenForHits();
}

// From now on the enemy calls `OnDamage` after each hit.
void AddBloodOnDamage::ListenForHits() {
    const Ref<IOnDamage> self = Ref<AddBloodOnDamage>(this);
    auto& listeners = damageableObject->RegisteredIOnDamages;
    const bool isListening = std::ranges::find(listeners, self) != listeners.end();
    if (!isListening) listeners.push_back(self);
}

// Shows the wound when the enemy is badly hurt.
void AddBloodOnDamage::OnDamage() {
    if (GameOptions::noBloodMode) return;
    if (!damageableObject) return LogError("DamageableObject null on ", Name());
    const bool isBadlyHurt = damageableObject->getHealthPercentage() <= showBloodHealthPercentage;
    if (isBadlyHurt) ShowBlood(); // not before the enemy's own start, when its health isn't known
}

// Called at each further hit, too, and then the blood spurts again.
void AddBloodOnDamage::ShowBlood() {
    if (particleSystem) particleSystem->Play();
    if (!spriteRenderer) return;
    spriteRenderer->SetEnabled(true);
    if (chooseAppearance && chooseAppearance->chosenAppearance >= 0)
        spriteRenderer->sprite = damagedSprites.at(size_t(chooseAppearance->chosenAppearance));
}

void AddBloodOnDamage::HideBlood() {
    if (spriteRenderer) spriteRenderer->SetEnabled(false);
}

void AddBloodOnDamage::StopParticles() {
    if (particleSystem) particleSystem->Stop();
}
COMPONENT(AddBloodOnDamage)
