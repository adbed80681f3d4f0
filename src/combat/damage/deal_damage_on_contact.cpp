#include "combat/damage/deal_damage_on_contact.h"

#include "hero/platformer_character_2d.h"

void DealDamageOnContact::Start() {
    damageCollider2D = GetComponent<Collider>();
}

void DealDamageOnContact::TriggerEntered(const Ref<Collider>& other) {
    hitPlayer = IsEnabled() && other->Object().tag == "PlayerTrigger";
    if (!hitPlayer) return;
    other->GetComponentInParent<PlatformerCharacter2D>()->DamagePlayer(attackDamage, damageVelocity, damageInfo);
    if (!damageCollider2D) Start(); // what is made on top of a hero touches it before its first frame
    if (blockAfterDamage) damageCollider2D->SetEnabled(false);
}
COMPONENT(DealDamageOnContact)
