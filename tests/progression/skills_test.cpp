/*
 * Buys and sells skills in the running game: clicks, key presses and direct calls go in, then
 * skill levels, unspent points and the shown texts are compared. Open brings the handbook up at
 * the desk with a chosen hero level and number of points. Other tests play a run, either to let
 * the self player buy after a death or to check the skill choice that the hard mode offers when a
 * page is left. Both ways work on the same GameData, so prices show up as differences in the point
 * counter.
 */
#include "combat/combo_system.h"
#include "core/run/session_data.h"
#include "devtools/self_play/self_player.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/data/texts.h"
#include "engine/random.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "menu_tools.h"
#include "progression/skills/skill_selection.h"
#include "progression/skills/skill_texts.h"
#include "progression/skills/upgrade_hero_ui.h"
#include "run_tools.h"
#include "ui/handbook/handbook_panel.h"
#include "ui/hud/main_boss_ui.h"
#include "ui/panels/game_over_panel.h"

#include <gtest/gtest.h>

#include <set>

namespace {
// A test that doesn't call Open has to fill data or tree itself before it uses Points or Box,
// since nothing else in the fixture sets them.
class SkillTreeTest : public testing::Test {
protected:
    // Level and points are written between opening the desk and opening the handbook, so the book
    // already finds them when it fills its boxes.
    void Open(int heroLevel, int points) {
        MenuTools::OpenDesk(game);
        data = GameData::FindInstance();
        data->playerHeroLevel() = heroLevel;
        data->actualSkillPointCounter() = points;
        MenuTools::OpenHandbook(game);
        tree = UIRoot::Get()->UpgradeHeroUI();
    }
    // The search result is dereferenced at once, so the skill must be one that has a box in the
    // tree.
    SkillboxButton& Box(Skill skill) const {
        return **std::ranges::find(tree->Boxes(), skill, [](const auto& box) { return box->buttonParameter; });
    }
    int Points() const { return data->actualSkillPointCounter(); }

    // Declared first and therefore destroyed last, so both references below are released while the
    // game still exists.
    GameBench game;
    Ref<GameData> data;
    Ref<UpgradeHeroUI> tree;
};

TEST_F(SkillTreeTest, KeysAndMouseBuyAndSellAndClosingTheBookKeepsIt) {
    Open(1, 5);
    game.Press("Submit");
    game.Frames(2);
    // Nothing was selected by hand: the book opens with the health box described, so Submit buys
    // there. The first level costs 1 of the 5 points.
    EXPECT_EQ(std::pair(SkillLevel(Skill::HealthPoints), Points()), std::pair(1, 4));
    MenuTools::Click(game, Box(Skill::HealthPoints).Object());
    EXPECT_EQ(std::pair(SkillLevel(Skill::HealthPoints), Points()), std::pair(2, 3)) << "it was described";
    MenuTools::Click(game, Box(Skill::ReloadSpeed).Object());
    EXPECT_EQ(SkillLevel(Skill::ReloadSpeed), 0) << "the first click only selects";
    // Level one costs 1 point and level two costs 2, which uses up the 3 points that were left.
    // The third click finds the counter at 0 and must change nothing.
    for (int click = 0; click < 3; ++click) MenuTools::Click(game, Box(Skill::ReloadSpeed).Object());
    EXPECT_EQ(std::pair(SkillLevel(Skill::ReloadSpeed), Points()), std::pair(2, 0));
    // Mouse button 1 sells. Giving back level two returns the 2 points it cost, not the price of
    // the first level.
    MenuTools::Click(game, Box(Skill::ReloadSpeed).Object(), 1);
    EXPECT_EQ(std::pair(SkillLevel(Skill::ReloadSpeed), Points()), std::pair(1, 2));
    // The first click selects and the second tries to buy. The 2 points from the sale are still
    // there, so the attempt isn't made with an empty counter.
    for (int click = 0; click < 2; ++click) MenuTools::Click(game, Box(Skill::CriticalChance).Object());
    EXPECT_EQ(SkillLevel(Skill::CriticalChance), 0) << "it needs a higher hero";

    game.Press("Cancel");
    game.Seconds(0.6f);
    EXPECT_FALSE(UIRoot::Get()->HandbookPanel()->Object().IsActive());
    EXPECT_TRUE(UIRoot::Get()->DeskPanel()->Object().IsActive());
    // Loading another scene shows that the purchases outlive the book and the desk.
    game.Restart("W01_PracticeRoom_Floors");
    game.Frames(3);
    EXPECT_EQ(SkillLevel(Skill::HealthPoints), 2);
    EXPECT_EQ(GameData::FindInstance()->heroStats[StatsNames::HandbookVersion], 1);
}

TEST_F(SkillTreeTest, BuyingAndSellingInAnyOrderNeitherMakesNorLosesPoints) {
    constexpr int kPoints = 150;
    Open(40, kPoints);
    // The shotgun comes from a challenge and not from points. It is won here so that the random
    // walk also runs with a skill that was given for free.
    HeroStats::CompleteChallenge(int(GameData::ChallengeType::ShotgunKills), {});
    for (int step = 0; step < 4000; ++step) {
        SkillboxButton& box = *tree->Boxes()[size_t(Random(0, int(tree->Boxes().size())))];
        // Random leaves out its upper bound, as its use as an index above shows. So 1, 2 and 3 buy
        // and 0 sells, and the tree tends to fill up while sales still happen in between.
        Random(0, 4) ? box.UpgradeParameterAction() : box.DowngradeParameter();
        int spent = 0;
        for (const Ref<SkillboxButton>& each : tree->Boxes()) {
            spent += each->specificParameter().GetSkillPointsUsedToUpgradeValue();
            // Checked for all boxes after each step, because selling one skill could take away
            // what another one builds on. An owned skill must still meet its requirement.
            ASSERT_TRUE(each->specificParameter().value == 0 || each->CheckRequirement(false)) << each->Name();
        }
        ASSERT_GE(Points(), 0);
        // The sum only holds if the shotgun from the challenge counts as 0 points spent. The
        // statistic below is kept separately and has to agree with the sum over the boxes.
        ASSERT_EQ(spent + Points(), kPoints);
        ASSERT_EQ(spent, data->heroStats[StatsNames::UsedSkillPoints]);
    }
}

TEST_F(SkillTreeTest, ASkillThatAChallengeBringsTellsThatChallengeUntilItIsWon) {
    Open(1, 0);
    SkillboxButton& box = Box(Skill::UnlockShotgun);
    box.Select();
    EXPECT_EQ(tree->card->skillName->text, "Point blank");
    EXPECT_EQ(tree->card->description->text, "Win Ma Powder’s challenge: Kill 30 enemies with a shotgun.");
    EXPECT_EQ(tree->card->currentInfoText->text, "0 / 30");
    HeroStats::CompleteChallenge(int(GameData::ChallengeType::ShotgunKills), {});
    // The challenge was won while its box stayed selected, so the tree is told to work out its
    // texts again before the card is read.
    tree->SetSkillTreeEffects();
    EXPECT_EQ(tree->card->skillName->text, "Shotgun - 1/1");
    MenuTools::Click(game, box.Object(), 1);
    EXPECT_EQ(SkillLevel(Skill::UnlockShotgun), 1) << "it isn't for sale";
}

TEST_F(SkillTreeTest, ASkillThatBuildsOnAnotherNamesThatOneUntilItIsBought) {
    Open(30, 5);
    // A reference to the text object on the card, so each check reads what the card shows at that
    // moment.
    const Text& cost = *tree->card->costInfoText;
    Box(Skill::HealthDropChance).Select();
    EXPECT_EQ(cost.text, "Needs: " + Texts::Get("PlayerParameter.HealthPoints"));
    Box(Skill::HealthPoints).UpgradeParameterAction();
    EXPECT_EQ(cost.text, "Cost: 1");
}

TEST_F(SkillTreeTest, EverySkillThatARuleReadsHasABoxAndItsTexts) {
    Open(40, 0);
    for (GameData::Challenge& challenge : data->challenges)
        challenge.isCompleted = true; // else a box tells its challenge
    // These four have no box. Putting them in first lets the set reach the full number of skills,
    // and a box for one of them would fail the insert below, just as a second box for the same
    // skill would.
    std::set<Skill> boxes{Skill::SeeHidden, Skill::DetectBosses, Skill::EnemiesInRoomCounter, Skill::ComboRegen};
    for (const Ref<SkillboxButton>& box : tree->Boxes()) {
        EXPECT_TRUE(boxes.insert(box->buttonParameter).second) << box->Name();
        box->ShowDesription();
        // A text that still contains PlayerParameter is a key such as PlayerParameter.HealthPoints
        // that was shown instead of its translation.
        for (const Ref<Text>& text : tree->card->GetComponentsInChildren<Text>())
            EXPECT_TRUE(!text->text.empty() && text->text.find("PlayerParameter") == std::string::npos) << box->Name();
    }
    EXPECT_EQ(boxes.size(), Index(Skill::NumParameters));

    // Each row gives a level and the texts for it and the one after. Health at level 1 reads 120
    // and then 140, so a level adds 20. Grenades at level 3 have no next level, and a skill at
    // level 0 reads Off.
    const struct {
        Skill skill;
        int level;
        const char *current, *next;
    } cases[] = {{Skill::CriticalDamage, 2, "170 %", "180 %"},
                 {Skill::HealthPoints, 1, "120 health", "140 health"},
                 {Skill::TemporaryInvulnerability, 2, "0.4 s", "0.6 s"},
                 {Skill::GrenadesCapacity, 3, "6", "Maximum reached"},
                 {Skill::PotionsDrinker, 0, "Off", "Level 1"}};
    for (const auto& [skill, level, current, next] : cases) {
        data->GetPlayerParameter(skill).value = level;
        const SkillEffects effects = DescribeEffects(data->GetPlayerParameter(skill), skill);
        EXPECT_EQ(effects.current, current);
        EXPECT_EQ(effects.next, next);
    }
}

TEST_F(SkillTreeTest, TheKeysGoToTheBoxesAlsoWhenAButtonOfTheDeskWasSelected) {
    // Open isn't used here, because a button of the desk must be selected after the desk appears
    // and before the handbook does.
    MenuTools::OpenDesk(game);
    UIRoot::Get()->DeskPanel()->GetComponentInChildren<Button>()->Select();
    MenuTools::OpenHandbook(game);
    tree = UIRoot::Get()->UpgradeHeroUI();
    EXPECT_EQ(tree->card->described, tree->firstSkillButton);
}

TEST_F(SkillTreeTest, InTheHardModeBarsAndTextsTellWhatALevelGivesThere) {
    Open(1, 0);
    // The same bar object is looked at before and after the switch. The mode changes while the
    // book is closed, and opening it again has to rebuild the bar from 9 parts to 3.
    const SceneObject& bar = Box(Skill::HealthPoints).progressBar->Object();
    EXPECT_EQ(bar.Children().size(), 9u);
    game.Press("Cancel");
    game.Seconds(0.6f);
    data->gameMode = GameData::GameMode::Hard;
    MenuTools::OpenHandbook(game);
    EXPECT_EQ(bar.Children().size(), 3u);

    GameData::PlayerParameter& chance = data->GetPlayerParameter(Skill::CriticalChance);
    chance.value = 2;
    // Compared with the game's own calculation instead of a fixed number, so the text can't drift
    // away from the chance that is really used.
    EXPECT_EQ(DescribeEffects(chance, Skill::CriticalChance).current,
              Join(data->CalculateBaseCriticalChance(SessionData::FindInstance()->player), " %"));
}

TEST_F(SkillTreeTest, AfterADeathTheSelfPlayerBuysSkillsAndBeginsARunWithTheUsualComboTime) {
    game.StartRun();
    data = GameData::FindInstance();
    SessionData& session = *SessionData::FindInstance();
    SelfPlayer player({.isMortal = true});
    player.Play();
    data->ink() = 260; // two levels
    session.player->playerData.Health = 0;
    session.player->PlatformerCharacterKillPlayer({});
    // The comma lets the self player act on each poll before it is asked whether it is over.
    ASSERT_TRUE(game.Until([&] { return player.Play(), player.IsOver(); }, 60));
    EXPECT_EQ(player.Failure(), "");
    // Two levels bring two points, and the self player must have spent both before the next run
    // begins.
    EXPECT_EQ(std::pair(data->heroStats[StatsNames::UsedSkillPoints], Points()), std::pair(2, 0));
    EXPECT_TRUE(GameBench::IsPagePlayed());
    game.Frames(2);
    EXPECT_FLOAT_EQ(session.player->comboSystem->comboTime, 4);
}

TEST(SkillSelectionTest, AClickOnAnOfferDescribesItAndOnlyConfirmingBuys) {
    GameBench game;
    game.StartRun();
    GameData::FindInstance()->gameMode = GameData::GameMode::Hard;
    GameData::FindInstance()->ink() = 300;
    RunTools::LeavePage(game);
    ASSERT_TRUE(game.Until(SkillSelection::IsOpen, 20));
    const auto page = UIRoot::Get()->GetComponentInChildren<SkillSelection>();
    // The page counts as open before its offers exist, so the test waits for the buttons too.
    ASSERT_TRUE(game.Until([&] { return !page->createdSkillButtons.empty(); }, 20));
    const Ref<SkillboxButton> first = page->createdSkillButtons.front(); // it is described from the beginning
    const Skill skill = first->buttonParameter;
    // In the handbook a click on the described box buys. Here it must not, and only Submit does.
    MenuTools::Click(game, first->Object());
    EXPECT_EQ(SkillLevel(skill), 0);
    game.Press("Submit");
    game.Frames(2);
    EXPECT_EQ(SkillLevel(skill), 1);
}

TEST(SkillSelectionTest, TheHardModeTurnsThePageOnceThePointsAreSpentOrNothingIsLeftToBuy) {
    for (const bool hasAllSkills : {false, true}) {
        GameBench game;
        game.StartRun();
        GameData& data = *GameData::FindInstance();
        data.gameMode = GameData::GameMode::Hard;
        // The costs taken are 100 and 200, together 300, so 360 ink gives two levels and leaves
        // 60.
        data.heroLevelCostList = {100, 150, 200}; // of which this mode takes every second
        data.ink() = 360;                         // two levels
        if (hasAllSkills)
            for (GameData::PlayerParameter& skill : data.playerParameters()) skill.value = skill.maxValue;
        RunTools::TurnPage(game);
        int levels = 0;
        for (const GameData::PlayerParameter& skill : data.playerParameters()) levels += skill.value;
        EXPECT_EQ(data.actualSkillPointCounter(), hasAllSkills ? 2 : 0);
        EXPECT_TRUE(hasAllSkills || levels == 2) << levels;
        EXPECT_EQ(data.ink(), 60);
        EXPECT_FALSE(UIRoot::Get()->GameOverPanel()->GetComponent<SoundEventEmitter>()->IsPlaying())
            << "the ink is still heard pouring";
    }
}

// A friend gets the host's skills along with the page.
TEST(SkillSelectionTest, TheMainBossesPageIsMadeOnceTheSkillsAreChosen) {
    GameBench game;
    game.StartRun(0, 2);
    GameData& data = *GameData::FindInstance();
    data.gameMode = GameData::GameMode::Hard;
    data.ink() = 1000;
    RunTools::LeavePage(game);
    ASSERT_TRUE(game.Until(SkillSelection::IsOpen));
    // Nobody chooses during these seconds. The way to the next world is already marked, yet the
    // selection must stay open until the choice is made.
    game.Seconds(5);
    EXPECT_TRUE(SkillSelection::IsOpen());
    EXPECT_TRUE(UIRoot::Get()->MainBossUI()->isGoingToNextWorld);
    RunTools::PressOnToNextPage(game);
}
}
