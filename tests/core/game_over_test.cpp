/*
 * Plays real runs on the bench and checks how they end: by death, by giving up, by a forced quit
 * to the title or by a restart of the program. Each test starts in the practice room; many then
 * begin a run with StartRun and leave a page through RunTools. The end of a run takes several
 * seconds, so tests wait with Until and a limit, or let five seconds pass to show that no panel
 * opens. Much is asked of what outlives a run, such as the profile, the time scale, the heroes and
 * the kept scene, since leftovers there would spoil the next one.
 */
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/time_manager.h"
#include "engine/animation/animator.h"
#include "engine/input/scripted_input.h"
#include "engine/physics/body.h"
#include "engine/time.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "progression/challenge_reward.h"
#include "progression/gameplay_tools.h"
#include "run_tools.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/in_game_ui.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/ui_root.h"
#include "world/world.h"

#include <gtest/gtest.h>

namespace {
class GameOverTest : public testing::Test {
protected:
    GameBench game;
    Ref<SessionData> session;

    void SetUp() override {
        game.Start("W01_PracticeRoom_Pit");
        game.Seconds(0.5f);
        session = SessionData::FindInstance();
    }
    // The protection time is cleared first, so the blow counts even just after a start or an
    // earlier hit. The damage is far above the hero's health.
    static void Kill(PlatformerCharacter2D& hero) {
        hero.invulnerabilityTime = 0;
        hero.DamagePlayer(10000, {}, {});
    }
    static bool IsPanelOpen() { return UIRoot::Get()->GameOverPanel()->IsActiveAndEnabled(); }
    // Counts the root objects of the kept scene. The last two tests compare it between rounds to
    // find what a run or a reload left behind.
    static size_t CountKept() { return Scenes::Kept().Roots().size(); }
};

// Follows one death from the blow to the moment when the hero can walk again. The title's two
// seconds run from the first Submit: 0.3 s up to the second one and at most 1.7 s more until play
// goes on.
TEST_F(GameOverTest, OneHeroDiesAndPlaysAgainWithinTwoSeconds) {
    PlatformerCharacter2D& hero = *session->player;
    // The blow has no direction of its own, so the way he looks is fixed before the exact throw of
    // (-8, 15), to the left, is expected.
    hero.facingRight = true;
    const int deaths = GameData::FindInstance()->heroStats.GetDeaths();
    Kill(hero);
    EXPECT_TRUE(hero.isDead);
    EXPECT_EQ(hero.thisRigidbody->velocity, Vec2(-8, 15));
    // The last hero to die stays in alivePlayers, so the list is not empty even when the run is
    // lost.
    EXPECT_EQ(session->alivePlayers.size(), 1u);
    EXPECT_EQ(GameData::FindInstance()->heroStats.GetDeaths(), deaths + 1);
    EXPECT_FALSE(IsPanelOpen());
    ASSERT_TRUE(game.Until(IsPanelOpen, 4));
    EXPECT_EQ(Time::Scale(), 0);
    EXPECT_EQ(GameMaster::gm->GetGameState(), GameMaster::GameState::GameOver);

    // The time scale is 0 while the panel is open, yet the bench's seconds go on, so the panel has
    // to work without game time.
    game.Seconds(0.5f);
    game.Press("Submit");
    game.Seconds(0.3f);
    game.Press("Submit"); // the new page need not wait
    ASSERT_TRUE(game.Until(
        [&] { return GameMaster::gm->GetGameState() == GameMaster::GameState::Gameplay && hero.isInControl; }, 1.7f));
    EXPECT_FALSE(hero.isDead);
    EXPECT_EQ(hero.playerData.Health, hero.playerData.MaxHealth);
    EXPECT_EQ(Time::Scale(), 1);
    game.Seconds(0.5f);
    // Walking more than one unit shows that control has really come back, beyond the isInControl
    // flag.
    const float x = hero.Position().x;
    game.Hold("Horizontal");
    game.Seconds(0.3f);
    EXPECT_GT(hero.Position().x, x + 1);
}

// The first death takes the hero off the list and opens no panel, even after five seconds. The
// second leaves its hero on the list, as nobody else is left, and the panel opens.
TEST_F(GameOverTest, TheRunGoesOnUntilBothAreDead) {
    ScriptedPad pad;
    game.Frames(1);
    GameMaster::SetCoopActive(true, Input::Controllers(ControllerType::Joystick).at(0), false);
    game.Seconds(0.5f);
    Kill(*session->players[0]);
    EXPECT_EQ(session->alivePlayers, std::vector{session->players[1]});
    game.Seconds(5);
    EXPECT_FALSE(IsPanelOpen());
    EXPECT_TRUE(game.Until([] { return Time::Scale() == 1; }, 1)) << "longer than a hit slows it down";
    Kill(*session->players[1]);
    EXPECT_EQ(session->alivePlayers, std::vector{session->players[1]});
    EXPECT_TRUE(game.Until(IsPanelOpen, 5));
}

// Quits while the hero's death is still under way, 0.3 s after the blow. The panel that would have
// followed must not open over the title, and the slowdown must not stay.
TEST_F(GameOverTest, NoBlowLeavesTheRunInTheTitle) {
    Kill(*session->player);
    game.Seconds(0.3f);
    GameplayTools::QuitGameAndGotoMenu(false, true);
    game.Seconds(5);
    EXPECT_FALSE(IsPanelOpen());
    EXPECT_EQ(Scenes::Active().name, "MainMenu");
    EXPECT_EQ(Time::Scale(), 1);
}

// No frame passes between quitting and reading the level, so the ink has to be spent within the
// call itself.
TEST_F(GameOverTest, TheInkOfARunThatIsGivenUpBuysLevelsAtOnce) {
    GameData& data = *GameData::FindInstance();
    const int level = data.playerHeroLevel();
    data.ink() = 1000;
    GameplayTools::QuitGameAndGotoMenu(false, true);
    EXPECT_GT(data.playerHeroLevel(), level);
}

// The restart follows the blow without a frame between them, long before the panel could open.
// What the ink needs to become levels must therefore be stored by the death itself.
TEST_F(GameOverTest, TheInkOfALostRunBuysLevelsAlsoIfTheProgramIsKilledBeforeItsLastPage) {
    GameData::FindInstance()->ink() = 1000;
    Kill(*session->player);
    game.Restart("W01_PracticeRoom_Pit");
    // The profile is a new object after the restart, and its values count only once its start has
    // run.
    ASSERT_TRUE(game.Until([] { return GameData::FindInstance() && GameData::FindInstance()->wasStartCalled; }));
    EXPECT_GT(GameData::FindInstance()->playerHeroLevel(), 0);
}

TEST_F(GameOverTest, APageThatIsStillTurningGoesWithItsRun) {
    game.StartRun();
    RunTools::LeavePage(game);
    game.Seconds(0.5f);
    const Ref<SceneObject> pageTurn = Hud()->openNextPageCutscene;
    ASSERT_TRUE(pageTurn->IsActive());
    GameMaster::gm->ForceQuitToMainMenu();
    game.Seconds(1);
    EXPECT_EQ(Scenes::Active().name, "MainMenu");
    // Asks for the object's own switch, because a hidden parent could make a drawing that was left
    // on look inactive.
    EXPECT_FALSE(pageTurn->IsActiveSelf());
}

// Begins anew from the pause menu and then from the game over panel, the second time out of the
// run that the first one started. Both must go by the world the hero is in, not by the one where
// the run began.
TEST_F(GameOverTest, WhoBeginsAnewInTheEpilogueStaysInIt) {
    game.StartRun(kEpilogue);
    RunTools::TheWorld().startingWorldIndex = 0; // the run began in the first book
    const std::function<void()> ways[] = {[] { UIRoot::Get()->PauseMenuPanel()->ResetAction(); },
                                          [] { UIRoot::Get()->GameOverPanel()->PlayAgainAction(); }};
    for (const auto& beginAnew : ways) {
        beginAnew();
        RunTools::PressOnToNextPage(game);
        game.Seconds(1);
        EXPECT_EQ(RunTools::TheWorld().worldIndex, kEpilogue);
    }
}

// The combo skill is reset to 0 for the hard run, while the bazooka chosen before is still in the
// hero's hand. The ink of 60 must be gone, and the run must count its start from 0.
TEST_F(GameOverTest, AHardRunTakesSkillsAndLeavesTheGuns) {
    using Skill = GameData::PlayerParameterType;
    GameData& data = *GameData::FindInstance();
    data.gameMode = GameData::GameMode::Hard;
    for (const Skill skill : {Skill::ComboTime, Skill::UnlockBazooka}) data.GetPlayerParameter(skill).value = 1;
    // A reference into the hero's own record, so the last check sees whether reinitializing him
    // changed the choice.
    int& chosen = session->player->GetPlayerCustomizable(GameData::PlayerCustomizableType::Weapon).value;
    chosen = 3;
    data.ink() = 60; // of the run before
    game.StartRun();
    EXPECT_EQ(data.GetPlayerParameter(Skill::ComboTime).value, 0);
    EXPECT_EQ(std::pair(data.ink(), session->sessionStartInk), std::pair(0, 0));
    EXPECT_EQ(GunInHand(*session->player)->weaponType, WeaponType::Bazooka);
    session->player->ReinitializeAfterGenderChange();
    EXPECT_EQ(chosen, 3);
}

// The use key is held while the hero dies, once beside a reward and once also when he is already
// leaving the page. Neither may go through: the reward screen stays shut and the page index stays
// 1.
TEST_F(GameOverTest, WhoFallsInTheLastMomentOpensNoRewardAndTurnsNoPage) {
    for (const bool isAtExit : {false, true}) {
        game.StartRun(0, 1);
        PlatformerCharacter2D& hero = *session->player;
        GameplayTools::GenerateChallengeReward(session->player, false, 100, {});
        game.Frames(2);
        if (isAtExit) RunTools::LeavePage(game);
        game.Hold("Use2");
        Kill(hero);
        EXPECT_TRUE(game.Until(IsPanelOpen, 5)) << isAtExit;
        EXPECT_FALSE(UIRoot::Get()->challengeRewardUi->Object().IsActive());
        EXPECT_EQ(RunTools::TheWorld().worldSubIndex, 1);
        // The key and the panel outlast the round, so both are put back before the next run
        // starts.
        game.Hold("Use2", 0);
        UIRoot::Get()->GameOverPanel()->Object().SetActive(false);
    }
}

// The reward lies untouched when the hero dies, and its 500 ink must be credited within two
// frames. The count is read after the reward is made, so the difference is the reward alone.
TEST_F(GameOverTest, WhoFallsBeforeHeHasTakenInkThatHeWonGetsIt) {
    game.StartRun(0, 1);
    const Ref<ChallengeReward> reward = GameplayTools::GenerateChallengeReward(session->player, false, 0, {});
    reward->ink = true;
    reward->inkReward = 500;
    game.Frames(2);
    const int before = GameData::FindInstance()->ink();
    Kill(*session->player);
    game.Frames(2);
    EXPECT_EQ(GameData::FindInstance()->ink(), before + 500);
}

// Quits at two moments of a page turn. In the first half canStartLoading is still false, and if it
// stayed so, the next run could not load its page. In the second, loading is free again but the
// drawings' animator is still switched off, and the quit must switch it on at once.
TEST_F(GameOverTest, ARunBeginsAfterOneThatWasLeftWhileItsPageTurned) {
    game.StartRun(0, 0);
    RunTools::LeavePage(game);
    game.Seconds(0.5f);
    EXPECT_FALSE(RunTools::TheWorld().canStartLoading);
    GameMaster::gm->ForceQuitToMainMenu();
    game.Seconds(1);
    EXPECT_TRUE(RunTools::TheWorld().canStartLoading);

    game.StartRun(0, 0);
    RunTools::LeavePage(game);
    // The two frames let the turn begin; otherwise Until could be satisfied by a canStartLoading
    // that is still true from before.
    game.Frames(2);
    ASSERT_TRUE(game.Until([] { return RunTools::TheWorld().canStartLoading; }));
    const Ref<Animator> drawings = Hud()->openNextPageCutscene->FindChild("Gfx")->GetComponent<Animator>();
    EXPECT_FALSE(drawings->IsEnabled());
    GameMaster::gm->ForceQuitToMainMenu();
    EXPECT_TRUE(drawings->IsEnabled());
}

// Leaves behind a fade with a callback, three seconds of boss slowdown and a push of 16 to the
// right, then quits. The callback must not arrive and input must not stay blocked. In the next run
// the same hero must stand exactly still for ten frames at normal speed.
TEST_F(GameOverTest, NothingThatARunHadBegunGoesOnInTheNext) {
    game.StartRun(0, 0);
    bool hasArrived = false;
    RunTools::TheWorld().StartRoutine(
        GameplayTools::FadeOutAndInvokeMethod([&hasArrived] { hasArrived = true; }, Color()));
    GameMaster::gm->timeManager->SetBossKillTime(0.2f, 3);
    PlatformerCharacter2D& hero = *session->player;
    hero.externalHitVelocity = {16, 0};
    hero.timeSinceWasHit = 0;
    GameMaster::gm->ForceQuitToMainMenu();
    game.Seconds(1);
    EXPECT_FALSE(hasArrived || GameOptions::FindInstance()->blockInput);

    game.StartRun(0, 0);
    const float x = hero.Position().x;
    game.Frames(10);
    EXPECT_EQ(hero.Position().x, x);
    EXPECT_EQ(Time::Scale(), 1);
}

// The count after the first round is the measure, because a first run may make things that are
// meant to stay. Later rounds must not add to it.
TEST_F(GameOverTest, NothingIsLeftOfRunsThatEnded) {
    size_t kept = 0;
    for (int run = 0; run < 3; ++run) {
        GameplayTools::CleanGame();
        GameplayTools::RestartGameCutScene(0, true);
        game.Seconds(1);
        GameplayTools::QuitGameAndGotoMenu(false, true);
        game.Seconds(1);
        EXPECT_EQ(GameMaster::gm->GetGameState(), GameMaster::GameState::MainMenu);
        if (run == 0) kept = CountKept();
        EXPECT_EQ(CountKept(), kept);
    }
}

TEST_F(GameOverTest, EverythingCanBeMadeAnew) {
    size_t kept = 0;
    for (int i = 0; i < 2; ++i) {
        const Ref<SceneObject> former = GameMaster::gm->Object();
        GameData::DestroyEverythingAndLoadMainMenu();
        // The old manager must be gone as well as a new one present, or the wait would end at once
        // with the old one.
        ASSERT_TRUE(game.Until([&] { return GameMaster::gm && !former && UIRoot::Get(); }, 20));
        game.Seconds(1);
        if (i == 0) kept = CountKept();
        EXPECT_EQ(CountKept(), kept);
        EXPECT_EQ(GameMaster::gm->GetGameState(), GameMaster::GameState::MainMenu);
        // Two heroes, counting inactive ones, means that the reload left no doubles of the former
        // pair.
        EXPECT_EQ(FindAll<PlatformerCharacter2D>(Inactive::Include).size(), 2u);
    }
}
}
