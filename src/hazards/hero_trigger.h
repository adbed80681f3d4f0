#pragma once
#include "engine/physics/collider.h"

// Traps, packages and the like recognise a hero by this one of its colliders.
inline bool IsHeroTrigger(const Collider& collider) {
    return collider.Object().tag == "PlayerTrigger";
}
