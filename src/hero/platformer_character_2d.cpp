/*
 * Ties a hero to its input device and sibling components on creation, shows or hides it as rooms
 * begin, and keeps its death flag, which damage sets and a reset clears.
 */
#include "hero/platformer_character_2d.h"

#include "combat/combo_system.h"
#include "combat/player_weapon_controller.h"
#include "coop/torvex_multiplayer.h"
#include "engine/input/input.h"
#include "engine/physics/body.h"
#include "engine/scenes/scene.h"
#include "npcs/inventory.h"
#include "world/world.h"

void PlatformerCharacter2D::AssignController() {
    bool isGuest = !TorvexMultiplayer::IsHost(); // the host's hero comes first, whoever sits here
    // The swap works only for indices 0 and 1: on a guest's device hero 1 reads player 0's input,
    // and hero 0 reads player 1's.
    controller = Input::Player(isGuest ? 1 - playerIndex : playerIndex);
}

void PlatformerCharacter2D::Created() {
    AssignController();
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
    Object().SetActive(takesPart && World::IsInRoom());
}

// Only ever sets the flag, so health regained later doesn't clear it; ResetPlayer does.
void PlatformerCharacter2D::CheckIfIsDead(const DamageInfo&) {
    if (playerData.Health <= 0) isDead = true;
}

void PlatformerCharacter2D::ResetPlayer(bool isRestoringExistingPlayer) {
    isDead = false;
    // Health is refilled only if both flags are false; a restored hero or a continued game keeps
    // its current value.
    if (!isRestoringExistingPlayer && !GameData::FindInstance()->continuingLastGame)
        playerData.Health = playerData.MaxHealth;
}

Routine PlatformerCharacter2D::ShowPickupAmount(int, bool, bool, Color, bool, bool) {
    co_return;
}
COMPONENT(PlatformerCharacter2D)
