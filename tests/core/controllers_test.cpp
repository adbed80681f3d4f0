/*
 * Checks which player holds which device, and that windows and heroes obey the right hands, when
 * friends join, leave, swap devices or lose a pad. ScriptedPad and Hands play the part of the
 * hardware, and GameMaster::SetCoopActive brings a friend in or sends him away. Input is taken up
 * as frames run, so a press is set, frames pass, and it is released in the same manner. The
 * outcome is read from the input players, mostly as the short text of InHands, or from the heroes
 * of the session.
 */
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/input/scripted_input.h"
#include "engine/random.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "presentation/devices/device_popups.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/ui_root.h"

#include <gtest/gtest.h>

namespace {
// Two pads are plugged in before the room starts, so they are numbers 0 and 1 for each test, and a
// pad that a test adds becomes number 2.
class ControllersTest : public testing::Test {
protected:
    // Declared before the pads, so it is made before them and outlives them.
    GameBench game;
    ScriptedPad left{"Left pad"}, right{"Right pad"};
    // Can be found only when a room runs, so SetUp fetches it after the start.
    Ref<SessionData> session;

    void SetUp() override {
        game.Start("W01_PracticeRoom_Pit");
        game.Seconds(0.5f);
        session = SessionData::FindInstance();
    }
    // Presses and releases, with two frames for each, so that both changes are noticed as separate
    // events.
    void Tap(ScriptedPad& pad, std::string_view button) {
        for (const float push : {1.f, 0.f}) {
            pad.Set(button, push);
            game.Frames(2);
        }
        game.Seconds(0.6f); // the next screen answers only after a moment
    }
    // Numbers follow the list of connected pads, so they move up when an earlier pad is unplugged.
    // A number that isn't there throws.
    static Ref<Controller> Pad(size_t number) { return Input::Controllers(ControllerType::Joystick).at(number); }
    // What is in both players' hands: k for the keyboard, m for the mouse, t for the screen, then the pads' numbers.
    static std::string InHands() {
        // For example, "kmt0|1" means that the first player has the keyboard, the mouse, the
        // screen and the left pad, and the second has the right pad.
        std::string text;
        for (int player : {0, 1}) {
            const InputPlayer& hands = Input::Player(player);
            if (player == 1) text += '|';
            if (hands.HasKeyboard()) text += 'k';
            if (hands.HasMouse()) text += 'm';
            if (hands.Has(ControllerType::Custom)) text += 't';
            // A third pad isn't listed, so tests that plug one in ask Has(Pad(2)) or see its
            // owner's side stay empty.
            for (size_t i : {0u, 1u})
                if (hands.Has(Pad(i))) text += char('0' + i);
        }
        return text;
    }
};

TEST_F(ControllersTest, ThePadOfWhoJoinsIsTheirsUntilTheyLeave) {
    GameMaster::AssignAllControllersToPlayer(0);
    EXPECT_EQ(InHands(), "kmt01|");
    GameMaster::SetCoopActive(true, Pad(1), false);
    EXPECT_EQ(InHands(), "kmt0|1");
    GameMaster::SetCoopActive(false, {}, false);
    EXPECT_EQ(InHands(), "kmt01|");
    GameMaster::SetCoopActive(true, {}, false); // came to the keyboard
    EXPECT_EQ(InHands(), "t01|km");
    // The friend is already there, so this is a change of device: keyboard and mouse go back to
    // the first player as the screen goes over.
    GameMaster::SetCoopActive(true, Input::TouchControls(), false);
    EXPECT_EQ(InHands(), "km01|t");
    GameMaster::AssignAllControllersToPlayer(0);
    EXPECT_EQ(InHands(), "kmt01|");
    // Holding the device isn't enough: its buttons must be assigned again after it has been away.
    EXPECT_FALSE(Input::Player(0).Maps(ControllerType::Custom).empty());
}

TEST_F(ControllersTest, EachDeviceSteersOneHeroHoweverTheyAreSwapped) {
    // Devices 0 and 1 are the pads, Keyboard is 2, and All is their number, 3.
    enum { Keyboard = 2, All };
    // Uses the key for the keyboard and the element for a pad, so callers name both and needn't
    // know which device it is.
    const auto push = [&](int device, Key key, std::string_view element, bool isDown) {
        device == Keyboard ? Hands::SetKey(key, isDown) : (device == 0 ? left : right).Set(element, isDown);
        game.Frames(2);
    };
    // Two rules at once: each device moves exactly one hero, and together they reach all active
    // ones. With two heroes, devices that steer 0, 1 and 0 give the set {0, 1}, whose size 2 fits.
    // If all three steered hero 0, the size would be 1 and the check would fail.
    const auto expectAllSteer = [&] {
        std::set<int> steered;
        for (int device = 0; device < All; ++device) {
            push(device, Key::D, "Left Stick X", true);
            int heroes = 0;
            for (const Ref<PlatformerCharacter2D>& hero : session->activePlayers)
                if (hero->controller->RawAxis("Horizontal") > 0) {
                    steered.insert(hero->playerIndex);
                    ++heroes;
                }
            EXPECT_EQ(heroes, 1) << "device " << device;
            push(device, Key::D, "Left Stick X", false);
        }
        EXPECT_EQ(steered.size(), session->activePlayers.size());
    };
    MainMenu& menu = *UIRoot::Get()->MainMenu();
    // Stops at the first failure, as later swaps would start from a state that is already wrong.
    for (int swap = 0; swap < 200 && !HasFailure(); ++swap) {
        SCOPED_TRACE(testing::Message() << "before swap " << swap << ": " << InHands());
        expectAllSteer();
        GameOptions::FindInstance()->PauseGame(false, false, false);
        game.Frames(2);
        // The same must hold during a pause, when the axes are still read although the heroes
        // stand still.
        expectAllSteer();
        // Drawn apart from each other, so the device that joins may be the one that opened the
        // page.
        const int opener = Random(0, All), taken = Random(0, All);
        // A press just before makes this the device used last when the page is opened.
        push(opener, Key::X, "X", true);
        push(opener, Key::X, "X", false);
        UIRoot::Get()->PauseMenuPanel()->ReassignControllersButton();
        ASSERT_EQ(menu.GetActualPanel(), MainMenu::Panel::AddPlayer);
        game.Read();
        push(taken, Key::X, "X", true);
        push(taken, Key::X, "X", false);
        // Not each choice closes the page. Play has to go on in any case, or the next round would
        // begin inside the menu.
        if (menu.GetActualPanel() != MainMenu::Panel::None) UIRoot::Get()->PauseMenuPanel()->Continue();
        game.Frames(2);
    }
    EXPECT_TRUE(session->IsCoOp());
}

TEST_F(ControllersTest, APageOfButtonsBelongsToWhoOpenedIt) {
    GameMaster::SetCoopActive(true, Pad(1), false);
    const auto dashOf = [](int player) {
        return Input::Player(player).ElementMaps("Dash", ControllerType::Joystick).at(0).element;
    };
    // Noted before anything is changed, as the measure for both players.
    const std::string standard = dashOf(0);
    MainMenu& menu = *UIRoot::Get()->MainMenu();
    // Each round ends with the standard buttons and in play, so the second begins like the first
    // with the roles exchanged.
    for (const int player : {0, 1}) {
        ScriptedPad &own = player == 0 ? left : right, &friends = player == 0 ? right : left;
        Tap(own, "Start");
        menu.GoToPanel(MainMenu::Panel::Controls, MainMenu::Panel::Pause, menu.currentPanelObject);
        menu.ScreenOf(MainMenu::Panel::Controls)->FindChild("Dash")->GetComponent<Button>()->Select();
        // Asks for a new button for Dash. The friend's press that follows must not be taken as the
        // answer.
        Tap(own, "A");
        Tap(friends, "X");
        // Joining both names compares both players in one check.
        EXPECT_EQ(dashOf(0) + dashOf(1), standard + standard);
        Tap(own, "Y");
        // Written with the owner first: his Dash is now Y, and the friend's is untouched.
        EXPECT_EQ(dashOf(player) + dashOf(1 - player), "Y" + standard);

        Tap(own, "Y"); // asks for the standard buttons
        // The friend can neither agree nor refuse, so the question must still stand after both of
        // his presses.
        Tap(friends, "A");
        Tap(friends, "B");
        EXPECT_EQ(menu.GetActualPanel(), MainMenu::Panel::Confirm);
        EXPECT_EQ(dashOf(player), "Y");
        Tap(own, "A");
        EXPECT_EQ(dashOf(player), standard);
        EXPECT_EQ(menu.GetActualPanel(), MainMenu::Panel::Controls);
        Tap(own, "B");
        Tap(friends, "B"); // the pause menu is for both
        EXPECT_TRUE(GameMaster::gm->isGamePlay());
    }
}

TEST_F(ControllersTest, WhatEachSetWithHisPadBeforeTheyWereTwoIsHis) {
    const auto buttonOf = [](int player, const char* action) {
        return Input::Player(player).ElementMaps(action, ControllerType::Joystick)[0];
    };
    // Rebind is told the player but not which pad is meant, and both pads are still the first
    // player's. The tap right before it shows whose pad the change belongs to.
    const auto change = [&](ScriptedPad& pad, const char* action, const char* button) {
        Tap(pad, "X");
        Input::Player(0).Rebind(ControllerType::Joystick, buttonOf(0, action), button);
    };
    // The four rounds cover both orders of the changes, and a friend who changes the same action
    // or another one.
    for (const bool isFriendFirst : {false, true})
        for (const char* friends : {"Dash", "Melee"}) {
            SCOPED_TRACE(testing::Message() << friends << ", friend first: " << isFriendFirst);
            if (isFriendFirst) change(right, friends, "B");
            change(left, "Dash", "Y");
            if (!isFriendFirst) change(right, friends, "B");
            GameMaster::SetCoopActive(true, Pad(1), false);
            EXPECT_EQ(buttonOf(0, "Dash").element, "Y");
            // Holds the friend's change away from the first player: with "Melee" the friend has B
            // there, and this one still has X.
            EXPECT_EQ(buttonOf(0, "Melee").element, "X");
            EXPECT_EQ(buttonOf(1, friends).element, "B");
            // Matters when the friend has changed Melee: his Dash must not take over the Y of the
            // first player.
            EXPECT_NE(buttonOf(1, "Dash").element, "Y");
            GameMaster::SetCoopActive(false, {}, false);
            // The bindings would otherwise carry over into the next round and hide what it
            // changes.
            for (const int player : {0, 1}) Input::Player(player).ResetBindings();
        }
}

TEST_F(ControllersTest, APadThatComesBackAfterItsPlayerHasLeftIsNotLost) {
    auto pad = std::make_unique<ScriptedPad>("Third pad");
    game.Frames(2);
    GameMaster::SetCoopActive(true, Pad(2), false);
    // Destroying the scripted pad is what pulls it out.
    pad.reset();
    game.Frames(2);
    // The friend leaves while the pad is away, so when it returns there is no second player to
    // give it to.
    GameMaster::SetCoopActive(false, {}, false);
    pad = std::make_unique<ScriptedPad>("Third pad");
    game.Frames(2);
    EXPECT_TRUE(Input::Player(0).Has(Pad(2)));
}

TEST_F(ControllersTest, WhoLosesHisPadGetsTheNextOneAndMeanwhileHisFriendSteersHisWindows) {
    auto lost = std::make_unique<ScriptedPad>("Third pad");
    game.Frames(1);
    GameMaster::SetCoopActive(true, Pad(2), false);
    const Ref<PlatformerCharacter2D> second = session->players[1];
    // Both players use their devices in the same frames, so each has one that he has played with.
    Hands::SetKey(Key::D, true); // the first player's
    lost->Set("X", 1);
    game.Frames(2);
    Hands::SetKey(Key::D, false);
    lost->Set("X", 0);
    game.Frames(2);
    EXPECT_EQ(GameMaster::HandsFor(*second)->id, 1);

    const Ref<SceneObject> notice = UIRoot::Get()->UIGamepadDisconnected()->Object();
    // In the second round the pad is there for two frames without a press, and its loss must be
    // announced all the same.
    for (const bool isBack : {false, true}) { // and gone again before anybody has touched it
        if (isBack) lost = std::make_unique<ScriptedPad>("Third pad");
        game.Frames(2);
        lost.reset();
        game.Frames(3);
        EXPECT_TRUE(notice->IsActive()) << isBack;
        EXPECT_EQ(Time::Scale(), 0);
        // The second hero has nobody's device of his own now, so his windows listen to the first
        // player.
        EXPECT_EQ(GameMaster::HandsFor(*second)->id, 0);
        game.Seconds(0.7f); // it can be read first
        Hands::SetKey(Key::Space, true);
        game.Frames(2);
        Hands::SetKey(Key::Space, false);
        EXPECT_FALSE(notice->IsActive());
        // Closing the notice leads to the pause menu and not straight back into play.
        EXPECT_TRUE(UIRoot::Get()->PauseMenuPanel()->Object().IsActive());
    }

    const ScriptedPad other{"Pad of another make"};
    game.Frames(2);
    // The third pad is gone, so the new one is number 2. It goes to who lacks one, although its
    // name is another.
    EXPECT_TRUE(Input::Player(1).Has(Pad(2)) && !Input::Player(0).Has(Pad(2)));
    EXPECT_EQ(GameMaster::HandsFor(*second)->id, 1);
}

TEST_F(ControllersTest, WhoLosesHisPadCanTakeUpWhatNobodyPlaysWith) {
    // The first player is seen to play with the left pad, which leaves the keyboard as a device
    // nobody plays with.
    Tap(left, "X");
    auto lost = std::make_unique<ScriptedPad>("Third pad");
    game.Frames(1);
    GameMaster::SetCoopActive(true, Pad(2), false);
    Tap(*lost, "X");
    // Moving the mouse must not count as playing, or keyboard and mouse wouldn't be free later.
    Hands::MoveMouse({300, 300}); // a nudge of the table
    game.Frames(2);
    lost.reset();
    game.Seconds(0.7f);
    Tap(left, "X"); // his friend's
    // The second player's hands are empty: a press on the pad his friend plays with doesn't hand
    // it over.
    EXPECT_EQ(InHands(), "kmt01|");
    Hands::SetKey(Key::Space, true);
    game.Frames(2);
    Hands::SetKey(Key::Space, false);
    // One key brings him the mouse as well, as the two go together.
    EXPECT_EQ(InHands(), "t01|km");
}

TEST_F(ControllersTest, WhoStaysKeepsTheFriendsPadAlsoWhenHePutsItOnItsCable) {
    auto wireless = std::make_unique<ScriptedPad>("Third pad");
    game.Frames(1);
    GameMaster::SetCoopActive(true, Pad(2), false);
    Tap(*wireless, "X");
    GameMaster::SetCoopActive(false, {}, false);
    game.Frames(2);
    // For a moment the same pad is there twice, as numbers 2 and 3. Once the wireless one is gone,
    // the wired one moves up to 2, which is what the last check looks at.
    const ScriptedPad wired{"Third pad"};
    game.Frames(2);
    wireless.reset();
    game.Frames(2);
    EXPECT_TRUE(Input::Player(0).Has(Pad(2)));
}

// Doesn't use the fixture, because these two pads must be the only ones and be plugged in before
// the room starts. They share one name, so the name can't tell whose is whose.
TEST(TwoPadsTest, ThatWereAwayTogetherComeBackToTheirPlayers) {
    GameBench game;
    const auto plugIn = [&game] {
        auto pad = std::make_unique<ScriptedPad>("Pad");
        game.Frames(2);
        return pad;
    };
    auto first = plugIn(), second = plugIn();
    game.Start("W01_PracticeRoom_Pit");
    Hands::SetKey(Key::D, true); // the first player has also used the keys
    game.Frames(2);
    Hands::SetKey(Key::D, false);
    game.Seconds(0.5f);
    GameMaster::SetCoopActive(true, Input::Controllers(ControllerType::Joystick).at(1), false);
    for (const float push : {1.f, 0.f}) {
        first->Set("X", push);
        game.Frames(2);
    }
    // No frame runs between the two, so they are lost at the same moment.
    first.reset();
    second.reset();
    game.Seconds(1);
    first = plugIn();
    second = plugIn();
    // One pad for each: if both had gone to the same player, the sizes would be 2 and 0.
    for (const int player : {0, 1}) EXPECT_EQ(Input::Player(player).Controllers(ControllerType::Joystick).size(), 1u);
}

TEST_F(ControllersTest, OnlyAPadThatWasPlayedWithIsMissed) {
    const Ref<SceneObject> notice = UIRoot::Get()->UIGamepadDisconnected()->Object();
    for (const bool isPlayedWith : {false, true}) {
        auto lost = std::make_unique<ScriptedPad>("Third pad");
        game.Frames(2);
        // The keyboard is in use in both rounds, so the single difference between them is the
        // press on the pad.
        Hands::SetKey(Key::D, true);
        game.Frames(2);
        Hands::SetKey(Key::D, false);
        lost->Set("X", isPlayedWith);
        game.Frames(2);
        lost.reset();
        game.Frames(3);
        EXPECT_EQ(notice->IsActive(), isPlayedWith);
    }
    // The round that was played with came last, so its notice is still open here.
    game.Seconds(0.7f);
    Hands::Touch(1, Hands::Finger::Down, {300, 300});
    game.Frames(2);
    Hands::Touch(1, Hands::Finger::Up, {300, 300});
    EXPECT_FALSE(notice->IsActive()) << "a finger closes it, too";
}

TEST_F(ControllersTest, ThePageAfterADefeatHasItsButtonSelectedAlsoBehindTheNoticeOfALostPad) {
    auto lost = std::make_unique<ScriptedPad>("Third pad");
    game.Frames(2);
    Tap(*lost, "X");
    // The defeat and the loss of the pad fall together, so the notice and the page after the
    // defeat meet.
    GameMaster::gm->KillPlayer(session->player);
    lost.reset();
    const GameOverPanel& page = *UIRoot::Get()->GameOverPanel();
    ASSERT_TRUE(game.Until([&] { return page.Object().IsActive(); }));
    game.Seconds(1.5f); // it can be read first
    Hands::SetKey(Key::Space, true);
    game.Frames(3);
    Hands::SetKey(Key::Space, false);
    EXPECT_FALSE(UIRoot::Get()->UIGamepadDisconnected()->Object().IsActive());
    // Closing the notice must leave the selection on the page below, or keys and pads would have
    // nothing to press there.
    EXPECT_EQ(EventSystem::Current()->Selected(), Ref<SceneObject>(page.playButton->Object()));
}

TEST_F(ControllersTest, EachMovesTheirOwnHero) {
    GameMaster::SetCoopActive(true, Pad(1), false);
    game.Seconds(0.5f);
    const float first = session->players[0]->Position().x, second = session->players[1]->Position().x;
    right.Set("Left Stick X", 1);
    game.Seconds(0.4f);
    right.Set("Left Stick X", 0);
    // Allows half a unit, so a small shift isn't taken for steering.
    EXPECT_NEAR(session->players[0]->Position().x, first, 0.5f);
    EXPECT_GT(session->players[1]->Position().x, second + 2);
    // Time for the second hero to come to rest before the keyboard is tried.
    game.Seconds(0.3f);
    Hands::SetKey(Key::D, true);
    game.Seconds(0.2f);
    Hands::SetKey(Key::D, false);
    EXPECT_GT(session->players[0]->Position().x, first + 1);
}

TEST_F(ControllersTest, FriendsComeAndGo) {
    // The second round shows that leaving has put everything back so that a friend can come again.
    for (int i = 0; i < 2; ++i) {
        GameMaster::SetCoopActive(true, Pad(1), false);
        game.Seconds(0.5f);
        EXPECT_TRUE(session->players[1]->Object().IsActive());
        EXPECT_EQ(session->activePlayers.size(), 2u);
        EXPECT_LT((session->players[1]->Position() - session->players[0]->Position()).Length(), 6);
        GameMaster::SetCoopActive(false, {}, false);
        game.Seconds(0.3f);
        EXPECT_FALSE(session->players[1]->Object().IsActive());
        EXPECT_EQ(session->activePlayers.size(), 1u);
        // Checked apart from activePlayers: a friend who has left must not go on counting as
        // alive.
        EXPECT_EQ(session->alivePlayers.size(), 1u);
    }
}

TEST_F(ControllersTest, AnyButtonOfAnotherPadJoinsFromThePauseMenu) {
    Hands::SetKey(Key::Escape, true);
    game.Frames(2);
    Hands::SetKey(Key::Escape, false);
    game.Seconds(0.5f);
    UIRoot::Get()->PauseMenuPanel()->ReassignControllersButton();
    game.Seconds(0.5f);
    ASSERT_EQ(UIRoot::Get()->MainMenu()->GetActualPanel(), MainMenu::Panel::AddPlayer);
    // X is no special button for joining; the press alone has to be enough.
    right.Set("X", 1);
    game.Frames(2);
    right.Set("X", 0);
    game.Seconds(0.5f);
    EXPECT_EQ(InHands(), "kmt0|1");
    EXPECT_EQ(Input::Player(1).LastActive(), Pad(1)) << "the signs above him would name keys";
    EXPECT_TRUE(GameMaster::gm->isGamePlay());
    EXPECT_TRUE(session->players[1]->isInControl);
    // Who joins from the menu starts with full health.
    EXPECT_EQ(session->players[1]->playerData.Health, session->players[1]->playerData.MaxHealth);
}
}
