#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// Gives the hero a copy of this template of a power or a grenade in place of its own, ready to use and as many as it
// can carry.
void HandOver(PlatformerCharacter2D& hero, const Ref<SceneObject>& item);

// Puts a copy of a power's item into the hero's inventory, in place of the one that is there.
void EquipPowerItem(PlatformerCharacter2D& hero, const Ref<SceneObject>& item);
