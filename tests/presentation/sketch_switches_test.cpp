/*
 * Switches graphic options while a room is running and checks that the decoration tied to them
 * vanishes and returns. The first test builds its own small group with a plain substitute, the
 * second looks for decoration that the rooms bring along. The options are shared, and each change
 * gets two frames to take effect.
 */
#include "core/settings/game_options.h"
#include "engine/scenes/scene.h"
#include "game_bench.h"
#include "presentation/sketch_switches.h"

#include <gtest/gtest.h>

namespace {
TEST(QualitySwitchTest, FollowsItsOptionAndOnlyABackdropCountsAsBackground) {
    GameBench game;
    game.Start("W01_PracticeRoom_Pit");
    game.Frames(2);
    std::vector<int>& options = GameOptions::FindInstance()->graphicQualities;
    // The name of the topmost object decides which option is followed: index 0 for "Bgr", index 3
    // for other names such as "Props".
    for (const auto& [top, followed] : {std::pair{"Bgr", size_t(0)}, {"Props", size_t(3)}}) {
        // All options start at 1, so that only the followed one can make a difference.
        options.assign(options.size(), 1);
        const Ref<SceneObject> group = SceneObject::Make(top), fine = SceneObject::Make("Fine", group);
        const Ref<SceneObject> plain = SceneObject::Make("Plain");
        group->AddComponent<DisableOnLowGraphicQuality>()->objectToEnableInstead = plain;
        // The second 1 shows that the switch also works backwards. Group and substitute must never
        // be visible together.
        for (const int value : {1, 0, 1}) {
            options[followed] = value;
            game.Frames(2);
            EXPECT_EQ(fine->IsActive(), value == 1) << top;
            EXPECT_EQ(plain->IsActive(), value == 0) << top;
        }
    }
}

TEST(QualitySwitchTest, WeatherAndDaylightFollowTheirOptions) {
    using enum GameOptions::GraphicQualityElementsNames;
    for (const auto& [room, decoration, option] : {std::tuple{"W04_PracticeRoom_Stage", "Motes", EnviroParticles},
                                                   {"W01_PracticeRoom_Pit", "MorningShaft(Clone)", DynamicLights}}) {
        // A new bench for each room, so that nothing carries over from the one before.
        GameBench game;
        game.Start(room);
        game.Frames(2);
        for (const int value : {1, 0, 1}) {
            GameOptions::FindInstance()->graphicQualities.at(Index(option)) = value;
            game.Frames(2);
            // The decoration is looked up by name each time, as it may be another object after it
            // was switched on again.
            EXPECT_EQ(bool(FindObject(decoration)), value == 1) << decoration;
        }
    }
}
}
