#pragma once
#include "common/types/damage_info.h"

class DamageableObjectBase;

// Classifies hits and targets, in addition to the families in DamageInfo.

inline bool IsLoot(DamageSource kind) {
    return kind == DamageSource::DestroyableItem || kind == DamageSource::DestroyableGold;
}

// Loot, barrels and barriers: they can be broken, but are no enemies.
inline bool IsLifeless(DamageSource kind) {
    return IsLoot(kind) || DamageInfo::IsPassiveObject(kind);
}

// Returns true for the weapons of a hero's turret and drone.
inline bool IsHelper(WeaponType weapon) {
    return weapon == WeaponType::Drone || weapon == WeaponType::Turret;
}

// Returns true for a melee hit, but not for the fire or poison that it caused.
inline bool IsStrike(const DamageInfo& hit) {
    return hit.weaponType == WeaponType::Melee && hit.type != DamageType::Burning && hit.type != DamageType::Poison;
}

// Returns true when frost stops the target completely. Elites, machines and bosses are only slowed.
bool IsHeldByFrost(const DamageableObjectBase& it);
