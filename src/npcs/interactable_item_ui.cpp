#include "npcs/interactable_item_ui.h"

COMPONENT(InteractableItemUI)
