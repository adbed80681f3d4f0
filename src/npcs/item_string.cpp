// What a hero carries, as a text: an entry for each type of item, each followed by '|'.
// TODO: so far only what every hero starts with is kept, by its numbers. Items that are found need their template's
// number, properties and prices in the entry, and have to be made anew from it.
#include "combat/firearm.h"
#include "combat/melee_weapon.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/explosion.h"
#include "common/texts.h"
#include "devtools/developer_tools.h"
#include "engine/log.h"
#include "engine/objects/component_records.h"
#include "engine/objects/event.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"

namespace {
// Wraps the part's JSON in its tag, with a '/' before the closing one. A missing item or part
// gives an empty text, so ReadBlock later finds no tag and changes nothing.
template <class Part> std::string BlockOf(const Ref<SceneObject>& item, std::string_view tag) {
    const Ref<Part> part = item ? item->GetComponent<Part>() : nullptr;
    return part ? Join(tag, ToJson(*part), '/', tag) : "";
}

// Reads the record into a temporary part first, and `take` then copies only chosen values from it.
// Whatever `take` leaves out stays as the item has it.
template <class Part>
void ReadBlock(const Ref<SceneObject>& item, std::string_view entry, std::string_view tag,
               void (*take)(Part& to, const Part& stored)) {
    if (!item || entry.find(tag) == std::string_view::npos) return;
    Part stored;
    FromJson(stored, std::string_view(DeveloperTools::ExtractValueFromTags(entry, tag)));
    take(*item->GetComponent<Part>(), stored);
}
}

// An empty slot still writes its type's name and '|', because reading goes by position and not by
// name: entry 0 belongs to the first type. Reordering the types would give stored values to the
// wrong items.
std::string Inventory::ActualItemsToJson() const {
    std::string text;
    for (size_t i = 0; i < Index(ItemInfo::ItemType::NumTypes); ++i) {
        const auto type = ItemInfo::ItemType(i);
        const Ref<SceneObject> item = GetItemByType(type);
        text += NameOf(type) + BlockOf<Firearm>(item, "JsonFirearm") + BlockOf<Explosion>(item, "JsonGrenade") +
                BlockOf<MeleeWeapon>(item, "JsonMelee") + '|';
    }
    return text;
}

// Changes items that the hero already has and makes none, so an entry for an empty slot has no
// effect.
void Inventory::GetInventoryValuesFromJsonString(std::string_view jsonString, const Ref<PlatformerCharacter2D>& hero) {
    Inventory& items = *hero->inventory;
    const std::vector<std::string> entries = CommonTools::Split(jsonString, '|');
    // A shorter text leaves the later types untouched, and pieces beyond the last type are
    // ignored.
    for (size_t i = 0; i < std::min(entries.size(), Index(ItemInfo::ItemType::NumTypes)); ++i)
        Guard(&items, "restoring an item", [&] {
            const Ref<SceneObject> item = items.GetItemByType(ItemInfo::ItemType(i));
            ReadBlock<Firearm>(item, entries[i], "JsonFirearm",
                               [](auto& to, auto& from) { to.CopyUniqueValues(from); });
            ReadBlock<Explosion>(item, entries[i], "JsonGrenade",
                                 [](auto& to, auto& from) { to.CopyUniqueValues(from); });
            // Of a blade only the damage is restored.
            ReadBlock<MeleeWeapon>(item, entries[i], "JsonMelee",
                                   [](auto& to, auto& from) { to.meleeAttackDamage = from.meleeAttackDamage; });
        });
    items.RecalculateModifiers();
}

// Takes its arguments by value, since it goes on after the caller's statement has ended and
// references could dangle by then.
Routine Inventory::GetParsedInventoryNextFrame(std::string jsonString, Ref<PlatformerCharacter2D> hero) {
    co_await EndOfFrame();
    GetInventoryValuesFromJsonString(jsonString, hero);
    PlayerWeaponController& hands = *hero->playerWeaponController;
    // One swap is enough with two slots: if 1 is chosen and 2 was saved it swaps once, and with
    // equal numbers not at all.
    if (hands.chosenSlot != hands.fromSaveChosenSlotNumber) hands.SwapWeapon();
}
