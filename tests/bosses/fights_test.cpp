/*
 * Lets a self-playing hero fight every boss in the list, then checks that the win is paid, that
 * the room opens and that nothing of the fight stays behind. One parameterized test wins, with new
 * seeds while attacks are still unseen; the other lets the hero die and starts a new run. Both end
 * with the same check for leftovers, from shots to camera and music. The tests after them look at
 * single bosses: the flashes of a death, the drawing order and the music after a restart.
 */
#include "boss_fight.h"
#include "combat/projectiles/destroyable_boss_ammo.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "engine/log.h"
#include "engine/objects/type_name.h"
#include "engine/physics/terrain_path.h"
#include "engine/render/sprite_renderer.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/sound/music_manager.h"
#include "run_tools.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/in_game_ui.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/ui_root.h"
#include "world/generator/boss_lists.h"

#include <gtest/gtest.h>

#include <set>

namespace {
// States that a boss lists only so that its indices are the same on all devices. A name ends that of the class.
const std::multimap<DamageSource, std::string_view> kNeverEntered = {
    {DamageSource::NotSet, ""},
    {DamageSource::W03BossMain01, "StateAttackClose"}, // the self-playing hero keeps out of her reach
};

constexpr float kStuckAfter = 45; // seconds in one state
constexpr int kMostFights = 5;    // until every attack has come

class BossFightTest : public testing::TestWithParam<DamageSource> {
protected:
    // Uses the class name of each state object, the same text that Win strikes off, so the two can
    // be compared. Machines of one fight that share a state class add it once.
    static std::set<std::string> StatesOf(const BossFight& fight) {
        std::set<std::string> names;
        for (const Ref<BossStateMachine>& machine : fight.machines)
            for (const StateMachineComponent::State* state : machine->GetStates())
                names.insert(TypeName(typeid(*state)));
        for (auto [spare, end] = kNeverEntered.equal_range(GetParam()); spare != end; ++spare)
            std::erase_if(names, [name = spare->second](const std::string& state) { return state.ends_with(name); });
        return names;
    }

    // Takes the states that come out of `unseen`.
    static void Win(BossFight& fight, std::set<std::string>& unseen) {
        while (fight.Play())
            for (const Ref<BossStateMachine>& machine : fight.machines) {
                // A machine may be gone while the fight goes on, as when one of a pair has died,
                // so the reference is tested first.
                const StateMachineComponent::State* state = machine ? machine->CurrentState() : nullptr;
                if (!state) continue;
                // A state counts as seen in the first 0.1 seconds after it is entered; erasing a
                // name that is already gone does nothing.
                if (machine->TimeInActiveState() < 0.1f) unseen.erase(TypeName(typeid(*state)));
                ASSERT_LT(machine->TimeInActiveState(), kStuckAfter) << "stuck in " << machine->StateName();
            }
        // That the fight is over doesn't make it a win: the player must report no failure either.
        ASSERT_EQ(fight.player->Failure(), "");
    }

    static bool HasShotsInTheAir() {
        return std::ranges::any_of(FindAll<DestroyableBossAmmo>(), [](const auto& shot) { return shot->IsEnabled(); });
    }

    static void ExpectNothingLeftOfIt() {
        EXPECT_FALSE(HasShotsInTheAir());
        EXPECT_FALSE(GameOptions::FindInstance()->blockInput);
        EXPECT_FALSE(GameMaster::mainCamera->otherTarget);
        EXPECT_EQ(GameMaster::mainCamera->GetTargetCameraDistance(), CameraController::baseCameraDistance);
        EXPECT_EQ(GameMaster::gm->musicManager->bossFightStatus, MusicManager::BossFightStatus::None);
        for (const Ref<SceneObject>& bar :
             {GameMaster::gm->inGameUi->bossHealthBar, GameMaster::gm->inGameUi->doubleBossHealthBar})
            EXPECT_FALSE(bar->IsActive() && bar->GetComponentInChildren<Animator>()->GetBool("Visible"));
    }
};

TEST_P(BossFightTest, ItShowsAllItsAttacksIsBeatenAndPays) {
    const DamageSource kind = GetParam();
    // The bosses of W04 are held to the times of main bosses, even those that count as mini
    // bosses.
    const bool isMini = DamageInfo::IsMiniBossSource(kind) && !DamageInfo::IsW04Boss(kind);
    std::set<std::string> unseen;
    // The first fight has to run while the set is still empty, since it fills it. Later ones, up
    // to the fifth, come only for attacks not yet seen and take away from the same set.
    for (int seed = 1; seed == 1 || (seed <= kMostFights && !unseen.empty()); ++seed) {
        BossFight fight(kind, uint64_t(seed));
        ASSERT_FALSE(fight.machines.empty());
        if (seed == 1) unseen = StatesOf(fight);
        // A failed assertion inside Win only leaves Win; this wrapper ends the test as well.
        ASSERT_NO_FATAL_FAILURE(Win(fight, unseen));
        std::printf("%s is beaten in %.0f s\n", NameOf(kind).c_str(), double(fight.seconds));

        // Holds for later seeds too, so each fight has to begin with fresh statistics.
        EXPECT_EQ(GameData::FindInstance()->heroStats.winCount.at(Index(kind)), 1);
        if (kind == DamageSource::W04FinalBoss) continue; // the game is over
        EXPECT_FALSE(fight.room->hasBlockedEnterances);
        for (const Ref<TerrainPath>& rock : FindAll<TerrainPath>())
            EXPECT_TRUE(rock->excluded.empty()) << "an unseen wall still shuts the room";
        // The flag adds 1 for a main boss: with a book of 1, the world is 2 after its main boss
        // and still 1 after a mini boss.
        EXPECT_EQ(World::FindInstance()->worldIndex, DamageInfo::BookOfBoss(kind) + fight.room->isMainBossLevel);
        ExpectNothingLeftOfIt();
        // Luck with the gun and with the boss's moods is allowed for.
        EXPECT_GT(fight.seconds, isMini ? 15 : 45);
        EXPECT_LT(fight.seconds, isMini ? 80 : 190);
    }
    EXPECT_EQ(unseen, std::set<std::string>());
}

TEST_P(BossFightTest, ItKillsAHeroWhoStandsStillAndLeavesNothingInTheNextRun) {
    BossFight fight(GetParam());
    while (fight.HealthShare() > 0.85f) ASSERT_TRUE(fight.Play()); // some talk first, or sleep
    fight.player->LetGo();
    // With so little health left, a hit or so should do, well within the 60 seconds.
    fight.hero->playerData.Health = 1;
    ASSERT_TRUE(fight.game.Until([&] { return fight.hero->isDead; }, 60));
    fight.game.Seconds(3);

    fight.game.StartRun();
    fight.game.Seconds(1);
    ExpectNothingLeftOfIt();
}

// The names become part of the test names, so GoogleTest needs them unique and made of letters,
// digits and underscores only.
INSTANTIATE_TEST_SUITE_P(All, BossFightTest, testing::ValuesIn(AllBosses()),
                         [](const auto& boss) { return NameOf(boss.param); });

TEST(BossLooksTest, ADyingMainBossFlashesUpToThreeTimesASecond) {
    BossFight fight(DamageSource::W01BossMain01);
    fight.CloseCard();
    const Ref<DamageableObjectEnemy> body = fight.machines.at(0)->Body();
    const auto isWhite = [&] {
        return std::ranges::any_of(body->GetComponentsInChildren<SpriteRenderer>(),
                                   [](const auto& part) { return part->MaterialName().starts_with("Sprites-Flash"); });
    };
    body->Kill({}, fight.hero);
    std::vector<double> flashes;
    for (bool wasWhite = false; body; fight.game.Frames(1))
        if (isWhite() != wasWhite && (wasWhite = !wasWhite)) flashes.push_back(Time::Now());
    ASSERT_GT(flashes.size(), 4u);
    // Compares each flash with the third before it: 0, 0.4, 0.8 and 1.2 pass, as 1.2 - 0 is at
    // least 1, while 0, 0.3, 0.6 and 0.9 would be four within a second.
    for (size_t i = 3; i < flashes.size(); ++i) EXPECT_GE(flashes[i] - flashes[i - 3], 1);
}

TEST(BossLooksTest, WhatHoldsABossOrAPairIsDrawnBehindTheFaces) {
    const struct {
        DamageSource boss;
        std::string_view face, holder;
    } cases[] = {{DamageSource::BossSundew01, "head", "Vine"},
                 {DamageSource::BossSundew02, "head", "Base_01"},
                 {DamageSource::W03DuoLaserBoss, "body", "Band"}};
    for (const auto& [boss, face, holder] : cases) {
        BossFight fight(boss);
        const auto orderOf = [](const SceneObject& object) {
            return object.GetComponentInChildren<SpriteRenderer>(kInactiveToo)->order;
        };
        const Scene& room = *fight.room->loadedScene;
        for (const Ref<BossStateMachine>& machine : fight.machines)
            for (const Ref<SpriteRenderer>& part : FindAllIn<SpriteRenderer>(room))
                if (part->Name() == holder)
                    EXPECT_LT(part->order, orderOf(*machine->Object().FindChild(face))) << NameOf(boss);
    }
}

TEST(BossMusicTest, EndsWithARunThatIsRestartedInTheFight) {
    const auto isPlaying = [] {
        return GameMaster::gm->musicManager->bossFightStatus != MusicManager::BossFightStatus::None;
    };
    BossFight fight(DamageSource::W01BossMain01);
    fight.CloseCard();
    // Without music playing first, the last check would hold from the start and show nothing.
    ASSERT_TRUE(fight.game.Until(isPlaying));
    UIRoot::Get()->PauseMenuPanel()->ResetAction();
    RunTools::PressOnToNextPage(fight.game);
    EXPECT_FALSE(isPlaying());
}
}
