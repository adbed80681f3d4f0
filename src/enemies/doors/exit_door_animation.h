#pragma once
#include "engine/objects/component.h"

class Animator;
class DamageableObjectEnemy;

// Added to an enemy that leaves a door or a teleport. It plays the state Door of the enemy's animator, during which the
// enemy can't be hurt. An enemy without that state is simply there.
class ExitDoorAnimation : public Component {
public:
    void Enabled() override;
    void Start() override;
    void Update() override;

private:
    Ref<Animator> animator;
    Ref<DamageableObjectEnemy> enemy;
};
