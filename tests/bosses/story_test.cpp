/*
 * Checks how letters move the story on, which pages the handbook shows, when the desk asks before
 * it opens a comic, and that a self-played run reaches the end of the story. The tests write
 * progress straight into GameData through StorySoFar() and CountAsBeaten(), then wake a tablet,
 * open a panel or start a run that depends on it. Each sets that state once the game has started,
 * and before the step that it checks.
 */
#include "boss_fight.h"
#include "common/current.h"
#include "engine/ui/text.h"
#include "menu_tools.h"
#include "progression/story_handbook_panel.h"
#include "progression/story_tablet.h"

#include <gtest/gtest.h>

namespace {
using Fragment = GameData::StoryVariant;

// Returns a reference, so the tests can set the story as well as read it.
Fragment& StorySoFar() {
    return GameData::FindInstance()->lastStoryVariantIdx;
}

void CountAsBeaten(DamageSource boss) {
    GameData::FindInstance()->heroStats.winCount.at(Index(boss)) = 1;
}

TEST(StoryTest, ALetterMovesTheStoryOnButNeverBackAndAllThreeLeadToTheSecondFight) {
    GameBench game;
    game.Start(QuickStart::kQuickestRoom);
    game.Frames(2);
    const Ref<StoryTablet> tablet = game.Put<StoryTablet>("TabletInRoom", Vec2());
    // The tablet is off while its fields change, because it acts on them when it becomes active
    // again. The lambda returns a copy, so a later letter doesn't alter an earlier result.
    const auto read = [&](DamageSource sender, Fragment letter) {
        tablet->Object().SetActive(false);
        CountAsBeaten(sender);
        tablet->epilogueLetter = true;
        tablet->epilogueLetterStoryFragment = letter;
        tablet->Object().SetActive(true);
        EXPECT_TRUE(tablet->storyFragments.at(Index(letter))->IsActive());
        return StorySoFar();
    };
    StorySoFar() = Fragment::EpilogueMainBossFightLost;
    EXPECT_EQ(read(DamageSource::W04DemonBoss, Fragment::EpilogueKilledDemon), Fragment::EpilogueKilledDemon);
    // The vampire's letter is shown, but the story stays where the demon's put it.
    EXPECT_EQ(read(DamageSource::W04VampireBoss, Fragment::EpilogueKilledVampire), Fragment::EpilogueKilledDemon);
    // With the third win counted, the story goes to EpilogueAllLetterCollected instead of the
    // viking's own fragment.
    EXPECT_EQ(read(DamageSource::W04VikingBoss, Fragment::EpilogueKilledViking), Fragment::EpilogueAllLetterCollected);

    tablet->Object().SetActive(false);
    tablet->epilogueLetter = false;
    // The three wins from above still stand, yet waking a tablet without an epilogue letter must
    // leave this early story alone.
    StorySoFar() = Fragment::W01FirstPageEndStory;
    tablet->Object().SetActive(true);
    EXPECT_EQ(StorySoFar(), Fragment::W01FirstPageEndStory) << "he has beaten them as a guest";
}

TEST(StoryTest, TheHandbookSkipsLettersThatWereNotWon) {
    GameBench game;
    game.Start(QuickStart::kQuickestRoom);
    game.Frames(2);
    StorySoFar() = Fragment::EpilogueKilledViking;
    CountAsBeaten(DamageSource::W04VampireBoss);
    CountAsBeaten(DamageSource::W04VikingBoss);
    const Ref<StoryHandbookPanel> book = game.Put<StoryHandbookPanel>("StoryHandbookPage", Vec2());
    // The demon isn't counted as beaten, so 11 is passed over in both directions.
    EXPECT_EQ(book->currentlyDisplayedStory, 10);
    book->NextStoryFragment();
    EXPECT_EQ(book->currentlyDisplayedStory, 12);
    EXPECT_EQ(book->fragmentNumberText->text, "12/12");
    EXPECT_FALSE(book->arrowR->IsActiveSelf());
    book->NextStoryFragment();
    EXPECT_EQ(book->currentlyDisplayedStory, 12);
    book->FormerStoryFragment();
    EXPECT_EQ(book->currentlyDisplayedStory, 10);
}

TEST(StoryTest, TheDeskAsksBeforeItOpensAComicThatSkipsTheStory) {
    const struct {
        Fragment story;
        const char* answer; // none if it doesn't ask
        // The worldIndex that must be loaded: "Yes" leads to 0, "No" or no question at all to 1.
        int book;
    } cases[] = {{Fragment::W01FirstPageEndStory, "Yes", 0},
                 {Fragment::W01FirstPageEndStory, "No", 1},
                 {Fragment::W01ThirdPageEndStory, nullptr, 1}};
    for (const auto& [story, answer, book] : cases) {
        GameBench game;
        MenuTools::OpenDesk(game);
        StorySoFar() = story;
        const Ref<DeskPanel> desk = UIRoot::Get()->DeskPanel();
        for (const int boss : {1, 2, 3}) CountAsBeaten(DamageInfo::GetMainBossDamageSource(1, boss));
        desk->SwapComic();
        desk->comicsList.at(1).UnlockedComic(true);
        game.Press("Submit");
        game.Seconds(0.4f);
        if (answer) MenuTools::Click(game, *desk->Object().FindChild("AskStory")->FindChild(answer));
        // There may be no World yet while the scene changes, so the pointer is tested before
        // isDoneLoading is read.
        ASSERT_TRUE(game.Until([] { return World::FindInstance() && World::FindInstance()->isDoneLoading; }, 20));
        EXPECT_EQ(World::FindInstance()->worldIndex, book);
    }
}

// The run takes some seconds, because it plays a whole page with all its bosses.
TEST(StoryTest, TheGamePlaysItselfFromTheEpiloguesStartToTheOutro) {
    GameBench game;
    game.Start(QuickStart::kQuickestRoom);
    game.Frames(2);
    StorySoFar() = Fragment::EpilogueMainBossFightLost;
    game.StartRun(kEpilogue);
    SelfPlayer player({});
    bool hadSecondFight = false;
    while (!player.IsOver()) {
        player.Play();
        game.Frames(1);
        // Noted after every frame, because by the end the story has moved on to EpilogueMainBoss
        // and the second fight no longer shows in it.
        hadSecondFight |= StorySoFar() == Fragment::EpilogueBossSecondTime;
    }
    EXPECT_EQ(player.Failure(), "");
    EXPECT_TRUE(hadSecondFight);
    EXPECT_EQ(StorySoFar(), Fragment::EpilogueMainBoss);
}
}
