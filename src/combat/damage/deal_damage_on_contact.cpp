#include "combat/damage/deal_damage_on_contact.h"

#include "hero/platformer_character_2d.h"

void DealDamageOnContact::Start() {
    damageCollider2D = GetComponent<Collider>();
}

// Hurts a hero who comes in. With `blockAfterDamage` it does so only once, until other code enables its collider again.
void DealDamageOnContact::TriggerEntered(const Ref<Collider>& other) {
    hitPlayer = IsEnabled() && other->Object().tag == "PlayerTrigger"; // some weapons ask that later
    if (!hitPlayer) return;
    other->GetComponentInParent<PlatformerCharacter2D>()->DamagePlayer(attackDamage, damageVelocity, damageInfo);
    if (!damageCollider2D) damageCollider2D = GetComponent<Collider>(); // it may touch a hero before its Start
    if (blockAfterDamage) damageCollider2D->SetEnabled(false);
}
COMPONENT(DealDamageOnContact)
