/*
 * Sorts damage sources and weapon types into groups for the rest of the game. Most source tests
 * pass single kinds and stretches of the enum to IsIn, so their results depend on the order in
 * which DamageSource lists its kinds. Broader tests are built from narrower ones, and the main
 * bosses of worlds 1 to 3 come from one table that is read in both directions. Nothing here keeps
 * state.
 */
#include "common/types/damage_info.h"

#include "common/types/enemy_templates.h"
#include "engine/log.h"

namespace {
using enum DamageSource;

// One kind, or all from the first to the last in the enum. New kinds are added at its end, so that none gets between.
struct Range {
    DamageSource first, last;
    // Not explicit, so that a list can mix single kinds with ranges.
    constexpr Range(DamageSource only) : first(only), last(only) {}
    constexpr Range(DamageSource from, DamageSource to) : first(from), last(to) {}
};

// Both ends of a range belong to it.
bool IsIn(DamageSource source, std::initializer_list<Range> ranges) {
    return std::any_of(ranges.begin(), ranges.end(), [&](Range r) { return r.first <= source && source <= r.last; });
}

// The row is the world minus 1 and the column the boss number minus 1. The final boss of world 4
// has no row, so the functions below treat it separately or leave it out.
constexpr DamageSource kMainBosses[3][3] = {{W01BossMain01, W01BossMain02, W01BossMain03},
                                            {W02BossMain01, W02BossMain02, W02BossMain03},
                                            {W03BossMain01, W03BossMain02, W03BossMain03}};
}

bool DamageInfo::IsWallTurret(DamageSource source) {
    // The moving turrets close this stretch of the enum, so each of them is a wall turret too.
    return IsIn(source, {Range(W02WallTurret, W02RocketWallTurretMoving)});
}
bool DamageInfo::IsMovingTurret(DamageSource source) {
    return IsIn(source, {Range(W02WallTurretMoving, W02RocketWallTurretMoving)});
}
bool DamageInfo::IsMachine(DamageSource source) {
    return IsWallTurret(source) || source == W02Tank || source == W02SpiderBot;
}
bool DamageInfo::IsBossSource(DamageSource source) {
    return IsMiniBossSource(source) || GetMainBossNumber(source) > 0 || source == W04FinalBoss;
}
bool DamageInfo::IsMiniBossSource(DamageSource source) {
    // The ranges hold 8, 9, 3, 3, 3 and 3 kinds, and the nest makes 30, the value of
    // numberOfMiniBosses. Change both together. The ranges also step around kinds that stand
    // between bosses, such as W03Drone02 and W03BeamTrap.
    return IsIn(source, {Range(BossSpider01, BossShamanRed), Range(W02BossHeli01, W02TankBoss02),
                         Range(W03DroneBoss01, W03DroneBoss02), Range(W03UFO, W03JetpackerBoss),
                         Range(W03MutantAlienBoss, W03DuoLaserBoss), Range(W04DemonBoss, W04VikingBoss), W01BossNest});
}
int DamageInfo::BookOfBoss(DamageSource boss) {
    // Anything that isn't a boss of the later books gives 0, even a source that is no boss at all.
    // The result is one less than the world number that IsWorldMainBoss takes.
    return IsW04Boss(boss) ? 3 : IsW03Boss(boss) ? 2 : IsW02Boss(boss) ? 1 : 0;
}
bool DamageInfo::IsW02Boss(DamageSource source) {
    return IsIn(source, {Range(W02BossHeli01, W02BossMain03)});
}
bool DamageInfo::IsW03Boss(DamageSource source) {
    // W03BossMain01 stands right before the drone bosses and is covered by the first range. The
    // other two main bosses come later in the enum and are listed singly.
    return IsIn(source, {Range(W03BossMain01, W03DroneBoss02), Range(W03UFO, W03JetpackerBoss),
                         Range(W03MutantAlienBoss, W03DuoLaserBoss), W03BossMain02, W03BossMain03});
}
bool DamageInfo::IsW04Boss(DamageSource source) {
    return IsIn(source, {Range(W04DemonBoss, W04VikingBoss), W04FinalBoss});
}
bool DamageInfo::IsTrap(DamageSource source) {
    return IsIn(source, {FireTrap, W02FireTrap, W02AcidTrap, W03Laser, W03BeamTrap, W04FireTrap, W04IceTrap, FireTrap02,
                         W03BeamTrap02, W03Laser02});
}
bool DamageInfo::IsSpikes(DamageSource source) {
    return IsIn(source, {Spikes, W02Spikes, W03Spikes, W04Spikes, W04HiddenSpikes, W04CircleSpikes});
}
bool DamageInfo::IsPassiveObject(DamageSource source) {
    return IsIn(source, {W02ExplosiveBarrel, W02GrenadeBox, W02ExplosiveBarrelAcid, PassiveBarrier});
}
bool DamageInfo::IsEnemyTeleportable(DamageSource source) {
    return IsIn(source, {Range(W03Alien01, W03AlienPsionic)});
}
bool DamageInfo::IsBasicEnemy(DamageSource source) {
    return IsIn(source, {Skeleton01, W02Soldier01, W03Alien01, W04Demon01});
}
bool DamageInfo::IsSundewMeleeOrGreen(DamageSource source) {
    // Sundew02 is the one left out between these.
    return IsIn(source, {Sundew01, Range(Sundew03, SundewGreen)});
}
bool DamageInfo::IsW01Wasp(DamageSource source) {
    return IsIn(source, {Range(Wasp01, WaspElite)});
}
bool DamageInfo::IsNormalEnemy(DamageSource source) {
    // Having a template is what makes a kind normal, so a new row in kEnemyTemplates changes this
    // result. W02GrenadeBox and W02ExplosiveBarrelAcid have rows but are passive objects, while
    // the kinds listed below have no row and must be named.
    return (!EnemyTemplateOf(source).empty() && !IsPassiveObject(source)) ||
           IsIn(source, {Range(W03SpiderAll, W03SpiderSolo), W00PackageMonster, W00ChaosMonster});
}

bool DamageInfo::IsPlayerFirearm(WeaponType weapon) {
    using enum WeaponType;
    // Lists what is not a firearm, so a new weapon type counts as one until it is added here.
    return weapon != WeaponType::NotSet && weapon != Grenade && weapon != Drone && weapon != Turret && weapon != Melee;
}
bool DamageInfo::IsPlayerExplosiveWeapon(WeaponType type) {
    return type == WeaponType::Bazooka || type == WeaponType::GrenadeLauncher;
}
bool DamageInfo::IsElementalAvaiableOnWeaponType(WeaponType weaponType) {
    using enum WeaponType;
    return weaponType != FlameThrower && weaponType != AcidGun && weaponType != IceGun && weaponType != DarkEnergy;
}
bool DamageInfo::IsElementalModifierAvaiableOnWeaponType(WeaponType weaponType) {
    using enum WeaponType;
    // Differs from the test above in three types: Laser and TeslaRifle are refused only here,
    // DarkEnergy only there.
    return weaponType != Laser && weaponType != FlameThrower && weaponType != AcidGun && weaponType != IceGun &&
           weaponType != TeslaRifle;
}

bool DamageInfo::IsWorldMainBoss(int world, DamageSource source) {
    if (world == 4) return source == W04FinalBoss;
    // The range is checked first because the world becomes an index; other worlds give false.
    return world >= 1 && world <= 3 && std::ranges::count(kMainBosses[world - 1], source) > 0;
}

int DamageInfo::GetMainBossNumber(DamageSource source) {
    for (const auto& bosses : kMainBosses)
        for (int i = 0; i < 3; ++i)
            if (bosses[i] == source) return i + 1;
    // W04FinalBoss ends here too, which is why IsBossSource names it separately.
    return 0;
}

DamageSource DamageInfo::GetMainBossDamageSource(int world, int numberOfBoss) {
    // World 4 throws as well. World 2 with boss 3 passes and reads row 1, column 2: W02BossMain03.
    if (world < 1 || world > 3 || numberOfBoss < 1 || numberOfBoss > 3)
        throw GameError(Join("world ", world, " has no main boss ", numberOfBoss));
    return kMainBosses[world - 1][numberOfBoss - 1];
}
