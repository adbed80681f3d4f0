#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class ChooseAppearance;
class DamageableObjectBase;
class ParticleSystem;
class SpriteRenderer;

// A wound on a part of an enemy: the picture and the particles of this object show once the enemy is badly hurt.
class AddBloodOnDamage : public Component, public IOnDamage {
public:
    Ref<DamageableObjectBase> damageableObject;
    std::vector<Asset<Sprite>> damagedSprites; // by appearance
    float showBloodHealthPercentage = 0.5f;    // 1 is unhurt
    FIELDS(damageableObject, damagedSprites, showBloodHealthPercentage)
    OPERATIONS(StopParticles)

    Ref<SpriteRenderer> spriteRenderer;
    Ref<ParticleSystem> particleSystem;
    Ref<ChooseAppearance> chooseAppearance;

    void OnDamage() override;
    void HideBlood();
    void StopParticles();

    void Start() override;

private:
    void ListenForHits();
    void ShowBlood();
};
