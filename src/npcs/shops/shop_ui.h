#pragma once
#include "npcs/interactable_item_ui.h"

// The window of a shop.
// TODO: buying.
class ShopUI : public InteractableItemUI {
public:
    bool needsNewItems = false, hasRandomFreeItem = false; // renewed with each page
};
