#pragma once
#include "npcs/item_info.h"

class InventoryItem;
class PlatformerCharacter2D;

// What one hero wears and holds, and the table of what all of it changes.
class Inventory : public Component {
public:
    std::vector<float> modifiers; // by Modifier; empty until first computed
    std::vector<Ref<InventoryItem>> inventoryItems;
    Ref<PlatformerCharacter2D> player;
    std::string readInventoryJson; // a saved inventory that waits to be restored

    float operator[](Modifier modifier) const { return modifiers.empty() ? 0 : modifiers.at(Index(modifier)); }
    void Clear(bool leaveBlessings);
    int GetTotalArmor() const { return int((*this)[Modifier::Armor]); }
    int GetArmor() const { return GetTotalArmor() - int((*this)[Modifier::ArmorDamage]); } // what is left
    void RecalculateModifiers();

    void Start() override;
};
