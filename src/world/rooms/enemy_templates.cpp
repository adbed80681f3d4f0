// Which template stands for which kind of enemy.
#include "common/prefab_reference.h"
#include "common/world_prefab_reference.h"
#include "world/world.h"

namespace enemy_templates {
using enum DamageSource;
using NamedKind = std::pair<DamageSource, std::string_view>;

// Enemies that have a twin in pencil, with "_SKETCH" behind its name.
constexpr NamedKind kSketchedKinds[] = {
    {Skeleton01, "W01_Skeleton_01"},
    {Skeleton03, "W01_Skeleton_03"},
    {SkeletonElite, "W01_Skeleton_Elite_01"},
    {Spider, "W01_Spider_01"},
    {Sundew01, "W01_Sundew_01"},
    {Sundew02, "W01_Sundew_02"},
    {Sundew03, "W01_Sundew_03"},
    {Sundew04, "W01_Sundew_04"},
    {Sundew05, "W01_Sundew_05"},
    {SundewGreen, "W01_SundewGreen_01"},
    {Wasp01, "W01_Wasp_01"},
    {Wasp04, "W01_Wasp_04"},
    {WaspElite, "W01_Wasp_04_Elite"},
    {SkeletonFlyingMelee, "W01_Skeleton_02"},
    {SkeletonFlyingShooter, "W01_Skeleton_02_Green"},
    {W02Soldier01, "W02_Soldier_01"},
    {W02SoldierGrenadier, "W02_Grenadier_01"},
    {W02GrenadeBox, "GrenadeBox"},
    {W02SoldierJetpacker01, "W02_Jetpacker_01"},
    {W02Officer01, "W02_Officer_01"},
    {W02AcidSolider, "W02_AcidSoldier_01"},
    {W02HeavyGunner, "W02_HeavyGunner_01"},
    {W02RocketSoldier, "W02_RocketSoldier_01"},
    {W02WallTurret, "W02_WallTurret"},
    {W02WallTurretLeft, "W02_WallTurret_Left"},
    {W02WallTurretRight, "W02_WallTurret_Right"},
    {W02AcidWallTurret, "W02_WallTurretAcid"},
    {W02AcidWallTurretLeft, "W02_WallTurretAcid_Left"},
    {W02AcidWallTurretRight, "W02_WallTurretAcid_Right"},
    {W02RocketWallTurret, "W02_WallTurretRocket"},
    {W02RocketWallTurretLeft, "W02_WallTurretRocket_Left"},
    {W02RocketWallTurretRight, "W02_WallTurretRocket_Right"},
    {W02WallTurretMoving, "W02_MovinglTurret"},
    {W02AcidWallTurretMoving, "W02_MovinglTurretAcid"},
    {W02RocketWallTurretMoving, "W02_MovinglTurretRocket"},
    {W02Sniper, "W02_Sniper_01"},
    {W02Tank, "W02_Tank_01"},
    {W02SpiderBot, "W02_SpiderBot_01"},
    {W02SoldierJetpacker02, "W02_Jetpacker_02"},
    {W03Alien01, "W03_Alien_01"},
    {W03Alien02, "W03_Alien_02"},
    {W03AlienElder, "W03_AlienElder_01"},
    {W03AlienLaser, "W03_AlienLaser_01"},
    {W03AlienHeavy, "W03_AlienHeavy_02"},
    {W03AlienPsionic, "W03_AlienPsionic_01"},
    {W03ChargeDrone, "W03_ChargeDrone_01"},
    {W03ShieldDrone, "W03_ShieldDrone_02"},
    {W03Spawner, "W03_Spawner"},
    {W03SpawnerSmall, "W03_SpawnerWasp_01"},
    {W03TopMutant01, "W03_MutTop_01"},
    {W03TopMutant02, "W03_MutTop_02"},
    {W03Drone02, "W03_Drone_02"},
};
constexpr NamedKind kPlainKinds[] = {
    {W02ExplosiveBarrelAcid, "FactoryAcidBarrel"},
    {SkeletonElite02, "W01_Skeleton_Elite_02"},
    {Skeleton03_B, "W01_Skeleton_03_B"},
    {SkeletonElite03, "W01_Skeleton_Elite_03"},
    {Skeleton01_B, "W01_Skeleton_01_B"},
    {W01Spider02, "W01_Spider_02"},
    {W04Demon01, "W04_Demon_01"},
    {W04DemonFlyingSkull, "W04_Demon_01b"},
    {W04Demon02, "W04_Demon_02"},
    {W04Vampire01, "W04_Vampire_01"},
    {W04Vampire02, "W04_Vampire_02"},
    {W04VikingArcher, "W04_Viking_02"},
    {W04VikingThrowingAxe, "W04_Viking_01"},
};
}

Ref<SceneObject> Level::GetReplacementForIndex(DamageSource replacementIndex) {
    using namespace enemy_templates;
    const World& world = *World::FindInstance();
    const Level* room = world.currentLevel.get();
    const bool isSketch =
        world.isSketchbook || (room && (room->isSecretLevel || room->hasNPC == NPCType::ChaosPackageMonster));
    for (const auto& [kind, name] : kSketchedKinds)
        if (kind == replacementIndex)
            return PrefabReference::GetPrefab(std::string(name) + (isSketch ? "_SKETCH" : ""));
    for (const auto& [kind, name] : kPlainKinds)
        if (kind == replacementIndex) return PrefabReference::GetPrefab(name);
    switch (replacementIndex) {
    case W02ExplosiveBarrel: return WorldPrefabReference::GetInstance()->explosiveBarrel;
    case DestroyableItem: return WorldPrefabReference::GetInstance()->destroyablePrefab;
    case DestroyableGold: return WorldPrefabReference::GetInstance()->goldPrefab;
    default: return nullptr;
    }
}
