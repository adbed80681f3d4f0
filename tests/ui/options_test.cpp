/*
 * Drives the options page of a running game with scripted keys, mouse, touches and pads, then
 * checks the settings, the shown texts and the current panel. The fixture starts the game, waits
 * for the menu and opens the page; its helpers bring a row's page to the front before a test
 * clicks or steps that row. Tests of what is stored leave the page first, call Restart, and then
 * read the values through accessors that look up the live object anew. Some state, such as the
 * language, is static and must be put back for the next test.
 */
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/settings/screen_settings.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "engine/data/preferences.h"
#include "engine/data/texts.h"
#include "engine/input/scripted_input.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "engine/ui/toggle.h"
#include "game_bench.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "presentation/devices/android_input.h"
#include "presentation/sound/music_manager.h"
#include "ui/options/option.h"
#include "ui/options/options_panel.h"
#include "ui/options/options_row.h"
#include "ui/panels/confirm_panel.h"
#include "ui/popups/overlay_popup.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

#include <gtest/gtest.h>

namespace {
using Panel = MainMenu::Panel;

// The accessors ask UIRoot::Get() at each call instead of keeping a reference, so the same helpers
// serve before and after a Restart. Whatever a test has kept from before a Restart has to be
// looked up again.
class OptionsPageTest : public testing::Test {
protected:
    GameBench game;

    // The order matters: Open needs the main menu, which is there only once WaitForMenu has seen
    // the loading screen go.
    void SetUp() override {
        game.Start();
        WaitForMenu();
        Open();
    }
    // Polls until a UIRoot exists and no LoadingScreen is found, then presses Submit once, with
    // pauses before and after it for the menu to settle. It is needed again after each Restart
    // that goes on to use the menu.
    void WaitForMenu() {
        ASSERT_TRUE(game.Until([] { return UIRoot::Get() && !FindObject("LoadingScreen"); }, 20));
        game.Seconds(0.3f);
        game.Press("Submit");
        game.Seconds(0.4f);
    }
    // Texts keeps the language statically, so it would outlive this test's game, and the next test
    // would compare English texts with another language.
    void TearDown() override { Texts::SetLanguage("en"); }

    void Open() {
        // Main is passed as the panel to return to. The page remembers it as formerPanel, and rows
        // may depend on it: coming from Panel::Pause, the erasing rows cannot be used.
        Menu().GoToPanel(Panel::Options, Panel::Main, Menu().ScreenOf(Panel::Main));
        game.Seconds(0.3f);
    }
    static MainMenu& Menu() { return *UIRoot::Get()->MainMenu(); }
    static OptionsPanel& Options() { return *UIRoot::Get()->OptionsPanel(); }
    static Ref<OptionsRow> Row(const std::string& name) {
        return Options().Object().FindChild(name)->GetComponent<OptionsRow>();
    }
    // Finds a row and makes it visible whichever page it is on, since a click goes to a place on
    // the screen and needs the row to be there. The row's parent object is taken for its page.
    static Ref<OptionsRow> ShownRow(const std::string& name) {
        Ref<OptionsRow> row = Row(name);
        Ref<SceneObject> page = row->Object().Parent();
        // The stream page is opened by its own call before the tabs are searched for a match.
        if (page == Options().streamSubmenu) Options().ActiveStreamSubmenu();
        // Tabs and pages are parallel lists: the tab at index i shows contentFragments[i].
        // Switching the tab on, rather than the page, also turns the other pages off.
        for (size_t i = 0; i < Options().contentFragments.size(); ++i)
            if (Options().contentFragments[i] == page) Options().toggleTabs[i]->SetOn(true);
        // A row can be inactive by itself even when its page is shown.
        row->Object().SetActive(true);
        return row;
    }
    // Moving, pressing and releasing get two frames each, so that the game runs with every state
    // of the mouse before the next one replaces it.
    void ClickAt(Vec2 place) {
        Hands::MoveMouse(place);
        game.Frames(2);
        Hands::SetMouse(0, true);
        game.Frames(2);
        Hands::SetMouse(0, false);
        game.Frames(2);
    }
    void Click(const Ref<SceneObject>& widget) { ClickAt(widget->GetComponent<UiRect>()->Bounds().Center()); }
    static std::string TextOf(const char* name) { return Row(name)->label->canvasTextObject->text; }
};

// Looked up at each call, so the functions in the table below can still be used after a Restart.
GameOptions& Settings() {
    return *GameOptions::FindInstance();
}
using Sharing = GameData::StatsSharingFlag;

// Keys go to the right, a click on the arrow or the switch goes back, and keys again.
TEST_F(OptionsPageTest, EveryRowChangesItsValueAtOnceAndForGood) {
    // Each case names a row, its value when the test begins and the value one step to the right.
    // Bools and enums are read as floats to share one table. A step may go around:
    // PadAssistConsole goes from 4 to 0, and the click on its arrow brings it back to 4. Shown
    // texts need not equal the value: a CrosshairSize of 0.5 reads "100%" and 0.55 reads "110%".
    struct {
        const char* name;
        // A function and not a copy, as it is read after each step and once more after the
        // restart.
        std::function<float()> value;
        float before, after;
        const char *textBefore = "", *textAfter = ""; // none for switches
    } cases[] = {
        {"DamageNumber", [] { return Settings().toogleHitNumber; }, 1, 0},
        {"CameraShake", [] { return Settings().cameraShakeModifier; }, 0.5f, 0.6f, "50%", "60%"},
        {"NoBlood", [] { return GameOptions::noBloodMode; }, 0, 1},
        {"RuntimeCounter", [] { return Settings().showRuntimeCounter; }, 0, 1},
        {"SoundVolume", [] { return Settings().userSoundModifier; }, 0.7f, 0.8f, "70%", "80%"},
        {"MusicVolume", [] { return GameMaster::gm->musicManager->userMusicVolume; }, 0.7f, 0.8f, "70%", "80%"},
        {"KeepMusicWhileMinimized", [] { return GameOptions::keepMusicWhileMinimized; }, 0, 1},
        {"PadAssistConsole", [] { return float(Settings().aimAssistMode); }, 4, 0, "Full", "High"},
        {"AutoFireConsole", [] { return Settings().autoFireEnabled; }, 1, 0},
        {"WallAssist", [] { return Settings().wallAssistEnabled; }, 1, 0},
        {"AutoJumpDown", [] { return Settings().autoJumpDownEnabled; }, 1, 0},
        {"GamepadLeftStickJumpConsole", [] { return Settings().leftStickJumpEnabled; }, 0, 1},
        {"LeftStickMap", [] { return Settings().leftStickMapEnabled; }, 1, 0},
        {"Vibrations", [] { return float(Settings().vibrationsLevel); }, 0, 1, "High", "Low"},
        {"CrosshairType", [] { return float(Settings().crosshairType); }, 0, 1, "01", "02"},
        {"CrosshairSize", [] { return Settings().sizeOfCrosshair; }, 0.5f, 0.55f, "100%", "110%"},
        {"CrosshairColor", [] { return Settings().chosenCrosshairColor.b; }, 1, 46 / 255.f},
        {"ShareInformation", [] { return float(GameData::FindInstance()->statsSharingFlag); }, 2, 3, "Anonymous",
         "Off"},
        {"StreamFrequency", [] { return float(Settings().streamBonusFrequencyValue); }, 1, 2, "Medium", "Low"},
        {"StreamVotingDuration", [] { return float(Settings().communityVotingDuration); }, 10, 11, "10 s", "11 s"},
    };
    // These fields are brought to what the table calls before; the other rows rely on the defaults
    // of a fresh game. The fields are written past their rows, so SetDefaultTexts comes afterwards
    // to let the rows show them.
    Settings().cameraShakeModifier = 0.5f;
    Settings().toogleHitNumber = true;
    Settings().leftStickJumpEnabled = false;
    Settings().aimAssistMode = GameOptions::AimAssistMode::Full;
    GameData::FindInstance()->statsSharingFlag = Sharing::SharingAnonymous;
    Options().SetDefaultTexts();
    Options().leftStickMapObject = nullptr; // else it is hidden, as nobody holds a pad
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Ref<OptionsRow> row = ShownRow(c.name);
        // A switch has no arrows to click, so the row itself is clicked; for other kinds it is the
        // arrow called less.
        const bool isSwitch = Option::Find(c.name)->kind == Option::Switch;
        // An empty text skips the text check. That holds for the switches and for CrosshairColor,
        // whose text is compared after the restart.
        auto expect = [&](float value, const char* text) {
            EXPECT_FLOAT_EQ(c.value(), value);
            if (*text) {
                EXPECT_EQ(row->value->text, text);
            }
        };
        auto pushRight = [&] {
            Hands::MoveMouse({5, 5}); // a mouse that lies on a row selects it
            game.Frames(2);
            // Selection comes first and gets its own frames, because the key press acts on the
            // selected row.
            row->Select();
            game.Frames(2);
            game.Press("HorizontalMenu");
            game.Frames(2);
        };
        // CameraShake, for example, goes 0.5, 0.6 by key, 0.5 by click and 0.6 by key again. The
        // last push is left unchecked here: it leaves every row on its after value, which differs
        // from the starting one, so the check after the restart cannot pass on defaults.
        expect(c.before, c.textBefore);
        pushRight();
        expect(c.after, c.textAfter);
        Click(isSwitch ? Ref<SceneObject>(row->Object()) : row->less);
        expect(c.before, c.textBefore);
        pushRight();
    }
    // The last options are on a second page, from which it takes two steps back to the menu.
    for (Panel next : {Panel::Options, Panel::Main}) {
        game.Press("Cancel");
        game.Frames(3);
        ASSERT_EQ(Menu().currentPanel, next);
    }
    // From here on the values must come from storage. The rows used above belong to the former
    // game and are found anew by name.
    game.Restart();
    WaitForMenu();
    Open();
    // The tolerance leaves room for rounding on the way through storage, and is far below the
    // smallest step in the table, which is 0.05.
    for (const auto& c : cases) EXPECT_NEAR(c.value(), c.after, 1e-5f) << c.name;
    EXPECT_EQ(ShownRow("CrosshairType")->value->text, "02");
    // The last two hex digits, 2e, are 46, the same blue part that the table expects as 46 / 255.
    EXPECT_EQ(ShownRow("CrosshairColor")->value->text, "<color=#ffc62e>■■■</color>");
    // Index 1 is the second player, whose crosshair has to take the colour although nobody has
    // joined.
    EXPECT_EQ(SessionData::FindInstance()->players.at(1)->crosshair->crosshairColor, Settings().chosenCrosshairColor)
        << "a friend may join later";
}

TEST_F(OptionsPageTest, BarsFollowThePointerAndSwitchesChangeOnceAPress) {
    Ref<OptionsRow> sound = ShownRow("SoundVolume");
    // The page was only just switched on; its layout gets two frames before the bounds are read.
    game.Frames(2);
    const Rect bar = sound->bar->GetRect().Bounds();
    // Two units inside the left end already have to count as exactly 0, so the bar must round to
    // its steps and not take the bare position.
    Hands::MoveMouse({bar.x + 2, bar.Center().y});
    game.Frames(1);
    Hands::SetMouse(0, true);
    game.Frames(2);
    // Checked while the button is still down: the value follows the pointer at once and does not
    // wait for the release. The emitter's static volume has to change along with the setting.
    EXPECT_EQ(Settings().userSoundModifier, 0);
    EXPECT_EQ(SoundEventEmitter::userSoundVolume, 0);
    // The drag goes on 200 units beyond the right end. The bar must keep following a pointer that
    // has left it, and stop at 1.
    Hands::MoveMouse({bar.Max().x + 200, bar.Center().y});
    game.Frames(2);
    Hands::SetMouse(0, false);
    game.Frames(2);
    EXPECT_EQ(Settings().userSoundModifier, 1);
    EXPECT_EQ(SoundEventEmitter::userSoundVolume, 1);

    Ref<OptionsRow> blood = ShownRow("NoBlood");
    game.Frames(2);
    // The button is down for two frames in each click, yet the switch may change only once: a
    // second change would undo the first and leave isOn unmet.
    for (bool isOn : {true, false}) {
        Click(blood->Object());
        EXPECT_EQ(GameOptions::noBloodMode, isOn);
        EXPECT_EQ(blood->mark->IsActiveSelf(), isOn);
    }
}

TEST_F(OptionsPageTest, PagesTurnOnceAPushAndGoAround) {
    auto shown = [] {
        // Returns the index of the page that is shown, -1 for none and 99 for several. With pages
        // 0 and 2 both active it gives 99, so each comparison below also proves that no other page
        // is left open.
        int page = -1;
        for (int i = 0; i < int(Options().contentFragments.size()); ++i)
            if (Options().contentFragments[size_t(i)]->IsActive()) page = page == -1 ? i : 99;
        return page;
    };
    const int last = int(Options().contentFragments.size()) - 1;
    EXPECT_EQ(shown(), 0);
    // The bumper is held for ten frames and must turn just one page: from 0 around to the last,
    // then, after a release, to the one before it.
    for (int page : {last, last - 1}) {
        game.Hold("MenuBumpersBrowse", -1);
        game.Frames(10);
        EXPECT_EQ(shown(), page);
        game.Release("MenuBumpersBrowse");
        game.Frames(2);
    }
    // Two pushes the other way lead from last - 1 to last and around to 0.
    game.Press("MenuBumpersBrowse");
    game.Frames(2);
    game.Press("MenuBumpersBrowse");
    game.Frames(2);
    EXPECT_EQ(shown(), 0);
    Click(Options().toggleTabs[2]->Object());
    EXPECT_EQ(shown(), 2);
    // The next line reads the selected object, so the test has to stop if there is none. After a
    // click on a tab the selection must lie inside the new page, or keys would steer a hidden one.
    ASSERT_TRUE(EventSystem::Current()->Selected());
    EXPECT_TRUE(EventSystem::Current()->Selected()->IsBelow(*Options().contentFragments[2]));
}

TEST_F(OptionsPageTest, AnotherLanguageReachesEveryTextThatIsSeen) {
    // This button belongs to the menu and not to the options page, so it shows whether the change
    // reaches texts elsewhere.
    auto prompt = [] { return Menu().buttons->LeftButtons[0]->GetComponentInChildren<Text>()->text; };
    EXPECT_EQ(TextOf("DamageNumber"), "Damage numbers");
    Ref<OptionsRow> language = Row("Language");
    ASSERT_EQ(language->value->text, "English");
    // Clicked without ShownRow, so this row has to be on the page that opens first. One step leads
    // from English to German.
    Click(language->more);
    EXPECT_EQ(Texts::Language(), "de");
    EXPECT_EQ(language->value->text, "Deutsch");
    EXPECT_EQ(TextOf("DamageNumber"), "Schadenszahlen");
    EXPECT_EQ(prompt(), "Zurück");
    // This row is brought to the front only after the change, and has to appear translated.
    ShownRow("Vibrations");
    EXPECT_EQ(Row("Vibrations")->value->text, "Hoch");
}

TEST_F(OptionsPageTest, ALanguageMayBringItsOwnTypefaceAndLatinOnesComeBack) {
    const Font* asian = Font::Find("fallback");
    // The two lists go together by index: "de" is the third name and gets the third font. "d" is
    // there as a shorter name that also begins "de" and must not win. The empty first font stands
    // for the text's own.
    Options().languageCultureFontIdx = {"default", "d", "de"};
    Options().fonts = {{}, Font::Find("text"), asian};
    Ref<Text> value = Row("Language")->value;
    const Asset<Font> own = value->font;
    Ref<Text> fixed = Row("SoundVolume")->value;
    // A text with this tag keeps its font in every language. It is compared with the font of the
    // Language row, so both rows have to start with the same one.
    fixed->Object().tag = "ReallyUnchangeableFont";
    Options().SetLanguage("de");
    EXPECT_EQ(value->font.Get(), asian);
    EXPECT_EQ(fixed->font, own);
    // The font from before has to be remembered, as nothing in the two lists names it.
    Options().SetLanguage("en");
    EXPECT_EQ(value->font, own);
}

TEST_F(OptionsPageTest, JapaneseAndChineseTextsHaveSizesOfTheirOwn) {
    // The three languages get empty text tables. That is enough for SetLanguage to accept them,
    // and the test needs no real translations.
    const std::string translations = folders::Saves() + "/translations.bundle";
    BundleWriter bundle;
    for (const char* language : {"ja", "ko", "zh-CHS"}) bundle.Add("texts", language, Json::object());
    bundle.Save(translations);
    ASSERT_TRUE(Bundles::Open(translations));

    const Ref<SceneObject> sign = SceneObject::Make("Sign");
    // The object stays off until both components have their values, so that the override never
    // starts with unset sizes.
    sign->SetActive(false);
    Text& text = *sign->AddComponent<Text>();
    std::tie(text.fontSize, text.minSize, text.maxSize, text.lineSpacing) = std::tuple(30, 10, 40, 1.5f);
    // Class and fields are reached by name, through reflection. The cast below is unchecked, so
    // every field in the list must be a float.
    Component& sizes = sign->AddComponent(*ClassInfo::Find("FontSizeOverrideCHS"));
    for (const auto& [field, value] :
         {std::pair("fontSize", 20.7f), {"minSize", 8}, {"minSizeJA", 6}, {"maxSize", 25}, {"lineSpacing", 2}})
        *static_cast<float*>(sizes.Class().Fields().Find(field)->In(&sizes)) = value;
    // Japanese takes its own smallest size, 6, while Chinese takes the general one, 8. The size
    // 20.7 arrives as 20, cut and not rounded. Korean keeps the text's sizes but has a line
    // spacing of 1. English comes last and must find the first values again, 1.5 included, so no
    // override may stick.
    sign->SetActive(true);
    using Sizes = std::array<float, 4>;
    for (const auto& [language, expected] : {std::pair("ja", Sizes{20, 6, 25, 2}),
                                             {"zh-CHS", {20, 8, 25, 2}},
                                             {"ko", {30, 10, 40, 1}},
                                             {"en", {30, 10, 40, 1.5f}}}) {
        ASSERT_TRUE(Texts::SetLanguage(language));
        EXPECT_EQ((Sizes{text.fontSize, text.minSize, text.maxSize, text.lineSpacing}), expected) << language;
    }
    // Open bundles are shared by the whole program; left open, this one would offer its empty
    // languages to later tests.
    Bundles::Close(translations);
}

TEST_F(OptionsPageTest, QualityLevelsSetTheirElementsAndAnythingElseIsCustom) {
    const Ref<OptionsRow> level = ShownRow("GraphicQuality");
    // Five steps over four levels: the row goes from Auto around to Low. Custom never turns up, as
    // it cannot be chosen.
    for (const char* expected : {"Low", "Medium", "High", "Auto", "Low"}) {
        level->Step(1);
        EXPECT_EQ(level->value->text, expected);
    }
    // Foregrounds is element 2. After Low, this step leaves {0, 0, 1, 0, 0}, which fits none of
    // the levels, so the level row has to read "Custom".
    Row("Foregrounds")->Step(-1);
    EXPECT_EQ(Settings().graphicQualities, (std::vector{0, 0, 1, 0, 0}));
    EXPECT_EQ(level->value->text, "Custom");
    // A step back from "Custom" lands on Auto, and the level then sets its elements again,
    // Foregrounds among them.
    level->Step(-1);
    EXPECT_EQ(Row("Foregrounds")->value->text, "Auto");
}

TEST_F(OptionsPageTest, ASlowGameLosesItsAutomaticElementsOneByOne) {
    Options().ClosePanel();
    game.StartRun();
    // Every element starts at 1. The statuses allow automatic changes for the first four; the last
    // has 0 and has to keep its value whatever the speed.
    Settings().graphicQualities = {1, 1, 1, 1, 1};
    Settings().autoAdjustmentStatuses = {1, 1, 1, 1, 0};
    Settings().targetFrameRateValue = 1; // 30 frames a second are what the player asked for
    // Eight seconds at exactly the wanted rate: nothing may be lowered.
    for (int frame = 0; frame < 30 * 8; ++frame) Engine::Frame(1 / 30.f);
    EXPECT_EQ(Settings().graphicQualities, (std::vector{1, 1, 1, 1, 1}));
    // Now more frames are wanted than the 30 that arrive. Within five seconds elements 1 and 2 go
    // down while 0 and 3 still hold, so the loss comes step by step.
    Settings().targetFrameRateValue = 2;
    for (int frame = 0; frame < 30 * 5; ++frame) Engine::Frame(1 / 30.f);
    EXPECT_EQ(Settings().graphicQualities, (std::vector{1, 0, 0, 1, 1}));
    // As fast as the game lets itself run. It waits for up to five minutes if the tests before this one were slow, too,
    // and longer while the machine is busy.
    for (int frame = 0; frame < 60 * 1200 && !Settings().graphicQualities[2]; ++frame) Engine::Frame(1 / 60.f);
    // The loop ends as soon as element 2 is back. Element 1 must still be down then, which shows
    // that they return one at a time.
    EXPECT_EQ(Settings().graphicQualities, (std::vector{1, 0, 1, 1, 1}));
    game.Seconds(1);
}

TEST_F(OptionsPageTest, TheFirstWindowIsNeverLargerThanTheScreen) {
    // The larger screen gets a window of 1600 by 900. On 1024 by 768 that would not fit, so the
    // window takes the whole screen.
    for (const auto& [screen, window] : {std::pair{Vec2{1920, 1080}, Vec2{1600, 900}}, {{1024, 768}, {1024, 768}}}) {
        Renderer::SetScreen(int(screen.x), int(screen.y), false); // without a window this is the screen
        // A width of 0 means that no resolution has been chosen; only then does AcceptResolution
        // pick one itself.
        Settings().resolutionWidth = 0;
        ScreenSettings::AcceptResolution();
        EXPECT_EQ(Vec2(float(Renderer::Width()), float(Renderer::Height())), window);
    }
}

TEST_F(OptionsPageTest, AResolutionThatThisScreenLacksIsForgotten) {
    // The height is valid both times, so the width alone decides. The screen's own width is
    // restored; 77777 leaves the setting at 0, as if nothing had been chosen.
    for (const int width : {Renderer::Width(), 77777}) {
        Preferences::SetInt("ResolutionWidth", width);
        Preferences::SetInt("ResolutionHeight", Renderer::Height());
        // Cleared before each Restore, or the width from the first round could be mistaken for a
        // result of the second.
        Settings().resolutionWidth = 0;
        ScreenSettings::Restore();
        EXPECT_EQ(Settings().resolutionWidth, width == 77777 ? 0 : width);
    }
}

TEST_F(OptionsPageTest, AKeyOrMouseButtonIsReboundForGoodAndItsOwnerGetsTheOldOne) {
    // Gives the name of the first element bound to an action of the first player. If an action has
    // lost its last binding, at(0) throws and the test fails.
    const auto first = [](const char* action, ControllerType device = ControllerType::Keyboard) {
        return Input::Player(0).ElementMaps(action, device).at(0).element;
    };
    // The click makes the line wait for a key, and the next key pressed is the answer. It is also
    // released, with frames in between, so that it is not still down when the next line listens.
    const auto change = [&](const char* row, Key key) {
        Click(Menu().ScreenOf(Panel::Controls)->FindChild(row));
        for (const bool isDown : {true, false}) {
            Hands::SetKey(key, isDown);
            game.Frames(3);
        }
    };
    const Ref<SceneObject> opener = ShownRow("RemapControls")->Object();
    game.Seconds(0.3f);
    Click(opener);
    // Escape ends the waiting without becoming the key, and the same press must not leave the
    // panel as well.
    change("Reload", Key::Escape);
    ASSERT_EQ(Menu().currentPanel, Panel::Controls);
    // R belonged to Reload, which gets Melee's former key, F, in exchange. In the same way C comes
    // to Shoot, and its owner, SuperPower1, is left with the left mouse button.
    change("Melee", Key::R);
    change("Shoot", Key::C);
    change("Grenade", Key::P); // it pauses, and no line would give that another key
    EXPECT_EQ(Menu().ScreenOf(Panel::Controls)->FindChild("Hint")->GetComponent<Text>()->text,
              LocalizedText("ControlMapper.AlwaysPauses"));
    change("Dash", Key(86));         // minus, of the number block
    change("SwapWeapons", Key(100)); // where most European keyboards have "<"
    change("Map", Key::I);
    change("Stats", Key::U);
    game.Press("Cancel");
    game.Frames(3);
    EXPECT_EQ(Menu().currentPanel, Panel::Options);

    // All names below are read after a restart, so they come from the stored bindings.
    game.Restart();
    EXPECT_EQ(first("Melee") + first("Reload") + first("Fire1"), "RFC");
    EXPECT_EQ(first("SuperPower1", ControllerType::Mouse), "Left Mouse Button");
    // P was refused, so the old key has to be still there.
    EXPECT_EQ(first("SuperPower2"), "G");
    EXPECT_EQ(first("ShowMap") + first("Hero Stats"), "IU");
    // The menu action keeps F although Reload now has it too: actions of menus and of the run may
    // share a key.
    EXPECT_EQ(first("MenuAdditionalAction"), "F");
    EXPECT_EQ(first("Dash") + ", " + first("Swap Weapons"), "Keypad -, Beside Left Shift");
}

TEST_F(OptionsPageTest, TheAnswerToANoticeIsNoNewKey) {
    const Ref<SceneObject> opener = ShownRow("RemapControls")->Object();
    game.Seconds(0.3f);
    Click(opener);
    const auto melee = [] { return Input::Player(0).ElementMaps("Melee", ControllerType::Keyboard).at(0).element; };
    const std::string before = melee();
    Click(Menu().ScreenOf(Panel::Controls)->FindChild("Melee"));
    game.Frames(3);
    // The popup opens while the line is still waiting for a key, so both could take the next
    // press.
    UIRoot::Get()->overlayPopup->Show("UI.Notice", "UI.Retry", "", true);
    game.Seconds(1.3f); // it is read first
    // Return has to close the popup and nothing more. The release counts too: it comes when the
    // popup may already be gone and the line could listen again.
    for (const bool isDown : {true, false}) {
        Hands::SetKey(Key::Return, isDown);
        game.Frames(3);
    }
    EXPECT_FALSE(UIRoot::Get()->overlayPopup->Object().IsActive());
    EXPECT_EQ(melee(), before);
}

TEST_F(OptionsPageTest, AListOfKeysDoesNotKeepAPadWaiting) {
    const Ref<SceneObject> opener = ShownRow("RemapControls")->Object();
    game.Seconds(0.3f);
    Click(opener);
    // The pad appears only once the list is open, and gets two frames to be noticed.
    ScriptedPad pad;
    game.Frames(2);
    for (const char* button : {"A", "B"}) // the first chooses a line and changes the device, the second leads back
        for (const float push : {1.f, 0.f}) {
            // Each button goes back to 0 before the next is pushed, so that A is not held when B
            // arrives.
            pad.Set(button, push);
            game.Frames(3);
        }
    EXPECT_EQ(Menu().currentPanel, Panel::Options);
}

TEST_F(OptionsPageTest, TouchButtonsStayWhereTheyAreDraggedAndPressNothingMeanwhile) {
    using Button = AndroidInput::MovableButton;
    // The grip is where the finger lands, measured from the middle of the button, and there is
    // where it lets go. In the end the button's own position has to be there, so it moves to the
    // finger and does not keep the grip as a distance: Jump, gripped 40 off its middle, ends at
    // {500, 200}.
    const struct {
        Button button;
        Vec2 grip, there;
    } moves[] = {
        {Button::Use, {}, {600, 400}},       // also leads back in menus
        {Button::Jump, {0, 40}, {500, 200}}, // mostly covered by a prompt
    };
    const auto place = [](Button button) -> Vec2 {
        return GameMaster::gm->androidInput->movableButtons[Index(button)]->Position();
    };
    const SceneObject& back = *Menu().buttons->LeftButtons[0];
    // Remembered because the back button is moved while the controls are arranged.
    const Vec3 usualPlace = back.Position();
    Options().OnButtonClickControlsCustomization();
    game.Frames(3);
    const Ref<SceneObject> ring = GameMaster::gm->androidInput->leftJoystick->FindChild("Ring");
    // It has to lie above the joystick's ring, or the two would cover each other.
    EXPECT_GT(back.Position().y, ring->GetComponent<UiRect>()->Bounds().Max().y);
    for (const auto& [button, grip, there] : moves) {
        // The first finger stays down while a second taps elsewhere, so a touch has to be told
        // apart by its number and not by being the latest.
        Hands::Touch(1, Hands::Finger::Down, place(button) + grip);
        game.Frames(2);
        Hands::Touch(1, Hands::Finger::Moves, there);
        game.Frames(2);
        Hands::Touch(2, Hands::Finger::Down, {640, 300}); // a second finger takes it from nobody
        game.Frames(2);
        Hands::Touch(2, Hands::Finger::Up, {640, 300});
        Hands::Touch(1, Hands::Finger::Up, there);
        game.Frames(2);
        // Use also leads back in menus; had the drag counted as a press, this panel would be
        // closed.
        ASSERT_EQ(Menu().currentPanel, Panel::ControlCustomization);
    }
    const int width = Renderer::Width(), height = Renderer::Height();
    // Twice the size and back again: the places must survive both changes without drifting.
    for (const int size : {2, 1}) { // the window grows meanwhile, and shrinks again
        Renderer::SetScreen(size * width, size * height, false);
        game.Frames(3);
    }
    Menu().Back(Menu().ScreenOf(Panel::ControlCustomization));
    EXPECT_EQ(back.Position(), usualPlace);
    Options().ClosePanel();

    game.Restart();
    WaitForMenu();
    game.StartRun();
    // Read in a run after a restart, so the places come from storage. A distance below 1 allows
    // for rounding.
    for (const auto& [button, grip, there] : moves) EXPECT_LT((place(button) - there).Length(), 1) << NameOf(button);
}

TEST_F(OptionsPageTest, EveryWayOutStores) {
    // The action, the bare Escape key and the button on the screen are three separate paths, and
    // each has to store on its own.
    const std::function<void()> ways[] = {[&] { game.Press("Cancel"); },
                                          [&] {
                                              Hands::SetKey(Key::Escape, true);
                                              game.Frames(2);
                                              Hands::SetKey(Key::Escape, false);
                                          },
                                          [&] { Click(Menu().buttons->LeftButtons[0]); }};
    // Raised before each use, so the ways store 0.3, 0.4 and 0.5. As the value differs each time,
    // one left by the way before cannot pass for a new one.
    int volume = 2;
    for (const auto& leave : ways) {
        Option::Find("SoundVolume")->Change(++volume);
        leave();
        game.Frames(3);
        EXPECT_EQ(Menu().currentPanel, Panel::Main);
        game.Restart();
        WaitForMenu();
        EXPECT_FLOAT_EQ(Settings().userSoundModifier, float(volume) / 10);
        Open();
    }
}

TEST_F(OptionsPageTest, ErasingAsksFirstAndComesBack) {
    // The reference is kept throughout, so erasing has to empty this very object and not put
    // another in its place.
    GameData& profile = *GameData::FindInstance();
    profile.ink() = 500;
    profile.currentTutorialStep = 2;
    // Asks for the confirmation and checks that the options page is hidden behind it, where it
    // would otherwise take the same answer.
    auto ask = [&](const char* row) {
        ShownRow(row)->Click();
        game.Seconds(0.4f);
        ASSERT_EQ(Menu().currentPanel, Panel::Confirm);
        EXPECT_FALSE(Options().Object().IsActive());
    };
    // True only if everything is as it was before the question: the panel, the page, the closed
    // confirmation, the back button, and the panel to return to. The last could be lost, since the
    // page is opened a second time, from Confirm.
    auto isBack = [&] {
        game.Frames(3);
        return Menu().currentPanel == Panel::Options && Options().Object().IsActive() &&
               !Options().confirmPanel->Object().IsActive() && Menu().buttons->LeftButtons[0]->IsActive() &&
               Options().formerPanel == Panel::Main;
    };
    ask("ResetPlayer");
    game.Press("Submit");
    EXPECT_TRUE(isBack()) << "No is selected";
    EXPECT_EQ(profile.ink(), 500);
    ask("ResetPlayer");
    Options().confirmPanel->yesButton->Click();
    EXPECT_TRUE(isBack());
    EXPECT_EQ(profile.ink(), 0);
    // Erasing the player's progress leaves the lesson reached untouched; that has a row of its
    // own.
    EXPECT_EQ(profile.currentTutorialStep, 2);
    ask("RestartTutorial");
    Options().confirmPanel->yesButton->Click();
    EXPECT_TRUE(isBack());
    EXPECT_TRUE(profile.isTutorialAskedFor);
    EXPECT_EQ(profile.currentTutorialStep, 2) << "a lesson may be under way, and shuts the room until it is over";
    game.Press("Cancel");
    game.Frames(3);
    EXPECT_EQ(Menu().currentPanel, Panel::Main);

    // The same page opened from the pause menu: both rows are there but cannot be used.
    Menu().GoToPanel(Panel::Options, Panel::Pause, Menu().ScreenOf(Panel::Main));
    EXPECT_FALSE(Row("ResetPlayer")->IsInteractable());
    EXPECT_FALSE(Row("RestartTutorial")->IsInteractable());
}

TEST_F(OptionsPageTest, TextsAddressWhoeverPlaysAndSurviveBrokenBrackets) {
    struct {
        const char *text, *his, *hers;
    } cases[] = {{"[He/She] comes", "He comes", "She comes"},
                 {"[a/b/c], [#V]", "a, [#V]", "b, [#V]"},
                 {"Lost [for/ever", "Lost [for/ever", "Lost [for/ever"},
                 {"", "", ""}};
    // A reference into the session, so that each assignment is seen by AdjustGender: 0 picks the
    // first variant and 1 the second. A third, as in "[a/b/c]", is dropped. Brackets without a
    // slash, as in "[#V]", or without an end stay as they are.
    int& gender = SessionData::FindInstance()->player->chosenGender;
    for (const auto& c : cases) {
        gender = 0;
        EXPECT_EQ(LocalizedTextLabel::AdjustGender(c.text), c.his);
        gender = 1;
        EXPECT_EQ(LocalizedTextLabel::AdjustGender(c.text), c.hers);
    }
}

TEST_F(OptionsPageTest, AGameInTheBackgroundIsSilentUnlessItsMusicIsWanted) {
    const MusicManager& music = *GameMaster::gm->musicManager;
    const float before = SoundEventEmitter::userSoundVolume;
    for (bool isWanted : {false, true}) {
        GameOptions::keepMusicWhileMinimized = isWanted;
        Engine::SetFocus(false);
        // The flag is compared as a number: true wants a volume of 1 and false wants 0. Sound
        // effects are silent either way. No frame passes after SetFocus, so the change has to
        // happen within the call.
        EXPECT_EQ(music.globalMusicVolume, isWanted);
        EXPECT_EQ(SoundEventEmitter::userSoundVolume, 0);
        Engine::SetFocus(true);
        EXPECT_EQ(music.globalMusicVolume, 1);
        // The player's own volume has to come back, not simply full volume.
        EXPECT_EQ(SoundEventEmitter::userSoundVolume, before);
    }
}
}
