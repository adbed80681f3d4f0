#include "devtools/developer_tools.h"
#include "devtools/self_play/self_player.h"
#include "menu_tools.h"

#include <gtest/gtest.h>

namespace {
class SpecialModeTest : public testing::TestWithParam<GameData::GameMode> {};

// A whole comic book takes half a minute or more, so only .ci/soak runs this.
TEST_P(SpecialModeTest, DISABLED_TheGamePlaysItselfFromTheDeskToTheEnd) {
    GameBench game;
    MenuTools::OpenDesk(game);
    GameData& data = *GameData::FindInstance();
    data.gameMode = GetParam();
    DeveloperTools::isPlayerImmortal = GetParam() == GameData::GameMode::TimeShift; // one hit kills there
    SelfPlayer player({});
    while (!player.IsOver()) {
        // Any held button keeps time at full speed, on which the pilot's leaps count.
        if (GameBench::IsPagePlayed()) game.Hold("MenuAdditionalAction2");
        player.Play();
        game.Frames(1);
    }
    DeveloperTools::isPlayerImmortal = false;
    EXPECT_EQ(player.Failure(), "");
    EXPECT_EQ(data.singleComicModesCompletionStatuses[Index(GetParam())], 1);
}

INSTANTIATE_TEST_SUITE_P(, SpecialModeTest,
                         testing::Values(GameData::GameMode::TimeShift, GameData::GameMode::RhythmBased),
                         [](const auto& mode) { return NameOf(mode.param); });
}
