#include "hero/powers/bullet_time.h"

#include "core/game_master.h"
#include "core/time_manager.h"
#include "engine/animation/animator.h"
#include "hero/platformer_character_2d.h"

namespace {
// Slows the world down by as much as the faster of both heroes wants.
void SlowWorld() {
    if (!GameMaster::gm || !GameMaster::gm->timeManager || !SessionData::instance) return;
    float fastest = 1;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::instance->players)
        if (hero) fastest = std::max(fastest, hero->bulletTimeModifier);
    GameMaster::gm->timeManager->bulletTimeModifier = 1 / fastest; // of the world's usual speed
}
}

void BulletTime::ApplyPower() {
    TimedPower::ApplyPower();
    SetPace(1 / bulletTimeValue);
}

void BulletTime::Undo() {
    TimedPower::Undo();
    SetPace(1);
}

// Lets the hero move, and reload, this much faster than the world, which is slowed down by as much.
void BulletTime::SetPace(float pace) {
    player->SetPace(pace);
    reloadspeedModifier = pace;
    if (player->anim) player->anim->speed = pace;
    SlowWorld();
}
COMPONENT(BulletTime)
