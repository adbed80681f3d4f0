#include "npcs/item_info.h"

#include "core/run/session_data.h"
#include "engine/random.h"
#include "hero/platformer_character_2d.h"

void ItemInfo::GeneratePrices() {
    const bool isLegendary = itemRarity == ItemRarity::Legendary;
    itemGoldPrice = isLegendary ? 300 + 50 * Random(0, 3) : 125 + 25 * Random(0, 3);
    const Ref<SessionData> session = SessionData::FindInstance();
    // The highest blood prices are only rolled for a hero with more than the usual health.
    const bool isStrong = session && session->player && session->player->playerData.MaxHealth > 100;
    itemBloodPrice = (30 + 10 * Random(0, isStrong || !isLegendary ? 3 : 2)) * (isLegendary ? 2 : 1);
}

int ItemInfo::GetAbsorbInkValue() const {
    return itemRarity == ItemRarity::Legendary ? 150 : itemRarity == ItemRarity::Rare ? 80 : 50;
}

ItemInfo::Property* ItemInfo::GetProperty(Modifier modifier) {
    auto found = std::ranges::find(properties, modifier, &Property::modifier);
    return found == properties.end() ? nullptr : &*found;
}

int ItemInfo::GetPropertyIndex(Modifier modifier) {
    const Property* found = GetProperty(modifier);
    return found ? int(found - properties.data()) : 0;
}

int ItemInfo::ArmorLeft() {
    const Property *armor = GetProperty(Modifier::Armor), *wear = GetProperty(Modifier::ArmorDamage);
    return armor ? int(armor->modifierValue) - (wear ? int(wear->modifierValue) : 0) : 0;
}

bool ItemInfo::SuitsGameMode() const {
    const GameData::GameMode mode = GameData::FindInstance()->gameMode;
    return (mode != GameData::GameMode::TimeShift || availableInTimeShiftMode) &&
           (mode != GameData::GameMode::RhythmBased || availableInRhythmBasedMode);
}

bool ItemInfo::ComparableItemTypes() const {
    switch (itemType) {
    case ItemType::Other:
    case ItemType::Consumable:
    case ItemType::Resurrection:
    case ItemType::Blessing:
    case ItemType::DevilsBlessing:
    case ItemType::StreamBlessing: return false;
    default: return true;
    }
}

bool ItemInfo::CheckIfPropertyIsStreamChallenge(const Property& property) {
    return NameOf(property.modifier).find("StreamBonusChallenge") != std::string::npos;
}
COMPONENT(ItemInfo)
