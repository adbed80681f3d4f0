#pragma once
#include "common/types/damage_callbacks.h"
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

class PlatformerCharacter2D;
class SoundTrigger;

// Detects a hero inside its trigger, also while it is disabled. It can hurt that hero repeatedly, or once each time an
// animator state plays. Used for spikes, saws, flames and enemies' bodies.
class CheckPlayerTrigger : public Component, public IDisableOnStun {
public:
    std::vector<Ref<PlatformerCharacter2D>> heroesInside;         // in the order in which they entered
    Ref<PlatformerCharacter2D> playerInsidePlatformerCharacter2D; // the last of them
    bool playerInside = false;
    bool dealDamage = false;            // hurts repeatedly
    bool damageOnAnimatorState = false; // hurts during `animatorStateName`, regardless of `dealDamage`
    bool hasAlreadyDamaged = false;     // during this play of that state
    std::string animatorStateName;
    float damageCooldownStart = 0, damageCooldown = 0; // seconds between two hits, and until the next
    int attackDamage = 10;
    Vec2 damageVelocity;
    Ref<Collider> damageCollider2D;
    DamageInfo damageInfo;                 // below an enemy, the enemy's is used
    bool rememberPlayerState = false;      // keeps `playerInside` while the component is disabled
    Ref<SceneObject> triggerEnterParticle; // a template
    Ref<SoundTrigger> soundPlayerDamage;
    FIELDS(dealDamage, damageOnAnimatorState, animatorStateName, damageCooldownStart, attackDamage, damageVelocity,
           damageInfo, rememberPlayerState, triggerEnterParticle, soundPlayerDamage)

    void Start() override;
    void Update() override;
    void Disabled() override;
    void TriggerEntered(const Ref<Collider>& other) override;
    void TriggerLeft(const Ref<Collider>& other) override;
    void Forget(); // whoever is inside counts again only after he has left and come back

private:
    void HurtAgainAndAgain();
    void HurtInState();
    void Hurt() const;
    void NoteWhoIsInside();
};
