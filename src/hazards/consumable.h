#pragma once
#include "common/types/modifier.h"

#include "engine/objects/component.h"

class PlatformerCharacter2D;

// A potion or a kit. An active potion is a child of its hero and counts in the hero's modifiers.
// TODO: picking it up, its duration and its place on the HUD.
class Consumable : public Component {
public:
    struct ConsumableProperty {
        Modifier bonusModifier = Modifier::Armor;
        float bonusModifierValue = 0;
        FIELDS(bonusModifier, bonusModifierValue)
    };

    std::vector<ConsumableProperty> bonusProperties;
    FIELDS(bonusProperties)

    void DestroyConsumable(const Ref<PlatformerCharacter2D>& player); // ends its effect
};
