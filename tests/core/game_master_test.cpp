/*
 * Drives a GameMaster through a small scene built by hand and checks its effect on time,
 * difficulty, volume, rumble, input and the version label. The fixture makes the manager, one hero
 * and the session that refers to him, then lets two frames pass before the test body runs. A test
 * sets fields or calls a method, lets frames or seconds go by on the bench, and reads the result
 * back, often from global state such as Time::Scale() or the Input players.
 */
#include "core/game_master.h"

#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "core/time_manager.h"
#include "engine/input/scripted_input.h"
#include "engine/physics/body.h"
#include "engine/time.h"
#include "engine/ui/text.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

#include <gtest/gtest.h>

namespace {
class GameMasterTest : public testing::Test {
protected:
    GameBench game{GameBench::Tables};
    Ref<GameMaster> master;
    Ref<PlatformerCharacter2D> hero;

    // The hero's body has no gravity, so a velocity that a test gives him is not changed by
    // falling. The session must know him as player, in players and in activePlayers.
    void SetUp() override {
        Ref<SceneObject> object = SceneObject::Make("GameMaster");
        object->AddComponent<TimeManager>();
        master = object->AddComponent<GameMaster>();
        object = SceneObject::Make("Hero");
        hero = object->AddComponent<PlatformerCharacter2D>();
        hero->thisRigidbody = object->AddComponent<Body>();
        hero->thisRigidbody->gravityScale = 0;
        hero->controller = &Input::Player(0);
        Ref<SessionData> session = SceneObject::Make("SessionData")->AddComponent<SessionData>();
        session->player = hero;
        session->players = session->activePlayers = {hero};
        // Frames run only once the session is filled, so the first update of the components
        // already finds the hero.
        game.Frames(2);
    }
};

// Pauses in the middle of a slowdown, so the scale that UnPause brings back need not be 1. It must
// be exactly the one read before the pause, and the hero's velocity and control must return with
// it. During the pause a whole second passes on the bench while Time::Delta() stays 0.
TEST_F(GameMasterTest, PauseAndUnPauseAreAPair) {
    hero->thisRigidbody->velocity = {3, 1};
    master->timeManager->SetDamageTime(0.5f, 10);
    game.Seconds(0.3f);
    float scale = Time::Scale();
    master->Pause(master->Object());
    EXPECT_FALSE(hero->isInControl);
    game.Seconds(1);
    EXPECT_EQ(Time::Delta(), 0);
    master->UnPause(master->Object());
    EXPECT_TRUE(hero->isInControl);
    EXPECT_EQ(hero->thisRigidbody->velocity, Vec2(3, 1));
    EXPECT_EQ(Time::Scale(), scale);

    // One UnPause is enough for two pauses by the same object. The scale must end at 1, not at the
    // 0 that the second Pause met.
    master->Pause(master->Object());
    master->Pause(master->Object()); // remembers a game that stands still
    master->UnPause(master->Object());
    EXPECT_EQ(Time::Scale(), 1);
}

// Two objects hold the pause and the map lets go first, so the scale must stay 0 for the menu's
// sake. The menu then stops holding by release, by being switched off or by being destroyed. In
// the last two cases nobody calls UnPause, so the GameMaster must notice within the two frames
// that follow.
TEST_F(GameMasterTest, PlayGoesOnWhenNobodyIsLeftWhoHoldsIt) {
    const Ref<SceneObject> map = SceneObject::Make("Map"), menu = SceneObject::Make("Menu");
    // The destroying case has to stay last, because each round begins by switching the same menu
    // on again.
    const std::function<void()> endings[] = {[&] { master->UnPause(menu); }, [&] { menu->SetActive(false); },
                                             [&] { DestroyNow(menu); }};
    for (const auto& end : endings) {
        menu->SetActive(true);
        master->Pause(map);
        master->Pause(menu);
        master->UnPause(map);
        game.Frames(2);
        EXPECT_EQ(Time::Scale(), 0);
        end();
        game.Frames(2);
        EXPECT_EQ(Time::Scale(), 1);
    }
}

// Tells by the growth of the first outgoing queue whether a state was sent. Gameplay is set once
// without a multiplayer mode and once with it; the second time it is no longer new, so nothing may
// be sent. GameOver is a change and must be.
TEST_F(GameMasterTest, AFriendHearsOnceOfEachNewState) {
    using State = GameMaster::GameState;
    Ref<TorvexMultiplayer> hub = SceneObject::Make("Hub")->AddComponent<TorvexMultiplayer>();
    auto isTold = [&](State state) {
        size_t before = hub->messagesToSend[0].size();
        master->SetGameState(state);
        return hub->messagesToSend[0].size() > before;
    };
    EXPECT_FALSE(isTold(State::Gameplay)); // there is no friend
    hub->multiplayerMode = TorvexMultiplayer::MultiplayerMode::Public;
    EXPECT_FALSE(isTold(State::Gameplay));
    EXPECT_TRUE(isTold(State::GameOver));
}

// Damage is 1 in world 0 and then twice the index: 2, 4, 6. The player's damage grows by 0.4 a
// world and stops at 1.8 from world 2 on. Mimic health grows by 0.8 a world without a stop here: 1
// + 3 * 0.8 = 3.4.
TEST_F(GameMasterTest, WorldsGrowHarder) {
    struct Case {
        int world;
        float damage, playerDamage, mimicHealth;
    };
    Ref<World> world = SceneObject::Make("World")->AddComponent<World>();
    for (Case c : {Case{0, 1, 1, 1}, {1, 2, 1.4f, 1.8f}, {2, 4, 1.8f, 2.6f}, {3, 6, 1.8f, 3.4f}}) {
        world->worldIndex = c.world;
        EXPECT_FLOAT_EQ(master->worldScaledDamage(), c.damage);
        EXPECT_FLOAT_EQ(master->playerWorldScaledDamage(), c.playerDamage);
        EXPECT_FLOAT_EQ(master->worldMimicHealthScaleModifier(), c.mimicHealth);
    }
}

TEST_F(GameMasterTest, VolumeIsHeardInFactors) {
    EXPECT_EQ(GameMaster::getExpSoundVolume(0), 0);
    EXPECT_NEAR(GameMaster::getExpSoundVolume(0.1f), 0.0101f, 0.0001f);
    EXPECT_NEAR(GameMaster::getExpSoundVolume(0.7f), 0.216f, 0.0001f);
    EXPECT_FLOAT_EQ(GameMaster::getExpSoundVolume(1), 1);
}

// From 0.9 the rumble is near 0.6 after a tenth of a second, a loss of about 3 a second. It would
// pass zero after some 0.3 s, so the further second shows that it stops at exactly 0 and does not
// go below.
TEST_F(GameMasterTest, RumbleFadesToNothingAndStaysThere) {
    ScriptedPad pad;
    game.Frames(1);
    int id = Input::Controllers(ControllerType::Joystick).at(0)->id;
    master->joystickVibrationValues[id] = 0.9f;
    game.Seconds(0.1f);
    EXPECT_NEAR(pad.Rumble().x, 0.6f, 0.1f);
    game.Seconds(1);
    EXPECT_EQ(pad.Rumble(), Vec2());
    EXPECT_EQ(master->joystickVibrationValues[id], 0);
}

// Gives the joystick to player 1 while the hero keeps player 0. The main controller stays the
// hero's until the pad is used; then both GetMainController and GetButton must follow the second
// player.
TEST_F(GameMasterTest, MenusObeyWhoeverTouchedADeviceLast) {
    ScriptedPad pad;
    game.Frames(1);
    Ref<PlatformerCharacter2D> second = SceneObject::Make("Second")->AddComponent<PlatformerCharacter2D>();
    second->controller = &Input::Player(1);
    SessionData::FindInstance()->players.push_back(second);
    Input::Player(1).Add(Input::Controllers(ControllerType::Joystick).at(0), true);
    EXPECT_EQ(GameMaster::GetMainController(), hero->controller);
    pad.Set("A", 1);
    game.Frames(1);
    EXPECT_EQ(GameMaster::GetMainController(), second->controller);
    EXPECT_TRUE(GameMaster::GetButton("Submit"));
}

TEST_F(GameMasterTest, LabelsShowTheVersion) {
    Ref<BuildVersion> build = SceneObject::Make("Build")->AddComponent<BuildVersion>();
    Ref<SceneObject> object = SceneObject::Make("Version");
    Ref<Text> label = object->AddComponent<Text>();
    // The component is found by its class name, so the test needs no header for its type.
    object->AddComponent(*ClassInfo::Find("BuildVersionText"));
    build->actualPCBuildVersion = "1.0.1.5"; // holds the placeholder itself
    label->text = "Torvex 1.0.1, made by hand";
    game.Frames(3);
    EXPECT_EQ(label->text, "Torvex 1.0.1.5, made by hand");
}
}
