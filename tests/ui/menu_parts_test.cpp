/*
 * Checks single parts of the menus on their own: the links between buttons, wording and number
 * formats, the prompts and the turning of pages. SetUp brings the game past its first screen, so
 * UIRoot and a session exist; after that a test calls a part directly or builds buttons of its own
 * instead of walking through screens. Where input is involved, frames run between it and the
 * check, because the widgets react while the game runs.
 */
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "engine/data/texts.h"
#include "engine/input/scripted_input.h"
#include "engine/log.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/selection_helpers.h"
#include "ui/widgets/shown_number.h"
#include "ui/widgets/ui_buttons.h"

#include <gtest/gtest.h>

namespace {
class MenuPartsTest : public testing::Test {
protected:
    GameBench game;

    void SetUp() override {
        game.Start();
        // A failed ASSERT in SetUp keeps the test's body from running, so the tests can use UIRoot
        // without asking for it.
        ASSERT_TRUE(game.Until([] { return UIRoot::Get() && !FindObject("LoadingScreen"); }, 20));
        game.Press("Submit");
        game.Seconds(0.4f);
    }
};

TEST_F(MenuPartsTest, UpAndDownLeadAroundOverWhatCanBeUsed) {
    struct Case {
        const char* buttons; // + can be used, - is locked, . is hidden
        const char* up;      // where up leads from each, by number; _ nowhere
        const char* down;
    };
    // In "+-+" the locked middle button is passed over and has no links itself, while the outer
    // two lead to each other. In "-+." the single usable one is its own neighbour above and has
    // none below.
    for (const Case& c : {Case{"+++", "201", "120"}, Case{"+-+", "2_0", "2_0"}, Case{".++", "_21", "_21"},
                          Case{"-+.", "_1_", "___"}, Case{"--", "__", "__"}}) {
        std::vector<Ref<Button>> buttons;
        for (const char* state = c.buttons; *state; ++state) {
            buttons.push_back(SceneObject::Make("Button")->AddComponent<Button>());
            buttons.back()->interactable = *state != '-';
            buttons.back()->Object().SetActive(*state != '.');
        }
        MainMenu::FixButtonsNavigation(buttons);
        // Gives _ for an empty link and also for a button outside the list, so the result fits the
        // table.
        auto numberOf = [&](const Ref<Selectable>& button) {
            auto found = std::find(buttons.begin(), buttons.end(), button);
            return found == buttons.end() ? '_' : char('0' + (found - buttons.begin()));
        };
        std::string up, down;
        for (const Ref<Button>& button : buttons) {
            up += numberOf(button->up);
            down += numberOf(button->down);
        }
        EXPECT_EQ(up, c.up) << c.buttons;
        EXPECT_EQ(down, c.down) << c.buttons;
    }
}

TEST_F(MenuPartsTest, TextsAddressWhoeverPlays) {
    struct Case {
        const char *text, *his, *hers;
    };
    // Gender 0 takes the first choice and 1 the second; a third is ignored. Brackets without a
    // slash or without an end stay as they are, and in "[[x]/y]" the inner pair belongs to the
    // first choice.
    for (const Case& c : {Case{"[he/she] runs", "he runs", "she runs"}, Case{"[a/b/c] and [x/y]", "a and x", "b and y"},
                          Case{"[#V] points", "[#V] points", "[#V] points"}, Case{"[[x]/y]", "[x]", "y"},
                          Case{"open [he/she", "open [he/she", "open [he/she"}})
        for (int gender : {0, 1}) {
            SessionData::FindInstance()->player->chosenGender = gender;
            EXPECT_EQ(LocalizedTextLabel::AdjustGender(c.text), gender ? c.hers : c.his);
        }
}

TEST_F(MenuPartsTest, NumbersAreWrittenAsTheLanguageDoes) {
    ASSERT_TRUE(Texts::SetLanguage("de"));
    EXPECT_EQ(ShownNumber(1.25), "1,25");
    // The unit here is a tenth: 20 gives 2,0 and keeps its zero, whereas ShownPercent brings
    // 463.6364 to one place and writes 150 with none.
    EXPECT_EQ(ShownTenths(20), "2,0");
    EXPECT_EQ(ShownPercent(463.6364), "463,6");
    EXPECT_EQ(ShownPercent(150), "150");
    ASSERT_TRUE(Texts::SetLanguage("en"));
    EXPECT_EQ(ShownNumber(1.25), "1.25");
}

TEST_F(MenuPartsTest, APromptForgetsItsClicksWhenItIsSetAnew) {
    UIButtons& prompts = *UIRoot::Get()->UIButtons();
    const Ref<SceneObject>& prompt = prompts.LeftButtons.at(0);
    Ref<Button> button = prompt->GetComponent<Button>();
    int clicks = 0;
    prompts.SetSideButton(prompt, "Back", 1, 5);
    button->clicked.Add(prompts, [&] { ++clicks; });
    button->Click();
    EXPECT_EQ(clicks, 1);
    prompts.DisableButtonComponent(prompt);
    prompts.ActiveButton(prompt);
    // ActiveButton does not undo DisableButtonComponent, so this click is lost. SetSideButton
    // enables the button again but drops its listeners, so the later click leaves the count at 1
    // too.
    button->Click();
    EXPECT_EQ(clicks, 1);
    prompts.SetSideButton(prompt, "Back", 1, 5);
    EXPECT_TRUE(button->IsEnabled());
    button->Click();
    EXPECT_EQ(clicks, 1);
    prompts.DeactivateAllButtons();
    EXPECT_FALSE(prompt->IsActive());
}

TEST_F(MenuPartsTest, NoKeyLiesOnTheWordsOfItsPrompt) {
    UIButtons& prompts = *UIRoot::Get()->UIButtons();
    const Ref<SceneObject>& prompt = prompts.RightButtons.at(0);
    const Ref<RichText> key = prompt->GetComponentInChildren<RichText>(kInactiveToo);
    // Submit comes again after the others, so a width left over from the key before would show.
    for (const char* action : {"Submit", "Jump", "Dash", "Submit"}) { // Return, Space, Left Shift
        prompts.SetSideButton(prompt, "Buy", 0, Input::Find(action)->id);
        game.Frames(2);
        // Measured from the text's own width around the centre of its rect, because the text can
        // be wider than the rect.
        const float end = RectOf(*key).Bounds().Center().x + key->PreferredSize().x / 2;
        EXPECT_LT(end, prompt->FindChild("Label")->GetComponent<UiRect>()->Bounds().x) << action;
    }
}

TEST_F(MenuPartsTest, PromptsShowTheButtonsOfTheDeviceInUse) {
    const Ref<SceneObject>& prompt = UIRoot::Get()->UIButtons()->RightButtons.at(0);
    Ref<Label> glyph = prompt->GetComponentInChildren<RichText>(kInactiveToo);
    EXPECT_EQ(glyph->text, "<sprite=\"KeyIcons_PC\" index=14>");
    const std::pair<const char*, const char*> kPads[] = {{"Xbox Controller", "KeyIcons_XboxOne"},
                                                         {"DualSense Wireless Controller", "KeyIcons_Ps4"},
                                                         {"Nintendo Switch Pro Controller", "KeyIcons_Switch"}};
    for (auto [name, sheet] : kPads) {
        ScriptedPad pad(name);
        game.Frames(2);
        // The press makes this pad the device in use. The pad is gone at the end of the pass,
        // before the next one connects.
        pad.Set("X", 1);
        game.Frames(3);
        EXPECT_EQ(glyph->text, Join("<sprite=\"", sheet, "\" index=4>"));
    }
    Hands::Touch(1, Hands::Finger::Down, {900, 600});
    game.Frames(3);
    EXPECT_FALSE(glyph->Object().IsActive()); // nothing to press
    Hands::Touch(1, Hands::Finger::Up, {900, 600});
    Hands::SetKey(Key::X, true);
    game.Frames(3);
    EXPECT_EQ(glyph->text, "<sprite=\"KeyIcons_PC\" index=14>");
    EXPECT_TRUE(glyph->Object().IsActive());
}

TEST_F(MenuPartsTest, ShoulderButtonsTurnOnePageForEachPress) {
    Ref<SceneObject> reader = SceneObject::Make("Pages");
    Ref<Button> left = SceneObject::Make("Left")->AddComponent<Button>(),
                right = SceneObject::Make("Right")->AddComponent<Button>();
    int turned = 0;
    left->clicked.Add(*left, [&] { --turned; });
    right->clicked.Add(*right, [&] { ++turned; });
    Ref<BumpersSelection> pages = reader->AddComponent<BumpersSelection>();
    pages->onTriggerLeft = {{left, "Click", {}}};
    pages->onTriggerRight = {{right, "Click", {}}};
    game.Hold("MenuBumpersBrowse", 1);
    game.Frames(10);
    EXPECT_EQ(turned, 1);
    // Going straight from right to left counts as no new press: the count stays at 1 and drops to
    // 0 after the release, when even -0.4 is enough to turn back.
    game.Hold("MenuBumpersBrowse", -1); // without letting go
    game.Frames(3);
    EXPECT_EQ(turned, 1);
    game.Release("MenuBumpersBrowse");
    game.Frames(3);
    game.Hold("MenuBumpersBrowse", -0.4f);
    game.Frames(3);
    EXPECT_EQ(turned, 0);
}

TEST_F(MenuPartsTest, SkillPointsAreCountedWhereTheyLast) {
    MainMenu& menu = *UIRoot::Get()->MainMenu();
    Ref<GameData> profile = GameData::FindInstance();
    profile->gameMode = GameData::GameMode::Normal;
    // The longer number has to fit into its field as well, which a check with 7 alone would not
    // show.
    for (const int points : {7, 2468}) {
        profile->actualSkillPointCounter() = points;
        menu.DisplayScore();
        EXPECT_TRUE(menu.skillPointsDisplay->IsActive());
        EXPECT_EQ(menu.skillPoints->text, std::to_string(points));
        EXPECT_LE(menu.skillPoints->TextSize().x, RectOf(*menu.skillPoints).Size().x);
    }
    profile->gameMode = GameData::GameMode::Hard;
    menu.DisplayScore();
    EXPECT_FALSE(menu.skillPointsDisplay->IsActive());
}
}
