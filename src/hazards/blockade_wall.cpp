#include "hazards/blockade_wall.h"

#include "common/parts/effects.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/physics/collider.h"
#include "engine/render/particle_system.h"
#include "hero/platformer_character_2d.h"
#include "world/level_entrance.h"

Vec2 BlockadeWall::StepInside(Direction side) {
    constexpr Vec2 kSteps[] = {{0, -3}, {-2, 0}, {0, 2}, {2, 0}};
    return kSteps[Index(side)];
}

// Its animator has begun anew while the room slept.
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
    anim = GetComponentInChildren<Animator>(true);
    if (anim) anim->SetTrigger("Hide");
    Effects::Show(hideParticles, Position());
}

void BlockadeWall::Update() {
    if (anim->IsIn("Hide") && anim->StateTime() > 1 && !anim->InTransition()) Destroy(Object());
    if (!levelEntrance || levelEntrance->isDisabled || isGoingToBeDestroyed) return;
    levelEntrance->KeepHeroesInside();
    FetchHeroesFromCorridor();
}

// A long corridor has room for a hero between its entrance and the blockade, who could never get out.
void BlockadeWall::FetchHeroesFromCorridor() const {
    constexpr float kBehind = 0.7f; // units
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        if (levelEntrance->DepthOf(hero->Position()) > levelEntrance->DepthOf(Position()) - kBehind) continue;
        const Vec2 knees = Vec2(hero->Position()) + Vec2(0, 0.5f), way = Vec2(levelEntrance->Position()) - knees;
        if (!Physics::Ray(knees, way.Unit(), way.Length(), kWalls))
            hero->SetPosition(Position() + StepInside(levelEntrance->direction));
    }
}
COMPONENT(BlockadeWall, Order{-1}) // before its entrance, which would let a hero go who has slipped through
