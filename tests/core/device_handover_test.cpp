/*
 * Plays through short stories of pads being plugged in, pulled out and used, and checks in whose
 * hands each device ends. TwoAtHome holds a running game and offers the steps of such a story, and
 * a table of rules names each story and the result it must have. Each rule gets a game of its own,
 * so its steps can be read without regard to the others.
 */
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/input/scripted_input.h"
#include "game_bench.h"

#include <gtest/gtest.h>

namespace {
// One player on a computer, to whom a friend comes. Each pad has a letter for its name.
struct TwoAtHome {
    GameBench game;
    // A pad is plugged in exactly as long as it is in this map.
    std::map<char, ScriptedPad> pads;
    Ref<SessionData> session;

    TwoAtHome() {
        game.Start("W01_PracticeRoom_Pit");
        game.Seconds(0.5f);
        session = SessionData::FindInstance();
    }
    void PlugIn(char name) {
        // The letter becomes the pad's name, which InHands prints. A letter that is already in the
        // map changes nothing.
        pads.try_emplace(name, std::string(1, name));
        game.Frames(2);
    }
    void PullOut(char name) {
        pads.erase(name);
        game.Frames(2);
    }
    void PlayWith(char name) {
        // Press and release each get two frames. Having been used matters: several rules depend on
        // who has played with what.
        for (const float push : {1.f, 0.f}) {
            pads.at(name).Set("X", push);
            game.Frames(2);
        }
    }
    void PressKey(Key key) {
        for (const bool isDown : {true, false}) {
            Hands::SetKey(key, isDown);
            game.Frames(2);
        }
    }
    // Relies on new pads being added at the end of the list.
    static Ref<Controller> NewestPad() { return Input::Controllers(ControllerType::Joystick).back(); }
    static void Join(const Ref<Controller>& device) { GameMaster::SetCoopActive(true, device, false); }
    // B is plugged in last, so it is the newest and goes to the friend. Then both are used, so
    // that the loss of either is a real one.
    void PlayWithTwoPads() { // A is the first player's
        for (const char pad : {'A', 'B'}) PlugIn(pad);
        Join(NewestPad());
        for (const char pad : {'A', 'B'}) PlayWith(pad);
    }
    // What is in both players' hands: k for the keyboard, then the pads' names.
    static std::string InHands() {
        // For example, "kB|" means that the first player has the keyboard and pad B, and the
        // friend has nothing. Mouse and screen aren't shown.
        std::string text;
        for (const Ref<InputPlayer>& player : Input::Players()) {
            if (player->id == 1) text += '|';
            if (player->HasKeyboard()) text += 'k';
            for (const Ref<Controller>& pad : player->Controllers(ControllerType::Joystick)) text += pad->name;
        }
        return text;
    }
};

TEST(DeviceHandoverTest, EachDeviceGoesToWhoNeedsIt) {
    struct Rule {
        const char* name;
        std::function<void(TwoAtHome&)> happens;
        const char* inHands;
    };
    const Rule rules[] = {
        {"who has lent his keys is given no new pad",
         [](TwoAtHome& home) {
             // The first player has lent his keys and gets them back while the friend is dead and
             // A is gone. With B there, the keys return to the friend.
             home.PlugIn('A');
             home.PlayWith('A');
             home.Join({}); // with the keys
             home.session->CountAsDead(home.session->players[1]);
             home.PullOut('A');
             EXPECT_EQ(home.InHands(), "k|");
             home.PlugIn('B');
         },
         "B|k"},
        {"a new pad goes to who plays, not to the friend who is set aside",
         [](TwoAtHome& home) {
             // Player 0 is set aside, so although he is first, B must go to the other one, whose
             // pad is gone.
             home.PlugIn('A');
             home.Join(home.NewestPad());
             home.PlayWith('A');
             home.session->SetCoopPlayerTemporarilyActive(0, false);
             home.PullOut('A');
             home.PlugIn('B');
         },
         "k|B"},
        {"a pad on its cable isn't taken from a friend who has nothing else",
         [](TwoAtHome& home) {
             // C replaces the friend's lost B. When A goes too, the first player still has the
             // keys, so C stays where it is.
             home.PlayWithTwoPads();
             home.PullOut('B');
             home.PlugIn('C');
             home.PullOut('A');
         },
         "k|C"},
        {"only who has lost his pad takes up what lies unused",
         [](TwoAtHome& home) {
             // The friend has joined with the screen and lost nothing, so a key pressed by anybody
             // moves no device.
             home.PlugIn('A');
             home.Join(Input::TouchControls());
             home.PlayWith('A');
             home.PressKey(Key::L); // does nothing
         },
         "kA|"},
        {"who has lost his pad goes on with that of a fallen friend, who can then take up the keys",
         [](TwoAtHome& home) {
             // With A gone, B passes to the first player while its owner is dead. Revived, the
             // friend has empty hands, and the first key he presses gives him the keyboard.
             home.PlayWithTwoPads();
             home.session->CountAsDead(home.session->players[1]);
             home.PullOut('A');
             home.PlayWith('B');
             EXPECT_EQ(home.InHands(), "kB|");
             home.session->Revive(home.session->players[1]);
             home.PressKey(Key::L);
         },
         "B|k"},
        {"the same, when he has been lent the keys",
         [](TwoAtHome& home) {
             // Here the first player is dead, so the friend is lent the keys at once. As soon as
             // he plays with A, the two devices change places.
             home.PlayWithTwoPads();
             home.session->CountAsDead(home.session->players[0]);
             home.PullOut('B');
             EXPECT_EQ(home.InHands(), "A|k");
             home.PlayWith('A');
         },
         "k|A"},
        {"who plays while his friend is set aside gets the keys",
         [](TwoAtHome& home) {
             // The keys belong to the one set aside, but he doesn't need them now, and the friend
             // would have nothing to play with.
             home.PlugIn('A');
             home.Join(home.NewestPad());
             home.PlayWith('A');
             home.session->SetCoopPlayerTemporarilyActive(0, false);
             home.PullOut('A');
         },
         "|k"},
    };
    for (const Rule& rule : rules) {
        SCOPED_TRACE(rule.name);
        // Made anew for each rule, so no pad, death or loan is left from the rule before.
        TwoAtHome home;
        rule.happens(home);
        EXPECT_EQ(home.InHands(), rule.inHands);
    }
}
}
