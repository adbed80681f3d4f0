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
constexpr std::array kNotWorn{ItemType::Firearm, ItemType::Grenade, ItemType::Consumable, ItemType::SuperPower,
                              ItemType::Melee};
constexpr std::array kWills{Modifier::SafeItems, Modifier::SafeInventory};

constexpr char kBetweenItems = '|';
constexpr size_t kFirstHero = 0, kFriend = 1; // each has a will

bool IsWill(const ItemInfo::ParsedItem& item) {
    return std::ranges::any_of(item.properties,
                               [](const auto& effect) { return std::ranges::count(kWills, effect.modifier) > 0; });
}

bool IsWorn(const ItemInfo::ParsedItem& item) {
    const bool isAnyItem = item.prefabInfoID != 0; // the text may also name none
    return isAnyItem && std::ranges::count(kNotWorn, item.itemType) == 0;
}

// Returns which of a hero's items his will keeps: what he wears, without the will itself, which serves once. Without a
// will there is nothing to return.
std::optional<std::string> ItemsKeptByWill(const std::string& items) {
    std::string kept;
    bool hasWill = false;
    for (const std::string& entry : CommonTools::Split(items, kBetweenItems)) {
        if (entry.empty()) continue;
        const ItemInfo::ParsedItem item(entry);
        if (!IsWorn(item)) continue;
        if (IsWill(item))
            hasWill = true;
        else
            kept += entry + kBetweenItems;
    }
    if (!hasWill) return std::nullopt;
    return kept;
}

// Returns the items of the first list that aren't in the second. Both are texts.
std::string ItemsMissingIn(const std::string& items, const std::string& others) {
    const std::vector<std::string> otherItems = CommonTools::Split(others, kBetweenItems);
    std::string missing;
    for (const std::string& item : CommonTools::Split(items, kBetweenItems))
        if (std::ranges::count(otherItems, item) == 0) missing += item + kBetweenItems;
    return missing;
}

// Keeps a hero's items for his next run, if he has a will among them. An earlier will may still hold items that this
// run's mode excludes. These go on waiting, and nothing is kept twice when the same will is written again.
void WriteWill(size_t heroIndex, const std::string& items) {
    const std::optional<std::string> kept = ItemsKeptByWill(items);
    if (!kept) return;
    std::string& will = GameData::FindInstance()->lastWills.at(heroIndex);
    will = *kept + ItemsMissingIn(will, *kept);
}

void RemoveWhatModeExcludes(Inventory& inventory) {
    const std::vector<Ref<InventoryItem>> items = inventory.inventoryItems; // which changes meanwhile
    for (const Ref<InventoryItem>& item : items)
        if (!item->GetComponent<ItemInfo>()->SuitsGameMode()) inventory.Remove(item->Object());
}

// A hero gets his health and his teleports before the items of his will, which may give him more of both.
void AddHealthAndTeleportsOfItems(PlatformerCharacter2D& hero) {
    hero.playerData.Health = hero.playerData.MaxHealth;
    const Ref<PlatformerCharacter2D>& firstHero = SessionData::FindInstance()->player; // who counts them for both
    firstHero->teleportUsagesCounter += int((*hero.inventory)[Modifier::Teleport]);
}
}

// A run is over. Also a friend who has left it may have a will.
void GameplayTools::WriteLastWills() {
    if (TorvexMultiplayer::IsClient()) return;
    const SessionData& session = *SessionData::FindInstance();
    for (const Ref<PlatformerCharacter2D>& hero : session.activePlayers)
        WriteWill(size_t(hero->playerIndex), hero->inventory->ActualItemsToJson());
    const bool isFriendAway = !session.friendsRecord.empty();
    if (isFriendAway) WriteWill(kFriend, PlatformerCharacter2D::StoredItems(session.friendsRecord));
}

// The same for the heroes of a stored run that nobody goes on with.
void GameplayTools::WriteStoredLastWills() {
    const GameData& data = *GameData::FindInstance();
    if (!data.jsonSavedPlayer1.empty())
        WriteWill(kFirstHero, PlatformerCharacter2D::StoredItems(data.jsonSavedPlayer1));
    if (!data.jsonSavedPlayer2.empty()) WriteWill(kFriend, PlatformerCharacter2D::StoredItems(data.jsonSavedPlayer2));
}

// Gives a hero who begins a run the items that his last will has kept. The will itself stays until the run is stored:
// see UseUpLastWill.
void GameplayTools::GiveThingsOfLastWill(PlatformerCharacter2D& hero) {
    const GameData& data = *GameData::FindInstance();
    const bool isNewRunHere = !TorvexMultiplayer::IsClient() && !data.continuingLastGame;
    const std::string& items = data.lastWills.at(size_t(hero.playerIndex));
    if (!isNewRunHere || items.empty()) return;
    Inventory::GetInventoryValuesFromJsonString(items, hero);
    RemoveWhatModeExcludes(*hero.inventory);
    AddHealthAndTeleportsOfItems(hero);
}

// The run is stored in which the hero has the things, so his will no longer holds them. What this mode excludes waits
// for another run.
void GameplayTools::UseUpLastWill(PlatformerCharacter2D& hero) {
    std::string& items = GameData::FindInstance()->lastWills.at(size_t(hero.playerIndex));
    items = Inventory::ExcludedByMode(items, hero);
}
