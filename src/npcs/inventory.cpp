#include "npcs/inventory.h"

#include "combat/combo_system.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/log.h"
#include "hazards/consumable.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "npcs/inventory_item.h"
#include "npcs/modifier_rule.h"
#include "progression/challenge_reward.h"
#include "progression/gameplay_tools.h"

namespace {
constexpr int kStreamReward = 100; // gold for each challenge from the audience

Ref<ItemInfo> InfoOf(const Ref<InventoryItem>& item) {
    return item ? item->GetComponent<ItemInfo>() : nullptr;
}

bool IsBlessing(const Ref<InventoryItem>& item) {
    const Ref<ItemInfo> info = InfoOf(item);
    return info && (info->itemType == ItemType::Blessing || info->itemType == ItemType::DevilsBlessing ||
                    info->itemType == ItemType::StreamBlessing);
}

std::vector<Ref<InventoryItem>> BlessingsAmong(const std::vector<Ref<InventoryItem>>& items) {
    std::vector<Ref<InventoryItem>> blessings;
    std::ranges::copy_if(items, std::back_inserter(blessings), IsBlessing);
    return blessings;
}

// Damage is a property, too: an item without it is whole.
void RemoveArmorDamage(ItemInfo& info) {
    info.properties.erase(info.properties.begin() + info.GetPropertyIndex(Modifier::ArmorDamage));
}

void DestroyAllBut(const std::vector<Ref<InventoryItem>>& kept, const std::vector<Ref<InventoryItem>>& items) {
    for (const Ref<InventoryItem>& item : items) {
        const bool isKept = std::ranges::count(kept, item) > 0;
        if (item && !isKept) Destroy(item->Object());
    }
}

// The hero looks as he does without items, has no second gun, and his kills no longer count for the item that rewards
// so many of them.
void UndoItems(PlatformerCharacter2D& hero) {
    const bool hasEverAppeared = bool(hero.comboSystem); // he gets his combos then
    if (!hasEverAppeared) return;
    hero.SetItemsToDefaults();
    hero.comboSystem->enemyDeathCounter = 0;
    if (hero.playerWeaponController) GameMaster::DestroyFirearmsInBackpack(hero);
}

int CountStreamChallenges(const Ref<SceneObject>& votedItem) {
    const ItemInfo& info = *votedItem->GetComponent<ItemInfo>();
    return int(std::ranges::count_if(info.properties, ItemInfo::CheckIfPropertyIsStreamChallenge));
}

// Pays the hero for a challenge that the audience had voted for.
void RewardStreamChallenge(const Ref<PlatformerCharacter2D>& hero) {
    constexpr GameData::Challenge* kFromAudience = nullptr; // the profile has no record of it
    const Ref<ChallengeReward> reward =
        GameplayTools::GenerateChallengeReward(hero, /*legandaryReward=*/true, kStreamReward, kFromAudience);
    reward->instaCollect = true; // the gold flies to the hero by itself
}

// Pays the hero for the challenges that the audience has voted for, and takes them away, with the blessings that are on
// the same item. Returns whether he had a challenge.
bool PayForStreamChallenges(const Ref<PlatformerCharacter2D>& hero) {
    const Ref<SceneObject> votedItem = hero->inventory->GetItemByType(ItemType::StreamBlessing);
    if (!votedItem) return false;
    const int challenges = CountStreamChallenges(votedItem);
    for (int i = 0; i < challenges; ++i) RewardStreamChallenge(hero);
    hero->inventory->Remove(votedItem);
    return challenges > 0;
}
}

float Inventory::GetDefaultValueForItem(Modifier modifier) {
    if (Index(modifier) < kModifierRules.size()) return kModifierRules[Index(modifier)].defaultValue;
    LogError("Undefined modifer default value");
    return 1;
}

// Puts an item on, in place of the one of its type. `startItem`: the hero begins the run with it.
void Inventory::Wear(const Ref<InventoryItem>& item, bool startItem) {
    RemoveDouble(item);
    inventoryItems.push_back(item);
    item->Assign(GetComponent<PlatformerCharacter2D>(), startItem);
    RecalculateModifiers();
}

// Called when a hero's run is over. He loses what he wears, his potions and his second gun, and maybe his blessings.
void Inventory::Clear(bool leaveBlessings) {
    player = GetComponent<PlatformerCharacter2D>();
    std::vector<Ref<InventoryItem>> kept;
    if (leaveBlessings) kept = BlessingsAmong(inventoryItems);
    DestroyAllBut(kept, inventoryItems);
    for (const Ref<Consumable>& potion : GetComponentsInChildren<Consumable>()) potion->DestroyConsumable(player);
    inventoryItems = kept;

    if (player) UndoItems(*player);
    RecalculateModifiers();
}

// Takes off an item, and destroys it.
void Inventory::Remove(const Ref<SceneObject>& item) {
    std::erase_if(inventoryItems, [&](const Ref<InventoryItem>& each) { return each && item == &each->Object(); });
    if (item) Destroy(item);
    RecalculateModifiers();
}

// A hero wears only one item of each type. Things of no special type he may have many of.
void Inventory::RemoveDouble(const Ref<InventoryItem>& newItem) {
    const ItemType type = InfoOf(newItem)->itemType;
    const Ref<InventoryItem> worn = type == ItemType::Other ? nullptr : GetInventoryItemByType(type);
    if (worn) Remove(worn->Object()); // with the health it gave, or the new one would add its own to that
}

Ref<InventoryItem> Inventory::GetInventoryItemByType(ItemType type) const {
    for (const Ref<InventoryItem>& item : inventoryItems) {
        const Ref<ItemInfo> info = InfoOf(item);
        if (info && info->itemType == type) return item;
    }
    return {};
}

// Returns what the hero has of a type. Grenades and the gun in his hand aren't in the list of what he wears.
Ref<SceneObject> Inventory::GetItemByType(ItemType type) const {
    if (const Ref<InventoryItem> worn = GetInventoryItemByType(type)) return worn->Object();
    if (type == ItemType::Grenade) {
        const Ref<Granades> grenades = GetComponent<Granades>();
        return grenades ? grenades->usedGranade : nullptr;
    }
    if (type == ItemType::Firearm) {
        const Ref<PlayerWeaponController> weapons = GetComponent<PlayerWeaponController>();
        const bool holdsGun = weapons && !weapons->firearms.empty() && weapons->firearms[0];
        if (holdsGun) return weapons->firearms[0]->Object();
    }
    return {};
}

// Lists the things of no special type. The hero may have many of them at once.
std::vector<Ref<SceneObject>> Inventory::GetAllItemsOfTypeOther() const {
    std::vector<Ref<SceneObject>> found;
    for (const Ref<InventoryItem>& item : inventoryItems) {
        const Ref<ItemInfo> info = InfoOf(item);
        if (info && info->itemType == ItemType::Other) found.push_back(item->Object());
    }
    return found;
}

// Returns the items that have the property. One that has it several times is in the list as often.
std::vector<Ref<SceneObject>> Inventory::GetItemsByProperty(Modifier modifier) const {
    std::vector<Ref<SceneObject>> found;
    for (const Ref<InventoryItem>& item : inventoryItems) {
        const Ref<ItemInfo> info = InfoOf(item);
        if (!info) continue;
        const auto matches = std::ranges::count(info->properties, modifier, &ItemInfo::Property::modifier);
        found.insert(found.end(), size_t(matches), Ref<SceneObject>(item->Object()));
    }
    return found;
}

Ref<SceneObject> Inventory::GetItemByProperty(Modifier modifier) const {
    const auto found = GetItemsByProperty(modifier);
    return found.empty() ? nullptr : found[0];
}

// Returns whether the hero wears all five pieces of armour.
bool Inventory::CheckIfFullLoaded() const {
    constexpr ItemType kArmor[] = {ItemType::Helmet, ItemType::Body, ItemType::Gloves, ItemType::Shoes,
                                   ItemType::Shoulder};
    return std::ranges::all_of(kArmor, [&](ItemType type) { return bool(GetItemByType(type)); });
}

void Inventory::RepairArmor() {
    for (const Ref<SceneObject>& item : GetItemsByProperty(Modifier::ArmorDamage))
        RemoveArmorDamage(*item->GetComponent<ItemInfo>());
    RecalculateModifiers();
}

// Repairs piece by piece: the ones taken first are whole again before the others get anything.
void Inventory::RepairArmor(int repairValue) {
    for (const Ref<SceneObject>& item : GetItemsByProperty(Modifier::ArmorDamage)) {
        if (repairValue <= 0) break;
        ItemInfo& info = *item->GetComponent<ItemInfo>();
        ItemInfo::Property& damage = *info.GetProperty(Modifier::ArmorDamage);
        const int repaired = std::min(repairValue, int(damage.modifierValue));
        damage.modifierValue -= float(repaired);
        repairValue -= repaired;
        if (damage.modifierValue == 0) RemoveArmorDamage(info);
    }
    RecalculateModifiers();
}

// Called for each hero when the next book begins. Pays him for the challenges that the audience of a stream has voted
// for, which are over now. Returns whether he had one. The host has the client do the same for all its heroes: the
// message comes once for each hero, and the second one finds nothing left to pay.
bool Inventory::OnGoToNextWorldFinishStreamBonus(const Ref<PlatformerCharacter2D>& player) {
    if (TorvexMultiplayer::IsHost()) StreamChallengeFinishMessage::Send();
    return PayForStreamChallenges(player);
}
COMPONENT(Inventory)
