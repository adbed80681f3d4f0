#pragma once
#include "npcs/interactable_item_ui.h"

// The window in which a blueprint is bought or unlocked.
// TODO: the window itself.
class SketchBlueprintUI : public InteractableItemUI {
public:
    static void CheckUnlockAllItemsAchievement();
};
