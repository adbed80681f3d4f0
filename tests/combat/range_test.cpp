/*
 * Puts a hero before every stand in the scene Range, has it take what is offered there and tries
 * that out. TakeEach does the walking and hands control to a callback after each pickup, so the
 * first two tests differ mainly in what their callbacks do. The last test leaves the stands aside
 * and throws random input, frame lengths and enemies at two heroes, checking their positions in
 * every frame.
 */
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "engine/input/scripted_input.h"
#include "engine/render/camera.h"
#include "fight_test.h"
#include "hero/powers/super_power.h"
#include "pictures.h"

#include <random>
#include <set>

namespace {
class RangeTest : public FightTest {
protected:
    void SetUp() override { SetUpIn("Range"); }

    void TakeEach(const std::function<void()>& tryOut) {
        for (const Ref<SceneObject>& shelf : FindObject("__Gameplays")->Children()) {
            if (!shelf || shelf->name != "PracticeShelf") continue;
            for (const Ref<SceneObject>& stand : shelf->Children()) {
                Stand(stand->Position());
                game.Press("Use2");
                // The frames let the pickup take effect before tryOut looks at what the hero now
                // holds.
                game.Frames(3);
                tryOut();
            }
        }
    }
};

TEST_F(RangeTest, EveryKindOfGunIsThereAndHurtsWhatItIsAimedAt) {
    std::set<WeaponType> tried;
    const Vec3 line = At("SpawnPoint_01");
    const char* pictures = std::getenv("RANGE_PICTURES"); // a folder, for a strobe picture of each gun
    TakeEach([&] {
        const WeaponType kind = hero->playerWeaponController->firearms.at(0)->weaponType;
        // insert reports false for a kind already in the set, so a gun that lies on several stands
        // is tried only once.
        if (!tried.insert(kind).second) return;
        // Drops the other items and recalculates, so that nothing taken earlier changes how this
        // gun performs.
        for (const auto& element : hero->inventory->GetAllItemsOfTypeOther()) hero->inventory->Remove(element);
        hero->inventory->RecalculateModifiers();
        Stand(line);
        game.Seconds(0.5f);
        Hands::MoveMouse(Camera::Main()->WorldToScreen(line + Vec3(10, 2)));
        const std::vector<Ref<DamageableObjectEnemy>> targets = FindAll<DamageableObjectEnemy>();
        // Must come before the trigger is pulled: damage left over from the previous gun would
        // otherwise pass for a hit by this one.
        for (const auto& target : targets) target->lastDamageInfo = {};
        const auto isHurt = [](const auto& target) {
            return target && target->lastDamageInfo.source == DamageSource::Player;
        };
        game.Hold("Fire1");
        pictures ? SaveExposure(game, Join(pictures, "/", NameOf(kind), ".png"), 1.5f, 10) : game.Seconds(1.5f);
        game.Release("Fire1");
        // Shots may still be under way after the release, hence the further wait. One hurt target
        // is enough.
        EXPECT_TRUE(game.Until([&] { return std::ranges::any_of(targets, isHurt); }, 3)) << NameOf(kind);
        game.Seconds(pictures ? 5 : 2); // the dummies stand up again
    });
    EXPECT_EQ(tried.size(), 21u);
    EXPECT_EQ(hero->playerWeaponController->firearmsInBackpack.size(), 1u);
}

TEST_F(RangeTest, WhateverIsTakenCanBeUsedAtOnce) {
    TakeEach([&] {
        for (const char* action : {"Melee", "SuperPower1", "SuperPower2", "Swap Weapons"}) game.Press(action);
        game.Seconds(0.4f);
        // Healing after each try keeps damage from adding up from stand to stand.
        hero->playerData.Health = hero->playerData.MaxHealth;
    });
    game.Seconds(12);
    EXPECT_FALSE(hero->isDead);
    EXPECT_EQ(hero->inventory->GetAllItemsOfTypeOther().size(), 1u);
}

// Two heroes hammer on all buttons, take whatever they come to, and enemies of all kinds keep dropping in.
TEST_F(RangeTest, NoMixOfWeaponsPowersAndEnemiesLeavesAnErrorInTheLog) {
    // The value is both the length in minutes and the seed: 5 plays 300 rounds of a second with
    // seed 5, unset plays 60 with seed 1. Text that atoi cannot read gives 0 rounds.
    const char* wanted = std::getenv("FIGHT_MINUTES"); // by hand: as long as you like
    constexpr const char* kButtons[] = {"Jump",   "Dash",        "Fire1",       "Fire1", "Melee",
                                        "Reload", "SuperPower1", "SuperPower2", "Use2",  "Swap Weapons"};
    constexpr const char* kAxes[] = {"Horizontal", "Vertical", "AimX", "AimY"};
    constexpr const char* kEnemies[] = {"W01_Skeleton_01",      "W01_Skeleton_03", "W02_Soldier_01", "PracticeWalker",
                                        "W02_RocketSoldier_01", "W03_Alien_01",    "W03_Alien_02"};
    constexpr float kFrames[] = {1 / 30.f, 1 / 60.f, 1 / 144.f};
    std::mt19937 chance(wanted ? unsigned(std::atoi(wanted)) : 1);
    // All choices draw from the one seeded generator, so an added draw shifts every later one.
    const auto any = [&](const auto& list) { return list[chance() % std::size(list)]; };
    GameMaster::SetCoopActive(true, {}, false);
    std::array<Ref<SceneObject>, 8> enemies;

    for (int second = 0; second < 60 * (wanted ? std::atoi(wanted) : 1); ++second) {
        // A round that draws an occupied slot adds nobody, which caps the enemies placed here at
        // eight.
        Ref<SceneObject>& enemy = enemies[chance() % enemies.size()];
        // The conversion to float comes before the subtraction, as an unsigned difference would
        // wrap. x runs from -28 to 21.
        if (!enemy) enemy = game.Put(any(kEnemies), Vec2(float(chance() % 50) - 28, -9));
        const float frame = any(kFrames);
        for (float time = 0; time < 1; time += frame) {
            for (const Ref<PlatformerCharacter2D>& one : SessionData::FindInstance()->activePlayers) {
                one->playerData.Health = one->playerData.MaxHealth = 1000;
                if (chance() % 6 == 0) game.Hold(any(kButtons), float(chance() % 2), one->playerIndex);
                if (chance() % 20 == 0) game.Hold(any(kAxes), float(chance() % 3) - 1, one->playerIndex);
                for (const Ref<SuperPower>& power : one->superPowers) power->availableUsages = 1;
                // A hero beyond these bounds has left the room. ASSERT ends the test at once, and
                // the second tells when it happened.
                ASSERT_LT(std::abs(one->Position().x), 35) << second;
                ASSERT_LT(std::abs(one->Position().y), 14) << second;
            }
            Engine::Frame(frame);
        }
    }
    EXPECT_GT(SessionData::FindInstance()->heroStats.GetEnemiesKilles(), 5);
}
}
