/*
 * Opens popups, notices and in-between screens in a running game and checks what closes them,
 * whether time stands still meanwhile, and which panel is open afterwards. The fixture only holds
 * the game; each test goes to a room, a run or a menu panel itself. Time::Scale() is the state
 * these screens share: a popup has to leave it as it was, 0 above the pause menu and more than 0
 * in a room. Many checks let some time pass first, since screens may ignore a press that comes too
 * early.
 */
#include "common/current.h"
#include "coop/messages/item_messages.h"
#include "coop/messages/session_messages.h"
#include "core/game_master.h"
#include "core/profile/storage_module.h"
#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "engine/animation/animator.h"
#include "engine/engine.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "menu_screens.h"
#include "run_tools.h"
#include "ui/hud/in_game_ui.h"
#include "ui/panels/game_over_panel.h"
#include "ui/popups/overlay_popup.h"
#include "ui/popups/ui_error_popup.h"
#include "ui/popups/ui_event.h"
#include "ui/popups/ui_killed_bosses_comic_unlocked.h"
#include "ui/popups/warning_popup.h"
#include "ui/widgets/localized_text_label.h"

#include <gtest/gtest.h>

namespace {
class PopupsTest : public testing::Test {
protected:
    using Panel = MainMenu::Panel;
    GameBench game;

    static UIRoot& Screens() { return *UIRoot::Get(); }
    static GameData& Data() { return *GameData::FindInstance(); }
    // Asks for both, as a screen can be active without being the menu's current panel, and the
    // other way round.
    static bool IsOpen(Panel panel) { return Menu().ScreenOf(panel)->IsActive() && Menu().currentPanel == panel; }
    static std::string TextOf(const SceneObject& screen, const char* part) {
        return screen.FindChild(part)->GetComponentInChildren<Text>()->text;
    }
    // The time after the press lets the screen react and finish its transition; slow changes need
    // more than the default.
    void Press(const char* action, float seconds = 0.2f) {
        game.Press(action);
        game.Seconds(seconds);
    }
    void StartInRoom() {
        game.Start("W01_PracticeRoom_Slopes");
        game.Seconds(0.5f);
    }
};

TEST_F(PopupsTest, AFailedSaveStopsTheGameAndCanBeTriedAgain) {
    StartInRoom();
    const SceneObject& popup = Screens().UIErrorPopup()->Object();
    for (const char* answer : {"Submit", "Cancel"}) {
        // This only leaves a notice; the popup picks it up within the next frames.
        StorageModule::Tell("SaveFile.NotWritten");
        game.Frames(4);
        ASSERT_TRUE(popup.IsActive());
        EXPECT_EQ(Time::Scale(), 0);
        EXPECT_TRUE(GamePauseMessage::instance().pauseActive) << "a friend online plays on";
        Press(answer);
        // Waits for the writing to end, so that the check of the notice does not depend on the
        // speed of the disk.
        StorageModule::Get().Finish(); // the file is written beside the game
        game.Frames(1);
        EXPECT_FALSE(popup.IsActive());
        EXPECT_GT(Time::Scale(), 0);
        EXPECT_FALSE(GamePauseMessage::instance().pauseActive);
        // Submit tries again, and a save that works clears the notice. Cancel closes the popup but
        // keeps the notice.
        EXPECT_EQ(StorageModule::notice.empty(), answer == std::string("Submit"));
    }
    // The notice is static and was kept by the Cancel above; it is emptied so that it does not
    // reach the next test.
    StorageModule::Tell("");
    game.Frames(2);
}

TEST_F(PopupsTest, TheAnswerToAPopupReachesNothingBehindIt) {
    MenuScreens::GoTo(game, Panel::Pause);
    for (const char* answer : {"Submit", "Cancel"}) {
        Screens().overlayPopup->Show("UI.Notice", "UI.Retry", "", true);
        // The third text is empty, so there is no second button, and Cancel has to close the popup
        // just as Submit does.
        EXPECT_FALSE(Screens().overlayPopup->cancelButton->Object().IsActive());
        game.Frames(2);
        Press(answer);
        EXPECT_FALSE(Screens().overlayPopup->Object().IsActive());
        EXPECT_TRUE(IsOpen(Panel::Pause));
        EXPECT_EQ(Time::Scale(), 0) << "the pause was not the popup's";
    }
    Screens().overlayPopup->Show("UI.Notice", "UI.Retry", "", true);
    game.Frames(2);
    Press("Pause"); // whether the menu closes or not
    EXPECT_EQ(Time::Scale(), 0) << "nobody can steer behind the popup";
}

TEST_F(PopupsTest, ATimedWarningGoesAndALockedOneWaits) {
    MenuScreens::GoTo(game, Panel::Main);
    WarningPopup& warning = *WarningPopup::Get();
    warning.Show("Soon gone", 1);
    // Shown for one second: still there after 0.9, gone after 1.1.
    game.Seconds(0.9f);
    EXPECT_TRUE(warning.Object().IsActive());
    game.Seconds(0.2f);
    EXPECT_FALSE(warning.Object().IsActive());

    warning.ShowLocked("Stays", false, true);
    // Neither Cancel nor 1.5 seconds may close it. Navigation is off meanwhile, so the menu behind
    // cannot be steered, and it has to come back with the Submit that closes the warning.
    Press("Cancel", 1.5f);
    EXPECT_TRUE(warning.Object().IsActive());
    EXPECT_FALSE(EventSystem::Current()->sendsNavigation);
    Press("Submit");
    EXPECT_FALSE(warning.Object().IsActive());
    EXPECT_TRUE(EventSystem::Current()->sendsNavigation && IsOpen(Panel::Main));
}

TEST_F(PopupsTest, EitherPlayerClosesTheNoticeOfASecretRoom) {
    StartInRoom();
    for (const bool isOwnPress : {true, false}) {
        Screens().guiEvent->SetActive(true);
        game.Frames(2);
        EXPECT_EQ(Time::Scale(), 0);
        EXPECT_EQ(TextOf(*Screens().guiEvent, "Header"), LocalizedText("UIEvent.Header.Traps"));
        // The message is processed here as if the other player had pressed, and has to do the same
        // as the own button.
        isOwnPress ? game.Press("Submit") : EventUISubmitMessage::instance().Process();
        game.Frames(2);
        EXPECT_FALSE(Screens().guiEvent->IsActive());
        EXPECT_GT(Time::Scale(), 0);
    }
    // No notice is open now. The late message must not end a pause that belongs to the menu.
    Press("Pause");
    EventUISubmitMessage::instance().Process(); // the other device's echo
    EXPECT_EQ(Time::Scale(), 0);
}

TEST_F(PopupsTest, TipsComeInTheirOrderButNotInHardMode) {
    StartInRoom();
    const Ref<SceneObject> tip = game.Put("LoadingTip", Vec2());
    // Each activation picks the next tip, so the object is switched off and on. An inactive slip
    // means that no tip is shown, which gives an empty text.
    const auto showNext = [&] {
        tip->SetActive(false);
        tip->SetActive(true);
        return tip->FindChild("Slip")->IsActive() ? TextOf(*tip, "Number") : "";
    };
    EXPECT_EQ(showNext(), "") << "the story comes first";
    Data().lastStoryVariantIdx = GameData::StoryVariant::W02FirstPageIntroStory;
    // This is a place in the order of tips, not a tip's number: the one after place 13 is #17,
    // followed by #15, #6 and #10.
    Data().lastSeenTipIndex = 13;
    for (const char* title : {"Tip #17", "Tip #15", "Tip #6", "Tip #10"}) EXPECT_EQ(showNext(), title);
    Data().gameMode = GameData::GameMode::Hard;
    EXPECT_EQ(showNext(), "");
}

TEST_F(PopupsTest, AFirstWinShowsTheBeatenBossesAndLeadsToTheEndOfTheBook) {
    game.StartRun(1);
    Data().heroStats.winCount.at(Index(DamageSource::W02BossMain02)) = 1;
    UIKilledBossesComicUnlocked& screen = *Screens().uiComicUnlocked;
    screen.world = 1;
    screen.killedBoss = 4;
    screen.Object().SetActive(true);
    // Pressed as soon as the screen is open, when it must not count yet.
    game.Tap("Submit");
    game.Seconds(0.2f);
    ASSERT_TRUE(screen.Object().IsActive()) << "that press was too early";
    // Only the boss in slot 1 has a win. Its image has to lose the lock and play the stamp; its
    // neighbours stay locked and still.
    for (const size_t slot : {0u, 1u, 2u}) {
        EXPECT_EQ(screen.bossImagesList[slot]->FindChild("Locked")->IsActive(), slot != 1);
        EXPECT_EQ(screen.bossImagesList[slot]->GetComponent<Animator>()->IsIn("Stamp"), slot == 1);
    }
    game.Seconds(1.2f);
    Press("Submit");
    EXPECT_FALSE(screen.Object().IsActive());
    EXPECT_TRUE(Hud()->endWorldCutscene->IsActive());
}

TEST_F(PopupsTest, OnlyANewPlayerReadsTheIntro) {
    MenuScreens::GoTo(game, Panel::Main);
    // This marks a new player, for whom Submit on the title leads to the intro and not to the
    // desk.
    Data().difficultyPanelShown = false;
    Press("Submit", 3);
    ASSERT_TRUE(IsOpen(Panel::Intro));
    Press("Submit", 1);
    EXPECT_TRUE(IsOpen(Panel::Desk) && Screens().DeskPanel()->firstStartQuestion->IsActive());
    // The answers end with a Cancel and one more Submit, after which the desk has to be open at
    // once, without the intro.
    for (const char* action : {"Submit", "Submit", "Cancel", "Submit"}) Press(action, 1);
    EXPECT_TRUE(IsOpen(Panel::Desk));
}

TEST_F(PopupsTest, TheAttractModeEndsWithAButtonOrWithItsLastStill) {
    MenuScreens::GoTo(game, Panel::Main);
    const auto pressKey = [&](Key key = Key::X) {
        for (const bool isDown : {true, false}) {
            Hands::SetKey(key, isDown);
            game.Frames(2);
        }
    };
    MenuScreens::FromTitle(Panel::AttractMode)();
    pressKey();
    // The early key is ignored, and the mode is still running after 15 seconds. By 16.5 it has
    // ended by itself.
    game.Seconds(15);
    EXPECT_TRUE(IsOpen(Panel::AttractMode)) << "that press was too early";
    game.Seconds(1.5f);
    EXPECT_TRUE(IsOpen(Panel::Main));

    // In such a build the title starts the mode on its own when nobody touches it; 20 seconds are
    // enough.
    Data().BuildVersion()->isExpoBuild = true;
    game.Seconds(20);
    EXPECT_TRUE(IsOpen(Panel::AttractMode));
    for (const Key key : {Key::Escape, Key::Return}) {
        MenuScreens::FromTitle(Panel::AttractMode)();
        // Two frames pass before the key here, and the press ends the mode long before its last
        // still would.
        game.Frames(2);
        pressKey(key);
        game.Seconds(1);
        EXPECT_TRUE(IsOpen(Panel::Main)) << "the title must not act on that press";
    }
}

TEST_F(PopupsTest, AnEditionThatThanksOnQuittingQuitsFromTheThanks) {
    game.StartRun();
    // The object's presence beneath the UI root is what makes this an edition that thanks. Quit is
    // then held back until the thanks are answered.
    game.Put("ThanksOnQuitting", Vec2())->SetParent(Screens().Object());
    Engine::Quit();
    game.Seconds(1);
    ASSERT_FALSE(Engine::IsQuitting());
    const SceneObject& thanks = Screens().FindPanel("ThankYouForPlayingPanel")->Object();
    ASSERT_TRUE(thanks.IsActive());
    EXPECT_EQ(TextOf(thanks, "Text"), LocalizedText("ThankYouForPlayingPanel.ThanksMsg01"));
    // No difficulty has been completed, and the text shown is the general one, ThanksMsg01.
    EXPECT_EQ(Data().highestDifficultyCompleted, -1);
    Press("Submit");
    EXPECT_TRUE(Engine::IsQuitting());
}

TEST_F(PopupsTest, ARunIsStillStoredWhileItsPlayerIsThankedForQuitting) {
    game.StartRun();
    // Stored before quitting; opening the thanks must not remove the run, as the program may end
    // there without another save.
    Data().Store(true, false);
    game.Put("ThanksOnQuitting", Vec2())->SetParent(Screens().Object());
    Engine::Quit();
    game.Seconds(1);
    EXPECT_TRUE(game.ContinueRun()) << "the program was killed there";
}

TEST_F(PopupsTest, WhoCompletesTheGameIsThankedOnTheWayToTheDesk) {
    game.StartRun();
    Data().gameMode = GameData::GameMode::Hard;
    Data().difficultyPanelShown = true;
    Screens().endGameGameoverPanel->Object().SetActive(true);
    game.Seconds(0.5f);
    Press("Submit", 1.5f);
    const SceneObject& thanks = Screens().FindPanel("ThankYouForPlayingPanel")->Object();
    ASSERT_TRUE(thanks.IsActive());
    // The message depends on the mode: Hard gives the text ending in Mode2.
    EXPECT_EQ(TextOf(thanks, "Text"), LocalizedText("ThankYouForPlayingPanel.ThanksMsgMode2"));
    Press("Submit", 1);
    EXPECT_FALSE(thanks.IsActive());
    EXPECT_TRUE(IsOpen(Panel::Desk));
}

TEST_F(PopupsTest, WhoGoesBackFromTheIntroToTheTitleIsAlone) {
    MenuScreens::GoTo(game, Panel::Main);
    // A game for two is set up first, so that leaving the intro has something to undo.
    GameMaster::SetCoopActive(true, {}, false);
    MenuScreens::FromTitle(Panel::Intro)();
    game.Seconds(1);
    Press("Cancel", 1);
    EXPECT_TRUE(IsOpen(Panel::Main));
    EXPECT_FALSE(SessionData::FindInstance()->IsCoOp()) << "or no friend's game could be joined";
}

TEST_F(PopupsTest, AnAddressNeedsAnAtAndAPoint) {
    MenuScreens::GoTo(game, Panel::Main);
    MenuScreens::FromTitle(Panel::Newsletter)();
    game.Seconds(0.3f); // its button waits until the page has slid in
    const SceneObject& screen = *Menu().ScreenOf(Panel::Newsletter);
    const auto commentOn = [&](const char* typed) {
        Hands::Type(typed);
        game.Frames(2);
        Press("Submit");
        return TextOf(screen, "Comment");
    };
    // This address has an at sign but no point, so it is refused before anything is sent.
    EXPECT_EQ(commentOn("me@homeä"), LocalizedText("UINewsletterPanel.Invalid"));
    EXPECT_EQ(commentOn("\b.test"), LocalizedText("UINewsletterPanel.NotSent"));
    EXPECT_EQ(TextOf(screen, "Typed"), "me@home.test");
}
}
