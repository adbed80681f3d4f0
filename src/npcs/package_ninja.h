#pragma once
#include "npcs/interactable_item.h"

// The master of blades.
// TODO: what he offers.
class PackageNinja : public InteractableItem {
public:
    bool isChallenge = false; // he has a challenge left; said by his room
    FIELDS(isChallenge)
};
