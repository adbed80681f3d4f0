#pragma once
#include "npcs/interactable_item.h"
#include "npcs/interactable_item_ui.h"

// Sells items.
// TODO: the shop.
class PackageShop : public InteractableItem {
public:
    InteractableItemUI::Currency shopType = InteractableItemUI::Currency::GoldenInk; // said by its room
    FIELDS(shopType)
};
