#pragma once
#include "common/types/modifier.h"

#include "engine/objects/component.h"

class PlatformerCharacter2D;

// A potion or a kit. While a potion works it hangs on its hero and counts in the hero's table of modifiers.
class Consumable : public Component {
public:
    struct ConsumableProperty {
        Modifier bonusModifier = Modifier::Armor;
        float bonusModifierValue = 0;
        FIELDS(bonusModifier, bonusModifierValue)
    };

    std::vector<ConsumableProperty> bonusProperties;
    FIELDS(bonusProperties)

    void DestroyConsumable(const Ref<PlatformerCharacter2D>& player); // its effect ends
};
