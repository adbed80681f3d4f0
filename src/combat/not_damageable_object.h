#pragma once
#include "engine/objects/component.h"

class Animator;
class ParticleSystem;
class PlatformerCharacter2D;
class SoundTrigger;
class SpriteRenderer;

// Armour that rings, flashes and trembles when it is shot, but takes no damage.
class NotDamageableObject : public Component {
public:
    Ref<SoundTrigger> soundTriggerImpact;
    Ref<Animator> anim;
    bool refreshComboOnHit = false, isDead = false;
    std::vector<Ref<SpriteRenderer>> spriteRenderersInChildren; // those that flash
    Ref<ParticleSystem> onDestroyParticleSystem;                // a template
    FIELDS(soundTriggerImpact, anim, refreshComboOnHit, isDead, spriteRenderersInChildren, onDestroyParticleSystem)
    NEEDS("anim parameters: HitType Hit")

    void Hit(const Ref<PlatformerCharacter2D>& hero);
    void SetColor(Color actualColor);

    void Destroyed() override;

private:
    Routine Flash();
};
