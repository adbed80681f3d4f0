#pragma once
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/physics/body.h"
#include "game_bench.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

#include <gtest/gtest.h>

// The hero alone in one of the rooms to practise in.
class HeroTest : public testing::Test {
protected:
    GameBench game;
    Ref<PlatformerCharacter2D> hero;

    void Enter(const std::string& room) {
        game.Start("W01_PracticeRoom_" + room);
        game.Frames(3);
        hero = SessionData::FindInstance()->player;
        game.Seconds(0.6f);
        World::FindInstance()->currentLevel->eliteEnemiesCount = 1; // so that nobody is one by chance
        ASSERT_TRUE(hero->isOnGround);
    }
    Ref<PlatformerCharacter2D> LetFriendJoin() {
        GameMaster::SetCoopActive(true, {}, false);
        game.Frames(2);
        return SessionData::FindInstance()->players.at(1);
    }
    static Vec3 At(std::string_view place) { return FindObject(place)->Position(); }
    // Standing there, with nothing left of what was before.
    void Stand(Vec3 place) {
        hero->ResetMovement();
        hero->SetPosition(place);
        hero->alignWithGround = true;
        game.Seconds(0.2f);
    }
    void Fall(Vec3 place) {
        hero->ResetMovement();
        hero->SetPosition(place);
        game.Frames(3);
    }
    Vec2& Velocity() { return hero->thisRigidbody->velocity; }
    float Feet() const { return hero->Position().y; }
    // How high the feet come above where they are now.
    float Rise(float seconds) {
        const float ground = Feet();
        float top = ground;
        game.Until([&] { return top = std::max(top, Feet()), false; }, seconds);
        return top - ground;
    }
};
