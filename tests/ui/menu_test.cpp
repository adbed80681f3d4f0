/*
 * Leads a player through the menus, from the first screen by title and desk into a run and back,
 * with keys, pad, mouse or finger. Push and PointAt feed a device; Choose, GoBack and Accept build
 * on them, so one test body can serve all four, and OpenDesk, ReadFirstPage and StartRun chain
 * these into the way to a run. SetUp stops at the first screen, and OpenTitle goes on from there.
 * The waits between steps matter, since screens fade or slide in and input can be blocked
 * meanwhile. Results are read from MainMenu, the selection, Time, profile and session.
 */
#include "common/current.h"
#include "common/types/damage_info.h"
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/profile/storage_module.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/input/scripted_input.h"
#include "engine/render/renderer.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/selectable.h"
#include "engine/ui/ui_rect.h"
#include "expected_errors.h"
#include "game_bench.h"
#include "progression/tutorial.h"
#include "run_tools.h"
#include "ui/gameplay_tools.h"
#include "ui/panels/desk_panel.h"
#include "ui/panels/main_panel.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/panels/quit_panel.h"
#include "ui/popups/ui_killed_bosses_comic_unlocked.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"
#include "world/level.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>

namespace {
using Panel = MainMenu::Panel;

// The game in somebody's hands, from the logo on.
class MenuTest : public testing::Test {
protected:
    // The order carries meaning: what is below Mouse moves a selection and confirms it, Mouse and
    // Finger point at places, and the helpers compare with < and >=. DeskDeviceTest makes devices
    // from the numbers 0 to 3.
    enum Device { Keys, Pad, Mouse, Finger };

    GameBench game;
    // Push uses it without asking, so it has to be made before Pad is passed to a helper. Setting
    // it to null takes the pad away again.
    std::unique_ptr<ScriptedPad> pad;

    void SetUp() override {
        game.Start();
        ASSERT_TRUE(game.Until([] { return UIRoot::Get() && !FindObject("LoadingScreen"); }, 20));
        GameData::FindInstance()->difficultyPanelShown = true;
        game.Seconds(0.3f);
    }
    void OpenTitle() {
        game.Press("Submit");
        game.Seconds(0.4f);
    }

    static MainMenu& Menu() { return *UIRoot::Get()->MainMenu(); }
    static Ref<SceneObject> Screen(Panel panel) { return Menu().ScreenOf(panel); }
    // Both halves are needed: a screen can be active behind the current one, as the list of
    // lobbies is in the test of the pause.
    static bool IsOpen(Panel panel) { return Screen(panel)->IsActive() && Menu().currentPanel == panel; }
    static Ref<SceneObject> ButtonIn(Panel panel, const char* name) { return Screen(panel)->FindChild(name); }
    static Ref<SceneObject> Selected() { return EventSystem::Current()->Selected(); }

    // Takes the key and the pad's element together and uses the one that fits the device; the
    // other may be empty. Two frames with it down and two with it up make each call a press of its
    // own.
    void Push(Device device, Key key, const char* element) {
        if (device == Keys) Hands::SetKey(key, true);
        if (device == Pad) pad->Set(element, 1);
        game.Frames(2);
        if (device == Keys) Hands::SetKey(key, false);
        if (device == Pad) pad->Set(element, 0);
        game.Frames(2);
    }
    // Any device but Mouse is taken for a finger. The mouse is moved two frames before its button
    // goes down, so the widget below can notice the pointer first.
    void PointAt(Device device, Vec2 place) {
        if (device == Mouse) Hands::MoveMouse(place);
        game.Frames(2);
        device == Mouse ? Hands::SetMouse(0, true) : Hands::Touch(1, Hands::Finger::Down, place);
        game.Frames(2);
        device == Mouse ? Hands::SetMouse(0, false) : Hands::Touch(1, Hands::Finger::Up, place);
        game.Frames(2);
    }
    void Choose(Device device, const Ref<SceneObject>& button) {
        game.Read();
        // Pointers go straight to the middle of the button. Keys and pads step down until it is
        // selected; after 12 steps without success whatever is selected gets confirmed, and the
        // caller's next check has to notice.
        if (device >= Mouse) return PointAt(device, button->GetComponent<UiRect>()->Bounds().Center());
        for (int steps = 0; Selected() != button && steps < 12; ++steps) {
            if (device == Keys) Push(device, Key::Down, "");
            if (device == Pad) Push(device, Key::None, "D-Pad Down");
        }
        Push(device, Key::Return, "A");
    }
    void GoBack(Device device) {
        if (device < Mouse) return Push(device, Key::Escape, "B");
        game.Seconds(0.1f);
        PointAt(device, Menu().buttons->LeftButtons.at(0)->GetComponent<UiRect>()->Bounds().Center());
    }
    // Submit with keys and pads, a click on `widget` with pointers.
    void Accept(Device device, const Ref<SceneObject>& widget) {
        device < Mouse ? Push(device, Key::Return, "A") : Choose(device, widget);
    }
    // An ASSERT leaves just the helper it stands in, so callers wrap this and StartRun in
    // ASSERT_NO_FATAL_FAILURE to stop as well.
    void OpenDesk(Device device) {
        Choose(device, ButtonIn(Panel::Main, "Play"));
        game.Seconds(0.6f);
        ASSERT_TRUE(IsOpen(Panel::Desk));
    }
    // Expects the page to be open already and waits for the prompt that allows going on. While the
    // prompt waits, time stands still, so the pause here is counted in frames; afterwards both the
    // screen and the whole menu have to be gone.
    void ReadFirstPage(Device device) {
        const Ref<SceneObject> prompt = Menu().buttons->RightButtons.at(0);
        ASSERT_TRUE(Screen(Panel::PlayGame)->IsActive());
        ASSERT_TRUE(game.Until([&] { return prompt->IsActive(); }, 30));
        game.Frames(5);
        EXPECT_EQ(Time::Scale(), 0);
        Accept(device, prompt);
        ASSERT_TRUE(game.Until([] { return !Screen(Panel::PlayGame)->IsActive(); }, 2));
        EXPECT_FALSE(Menu().Object().IsActive());
        EXPECT_TRUE(GameBench::IsPagePlayed());
    }
    void StartRun(Device device) {
        ASSERT_NO_FATAL_FAILURE(OpenDesk(device));
        Accept(device, ButtonIn(Panel::Desk, "Comics"));
        game.Frames(3);
        ReadFirstPage(device);
    }
    void Pause() {
        game.Press("Pause");
        game.Seconds(0.3f);
    }
};

TEST_F(MenuTest, EveryDeviceLeadsFromTheFirstPressThroughAllScreensAndBack) {
    for (Device device : {Keys, Pad, Mouse, Finger}) {
        SCOPED_TRACE(device);
        if (device == Pad) pad = std::make_unique<ScriptedPad>();
        game.Frames(5);
        Menu().GoToPanel(Panel::PressStart);
        game.Seconds(0.3f);
        ASSERT_TRUE(IsOpen(Panel::PressStart));
        EXPECT_FALSE(Screen(Panel::Main)->IsActive());
        device < Mouse ? Push(device, Key::Return, "A") : PointAt(device, {640, 360});
        game.Seconds(0.4f);
        ASSERT_TRUE(IsOpen(Panel::Main));
        EXPECT_FALSE(Screen(Panel::PressStart)->IsActive());
        EXPECT_TRUE(Selected());

        Ref<MainPanel> title = UIRoot::Get()->MainPanel();
        // The first two rows, for continuing and playing, lead towards a run and are covered by
        // other tests. screens runs parallel to buttons, and a row without a screen has to be
        // hidden.
        for (size_t i = 2; i < title->buttons.size(); ++i) {
            Ref<SceneObject> button = title->buttons[i]->Object();
            EXPECT_EQ(button->IsActive(), bool(Screen(title->screens.at(i)))) << button->name;
            if (!button->IsActive()) continue;
            Choose(device, button);
            game.Seconds(0.5f);
            const bool movesButtons = device == Finger && title->screens[i] == Panel::Controls;
            ASSERT_TRUE(IsOpen(movesButtons ? Panel::ControlCustomization : title->screens[i])) << button->name;
            EXPECT_FALSE(title->Object().IsActive());
            // The list of online games can be left once the server has answered, which takes real time.
            for (int tries = 0; tries < 500 && !IsOpen(Panel::Main); ++tries) {
                // Sleeps for real, since game time alone does not bring the answer; 500 tries of
                // 20 ms bound the sleeping at ten seconds.
                std::this_thread::sleep_for(std::chrono::milliseconds(20));
                GoBack(device);
                game.Seconds(0.4f);
            }
            ASSERT_TRUE(IsOpen(Panel::Main)) << button->name;
        }
        pad = nullptr;
    }
}

TEST_F(MenuTest, ThePictureOfMouseAndKeysComesAndGoesOnce) {
    Ref<SceneObject> note = Screen(Panel::PressStart)->FindChild("Hands");
    Ref<Image> picture = note->GetComponentInChildren<Image>();
    // Counting begins when the picture is half visible on its way in. One second later it is full,
    // after another it is half gone, and 0.6 seconds on it has disappeared.
    game.Until([&] { return picture->color.a >= 0.5f; });
    for (float alpha : {1.f, 0.5f}) { // in the middle, and when it goes
        game.Seconds(1);
        EXPECT_NEAR(picture->color.a, alpha, 0.05f);
    }
    game.Seconds(0.6f);
    EXPECT_FALSE(note->IsActive());
    EXPECT_TRUE(IsOpen(Panel::PressStart));
}

TEST_F(MenuTest, OnlyAMovedMouseTakesTheSelection) {
    OpenTitle();
    Ref<SceneObject> button = ButtonIn(Panel::Main, "Options");
    const Vec2 place = button->GetComponent<UiRect>()->Bounds().Center(); // on the options a line lies there
    for (Device device : {Mouse, Finger}) {
        SCOPED_TRACE(device);
        PointAt(device, place);
        game.Seconds(0.5f);
        ASSERT_TRUE(IsOpen(Panel::Options));
        EXPECT_EQ(Selected()->name, "Language");
        // The pointer still rests on a line of the options, yet the selection has to follow the
        // keys until the mouse moves.
        for (int tab = 0; tab < 4; ++tab) Push(Keys, Key::E, "");
        EXPECT_EQ(Selected()->name, "PadAssistConsole");
        // The offset differs per device, 5 for Mouse and 6 for Finger. With one value the second
        // pass would put the mouse where it already is, and nothing would move.
        Hands::MoveMouse(place + Vec2(3 + float(device), 0));
        game.Frames(2);
        EXPECT_NE(Selected()->name, "PadAssistConsole");

        GoBack(Keys);
        game.Seconds(0.3f);
        EXPECT_EQ(Selected(), button); // the row that led away
    }
}

TEST_F(MenuTest, BackSelectsTheRowThatLedAway) {
    OpenTitle();
    for (const char* row : {"Options", "Controls"}) {
        Choose(Keys, ButtonIn(Panel::Main, row));
        game.Seconds(0.3f);
        GoBack(Keys);
        EXPECT_EQ(Selected(), ButtonIn(Panel::Main, row)) << row;
    }
}

TEST_F(MenuTest, NoButtonTurnsGreyWhileItsQuestionSlidesIn) {
    OpenTitle();
    game.Press("Cancel");
    const Ref<Button> yes = ButtonIn(Panel::Quit, "Yes")->GetComponent<Button>();
    bool wasLocked = false;
    for (int frame = 0; frame < 30; ++frame) {
        game.Frames(1);
        // Shows that the button really was locked for a while; otherwise the check for the grey
        // state would pass without meaning anything.
        wasLocked |= !yes->IsInteractable();
        for (const char* name : {"Yes", "No"})
            EXPECT_FALSE(ButtonIn(Panel::Quit, name)->GetComponent<Animator>()->IsIn("Disabled")) << name << frame;
    }
    EXPECT_TRUE(wasLocked);
    EXPECT_TRUE(yes->IsInteractable());
}

TEST_F(MenuTest, NoMeansNoAndYesEndsTheGame) {
    OpenTitle();
    game.Press("Cancel");
    game.Seconds(0.4f);
    ASSERT_TRUE(IsOpen(Panel::Quit));
    Choose(Keys, ButtonIn(Panel::Quit, "No"));
    game.Seconds(0.3f);
    ASSERT_TRUE(IsOpen(Panel::Main));
    EXPECT_FALSE(Engine::IsQuitting());
    game.Press("Cancel");
    game.Seconds(0.4f);
    Choose(Keys, ButtonIn(Panel::Quit, "Yes"));
    EXPECT_TRUE(Engine::IsQuitting());
}

TEST_F(MenuTest, NothingElseHappensWhilePlayTurnsThePage) {
    OpenTitle();
    game.Press("Submit");
    game.Frames(2);
    // The presses below have to fall into the time in which input is blocked, otherwise Cancel
    // could open the question and Submit the comic.
    ASSERT_TRUE(GameOptions::FindInstance()->blockInput);
    for (int i = 0; i < 3; ++i) {
        game.Press("Cancel");
        game.Press("Submit");
        game.Frames(2);
    }
    EXPECT_FALSE(Screen(Panel::Quit)->IsActive());
    game.Seconds(1);
    EXPECT_TRUE(IsOpen(Panel::Desk));
    EXPECT_FALSE(Screen(Panel::PlayGame)->IsActive());
    EXPECT_FALSE(GameOptions::FindInstance()->blockInput);
    EXPECT_FALSE(UIRoot::Get()->GUIFade->Object().Parent()->IsActive());
}

TEST_F(MenuTest, APauseEndsInTheGameOrOnTheTitle) {
    OpenTitle();
    ASSERT_NO_FATAL_FAILURE(StartRun(Keys));
    // With a screen left active behind the pause, closing the pause still has to shut the whole
    // menu object and not uncover that screen.
    Menu().ScreenOf(Panel::LobbiesList)->SetActive(true); // a friend's run has begun behind it
    for (const char* action : {"Pause", "Cancel"}) {      // each of them closes it
        game.Press("Pause");
        game.Seconds(0.3f);
        ASSERT_TRUE(IsOpen(Panel::Pause)) << action;
        EXPECT_EQ(Time::Delta(), 0);
        game.Press(action);
        game.Frames(3);
        EXPECT_FALSE(Menu().Object().IsActive()) << action;
        EXPECT_NE(Time::Delta(), 0);
    }

    game.Press("Pause");
    game.Seconds(0.3f);
    Choose(Keys, ButtonIn(Panel::Pause, "Quit"));
    game.Seconds(0.3f);
    ASSERT_TRUE(IsOpen(Panel::LoseProgress));
    GoBack(Keys);
    game.Seconds(0.3f);
    ASSERT_TRUE(IsOpen(Panel::Pause));
    Choose(Keys, ButtonIn(Panel::Pause, "Quit"));
    game.Seconds(0.3f);
    Choose(Keys, ButtonIn(Panel::LoseProgress, "Yes"));
    GoBack(Keys); // comes too late
    game.Seconds(1);
    EXPECT_EQ(Scenes::Active().name, "MainMenu");
    EXPECT_TRUE(IsOpen(Panel::Main));
    EXPECT_FALSE(Screen(Panel::Pause)->IsActive() || Screen(Panel::LoseProgress)->IsActive());
    EXPECT_TRUE(Selected());
    EXPECT_EQ(Time::Scale(), 1);
}

// Gives each device a game of its own, started by SetUp. The range has to match the values of
// Device, from 0 for Keys to 3 for Finger.
class DeskDeviceTest : public MenuTest, public testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(KeysPadMouseFinger, DeskDeviceTest, testing::Range(0, 4));

TEST_P(DeskDeviceTest, TheDeskIsLeftAndEnteredAndLeadsIntoARun) {
    const Device device = Device(GetParam());
    if (device == Pad) pad = std::make_unique<ScriptedPad>();
    game.Frames(5);
    device < Mouse ? Push(device, Key::Return, "A") : PointAt(device, {640, 360});
    game.Seconds(0.4f);
    ASSERT_NO_FATAL_FAILURE(OpenDesk(device));
    const DeskPanel& desk = *UIRoot::Get()->DeskPanel();
    device < Mouse ? Push(device, Key::Left, "D-Pad Left") : Choose(device, desk.arrows[0]);
    EXPECT_EQ(desk.activePage, DeskPanel::ActivePage::Handbook);
    game.Seconds(0.4f);
    GoBack(device);
    game.Seconds(0.6f);
    ASSERT_TRUE(IsOpen(Panel::Main));
    ASSERT_NO_FATAL_FAILURE(StartRun(device));
    EXPECT_FALSE(FindObject("PlayerPuppet"));
}

TEST_F(MenuTest, ComicsAreUnlockedByMainBossesAndGameMode) {
    using enum GameData::GameMode;
    using Story = GameData::StoryVariant;
    // Four swaps follow the first look, so offered has five places. With {3, 0, 0} in Normal mode
    // comics 0 and 1 are open, 2 and 3 locked, and the fifth place is comic 0 again: 01--0. After
    // the epilogue in Normal mode comic 4 is the sole offer, hence 44444.
    const struct {
        GameData::GameMode mode;
        std::array<int, 3> beaten; // main bosses of each book
        std::string offered;       // while swapping: the comic's number, or - for a locked one
        Story story = Story::Tutorial;
    } cases[] = {{Normal, {2, 0, 0}, "0---0"},
                 {Normal, {3, 0, 0}, "01--0"},
                 {Easy, {3, 3, 3}, "01230"},
                 {Hard, {3, 3, 3}, "0---0"},
                 {TimeShift, {3, 3, 0}, "01--0"},
                 {RhythmBased, {3, 3, 3}, "012-0"},
                 {Normal, {3, 3, 3}, "44444", Story::EpilogueKilledVampire},
                 {Hard, {3, 3, 3}, "0---0", Story::EpilogueKilledVampire}};
    OpenTitle();
    GameData& data = *GameData::FindInstance();
    DeskPanel& desk = *UIRoot::Get()->DeskPanel();
    for (const auto& c : cases) {
        data.gameMode = c.mode;
        data.lastStoryVariantIdx = c.story;
        // Writes all nine counts in each case, so nothing remains of the one before. With beaten
        // at 2 the comparison gives 1, 1 and 0 for the three bosses.
        for (int book = 1; book <= 3; ++book)
            for (int boss = 1; boss <= 3; ++boss)
                data.heroStats.winCount.at(Index(DamageInfo::GetMainBossDamageSource(book, boss))) =
                    boss <= c.beaten[size_t(book - 1)];
        Menu().GoToPanel(Panel::Desk, Panel::Main, Screen(Panel::Main));
        std::string offered;
        for (int i = 0; i < 5; ++i) {
            if (i > 0) game.Press("MenuAdditionalAction");
            game.Frames(2);
            offered += desk.comicsList.at(size_t(desk.iComic)).isUnlocked ? char('0' + desk.iComic) : '-';
        }
        EXPECT_EQ(offered, c.offered) << NameOf(c.mode);
        desk.Object().SetActive(false);
    }
}

TEST_F(MenuTest, TheTitlesPictureReachesTheEdgesOfTheWidestScreen) {
    constexpr int kWidth = 2560, kHeight = 720;
    OpenTitle();
    Renderer::SetScreen(kWidth, kHeight, false);
    game.Frames(3);
    const std::vector<uint8_t> picture = Renderer::TakePicture();
    // One colour down a whole column would mean a bare strip at the side, so each column has to
    // show at least two.
    for (const int x : {30, kWidth - 30}) { // inside the frame
        std::set<std::array<uint8_t, 3>> colors;
        for (int y = 60; y < kHeight - 60; ++y) {
            const uint8_t* pixel = &picture.at(size_t(y * kWidth + x) * 4);
            colors.insert({pixel[0], pixel[1], pixel[2]});
        }
        EXPECT_GT(colors.size(), 1) << x;
    }
}

TEST_F(MenuTest, AClickedPromptDoesNotKeepTheKeysFromTheTitle) {
    OpenTitle();
    Choose(Keys, ButtonIn(Panel::Main, "Controls"));
    game.Seconds(0.6f);
    ASSERT_TRUE(IsOpen(Panel::Controls));
    // The click can leave the selection on the prompt, which lies outside the title's screen.
    // After both ways back a press of Down has to find a row of the title all the same.
    Choose(Mouse, Menu().buttons->RightButtons.at(0));
    for (int i = 0; i < 2; ++i) { // from the question, and from the controls
        game.Seconds(0.6f);
        GoBack(Keys);
    }
    game.Seconds(0.6f);
    ASSERT_TRUE(IsOpen(Panel::Main));
    Push(Keys, Key::Down, "");
    ASSERT_TRUE(Selected());
    EXPECT_TRUE(Selected()->IsBelow(*Screen(Panel::Main)));
}

TEST_F(MenuTest, NoBossIsNamedToTwoWhoseModeIsForOne) {
    OpenTitle();
    GameData::FindInstance()->gameMode = GameData::GameMode::TimeShift;
    GameMaster::SetCoopActive(true, nullptr, false);
    Menu().GoToPanel(Panel::Desk, Panel::Main, Screen(Panel::Main));
    const DeskPanel& desk = *UIRoot::Get()->DeskPanel();
    game.Seconds(0.6f);
    // For two in this mode even the first comic is locked, so Submit must neither open it nor name
    // a boss to beat.
    ASSERT_FALSE(desk.comicsList[0].isUnlocked);
    game.Press("Submit");
    game.Frames(3);
    EXPECT_FALSE(UIRoot::Get()->uiComicUnlocked->Object().IsActive());
    EXPECT_TRUE(desk.isOnTop);
}

TEST_F(MenuTest, TheComicThatIsChosenOpensAlsoIfSomebodySwapsItInThatMoment) {
    for (const bool isClicked : {true, false}) { // or chosen by a key, and swapped by a click
        OpenTitle();
        ASSERT_NO_FATAL_FAILURE(OpenDesk(Mouse));
        const SceneObject& clicked = isClicked ? *ButtonIn(Panel::Desk, "Comics") : *Menu().buttons->RightButtons.at(0);
        Hands::MoveMouse(clicked.GetComponent<UiRect>()->Bounds().Center());
        Hands::SetMouse(0, true);
        game.Frames(2);
        // The mouse button is down while the other input arrives. In the first pass the click
        // chooses and the key swaps; in the second Submit gets one frame more before the release
        // swaps. The first comic has to open in both.
        game.Tap(isClicked ? "MenuAdditionalAction" : "Submit");
        if (!isClicked) game.Frames(1);
        Hands::SetMouse(0, false);
        game.Frames(3);
        EXPECT_TRUE(Screen(Panel::PlayGame)->IsActive());
        EXPECT_EQ(UIRoot::Get()->DeskPanel()->iComic, 0) << "the next one is locked";
        // The second pass needs a game at its first screen again, as SetUp leaves it.
        game.Restart();
        SetUp();
    }
}

TEST_F(MenuTest, TwoWhoHaveChosenAComicStayTwo) {
    OpenTitle();
    GameMaster::SetCoopActive(true, nullptr, false);
    Menu().GoToPanel(Panel::Desk, Panel::Main, Screen(Panel::Main));
    game.Seconds(0.6f);
    game.Press("Submit");
    game.Frames(1);
    game.Press("Cancel"); // too late
    game.Seconds(1);
    EXPECT_TRUE(Screen(Panel::PlayGame)->IsActive());
    EXPECT_TRUE(SessionData::FindInstance()->IsCoOp());
}

TEST_F(MenuTest, WhoOnlyClicksGetsIntoTheTutorial) {
    // Has to be set before the run begins. With the tutorial a second page, the opening, follows
    // the first, and time stands still on both.
    Tutorial::isLeftOut = false;
    OpenTitle();
    ASSERT_NO_FATAL_FAILURE(OpenDesk(Mouse));
    Accept(Mouse, ButtonIn(Panel::Desk, "Comics"));
    const Ref<SceneObject> prompt = Menu().buttons->RightButtons.at(0), opening = UIRoot::Get()->introPanelTutorial;
    for (const bool isOpening : {false, true}) {
        ASSERT_TRUE(game.Until([&] { return prompt->IsActive() && opening->IsActive() == isOpening; }, 30));
        game.Frames(5);
        EXPECT_EQ(Time::Scale(), 0);
        Accept(Mouse, prompt);
    }
    EXPECT_TRUE(game.Until([&] { return !opening->IsActive() && Time::Scale() == 1; }, 2));
}

TEST_F(MenuTest, ThePauseSaysWhyTheRunCannotBeSaved) {
    OpenTitle();
    ASSERT_NO_FATAL_FAILURE(StartRun(Keys));
    const PauseMenuPanel& menu = *UIRoot::Get()->PauseMenuPanel();
    for (const bool isShut : {false, true}) {
        // Set before the pause is opened, and the pause is closed at the end of the pass, so that
        // it opens once with each state of the room.
        CurrentRoom()->hasBlockedEnterances = isShut;
        Pause();
        EXPECT_EQ(menu.saveAndQuitButton->interactable, !isShut);
        EXPECT_EQ(menu.whyNotSaved->Object().IsActive(), isShut);
        game.Press("Pause");
        game.Frames(3);
    }
}

TEST_F(MenuTest, ARunSurvivesTheOptionsAndIsContinuedAfterSaveAndQuit) {
    OpenTitle();
    ASSERT_NO_FATAL_FAILURE(StartRun(Keys));
    GameData::FindInstance()->Store(true, true);
    Pause();
    Choose(Keys, ButtonIn(Panel::Pause, "Options"));
    game.Seconds(0.3f);
    GoBack(Keys);
    StorageModule& storage = StorageModule::Get();
    // Work still under way has to end before the data is read back, and the second Finish does the
    // same for the reading.
    storage.Finish();
    storage.LoadData();
    storage.Finish();
    EXPECT_NE(storage.storageData.GetStringValue("WorldString", ""), "");

    // Changed after the run was stored, so finding 77 at the end proves that SaveAndQuit stored it
    // once more.
    SessionData::FindInstance()->goldenInk = 77;
    game.Seconds(0.3f);
    Choose(Keys, ButtonIn(Panel::Pause, "SaveAndQuit"));
    game.Seconds(0.3f);
    Choose(Keys, ButtonIn(Panel::Quit, "Yes"));
    game.Seconds(1.5f);
    ASSERT_TRUE(IsOpen(Panel::Main));
    Choose(Keys, ButtonIn(Panel::Main, "Continue"));
    ASSERT_NO_FATAL_FAILURE(ReadFirstPage(Keys));
    EXPECT_EQ(SessionData::FindInstance()->goldenInk, 77);
}

TEST_F(MenuTest, RestartingFromThePauseTurnsInkIntoLevelsAndBeginsANewRun) {
    OpenTitle();
    ASSERT_NO_FATAL_FAILURE(StartRun(Keys));
    GameData& data = *GameData::FindInstance();
    const int level = data.playerHeroLevel();
    // Pays for one level and leaves 7, as the cost is taken from cost + 7. The golden ink belongs
    // to the session and falls to 0 with the new run.
    data.ink() = data.getCurrentLevelUpCost() + 7;
    SessionData::FindInstance()->goldenInk = 77;
    Pause();
    Choose(Keys, ButtonIn(Panel::Pause, "Restart"));
    game.Seconds(0.3f);
    ASSERT_TRUE(IsOpen(Panel::Confirm));
    Push(Keys, Key::Return, "");
    game.Seconds(0.5f);
    RunTools::PressOnToNextPage(game);
    EXPECT_FALSE(Menu().Object().IsActive());
    EXPECT_EQ(data.playerHeroLevel(), level + 1);
    EXPECT_EQ(data.ink(), 7);
    EXPECT_EQ(SessionData::FindInstance()->goldenInk, 0);
}

TEST_F(MenuTest, AFadeThatIsCutShortUncoversTheScreen) {
    OpenTitle();
    Ref<SceneObject> overlay = UIRoot::Get()->GUIFade->Object().Parent();
    // Starts the fade by hand, to cut it off in the middle by deactivating the menu. The cover and
    // the block on input have to go even so, and a second fade afterwards has to run to its end.
    Menu().StartRoutine(Menu().GuiFadeGotoPanelAnimation(Panel::Quit, Panel::Main, Screen(Panel::Main)));
    game.Frames(3);
    ASSERT_TRUE(overlay->IsActive());
    Menu().Object().SetActive(false);
    game.Frames(1);
    EXPECT_FALSE(overlay->IsActive());
    EXPECT_FALSE(GameOptions::FindInstance()->blockInput);
    Menu().Object().SetActive(true);
    game.Frames(1);
    Menu().StartRoutine(Menu().GuiFadeGotoPanelAnimation(Panel::Quit, Panel::Main, Screen(Panel::Main)));
    game.Seconds(1);
    EXPECT_TRUE(IsOpen(Panel::Quit));
}

TEST_F(MenuTest, AStoredRunIsOfferedAndAskedForBeforeItIsLost) {
    OpenTitle();
    Ref<MainPanel> title = UIRoot::Get()->MainPanel();
    Ref<GameData> profile = GameData::FindInstance();
    title->buttons[0]->Object().SetActive(true); // as it stands in the content
    title->Opened();
    EXPECT_FALSE(title->buttons[0]->Object().IsActive()); // in the first picture already
    // All four parts are filled, and the title has to notice on its own within two frames and link
    // the row for playing up to the one for continuing.
    profile->jsonSavedWorld = profile->jsonSavedPlayer1 = profile->jsonSavedSession = profile->jsonSavedGameData = "{}";
    game.Frames(2);
    EXPECT_TRUE(title->buttons[0]->Object().IsActive());
    EXPECT_EQ(title->buttons[1]->up, title->buttons[0]);

    title->buttons[1]->Select();
    // The first press opens the question; the others come about 0.4 seconds apart and must not
    // answer it by accident.
    for (int presses = 0; presses < 6; ++presses) {
        Push(Keys, Key::Return, "");
        game.Seconds(0.4f);
    }
    ASSERT_TRUE(IsOpen(Panel::LoseProgress)) << "only a press after a pause answers";
    UIRoot::Get()->LoseProgressPanel()->NoButton();
    game.Frames(2);
    ASSERT_TRUE(IsOpen(Panel::Main));
    EXPECT_TRUE(GameData::canContinueLastGame);

    title->PlayButton();
    const ExpectedErrors errors{"the stored run"}; // this run has no heroes
    UIRoot::Get()->LoseProgressPanel()->YesButton();
    EXPECT_FALSE(GameData::canContinueLastGame);
    EXPECT_TRUE(profile->jsonSavedWorld.empty());
    EXPECT_TRUE(game.Until([] { return IsOpen(Panel::Desk); }, 3));
}

// The click could not turn the page once more: its screen would close, and no other one would open.
TEST_F(MenuTest, NoClickCountsWhileThePageTurns) {
    OpenTitle();
    // Turns a page with nothing to do behind it, so the click on Options falls into the turning.
    // After a second the same click has to work.
    UIRoot::Get()->StartRoutine(GameplayTools::FadeOutAndInvokeMethod([] {}, {}));
    Choose(Mouse, ButtonIn(Panel::Main, "Options"));
    game.Seconds(1);
    EXPECT_TRUE(IsOpen(Panel::Main));
    Choose(Mouse, ButtonIn(Panel::Main, "Options"));
    EXPECT_TRUE(IsOpen(Panel::Options));
}

TEST_F(MenuTest, ScreensWorkWithoutAnEventSystem) {
    // From here on there is no current event system to hold a selection, and the helpers that set
    // one have to do without it.
    GameMaster::gm->inputEventSystem->SetActive(false);
    ASSERT_FALSE(EventSystem::Current());
    Menu().GoToPanel(Panel::Quit, Panel::Main, Screen(Panel::Main));
    UIRoot::ActivateDefaultButtonIfNeeded(ButtonIn(Panel::Quit, "No"));
    GameplayTools::HighlightFirstButton(Screen(Panel::Quit));
    game.Frames(3);
    EXPECT_TRUE(Screen(Panel::Quit)->IsActive());
    EXPECT_FALSE(UIRoot::Get()->previouslySelectedObject);
}
}
