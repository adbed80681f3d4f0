/*
 * Plays out what happens when a hero falls while carrying something that can bring him back, from
 * the fall through the window that stops time to his revival or death. The tests let him fall with
 * FallWith, answer by button or by calling DeathUI directly, and then look at health, inventory,
 * challenges and time scale. A pressed answer needs game time before it, which Confirm provides.
 * The last tests add a second hero, who may leave or be played elsewhere.
 */
#include "core/game_master.h"
#include "engine/time.h"
#include "npc_windows.h"
#include "npcs/death/death_ui.h"
#include "npcs/inventory.h"
#include "npcs/packages/package.h"
#include "progression/challenge_component.h"
#include "world/world.h"

#include <gtest/gtest.h>

namespace {
class BargainTest : public testing::Test {
protected:
    void SetUp() override {
        game.StartRun();
        game.Seconds(0.5f);
    }
    static Ref<PlatformerCharacter2D> Hero(size_t index = 0) { return SessionData::FindInstance()->players[index]; }
    // The wait comes first because a press right after the fall is not taken as an answer; the one
    // afterwards lets the revival happen before the test looks.
    void Confirm(int player = 0) {
        game.Seconds(0.6f);
        game.Press("Submit", player);
        game.Seconds(0.3f);
    }

    GameBench game;
};

TEST_F(BargainTest, AnItemBringsTheHeroBackOnce) {
    const int full = Hero()->playerData.MaxHealth;
    // Differs from full health so that the feather's result can be told apart: with full at 100 it
    // must give 107, the other two items 100.
    SessionData::FindInstance()->heroStats[StatsNames::MaxCombo] = full + 7;
    World::FindInstance()->worldIndex = kEpilogue; // where Death makes no bargains
    for (const auto& [item, health] : {std::pair{"Ankh", full}, {"PhoenixFeather", full + 7}, {"CallingCard", full}}) {
        FallWith(Hero(), item);
        // Must not answer the window: time still has to stand five frames later.
        game.Tap("Submit"); // a late jump
        game.Frames(5);
        EXPECT_EQ(Time::Scale(), 0) << item;
        Confirm();
        EXPECT_EQ(Hero()->playerData.Health, health) << item;
        EXPECT_FALSE(Hero()->inventory->GetItemByType(ItemType::Resurrection)) << item;
        EXPECT_TRUE(Time::Scale() > 0 && Hero()->isInControl) << item;
    }
}

TEST_F(BargainTest, AcceptingStartsTheDrawnChallenge) {
    for (const int index : {0, 1}) {
        FallWith(Hero(), "CallingCard");
        const Ref<DeathUI> window = game.The<DeathUI>();
        window->ChooseChallenge(index);
        Confirm();
        window->StartChallenge(); // not twice
        EXPECT_EQ(Hero()->playerData.Health, Hero()->playerData.MaxHealth);
        const auto running = Hero()->GetComponents<ChallengeComponent>();
        ASSERT_EQ(running.size(), 1u);
        EXPECT_TRUE(running[0]->chosenChallenge == window->chosenChallenge && window->chosenChallenge->isUnlocked);
        EXPECT_EQ(bool(Hero()->GetComponent<TimedChallengeComponent>()), index == 0);
        // The next round counts the challenges again and would find two if this one stayed.
        running[0]->Remove();
        game.Frames(1);
    }
}

TEST_F(BargainTest, WhoStillRunsDoesNotRefuse) {
    for (const float letsGoAfter : {0.2f, 1.f, 3.f}) { // seconds; 1.2 are for reading
        // Held from before the fall, so the window opens with the direction already pressed. Let
        // go after 0.2 seconds, Submit comes at 1.7, when the reading time is over.
        game.Hold("HorizontalMenu");
        FallWith(Hero(), "CallingCard");
        game.Seconds(letsGoAfter);
        game.Release("HorizontalMenu");
        game.Seconds(1.5f);
        game.Press("Submit");
        game.Seconds(0.3f);
        EXPECT_FALSE(Hero()->isDead) << letsGoAfter;
        for (const auto& running : Hero()->GetComponents<ChallengeComponent>()) running->Remove();
        game.Frames(1);
    }
}

// The first bargain was accepted, so the second fall kills without a window, and the Ankh stays in
// the inventory.
TEST_F(BargainTest, DeathTakesAHeroOnceAndNothingElseIsSpentOnHim) {
    FallWith(Hero(), "CallingCard");
    game.The<DeathUI>()->ChooseChallenge(1);
    Confirm();
    Package::AddItemToPlayer(Hero(), "Ankh");
    Hero()->isInvulnerable = false;
    Hero()->invulnerabilityTime = 0;
    Hero()->DamagePlayer(10000, {}, {});
    game.Seconds(0.5f);
    EXPECT_TRUE(Hero()->isDead && Hero()->inventory->GetItemByType(ItemType::Resurrection));
    EXPECT_FALSE(InteractableItemUI::Shown());
}

TEST_F(BargainTest, RefusingEndsTheRunOnceTheWindowIsGone) {
    FallWith(Hero(), "CallingCard");
    game.Frames(3);
    game.The<DeathUI>()->BackButton();
    EXPECT_FALSE(Hero()->isDead);
    EXPECT_TRUE(game.Until([] { return Hero()->isDead; }, 1));
    EXPECT_FALSE(InteractableItemUI::Shown());
}

TEST_F(BargainTest, TwoHeroesWhoFallTogetherAreSeenInTurn) {
    GameMaster::SetCoopActive(true, {}, false);
    game.Seconds(0.3f);
    // Both are down before anyone answers. The waits in Confirm leave time for the second window
    // to open for player 1.
    for (const size_t index : {0, 1}) FallWith(Hero(index), "Ankh");
    for (const int player : {0, 1}) Confirm(player);
    EXPECT_TRUE(Hero(0)->playerData.Health > 0 && Hero(1)->playerData.Health > 0);
    EXPECT_GT(Time::Scale(), 0);
}

TEST_F(BargainTest, NobodyAnswersForAFriendWhoHasLeft) {
    GameMaster::SetCoopActive(true, {}, false);
    game.Seconds(0.3f);
    FallWith(Hero(1), "CallingCard");
    game.Frames(3);
    GameMaster::SetCoopActive(false, {}, false);
    // Player 0 presses here and must not accept in the friend's name, yet the window has to go and
    // time has to run again.
    Confirm();
    EXPECT_FALSE(InteractableItemUI::Shown() || Hero(1)->GetComponent<ChallengeComponent>());
    EXPECT_GT(Time::Scale(), 0);
}

TEST_F(BargainTest, ThePeersChoiceMayComeBeforeTheWindow) {
    GameMaster::SetCoopActive(true, {}, false);
    game.Seconds(0.3f);
    Hero(1)->isLocalPlayer = false;
    const Ref<DeathUI> window = game.The<DeathUI>();
    // The choice is kept until the fall. The first one is valid, and 1 must survive the three
    // unusable texts after it.
    for (const char* index : {"1", "2", "-1", ""}) window->ReceiveChoice(index);
    FallWith(Hero(1), "CallingCard");
    EXPECT_EQ(window->chosenIdx, 1);
    window->StartChallenge(); // not ours to accept
    EXPECT_EQ(Hero(1)->playerData.Health, 0);
    // The repeated accept must not add a second challenge.
    for (const int action : {kAcceptAction, kAcceptAction, kCloseAction}) window->ReceiveAction(action, "");
    game.Seconds(0.5f);
    EXPECT_FALSE(Hero(1)->isDead);
    EXPECT_EQ(Hero(1)->GetComponents<ChallengeComponent>().size(), 1u);
    Hero(1)->isLocalPlayer = true;
}
}
