#pragma once
#include "engine/objects/component.h"

// The glow of a projectile that grows stronger with each enemy it goes through.
class PowerParticle : public Component {
public:
    Ref<SceneObject> powerParticle;
    FIELDS(powerParticle)

    void EnableParticle() { powerParticle->SetActive(true); }

    void Enabled() override { powerParticle->SetActive(false); }
};
