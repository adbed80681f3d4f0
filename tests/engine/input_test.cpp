/*
 * Plays keys, mouse, fingers and pads against an engine without a window and checks what two
 * players read from their actions. A test queues raw input through Hands or a ScriptedPad, runs a
 * frame so that it takes effect, and then asks a player or Input for presses, axes and the device
 * used last. The actions come from one table, and changed bindings go to a save folder that lasts
 * as long as one test. The last tests lay touch controls under the fingers and run timed scripts.
 */
#include "engine/input/input.h"

#include "engine/data/preferences.h"
#include "engine/engine.h"
#include "engine/input/play_script.h"
#include "engine/input/scripted_input.h"
#include "engine/input/touch_controls.h"
#include "engine/log.h"

#include <SDL.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

#include <filesystem>

namespace {
// Handed out once: the first question for a serial number takes it and leaves null, so a pad
// opened later has none again.
const char* serialOfNextPad = nullptr;
}
// The pads of tests have no serial number, so this answers in the place of SDL's own function.
const char* SDL_GameControllerGetSerial(SDL_GameController*) {
    return std::exchange(serialOfNextPad, nullptr);
}

namespace {
// A sign tells to which side of the axis an element pushes; Left Stick X has none and serves both.
// Several tests rest on the sharing in here: Space and A belong to Jump and to Submit, B to Reload
// and to Use2.
const auto kTable = nlohmann::json::parse(R"({
  "play": {
    "Horizontal": {"id": 0, "called": "Run", "minus": "Run left", "axis": true, "keyboard": ["-A", "+D", "-Left"],
                   "pad": ["Left Stick X", "-D-Pad Left", "+D-Pad Right"], "touch": ["Horizontal"]},
    "Jump": {"id": 22, "keyboard": ["Space"], "pad": ["Left Trigger", "A"], "touch": ["A"]},
    "Fire1": {"id": 8, "called": "Shoot", "mouse": ["Left Mouse Button"], "pad": ["Right Trigger"]},
    "Reload": {"id": 9, "pad": ["B"]},
    "Use2": {"id": 27, "pad": ["B"]},
    "Melee": {"id": 25, "keyboard": ["F"], "pad": ["X"]}
  },
  "menus": {"Submit": {"id": 4, "keyboard": ["Return", "Space"], "pad": ["A"]}}
})");

class InputTest : public testing::Test {
protected:
    void SetUp() override { Start(); }
    void TearDown() override {
        // The engine goes down first, while the folder it was given still exists.
        Engine::Stop();
        std::filesystem::remove_all(saves);
    }
    // Apart from SetUp, so that a test can stop the engine and start it again on the same folder.
    // The actions have to be set anew each time.
    void Start() {
        Engine::Start({.saveFolder = saves, .window = false, .seed = 1});
        Input::SetActions(kTable);
    }
    static void Frame() { Engine::Frame(0.02f); }
    static InputPlayer& First() { return Input::Player(0); }
    static InputPlayer& Second() { return Input::Player(1); }

    std::string saves = std::filesystem::temp_directory_path() / Join("torvex-input-", getpid());
};

TEST_F(InputTest, AnEdgeLastsOneWholeFrame) {
    Hands::SetKey(Key::Space, true);
    Frame();
    for (int reader = 0; reader < 2; ++reader) {
        EXPECT_TRUE(First().WasPressed("Jump"));
        EXPECT_TRUE(First().WasPressed(22));
        EXPECT_TRUE(Input::WasPressed(Key::Space));
    }
    Frame();
    EXPECT_TRUE(First().IsHeld("Jump") && !First().WasPressed("Jump"));
    Hands::SetKey(Key::Space, false);
    Frame();
    EXPECT_TRUE(First().WasReleased("Jump") && !First().IsAnyHeld());
}

TEST_F(InputTest, ATapWithinOneFrameIsNotLost) {
    Hands::SetKey(Key::Space, true);
    // Down and up arrive before the same frame. The press shows in this frame and the release is
    // held back to the next; the final state alone would show neither.
    Hands::SetKey(Key::Space, false);
    Hands::TurnWheel(1);
    Frame();
    EXPECT_TRUE(First().WasPressed("Jump"));
    EXPECT_EQ(Input::Scroll(), Vec2(0, 1));
    Frame();
    EXPECT_TRUE(First().WasReleased("Jump"));
    EXPECT_EQ(Input::Scroll(), Vec2());
}

TEST_F(InputTest, OppositeKeysCancelAndTwoForOneSideCountOnce) {
    Hands::SetKey(Key::A, true);
    // A and Left both push to minus, yet they give -1 and not -2. With D the sides cancel to 0,
    // while PreviousAxis still has the -1 of the frame before.
    Hands::SetKey(Key::Left, true);
    Frame();
    EXPECT_EQ(First().RawAxis("Horizontal"), -1);
    Hands::SetKey(Key::D, true);
    Frame();
    EXPECT_EQ(First().RawAxis("Horizontal"), 0);
    EXPECT_EQ(First().PreviousAxis(0), -1);
}

TEST_F(InputTest, EachPlayerHasItsOwnPad) {
    ScriptedPad one("Pad one"), two("Pad two");
    Frame();
    ASSERT_EQ(Input::Controllers(ControllerType::Joystick).size(), 2u);
    // With true the pad becomes this player's alone: the first player reads no Jump below although
    // its trigger is down.
    Second().Add(Input::Controllers(ControllerType::Joystick)[1], true);
    one.Set("Left Stick X", -1);
    two.Set("Left Trigger", 1);
    Frame();
    EXPECT_EQ(First().RawAxis("Horizontal"), -1);
    EXPECT_FALSE(First().IsHeld("Jump"));
    EXPECT_TRUE(Second().WasPressed("Jump"));
    EXPECT_EQ(Second().RawAxis("Horizontal"), 0);
    EXPECT_EQ(First().LastActive()->name, "Pad one");
    EXPECT_EQ(Second().LastActive()->name, "Pad two");
    EXPECT_EQ(Input::LastKind(), InputKind::Pad);

    Second().LastActive()->Rumble(2, -0.5f);
    EXPECT_EQ(two.Rumble(), Vec2(1, 0));
    EXPECT_EQ(one.Rumble(), Vec2());
}

TEST_F(InputTest, SticksRestAtExactlyZeroAndGrowFromThere) {
    ScriptedPad pad;
    Frame();
    pad.Set("Left Stick X", 0.15f);
    Frame();
    EXPECT_EQ(First().RawAxis("Horizontal"), 0);
    pad.Set("Left Stick X", 0.6f);
    Frame();
    // RawAxis passes the push on as it is, but Axis grows from zero at the edge of the dead zone.
    // These numbers fit an edge of 0.2: (0.6 - 0.2) / (1 - 0.2) = 0.5.
    EXPECT_NEAR(First().RawAxis("Horizontal"), 0.6f, 0.001f);
    EXPECT_NEAR(First().Axis("Horizontal"), 0.5f, 0.001f);
    pad.Set("Left Stick X", 0);
    pad.Set("D-Pad Right", 1);
    Frame();
    EXPECT_EQ(First().Axis("Horizontal"), 1);
    EXPECT_EQ(First().LastActive()->Axis(6), 1);
    EXPECT_TRUE(First().LastActive()->WasPressed(11));
}

TEST_F(InputTest, APadPulledOutInPlayLetsGoAndComesBackToItsPlayer) {
    auto pad = std::make_unique<ScriptedPad>("Worn pad");
    Frame();
    Ref<Controller> controller = Input::Controllers(ControllerType::Joystick).at(0);
    Second().Add(controller, true);
    pad->Set("A", 1);
    Frame();
    EXPECT_TRUE(Second().IsHeld("Jump"));
    // A is still down here. Losing the pad has to end the press, or Jump would stay held with
    // nothing left to release it.
    pad.reset();
    Frame();
    EXPECT_TRUE(Second().WasReleased("Jump"));
    EXPECT_EQ(controller, nullptr);
    EXPECT_EQ(Second().LastActive(), nullptr);

    pad = std::make_unique<ScriptedPad>("Worn pad");
    Frame();
    pad->Set("A", 1);
    Frame();
    EXPECT_TRUE(Second().WasPressed("Jump"));
    EXPECT_FALSE(First().IsHeld("Jump"));
}

TEST_F(InputTest, APadComesBackToItsPlayerAlsoAfterHisFriendPutTheSameKindOnItsCable) {
    // Pads with one name and no serial number cannot be told apart, so a returning one must be
    // placed by who lost one.
    const auto connect = [] { return std::make_unique<ScriptedPad>("Twin pad"); };
    auto firsts = connect(), seconds = connect();
    Frame();
    Second().Add(Input::Controllers(ControllerType::Joystick).at(1), true);
    const auto wired = connect();
    Frame();
    firsts.reset();
    seconds.reset();
    Frame();
    seconds = connect();
    Frame();
    seconds->Set("A", 1);
    Frame();
    EXPECT_TRUE(Second().WasPressed("Jump"));
    EXPECT_FALSE(First().IsHeld("Jump"));
}

TEST_F(InputTest, TwoPadsOfOneMakeComeBackToTheirPlayersInAnyOrder) {
    // The serial is set before the frame because the new pad is asked for it there. Two pads in
    // one frame would compete for a single serial.
    const auto connect = [](const char* serial) {
        auto pad = std::make_unique<ScriptedPad>("Twin pad");
        serialOfNextPad = serial;
        Frame();
        return pad;
    };
    auto firsts = connect("1"), seconds = connect("2");
    Second().Add(Input::Controllers(ControllerType::Joystick).at(1), true);
    // They leave as first, second and return as second, first, so matching by order would swap the
    // players. A and X then show who holds which pad.
    for (auto* pad : {&firsts, &seconds}) {
        pad->reset();
        Frame();
    }
    seconds = connect("2");
    firsts = connect("1");
    firsts->Set("A", 1);
    seconds->Set("X", 1);
    Frame();
    EXPECT_TRUE(First().IsHeld("Jump") && !First().IsHeld("Melee"));
    EXPECT_TRUE(Second().IsHeld("Melee") && !Second().IsHeld("Jump"));
}

TEST_F(InputTest, TheDeviceInHandIsTheOneUsedLast) {
    ScriptedPad pad;
    Frame();
    EXPECT_EQ(Input::LastActive(), nullptr);
    pad.Set("X", 1);
    Frame();
    EXPECT_EQ(First().LastActive()->type, ControllerType::Joystick);
    Hands::MoveMouse(Input::Pointer() + Vec2(1, 1)); // somebody leans on the table
    Frame();
    EXPECT_EQ(Input::LastKind(), InputKind::Pad);
    Hands::SetMouse(0, true);
    Frame();
    EXPECT_EQ(First().LastActive()->type, ControllerType::Mouse);
    EXPECT_EQ(Input::LastKind(), InputKind::KeyboardAndMouse);
    // A player also remembers the last device of a given type, so the pad is still found after the
    // mouse took over.
    EXPECT_EQ(First().LastActive(ControllerType::Joystick)->type, ControllerType::Joystick);
    pad.Set("Left Stick X", 1); // a friend moves, while somebody presses a key
    Hands::SetKey(Key::D, true);
    Frame();
    // Pad and key came within the same frame, and the keyboard wins.
    EXPECT_EQ(Input::LastActive()->type, ControllerType::Keyboard);
    Hands::Touch(1, Hands::Finger::Down, {10, 10});
    Frame();
    EXPECT_EQ(Input::LastKind(), InputKind::Touch);
    EXPECT_EQ(First().LastActive()->type, ControllerType::Custom);
}

TEST_F(InputTest, ThePointerCountsFromTheBottomLeft) {
    Hands::MoveMouse({300, 20});
    Hands::SetMouse(0, true);
    Frame();
    EXPECT_EQ(Input::Pointer(), Vec2(300, 20));
    EXPECT_TRUE(Input::WasPointerPressed() && Input::WasMousePressed(0) && First().WasPressed("Fire1"));
}

TEST_F(InputTest, NewKeysSurviveARestartAndSwapWithTheirFormerAction) {
    EXPECT_EQ(First().ElementMaps("Horizontal", ControllerType::Keyboard).at(0).element, "A");
    ElementMap jump = First().ElementMaps("Jump", ControllerType::Keyboard).at(0);
    // Jump goes from Space to F, which Melee had, and Melee gets Space in return, so neither is
    // left without a key.
    ASSERT_TRUE(First().Rebind(ControllerType::Keyboard, jump, "F"));
    EXPECT_FALSE(First().Rebind(ControllerType::Keyboard, jump, "Anykey"));
    Engine::Stop();
    Start();
    Hands::SetKey(Key::F, true);
    Frame();
    EXPECT_TRUE(First().WasPressed("Jump") && !First().IsHeld("Melee"));
    EXPECT_EQ(First().ElementMaps("Melee", ControllerType::Keyboard).at(0).element, "Space");
    EXPECT_EQ(First().ElementMaps("Submit", ControllerType::Keyboard).at(1).element, "Space"); // menus keep theirs
    EXPECT_EQ(Second().ElementMaps("Jump", ControllerType::Keyboard).at(0).element, "Space");
    First().ResetBindings();
    EXPECT_EQ(First().ElementMaps("Jump", ControllerType::Keyboard).at(0).element, "Space");
}

TEST_F(InputTest, AKeyWithoutAMeaningLeavesTheActionItsUsualOne) {
    Preferences::SetText(Join("Controls.", First().name, ".Keyboard"), R"({"Jump": ["Anykey"], "Melee": ["G"]})");
    Preferences::Save();
    Engine::Stop();
    Start();
    // One unknown key does not spoil the rest: Melee takes its G, while Jump falls back to Space
    // from the table.
    EXPECT_EQ(First().ElementMaps("Melee", ControllerType::Keyboard).at(0).element, "G");
    ASSERT_EQ(First().ElementMaps("Jump", ControllerType::Keyboard).size(), 1u);
    EXPECT_EQ(First().ElementMaps("Jump", ControllerType::Keyboard)[0].element, "Space");
}

TEST_F(InputTest, ActionsThatShareAButtonMoveTogetherWhenAnotherOneGetsIt) {
    const auto onPad = [](const char* action) { return First().ElementMaps(action, ControllerType::Joystick).at(0); };
    const auto all = [&] { return onPad("Use2").element + onPad("Reload").element + onPad("Melee").element; };
    ASSERT_EQ(all(), "BBX");
    // Use2 and Reload both sit on B. Moving Use2 to X takes Reload along and gives Melee the B.
    // With the free Y below there is nobody to swap with, so Use2 moves alone.
    First().Rebind(ControllerType::Joystick, onPad("Use2"), "X");
    EXPECT_EQ(all(), "XXB");
    First().Rebind(ControllerType::Joystick, onPad("Use2"), "Y"); // nobody has it
    EXPECT_EQ(all(), "YXB");
    First().ResetBindings();
}

TEST_F(InputTest, APressForAMenuIsNoneForTheGameUntilTheButtonWasLetGo) {
    for (const Key key : {Key::Space, Key::F}) Hands::SetKey(key, true);
    Frame();
    // The wait applies to the buttons behind Submit, not to the action. Space is therefore silent
    // for Jump as well, while F goes on counting for Melee.
    First().AwaitReleaseOf({"Submit"});
    Frame();
    EXPECT_FALSE(First().IsHeld("Jump")) << "that is Space, too";
    EXPECT_TRUE(First().IsHeld("Melee"));
    for (const bool isDown : {false, true}) {
        Hands::SetKey(Key::Space, isDown);
        Frame();
    }
    EXPECT_TRUE(First().WasPressed("Jump"));
}

TEST_F(InputTest, AFingerThatRestsOnATriggerHasLetItGo) {
    ScriptedPad pad;
    Frame();
    // Both values are a finger lying lightly on the trigger. If it still held Jump after
    // AwaitRelease, the press of A would not count as a new one.
    for (const float rest : {0.1f, 0.3f}) {
        pad.Set("Left Trigger", 1);
        Frame();
        EXPECT_TRUE(First().WasPressed("Jump"));
        pad.Set("Left Trigger", rest);
        First().AwaitRelease();
        Frame();
        EXPECT_EQ(First().LastActive()->Axis(4), 0);
        pad.Set("A", 1);
        Frame();
        EXPECT_TRUE(First().WasPressed("Jump")) << rest;
        pad.Set("A", 0);
        Frame();
    }
}

TEST_F(InputTest, ActionsThatAreSetApartShareNoButton) {
    ScriptedPad pad;
    Frame();
    // Returns the names of the actions set off, in the order asked. The frame of the release is
    // read too, so a press reported twice would show.
    const auto answers = [&](Key key, const char* button) {
        std::string actions;
        for (const bool isDown : {true, false}) {
            button ? pad.Set(button, isDown) : Hands::SetKey(key, isDown);
            Frame();
            for (const char* action : {"Jump", "Submit"})
                if (First().WasPressed(action)) actions += action;
        }
        return actions;
    };
    for (const bool areApart : {true, false}) {
        // A shared button goes to the action that has no other on that device. Space is Jump's one
        // key, while Submit keeps Return; A is Submit's one pad button, while Jump keeps the
        // trigger. An empty list lifts this again, and Cancel, which the table lacks, does no
        // harm.
        areApart ? First().SetApart("Jump", {"Cancel", "Submit"}) : First().SetApart("Jump", {});
        EXPECT_EQ(answers(Key::Space, nullptr), areApart ? "Jump" : "JumpSubmit");
        EXPECT_EQ(answers(Key::Return, nullptr), "Submit");
        EXPECT_EQ(answers({}, "A"), areApart ? "Submit" : "JumpSubmit") << "a pad has no other button for it";
        EXPECT_EQ(answers({}, "Left Trigger"), "Jump");
    }
}

TEST_F(InputTest, FingersPushWhatTheyLandOn) {
    auto place = [](auto control, Vec2 at, Vec2 size) {
        control->size = size;
        control->Object().SetPosition(at);
        return control;
    };
    // Lies under both fingers, but it was made first, and the later controls above it get them.
    auto half = place(SceneObject::Make("half")->AddComponent<TouchRegion>(), {320, 360}, {640, 720});
    place(SceneObject::Make("stick")->AddComponent<TouchStick>(), {200, 200}, {200, 200});
    auto button = place(SceneObject::Make("button")->AddComponent<TouchButton>(), {500, 200}, {100, 100});
    Hands::Touch(1, Hands::Finger::Down, {150, 200});
    Hands::Touch(2, Hands::Finger::Down, {510, 210});
    Frame();
    // The stick reaches 100 to each side of its middle at 200, so (150 - 200) / 100 = -0.5.
    EXPECT_EQ(First().RawAxis("Horizontal"), -0.5f);
    EXPECT_TRUE(First().WasPressed("Jump"));
    EXPECT_FALSE(half->IsHeld()); // it lies below both
    // The finger leaves the stick but stays bound to it until lifted, and the push stops at 1.
    Hands::Touch(1, Hands::Finger::Moves, {900, 200});
    // Switching a button off under a resting finger has to release its action as well.
    button->SetEnabled(false);
    Frame();
    EXPECT_EQ(First().RawAxis("Horizontal"), 1);
    EXPECT_TRUE(First().WasReleased("Jump"));
    Hands::Touch(1, Hands::Finger::Up, {900, 200});
    Frame();
    EXPECT_EQ(First().RawAxis("Horizontal"), 0);
}

TEST_F(InputTest, AStickWithARingComesToTheThumbAndTurnsBackAtOnce) {
    auto stick = SceneObject::Make("stick")->AddComponent<TouchStick>();
    stick->size = {600, 600};
    stick->ring = SceneObject::Make("ring", stick->Object());
    stick->ring->SetPosition({50, 50, 0});
    Hands::Touch(1, Hands::Finger::Down, {200, 100});
    Frame();
    EXPECT_EQ(First().RawAxis("Horizontal"), 0);
    Hands::Touch(1, Hands::Finger::Moves, {500, 100});
    Frame();
    EXPECT_EQ(First().RawAxis("Horizontal"), 1);
    // At 500 the thumb had drawn the centre after it. The result fits a reach of 100: the centre
    // stands at 400, and (350 - 400) / 100 = -0.5. A centre left at 200 would still push right.
    Hands::Touch(1, Hands::Finger::Moves, {350, 100});
    Frame();
    EXPECT_EQ(First().RawAxis("Horizontal"), -0.5f);
    Hands::Touch(2, Hands::Finger::Down, {100, 100}); // the other thumb strays
    Frame();
    EXPECT_EQ(First().RawAxis("Horizontal"), -0.5f);
    Hands::Touch(1, Hands::Finger::Up, {350, 100});
    Hands::Touch(2, Hands::Finger::Up, {100, 100});
    Frame();
    EXPECT_EQ(First().RawAxis("Horizontal"), 0);
    EXPECT_EQ(stick->ring->Position(), Vec3(50, 50));
}

TEST_F(InputTest, AThumbAimsAsItSlidesAndRunsEvenly) {
    for (const bool runs : {false, true}) {
        auto stick = SceneObject::Make("stick")->AddComponent<TouchStick>();
        stick->size = {600, 600};
        stick->ring = SceneObject::Make("ring", stick->Object());
        // The slide goes two across for one up. Aiming keeps that direction, while running turns
        // it to straight right at full length.
        stick->isForRunning = runs;
        Hands::Touch(1, Hands::Finger::Down, {0, 0});
        Frame();
        for (int step = 1; step <= 10; ++step) {
            Hands::Touch(1, Hands::Finger::Moves, {step * 20.f, step * 10.f});
            Frame();
        }
        // Read by number from the touch controls, as the table has an action for the first axis
        // alone.
        const Vec2 push{Input::TouchControls().Axis(0), Input::TouchControls().Axis(1)};
        EXPECT_NEAR(push.Angle(), runs ? 0 : Vec2(2, 1).Angle(), 1);
        EXPECT_NEAR(push.Length(), 1, 0.01f);
        Hands::Touch(1, Hands::Finger::Up, {200, 100});
        Frame();
        DestroyNow(stick->Object());
    }
}

TEST_F(InputTest, TypedTextComesOncePerFrame) {
    Hands::Type("Zoë");
    // Joins the typed text as \b, and staying down adds no second one in the next frame.
    Hands::SetKey(Key::Backspace, true);
    Frame();
    EXPECT_EQ(Input::TypedText(), "Zoë\b");
    Frame();
    EXPECT_EQ(Input::TypedText(), "");
}

TEST_F(InputTest, AScriptPlaysInTime) {
    PlayScript script(
        "0.1 hold Horizontal -0.5 for 0.1 # left\n\n0 press Jump\n0.2 pad Left Stick X 1 for 9\n0.3 say hi");
    std::string moves;
    for (int frame = 0; frame < 25; ++frame) {
        // Played before the frame, so that its input counts in this one. Jump is held for frames 0
        // to 4; at frame 5, 0.1 s, the hold to the left begins, and at frame 10, 0.2 s, the pad
        // takes over.
        script.Play(frame * 0.02);
        Frame();
        float way = First().RawAxis("Horizontal");
        moves += First().IsHeld("Jump") ? 'J' : way < 0 ? '<' : way > 0 ? '>' : '.';
    }
    EXPECT_EQ(moves, "JJJJJ<<<<<>>>>>>>>>>>>>>>");
    EXPECT_FALSE(script.IsOver());
}

TEST_F(InputTest, AFaultyScriptNamesItsLine) {
    const std::pair<const char*, const char*> cases[] = {
        {"1 press Jump\npress Jump", "play.txt:2: expected a time in seconds at the start of the line"},
        {"1 press Jumper", "play.txt:1: there is no action 'Jumper'"},
        {"1 hold Horizontal 1 for long", "play.txt:1: expected a number of seconds after 'for'"},
        {"1 click 20", "play.txt:1: expected a point, as in 640 360"},
        {"1 pad Nose", "play.txt:1: a pad has no 'Nose'"},
        {"1 key", "play.txt:1: expected the name of a key"},
        {"2 dance",
         "play.txt:1: after the time must come one of: click hold key pad picture point press quit say touch"},
    };
    for (const auto& [text, message] : cases) {
        try {
            // The constructor reads the whole text, so a mistake on a late line is thrown before
            // anything is played. Lines count from 1.
            PlayScript(text, "play.txt");
            ADD_FAILURE() << text;
        } catch (const GameError& error) {
            EXPECT_STREQ(error.what(), message);
        }
    }
}
}
