#pragma once
#include "engine/objects/component.h"

// Components that only say something about their object.

// Its animation also poses what is off the screen.
class DisableCulling : public Component {};

// Projectiles touch it without ending, and a plant above it wakes up.
class InteractWithAmmo : public Component {};
