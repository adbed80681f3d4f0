#include "combat/damage/deal_damage_on_contact.h"

#include "hero/platformer_character_2d.h"

void DealDamageOnContact::Start() {
    damageCollider2D = GetComponent<Collider>();
}

// Hurts a hero who comes in. With `blockAfterDamage` it then hurts nobody until other code enables its collider again.
// `hitPlayer` says whether the last thing that came in was a hero.
void DealDamageOnContact::TriggerEntered(const Ref<Collider>& other) {
    hitPlayer = IsEnabled() && other->Object().tag == "PlayerTrigger";
    if (!hitPlayer) return;
    other->GetComponentInParent<PlatformerCharacter2D>()->DamagePlayer(attackDamage, damageVelocity, damageInfo);
    // What is made on top of a hero touches it before its Start.
    if (!damageCollider2D) damageCollider2D = GetComponent<Collider>();
    if (blockAfterDamage) damageCollider2D->SetEnabled(false);
}
COMPONENT(DealDamageOnContact)
