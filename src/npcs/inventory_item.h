#pragma once
#include "npcs/item_info.h"

class PlatformerCharacter2D;

// Something that a hero wears or carries; what it is and changes stands in the ItemInfo beside it.
class InventoryItem : public Component {
public:
    using ToSwapSprite = ::ToSwapSprite;

    bool hairOff = false, femaleHairOff = false; // a helmet that leaves no room for it
    std::vector<ToSwapSprite> toSwapSprites;
    int itemStacks = 0; // how many one find is worth
    FIELDS(hairOff, femaleHairOff, toSwapSprites, itemStacks)

    void Assign(const Ref<PlatformerCharacter2D>& player, bool startItem); // a start item was not found in this run
    // Shows it on the parts of the figure that items of this type can change.
    void AssignItemByType(PlatformerCharacter2D& player, ItemInfo::ItemType itemType) const;
    void PlayEquipSound(const ItemInfo& itemInfo, const PlatformerCharacter2D& player) const;

private:
    void FitHelmet(PlatformerCharacter2D& player) const;
};
