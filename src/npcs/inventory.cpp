#include "npcs/inventory.h"

#include "core/session_data.h"
#include "hero/platformer_character_2d.h"

void Inventory::Start() {
    RecalculateModifiers();
}

void Inventory::Clear(bool) {
    inventoryItems.clear();
    RecalculateModifiers();
}

void Inventory::RecalculateModifiers() {
    player = GetComponent<PlatformerCharacter2D>();
    modifiers.assign(Index(Modifier::NumModifiers), 0);
    Ref<SessionData> session = SessionData::FindInstance();
    if (session && player) session->ModifyHP(player, 0);
}
COMPONENT(Inventory)
