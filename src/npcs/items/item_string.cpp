// Items as text, for stored runs and for the other device. An entry is the type, then tagged values:
//
//     ShoesID412/IDProp{"modifier":79,"modifierValue":50}/PropGPrice150/GPriceBPrice40/BPrice
//
// Guns, grenades, powers and melee weapons add a block with their rolled values. In a list each entry ends with '|'.
#include "combat/firearm.h"
#include "combat/melee_weapon.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/explosion.h"
#include "common/object_pool.h"
#include "common/prefab_reference.h"
#include "common/ranges.h"
#include "common/texts.h"
#include "devtools/developer_tools.h"
#include "engine/log.h"
#include "engine/objects/component_records.h"
#include "engine/objects/event.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/super_power_parameters.h"
#include "npcs/interactable_item.h"
#include "npcs/interactable_item_ui.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"
#include "npcs/modifier_rule.h"

namespace {
using Item = InteractableItem::Item;

// Far beyond the strongest items of any mode, and small enough for the game to count with.
constexpr int kMostDamage = 10'000'000; // a developer can raise a gun's so far
constexpr int kMostPrice = 100'000;
constexpr int kMostShots = 10'000, kMostSeconds = 1000, kMostCharges = 1000;
constexpr float kMostEffect = 10'000;
constexpr float kFastestFire = 1000;                       // shots a second
constexpr float kFastestShot = 1000, kFarthestBlast = 100; // units a second, units
constexpr size_t kMostEffects = 100;                       // of one item; a blessing collects several
constexpr size_t kMostItems = 2000;                        // of one hero

std::string Tagged(std::string_view tag, const auto& value) {
    return Join(tag, value, '/', tag);
}

int TemplateIdOf(const Item& item) {
    const Ref<PrefabInfo> info = item->GetComponent<PrefabInfo>();
    return info ? info->projectUniquePrefabID : 0;
}

// Returns the values that only items of this type have, as text.
std::string KindBlockOf(const SceneObject& item, ItemType type) {
    switch (type) {
    case ItemType::Firearm: return Tagged("JsonFirearm", ToJson(*item.GetComponent<Firearm>()));
    case ItemType::Grenade: return Tagged("JsonGrenade", ToJson(*item.GetComponent<Explosion>()));
    case ItemType::SuperPower: return Tagged("JsonSuperPower", ToJson(*item.GetComponent<SuperPowerParameters>()));
    case ItemType::Melee: return Tagged("JsonMelee", ToJson(*item.GetComponent<MeleeWeapon>()));
    default: return {};
    }
}

// Writes an item's properties as {...}-{...}
std::string ListOfProperties(const std::vector<ItemInfo::Property>& properties) {
    std::string list;
    for (const ItemInfo::Property& property : properties) {
        if (!list.empty()) list += '-';
        list += ToJson(property);
    }
    return list;
}

// Reads an item's properties, which are written as {...}-{...}. Throws when no item could have them.
std::vector<ItemInfo::Property> ReadProperties(std::string list) {
    CommonTools::ReplaceAll(list, "}-{", "},{"); // a minus inside a value is no separator
    const Json records = ParseRecord('[' + list + ']');
    CheckRange("an item's effects", records.size(), size_t(0), kMostEffects);
    std::vector<ItemInfo::Property> properties;
    for (const Json& record : records) {
        ItemInfo::Property property;
        FromJson(property, record);
        if (Index(property.modifier) >= kModifierRules.size()) throw GameError("an item has no known effect");
        CheckRange("an item's effect", property.modifierValue, -kMostEffect, kMostEffect);
        properties.push_back(property);
    }
    return properties;
}

std::string ListEntryOf(const Item& item) {
    return ItemInfo::GetItemJsonString(item, NameOf(item->GetComponent<ItemInfo>()->itemType)) + '|';
}

bool IsBlank(std::string_view text) {
    return text.find_first_not_of(" \t\r\n") == std::string_view::npos;
}

std::string ValueOfTag(std::string_view entry, std::string_view tag) {
    return entry.find(tag) == std::string_view::npos ? "" : DeveloperTools::ExtractValueFromTags(entry, tag);
}

// Reads the number that an entry has under a tag, or 0 if it has none. Throws when no item could have it.
int NumberOfTag(std::string_view entry, std::string_view tag, int most) {
    if (entry.find(tag) == std::string_view::npos) return 0;
    const std::optional<int> number = InteractableItemUI::ParseIndex(ValueOfTag(entry, tag), most);
    if (!number) throw GameError(Join("an item's ", tag, " is out of range"));
    return *number;
}

// Throws when no gun could have such values. The text may come from the other device.
void CheckGun(const Firearm& gun) {
    CheckRange("a gun's slot", gun.slot, 1, 2);
    CheckRange("a gun's damage", gun.damage, 0, kMostDamage);
    CheckRange("a gun's rate of fire", gun.fireRate, 0.f, kFastestFire);
    CheckRange("a gun's clip", gun.gunClipSize, 0, kMostShots);
    CheckRange("a gun's reload time", gun.reloadTime, 0.f, float(kMostSeconds));
    CheckRange("a gun's speed", float(gun.maxSpeed), 0.f, kFastestShot);
}

// Throws when no power could have such values.
void CheckPower(const SuperPowerParameters& power) {
    CheckRange("a power's duration", power.duration, 0, kMostSeconds);
    CheckRange("a power's charges", power.requiredCharges, 0, kMostCharges);
    CheckRange("a power's reach", power.radius, 0.f, kFarthestBlast);
    for (const float factor : {power.timeModifier, power.rageWeaponSpeedModifier, float(power.rageCriticalModifier)})
        CheckRange("a power's strength", factor, 0.f, kMostEffect);
    for (const int damage : {power.droneDamage, power.turretDamage})
        CheckRange("a power's damage", damage, 0, kMostDamage);
}

void RestoreValues(Firearm& gun, const Firearm& stored) {
    CheckGun(stored);
    gun.CopyUniqueValues(stored);
    Log(gun.Object().name, ' ', stored.slot);
}

void RestoreValues(Explosion& grenade, const Explosion& stored) {
    CheckRange("a grenade's damage", stored.damage, 0, kMostDamage);
    CheckRange("a grenade's reach", stored.radius, 0.f, kFarthestBlast);
    grenade.CopyUniqueValues(stored);
}

void RestoreValues(SuperPowerParameters& power, const SuperPowerParameters& stored) {
    CheckPower(stored);
    power.CopyUniqueValues(stored);
}

void RestoreValues(MeleeWeapon& blade, const MeleeWeapon& stored) {
    CheckRange("a blade's damage", stored.meleeAttackDamage, 0, kMostDamage);
    blade.meleeAttackDamage = stored.meleeAttackDamage;
}

// Gives a part of the item the values that its block of the text holds, if there is one.
template <class Part> void ReadBlock(const SceneObject& item, const std::string& block) {
    if (block.empty()) return;
    Part stored;
    FromJson(stored, std::string_view(block));
    RestoreValues(*item.GetComponent<Part>(), stored);
}

// Guns, grenades, powers and blades have values of their own besides those that all items have.
void ReadKindBlocks(const SceneObject& item, const ItemInfo::ParsedItem& parsed) {
    ReadBlock<Firearm>(item, parsed.firearmJson);
    ReadBlock<Explosion>(item, parsed.explosionJson);
    ReadBlock<SuperPowerParameters>(item, parsed.superPowerJson);
    ReadBlock<MeleeWeapon>(item, parsed.meleeJson);
}

template <class Giver> Item BlessingOf(const Ref<Giver>& giver) {
    const auto* person = dynamic_cast<const InteractableItem*>(giver.Owner());
    return person ? person->BlessingItem() : nullptr;
}

// Finds a template among what the hero starts with, which need not be in the catalogue, and then in that.
Item FindTemplate(int id, const PlatformerCharacter2D& hero) {
    std::vector lists{&hero.defaultFirearm, &hero.defaultGrenades, &hero.defaultMeleeWeapons,
                      &hero.basicSuperPowersPrefabs};
    for (const TemplateListWrapper& group : InteractableItem::Catalogue()) lists.push_back(&group.list);
    for (const InteractableItem::Items* list : lists)
        for (const Item& original : *list)
            if (original && TemplateIdOf(original) == id) return original;
    LogWarning("No item has the id ", id);
    return {};
}

// Returns the template of a stored item. Blessings are carried on an item that only their giver has.
Item TemplateFor(const ItemInfo::ParsedItem& parsed, const PlatformerCharacter2D& hero) {
    if (parsed.prefabInfoID == 0) return {}; // the hero had none of this type
    const Ref<PrefabReference> registry = PrefabReference::GetInstance();
    switch (parsed.itemType) {
    case ItemType::Blessing: return BlessingOf(registry->packageMonk);
    case ItemType::DevilsBlessing: return BlessingOf(registry->packageDevil);
    case ItemType::StreamBlessing: return BlessingOf(registry->twitchChallengePackage);
    default: return FindTemplate(parsed.prefabInfoID, hero);
    }
}

// Makes the item that an entry describes. One that can't be read is logged and gives no item.
Item MakeFromEntry(std::string_view entry, const Ref<PlatformerCharacter2D>& hero) {
    if (IsBlank(entry)) return {};
    Item item;
    Guard(hero.Get(), "reading an item", [&] {
        const ItemInfo::ParsedItem parsed(entry);
        const Item original = TemplateFor(parsed, *hero);
        item = Inventory::CreateItemFromParsedItem(hero, original, parsed);
    });
    return item;
}

// Gives a stored item back to its hero. A gun replaces whatever is in the slot that it had.
void ReturnToHero(const Item& item, const Ref<PlatformerCharacter2D>& hero) {
    constexpr int kNoSlot = -1;
    const Ref<Firearm> gun = item->GetComponent<Firearm>();
    InteractableItem::PickUpItem(item, hero, gun ? gun->slot : kNoSlot, /*forceOverrideSlot=*/true);
}

std::vector<Item> GunsAndWornItems(const PlatformerCharacter2D& hero, const Inventory& inventory) {
    std::vector<Item> items;
    for (const Ref<Firearm>& gun : hero.playerWeaponController->GetFirearms()) items.push_back(gun->Object());
    for (const Ref<InventoryItem>& worn : inventory.inventoryItems)
        if (worn) items.push_back(worn->Object());
    return items;
}
}

// Writes an item as text, for `ParsedItem` to read: the name of its type, which is handed in, and then its values in
// tags. Where a hero has no item of a type, its name stands alone.
std::string ItemInfo::GetItemJsonString(const Ref<SceneObject>& tempItem, const std::string& itemJsonString) {
    const std::string& typeName = itemJsonString;
    if (!tempItem) return typeName;
    const ItemInfo& info = *tempItem->GetComponent<ItemInfo>();
    return typeName + Tagged("ID", TemplateIdOf(tempItem)) + Tagged("Prop", ListOfProperties(info.properties)) +
           Tagged("GPrice", info.itemGoldPrice) + Tagged("BPrice", info.itemBloodPrice) +
           KindBlockOf(*tempItem, info.itemType);
}

std::string ItemInfo::CreateItemJson(ItemType type, const PlatformerCharacter2D& player, Ref<SceneObject>& savedItem) {
    savedItem = player.inventory->GetItemByType(type);
    return GetItemJsonString(savedItem, NameOf(type));
}

// Reads what GetItemJsonString has written. Throws when no item could have such values, because the text may come from
// the other device.
ItemInfo::ParsedItem::ParsedItem(std::string_view savedString) {
    const std::string_view typeName = savedString.substr(0, savedString.find("ID"));
    const bool isKnown = Parse(typeName, itemType) && itemType != ItemType::NumTypes;
    if (!isKnown) throw GameError("an item is of no known type");

    prefabInfoID = NumberOfTag(savedString, "ID", INT_MAX);
    goldPrice = NumberOfTag(savedString, "GPrice", kMostPrice);
    bloodPrice = NumberOfTag(savedString, "BPrice", kMostPrice);
    properties = ReadProperties(ValueOfTag(savedString, "Prop"));
    if (itemType == ItemType::Firearm) firearmJson = ValueOfTag(savedString, "JsonFirearm");
    if (itemType == ItemType::Grenade) explosionJson = ValueOfTag(savedString, "JsonGrenade");
    if (itemType == ItemType::SuperPower) superPowerJson = ValueOfTag(savedString, "JsonSuperPower");
    if (itemType == ItemType::Melee) meleeJson = ValueOfTag(savedString, "JsonMelee");
}

// Makes an item of the template, with the values that were read from its record.
Item Inventory::CreateItemFromParsedItem(const Ref<PlatformerCharacter2D>& hero, const Item& original,
                                         const ItemInfo::ParsedItem& parsedItem) {
    const Item item = InteractableItem::CreateItem(original, hero, false);
    if (!item) return {};
    ItemInfo& info = *item->GetComponent<ItemInfo>();
    info.properties = parsedItem.properties;
    if (parsedItem.bloodPrice != 0) info.itemBloodPrice = parsedItem.bloodPrice;
    if (parsedItem.goldPrice != 0) info.itemGoldPrice = parsedItem.goldPrice;
    try {
        ReadKindBlocks(*item, parsedItem);
    } catch (...) {
        DestroyNow(item);
        throw;
    }
    // Each stack has an entry of its own.
    if (const Ref<InventoryItem> worn = item->GetComponent<InventoryItem>(); worn && info.itemType == ItemType::Other)
        worn->itemStacks = std::min(worn->itemStacks, 1);
    return item;
}

std::string InteractableItem::ActualItemsToJson(const Items& itemList) {
    std::string text;
    for (const Item& item : itemList)
        if (item) text += ListEntryOf(item);
    return text;
}

Item InteractableItem::CreateShopItemFromString(std::string_view text, const Hero& hero) {
    const Item item = MakeFromEntry(text, hero);
    return item ? CreateShopItem(item) : nullptr;
}

// Returns all that the hero has as text. A stored run has one entry for each type, even where he has nothing, and then
// all that these have left out.
std::string Inventory::ActualItemsToJson() const {
    const PlatformerCharacter2D& hero = *GetComponent<PlatformerCharacter2D>();
    std::string text;
    InteractableItem::Items written;
    for (size_t type = 0; type < Index(ItemType::NumTypes); ++type) {
        Item firstOfType; // is set to the item that the entry is about
        text += ItemInfo::CreateItemJson(ItemType(type), hero, firstOfType) + '|';
        written.push_back(firstOfType);
    }
    for (const Item& item : GunsAndWornItems(hero, *this))
        if (!std::ranges::count(written, item)) text += ListEntryOf(item);
    return text;
}

// Gives the hero all items of a stored inventory, each in place of what he has of its type. Of his two guns, he holds
// the same one as when it was stored.
void Inventory::GetInventoryValuesFromJsonString(std::string_view jsonString, const Ref<PlatformerCharacter2D>& hero) {
    const std::vector<std::string> entries = CommonTools::Split(jsonString, '|');
    CheckRange("a hero's items", entries.size(), size_t(0), kMostItems);
    for (const std::string& entry : entries)
        if (const Item item = MakeFromEntry(entry, hero)) ReturnToHero(item, hero);
    hero->inventory->RecalculateModifiers();
    PlayerWeaponController& hands = *hero->playerWeaponController;
    if (hands.chosenSlot != hands.fromSaveChosenSlotNumber) hands.SwapWeapon();
}

// Returns which entries of a stored inventory the game mode forbids. The list ends at one that can't be read.
std::string Inventory::ExcludedByMode(std::string_view jsonString, PlatformerCharacter2D& hero) {
    std::string excluded;
    Guard(&hero, "sorting out items", [&] {
        for (const std::string& entry : CommonTools::Split(jsonString, '|')) {
            if (IsBlank(entry)) continue;
            const Item original = TemplateFor(ItemInfo::ParsedItem(entry), hero);
            if (original && !original->GetComponent<ItemInfo>()->SuitsGameMode()) excluded += entry + '|';
        }
    });
    return excluded;
}

Routine Inventory::GetParsedInventoryNextFrame(std::string jsonString, Ref<PlatformerCharacter2D> hero) {
    co_await EndOfFrame();
    GetInventoryValuesFromJsonString(jsonString, hero);
}
