/*
 * Drives the desk and the pause menu through input actions and clicks, then reads the game's data
 * and options to see what was kept. The first three tests cover the two questions put to a new
 * player, and the others cover the choice of a mode, the easy mode's sliders and the handbook.
 * Pauses after the actions let the panels change before the next input or check.
 */
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "engine/ui/slider.h"
#include "menu_tools.h"
#include "ui/modes/change_difficulty_panel.h"

#include <gtest/gtest.h>

namespace {
using Mode = GameData::GameMode;
using Story = GameData::StoryVariant;

TEST(ModesTest, ANewProfileIsAskedOnceAndNoAnswerStartsARun) {
    GameBench game;
    MenuTools::OpenDesk(game, MenuTools::AsNewPlayer);
    DeskPanel& desk = *UIRoot::Get()->DeskPanel();
    // The desk must still be off top before each action, so Cancel answers nothing and the first
    // Submit closes only the first question. The sideways step changes the second answer before
    // the last Submit.
    for (const char* action : {"Cancel", "Submit", "HorizontalMenu", "Submit"}) {
        ASSERT_FALSE(desk.isOnTop) << action;
        game.Press(action);
        game.Seconds(0.4f);
    }
    EXPECT_EQ(GameData::FindInstance()->gameMode, Mode::Normal);
    EXPECT_TRUE(GameOptions::noBloodModeUserSetting);
    EXPECT_TRUE(desk.isOnTop && desk.activePage == DeskPanel::ActivePage::Comics);
    // The setting is static and would otherwise carry over into whatever runs next in this
    // process.
    GameOptions::SetNoBloodMode(false);

    game.Restart("W01_PracticeRoom_Floors");
    game.Frames(3);
    EXPECT_TRUE(GameData::FindInstance()->difficultyPanelShown);
    GameOptions::SetNoBloodMode(false);
}

TEST(ModesTest, TheFirstQuestionsKeepWhatWasChosenInTheOptionsBefore) {
    using Assist = GameOptions::AimAssistMode;
    GameBench game;
    // High becomes Full once the questions are answered, but Low stays Low, so only a value that
    // differs from the new profile's own counts as chosen.
    for (const auto& [before, after] : {std::pair{Assist::High, Assist::Full}, {Assist::Low, Assist::Low}}) {
        MenuTools::OpenDesk(game, MenuTools::AsNewPlayer);
        GameOptions::FindInstance()->aimAssistMode = before; // a new profile has the first
        GameOptions::SetNoBloodMode(true);
        for (int question = 0; question < 2; ++question) {
            game.Press("Submit");
            game.Seconds(0.4f);
        }
        EXPECT_EQ(GameOptions::FindInstance()->aimAssistMode, after);
        EXPECT_TRUE(GameOptions::noBloodModeUserSetting);
        GameOptions::SetNoBloodMode(false);
        game.Restart();
    }
}

TEST(ModesTest, WhoClosesTheGameBetweenTheFirstQuestionsIsAskedBothAgain) {
    GameBench game;
    MenuTools::OpenDesk(game, MenuTools::AsNewPlayer);
    game.Press("Submit");
    game.Seconds(0.4f);
    ASSERT_FALSE(UIRoot::Get()->DeskPanel()->isOnTop); // the second question is open
    game.Restart();
    // The restart takes a while, so the flag is read only when the UI exists and the loading
    // screen is gone.
    ASSERT_TRUE(game.Until([] { return UIRoot::Get() && !FindObject("LoadingScreen"); }, 20));
    EXPECT_FALSE(GameData::FindInstance()->difficultyPanelShown);
}

TEST(ModesTest, OnlyModesThatAreEarnedCanBeChosen) {
    const struct {
        int completed;
        Story story;
        // One character for each button in order, with x where a click sets the mode of that
        // index. In "xx..xx" the third and fourth clicks leave the mode at 1, and the last two set
        // 4 and 5.
        std::string_view open;
    } cases[] = {{-1, Story::W01FirstPageIntroStory, "xx...."},
                 {0, Story::W02FirstPageIntroStory, "xx..xx"},
                 {1, Story::EpilogueEntered, "xxx..."},
                 {2, Story::EpilogueMainBoss, "xxxxxx"}};
    GameBench game;
    MenuTools::OpenDesk(game);
    GameData& data = *GameData::FindInstance();
    DeskPanel& desk = *UIRoot::Get()->DeskPanel();
    for (const auto& [completed, story, open] : cases) {
        data.highestDifficultyCompleted = completed;
        data.lastStoryVariantIdx = story;
        game.Press("MenuAdditionalAction2");
        game.Seconds(0.4f);
        std::string chosen;
        for (const Ref<Button>& button : desk.chooseDifficultyGameObject->difficultyButtons) {
            MenuTools::Click(game, button->Object());
            // The first button is open in every row, so its click replaces the mode left by the
            // row before, and a locked button can't pass for a chosen one.
            chosen += data.gameMode == Mode(chosen.size()) ? 'x' : '.';
        }
        EXPECT_EQ(chosen, open);
        game.Press("Cancel");
        game.Seconds(0.4f);
        ASSERT_TRUE(desk.isOnTop && desk.Object().IsActive());
    }
}

TEST(ModesTest, TheSlidersOfTheEasyModeCountOnceTheirPageIsClosed) {
    GameBench game;
    game.StartRun();
    const GameMaster& master = *GameMaster::gm;
    game.Press("Pause");
    game.Seconds(0.5f);
    MenuTools::Click(game, *UIRoot::Get()->Object().FindChild("EasyMode"));
    game.Seconds(0.8f);
    game.Hold("HorizontalMenu", -1);
    game.Frames(2);
    game.Release("HorizontalMenu");
    // The values are read only after this closes the page, and the last check makes sure that it
    // did not close the pause menu as well.
    game.Press("Cancel");
    game.Seconds(0.8f);
    EXPECT_NEAR(master.globalTimeSpeedValue, 0.05f, 1e-5f);
    EXPECT_NEAR(master.enemiesGlobalDamage, 0.7f, 1e-5f);
    EXPECT_NEAR(master.enemiesHealingValue, 2, 1e-5f);
    EXPECT_EQ(Menu().currentPanel, MainMenu::Panel::Pause);
}

TEST(DeskTest, TheHandbookIsPutAwayEvenIfThePlayerTurnsToTheComicsAtOnce) {
    GameBench game;
    MenuTools::OpenDesk(game);
    MenuTools::OpenHandbook(game);
    // No wait follows, so that the turn to the comics begins while the handbook may still be
    // closing.
    game.Press("Cancel");
    game.Hold("HorizontalMenu", 1);
    game.Seconds(1);
    game.Release("HorizontalMenu");
    EXPECT_EQ(UIRoot::Get()->DeskPanel()->activePage, DeskPanel::ActivePage::Comics);
    EXPECT_FALSE(UIRoot::Get()->HandbookPanel()->Object().IsActive());
}
}
