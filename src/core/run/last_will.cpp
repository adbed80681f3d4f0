// What a last will keeps for the next run. It waits in the profile until that run is stored, so that it outlasts the
// program, and isn't used up by a run that nobody could continue.
#include "coop/torvex_multiplayer.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"

void GameplayTools::WriteLastWills() {
    if (!TorvexMultiplayer::IsHost()) return;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        const Inventory& inventory = *hero->inventory;
        InteractableItem::Items wills = inventory.GetItemsByProperty(Modifier::SafeItems), kept;
        std::ranges::copy(inventory.GetItemsByProperty(Modifier::SafeInventory), std::back_inserter(wills));
        if (wills.empty()) continue;
        for (const Ref<InventoryItem>& item : inventory.inventoryItems) // all but the will itself, which serves once
            if (item && !std::ranges::count(wills, Ref<SceneObject>(item->Object()))) kept.push_back(item->Object());
        GameData::FindInstance()->lastWills.at(size_t(hero->playerIndex)) = InteractableItem::ActualItemsToJson(kept);
    }
}

void GameplayTools::ReadLastWill(PlatformerCharacter2D& hero) {
    const std::string& items = GameData::FindInstance()->lastWills.at(size_t(hero.playerIndex));
    if (items.empty() || !TorvexMultiplayer::IsHost()) return;
    Inventory::GetInventoryValuesFromJsonString(items, hero);
    hero.playerData.Health = hero.playerData.MaxHealth; // the items may give more of it
}
