/*
 * Goes from the title screen into a run and back, and checks that the controls text follows the
 * device in use. Both tests begin with OpenTitle, which waits until the menu is there and the
 * loading screen is gone.
 */
#include "game_bench.h"

#include "engine/input/scripted_input.h"
#include "engine/ui/text.h"

#include <gtest/gtest.h>

namespace {
void OpenTitle(GameBench& game) {
    game.Start();
    ASSERT_TRUE(game.Until([] { return FindObject("Play") && !FindObject("LoadingScreen"); }, 20));
    game.Seconds(0.3f);
}

TEST(TitleTest, PlayLeadsToTheRoomAndPauseBack) {
    GameBench game;
    OpenTitle(game);
    game.Press("Submit"); // Play is selected from the start
    // The object tagged Player tells that the run has begun; the scene's name is looked at after
    // that.
    ASSERT_TRUE(game.Until([] { return bool(FindWithTag("Player")); }, 2));
    EXPECT_EQ(Scenes::Active().name, "W01_Room_11_00_01");
    game.Seconds(0.5f);
    game.Press("Pause");
    EXPECT_TRUE(game.Until([] { return Scenes::Active().name == "MainMenu"; }, 2));
}

TEST(TitleTest, ControlsAreToldInTheGlyphsOfTheDeviceInUse) {
    GameBench game;
    OpenTitle(game);
    const Ref<Label> controls = FindObject("Controls")->GetComponent<Label>();
    EXPECT_NE(controls->text.find("KeyIcons_PC"), std::string::npos);
    const std::pair<const char*, const char*> kPads[] = {{"Xbox Controller", "KeyIcons_XboxOne"},
                                                         {"DualSense Wireless Controller", "KeyIcons_Ps4"},
                                                         {"Nintendo Switch Pro Controller", "KeyIcons_Switch"}};
    for (auto [pad, sheet] : kPads) {
        ScriptedPad hands(pad);
        game.Frames(2);
        // Pressing X makes this pad the device in use, and the frames after it let the text
        // change.
        hands.Set("X", 1);
        game.Frames(3);
        EXPECT_NE(controls->text.find(sheet), std::string::npos) << controls->text;
    }
}
}
