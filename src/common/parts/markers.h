#pragma once
#include "engine/objects/component.h"

// Components without behaviour, which only mark their object.

// Marks an object that is animated even while it is off the screen.
class DisableCulling : public Component {};

// Marks an object that projectiles pass through. An enemy that hides in it is told of the hit.
class InteractWithAmmo : public Component {};
