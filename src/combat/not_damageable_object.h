#pragma once
#include "engine/objects/component.h"

class Animator;
class PlatformerCharacter2D;
class SoundTrigger;

// Armour that rings and trembles when it is shot, but takes no damage.
class NotDamageableObject : public Component {
public:
    Ref<SoundTrigger> soundTriggerImpact;
    Ref<Animator> anim;
    bool refreshComboOnHit = false, isDead = false;
    FIELDS(soundTriggerImpact, anim, refreshComboOnHit, isDead)

    void Hit(const Ref<PlatformerCharacter2D>& hero);
};
