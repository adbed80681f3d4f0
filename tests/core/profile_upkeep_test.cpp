/*
 * Exercises what the profile gathers across runs: records, awards, play time, ink and skills, and
 * what a reset leaves of them. The first tests set fields of the fixture's data and session by
 * hand and call one method at a time. The later ones start a GameBench, change the running profile
 * and let frames pass, because play time and the reset take effect while the game runs. The last
 * two call GameplayTools in a practice room, where a hero and the HUD already exist.
 */
#include "bosses/boss_state_machine.h"
#include "core/game_master.h"
#include "engine/ui/text.h"
#include "game_bench.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "profile_fixture.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/boss_ui.h"
#include "ui/hud/in_game_ui.h"
#include "ui/looks/customize_hero_ui.h"

namespace {
using Mode = GameData::GameMode;
class UpkeepTest : public ProfileTest {};

TEST_F(UpkeepTest, RecordsAreSetByBetterRunsThatAreNotEasy) {
    struct Case {
        Mode mode;
        int before, reached;
        bool isNew, isComboNew;
    };
    // Reaching the old record is not beating it (11 against 11), and an Easy run sets no record
    // even with 11 against 10.
    for (const Case& c : {Case{Mode::Normal, 10, 11, true, true}, Case{Mode::Normal, 11, 11, false, false},
                          Case{Mode::Easy, 10, 11, false, false}, Case{Mode::Hard, 0, 1, true, true}}) {
        data->gameMode = c.mode;
        data->heroStats[StatsNames::MaxEnemiesKilled] = data->heroStats[StatsNames::MaxCombo] = c.before;
        data->heroStats[StatsNames::MaxComboAnyDifficulty] = 0;
        session->heroStats[StatsNames::EnemiesKilled] = session->heroStats[StatsNames::MaxCombo] = c.reached;
        // The question itself stores the new record, unlike BestCombo, which does so only when
        // called with true.
        EXPECT_EQ(data->BestEnemiesKilled(), c.isNew);
        EXPECT_EQ(data->heroStats[StatsNames::MaxEnemiesKilled], c.isNew ? c.reached : c.before);
        EXPECT_EQ(data->BestCombo(false), c.isComboNew);
        EXPECT_EQ(data->heroStats[StatsNames::MaxCombo], c.before); // only asked
        // Asking does raise this one, in Easy too: with 10 before and 11 reached it goes from 0 to
        // 11.
        EXPECT_EQ(data->heroStats[StatsNames::MaxComboAnyDifficulty], std::max(c.before, c.reached));
        // Has to come after the plain question, since a stored 11 would no longer be beaten by 11.
        EXPECT_EQ(data->BestCombo(true), c.isComboNew);
        EXPECT_EQ(data->heroStats[StatsNames::MaxCombo], c.isComboNew ? c.reached : c.before);
    }
    data->gameMode = Mode::Easy;
    session->heroStats[StatsNames::DamageDealt] = 100;
    session->sessionTime = 8;
    EXPECT_TRUE(data->BestDPS()); // in every mode
    // 100 damage in 8 seconds is 12.5, of which the whole number is kept.
    EXPECT_EQ(data->heroStats[StatsNames::MaxDps], 12);
}

TEST_F(UpkeepTest, AchievementsAreAwardedOnceAndRarelyInEasyRuns) {
    GameData::Achievement& achievement = data->achievements[0];
    achievement.conditionMet = true;
    data->gameMode = Mode::Easy;
    data->UpdateAchievements();
    EXPECT_FALSE(achievement.awarded);
    // The condition met during the Easy run still counts, so one update in another mode is enough.
    data->gameMode = Mode::Normal;
    data->UpdateAchievements();
    EXPECT_TRUE(achievement.awarded);
}

TEST(PlayTimeTest, CountsOnlyWhileSomebodyPlays) {
    GameBench game;
    game.Start("W01_PracticeRoom_Pit");
    game.Seconds(1);
    const Ref<GameData> data = GameData::FindInstance();
    // Returns a difference, since the total already holds the time played before.
    auto played = [&](float seconds) {
        const double before = data->totalGameTime;
        game.Seconds(seconds);
        return data->totalGameTime - before;
    };
    game.Hold("Jump");
    EXPECT_NEAR(played(8), 8, 0.1);
    game.Release("Jump");
    // Without input the clock runs on for about five seconds and then stops, so 5 of these 8
    // count.
    EXPECT_NEAR(played(8), 5, 0.1);
    game.Hold("Jump");
    game.Frames(2);
    // The button is still held, so only the lost focus can stop the clock.
    data->hasFocus = false;
    EXPECT_EQ(played(1), 0);
}

// Asked for in the title, where only the first hero has ever been made.
TEST(ForgottenProgressTest, StartsAnewButForTheHardModes) {
    GameBench game;
    game.Start();
    ASSERT_TRUE(game.Until([] { return GameData::FindInstance() && GameData::FindInstance()->wasStartCalled; }, 20));
    game.Frames(2);
    const Ref<GameData> data = GameData::FindInstance();
    // All purses start equal, so what is left afterwards shows which modes were spared.
    for (const auto& ink : data->inkByMode) *ink = 50;
    data->defaultPlayerParameters[0].value = 3;
    data->playerParametersByMode(Mode::Hard)[Index(GameData::PlayerParameterType::UnlockBazooka)].value = 1;
    data->heroStats[StatsNames::Deaths] = 7;
    data->heroStats.winCount[Index(DamageSource::W01BossMain01)] = 1;
    CustomizeHeroUI& looks = *CustomizeHeroUI::Find();
    looks.CustomHeadBtnOnClickChangeHead(1, 1, false); // that boss's look
    looks.ChangeOnlyHead(2);                           // with a head that everybody has
    data->gameMode = Mode::TimeShift;
    looks.DressForGameMode();
    data->lastWills[0] = "Ring";
    // Only a request: it is carried out in the frames that follow, and the flag is cleared with
    // it.
    data->resetValues = true;
    game.Frames(2);
    EXPECT_FALSE(data->resetValues);
    for (size_t mode = 0; mode < Index(Mode::OnlineMultiplayerClient); ++mode) {
        const bool isKept = Mode(mode) == Mode::Hard || Mode(mode) == Mode::Harder;
        EXPECT_EQ(*data->inkByMode[mode], isKept ? 50 : 0) << mode;
    }
    EXPECT_EQ(data->defaultPlayerParameters[0].value, 0);
    // Hard mode keeps its ink but not its skills.
    EXPECT_EQ(data->playerParametersByMode(Mode::Hard)[Index(GameData::PlayerParameterType::UnlockBazooka)].value, 0);
    EXPECT_EQ(data->heroStats[StatsNames::Deaths], 0);
    EXPECT_TRUE(data->gameMode == Mode::Normal && data->lastWills[0].empty());
    const auto& worn = data->sessionData->player->playerCustomizables;
    // Head and body are judged apart: the head that everybody has stays on, the boss's body goes
    // back to 0.
    EXPECT_EQ(worn[Index(CustomizeHeroUI::Option::Head)].value, 2);
    EXPECT_EQ(worn[Index(CustomizeHeroUI::Option::Body)].value, 0);

    // TimeShift fell back to Normal above, while Easy survives the same reset.
    data->gameMode = Mode::Easy;
    data->resetValues = true;
    game.Frames(2);
    EXPECT_EQ(data->gameMode, Mode::Easy) << "which is always open";
}

TEST(GameplayInterfaceTest, BossesPayForFlawlessAndChallengedFights) {
    GameBench game;
    game.Start("W01_PracticeRoom_Pit");
    game.Seconds(0.5f);
    InGameUI& hud = *GameMaster::gm->inGameUi;
    hud.bossVictoryGui = SceneObject::Make("Banner");
    hud.bossVictoryGui->AddComponent<Text>();
    hud.bossVictoryGui->AddComponent<Animator>();
    const Ref<SceneObject> boss = SceneObject::Make("Boss");
    const Ref<SpawnCollectiblesOnDestroy> drops = boss->AddComponent<SpawnCollectiblesOnDestroy>();
    boss->AddComponent<BossStateMachine>()->bossUI = SceneObject::Make("Terms");
    boss->GetComponent<BossStateMachine>()->bossUI->SetActive(false); // the card was put away when the fight began
    boss->GetComponent<BossStateMachine>()->bossUI->AddComponent<BossUI>()->challengeHealtBubblesCount = 0;
    struct Case {
        bool flawless, challenged;
        int ink;
    };
    // Flawless doubles the ink and the challenge adds half, one on top of the other: 10 * 2 * 1.5
    // = 30, not 25.
    for (const Case& c : {Case{false, false, 10}, Case{true, false, 20}, Case{false, true, 15}, Case{true, true, 30}}) {
        // The call changes the amount in place, so without this the third row would start from 20.
        drops->enemyBaseInk = 10;
        GameplayTools::DisplayBossVictoryUI(boss, c.flawless, c.challenged);
        EXPECT_EQ(drops->enemyBaseInk, c.ink);
    }
}

TEST(GameplayInterfaceTest, BothHeroesStandForAPicture) {
    GameBench game;
    game.Start("W01_PracticeRoom_Pit");
    game.Seconds(0.5f);
    EXPECT_EQ(GameplayTools::CreatePuppets(true, false, 1, true).size(), 1u);
    GameMaster::SetCoopActive(true, {}, false);
    const auto puppets = GameplayTools::CreatePuppets(true, false, 1, true);
    ASSERT_EQ(puppets.size(), 2u);
    game.Frames(3);
    // The second puppet is mirrored by a negative x scale, so the two face opposite ways.
    EXPECT_GT(puppets[0]->LocalScale().x, 0);
    EXPECT_LT(puppets[1]->LocalScale().x, 0);
}
}
