#pragma once
#include "engine/objects/component.h"

class Ammo;
class Animator;

// The trigger of an enemy's shield. It stops heroes' projectiles and rays, and weakens those that pierce.
class Shield : public Component {
public:
    bool mrScrivoShield = false; // stops enemies' projectiles too
    FIELDS(mrScrivoShield)
    NEEDS("parameters: Hit? HitType?")

    void Start() override;
    void TriggerEntered(const Ref<Collider>& other) override;

private:
    void Block(Ammo& shot);
    void HurtThroughBone(const Ammo& shot) const;

    Ref<Animator> animator;
};
