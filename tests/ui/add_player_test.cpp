/*
 * Checks which device lets a second player in from the page for adding one. Each test first uses
 * devices in the running game, since that decides who counts as the page's opener, then opens the
 * page, waits half a second until presses count, and presses something. The outcome is read from
 * the session's co-op state, the panel and the devices each player ends up with.
 */
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/input/scripted_input.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "ui/panels/add_player_panel.h"
#include "ui/ui_root.h"

#include <gtest/gtest.h>

namespace {
// The order matters: a pad's place in the array is its value minus FirstPad, so SecondPad gives 1,
// and the keyboard has to stay outside that range.
enum Controls { Keyboard, FirstPad, SecondPad };
// Joins starts co-op and closes the panel, IsTaken leaves it open with a message, and LeadsBack
// closes it without a second player.
enum Outcome { Joins, IsTaken, LeadsBack };

struct Case {
    Controls opener, presser;
    bool isCancel;
    Outcome outcome;
};

// Needs a started game. The pause panel has to be current first, because it is handed over as the
// panel that the page was reached from.
void OpenPage() {
    GameMaster::gm->Pause(GameMaster::gm->Object());
    MainMenu& menu = *UIRoot::Get()->MainMenu();
    menu.Object().SetActive(true);
    menu.GoToPanel(MainMenu::Panel::Pause);
    menu.GoToPanel(MainMenu::Panel::AddPlayer, MainMenu::Panel::Pause, menu.currentPanelObject);
}

TEST(AddPlayerTest, WhoTakesUpAnotherDeviceIsIn) {
    GameBench game;
    // Cancelling isn't the same for all devices: B on a pad joins when the keyboard opened the
    // page, but Escape leads back when a pad did.
    for (const Case& c : {Case{Keyboard, FirstPad, false, Joins}, Case{Keyboard, FirstPad, true, Joins},
                          Case{FirstPad, SecondPad, false, Joins}, Case{FirstPad, Keyboard, false, Joins},
                          Case{FirstPad, FirstPad, false, IsTaken}, Case{Keyboard, Keyboard, false, IsTaken},
                          Case{FirstPad, FirstPad, true, LeadsBack}, Case{FirstPad, Keyboard, true, LeadsBack}}) {
        SCOPED_TRACE(testing::Message() << c.opener << c.presser << c.isCancel);
        game.Restart("W01_PracticeRoom_Slopes");
        ScriptedPad pads[2];
        const auto set = [&](Controls device, bool isCancel, bool isDown) {
            if (device == Keyboard)
                Hands::SetKey(isCancel ? Key::Escape : Key::X, isDown);
            else
                pads[device - FirstPad].Set(isCancel ? "B" : "X", isDown);
            game.Frames(2);
        };
        game.Seconds(0.5f);
        const SessionData& session = *SessionData::FindInstance();
        set(c.opener, false, true);
        set(c.opener, false, false);
        OpenPage();
        const Ref<AddPlayerPanel> panel = UIRoot::Get()->AddPlayerPanel();
        set(c.presser, c.isCancel, true); // too early, it may be the press that opened the page
        set(c.presser, c.isCancel, false);
        // The early press must neither join nor close the page.
        EXPECT_TRUE(panel->IsActiveAndEnabled() && !session.IsCoOp());
        game.Seconds(0.5f);
        set(c.presser, c.isCancel, true);
        EXPECT_EQ(session.IsCoOp(), c.outcome == Joins);
        EXPECT_EQ(panel->Object().IsActive(), c.outcome == IsTaken);
        EXPECT_EQ(panel->controllerUsedText->IsActiveSelf(), c.outcome == IsTaken);
        if (c.outcome == Joins) {
            // Read only after joining, as there is no second player otherwise. He has to have the
            // device that was pressed and not the other kind.
            const InputPlayer& second = *session.players[1]->controller;
            EXPECT_EQ(second.Has(ControllerType::Joystick), c.presser != Keyboard);
            EXPECT_EQ(second.HasKeyboard(), c.presser == Keyboard);
        }
        set(c.presser, c.isCancel, false);
    }
}

TEST(AddPlayerTest, AFriendJoinsWithThePadWhoseStickHeHasTriedOrThatOpenedThePage) {
    GameBench game;
    for (const bool hasFriendOpened : {false, true}) {
        game.Restart("W01_PracticeRoom_Slopes");
        ScriptedPad pad;
        game.Seconds(0.5f);
        const auto push = [&](bool isByFriend, const char* element, Key key) {
            for (const bool isDown : {true, false}) {
                isByFriend ? pad.Set(element, isDown) : Hands::SetKey(key, isDown);
                game.Frames(3);
            }
        };
        // Whoever doesn't open the page moves first. If the friend doesn't open it, he has tried
        // his stick here, and the hero then presses X on the keyboard; otherwise it is the other
        // way round.
        push(!hasFriendOpened, "Left Stick X", Key::D);
        push(hasFriendOpened, "X", Key::X);
        OpenPage();
        game.Seconds(0.5f);
        push(true, "X", Key::X);
        EXPECT_TRUE(SessionData::FindInstance()->IsCoOp()) << hasFriendOpened;
    }
}

// Somebody has run with one device, and then a little with another: he has changed to it, or his friend has tried it.
TEST(AddPlayerTest, AFriendJoinsWithEitherDeviceAfterBothHaveMovedTheHero) {
    GameBench game;
    for (const bool isUsualPad : {false, true})
        for (const bool hasOtherOpened : {false, true})
            for (const bool joinsWithOther : {false, true}) {
                SCOPED_TRACE(testing::Message() << isUsualPad << hasOtherOpened << joinsWithOther);
                game.Restart("W01_PracticeRoom_Slopes");
                ScriptedPad pad;
                game.Seconds(0.5f);
                const auto run = [&](bool isOther, float seconds) {
                    // True if exactly one of the two holds: with a usual pad, the other device is
                    // the keyboard, and the other way round.
                    const bool isByPad = isOther != isUsualPad;
                    isByPad ? pad.Set("Left Stick X", 1) : Hands::SetKey(Key::D, true);
                    game.Seconds(seconds);
                    isByPad ? pad.Set("Left Stick X", 0) : Hands::SetKey(Key::D, false);
                    game.Frames(3);
                };
                run(false, 3);
                run(true, 1);
                // This last short run decides who opened the page, although the usual device has
                // moved the hero far longer.
                run(hasOtherOpened, 0.1f);
                OpenPage();
                game.Seconds(0.5f);
                run(joinsWithOther, 0.1f);
                const bool isTaken = !hasOtherOpened && !joinsWithOther; // whoever always plays with it opened the page
                EXPECT_EQ(SessionData::FindInstance()->IsCoOp(), !isTaken);
                if (!isTaken)
                    EXPECT_EQ(SessionData::FindInstance()->players[1]->controller->HasKeyboard(),
                              joinsWithOther == isUsualPad);
            }
}

TEST(AddPlayerTest, TwoWithOnePadChangePlaces) {
    GameBench game;
    game.Restart("W01_PracticeRoom_Slopes");
    ScriptedPad pad;
    game.Frames(2);
    // Co-op is already on here, so the presses below can't add anybody; they only decide who has
    // which device.
    GameMaster::SetCoopActive(true, Input::Controllers(ControllerType::Joystick).at(0), false);
    const auto& heroes = SessionData::FindInstance()->players;
    for (const bool takesKeyboard : {true, false}) {
        OpenPage();
        game.Seconds(0.5f);
        for (const bool isDown : {true, false}) {
            takesKeyboard ? Hands::SetKey(Key::X, isDown) : pad.Set("X", isDown);
            game.Frames(2);
        }
        // In the first round X on the keyboard gives it to the second player and the pad to the
        // first. In the second round X on the pad turns both round again.
        EXPECT_EQ(heroes[1]->controller->HasKeyboard(), takesKeyboard);
        EXPECT_EQ(heroes[0]->controller->Has(ControllerType::Joystick), takesKeyboard);
    }
}
}
