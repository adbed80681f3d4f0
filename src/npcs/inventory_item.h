#pragma once
#include "npcs/item_info.h"

class Inventory;
class PlatformerCharacter2D;

// An item that a hero wears or carries. The ItemInfo on the same object has its type and properties.
class InventoryItem : public Component {
public:
    using ToSwapSprite = ::ToSwapSprite;

    bool hairOff = false, femaleHairOff = false; // the helmet hides the hair
    std::vector<ToSwapSprite> toSwapSprites;
    int itemStacks = 0; // how many stacks one pick-up gives
    FIELDS(hairOff, femaleHairOff, toSwapSprites, itemStacks)

    // Gives the hero the item's looks, sound, power or blows, as a part of Inventory::Wear.
    void Assign(const Ref<PlatformerCharacter2D>& player, bool startItem);
    // Shows it on the parts of the figure that items of this type can change.
    void AssignItemByType(PlatformerCharacter2D& player, ItemInfo::ItemType itemType) const;
    void PlayEquipSound(const ItemInfo& itemInfo, const PlatformerCharacter2D& player) const;

private:
    void DressWithArmor(PlatformerCharacter2D& player) const;
    void MakeRoomForHelmet(PlatformerCharacter2D& player) const;
    void TakeBlade(PlatformerCharacter2D& player) const;
    void AddFurtherStacks(Inventory& inventory);
};
