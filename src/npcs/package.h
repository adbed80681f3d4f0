#pragma once
#include "npcs/interactable_item.h"

// An ordinary package with an item in it.
// TODO: its item and its window.
class Package : public InteractableItem {};
