/*
 * Plays through the turning of pages and the end of books and checks that the run arrives at the
 * right place with the screen free and the game going again. Most tests start a run, leave the
 * page or end the comic, wait for the prompt or skip ahead, and then look at the progress and at
 * what is still shown. World, session, options and UI are shared, so a test sets its special
 * conditions after the run has started. The last tests look at the summary box and at the puppet
 * that stands in for a hero.
 */
#include "combat/firearm.h"
#include "common/current.h"
#include "core/game_master.h"
#include "core/run/end_world_panel.h"
#include "core/run/run_life_cycle.h"
#include "core/settings/game_options.h"
#include "engine/render/camera.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "run_tools.h"
#include "ui/hud/in_game_ui.h"
#include "ui/hud/main_boss_ui.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/page_stats_box.h"
#include "ui/ui_root.h"
#include "ui/widgets/ui_buttons.h"
#include "world/world_map.h"

#include <gtest/gtest.h>

namespace {
class PageTurnTest : public testing::Test {
protected:
    static SceneObject& Prompt() { return *UIRoot::Get()->UIButtons()->RightButtons.at(0); }
    static bool AsksToContinue() { return Prompt().IsActive(); }
    // Progress is written as book and page counted from 1, whereas StartRun and the world's
    // indices count from 0: page index 1 of the first book is "1-2".
    static std::string Page() { return RunTools::TheWorld().GetCurrentSessionProgress(); }
    // The cutscene is over only if all three hold: no prompt, no puppet left behind, and a page
    // that is being played.
    static bool IsScreenClear() {
        return !AsksToContinue() && !FindObject("PlayerPuppet") && GameBench::IsPagePlayed();
    }
    // Calls the button's listeners directly, so no pointer or key is involved.
    static void ClickPrompt() { Prompt().GetComponent<Button>()->clicked.Call(); }

    GameBench game;
};

TEST_F(PageTurnTest, TheNewPageWaitsForThePlayerUnlessHeHasPressedAlready) {
    game.StartRun();
    RunTools::LeavePage(game);
    ASSERT_TRUE(game.Until(AsksToContinue));
    // Nobody presses anything for a second, and still the page must wait with time at a
    // standstill.
    game.Seconds(1);
    EXPECT_EQ(Page(), "1-2");
    EXPECT_EQ(Time::Scale(), 0);
    ClickPrompt();
    ASSERT_TRUE(game.Until([] { return !Hud()->openNextPageCutscene->IsActive(); }, 1));
    EXPECT_TRUE(IsScreenClear());
    EXPECT_EQ(FindObject("StartPage_Logo_W01")->FindChild("Chapter")->GetComponentInChildren<Text>(kInactiveToo)->text,
              "Something Rattles");

    GameplayTools::RestartGameCutScene(0, true);
    // A restart completes no page, so there is no summary to show.
    EXPECT_FALSE(Hud()->openNextPageCutscene->GetComponentInChildren<PageStatsBox>());
    ASSERT_TRUE(game.Until([] { return RunTools::TheWorld().canStartLoading; }));
    // The press comes before the page could ask, so the prompt must not appear at all. The wait
    // below ends at whichever comes first, the prompt or the game.
    game.Press("Submit");
    ASSERT_TRUE(game.Until([] { return AsksToContinue() || GameBench::IsPagePlayed(); }));
    EXPECT_TRUE(IsScreenClear());
    EXPECT_EQ(Page(), "1-1");
}

TEST_F(PageTurnTest, TheRoomsPictureLeapsWhileThePageStillHidesIt) {
    game.StartRun();
    RunTools::LeavePage(game);
    ASSERT_TRUE(game.Until(AsksToContinue));
    ClickPrompt();
    const SceneObject& page = *Hud()->openNextPageCutscene;
    // A reference, so each reading gives the camera's current value; the loop copies it into
    // before to compare two frames.
    const float& degrees = Camera::Main()->fieldOfView;
    bool hasLeapt = false;
    for (float before = degrees; page.IsActive(); before = degrees) {
        game.Frames(1);
        // Less than one degree in a frame is a smooth zoom. From one degree on it is a leap, which
        // the page has to cover with full alpha.
        if (degrees < before + 1) continue;
        hasLeapt = true;
        EXPECT_EQ(page.GetComponent<CanvasGroup>()->alpha, 1);
    }
    // Without this the test would also pass if no leap ever came.
    EXPECT_TRUE(hasLeapt);
}

TEST_F(PageTurnTest, ItEndsWhateverIsClosedAboveItMeanwhile) {
    // Opens and closes a pause on top of the running page turn. Closing it must leave time at 0,
    // because the page turn still needs it stopped, and the turn must then be able to finish.
    const auto interrupt = [&](float moment) {
        game.Seconds(moment);
        GameMaster::gm->Pause(GameMaster::gm->Object());
        game.Frames(2);
        GameMaster::gm->UnPause(GameMaster::gm->Object());
        EXPECT_EQ(Time::Scale(), 0) << "nobody sees what hits the heroes";
        RunTools::PressOnToNextPage(game);
    };
    // Pairs of page index and seconds after leaving it, so that the pause falls into different
    // stages of the cutscene.
    const std::pair<int, float> kPagesAndMoments[] = {{0, 0.5f}, {0, 2}, {0, 3}, {2, 1}}; // the last leads to the boss
    for (const auto& [page, moment] : kPagesAndMoments) {
        SCOPED_TRACE(Join("page ", page, " after ", moment));
        game.StartRun(0, page);
        RunTools::LeavePage(game);
        interrupt(moment);
    }
    // The same interruption at the end of a book, where the panel takes the place of the page
    // turn.
    game.StartRun();
    RunTools::TheWorld().EndComic();
    game.The<EndWorldPanel>()->Object().SetActive(true);
    interrupt(1);
    EXPECT_EQ(Page(), "2-1");
}

TEST_F(PageTurnTest, OneThatWasLeftForTheTitleHarmsNoLaterOne) {
    game.StartRun();
    RunTools::LeavePage(game);
    UIRoot::Get()->introPanelTutorial->SetActive(true); // somebody still reads how the story begins
    game.Seconds(0.5f);
    // The quit falls into the middle of a page turn, which blocks input while it runs. The options
    // outlive the run, so a block that stayed would also hold in the menu.
    GameMaster::gm->ForceQuitToMainMenu(); // the host has left
    EXPECT_FALSE(GameOptions::FindInstance()->blockInput);
    game.Seconds(0.5f);
    game.StartRun();
    GameplayTools::RestartGameCutScene(0, true);
    RunTools::PressOnToNextPage(game);
}

TEST_F(PageTurnTest, AnImpatientPlayerStillGetsToTheMainBoss) {
    game.StartRun(0, 2);
    RunTools::LeavePage(game);
    const Ref<MainBossUI> screen = game.The<MainBossUI>();
    ASSERT_TRUE(screen->Object().IsActive());
    // The limit keeps the test from running forever if the screen never closes.
    for (int presses = 0; presses < 300 && screen->Object().IsActive(); ++presses) {
        game.Press("Submit");
        game.Frames(2);
    }
    ASSERT_FALSE(screen->Object().IsActive());
    EXPECT_TRUE(game.Until(IsScreenClear, 1));
    EXPECT_TRUE(RunTools::TheWorld().currentLevel->isMainBossLevel);
}

TEST_F(PageTurnTest, TheStoryAndTheModeChooseWhatFollowsABook) {
    using enum GameData::GameMode;
    using enum GameData::StoryVariant;
    // In next stands the index of the book that follows. The epilogue story leads to index 3 in
    // the normal mode but not in the hard one, and TimeShift stays at 0 because its game ends with
    // this book.
    const struct {
        GameData::GameMode mode;
        GameData::StoryVariant story;
        int next;
    } kCases[] = {{Normal, W01ThirdPageEndStory, 1},
                  {Hard, EpilogueEntered, 1},
                  {Normal, EpilogueEntered, 3},
                  {TimeShift, W01ThirdPageEndStory, 0}};
    for (const auto& each : kCases) {
        SCOPED_TRACE(NameOf(each.mode));
        game.StartRun(0, 3);
        // Mode and story must be set before the comic ends and the panel opens, as they decide the
        // way on.
        GameData::FindInstance()->gameMode = each.mode;
        GameData::FindInstance()->lastStoryVariantIdx = each.story;
        RunTools::TheWorld().EndComic();
        EndWorldPanel& panel = *game.The<EndWorldPanel>();
        panel.autoSkipCutscene = true;
        panel.Object().SetActive(true);
        // The text about a new comic is hidden when the way leads to index 3.
        EXPECT_EQ(panel.newComicStoryTexts[0]->Object().Parent()->IsActiveSelf(), each.next != 3);
        ASSERT_TRUE(game.Until([&] { return !panel.Object().IsActive(); }));
        game.Frames(1);
        EXPECT_EQ(RunTools::TheWorld().worldIndex, each.next);
        EXPECT_EQ(UIRoot::Get()->endGameGameoverPanel->Object().IsActive(), each.mode == TimeShift);
        EXPECT_EQ(IsScreenClear(), each.mode != TimeShift);
    }
}

TEST_F(PageTurnTest, TheNextBookWaitsForThePlayerAndFindsHisChallengesOpen) {
    game.StartRun(0, 3);
    GameData::Challenge& deal =
        GameData::FindInstance()->challenges[Index(GameData::ChallengeType::DeathChallengeMinuteKills)];
    deal.isUnlocked = true;
    RunTools::TheWorld().EndComic();
    EndWorldPanel& panel = *game.The<EndWorldPanel>();
    panel.Object().SetActive(true);
    // Submits again at each check, since a single press may only skip one part of the panel.
    ASSERT_TRUE(game.Until([&] {
        panel.Submit();
        return Page() == "2-1";
    }));
    // This click comes before the prompt is there and must not count as its answer: a second after
    // the prompt appears it still has to be waiting.
    panel.ClickContinue(); // while its rooms are loaded
    ASSERT_TRUE(game.Until(AsksToContinue));
    game.Seconds(1);
    ASSERT_TRUE(AsksToContinue());
    ClickPrompt();
    ASSERT_TRUE(game.Until([&] { return !panel.Object().IsActive(); }));
    EXPECT_TRUE(deal.isUnlocked) << "nobody could win it any more, and losing it is deadly";
}

TEST_F(PageTurnTest, WhoClosesTheGameBeforeTheNextBookOpensHasItsBossBehindHim) {
    // Two moments to close the game: right after the panel opened, and when the next book is
    // loaded but the prompt is unanswered. In the first case the wait below is over at once.
    for (const bool isNextBookLoaded : {false, true}) {
        game.StartRun(0, 3);
        HeroStats::IncrementWinStat(DamageSource::W01BossMain01, SessionData::FindInstance()->player);
        SessionData::FindInstance()->goldenInk = 55;
        RunTools::TheWorld().EndComic();
        EndWorldPanel& panel = *game.The<EndWorldPanel>();
        panel.Object().SetActive(true);
        ASSERT_TRUE(game.Until([&] {
            if (isNextBookLoaded) panel.Submit();
            return !isNextBookLoaded || (Page() == "2-1" && AsksToContinue());
        }));
        // Continuing reads the run back from what was saved, so the ink and the win must have been
        // stored along with the new book.
        ASSERT_TRUE(game.ContinueRun());
        EXPECT_EQ(Page(), "2-1");
        EXPECT_EQ(SessionData::FindInstance()->goldenInk, 55);
        EXPECT_EQ(SessionData::FindInstance()->heroStats.winCount[Index(DamageSource::W01BossMain01)], 1);
        game.Seconds(1);
        EXPECT_TRUE(SessionData::FindInstance()->player->isOnGround);
    }
}

TEST_F(PageTurnTest, InTheModesForOneComicItIsCompletedBeforeItsEndingIsRead) {
    game.StartRun(0, 3);
    GameData::FindInstance()->gameMode = GameData::GameMode::TimeShift;
    HeroStats::IncrementWinStat(DamageSource::W01BossMain01, SessionData::FindInstance()->player);
    RunTools::TheWorld().EndComic();
    // No run may be left to continue, as the comic was already completed when it ended, before
    // anybody opened the panel.
    EXPECT_FALSE(game.ContinueRun()); // the program was killed
    EXPECT_EQ(GameData::FindInstance()->singleComicModesCompletionStatuses[Index(GameData::GameMode::TimeShift)], 1);
}

TEST_F(PageTurnTest, TheSummaryKnowsOfABossWhoFellSinceTheMapWasOpen) {
    game.StartRun(1, 2);
    World& world = RunTools::TheWorld();
    const auto arena = std::ranges::find_if(world.levelsGrid.array2DAsList,
                                            [](auto& room) { return !room->description.bosses.empty(); });
    ASSERT_NE(arena, world.levelsGrid.array2DAsList.end());
    Level& room = **arena;
    // Sets up a boss who is marked on the map but not yet visited. Taking him away after the
    // markers were updated leaves the map as it was before his fall.
    room.chosenBoss = room.description.bosses[0];
    room.bossPlacedOnMap = true;
    world.worldMap->bossMarkers.At(int(room.gridPosition.x), int(room.gridPosition.y)).visited = false;
    world.worldMap->UpdateObjectMarkers();
    room.chosenBoss = DamageSource::NotSet;
    const HeroStats& run = SessionData::FindInstance()->heroStats;
    // A copy, because run refers to the live statistics, which filling the box may change.
    const int before = run[StatsNames::IntrestPointsDiscovered];

    PageStatsBox& box = *Hud()->openNextPageCutscene->GetComponentInChildren<PageStatsBox>(kInactiveToo);
    // Filling the box has to bring the markers up to date first, so the fallen boss adds one to
    // the points discovered.
    box.FillFromRun(run);
    EXPECT_EQ(box.statsValues[0]->text, Join(before + 1, "/", run[StatsNames::IntrestPointsPlacedOnMap]));
}

TEST_F(PageTurnTest, TheSummaryCountsWhatWasLeftBehind) {
    game.StartRun();
    PageStatsBox& box = *Hud()->openNextPageCutscene->GetComponentInChildren<PageStatsBox>(kInactiveToo);
    // Up to two hidden enemies are forgiven: 18 killed and 2 hiding of 20 make 100%, but with 3
    // hiding only the 17 of 20 count, 85%. Shares are cut off, not rounded, so 22 of 24 rooms give
    // 91%, and 21 of 20 kills stay at 100%. With nobody met the text is 0%, yet the page counts as
    // cleared.
    const struct {
        int killed, met, hiders, explored;
        std::vector<std::string> kills; // any of these
        const char* rooms;
        bool isCleared;
    } kCases[] = {{20, 20, 0, 24, {"100%"}, "100%", true}, {18, 20, 2, 24, {"100%"}, "100%", true},
                  {17, 20, 3, 24, {"85%"}, "100%", false}, {20, 20, 0, 22, {"83%", "76%", "71%"}, "91%", false},
                  {0, 0, 0, 24, {"0%"}, "100%", true},     {21, 20, 0, 24, {"100%"}, "100%", true}};
    for (const auto& each : kCases) {
        SCOPED_TRACE(Join(each.killed, " of ", each.met));
        SessionData::FindInstance()->heroStats[StatsNames::OnPageInvisibleEnemiesAlive] = each.hiders;
        box.ManuallyOverrideDisplayedValues(2, 3, each.killed, each.met, each.explored, 24, 7);
        EXPECT_EQ(std::ranges::count(each.kills, box.statsValues[1]->text), 1) << box.statsValues[1]->text;
        // The green part of the text's color tells a cleared page from one that is not.
        EXPECT_EQ(box.statsValues[1]->color.g > 0, each.isCleared);
        EXPECT_EQ(box.statsValues[2]->text, each.rooms);
    }
    Hud()->openNextPageCutscene->SetActive(true);
    EXPECT_EQ(box.statsValues[0]->text, "2/3") << "given values hold for one showing";
    // The second showing must drop the given values and fill the box from the run, where this
    // value is 0.
    box.Object().SetActive(false);
    box.Object().SetActive(true);
    EXPECT_EQ(box.statsValues[3]->text, "0");
}

TEST_F(PageTurnTest, APuppetIsOnlyAPicture) {
    game.StartRun();
    PlatformerCharacter2D& hero = *SessionData::FindInstance()->player;
    const Ref<SceneObject> puppet = hero.CreatePuppet();
    // The puppet must not carry a working gun, only the gun's picture under its hand.
    EXPECT_FALSE(puppet->GetComponentInChildren<Firearm>(kInactiveToo));
    EXPECT_TRUE(puppet->FindChild("R1")->GetComponentInChildren<SpriteRenderer>()) << "the gun is still seen";
    hero.PuppetDecapitation(puppet);
    EXPECT_FALSE(puppet->FindChild("arm")->GetComponent<SpriteRenderer>()->IsEnabled());
    // The puppet is destroyed while the routine still works on it, so the routine has to notice
    // that and stop.
    hero.StartRoutine(hero.MotionlessPuppet(puppet, true));
    Destroy(puppet);
    game.Frames(3); // an error in the routine would be logged
}
}
