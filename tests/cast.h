/*
 * Builds the list of enemies that can be put on a stage, from the table of enemy templates.
 * WholeCast() takes the book from the enemy's name, starts with the floor and an attack as
 * defaults, and lets kExceptions correct those two. SpotOnStage() turns the resulting place into a
 * position by looking up a marker object, so the stage must be loaded before it is called.
 */
#pragma once
#include "common/types/enemy_templates.h"
#include "engine/scenes/scene.h"

#include <tuple>
#include <vector>

// Every kind of enemy that a room can have, for the tests and the gallery. A new one enters by itself.
struct CastMember {
    // The order matters: SpotOnStage() uses the value as an index into kSpots, so a new place
    // needs a name at the same position there.
    enum Place { Floor, Air, Ceiling, LeftWall, RightWall, Overhead };

    int book; // from 1
    DamageSource kind;
    Place place = Floor;
    bool attacks = true;

    // Where it starts in a "_PracticeRoom_Stage": to the right of the middle (side 1), or to the left (-1).
    Vec3 SpotOnStage(Vec3 middle, float side) const {
        // Both walls share one marker, and place doesn't choose the side: the caller has to pass
        // -1 to put a LeftWall enemy on the left.
        constexpr const char* kSpots[] = {"Floor", "Air", "Ceiling", "Wall", "Wall", "Floor"};
        const Vec3 spot = FindObject(kSpots[place])->Position();
        if (place == Overhead) return {middle.x, spot.y}; // it lifts itself, and waits for a hero below it
        // Mirrors the marker about the middle. With the middle at 10 and the marker at 16, side 1
        // gives 16 and side -1 gives 4.
        return {middle.x + side * (spot.x - middle.x), spot.y};
    }
};

// The list is built on the first call and then kept, so the reference stays valid for later use.
inline const std::vector<CastMember>& WholeCast() {
    using enum DamageSource;
    using enum CastMember::Place;
    // An entry replaces both values, so one that only turns attacks off must still name its place,
    // as W02GrenadeBox does with Floor.
    struct Exception {
        DamageSource kind;
        CastMember::Place place;
        bool attacks = true;
    };
    // Those who don't stand on the floor, or don't attack.
    static constexpr Exception kExceptions[] = {{Sundew03, Ceiling},
                                                {Sundew04, RightWall},
                                                {Sundew05, LeftWall},
                                                {Wasp01, Air},
                                                {Wasp04, Air},
                                                {WaspElite, Air},
                                                {W02GrenadeBox, Floor, false},
                                                {W02SoldierJetpacker01, Air},
                                                {W02SoldierJetpacker02, Air},
                                                {W02WallTurret, Ceiling},
                                                {W02WallTurretLeft, LeftWall},
                                                {W02WallTurretRight, RightWall},
                                                {W02WallTurretMoving, Ceiling},
                                                {W02AcidWallTurret, Ceiling},
                                                {W02AcidWallTurretLeft, LeftWall},
                                                {W02AcidWallTurretRight, RightWall},
                                                {W02AcidWallTurretMoving, Ceiling},
                                                {W02RocketWallTurret, Ceiling},
                                                {W02RocketWallTurretLeft, LeftWall},
                                                {W02RocketWallTurretRight, RightWall},
                                                {W02RocketWallTurretMoving, Ceiling},
                                                {W03AlienHeavy, Floor, false},
                                                {W03ChargeDrone, Air},
                                                {W03ShieldDrone, Air, false},
                                                {W03SpawnerSmall, Air},
                                                {W03Drone02, Air},
                                                {W03TopMutant01, Overhead},
                                                {W03TopMutant02, Overhead},
                                                {W04DemonFlyingSkull, Air}};
    static const std::vector<CastMember> cast = [] {
        std::vector<CastMember> all;
        for (const EnemyTemplate& enemy : kEnemyTemplates) {
            if (enemy.kind == W02ExplosiveBarrelAcid) continue;
            const std::string name = NameOf(enemy.kind);
            // The third character is the book: W02WallTurret gives '2' - '0' = 2, while Sundew03
            // lacks the prefix and gets 1. Only one digit is read. The reference is good until the
            // next emplace_back, which may move the elements.
            CastMember& member = all.emplace_back(name.starts_with("W0") ? name[2] - '0' : 1, enemy.kind);
            // A kind without an entry keeps Floor and true, the defaults of CastMember.
            for (const Exception& exception : kExceptions)
                if (exception.kind == enemy.kind)
                    std::tie(member.place, member.attacks) = std::tie(exception.place, exception.attacks);
        }
        return all;
    }();
    return cast;
}
