/*
 * Checks which button pictures replace the action names in a text, for keyboard, pads and touch.
 * The fixture starts a room and ties its hero to input player 0; Use and UseKeyboard then make a
 * device the one last used, which decides the sheet that the pictures come from. Shown runs a text
 * through the replacement for that hero, and Short shrinks the resulting tags so that they can be
 * compared easily. The label tests go further and expect text already on display to change with
 * the binding or the device.
 */
#include "common/button_glyphs.h"

#include "coop/torvex_multiplayer.h"
#include "core/settings/game_options.h"
#include "engine/input/scripted_input.h"
#include "engine/ui/text.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "ui/widgets/localized_text_label.h"

#include <gtest/gtest.h>

namespace {
// "PC0" stands for the first picture in the keyboard's sheet.
std::string Short(std::string text) {
    struct {
        std::string_view tag, name;
    } constexpr kSheets[] = {{"<sprite=\"KeyIcons_PC\" index=", "PC"},
                             {"<sprite=\"KeyIcons_XboxOne\" index=", "Xbox"},
                             {"<sprite=\"KeyIcons_Ps4\" index=", "Ps"},
                             {"<sprite=\"KeyIcons_Switch\" index=", "Switch"},
                             {"<sprite=\"KeyIcons_Touch\" index=", "Touch"}};
    // Every pass removes the tag it found and no short name contains a tag, so searching from the
    // front again comes to an end.
    for (const auto& sheet : kSheets)
        for (size_t at; (at = text.find(sheet.tag)) != text.npos;) {
            // The closing bracket goes first. It lies behind the tag, so at still points to the
            // tag's start, and index=3> ends up as PC3.
            text.erase(text.find('>', at), 1);
            text.replace(at, sheet.tag.size(), sheet.name);
        }
    return text;
}

class ButtonGlyphsTest : public testing::Test {
protected:
    void SetUp() override {
        game.Start("W01_PracticeRoom_Pit");
        game.Frames(2);
        hero = TorvexMultiplayer::GetLocalPlayer();
        hero->controller = Input::Player(0);
    }
    void Use(ScriptedPad& pad) {
        game.Frames(3);
        // The button stays down over whole frames, so that the game sees the press before the
        // release.
        pad.Set("B", 1);
        game.Frames(2);
        pad.Set("B", 0);
        game.Frames(1);
    }
    void UseKeyboard() {
        game.Frames(3); // pads that were just connected count as used
        Hands::SetKey(Key::F, true);
        game.Frames(2);
        Hands::SetKey(Key::F, false);
        game.Frames(1);
    }
    std::string Shown(const std::string& text) const {
        return Short(CommonTools::ReplaceActionIdWithSpriteKey(text, hero));
    }

    // Declared before hero and therefore destroyed after it.
    GameBench game;
    Ref<PlatformerCharacter2D> hero;
};

TEST_F(ButtonGlyphsTest, PicturesShowWhatIsPrintedOnTheKey) {
    // The print wins over the place: Q printed at A gives PC3, not the PC0 of A. Z and Ö come out
    // as plain letters, while Ф falls back to the picture of its place.
    struct {
        const char *place, *printed, *shown;
    } cases[] = {{"A", "Q", "PC3"}, {"W", "Z", "Z"}, {"A", "Ф", "PC0"}, {";", "Ö", "Ö"}, {"Space", "Space", "PC6"}};
    for (const auto& [place, printed, shown] : cases)
        EXPECT_EQ(
            Short(ElementGlyph(ControllerType::Keyboard, {.element = place, .keyName = printed}, *hero->controller)),
            shown);
}

TEST_F(ButtonGlyphsTest, ActionsShowTheButtonOfTheDeviceInUse) {
    ScriptedPad xbox("Xbox Controller"), playStation("DualSense Wireless Controller"), nintendo("Pro Controller");
    // An action without a control on the device keeps its marks, as #Mouse# does on pads, and so
    // does an unknown name. Reload and Shoot joined by a slash come out as one picture, in either
    // order and with #X2 in front or not.
    struct {
        const char *text, *keyboard, *xbox, *playStation, *nintendo;
    } cases[] = {{"#Jump# or fall", "PC6 or fall", "Xbox2 or fall", "Ps2 or fall", "Switch2 or fall"},
                 {"#Use2#", "PC4", "Xbox5", "Ps5", "Switch5"},
                 {"#Run left##Run right#", "PC0PC1", "Xbox9Xbox9", "Ps9Ps9", "Switch9Switch9"},
                 {"#Crouch / Stomp#", "PC2", "Xbox11", "Ps11", "Switch11"},
                 {"#Quick View Map#", "PC19", "Xbox13", "Ps14", "Switch13"},
                 {"#Pause#", "PC15", "Start", "Start", "Switch14"},
                 {"#Mouse##Gamepad Aim Horizontal#", "PC11#Gamepad Aim Horizontal#", "#Mouse#Xbox10", "#Mouse#Ps10",
                  "#Mouse#Switch10"},
                 {"#X2#Reload# / #Shoot# 1/3", "PC8 1/3", "Xbox5 1/3", "Ps5 1/3", "Switch5 1/3"},
                 {"#Shoot#/#Reload#<b>x</b>", "PC8<b>x</b>", "Xbox5<b>x</b>", "Ps5<b>x</b>", "Switch5<b>x</b>"},
                 {"<color=#ff0000>#1</color> #Nothing#", "<color=#ff0000>#1</color> #Nothing#",
                  "<color=#ff0000>#1</color> #Nothing#", "<color=#ff0000>#1</color> #Nothing#",
                  "<color=#ff0000>#1</color> #Nothing#"},
                 {"", "", "", "", ""}};
    // Each device is used right before its column is checked, because the same texts give other
    // pictures once another device takes over.
    UseKeyboard();
    for (const auto& c : cases) EXPECT_EQ(Shown(c.text), c.keyboard);
    Use(xbox);
    for (const auto& c : cases) EXPECT_EQ(Shown(c.text), c.xbox);
    Use(playStation);
    for (const auto& c : cases) EXPECT_EQ(Shown(c.text), c.playStation);
    Use(nintendo);
    for (const auto& c : cases) EXPECT_EQ(Shown(c.text), c.nintendo);
    EXPECT_EQ(CommonTools::GetPlatformButtonsSpriteAssetName(), "KeyIcons_Switch");

    Input::TouchControls().Set("A", 1);
    game.Frames(2);
    EXPECT_EQ(Shown("#Jump#/#Alternative Jump#"), "Touch4");
    // The option counts from the very next call, without a frame in between: the second action is
    // dropped while it is off and shown once it is on.
    GameOptions::FindInstance()->leftStickJumpEnabled = true;
    EXPECT_EQ(Shown("#Jump#/#Alternative Jump#"), "Touch4/Touch0");
}

TEST_F(ButtonGlyphsTest, ALabelFollowsThePlayerToAnotherKey) {
    InputPlayer& player = Input::Player(0);
    const Ref<RichText> label = SceneObject::Make("Hint")->AddComponent<RichText>();
    UseKeyboard();
    CommonTools::ShowActionGlyphs(label, "#Use2#", hero);
    EXPECT_EQ(Short(label->text), "PC4");
    // Moves the first key of Use2 to M. The label has to go from PC4 to PC18 by itself within a
    // frame, as ShowActionGlyphs is not called again.
    player.Rebind(ControllerType::Keyboard, player.ElementMaps("Use2", ControllerType::Keyboard).at(0), "M");
    game.Frames(1);
    EXPECT_EQ(Short(label->text), "PC18");
    player.ResetBindings();
    game.Frames(1);
    EXPECT_EQ(Short(label->text), "PC4");
}

TEST_F(ButtonGlyphsTest, ALabelFollowsThePlayerToAnotherDevice) {
    ScriptedPad pad("Xbox Controller");
    Ref<RichText> label = SceneObject::Make("Hint")->AddComponent<RichText>();
    UseKeyboard();
    CommonTools::ShowActionGlyphs(label, "#Jump#!", hero);
    EXPECT_EQ(Short(label->text), "PC6!");
    Use(pad);
    EXPECT_EQ(Short(label->text), "Xbox2!");
    // This component sits on the same object and now supplies the text, so the picture of Use2 has
    // to appear where that of Jump was.
    Ref<LocalizedTextLabel> localized = label->Object().AddComponent<LocalizedTextLabel>();
    localized->localizedKey = "#Use2#"; // a missing text shows its key
    localized->replaceActionKeysWithIcon = true;
    game.Frames(1);
    EXPECT_NE(Short(label->text).find("Xbox5"), std::string::npos);
    // Text written from elsewhere ends the following: the change of device below must not bring
    // the old glyphs back.
    label->text = "Something else";
    UseKeyboard();
    EXPECT_EQ(label->text, "Something else");
}

TEST_F(ButtonGlyphsTest, SingleButtonsHaveTagsAndNames) {
    // #X2 leaves nothing behind, #BtnA becomes Touch4, and #KSpace gives a keyboard picture beside
    // the touch ones. Action names such as #Jump# are not handled by this call and stay.
    EXPECT_EQ(Short(CommonTools::ReplaceButtonKeyWithSpriteKey("#X2#BtnA, #LT #KSpace#LSDown #Jump#")),
              "Touch4, Touch2 PC6Touch11 #Jump#");
    ScriptedPad pad("DualSense Wireless Controller");
    Use(pad);
    std::pair<const char*, const char*> cases[] = {{"Back", "Ps8"},  {"A", "Ps4"},       {"Left Stick X", "Ps9"},
                                                   {"Space", "PC6"}, {"Start", "Start"}, {"", ""}};
    for (const auto& [name, expected] : cases) {
        // It has no initial value, so the call must write it even for names that it leaves alone,
        // such as Start and the empty one.
        bool replaced;
        EXPECT_EQ(Short(CommonTools::ReplaceStringWithSpriteKey(name, replaced, hero)), expected);
        EXPECT_EQ(replaced, std::string_view(name) != expected);
    }
}
}
