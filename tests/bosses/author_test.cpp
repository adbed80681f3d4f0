/*
 * Plays the last boss of the epilogue through whole fights and checks how story, messages and
 * health move him from state to state. Each test begins with Meet, which starts a fight and then
 * writes the story and mode into the profile; HearHimOut presses through his talk until the chaos
 * attack, and Reaches waits for a later state by name. The fixture owns the running fight, and
 * `boss` points into it, so it has to be looked up again whenever the fight is replaced. Time only
 * passes through the calls on `fight->game`.
 */
#include "boss_fight.h"
#include "bosses/epilogue/author/mr_scrivo.h"
#include "combat/firearm.h"
#include "common/current.h"
#include "coop/messages/enemy_messages.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "enemies/parts/dependent_on_objects_enemy_shield.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/render/particle_system.h"
#include "engine/ui/canvas.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/in_game_ui.h"

#include <gtest/gtest.h>

namespace {
using Story = GameData::StoryVariant;

class LastBossTest : public testing::Test {
protected:
    // The author looks at the story in each frame, so it can still be chosen while he says his first words.
    void Meet(Story story, GameData::GameMode mode = GameData::GameMode::Normal) {
        // A fight that is still held is destroyed before the new one is built, so tests may call
        // Meet repeatedly, but must not use objects of the earlier fight afterwards.
        fight.emplace(DamageSource::W04FinalBoss);
        Profile().lastStoryVariantIdx = story;
        Profile().gameMode = mode;
        boss = fight->game.The<MrScrivo_MainBossStateMachine>();
        fight->game.Frames(2);
    }

    static GameData& Profile() { return *GameData::FindInstance(); }
    bool Reaches(const std::string& state, float within = 30) {
        return fight->game.Until([&] { return boss->StateName() == state; }, within);
    }

    // Returns how many presses it took until the chaos.
    int HearHimOut() {
        // The state is checked before each press, so the result counts only presses that were
        // needed. If the chaos never comes, 20 is returned, which fails a comparison with a
        // smaller number instead of hanging.
        int presses = 0;
        for (; presses < 20 && boss->StateName() != "StateChaosAttack"; ++presses) {
            fight->game.Seconds(3.1f);
            fight->game.Press("Use2");
            fight->game.Frames(2);
        }
        return presses;
    }

    // Only the current health changes. As initialHealth stays, a second call is again a share of
    // the full health and not of what is left.
    void SetHealth(float share) { boss->Body()->Health = int(share * float(boss->Body()->initialHealth)); }
    bool IsHeroMarked() const { return Hud()->healthBars[0]->Object().FindChild("Scrivo")->IsActiveSelf(); }

    std::optional<BossFight> fight;
    Ref<MrScrivo_MainBossStateMachine> boss;
};

TEST_F(LastBossTest, TheStorySoFarDecidesWhatHeSaysAndWhetherHisChaosHurts) {
    using enum GameData::GameMode;
    // `hits` means that the hero loses health in the ten seconds after the talk, `drains` that he
    // loses more from then until StateActive1. The last row differs from the first only in its
    // mode: on Hard, one press is enough instead of seven, and the chaos hits but doesn't drain.
    const struct {
        Story story;
        GameData::GameMode mode;
        int presses;
        bool hits, drains;
        Story afterwards;
    } cases[] = {{Story::EpilogueEntered, Normal, 7, true, true, Story::EpilogueEntered},
                 {Story::EpilogueKilledDemon, Normal, 7, false, false, Story::EpilogueKilledDemon},
                 {Story::EpilogueAllLetterCollected, Normal, 3, false, false, Story::EpilogueBossSecondTime},
                 {Story::EpilogueMainBoss, Normal, 1, false, false, Story::EpilogueMainBoss},
                 {Story::EpilogueEntered, Hard, 1, true, false, Story::EpilogueEntered}};
    for (const auto& c : cases) {
        SCOPED_TRACE(NameOf(c.story) + " " + NameOf(c.mode));
        Meet(c.story, c.mode);
        EXPECT_EQ(HearHimOut(), c.presses);
        EXPECT_EQ(Profile().lastStoryVariantIdx, c.afterwards);
        // A reference, so each later use reads the health of that moment. The two copies below
        // hold the values to compare with.
        const int& health = fight->hero->playerData.Health;
        const int atFirst = health;
        fight->game.Seconds(10);
        EXPECT_EQ(health < atFirst, c.hits);
        EXPECT_EQ(IsHeroMarked(), c.hits);
        const int afterChaos = health;
        ASSERT_TRUE(Reaches("StateActive1"));
        EXPECT_EQ(health < afterChaos, c.drains);
    }
}

TEST_F(LastBossTest, LosingTheFirstFightMovesTheStoryOnAndLeavesNoChaosOnTheHero) {
    Meet(Story::EpilogueEntered);
    HearHimOut();
    // Nobody steers the hero after the talk, so he stands there until the boss has killed him.
    ASSERT_TRUE(fight->game.Until([&] { return fight->hero->isDead; }, 90));
    EXPECT_EQ(Profile().lastStoryVariantIdx, Story::EpilogueMainBossFightLost);
    // Taken while the boss still exists. After the new run has started, the reference must be
    // empty, which shows that the particles were destroyed with the old fight.
    const Ref<SceneObject> chaos = boss->chaosAttackParticles[0]->Object();
    fight->game.Seconds(3);
    fight->game.StartRun();
    EXPECT_FALSE(chaos);
    EXPECT_FALSE(IsHeroMarked());
}

TEST_F(LastBossTest, TheChaosIsHeardAsLongAsItGathers) {
    Meet(Story::EpilogueMainBoss);
    HearHimOut();
    fight->game.Seconds(1);
    SoundInstance& gathering = *boss->soundIntro->EventInstance();
    // Positions are in milliseconds: the sound may move by no more than 200 during nine paused
    // seconds, but must gain about 1000 in the one second after that.
    const int heard = gathering.Position();
    fight->game.Press("Pause");
    fight->game.Seconds(9);
    ASSERT_EQ(Time::Scale(), 0);
    EXPECT_NEAR(gathering.Position(), heard, 200);
    fight->game.Press("Pause");
    fight->game.Seconds(1);
    EXPECT_NEAR(gathering.Position(), heard + 1000, 500);
    boss->soundIntro->Object().SetActive(false);
    EXPECT_FALSE(boss->soundIntro->IsPlaying()) << "it must end with him";
}

TEST_F(LastBossTest, NearlyBeatenHeCantBeHurtUntilHisLastDroneIsGone) {
    Meet(Story::EpilogueMainBoss);
    HearHimOut();
    ASSERT_TRUE(Reaches("StateActive1"));
    // The hero only has to outlast the phases here, so that his death can't end the fight before
    // the shield is tested.
    fight->hero->isInvulnerable = true;
    SetHealth(0.02f);
    boss->Shift<MrScrivo_MainBossStateMachine::StateActive3>();
    ASSERT_TRUE(Reaches("StateShielded"));
    fight->game.Frames(3);
    EXPECT_TRUE(boss->Body()->isInvulnerable);

    // A copy, so that the loop below holds even if the shield's own list changes while the drones
    // die.
    const auto drones = boss->Body()->GetComponent<DependentOnObjectsEnemyShield>()->activeObjectsGeneratingShield;
    ASSERT_EQ(drones.size(), 9u);
    for (const Ref<SceneObject>& drone : drones) drone->GetComponent<DamageableObjectEnemy>()->Kill({}, fight->hero);
    ASSERT_TRUE(Reaches("StateActive4"));
    fight->game.Seconds(1);
    // With his health still this low, the check below shows that losing the drones is what made
    // him vulnerable again, and not a recovery.
    ASSERT_LT(boss->HealthShare(), 0.1f);
    EXPECT_FALSE(boss->Body()->isInvulnerable);
}

// This test plays the whole fight.
TEST_F(LastBossTest, TwoHeroesAreBothMarkedAndOneOfThemCanWinAlone) {
    Meet(Story::EpilogueEntered);
    // Has to be read now, because the next line ends the fight against one hero.
    const int healthAgainstOne = boss->Body()->initialHealth;
    fight.emplace(DamageSource::W04FinalBoss, 1, [] { GameMaster::SetCoopActive(true, {}, false); });
    boss = fight->game.The<MrScrivo_MainBossStateMachine>();
    const Ref<PlatformerCharacter2D> second = SessionData::FindInstance()->alivePlayers.at(1);
    const float factor = GameMaster::gm->coopBossHealthModifier;
    // The factor is applied twice, and the fraction is cut off after each step. A health of 1001
    // and a factor of 1.5 would give 1501 and then 2251, whereas a single multiplication by 2.25
    // would give 2252.
    EXPECT_EQ(boss->Body()->initialHealth, int(float(int(float(healthAgainstOne) * factor)) * factor));
    boss->Body()->initialHealth = boss->Body()->Health = 3000;

    // This press takes the place of one of the seven that the story needs, which leaves six for
    // HearHimOut.
    fight->game.Press("Use2", 1);
    fight->game.Frames(2);
    EXPECT_EQ(HearHimOut(), 6);
    ASSERT_TRUE(Reaches("StateActive1"));
    EXPECT_TRUE(IsHeroMarked());
    EXPECT_TRUE(Hud()->healthBars[1]->Object().FindChild("Scrivo")->IsActiveSelf());

    second->DamagePlayer(1000, {}, boss->Body()->damageInfo, 0, true, false);
    ASSERT_TRUE(second->isDead);
    // Alone, a hero's death here would have moved the story to EpilogueMainBossFightLost. While
    // the other one lives, it has to stay where it is.
    EXPECT_EQ(Profile().lastStoryVariantIdx, Story::EpilogueEntered);
    // The body is empty because Play itself advances the game by one frame.
    while (fight->Play()) {
    }
    EXPECT_EQ(fight->player->Failure(), "");
    EXPECT_EQ(Profile().lastStoryVariantIdx, Story::EpilogueMainBoss);
}

TEST_F(LastBossTest, SpikesThatAreFarFromEveryHeroStillComeToAnEnd) {
    Meet(Story::EpilogueMainBoss);
    boss->verticalSpikesGameObject->SetPosition({500, 0, 0});
    // At that rate, 150 visits can be expected to meet about three empty draws. Only the last
    // visit is left to run on, and it must still lead to shooting.
    for (int visit = 0; visit < 150; ++visit) { // about one visit in fifty draws no spike
        boss->Shift<MrScrivo_MainBossStateMachine::StateVerticalSpikes>();
        fight->game.Frames(1);
        ASSERT_TRUE(boss->verticalSpikesGameObject->GetComponentInChildren<Animator>());
    }
    EXPECT_TRUE(Reaches("StateShooting", 5));
}

TEST_F(LastBossTest, AShotThatHeHasAnnouncedDiesWithHim) {
    Meet(Story::EpilogueMainBoss);
    boss->Shift<BossStateMachine2::StateShooting>();
    // `shoot` is set before the gun fires, so he is killed between the announcement and the shot.
    // The wait below has to run out without a shot.
    ASSERT_TRUE(fight->game.Until([&] { return boss->centerFirearm->shoot; }));
    boss->Body()->Kill({}, fight->hero);
    EXPECT_FALSE(fight->game.Until([&] { return boss->centerFirearm->didFireLastFrame; }, 1.5f));
}

TEST_F(LastBossTest, WhoeverBeatsHimNeedNotHearHisLastWords) {
    Meet(Story::EpilogueBossSecondTime);
    boss->Body()->Kill({}, fight->hero);
    fight->game.Frames(2);
    EXPECT_EQ(Profile().lastStoryVariantIdx, Story::EpilogueMainBoss);
}

TEST_F(LastBossTest, NothingLiesOverHisTabletWhileItIsRead) {
    Meet(Story::EpilogueEntered);
    // The first value is for the speech balloon, the second for the HUD, which counts as hidden
    // once its alpha is 0.
    const auto areBalloonAndHudSeen = [&] {
        return std::pair(boss->bgrTxtGameObject->IsActiveSelf(), Hud()->GetComponent<CanvasGroup>()->alpha > 0);
    };
    EXPECT_EQ(areBalloonAndHudSeen(), std::pair(true, true));
    for (int presses = 0; presses < 10 && boss->StateName() != "StateTablet"; ++presses) {
        fight->game.Seconds(0.5f);
        fight->game.Press("Use2");
        fight->game.Frames(2);
    }
    ASSERT_EQ(boss->StateName(), "StateTablet");
    EXPECT_EQ(areBalloonAndHudSeen(), std::pair(false, false));
    // The tablet blocks the input, but a pause menu has to be usable over it: the block must be
    // lifted while paused and return afterwards.
    for (const bool isPaused : {false, true, false}) { // a menu that was opened in the same frame
        isPaused ? GameMaster::gm->Pause(GameMaster::gm->Object()) : GameMaster::gm->UnPause(GameMaster::gm->Object());
        fight->game.Frames(2);
        EXPECT_EQ(GameOptions::FindInstance()->blockInput, !isPaused);
    }
    fight->game.Seconds(3.1f);
    fight->game.Press("Use2");
    ASSERT_TRUE(Reaches("StateStory"));
    fight->game.Frames(2);
    EXPECT_EQ(areBalloonAndHudSeen(), std::pair(true, true));
}

TEST_F(LastBossTest, HeFollowsTheHostsTextsButNoneThatHeDoesntHave) {
    Meet(Story::EpilogueEntered);
    FinalBossFightProgressMessage message;
    message.objectID = boss->Body()->objectID;
    message.actualStoryPart = 7;
    EXPECT_THROW(message.Process(), GameError);
    // Part 0 exists, so the same message is now accepted and takes him straight to the tablet,
    // without any press.
    message.actualStoryPart = 0;
    message.displayedStoryFragmentIndex = 3;
    message.Process();
    EXPECT_EQ(boss->StateName(), "StateTablet");
}
}
