// What a last will keeps for the next run. It waits in the profile until that run is stored, so that it outlasts the
// program, and isn't used up by a run that nobody could continue.
#include "common/texts.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"
#include "npcs/item_info.h"

namespace {
constexpr std::array kHeld{ItemType::Firearm, ItemType::Grenade, ItemType::Consumable, ItemType::SuperPower,
                           ItemType::Melee};
constexpr std::array kWills{Modifier::SafeItems, Modifier::SafeInventory};

// Returns which of a stored hero's items his will keeps: what he wears, without the will itself, which serves once.
// Without a will there is nothing to return.
std::optional<std::string> KeptOf(const std::string& items) {
    std::string kept;
    bool hasWill = false;
    for (const std::string& entry : CommonTools::Split(items, '|')) {
        if (entry.empty()) continue;
        const ItemInfo::ParsedItem item(entry);
        if (item.prefabInfoID == 0 || std::ranges::count(kHeld, item.itemType)) continue;
        const bool isWill = std::ranges::any_of(
            item.properties, [](const auto& effect) { return std::ranges::count(kWills, effect.modifier) > 0; });
        hasWill |= isWill;
        if (!isWill) kept += entry + '|';
    }
    return hasWill ? std::optional(kept) : std::nullopt;
}

// What an earlier will still holds for another mode goes on waiting.
void Write(size_t hero, const std::string& items) {
    std::optional<std::string> kept = KeptOf(items);
    if (!kept) return;
    std::string& will = GameData::FindInstance()->lastWills.at(hero);
    const std::vector<std::string> worn = CommonTools::Split(*kept, '|');
    for (const std::string& entry : CommonTools::Split(will, '|'))
        if (!std::ranges::count(worn, entry)) *kept += entry + '|';
    will = *kept;
}
}

void GameplayTools::WriteLastWills() {
    if (TorvexMultiplayer::IsClient()) return;
    const SessionData& session = *SessionData::FindInstance();
    for (const Ref<PlatformerCharacter2D>& hero : session.activePlayers)
        Write(size_t(hero->playerIndex), hero->inventory->ActualItemsToJson());
    if (!session.friendsRecord.empty()) Write(1, PlatformerCharacter2D::StoredItems(session.friendsRecord));
}

void GameplayTools::WriteStoredLastWills() {
    const GameData& data = *GameData::FindInstance();
    const std::string* heroes[] = {&data.jsonSavedPlayer1, &data.jsonSavedPlayer2};
    for (size_t i = 0; i < std::size(heroes); ++i)
        if (!heroes[i]->empty()) Write(i, PlatformerCharacter2D::StoredItems(*heroes[i]));
}

void GameplayTools::ReadLastWill(PlatformerCharacter2D& hero) {
    const GameData& data = *GameData::FindInstance();
    const std::string& items = data.lastWills.at(size_t(hero.playerIndex));
    if (items.empty() || TorvexMultiplayer::IsClient() || data.continuingLastGame) return;
    Inventory::GetInventoryValuesFromJsonString(items, hero);
    for (const Ref<InventoryItem>& item : std::vector(hero.inventory->inventoryItems))
        if (!item->GetComponent<ItemInfo>()->SuitsGameMode()) hero.inventory->Remove(item->Object());
    hero.playerData.Health = hero.playerData.MaxHealth; // the items may give more of it
    SessionData::FindInstance()->player->teleportUsagesCounter += int((*hero.inventory)[Modifier::Teleport]);
}

// What this mode excludes waits for another run.
void GameplayTools::UseUpLastWill(PlatformerCharacter2D& hero) {
    std::string& items = GameData::FindInstance()->lastWills.at(size_t(hero.playerIndex));
    items = Inventory::ExcludedByMode(items, hero);
}
