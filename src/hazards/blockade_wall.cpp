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

Vec2 BlockadeWall::StepInside(Direction side) {
    constexpr Vec2 kSteps[] = {{0, -3}, {-2, 0}, {0, 2}, {2, 0}}; // below a wall there must be room for the head, too
    return kSteps[Index(side)];
}

// Breaks the wall again, because its animator has begun anew while the room slept.
void BlockadeWall::Enabled() {
    if (isGoingToBeDestroyed) DestroyBlockade();
}

void BlockadeWall::Start() {
    anim = GetComponentInChildren<Animator>();
    Effects::Prepare(hideParticles, 1);
}

void BlockadeWall::DestroyBlockade() {
    isGoingToBeDestroyed = true;
    for (const Ref<Collider>& collider : GetComponentsInChildren<Collider>()) collider->SetEnabled(false);
    anim = GetComponentInChildren<Animator>(kInactiveToo);
    if (anim) anim->SetTrigger("Hide");
    Effects::Show(hideParticles, Position());
}

void BlockadeWall::OpenRoomIfNoneStands() {
    const auto stands = [](const Ref<BlockadeWall>& wall) { return !wall->isGoingToBeDestroyed; };
    if (std::ranges::any_of(FindAllIn<BlockadeWall>(Scenes::Active()), stands)) return;
    CurrentRoom()->hasBlockedEnterances = false;
    // The rock's own collider runs across the openings of a boss's room, and of the room that teaches the map.
    for (const Ref<TerrainPath>& rock : FindAllIn<TerrainPath>(Scenes::Active())) {
        if (rock->excluded.empty()) continue;
        rock->excluded.clear();
        rock->Rebuild();
    }
}

bool BlockadeWall::IsFightOver() const {
    const auto fights = [](const Ref<DamageableObjectBase>& fighter) {
        return fighter && !fighter->isDead && fighter->Object().IsActive();
    };
    return !fighters.empty() && std::ranges::none_of(fighters, fights);
}

void BlockadeWall::Update() {
    const bool hasOpened = anim->IsIn("Hide") && anim->StateTime() > 1 && !anim->InTransition();
    if (hasOpened) Destroy(Object());
    if (!isGoingToBeDestroyed && IsFightOver()) {
        DestroyBlockade();
        OpenRoomIfNoneStands();
    }
    const bool isShut = levelEntrance && !levelEntrance->isDisabled && !isGoingToBeDestroyed;
    if (!isShut) return;
    levelEntrance->KeepHeroesInside();
    EmptyCorridor();
}

// A long corridor has room between its entrance and the blockade. A hero could never get out, and an enemy who went
// there would keep the room shut.
void BlockadeWall::EmptyCorridor() const {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        if (IsInCorridor(hero->Position())) PlaceHero(*hero, Position() + StepInside(levelEntrance->direction));
    if (TorvexMultiplayer::IsClient()) return; // enemies are where the host has them
    for (const Ref<DamageableObjectEnemy>& enemy : CurrentRoom()->enemiesOnLevel)
        if (enemy && !enemy->isDead && !enemy->isImmovable && IsInCorridor(enemy->Position()))
            enemy->SetPosition(Vec3(Vec2(Position()) + StepInside(levelEntrance->direction), enemy->Position().z));
}

bool BlockadeWall::IsInCorridor(Vec2 feet) const {
    constexpr float kBehind = 0.7f; // units
    if (levelEntrance->DepthOf(feet) > levelEntrance->DepthOf(Position()) - kBehind) return false;
    const Vec2 knees = feet + Vec2(0, 0.5f), way = Vec2(levelEntrance->Position()) - knees;
    // A short corridor is full of the blockade itself, which also reaches into the rock beside it.
    return std::ranges::all_of(Physics::RayAll(knees, way.Unit(), way.Length(), kWalls), [this](const RayHit& rock) {
        return rock.collider->GetComponentInParent<BlockadeWall>() == this;
    });
}
COMPONENT(BlockadeWall, Order{-1}) // before its entrance, which would let a hero go who has slipped through
