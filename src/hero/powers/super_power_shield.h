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

    bool isSuperPower = true;     // false: raised by a combo shield breaking
    bool withoutGraphics = false; // applies to one use
    Ref<PlatformerCharacter2D> player;
    float actualScale = 1;

    void Raise(bool bySuperPower); // restarts a shield that is already up
    float MaxScale() const;

    void Enabled() override;
    void Update() override;
    void TriggerEntered(const Ref<Collider>& other) override;

private:
    void Grow();
    void ShowSparks() const;

    float timeInterpolator = 0; // seconds since it was raised
};
