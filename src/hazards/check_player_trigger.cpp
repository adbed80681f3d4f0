#include "hazards/check_player_trigger.h"

#include "core/game_master.h"
#include "engine/physics/collider.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr std::string_view kHeroTag = "PlayerTrigger";
}

void CheckPlayerTrigger::Update() {
    if (!dealDamage) return;
    damageCooldown -= Time::Delta() * GameMaster::EnemiesGlobalDangerFactor;
    if (damageCooldown > 0 || !playerInside) return;
    damageCooldown = damageCooldownStart;
    if (playerInsidePlatformerCharacter2D)
        playerInsidePlatformerCharacter2D->DamagePlayer(attackDamage, damageVelocity, damageInfo);
}

void CheckPlayerTrigger::TriggerEntered(const Ref<Collider>& other) {
    if (other->Object().tag != kHeroTag) return;
    playerInside = true;
    playerInsidePlatformerCharacter2D = other->GetComponentInParent<PlatformerCharacter2D>();
}

void CheckPlayerTrigger::TriggerLeft(const Ref<Collider>& other) {
    if (other->Object().tag != kHeroTag) return;
    playerInside = false;
    playerInsidePlatformerCharacter2D = nullptr;
}
COMPONENT(CheckPlayerTrigger)
COMPONENT(DealDamageOnContact)
