#include "hazards/check_player_trigger.h"

#include "combat/damage/kinds.h"
#include "combat/damageable_object_enemy.h"
#include "common/parts/effects.h"
#include "enemies/enemy_time.h"
#include "engine/animation/animator.h"
#include "hazards/hero_trigger.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"

// What hurts below an enemy counts as done by that enemy.
void CheckPlayerTrigger::Start() {
    if (dealDamage || damageOnAnimatorState) damageCollider2D = GetComponent<Collider>();
    if (const auto enemy = GetComponentInParent<DamageableObjectEnemy>()) damageInfo = enemy->damageInfo;
    Effects::Prepare(triggerEnterParticle, 2);
}

// Some triggers hurt whoever is inside while their animator is in a certain state, some at regular intervals. The rest
// only know who is inside.
void CheckPlayerTrigger::Update() {
    if (damageOnAnimatorState)
        HurtInState();
    else if (dealDamage)
        HurtAgainAndAgain();
}

// Hurts a hero who is inside, then rests for a moment.
void CheckPlayerTrigger::HurtAgainAndAgain() {
    damageCooldown -= EnemyDelta();
    if (damageCooldown > 0 || !playerInside) return;
    const auto enemy = GetComponentInParent<DamageableObjectEnemy>();
    if (enemy && IsHeldByFrost(*enemy)) return;
    damageCooldown = damageCooldownStart;
    damageCollider2D->SetEnabled(true); // something else may have switched it off
    Hurt();
}

// Hurts a hero who is inside once, each time when the animator comes into the state in which it hurts. The collider
// that notices him is on only in that state, so he is hurt a moment after it begins.
void CheckPlayerTrigger::HurtInState() {
    const auto animator = GetComponentInChildren<Animator>();
    const bool isHurtful = animator && animator->IsIn(animatorStateName);
    damageCollider2D->SetEnabled(isHurtful);
    if (!isHurtful) hasAlreadyDamaged = false; // it hurts again the next time
    const bool isHitDue = isHurtful && playerInside && !hasAlreadyDamaged;
    if (!isHitDue) return;
    hasAlreadyDamaged = true;
    Hurt();
}

// Of two heroes inside, it hurts the one who came last.
void CheckPlayerTrigger::Hurt() const {
    const Ref<PlatformerCharacter2D> hero = playerInsidePlatformerCharacter2D;
    if (!hero) return;
    if (soundPlayerDamage) soundPlayerDamage->Play(hero->Object());
    hero->DamagePlayer(attackDamage, damageVelocity, damageInfo);
}

void CheckPlayerTrigger::TriggerEntered(const Ref<Collider>& other) {
    if (!IsHeroTrigger(*other)) return;
    heroesInside.push_back(other->GetComponentInParent<PlatformerCharacter2D>());
    NoteWhoIsInside();
    Effects::Show(triggerEnterParticle, Position());
}

void CheckPlayerTrigger::TriggerLeft(const Ref<Collider>& other) {
    if (!IsHeroTrigger(*other)) return;
    std::erase(heroesInside, other->GetComponentInParent<PlatformerCharacter2D>(kInactiveToo));
    NoteWhoIsInside();
}

// Some triggers remember who is inside while they are off. But when the room falls asleep, the whole object is off and
// isn't told that the hero leaves: it would hurt him anywhere after the return.
void CheckPlayerTrigger::Disabled() {
    const bool isWholeObjectOff = !Object().IsActive();
    if (isWholeObjectOff || !rememberPlayerState) Forget();
    hasAlreadyDamaged = false;
}

void CheckPlayerTrigger::Forget() {
    heroesInside.clear();
    NoteWhoIsInside();
}

void CheckPlayerTrigger::NoteWhoIsInside() {
    playerInside = !heroesInside.empty();
    playerInsidePlatformerCharacter2D = playerInside ? heroesInside.back() : nullptr;
}
COMPONENT(CheckPlayerTrigger)
