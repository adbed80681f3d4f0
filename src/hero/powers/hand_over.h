#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// Replaces the hero's power or grenade with a copy of the template `item`, fully charged.
void HandOver(PlatformerCharacter2D& hero, const Ref<SceneObject>& item);

// Puts a copy of a power's item into the hero's inventory, in place of the one that is there.
void EquipPowerItem(PlatformerCharacter2D& hero, const Ref<SceneObject>& item);
