/*
 * Tries three unrelated groups of helpers: rays and directions, the selected button of a menu, and
 * sound emitters. The tests share no fixture. Each makes its own GameBench, and only the menu test
 * starts a whole room in it.
 */
#include "common/common_tools.h"
#include "common/geometry.h"
#include "core/settings/game_options.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "game_bench.h"
#include "presentation/sound/sound_trigger.h"

#include <gtest/gtest.h>

namespace {
TEST(CommonToolsTest, RaysEndWhereTheyAreTold) {
    GameBench game(GameBench::Tables);
    game.DrawRoom("#########\n"
                  "#       #\n"
                  "# a     #\n"
                  "#       #\n"
                  "#########");
    // The letter stands in column 2 and the wall in column 8. From the middle of the one cell to
    // the near face of the other that makes 6 - 0.5 = 5.5.
    Vec2 from = game.At('a'), beyond = from + Vec2{20, 0};
    RayHit wall = CommonTools::RaycastFromTo(from, beyond, kWalls);
    EXPECT_NEAR(wall.distance, 5.5f, 0.1f);
    EXPECT_TRUE(CommonTools::RaycastFromTo(from, from + Vec2{1, 0}, 6, kWalls)); // farther than to the second point
    EXPECT_FALSE(CommonTools::RaycastFromTo(from, beyond, 5, kWalls));
    EXPECT_FALSE(CommonTools::RaycastFromTo(from, from + Vec2{5, 0}, kWalls));
    // Two equal points give no direction, which has to count as a miss.
    EXPECT_FALSE(CommonTools::RaycastFromTo(from, from, kWalls));
    EXPECT_NEAR((CommonTools::Rotate({1, 0}, kPi / 2) - CommonTools::Perpendicular({1, 0})).Length(), 0, 1e-6);
    EXPECT_EQ(CommonTools::DirectionToVector3(Direction::None), Vec3(0, -1));
}

TEST(CommonToolsTest, MenusKeepASelectionForPadsAlone) {
    GameBench game;
    game.Start("W01_PracticeRoom_Pit");
    game.Frames(2);
    Ref<EventSystem> events = SceneObject::Make("Events")->AddComponent<EventSystem>();
    Ref<SceneObject> play = SceneObject::Make("Play"), quit = SceneObject::Make("Quit");
    play->AddComponent<Button>();
    quit->AddComponent<Button>();

    // Without a pad nothing gets selected, even with true as the second argument.
    GameOptions::FindInstance()->isUsingPad = false;
    CommonTools::ActivateDefaultButtonIfNeeded(play, true);
    EXPECT_FALSE(events->Selected());
    GameOptions::FindInstance()->isUsingPad = true;
    CommonTools::ActivateDefaultButtonIfNeeded(play, false);
    EXPECT_EQ(events->Selected(), play);
    // An active selection is kept. Only when play is switched off may quit take its place.
    CommonTools::ActivateDefaultButtonIfNeeded(quit, false);
    EXPECT_EQ(events->Selected(), play);
    play->SetActive(false);
    CommonTools::ActivateDefaultButtonIfNeeded(quit, false);
    EXPECT_EQ(events->Selected(), quit);

    game.Hold("Submit", 1, 1);
    game.Frames(1);
    EXPECT_EQ(CommonTools::GetJoiningPlayer(), Ref(Input::Player(1)));
}

TEST(CommonToolsTest, EmittersPlayWhatTheirTriggerNames) {
    GameBench game(GameBench::Tables);
    Ref<SceneObject> room = SceneObject::Make("Room");
    Ref<SoundTrigger> door = SceneObject::Make("Door")->AddComponent<SoundTrigger>();
    // The trigger names no event yet, so there is no emitter, and no empty child may stay behind
    // in the room.
    EXPECT_FALSE(CommonTools::AddEventEmitter(room, door, true));
    EXPECT_FALSE(CommonTools::AddEventEmitter(room, {}));
    EXPECT_EQ(room->ChildCount(), 0);
    door->eventPath = "event:/Hero/Jump";
    Ref<SoundEventEmitter> emitter = CommonTools::AddEventEmitter(room, door, true);
    EXPECT_EQ(emitter->Object().Path(), "Room/EventEmitterDoor");
    EXPECT_EQ(emitter->Event, door->eventPath);
}
}
