/*
 * Turns the colliders, entrances, platforms and jump pads of a loaded scene into the plain
 * geometry of a RoomShape. The constructor gathers everything once, while Stamp only walks the
 * colliders and boils them down to a number. Both ask IsRock and IsFixedFloor, so a change to
 * either test alters the shape and the stamp together.
 */
#include "devtools/self_play/survey.h"

#include "common/layers.h"
#include "enemies/paths/follow_path.h"
#include "engine/physics/terrain_path.h"
#include "engine/scenes/scene.h"
#include "hazards/platforms/moving_platform.h"
#include "hazards/platforms/platform_jump.h"
#include "world/level_entrance.h"

namespace {
bool IsRock(const Collider& collider) {
    return collider.Object().layer == 0 && !collider.isTrigger && collider.IsEnabled();
}

// A floor that has vanished for a moment counts, too: the pilot waits for it.
bool IsFixedFloor(const Collider& collider) {
    // Whatever hangs below a MovingPlatform is no fixed floor; its path is entered as a lift
    // instead.
    return collider.Object().layer == kOneWayLayer && !collider.isTrigger &&
           !collider.GetComponentInParent<MovingPlatform>();
}

// Adds the collider to what the pilot knows of the room, if a hero can stand on it, bump into it or be hurt by it.
void AddCollider(RoomShape& shape, const Collider& collider) {
    const Vec2 low = collider.Bounds().Min(), high = collider.Bounds().Max();
    const auto* terrain = dynamic_cast<const TerrainPath*>(&collider);
    // The order matters: spikes are triggers, which IsRock refuses, so they must be sorted out
    // before it is asked. Of a floor only the top edge is kept: bounds from (2, 0) to (6, 1) give
    // {2, 6, 1}.
    if (IsFixedFloor(collider))
        shape.floors.push_back({low.x, high.x, high.y});
    else if (collider.isTrigger && collider.Object().tag == "Spikes")
        shape.spikes.push_back({low, high});
    else if (!IsRock(collider))
        return;
    else if (!terrain)
        shape.rocks.push_back({low, {low.x, high.y}, high, {high.x, low.y}});
    else if (terrain->fill == TerrainFill::InvertedClosed)
        shape.walls = terrain->Outline();
    else
        shape.rocks.push_back(terrain->Outline());
}
}

Survey::Survey(const Scene& room) {
    for (const Ref<Collider>& collider : FindAllIn<Collider>(room)) AddCollider(shape, *collider);
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(room)) {
        entrances.push_back(entrance);
        shape.openings.push_back({RoomShape::Side(entrance->direction), entrance->Position()});
    }
    for (const Ref<MovingPlatform>& platform : FindAllIn<MovingPlatform>(room)) {
        const Ref<FollowPath> follower = platform->GetComponent<FollowPath>();
        if (!follower || !follower->Path) continue;
        // Two platforms on one path make a single lift.
        const bool isKnown = std::ranges::count(liftPaths, follower->Path) > 0; // from another platform of the path
        if (!isKnown) AddLift(follower->Path);
    }
    for (const Ref<PlatformJump>& pad : FindAllIn<PlatformJump>(room))
        if (!pad->pressFToJump) shape.springs.push_back({pad->Position(), float(pad->jumpVelocityY)});
}

void Survey::AddLift(const Ref<PathDefinition>& path) {
    // Both lists grow together, so that one index fits a path and its lift.
    liftPaths.push_back(path);
    RoomShape::Lift& lift = shape.lifts.emplace_back();
    for (const Ref<SceneObject>& point : path->Points) lift.path.push_back(point->Position());
    lift.isOneWay = path->moveType == PathDefinition::MoveType::OneDirection;
}

size_t Survey::Stamp(const Scene& room) {
    size_t stamp = 0;
    for (const Ref<Collider>& collider : FindAllIn<Collider>(room)) {
        if (!IsRock(*collider) && !IsFixedFloor(*collider)) continue;
        const auto* terrain = dynamic_cast<const TerrainPath*>(collider.Get());
        // The 1 lets a collider without builds count too: two plain boxes give 1, then 1 * 31 + 1
        // = 32. If the second is terrain with 2 builds, it is 34.
        stamp = stamp * 31 + 1 + size_t(terrain ? terrain->builds : 0);
    }
    return stamp;
}
