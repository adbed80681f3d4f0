#include "hero/platformer_character_2d.h"

#include "combat/combo_system.h"
#include "combat/player_weapon_controller.h"
#include "engine/physics/body.h"
#include "engine/scenes/scene.h"
#include "npcs/inventory.h"

void PlatformerCharacter2D::Created() {
    KeepAcrossScenes(Object());
    if (!inventory) inventory = GetComponent<Inventory>();
    playerWeaponController = GetComponent<PlayerWeaponController>();
    comboSystem = GetComponent<ComboSystem>();
    thisRigidbody = GetComponent<Body>();
}

// Only rooms show heroes, and only those who take part.
void PlatformerCharacter2D::LevelStart() {
    KeepAcrossScenes(Object()); // who never took part has not been created
    const auto& playing = SessionData::FindInstance()->activePlayers;
    bool takesPart = std::find(playing.begin(), playing.end(), this) != playing.end();
    Object().SetActive(takesPart && Scenes::Active().name.find("Room") != std::string::npos);
}

void PlatformerCharacter2D::CheckIfIsDead(const DamageInfo&) {
    if (playerData.Health <= 0) isDead = true;
}

void PlatformerCharacter2D::ResetPlayer(bool isRestoringExistingPlayer) {
    isDead = false;
    if (!isRestoringExistingPlayer && !GameData::FindInstance()->continuingLastGame)
        playerData.Health = playerData.MaxHealth;
}

Routine PlatformerCharacter2D::ShowPickupAmount(int, bool, bool, Color, bool, bool) {
    co_return;
}
COMPONENT(PlatformerCharacter2D)
