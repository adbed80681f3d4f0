#include "combat/damageable_object_base.h"

#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"

void DamageableObjectBase::Created() {
    initialHealth = Health;
}

void DamageableObjectBase::Hit(int damage, Vec3 velocity, DamageInfo attackerDamageInfo, Vec3,
                               const Ref<PlatformerCharacter2D>& hero, float) {
    if (isDead || isInvulnerable) return;
    Health -= damage;
    lastDamageInfo = attackerDamageInfo;
    if (Health <= 0) Kill(velocity, hero);
}

void DamageableObjectBase::Kill(Vec3, const Ref<PlatformerCharacter2D>&) {
    isDead = true;
}

void DamageableObjectBase::Ignite(const DamageInfo&) {
    if (isInvulnerable) return;
    isBurning = true;
    isFrozen = isPoisoned = false;
    burningDamage = 5;
    burningDuration = 2.1f;
}

void DamageableObjectBase::SetIsFrozen(bool frozen, float duration) {
    if (frozen && isInvulnerable) return;
    isFrozen = frozen;
    freezeTimer = duration;
}

void DamageableObjectBase::Poison(int damage, float duration, const DamageInfo&) {
    if (isInvulnerable) return;
    isPoisoned = true;
    poisonDamage = damage;
    poisonDuration = duration;
}

void DamageableObjectBase::RecalculateElementalTimers(const Ref<PlatformerCharacter2D>& player) {
    float longer = 1 + (*player->inventory)[Modifier::ElementalBonus] / 100;
    freezeTimer *= longer;
    burningDuration *= longer;
}
COMPONENT(DamageableObjectBase, Order{order::kDamageModel})
