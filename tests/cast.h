#pragma once
#include "common/types/damage_source.h"
#include "engine/scenes/scene.h"

#include <span>

// Every kind of enemy that a room can have, for the tests and the gallery.
struct CastMember {
    enum Place { Floor, Air, Ceiling, LeftWall, RightWall, Overhead };

    int book; // from 1
    DamageSource kind;
    Place place = Floor;
    bool attacks = true;

    // Where it starts in a "_PracticeRoom_Stage": to the right of the middle (side 1), or to the left (-1).
    Vec3 SpotOnStage(Vec3 middle, float side) const {
        constexpr const char* kSpots[] = {"Floor", "Air", "Ceiling", "Wall", "Wall", "Floor"};
        const Vec3 spot = FindObject(kSpots[place])->Position();
        if (place == Overhead) return {middle.x, spot.y}; // it lifts itself, and waits for a hero below it
        return {middle.x + side * (spot.x - middle.x), spot.y};
    }
};

inline std::span<const CastMember> WholeCast() {
    using enum DamageSource;
    using enum CastMember::Place;
    // clang-format off
    static constexpr CastMember kCast[] = {
        {1, Skeleton01}, {1, Skeleton01_B}, {1, Skeleton03}, {1, Skeleton03_B}, {1, SkeletonElite}, {1, SkeletonElite02},
        {1, SkeletonElite03}, {1, Spider}, {1, W01Spider02}, {1, Sundew01}, {1, Sundew02},
        {1, Sundew03, Ceiling}, {1, Sundew04, RightWall}, {1, Sundew05, LeftWall}, {1, SundewGreen},
        {1, Wasp01, Air}, {1, Wasp04, Air}, {1, WaspElite, Air},
        {1, SkeletonFlyingMelee}, {1, SkeletonFlyingShooter},

        {2, W02Soldier01}, {2, W02SoldierGrenadier}, {2, W02GrenadeBox, Floor, false}, {2, W02Officer01},
        {2, W02AcidSolider}, {2, W02HeavyGunner}, {2, W02RocketSoldier}, {2, W02Sniper}, {2, W02Tank}, {2, W02SpiderBot},
        {2, W02SoldierJetpacker01, Air}, {2, W02SoldierJetpacker02, Air},
        {2, W02WallTurret, Ceiling}, {2, W02WallTurretLeft, LeftWall}, {2, W02WallTurretRight, RightWall},
        {2, W02WallTurretMoving, Ceiling}, {2, W02AcidWallTurret, Ceiling}, {2, W02AcidWallTurretLeft, LeftWall},
        {2, W02AcidWallTurretRight, RightWall}, {2, W02AcidWallTurretMoving, Ceiling}, {2, W02RocketWallTurret, Ceiling},
        {2, W02RocketWallTurretLeft, LeftWall}, {2, W02RocketWallTurretRight, RightWall},
        {2, W02RocketWallTurretMoving, Ceiling},

        {3, W03Alien01}, {3, W03Alien02}, {3, W03AlienElder}, {3, W03AlienLaser}, {3, W03AlienHeavy, Floor, false}, {3, W03AlienPsionic},
        {3, W03Spawner}, {3, W03ChargeDrone, Air}, {3, W03ShieldDrone, Air, false}, {3, W03SpawnerSmall, Air},
        {3, W03Drone02, Air}, {3, W03TopMutant01, Overhead}, {3, W03TopMutant02, Overhead},

        {4, W04Demon01}, {4, W04DemonFlyingSkull, Air}, {4, W04Demon02}, {4, W04Vampire01}, {4, W04Vampire02},
        {4, W04VikingArcher}, {4, W04VikingThrowingAxe}};
    // clang-format on
    return kCast;
}
