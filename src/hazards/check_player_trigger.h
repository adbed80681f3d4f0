#pragma once
#include "common/types/damage_callbacks.h"
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

class PlatformerCharacter2D;
class SoundTrigger;

// Notices a hero inside its trigger, also while it is disabled. It can hurt that hero again and again, or once in each
// pass of a state of the animator: spikes, saws, flames, bodies of enemies. It knows one hero at a time.
class CheckPlayerTrigger : public Component, public IDisableOnStun {
public:
    bool playerInside = false;
    Ref<PlatformerCharacter2D> playerInsidePlatformerCharacter2D; // who entered last
    bool dealDamage = false;                                      // again and again
    bool damageOnAnimatorState = false;                           // in that state, whatever `dealDamage` says
    bool hasAlreadyDamaged = false;                               // in this pass of it
    std::string animatorStateName;
    float damageCooldownStart = 0, damageCooldown = 0; // seconds between two hits, and until the next
    int attackDamage = 10;
    Vec2 damageVelocity;
    Ref<Collider> damageCollider2D;
    DamageInfo damageInfo;                 // below an enemy it is that enemy's
    bool rememberPlayerState = false;      // whoever is inside still is when it is disabled and enabled again
    Ref<SceneObject> triggerEnterParticle; // a template
    Ref<SoundTrigger> soundPlayerDamage;
    FIELDS(dealDamage, damageOnAnimatorState, animatorStateName, damageCooldownStart, attackDamage, damageVelocity,
           damageInfo, rememberPlayerState, triggerEnterParticle, soundPlayerDamage)

    void Start() override;
    void Update() override;
    void Disabled() override;
    void TriggerEntered(const Ref<Collider>& other) override;
    void TriggerLeft(const Ref<Collider>& other) override;

private:
    void HurtAgainAndAgain();
    void HurtInState();
    void Hurt() const;
    void Forget();
};
