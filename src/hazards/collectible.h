#pragma once
#include "engine/objects/component.h"

class ParticleSystem;

// A drop lying about: ink, gold or health.
class Collectible : public Component {
public:
    Ref<ParticleSystem> particleConsumed, particleDestroyed, particleOnConsumption; // templates
    int ink = 0;
    float extraLifeTime = 0; // seconds
    int bonusHealth = 0;
    bool hasBeenHealthAmountSet = false; // else a health drop rolls its own
    float scale = 1;
    FIELDS(particleConsumed, particleDestroyed, particleOnConsumption, ink, extraLifeTime, bonusHealth,
           hasBeenHealthAmountSet, scale)

    void SetInkAmmount(int inkValue, float size);
    void SetHealthAmmount(int health, float size);
};
