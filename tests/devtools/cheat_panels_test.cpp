/*
 * Works the developer's cheat panels by key taps and button clicks and checks what changes in the
 * running game. The fixture passes itself off as the editor, which is what lets H open the panel,
 * and its helpers all act on one GameBench. A typical test enters a room, calls Cheat with the
 * name of a button and then looks at the session, the world or another panel. The game is paused
 * while the panel is open, so effects that need game time are awaited after Escape. The log test
 * at the end needs no game.
 */
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "core/start/build_version.h"
#include "devtools/cheat_items_panel.h"
#include "devtools/cheats_boss_panel.h"
#include "devtools/cheats_panel.h"
#include "devtools/developer_tools.h"
#include "devtools/on_screen_log.h"
#include "devtools/stress_test.h"
#include "engine/input/scripted_input.h"
#include "engine/log.h"
#include "engine/time.h"
#include "engine/ui/selectable.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "npcs/item_info.h"
#include "ui/ui_root.h"
#include "world/world.h"

#include <gtest/gtest.h>

namespace {
class CheatPanelsTest : public testing::Test {
protected:
    CheatPanelsTest() { BuildVersion::runsInEditor = true; }
    // Both flags are static and outlive the fixture, so they must be cleared here or the next test
    // in the same program would start with them.
    ~CheatPanelsTest() override { DeveloperTools::isPlayerImmortal = BuildVersion::runsInEditor = false; }

    void Enter(const char* room = "W01_PracticeRoom_Flat") {
        game.Restart(room);
        game.Seconds(0.2f);
    }
    // Holds the key for two frames and leaves it up for two, so that a second tap of the same key
    // counts as a new press.
    void Tap(Key key) {
        for (const bool isDown : {true, false}) {
            Hands::SetKey(key, isDown);
            game.Frames(2);
        }
    }
    // Calls the button itself, without moving a pointer, so it doesn't matter where the button
    // stands on the screen. The frames afterwards let the panels react.
    void Click(const Ref<Button>& button) {
        button->Click();
        game.Frames(3);
    }
    // Taps H first, so callers needn't open the panel. The name must be that of an object under
    // the panel that has a Button.
    void Cheat(const char* name) {
        Tap(Key::H);
        Click(UIRoot::Get()->CheatsPanel()->Object().FindChild(name)->GetComponent<Button>());
    }
    // Null means that the panel doesn't offer this enemy or boss, which some tests expect.
    static Ref<Button> ButtonOf(const CheatsBossPanel& panel, DamageSource source) {
        const auto found = std::ranges::find(panel.bossElements, source, &CheatsBossPanel::BossElement::bossSource);
        return found == panel.bossElements.end() ? nullptr : found->button;
    }
    // The gun in the slot that the hero has chosen at this moment, so call it anew after a change
    // of guns. Index 1 needs a second hero in play, otherwise at() throws.
    static ItemInfo& GunOf(size_t hero) {
        const auto hands = SessionData::FindInstance()->activePlayers.at(hero)->playerWeaponController;
        return *hands->GetFirearm(hands->chosenSlot)->GetComponent<ItemInfo>();
    }

    GameBench game;
};

TEST_F(CheatPanelsTest, OnlyADeveloperOpensThePanelAndEscapeResumes) {
    // The developer comes second on purpose: the loop then ends with the panel open, which the
    // Escape below needs.
    for (const bool isDeveloper : {false, true}) {
        BuildVersion::runsInEditor = isDeveloper;
        Enter();
        Tap(Key::H);
        EXPECT_EQ(UIRoot::Get()->CheatsPanel()->Object().IsActive(), isDeveloper);
        EXPECT_EQ(Time::IsPaused(), isDeveloper);
    }
    Tap(Key::Escape);
    EXPECT_FALSE(UIRoot::Get()->CheatsPanel()->Object().IsActive());
    EXPECT_GT(Time::Delta(), 0);
}

TEST_F(CheatPanelsTest, ButtonsChangeTheRun) {
    game.StartRun();
    const int points = GameData::FindInstance()->actualSkillPointCounter();
    Cheat("AddSkillPoint");
    EXPECT_EQ(GameData::FindInstance()->actualSkillPointCounter(), points + 10);
    // The same button works both ways: the first click brings the second hero in, the next one
    // takes him out again.
    for (const size_t heroes : {2u, 1u}) {
        Cheat("StartCoop");
        EXPECT_EQ(SessionData::FindInstance()->activePlayers.size(), heroes);
    }
    Cheat("BenchmarkScene1");
    EXPECT_TRUE(CurrentRoom()->isBenchmarkLevel);
    Cheat("NextPage");
    Tap(Key::Escape);
    // There may be no room while a page loads, hence the null check before the flag is read.
    EXPECT_TRUE(game.Until([] { return CurrentRoom() && !CurrentRoom()->isBenchmarkLevel; }));
    // Pages count from zero, so 1 is the second page.
    EXPECT_EQ(World::FindInstance()->worldSubIndex, 1);
}

TEST_F(CheatPanelsTest, WhatNeedsARoomDoesNothingOnTheTitlePage) {
    game.Restart();
    game.Seconds(4); // past the logo
    ASSERT_FALSE(CurrentRoom());
    // For KillAllEnemies nothing further is expected; it passes by getting through without a room.
    for (const char* name : {"KillAllEnemies", "CheatItems"}) Cheat(name);
    EXPECT_FALSE(UIRoot::Get()->CheatItemsPanel()->Object().IsActive());
}

TEST_F(CheatPanelsTest, TheHeroCanBeKilled) {
    Enter();
    Cheat("KillPlayersButton");
    Tap(Key::Escape);
    EXPECT_TRUE(game.Until([] { return SessionData::FindInstance()->player->isDead; }, 2));
}

TEST_F(CheatPanelsTest, EachClickAddsAModifierToTheGun) {
    Enter();
    Cheat("CheatWeaponModifier");
    // The gun may come with modifiers of its own, so the growth is measured from here.
    const size_t before = GunOf(0).properties.size();
    // The same modifier twice: duplicates must be kept as two entries, not merged.
    for (int i = 0; i < 2; ++i)
        Click(UIRoot::Get()->Object().FindChild("CheatModifiers")->FindChild("IgniteBullet")->GetComponent<Button>());
    ASSERT_EQ(GunOf(0).properties.size(), before + 2);
    EXPECT_EQ(GunOf(0).properties.back().modifier, Modifier::IgniteBullet);
}

TEST_F(CheatPanelsTest, EveryItemHasACardAndTwoHeroesGetItemsInTurn) {
    Enter();
    Cheat("StartCoop");
    Cheat("CheatItems");
    const auto& entries = UIRoot::Get()->CheatItemsPanel()->itemsOnScrolledList;
    // Nothing is expected of the loop itself; it passes if every entry can be selected without a
    // crash.
    for (const auto& entry : entries) entry.button->Select();
    for (const size_t hero : {0u, 1u}) {
        // With 40 entries the first hero is given number 39 and the second number 38. Two
        // different guns show that the second click didn't go to the first hero again.
        const auto entry = entries.at(entries.size() - 1 - hero); // the guns come last
        Click(entry.button);
        EXPECT_EQ(GunOf(hero).nameOfItem, entry.item->GetComponent<ItemInfo>()->nameOfItem);
        // The panel must still hold the game paused after an item was handed out.
        EXPECT_EQ(Time::Delta(), 0);
    }
    Tap(Key::Escape);
    game.Seconds(1.5f);
    EXPECT_FALSE(FindObject("Package(Clone)"));
}

// This test loads two pages for each boss, which takes a few seconds.
TEST_F(CheatPanelsTest, AClickLeadsToABossOfThisBook) {
    using enum DamageSource;
    // Boss, book and page, the last two counted from zero. The first entry spells out the tuple,
    // from which the type of the other two follows.
    for (const auto& [boss, book, page] :
         {std::tuple{BossShamanBlue, 0, 2}, {DamageInfo::GetMainBossDamageSource(1, 1), 0, 3}, {W04FinalBoss, 3, 0}}) {
        SCOPED_TRACE(NameOf(boss));
        game.Restart("W01_PracticeRoom_Flat");
        game.StartRun(book);
        Cheat("CheatBossesPanel");
        const CheatsBossPanel& panel = *UIRoot::Get()->cheatsBossPanel;
        // Checks both directions: the button has to be there in the epilogue and missing in the
        // other books.
        EXPECT_EQ(bool(ButtonOf(panel, W04DemonBoss)), book == kEpilogue);
        Click(ButtonOf(panel, boss));
        EXPECT_TRUE(game.Until(
            [boss] { return CurrentRoom() && std::ranges::count(CurrentRoom()->description.bosses, boss); }));
        game.Seconds(4);
        game.Press("Submit"); // past the card
        game.Seconds(1);
        EXPECT_EQ(World::FindInstance()->worldSubIndex, page);
    }
}

TEST_F(CheatPanelsTest, AnEnemyComesStunnedOnceForEachOpening) {
    Enter();
    const size_t before = FindAll<DamageableObjectEnemy>().size();
    Cheat("CheatEnemiesPanel");
    const CheatsBossPanel& panel = *UIRoot::Get()->cheatsEnemyPanel;
    EXPECT_FALSE(ButtonOf(panel, DamageSource::W03Alien01)) << "its pictures aren't loaded in this comic";
    const Ref<Button> button = ButtonOf(panel, DamageSource::Skeleton01);
    // Called directly rather than through Click, so no frame passes between the two and both fall
    // into one opening of the panel. The second must add nothing.
    button->clicked.Call();
    button->clicked.Call();
    game.Seconds(0.5f);
    const auto enemies = FindAll<DamageableObjectEnemy>();
    ASSERT_EQ(enemies.size(), before + 1);
    // Relies on FindAll listing the newest enemy last.
    EXPECT_TRUE(enemies.back()->isStunned);
    EXPECT_FALSE(enemies.back()->stunStars);
}

TEST_F(CheatPanelsTest, TheFloodOfEnemiesIsThinnedOutUntilYEndsIt) {
    Enter("W01_PracticeRoom_Stress");
    const Ref<StressTest> flood = game.The<StressTest>();
    game.Until([&] { return flood->enemyCounter == 60; });
    // By now 60 have been counted, yet the list must hold between 26 and 59: some were taken out,
    // but a crowd is left.
    EXPECT_GT(flood->instantiatedEnemies.size(), 25u);
    EXPECT_LT(flood->instantiatedEnemies.size(), 60u);
    Tap(Key::Y);
    EXPECT_FALSE(flood->Object().IsActive());
}

TEST(OnScreenLogTest, KeepsTheLastLinesWithoutBreaks) {
    for (size_t i = 0; i <= OnScreenLog::maxLines; ++i) OnScreenLog::Add(Join("line\r\n", i));
    ASSERT_EQ(OnScreenLog::log.size(), 36u);
    EXPECT_EQ(OnScreenLog::log.front(), "line  1");
    OnScreenLog::Clear();
    EXPECT_TRUE(OnScreenLog::log.empty());
}
}
