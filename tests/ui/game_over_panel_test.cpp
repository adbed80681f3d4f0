/*
 * Checks what becomes of a run's ink when the run ends: it is poured into hero levels and skill
 * points, records are kept, and the game over page shows the result. The fixture starts a room,
 * sets small level costs and takes the page from UIRoot. A test then sets mode and ink and usually
 * opens the page by activating its object. Activation does the work, so the state has to be ready
 * before it, and a page must be closed before it can open again. The data is final at once, while
 * the shown texts run behind and need time.
 */
#include "common/colors.h"
#include "common/current.h"
#include "coop/lobby/multiplayer_lobby.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "ui/hud/in_game_ui.h"
#include "ui/panels/desk_panel.h"
#include "ui/panels/game_over_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/portrait.h"
#include "world/world.h"

#include <gtest/gtest.h>

namespace {
class RunEndTest : public testing::Test {
protected:
    using GameMode = GameData::GameMode;

    GameBench game;
    Ref<GameData> data;
    Ref<GameOverPanel> panel;

    // Waits for the UI, the world and the first page, because data and panel are taken from live
    // instances. Costs of 100, 150 and 200 keep the sums in the tests short; past the end of the
    // list the last cost counts again.
    void SetUp() override {
        game.Start("W01_PracticeRoom_Plain");
        ASSERT_TRUE(game.Until([] { return UIRoot::Get() && World::FindInstance() && GameBench::IsPagePlayed(); }));
        data = GameData::FindInstance();
        panel = UIRoot::Get()->GameOverPanel();
        data->heroLevelCostList = {100, 150, 200};
        data->difficultyPanelShown = true;
    }
    // Both counters go back to zero, so a test can call this repeatedly and count its levels from
    // the first cost of 100 each time.
    void Give(int inkAtStart, int ink) {
        data->sessionData->sessionStartInk = inkAtStart;
        data->ink() = ink;
        data->playerHeroLevel() = data->actualSkillPointCounter() = 0;
    }
};

TEST_F(RunEndTest, ThePagePoursWhatTheProfileHasTurnedIntoLevelsAtOnce) {
    // The result depends on the ink alone, whatever the run began with: 60 at the start and 260
    // now pay 100 and 150 and leave 10. 1234 pays 100, 150 and 200, then 200 three more times,
    // which makes 6 levels and leaves 184.
    const struct {
        int atStart, ink, levels, left;
    } cases[] = {{0, 99, 0, 99},  {0, 100, 1, 0},    {60, 100, 1, 0},  {60, 260, 2, 10},
                 {90, 40, 0, 40}, {140, 160, 1, 60}, {0, 1234, 6, 184}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.atStart << " " << c.ink);
        Give(c.atStart, c.ink);
        panel->InitializeInkCalculations();
        // The page still says 0 levels and the HUD still holds the full amount, though the profile
        // below has its final values already. Leaving in the middle of the animation therefore
        // costs the player nothing.
        EXPECT_EQ(panel->heroLevelValue->text, "0");
        EXPECT_EQ(*Hud()->pouringInk, c.ink);
        EXPECT_EQ(std::tuple(data->playerHeroLevel(), data->actualSkillPointCounter(), data->ink()),
                  std::tuple(c.levels, c.levels, c.left));
        // Steps the pouring by hand instead of waiting for frames; afterwards the texts have to
        // agree with the data.
        for (int i = 0; i < 600; ++i) panel->UpdateLevelUpProgress(false);
        EXPECT_EQ(panel->heroLevelValue->text + panel->skillPointsValue->text, Join(c.levels, c.levels));
        EXPECT_EQ(panel->inkValueText->text, Join(c.left, "/", data->getCurrentLevelUpCost()));
        EXPECT_EQ(*Hud()->pouringInk, c.left);
        panel->StopPouring();
    }
}

TEST_F(RunEndTest, TheGameModeDecidesWhatBecomesOfTheInkOnEitherPage) {
    // All of them start from 320. Normal pays 100 and 150 and keeps 70, Hard reaches the same
    // level but ends with 50 less, and Harder gets one level and keeps nothing.
    const struct {
        GameMode mode;
        int level, ink;
        bool offersUpgrade;
    } cases[] = {{GameMode::Normal, 2, 70, true}, {GameMode::Hard, 2, 20, false}, {GameMode::Harder, 1, 0, false}};
    for (const auto& c : cases)
        for (const Ref<GameOverPanel>& page : {panel, UIRoot::Get()->endGameGameoverPanel}) {
            SCOPED_TRACE(NameOf(c.mode));
            data->gameMode = c.mode;
            // Filled up again for each page, because opening the one before has already spent the
            // ink.
            Give(0, 320);
            page->Object().SetActive(true);
            EXPECT_EQ(data->playerHeroLevel(), c.level);
            EXPECT_EQ(data->ink(), c.ink);
            if (page == panel) EXPECT_EQ(panel->upgradeButton->Object().IsActive(), c.offersUpgrade);
            page->Object().SetActive(false);
        }
    // The ink is given while the mode is Easy, but the page opens in TimeShift. The level, paid by
    // exactly the first cost of 100, has to land in the slot of Easy.
    data->gameMode = GameMode::Easy;
    Give(0, 100);
    data->gameMode = GameMode::TimeShift;
    panel->Object().SetActive(true);
    EXPECT_EQ(*data->playerHeroLevelByMode[Index(GameMode::Easy)], 1);
    EXPECT_TRUE(panel->skillPoints->IsActive()) << "else nothing says where the ink has gone";
    EXPECT_EQ(panel->skillPointsValue->text, "+1");
}

// The test runs no frame after the death, so these two calls alone have to store the record and
// turn 130 ink into one level with 30 left.
TEST_F(RunEndTest, WhoClosesTheWindowBeforeThePageComesKeepsRecordsAndInk) {
    data->gameMode = GameMode::Normal; // easy runs set no records
    Give(0, 130);
    data->sessionData->heroStats[StatsNames::EnemiesKilled] = 500;
    GameMaster::GoToGameOverScreen(data->sessionData->player);
    data->sessionData->Quitting();
    EXPECT_EQ(data->heroStats[StatsNames::MaxEnemiesKilled], 500);
    EXPECT_EQ(std::pair(data->playerHeroLevel(), data->ink()), std::pair(1, 30));
}

TEST_F(RunEndTest, WhoDiesOfHisOwnItemReadsThatAndNoEarlierKiller) {
    // A name left over from an earlier death. If the page wrote a name only when there is a
    // killer, Wasp would still stand there.
    panel->enemyName->text = "Wasp";
    data->sessionData->ReduceHP(data->sessionData->player, 1000);
    EXPECT_TRUE(game.Until([this] { return panel->Object().IsActive(); }, 5));
    game.Frames(2);
    EXPECT_EQ(panel->enemyName->text, "Your own item");
}

TEST_F(RunEndTest, ThePageShowsTheHeadThatTheHeroWore) {
    // Head 0 falls back to the picture of the gender, and so does 14, while 13 has a picture of
    // its own. A guest's choice sits in remoteValue with value at 0, so reading the wrong one
    // would show female instead of robot.
    const struct {
        bool isGuest; // his own hero wears what this device calls the friend's choices
        int gender, head;
        const char* picture;
    } cases[] = {{false, 0, 0, "male"},    {false, 1, 0, "female"},  {false, 1, 2, "pumpkin"},
                 {false, 0, 13, "dancer"}, {false, 1, 14, "female"}, {true, 1, 3, "robot"}};
    PlatformerCharacter2D& hero = *data->sessionData->player;
    for (const auto& c : cases) {
        TorvexMultiplayer::Get()->multiplayerMode =
            c.isGuest ? TorvexMultiplayer::MultiplayerMode::Private : TorvexMultiplayer::MultiplayerMode::Local;
        TorvexMultiplayer::Lobby()->isHost = !c.isGuest;
        GameData::Choice& head = hero.GetPlayerCustomizable(GameData::PlayerCustomizableType::Head);
        head.value = c.isGuest ? 0 : c.head;
        head.remoteValue = c.isGuest ? c.head : 0;
        hero.chosenGender = hero.remoteChosenGender = c.gender;
        panel->Object().SetActive(true);
        EXPECT_EQ(panel->playerPic->sprite->name, Join("menu/fallen/", c.picture));
        panel->Object().SetActive(false);
    }
}

// The figures can be worked out by hand: 25 damage in 2 seconds is 12.5, and 3725 seconds are 1
// hour, 2 minutes and 5 seconds. Of 130 ink the first level takes 100, which leaves 30 towards the
// next cost of 150.
TEST_F(RunEndTest, ANewPlayerSeesTheKillerAndIsSentToTheHandbook) {
    Give(0, 130);
    data->sessionData->player->killer.source = DamageSource::W02AcidWallTurretLeft;
    data->gameMode = GameMode::Normal; // easy runs set no records
    HeroStats::IncrementStat(StatsNames::InkCollected, 130);
    data->sessionData->heroStats[StatsNames::DamageDealt] = 25;
    data->sessionData->sessionTime = 2;
    data->sessionData->sessionRuntime = 3725;
    panel->Object().SetActive(true);
    game.Seconds(2.5f);
    EXPECT_EQ(panel->enemyName->text, "Acid Turret");
    EXPECT_EQ(panel->statRows[2].value->text, "12.5");
    EXPECT_EQ(panel->statRows[3].value->text, "130");
    EXPECT_EQ(panel->statRows[3].value->color, CommonTools::uiYellowColor) << "the most ink of any run";
    EXPECT_EQ(panel->statRows[4].value->text, "0") << "none of it was missed";
    EXPECT_EQ(panel->statRows[5].value->text, "01:02:05");
    EXPECT_EQ(panel->inkValueText->text, "30/150");
    EXPECT_FALSE(panel->playButton->interactable || panel->quitButton->interactable);
    // An ASSERT, because the Submit below presses whatever is selected and the rest of the test
    // relies on that being the upgrade button.
    ASSERT_EQ(EventSystem::Current()->Selected(), &panel->upgradeButton->Object());

    game.Press("Submit");
    game.Seconds(1.5f);
    const DeskPanel& desk = *UIRoot::Get()->DeskPanel();
    EXPECT_EQ(Scenes::Active().name, "MainMenu");
    EXPECT_TRUE(desk.IsActiveAndEnabled());
    EXPECT_EQ(desk.activePage, DeskPanel::ActivePage::Handbook);
    // The point is still there: arriving at the handbook spends nothing.
    EXPECT_EQ(data->actualSkillPointCounter(), 1);

    game.Press("Cancel");
    game.Seconds(1);
    EXPECT_TRUE(desk.isOnTop);
    EXPECT_EQ(desk.activePage, DeskPanel::ActivePage::Comics) << "the next run is one press away";
}

TEST_F(RunEndTest, ANewPlayerWithASkillPointIsSentToTheSkills) {
    Give(0, 130);
    panel->Object().SetActive(true);
    game.Seconds(0.5f);
    EXPECT_FALSE(panel->playButton->interactable);
    EXPECT_EQ(EventSystem::Current()->Selected(), &panel->upgradeButton->Object());
    EXPECT_EQ(panel->statRows[2].value->text, "0") << "damage per second";

    EventSystem::Current()->Select({}); // as by a click beside the buttons
    game.Press("HorizontalMenu");
    game.Frames(3);
    EXPECT_TRUE(EventSystem::Current()->Selected());

    panel->Object().SetActive(false);
    // Sets ink and points directly and opens the same page once more. Whether the play button is
    // locked has to be decided anew at each opening.
    data->ink() = 250;
    data->actualSkillPointCounter() = 5; // of somebody who has sold all his skills
    panel->Object().SetActive(true);
    EXPECT_TRUE(panel->playButton->interactable);
}

TEST_F(RunEndTest, WhoStillTapsSeesTheLastPageAndLeavesItWithOnePress) {
    // Blocked input serves as the sign that the page is being left.
    const auto isLeaving = [] { return GameOptions::FindInstance()->blockInput; };
    // The ordinary page comes last and stays open, since the press after the loop needs a page to
    // leave.
    for (const Ref<GameOverPanel>& page : {UIRoot::Get()->endGameGameoverPanel, panel}) {
        page->Object().SetActive(true);
        // Six taps with 0.17 seconds after each make about a second of tapping, in which no tap
        // may close the page.
        for (int taps = 0; taps < 6; ++taps) {
            game.Tap("Submit");
            game.Seconds(0.17f);
            ASSERT_FALSE(isLeaving()) << page->isEndGamePanel << taps;
        }
        if (page != panel) page->Object().SetActive(false);
    }
    game.Press("Submit");
    game.Frames(2);
    EXPECT_TRUE(isLeaving());
}

TEST_F(RunEndTest, CompletingTheGameIsRecordedAndAnnouncedOnce) {
    using Name = GameData::AchievementName;
    data->gameMode = GameMode::Normal;
    GameOverPanel& completed = *UIRoot::Get()->endGameGameoverPanel;
    // The second opening finds the difficulty already recorded, so the announcement stays hidden
    // while record and achievement remain as they were.
    for (bool isFirstTime : {true, false}) {
        completed.Object().SetActive(true);
        EXPECT_EQ(completed.gameModesUnlocked->Object().IsActive(), isFirstTime);
        EXPECT_EQ(data->highestDifficultyCompleted, int(GameMode::Normal));
        EXPECT_TRUE(data->achievements[Index(Name::GameCompletedNormal)].conditionMet);
        EXPECT_FALSE(data->achievements[Index(Name::GameCompletedHard)].conditionMet);
        completed.Object().SetActive(false);
    }
}

TEST_F(RunEndTest, TheInkIsWhereOneHeroHasItOnceTheFriendHasLeft) {
    const SceneObject& ink = *Hud()->scoreText->Object().Parent();
    const Vec3 place = ink.LocalPosition();
    // The friend stays in the first pass and leaves in the second while the page is open. The
    // first pass proves that the ink moves for two heroes at all, without which the second would
    // show nothing.
    for (const bool leaves : {false, true}) {
        GameMaster::SetCoopActive(true, nullptr, false);
        game.Frames(2);
        panel->Object().SetActive(true);
        if (leaves) GameMaster::SetCoopActive(false, nullptr, false);
        game.Frames(2);
        panel->Object().SetActive(false);
        EXPECT_EQ(ink.LocalPosition() == place, leaves);
    }
}

TEST_F(RunEndTest, ATrapHasThePortraitOfItsBook) {
    // One damage source can have several portraits: the second argument picks Saw for 0 and
    // FactorySaw for 1.
    EXPECT_EQ(Portrait::Find(DamageSource::Saw, 0)->name, "Saw");
    EXPECT_EQ(Portrait::Find(DamageSource::Saw, 1)->name, "FactorySaw");
    EXPECT_EQ(Portrait::NameOf(*Portrait::Find(DamageSource::Death, 0)), "Deadline") << "whose time was up";
}
}
