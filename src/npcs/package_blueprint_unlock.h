#pragma once
#include "npcs/interactable_item.h"

// The blueprint that a sketch trap leaves behind. It keeps the trap's blockades until it is taken.
// TODO: its window, and opening the room.
class PackageBlueprintUnlock : public InteractableItem {};
