#include "devtools/self_play/self_player.h"
#include "menu_tools.h"

#include <gtest/gtest.h>

namespace {
using PlayedMode = GameData::GameMode;

struct ModeRun {
    PlayedMode mode;
    int book = 1; // that the run begins with; in the time-shift and the rhythm mode it is the whole run
};
constexpr ModeRun kModeRuns[] = {
    {PlayedMode::Easy},           {PlayedMode::Normal},         {PlayedMode::Hard},
    {PlayedMode::Harder},         {PlayedMode::TimeShift, 1},   {PlayedMode::TimeShift, 2},
    {PlayedMode::TimeShift, 3},   {PlayedMode::RhythmBased, 1}, {PlayedMode::RhythmBased, 2},
    {PlayedMode::RhythmBased, 3},
};

class WholeModeTest : public testing::TestWithParam<ModeRun> {};

// A comic book takes half a minute or more, so only .ci/soak runs this.
TEST_P(WholeModeTest, DISABLED_TheGamePlaysItselfFromTheDeskToTheEnd) {
    const auto [mode, book] = GetParam();
    GameBench game;
    MenuTools::OpenDesk(game);
    GameData& data = *GameData::FindInstance();
    data.gameMode = mode;
    data.lastStoryVariantIdx = GameData::StoryVariant::EpilogueMainBoss; // StoryTest plays the story
    SelfPlayer player({.book = book});
    while (!player.IsOver()) {
        player.Play();
        game.Frames(1);
    }
    EXPECT_EQ(player.Failure(), "");
    if (GameData::IsSingleComicMode(mode))
        EXPECT_EQ(data.singleComicModesCompletionStatuses[Index(mode)], 1 << (book - 1));
    else
        EXPECT_EQ(data.highestDifficultyCompleted, int(mode));
}

INSTANTIATE_TEST_SUITE_P(, WholeModeTest, testing::ValuesIn(kModeRuns),
                         [](const auto& run) { return Join(NameOf(run.param.mode), run.param.book); });
}
