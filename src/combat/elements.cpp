#include "combat/elements.h"

#include "common/odds.h"
#include "npcs/inventory.h"

// When a hero has several of these items, the last one sets the colour.
ElementColor ShownElement(const Inventory& items, const ElementItems& family) {
    ElementColor shown = kNoElement;
    for (const auto& [item, color] : family)
        if (items[item] > 0) shown = color;
    return shown;
}

// Rolls whether a hit burns, freezes or poisons. Weak enemies always are, others with a tenth of the percentage.
bool RollsAffliction(const Inventory& items, Modifier item, float healthLeft) {
    const float percent = items[item];
    if (percent <= 0) return false;
    const bool isWeak = healthLeft < (percent + items[Modifier::ElementalBonus]) / 100;
    return isWeak || Rolls(percent / 10);
}
