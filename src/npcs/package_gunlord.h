#pragma once
#include "npcs/interactable_item.h"

// The master of guns.
// TODO: what he offers.
class PackageGunlord : public InteractableItem {
public:
    bool isChallenge = false; // he has a challenge left; said by his room
    FIELDS(isChallenge)
};
