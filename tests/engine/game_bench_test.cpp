/*
 * Tries out the bench on which game tests are played. The first test draws a room from text and
 * moves a simple hero through it with held and pressed actions, waiting for conditions with a time
 * limit. The second presses real keys, a mouse button and a pad and checks which of the game's
 * actions they reach.
 */
#include "game_bench.h"

#include "engine/input/scripted_input.h"
#include "engine/physics/body.h"

#include <gtest/gtest.h>

namespace {
// A box that runs and jumps: enough of a hero to play.
class Runner : public Component {
public:
    // Must be set before the first Update, which uses it unchecked.
    Ref<Body> body;
    void Update() override {
        const InputPlayer& player = Input::Player(0);
        Vec2 velocity = body->velocity;
        // Keeps the vertical speed unless a jump begins, so that gravity goes on acting; a jump
        // replaces it with 12.
        body->velocity = {8 * player.RawAxis("Horizontal"), player.WasPressed("Jump") ? 12 : velocity.y};
    }
};
COMPONENT(Runner)

TEST(GameBenchTest, ARoomIsDrawnAndPlayed) {
    GameBench game(GameBench::Tables);
    game.DrawRoom("##########\n"
                  "#        #\n"
                  "#        #\n"
                  "#        #\n"
                  "# R      #\n"
                  "##########");
    Ref<SceneObject> object = SceneObject::Make("Runner");
    object->layer = Layers::Find("Player");
    // A little above the marked place; the second that passes below lets the box fall and settle
    // before its height is taken as the ground.
    object->SetPosition(game.At('R') + Vec2(0, 1));
    object->AddComponent<BoxCollider>();
    Ref<Body> body = object->AddComponent<Body>();
    body->isUpright = true;
    body->friction = 0; // else it would hang on the wall that it runs against
    object->AddComponent<Runner>()->body = body;
    game.Seconds(1);
    float ground = object->Position().y;
    game.Hold("Horizontal");
    game.Press("Jump");
    EXPECT_TRUE(game.Until([&] { return object->Position().y > ground + 2; }, 1));
    EXPECT_TRUE(game.Until([&] { return object->Position().y < ground + 0.1f; }, 2));
    EXPECT_GT(object->Position().x, game.At('R').x + 3);
    // R stands 7 columns before the right wall. At a speed of 8 the box could cover 16 in these 2
    // s, so just the wall keeps the condition false.
    EXPECT_FALSE(game.Until([&] { return object->Position().x > game.At('R').x + 7; }, 2)); // the wall holds
}

TEST(GameBenchTest, TheGamesOwnActionsPlayWithKeyboardMouseAndPad) {
    std::string faults;
    // Listens before the bench is built, since the bindings are read while it is, and stops before
    // the faults are checked.
    ListenToLog([&](LogLevel level, const std::string& text) {
        if (level == LogLevel::Error) faults += text + "\n"; // a binding to a key that doesn't exist
    });
    GameBench game(GameBench::Tables);
    StopListeningToLog();
    EXPECT_EQ(faults, "");
    ScriptedPad pad;
    game.Frames(1);
    Hands::SetKey(Key::D, true);
    Hands::SetKey(Key::S, true);
    Hands::SetMouse(0, true);
    pad.Set("A", 1);
    game.Frames(1);
    InputPlayer& player = Input::Player(0);
    // Four inputs are down, yet five actions must answer, so one input serves more than one
    // action.
    EXPECT_EQ(player.RawAxis("Horizontal"), 1);
    EXPECT_EQ(player.RawAxis("Vertical"), -1);
    EXPECT_TRUE(player.WasPressed("Fire1") && player.WasPressed("Jump") && player.WasPressed("Submit"));
    EXPECT_EQ(Input::Find(27)->descriptiveName + "2", "Use2"); // as texts name it
}
}
