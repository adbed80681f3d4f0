#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// A bubble that grows around the hero and takes away the projectiles that it touches. It is off until it is raised, and
// switches itself off again.
class SuperPowerShield : public Component {
public:
    float minScale = 1, maxScale = 5;
    float duration = 1;                                // seconds
    std::vector<Ref<SceneObject>> ammoRemoveParticles; // templates, one for each level of the upgrade
    Ref<SceneObject> picture;
    FIELDS(minScale, maxScale, duration, ammoRemoveParticles, picture)

    bool isSuperPower = true;     // else a combo shield burst
    bool withoutGraphics = false; // for this once
    Ref<PlatformerCharacter2D> player;
    float actualScale = 1;

    void Raise(bool bySuperPower); // one that is up begins anew
    float MaxScale() const;

    void Enabled() override;
    void Update() override;
    void TriggerEntered(const Ref<Collider>& other) override;

private:
    void Grow();

    float timeInterpolator = 0; // seconds since it was raised
};
