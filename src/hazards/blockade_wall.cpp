#include "hazards/blockade_wall.h"

#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/parts/effects.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/physics/collider.h"
#include "engine/physics/terrain_path.h"
#include "engine/render/particle_system.h"
#include "engine/scenes/scene.h"
#include "hero/placing.h"
#include "hero/platformer_character_2d.h"
#include "world/level.h"
#include "world/level_entrance.h"

namespace {
// In some rooms the rock's collider leaves out the corners beside the openings (`excluded`) while these are shut, and
// so runs straight across them. Now it follows all corners again.
void UncoverOpenings() {
    for (const Ref<TerrainPath>& rock : FindAllIn<TerrainPath>(Scenes::Active())) {
        const bool runsAcrossOpening = !rock->excluded.empty();
        if (!runsAcrossOpening) continue;
        rock->excluded.clear();
        rock->Rebuild();
    }
}
}

Vec2 BlockadeWall::StepInside(Direction side) {
    constexpr Vec2 kSteps[] = {{0, -3}, {-2, 0}, {0, 2}, {2, 0}}; // below a wall there must be room for the head, too
    return kSteps[Index(side)];
}

// Breaks the wall again, because its animator has begun anew while the room slept.
void BlockadeWall::Enabled() {
    if (IsOpening()) DestroyBlockade();
}

void BlockadeWall::Start() {
    anim = GetComponentInChildren<Animator>();
    Effects::Prepare(hideParticles, 1);
}

// Opens the wall, and lets everybody through at once. `Update` removes it when it has been seen to open.
void BlockadeWall::DestroyBlockade() {
    isGoingToBeDestroyed = true;
    for (const Ref<Collider>& collider : GetComponentsInChildren<Collider>()) collider->SetEnabled(false);
    anim = GetComponentInChildren<Animator>(kInactiveToo);
    if (anim) anim->SetTrigger("Hide");
    Effects::Show(hideParticles, Position());
}

// Called after blockades have opened. With the last one the room opens: the heroes may also travel away from it again.
void BlockadeWall::OpenRoomIfNoneStands() {
    const auto stands = [](const Ref<BlockadeWall>& wall) { return !wall->IsOpening(); };
    if (std::ranges::any_of(FindAllIn<BlockadeWall>(Scenes::Active()), stands)) return;
    CurrentRoom()->hasBlockedEnterances = false;
    UncoverOpenings();
}

// A wall without fighters waits until somebody opens it.
bool BlockadeWall::IsFightOver() const {
    const auto fights = [](const Ref<DamageableObjectBase>& fighter) {
        return fighter && !fighter->isDead && fighter->Object().IsActive();
    };
    return !fighters.empty() && std::ranges::none_of(fighters, fights);
}

// Opens when the fight is over, and goes when it has been seen to open. Until then nobody gets past it.
void BlockadeWall::Update() {
    if (HasBeenSeenToOpen()) return Destroy(Object());
    if (IsOpening()) return;
    if (!IsFightOver()) return LetNobodyPast();
    DestroyBlockade();
    OpenRoomIfNoneStands();
}

bool BlockadeWall::HasBeenSeenToOpen() const {
    return anim->IsIn("Hide") && anim->StateTime() > 1 && !anim->InTransition();
}

// Some blockades stand before a wall, where nobody can get past.
void BlockadeWall::LetNobodyPast() const {
    const bool guardsOpening = levelEntrance && !levelEntrance->isDisabled;
    if (!guardsOpening) return;
    levelEntrance->KeepHeroesInside();
    EmptyCorridor();
}

// Puts back into the room who stands between its entrance and the blockade, where a long corridor has space. A hero
// could never get out of there, and an enemy would keep the room shut.
void BlockadeWall::EmptyCorridor() const {
    const Vec2 insideRoom = Vec2(Position()) + StepInside(levelEntrance->direction);
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        if (IsInCorridor(hero->Position())) PlaceHero(*hero, insideRoom);
    if (TorvexMultiplayer::IsClient()) return; // enemies are where the host has them
    for (const Ref<DamageableObjectEnemy>& enemy : CurrentRoom()->enemiesOnLevel) {
        const bool canBeMoved = enemy && !enemy->isDead && !enemy->isImmovable;
        if (canBeMoved && IsInCorridor(enemy->Position())) enemy->SetPosition({insideRoom, enemy->Position().z});
    }
}

// Returns whether somebody with his feet there stands between the blockade and the entrance.
bool BlockadeWall::IsInCorridor(Vec2 feet) const {
    constexpr float kBehind = 0.7f; // units nearer to the entrance than the blockade
    const float depthInRoom = levelEntrance->DepthOf(feet);
    const bool isBehindBlockade = depthInRoom <= levelEntrance->DepthOf(Position()) - kBehind;
    return isBehindBlockade && IsWayToEntranceFree(feet);
}

// Returns whether no wall stands between somebody and the entrance. The blockade is none: it may fill a short corridor.
bool BlockadeWall::IsWayToEntranceFree(Vec2 feet) const {
    const Vec2 knees = feet + Vec2(0, 0.5f);
    const Vec2 way = Vec2(levelEntrance->Position()) - knees;
    const auto isBlockade = [this](const RayHit& hit) {
        return hit.collider->GetComponentInParent<BlockadeWall>() == this;
    };
    return std::ranges::all_of(Physics::RayAll(knees, way.Unit(), way.Length(), kWalls), isBlockade);
}
COMPONENT(BlockadeWall, Order{-1}) // before its entrance, which would let a hero go who has slipped through
