/*
 * Ties kinds of enemies to template names in a constant table, which EnemyTemplateOf searches from
 * top to bottom. The lookup can run at compile time and allocates nothing. Its empty result has a
 * meaning of its own: DamageInfo::IsNormalEnemy takes it as a sign that a kind is no ordinary
 * enemy, apart from a few that it names itself.
 */
#pragma once
#include "common/types/damage_source.h"

#include <string_view>

// The template of each kind of enemy. Waves, placeholders in rooms and stored runs know enemies by their kind alone, so
// the content builder refuses to place one that isn't the template of its kind.
struct EnemyTemplate {
    // Must be unique in the table: the search stops at the first row of a kind, so a second one
    // would never be found.
    DamageSource kind;
    // Refers to a string literal, which lives as long as the program, so callers may keep the
    // view. It must not be empty, because that would look like a missing row.
    std::string_view name;
};
// The order of rows doesn't matter as long as each kind has one row. Names can't be worked out
// from the kinds: W04VikingArcher is "W04_Viking_02" and W04VikingThrowingAxe is "W04_Viking_01",
// so a new kind needs its name written out. Bosses and traps have no row. The grenade box and the
// acid barrel have one although DamageInfo counts them as passive objects.
constexpr EnemyTemplate kEnemyTemplates[] = {
    {DamageSource::Skeleton01, "W01_Skeleton_01"},
    {DamageSource::Skeleton03, "W01_Skeleton_03"},
    {DamageSource::SkeletonElite, "W01_Skeleton_Elite_01"},
    {DamageSource::Spider, "W01_Spider_01"},
    {DamageSource::Sundew01, "W01_Sundew_01"},
    {DamageSource::Sundew02, "W01_Sundew_02"},
    {DamageSource::Sundew03, "W01_Sundew_03"},
    {DamageSource::Sundew04, "W01_Sundew_04"},
    {DamageSource::Sundew05, "W01_Sundew_05"},
    {DamageSource::SundewGreen, "W01_SundewGreen_01"},
    {DamageSource::Wasp01, "W01_Wasp_01"},
    {DamageSource::Wasp04, "W01_Wasp_04"},
    {DamageSource::WaspElite, "W01_Wasp_04_Elite"},
    {DamageSource::SkeletonElite02, "W01_Skeleton_Elite_02"},
    {DamageSource::SkeletonFlyingMelee, "W01_Skeleton_02"},
    {DamageSource::SkeletonFlyingShooter, "W01_Skeleton_02_Green"},
    {DamageSource::W02Soldier01, "W02_Soldier_01"},
    {DamageSource::W02SoldierGrenadier, "W02_Grenadier_01"},
    {DamageSource::W02GrenadeBox, "GrenadeBox"},
    {DamageSource::W02ExplosiveBarrelAcid, "FactoryAcidBarrel"},
    {DamageSource::W02SoldierJetpacker01, "W02_Jetpacker_01"},
    {DamageSource::W02Officer01, "W02_Officer_01"},
    {DamageSource::W02AcidSolider, "W02_AcidSoldier_01"},
    {DamageSource::W02HeavyGunner, "W02_HeavyGunner_01"},
    {DamageSource::W02RocketSoldier, "W02_RocketSoldier_01"},
    {DamageSource::W02WallTurret, "W02_WallTurret"},
    {DamageSource::W02WallTurretLeft, "W02_WallTurret_Left"},
    {DamageSource::W02WallTurretRight, "W02_WallTurret_Right"},
    {DamageSource::W02AcidWallTurret, "W02_WallTurretAcid"},
    {DamageSource::W02AcidWallTurretLeft, "W02_WallTurretAcid_Left"},
    {DamageSource::W02AcidWallTurretRight, "W02_WallTurretAcid_Right"},
    {DamageSource::W02RocketWallTurret, "W02_WallTurretRocket"},
    {DamageSource::W02RocketWallTurretLeft, "W02_WallTurretRocket_Left"},
    {DamageSource::W02RocketWallTurretRight, "W02_WallTurretRocket_Right"},
    {DamageSource::W02WallTurretMoving, "W02_MovinglTurret"},
    {DamageSource::W02AcidWallTurretMoving, "W02_MovinglTurretAcid"},
    {DamageSource::W02RocketWallTurretMoving, "W02_MovinglTurretRocket"},
    {DamageSource::W02Sniper, "W02_Sniper_01"},
    {DamageSource::W02Tank, "W02_Tank_01"},
    {DamageSource::W02SpiderBot, "W02_SpiderBot_01"},
    {DamageSource::W02SoldierJetpacker02, "W02_Jetpacker_02"},
    {DamageSource::W03Alien01, "W03_Alien_01"},
    {DamageSource::W03Alien02, "W03_Alien_02"},
    {DamageSource::W03AlienElder, "W03_AlienElder_01"},
    {DamageSource::W03AlienLaser, "W03_AlienLaser_01"},
    {DamageSource::W03AlienHeavy, "W03_AlienHeavy_02"},
    {DamageSource::W03AlienPsionic, "W03_AlienPsionic_01"},
    {DamageSource::W03ChargeDrone, "W03_ChargeDrone_01"},
    {DamageSource::W03ShieldDrone, "W03_ShieldDrone_02"},
    {DamageSource::W03Spawner, "W03_Spawner"},
    {DamageSource::W03SpawnerSmall, "W03_SpawnerWasp_01"},
    {DamageSource::W03TopMutant01, "W03_MutTop_01"},
    {DamageSource::W03TopMutant02, "W03_MutTop_02"},
    {DamageSource::W03Drone02, "W03_Drone_02"},
    {DamageSource::W04Demon01, "W04_Demon_01"},
    {DamageSource::W04DemonFlyingSkull, "W04_Demon_01b"},
    {DamageSource::W04Demon02, "W04_Demon_02"},
    {DamageSource::W04Vampire01, "W04_Vampire_01"},
    {DamageSource::W04Vampire02, "W04_Vampire_02"},
    {DamageSource::W04VikingArcher, "W04_Viking_02"},
    {DamageSource::W04VikingThrowingAxe, "W04_Viking_01"},
    {DamageSource::Skeleton03_B, "W01_Skeleton_03_B"},
    {DamageSource::SkeletonElite03, "W01_Skeleton_Elite_03"},
    {DamageSource::Skeleton01_B, "W01_Skeleton_01_B"},
    {DamageSource::W01Spider02, "W01_Spider_02"},
};

// W02Tank gives "W02_Tank_01", for example, while W03SpiderAll has no row and gives an empty view.
constexpr std::string_view EnemyTemplateOf(DamageSource kind) { // empty when there is none
    for (const EnemyTemplate& row : kEnemyTemplates)
        if (row.kind == kind) return row.name;
    // Reached only after all rows were compared, as for NotSet or Player. Test the result with
    // empty() before using it as a name.
    return {};
}
