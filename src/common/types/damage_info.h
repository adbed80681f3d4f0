#pragma once
#include "common/types/damage_source.h"
#include "common/types/powers.h"

#include <memory>

class DamageableObjectEnemy;

ENUM(DamageType, Normal = 0, Burning = 2, Explosion, Stomp, Poison, Electric, NotSet)
ENUM(ElementalType, None, Fire, Ice, Poison)
ENUM(WeaponType, NotSet, SMG, SniperRifle, Bazooka, Shotgun, Grenade, Drone, Turret, Revolver, AssaultRifle, Melee,
     Minigun, Laser, GrenadeLauncher, HitScan, Railgun, Sawgun, FlameThrower, Crossbow, SfGun, AcidGun, IceGun, SoulGun,
     TeslaRifle, ChargeGun, DarkEnergy)

// One hit, carried by value from the weapon to the target.
struct DamageInfo {
    DamageSource source = DamageSource::NotSet;
    DamageType type = DamageType::Normal;
    WeaponType weaponType = WeaponType::NotSet;
    ElementalType elementalType = ElementalType::None;
    Powers activeSuperPower = Powers::None;
    bool isCritical = false; // rolled by the attacker; the target applies the multiplier
    // Shared by all copies of the record: a chain of lightning reaches each enemy once.
    std::shared_ptr<std::vector<Ref<DamageableObjectEnemy>>> enemiesHitByThisAlready;
    bool dealsDamageToParent = false; // a part passes its damage on to the whole
    FIELDS(source, type, weaponType, elementalType, activeSuperPower, isCritical, dealsDamageToParent)

    static constexpr int numberOfMiniBosses = 30;

    static bool IsWallTurret(DamageSource source);
    static bool IsMovingTurret(DamageSource source);
    static bool IsMachine(DamageSource source);
    static bool IsBossSource(DamageSource source);
    static bool IsMiniBossSource(DamageSource source);
    static int BookOfBoss(DamageSource boss); // from 0
    static bool IsW02Boss(DamageSource source);
    static bool IsW03Boss(DamageSource source);
    static bool IsW04Boss(DamageSource source);
    static bool IsTrap(DamageSource source);
    static bool IsSpikes(DamageSource source);
    static bool IsPassiveObject(DamageSource source);
    static bool IsEnemyTeleportable(DamageSource source);
    static bool IsBasicEnemy(DamageSource source);
    static bool IsSundewMeleeOrGreen(DamageSource source);
    static bool IsW01Wasp(DamageSource source);
    static bool IsNormalEnemy(DamageSource source);

    static bool IsPlayerFirearm(WeaponType weapon);
    static bool IsPlayerExplosiveWeapon(WeaponType type);
    static bool IsElementalAvaiableOnWeaponType(WeaponType weaponType);
    static bool IsElementalModifierAvaiableOnWeaponType(WeaponType weaponType);

    // Worlds count from 1 here; the epilogue is 4.
    static bool IsWorldMainBoss(int world, DamageSource source);
    static int GetMainBossNumber(DamageSource source); // 1 to 3, 0 for anything else
    static DamageSource GetMainBossDamageSource(int world, int numberOfBoss);
};
