#pragma once
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

class ParticleSystem;

// The puddle that a poisonous shot leaves. It bursts on the first hero who touches it, or when its time is up.
class Poisontrap : public Component {
public:
    float lifeTime = 3;            // seconds left
    Ref<ParticleSystem> fxEffect;  // the puddle
    Ref<ParticleSystem> fxDestroy; // a template
    int hitDamage = 50;
    DamageInfo damageInfo; // copied from the shot
    FIELDS(lifeTime, fxEffect, fxDestroy, hitDamage, damageInfo)

    void Created() override;
    void Enabled() override;
    void Update() override;
    void TriggerEntered(const Ref<Collider>& other) override;

private:
    void Burst() const;
    Routine DryUp();

    float startLifeTime = 0;
    bool isDead = false;
};
