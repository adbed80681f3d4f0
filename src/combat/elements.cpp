#include "combat/elements.h"

#include "common/odds.h"
#include "npcs/inventory.h"

ElementColor ShownElement(const Inventory& items, const ElementItems& family) {
    ElementColor shown = kNoElement;
    for (const auto& [item, color] : family)
        if (items[item] > 0) shown = color;
    return shown;
}

bool Afflicts(const Inventory& items, Modifier item, float healthLeft) {
    const float percent = items[item];
    return percent > 0 && (healthLeft < (percent + items[Modifier::ElementalBonus]) / 100 || Rolls(percent / 10));
}
