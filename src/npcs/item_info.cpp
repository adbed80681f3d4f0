#include "npcs/item_info.h"

#include "core/run/session_data.h"
#include "engine/random.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr std::array kGoldPrices{125, 150, 175}, kLegendaryGoldPrices{300, 350, 400};
constexpr std::array kHealthPrices{30, 40, 50}, kLegendaryHealthPrices{60, 80, 100};
constexpr std::array kBearableHealthPrices{60, 80}; // legendary items, for a hero who can't have more than 100 health

// Both heroes get the prices that the first one can pay.
int RollLegendaryHealthPrice() {
    const Ref<SessionData> session = SessionData::FindInstance();
    const bool survivesHighest =
        session && session->player && session->player->playerData.MaxHealth > kLegendaryHealthPrices.back();
    return survivesHighest ? RandomOf(kLegendaryHealthPrices) : RandomOf(kBearableHealthPrices);
}
}

// Rolls what the item costs in shops that take gold, and in those that take health.
void ItemInfo::GeneratePrices() {
    const bool isLegendary = itemRarity == ItemRarity::Legendary;
    itemGoldPrice = RandomOf(isLegendary ? kLegendaryGoldPrices : kGoldPrices);
    itemBloodPrice = isLegendary ? RollLegendaryHealthPrice() : RandomOf(kHealthPrices);
}

int ItemInfo::GetAbsorbInkValue() const {
    if (itemRarity == ItemRarity::Legendary) return 150;
    if (itemRarity == ItemRarity::Rare) return 80;
    return 50;
}

ItemInfo::Property* ItemInfo::GetProperty(Modifier modifier) {
    auto found = std::ranges::find(properties, modifier, &Property::modifier);
    return found == properties.end() ? nullptr : &*found;
}

int ItemInfo::GetPropertyIndex(Modifier modifier) {
    const Property* found = GetProperty(modifier);
    return found ? int(found - properties.data()) : 0;
}

// Returns the item's armour without what hits have worn off.
int ItemInfo::ArmorLeft() {
    const Property* armor = GetProperty(Modifier::Armor);
    if (!armor) return 0;
    const Property* damage = GetProperty(Modifier::ArmorDamage);
    const int wornOff = damage ? int(damage->modifierValue) : 0;
    return int(armor->modifierValue) - wornOff;
}

// Some things would kill the hero at once in a mode, or do nothing there.
bool ItemInfo::SuitsGameMode() const {
    switch (GameData::FindInstance()->gameMode) {
    case GameData::GameMode::TimeShift: return availableInTimeShiftMode;
    case GameData::GameMode::RhythmBased: return availableInRhythmBasedMode;
    default: return true;
    }
}

// Returns whether the item is shown beside what the hero has of its type, which it would replace.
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
