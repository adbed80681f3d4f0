/*
 * Plays runs for two and checks who is in play, who is alive and what each hero owns when the
 * friend joins, is set aside, dies or leaves. Whether a hero takes part shows in three places that
 * must agree: his object, the session's alivePlayers and its flag for a partner set aside. Come
 * and Go switch the second hero through SetCoopActive and let half a second pass; tests that need
 * the very frame of the change call SetCoopActive themselves. The run, the page or the whole
 * program may change while the friend is away, and his state has to outlast that where it should.
 */
#include "combat/combo_system.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/physics/collider.h"
#include "engine/scenes/scene.h"
#include "game_bench.h"
#include "hazards/check_player_trigger.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/super_power.h"
#include "npcs/interactable_item.h"
#include "npcs/interactable_item_ui.h"
#include "progression/challenge_life.h"
#include "progression/challenge_reward.h"
#include "progression/gameplay_tools.h"
#include "run_tools.h"
#include "ui/hud/in_game_ui.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"

#include <gtest/gtest.h>

namespace {
// Two heroes on one device, of whom one dies, leaves or is set aside.
class PartyTest : public testing::Test {
protected:
    GameBench game;
    Ref<SessionData> session;
    Ref<PlatformerCharacter2D> first, second;

    void SetUp() override {
        game.StartRun();
        session = SessionData::FindInstance();
        first = session->players[0];
        second = session->players[1];
        Come();
    }
    void Come() {
        GameMaster::SetCoopActive(true, {}, false);
        // No frame has passed since he came, so he must be writable at once; the result itself is
        // not needed.
        second->ToJson(); // a host sends the run to his friend at once
        game.Seconds(0.5f);
    }
    void Go() {
        GameMaster::SetCoopActive(false, {}, false);
        game.Seconds(0.5f);
    }
    // Clears the protection time so that the blow counts, then waits long enough for the fall to
    // play out before the test goes on.
    void Kill(PlatformerCharacter2D& hero) {
        hero.invulnerabilityTime = 0;
        hero.DamagePlayer(10000, {}, {});
        game.Seconds(1.5f);
    }
    // Returns the profile's record and not the running challenge, so a test can still read it
    // after the hero has left and his challenge with him.
    static GameData::Challenge& TakeChallenge(PlatformerCharacter2D& hero) {
        GameData::Challenge& record = GameData::FindInstance()->challenges[Index(GameData::ChallengeType::PageCombo)];
        ChallengeLife::Begin(record, hero)->dropReward = true;
        return record;
    }
    // Asks for all the signs together, because each could be right while another was forgotten.
    // The size of 2 also catches a hero who was entered twice.
    bool AreBothInPlay() const {
        return first->Object().IsActive() && second->Object().IsActive() && session->alivePlayers.size() == 2 &&
               !session->isCoOpPlayerTemporarilyDisabled;
    }
    static bool IsOver() { return UIRoot::Get()->GameOverPanel()->IsActiveAndEnabled(); }
};

// Switching the second hero on twice must not list him twice. The first cannot be set aside while
// he is the last one left.
TEST_F(PartyTest, WhoIsSetAsideComesBackOnce) {
    session->SetCoopPlayerTemporarilyActive(1, false);
    EXPECT_FALSE(second->Object().IsActive());
    EXPECT_EQ(session->alivePlayers, std::vector{first});
    session->SetCoopPlayerTemporarilyActive(0, false); // somebody has to go on
    EXPECT_TRUE(first->Object().IsActive());
    session->SetCoopPlayerTemporarilyActive(1, true);
    session->SetCoopPlayerTemporarilyActive(1, true);
    EXPECT_TRUE(AreBothInPlay());
    // An index outside the pair must be ignored. No check follows, since it is enough that both
    // calls return.
    session->SetCoopPlayerTemporarilyActive(7, true); // nobody: another device may say so
    session->SetCoopPlayerTemporarilyActive(-1, true);
}

// Goes through both pairings, as either hero can be the one set aside. The fighter's death must
// bring the partner back with control instead of ending the run, and reviving the fighter must
// then give a full party.
TEST_F(PartyTest, WhoIsSetAsideGoesOnWhenTheOtherDies) {
    for (const auto& [fighter, partner] : {std::pair{first, second}, std::pair{second, first}}) {
        session->SetCoopPlayerTemporarilyActive(partner->playerIndex, false);
        Kill(*fighter);
        EXPECT_TRUE(partner->Object().IsActive() && partner->isInControl);
        EXPECT_EQ(session->alivePlayers, std::vector{partner});
        game.Seconds(3);
        EXPECT_FALSE(IsOver());
        session->Revive(fighter);
        EXPECT_TRUE(AreBothInPlay());
    }
}

// Kills the first hero once standing and once in the middle of a slide, where the slide's own
// animation might win over the death.
TEST_F(PartyTest, WhoIsKilledByAHitTumblesUntilHeIsBroughtBack) {
    for (const bool slides : {false, true}) {
        SCOPED_TRACE(slides);
        if (slides) {
            game.Hold("Vertical", -1);
            game.Seconds(0.3f);
            game.Hold("Dash");
            // Makes sure that the slide has really begun, or the second round would repeat the
            // first.
            ASSERT_TRUE(game.Until([&] { return first->anim->IsIn("CrouchDash_Front"); }, 0.3f));
        }
        first->invulnerabilityTime = 0;
        first->DamagePlayer(10000, {-5, 0}, {});
        game.Frames(1);
        // Until looks for a moment in which he is not in the state "Dead" and is expected to find
        // none for half a second. The message names the state that broke in.
        EXPECT_FALSE(game.Until([&] { return !first->anim->IsIn("Dead"); }, 0.5f)) << first->anim->State().name;
        game.Release("Dash");
        game.Release("Vertical");
        session->Revive(first);
        game.Frames(2);
        EXPECT_FALSE(first->anim->IsIn("Dead"));
        game.Seconds(1.5f);
    }
}

// Here the hero set aside is the first and the one who leaves is the second. The first must return
// at once and the flag must be cleared, or nobody would be in play.
TEST_F(PartyTest, WhoIsSetAsideGoesOnWhenTheOtherLeaves) {
    session->SetCoopPlayerTemporarilyActive(0, false);
    Go();
    EXPECT_TRUE(first->Object().IsActive() && !session->isCoOpPlayerTemporarilyDisabled);
    EXPECT_EQ(session->alivePlayers, std::vector{first});
}

// The first is dead, so the run lives by the second alone. He leaves while the game is paused
// under the main menu, and the end of the run must still follow within five seconds after play
// resumes.
TEST_F(PartyTest, TheRunEndsWhenTheOnlyOneAliveLeaves) {
    Kill(*first);
    EXPECT_FALSE(IsOver());
    GameMaster::gm->Pause(GameMaster::gm->Object()); // as in the pause menu
    UIRoot::Get()->MainMenu()->Object().SetActive(true);
    GameMaster::SetCoopActive(false, {}, false);
    UIRoot::Get()->MainMenu()->Object().SetActive(false);
    GameMaster::gm->UnPause(GameMaster::gm->Object());
    EXPECT_TRUE(game.Until(IsOver, 5));
}

TEST_F(PartyTest, ALostRunIsOneDeathAlsoWhenTheFriendLeavesIt) {
    // A reference into the profile, so the last line reads the live count; the line below keeps a
    // copy from before.
    int& deaths = GameData::FindInstance()->heroStats[StatsNames::Deaths];
    const int before = deaths;
    Kill(*first);
    Kill(*second);
    // Two frames after the second fall the run is already lost but its panel has yet to open. The
    // friend's leaving now must neither stop the panel nor count a second death.
    game.Frames(2);
    GameMaster::SetCoopActive(false, {}, false);
    EXPECT_TRUE(game.Until(IsOver, 5));
    EXPECT_EQ(deaths, before + 1);
}

// With the trap 2 to the right the newcomer must stand left of the first hero, and with -2 to the
// right of him. The product of his offset and the side is negative in both cases.
TEST_F(PartyTest, WhoComesAppearsOnTheSideWithoutATrap) {
    const Ref<SceneObject> trap = SceneObject::Make("Trap");
    trap->AddComponent<BoxCollider>()->isTrigger = true;
    trap->AddComponent<CheckPlayerTrigger>();
    for (const float side : {2.f, -2.f}) {
        // He leaves before the trap is moved, because his place is chosen when he comes.
        Go();
        trap->SetPosition(first->Position() + Vec3(side, 0.5f));
        Come();
        EXPECT_LT((second->Position().x - first->Position().x) * side, 0);
    }
}

// Gives the friend a gun, a power, armour, more maximum health and a wound, and expects all of it
// after he has left and returned. The maximum goes from 100 to 130, while health is 100 - 20 = 80,
// as the added room is not filled.
TEST_F(PartyTest, WhoComesBackIsAsHeLeft) {
    InteractableItem::PickUpItem(game.Put("SMG", second->Position()), second, -1, true);
    session->ExtendMaxHp(second, 30);
    session->ReduceHP(second, 20);
    for (const char* item : {"Sidekick", "Body_Flak_01", "Battery"})
        InteractableItem::PickUpItem(game.Put(item, second->Position()), second, -1, false);
    game.Seconds(0.2f);
    // A power that was simply made anew would be of the right kind too; the spent use and the
    // charge of 10 show that it is his own.
    second->superPowers.at(0)->availableUsages = 0;
    second->superPowers.at(0)->chargingCounter = 10;
    const std::string inHand = GunInHand(*second)->Name();
    // The second round starts from what the first restored, so anything added once per return
    // would show, such as a maximum of 160.
    for (int i = 0; i < 2; ++i) {
        Go();
        Come();
        EXPECT_EQ(GunInHand(*second)->Name(), inHand);
        EXPECT_EQ(second->superPowers.at(0)->kind, Powers::AutoDrone);
        EXPECT_EQ(second->superPowers.at(0)->availableUsages, 0);
        EXPECT_EQ(second->superPowers.at(0)->chargingCounter, 10);
        EXPECT_EQ(second->playerData.MaxHealth, 130);
        EXPECT_EQ(second->playerData.Health, 80);
        EXPECT_TRUE(Hud()->armorShield.at(1)->GetComponent<Animator>()->GetBool("Visible"));
    }
}

// The host's line may have dropped before he closed the game.
TEST_F(PartyTest, WhoComesToAContinuedRunOnlineIsAsHeWas) {
    // Stores the run once with the friend still in it and once after he has left.
    for (const bool hadLeft : {false, true}) {
        session->isOnlineSession = true;
        InteractableItem::PickUpItem(game.Put("SMG", second->Position()), second, -1, true);
        InteractableItem::PickUpItem(game.Put("Sidekick", second->Position()), second, -1, false);
        session->ExtendMaxHp(second, 30);
        // Read from the hero and not written as a number, because the second round extends the
        // maximum in a run that was continued from the first.
        const int health = second->playerData.MaxHealth;
        if (hadLeft) Go();
        GameData::FindInstance()->Store(true, false);
        ASSERT_TRUE(game.ContinueRun());
        // Continuing the run makes the session and heroes anew, so both are looked up again. The
        // first hero is not, and this test must not use him afterwards.
        session = SessionData::FindInstance();
        second = session->players[1];
        Come(); // for the first time in this program
        EXPECT_EQ(GunInHand(*second)->weaponType, WeaponType::SMG);
        EXPECT_EQ(second->superPowers.at(0)->kind, Powers::AutoDrone);
        EXPECT_EQ(second->playerData.MaxHealth, health);
    }
}

// Leaving and returning must not be a way back to life. The resurrection happens while he is away
// and has to be remembered until he comes. With a maximum of 100 he gets 90 when the first hero
// has 90, and 100 when the first has 130.
TEST_F(PartyTest, WhoLeftDeadIsDeadUntilTheNextPage) {
    Kill(*second);
    Go();
    Come();
    EXPECT_TRUE(second->isDead && !second->Object().IsActive());
    EXPECT_EQ(session->alivePlayers, std::vector{first});
    for (const int health : {90, 130}) { // he lives again with as much as the first has, as far as he can
        Go();
        first->playerData.Health = health;
        World::FindInstance()->ResurrectCoOpDeadPlayerIfNeeded();
        Come();
        EXPECT_TRUE(AreBothInPlay());
        EXPECT_EQ(second->playerData.Health, std::min(health, second->playerData.MaxHealth));
        // Kills him again, so the next round also starts with a friend who left dead.
        Kill(*second);
    }
}

TEST_F(PartyTest, WhoIsDeadLivesAgainWhenTheOtherGoesBackToTheEpilogue) {
    Kill(*second);
    GameplayTools::RestartGameCutScene(kEpilogue, false);
    RunTools::PressOnToNextPage(game);
    EXPECT_TRUE(AreBothInPlay());
    // Being active is not enough: his death may have taken his collider and control, and both must
    // be back.
    EXPECT_TRUE(second->thisCollider->IsEnabled() && second->isInControl);
    EXPECT_EQ(second->playerData.Health, first->playerData.Health);
}

// The friend leaves before the run ends, so what is remembered of him must be dropped with the
// run. His extra 30 would otherwise show up as a higher maximum than the first hero's.
TEST_F(PartyTest, ANewRunHasNothingOfTheFriendOfTheLast) {
    session->ExtendMaxHp(second, 30);
    Go();
    GameplayTools::EndRun(GameplayTools::RunEnd::GivenUp);
    GameplayTools::RestartGameCutScene(0, true);
    RunTools::PressOnToNextPage(game);
    Come();
    EXPECT_EQ(second->playerData.MaxHealth, first->playerData.MaxHealth);
}

// First he leaves with a challenge still running: it is locked again, its component goes and no
// reward is left. Then he leaves in the very frame in which he completes one, and the reward must
// pass to the hero who stays.
TEST_F(PartyTest, WhoLeavesHandsHisRewardOnAndTakesHisChallengeAlong) {
    GameData::Challenge& running = TakeChallenge(*second);
    game.Frames(3);
    Go();
    EXPECT_FALSE(running.isUnlocked);
    EXPECT_FALSE(second->GetComponent<ChallengeComponent>());
    EXPECT_TRUE(session->activeChallengeRewards.empty());

    Come();
    TakeChallenge(*second);
    game.Frames(1);
    HeroStats::CompleteChallenge(int(GameData::ChallengeType::PageCombo), second); // in the frame in which he leaves
    // Go would let half a second pass, so the switch is called directly to check the queue in the
    // same frame.
    GameMaster::SetCoopActive(false, {}, false);
    ASSERT_EQ(session->activeChallengeRewards.size(), 1u);
    EXPECT_EQ(session->activeChallengeRewards[0].challengeReward->player, first);
    game.Frames(3);
    EXPECT_FALSE(second->blockUseInput);
    RunTools::LeavePage(game);
    // The reward that was handed on must still open for the first hero when he leaves the page.
    EXPECT_TRUE(game.Until([] { return UIRoot::Get()->FindPanel("ChallengeRewardUI")->Object().IsActive(); }, 3));
}

// The only hero alive leaves 0.3 s into the page turn. The turn must carry on to the next page and
// bring the dead one back there, with no game over in between.
TEST_F(PartyTest, WhoHasFallenComesBackAlsoIfHisFriendLeavesWhileThePageTurns) {
    for (const int page : {0, 2}) { // the last one leads to the main boss's page, which turns in its own way
        game.StartRun(0, page);
        Come();
        Kill(*first);
        RunTools::LeavePage(game);
        game.Seconds(0.3f);
        Go();
        RunTools::PressOnToNextPage(game);
        EXPECT_EQ(RunTools::TheWorld().worldSubIndex, page + 1);
        EXPECT_FALSE(first->isDead || IsOver());
    }
}

// The usual end of a run whose last living hero leaves must not happen once the last boss is
// beaten; the fallen hero lives on instead.
TEST_F(PartyTest, WhoHasFallenLivesWhenHisFriendLeavesARunThatIsWon) {
    Kill(*first);
    session->isLastBossBeaten = true;
    Go();
    game.Seconds(3);
    EXPECT_FALSE(first->isDead || IsOver());
}

// The reward is opened by the second hero and passed to the first, and then the second drops out
// before it is accepted. The 100 golden ink must still arrive.
TEST_F(PartyTest, WhoIsPassedARewardGetsItAlsoWhenHisFriendLeavesMeanwhile) {
    GameplayTools::GenerateChallengeReward(second, false, 100, nullptr)->OpenReward();
    game.Frames(3);
    InteractableItemUI::Shown()->SwapPlayer();
    GameMaster::SetCoopActive(false, {}, true); // his line has dropped
    game.Press("Submit");
    EXPECT_TRUE(game.Until([&] { return session->goldenInk >= 100; }, 3));
    EXPECT_TRUE(session->activeChallengeRewards.empty()) << "the page's exit would wait for it";
}
}
