/*
 * Calls the developer's cheat functions directly, without panels or keys, and checks their effect
 * on the session, the profile or the page. The tests start their rooms through the fixture's
 * GameBench. The switches that the cheats flip are static, so the fixture's destructor turns them
 * off for whatever test runs next. The last test lets the game load pages by itself and merely
 * notes which ones go by.
 */
#include "devtools/developer_tools.h"

#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "core/start/build_version.h"
#include "game_bench.h"
#include "hazards/sketch_level_trap.h"
#include "hero/platformer_character_2d.h"
#include "world/level.h"
#include "world/world.h"

#include <gtest/gtest.h>

namespace {
class DeveloperActionsTest : public testing::Test {
protected:
    ~DeveloperActionsTest() override {
        DeveloperTools::automateLoading = DeveloperTools::isPlayerImmortal = DeveloperTools::unlockContent = false;
        BuildVersion::runsInEditor = false;
    }
    void Enter(const char* room) {
        game.Start(room);
        game.Seconds(0.2f);
    }

    GameBench game;
};

TEST_F(DeveloperActionsTest, OnlyADeveloperBuildObeysThePeersCheats) {
    // The ordinary player comes first, because nothing clears the immortality flag between the two
    // rounds. It is judged after all three actions: ignored they leave it false, obeyed they leave
    // it true.
    for (bool isDeveloper : {false, true}) {
        BuildVersion::runsInEditor = isDeveloper;
        game.Restart("W01_PracticeRoom_Flat");
        game.Frames(3);
        for (int action : {0, 3, -1}) DeveloperTools::ProcessRemoteAction(action);
        EXPECT_EQ(DeveloperTools::isPlayerImmortal, isDeveloper);
    }
}

TEST_F(DeveloperActionsTest, KillsCountForTheHeroAndEndTheWaves) {
    Enter("W01_PracticeRoom_Arena");
    ASSERT_TRUE(game.Until([] { return bool(FindFirst<DamageableObjectEnemy>()); }));
    game.Frames(2);
    // Counted directly before the kill with no frame between, so that no newcomer can upset the
    // comparison below.
    const int enemies = int(FindAll<DamageableObjectEnemy>().size());
    // Set by hand, so that the arena counts as a room with the sketch trap and the kill has a trap
    // to end.
    CurrentRoom()->isSketchTrapLevel = true;
    DeveloperTools::KillAllEnemies();
    EXPECT_EQ(SessionData::FindInstance()->heroStats.GetEnemiesKilles(), enemies);
    EXPECT_FALSE(game.The<SketchLevelTrap>()->trapActive);
}

TEST_F(DeveloperActionsTest, GunAndComboGrowEachTime) {
    Enter("W01_PracticeRoom_Flat");
    const PlatformerCharacter2D& hero = *SessionData::FindInstance()->player;
    const Ref<Firearm> gun = hero.playerWeaponController->firearms.at(0);
    const int damage = gun->GetDamage();
    for (int i = 0; i < 2; ++i) {
        DeveloperTools::DeveloperUpscaleWeapon();
        DeveloperTools::IncreaseCombo();
    }
    // The two upscales multiply: a gun with 7 damage ends at 700.
    EXPECT_EQ(gun->GetDamage(), 100 * damage);
    EXPECT_EQ(hero.comboSystem->actualCombo, 2);
    EXPECT_TRUE(GameData::FindInstance()->cheatedComboOnPage);
}

TEST_F(DeveloperActionsTest, UnlockingOpensEveryMode) {
    Enter("W01_PracticeRoom_Flat");
    GameData& profile = *GameData::FindInstance();
    // Without this check a profile that had the mode already would pass the test for nothing.
    ASSERT_FALSE(profile.IsModeUnlocked(GameData::GameMode::Harder));
    DeveloperTools::UnlockContent();
    EXPECT_TRUE(profile.IsModeUnlocked(GameData::GameMode::Harder));
}

TEST_F(DeveloperActionsTest, OldMemoryRowsThinOutAndTheNewestStays) {
    Enter("W01_PracticeRoom_Flat");
    DeveloperTools& tools = *DeveloperTools::instance;
    std::vector<int> removed;
    while (removed.size() < 8) {
        const int before = int(tools.memoryUsage.size());
        tools.GenerateMemoryUsageStatistics();
        // A call adds one row and may drop older ones, so the number dropped is the old count plus
        // one minus the new count. If 50 rows become 26, that is 50 + 1 - 26 = 25. Calls that
        // begin with fewer than 50 rows aren't recorded.
        if (before >= 50) removed.push_back(before + 1 - int(tools.memoryUsage.size()));
        ASSERT_EQ(tools.memoryUsage.back().at(0), tools.usageIndex);
    }
    // The number dropped halves, rounded down, until it reaches zero; after the second zero it
    // begins again with 25.
    EXPECT_EQ(removed, (std::vector{25, 12, 6, 3, 1, 0, 0, 25}));
}

// This test loads five pages, and so takes a few seconds.
TEST_F(DeveloperActionsTest, TheSoakRunGoesThroughABookAndBeginsTheNext) {
    game.StartRun();
    const Ref<World> world = World::FindInstance();
    DeveloperTools::automateLoading = true;
    // Starts with the first page already noted, so back() below has something to return from the
    // beginning.
    std::vector<std::pair<int, int>> pages{{0, 0}};
    EXPECT_TRUE(game.Until(
        [&] {
            const std::pair page{world->worldIndex, world->worldSubIndex};
            // A page is noted when it is being played, not while it loads, and once however many
            // frames it lasts.
            if (GameBench::IsPagePlayed() && page != pages.back()) pages.push_back(page);
            return pages.size() == 5;
        },
        120));
    EXPECT_EQ(pages, (decltype(pages){{0, 0}, {0, 1}, {0, 2}, {0, 3}, {1, 0}}));
    EXPECT_EQ(DeveloperTools::instance->totalWorldsChecked, 3) << "the boss's reward turns the fourth page";
}
}
