#pragma once
#include "common/types/damage_info.h"

class DamageableObjectBase;

// What sort of hit or target something is, beyond the families that DamageInfo knows.

inline bool IsLoot(DamageSource kind) {
    return kind == DamageSource::DestroyableItem || kind == DamageSource::DestroyableGold;
}

// Loot, barrels and barriers: they can be broken, but are no enemies.
inline bool IsLifeless(DamageSource kind) {
    return IsLoot(kind) || DamageInfo::IsPassiveObject(kind);
}

// A gun that fights for a hero by itself.
inline bool IsHelper(WeaponType weapon) {
    return weapon == WeaponType::Drone || weapon == WeaponType::Turret;
}

// The blade itself, and not the fire or poison that it left.
inline bool IsStrike(const DamageInfo& hit) {
    return hit.weaponType == WeaponType::Melee && hit.type != DamageType::Burning && hit.type != DamageType::Poison;
}

// Frost only slows elites, machines and bosses.
bool IsHeldByFrost(const DamageableObjectBase& it);
