#include "npcs/interactable_item.h"

COMPONENT(InteractableItem)
