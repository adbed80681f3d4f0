/*
 * Checks the state of a single run: how newSession clears or refuses it, when it counts as won,
 * how health changes and which hero is found. The tests write straight into the fixture's data,
 * session and heroes, call the session and read the same fields back. A run borrows parts of the
 * profile, such as challenges and blueprints, so newSession has to tell what belongs to the run
 * from what must last.
 */
#include "common/current.h"
#include "core/profile_fixture.h"
#include "expected_errors.h"
#include "npcs/interactable_item.h"
#include "progression/challenge_component.h"
#include "world/world.h"

namespace {
using SessionTest = ProfileTest;

TEST_F(SessionTest, ANewRunStartsFreshAndKeepsTheProfile) {
    GameData::Challenge& ofRun = data->challenges[Index(Challenge::PageCombo)];
    // Marked as belonging to the run, so newSession locks it again, while the unlocked challenge
    // of the profile stays open.
    ofRun.isSessionBased = ofRun.isUnlocked = ofRun.hadBeenCompletedThisSession = true;
    GameData::Challenge& ofProfile = data->challenges[Index(Challenge::KillBosses)];
    ofProfile.isUnlocked = true;
    data->blueprintsStatusList.resize(2);
    // A blueprint that was found but not delivered is lost with the run and goes back to isLocked.
    // A delivered one stays.
    data->blueprintsStatusList[0].SetStatus(GameData::BlueprintStatus::hasBlueprint);
    data->blueprintsStatusList[1].SetStatus(GameData::BlueprintStatus::blueprintDelivered);
    data->ink() = 70;
    session->heroStats[StatsNames::MaxCombo] = 5;
    session->sessionTime = 400;
    session->goldenInk = 3;
    session->generatedBosses = {DamageSource::BossSpider01};
    session->collectedItemTypes = {ItemType::Resurrection}; // of which a run has one
    Ref<SceneObject> reward = SceneObject::Make("Reward");
    session->activeChallengeRewards.emplace_back(&ofRun, reward->AddComponent<InteractableItem>(), 0, false);
    Ref<ChallengeComponent> running = hero->Object().AddComponent<ChallengeComponent>();
    hero->challengeComponents = {running};
    hero->coopMarkerDisabled = true;

    session->newSession();

    EXPECT_FALSE(ofRun.isUnlocked || ofRun.hadBeenCompletedThisSession);
    EXPECT_TRUE(ofProfile.isUnlocked);
    EXPECT_EQ(data->blueprintsStatusList[0].blueprintStatus, GameData::BlueprintStatus::isLocked);
    EXPECT_EQ(data->blueprintsStatusList[1].blueprintStatus, GameData::BlueprintStatus::blueprintDelivered);
    EXPECT_EQ(session->sessionStartInk, 70);
    EXPECT_EQ(session->heroStats[StatsNames::MaxCombo], 0);
    // A fresh clock starts at 1, not 0. The next test recognises a fresh run by the same value.
    EXPECT_EQ(session->sessionTime, 1);
    EXPECT_EQ(session->goldenInk, 0);
    EXPECT_TRUE(session->generatedBosses.empty() && session->activeChallengeRewards.empty());
    EXPECT_TRUE(session->collectedItemTypes.empty());
    // No frame has passed since newSession, so the reward must be gone at once and not at the end
    // of a frame.
    EXPECT_FALSE(reward);
    EXPECT_TRUE(hero->challengeComponents.empty() && !hero->GetComponent<ChallengeComponent>());
    EXPECT_FALSE(hero->coopMarkerDisabled);
    EXPECT_EQ(session->ItemTypeGenerationChances, (std::vector{1, 1, 1, 1, 1, 1, 7, 1, 1, 1, 1, 1, 1, 1, 1}));
    EXPECT_EQ(session->ItemRarityGenerationChances, (std::vector{1, 1, 1, 1}));
}

TEST_F(SessionTest, AStoredRunThatCannotBeReadStartsFresh) {
    ExpectedErrors errors{"The stored run is refused"};
    // Makes newSession read the stored text. When that fails the flag is cleared and an ordinary
    // new run begins.
    data->continuingLastGame = true;
    data->jsonSavedGameData = "broken";
    session->newSession();
    EXPECT_FALSE(data->continuingLastGame);
    EXPECT_EQ(session->sessionTime, 1);
}

TEST_F(SessionTest, AComicPlayedAloneIsWonWithItsMainBoss) {
    const Ref<World> world = SceneObject::Make("World")->AddComponent<World>();
    data->gameMode = Mode::RhythmBased;
    // The same win is held against each book in turn, and it may count only in the one it belongs
    // to.
    session->heroStats.winCount.at(Index(DamageSource::W02BossMain02)) = 1;
    for (int book = 0; book <= kEpilogue; ++book) { // a developer may open the epilogue, too
        world->worldIndex = book;
        EXPECT_EQ(session->IsWon(), book == kFactory) << book;
    }
}

TEST_F(SessionTest, HealthFollowsItsRules) {
    data->defaultPlayerParameters[Index(Skill::HealthPoints)].value = 2; // 25 percent each
    // Puts the hero into the state `before`, runs `change` and compares. In PlayerStats the
    // maximum comes first, then the health left.
    auto check = [&](const char* what, Mode mode, SessionData::PlayerStats before, int health, int most, auto change) {
        data->gameMode = mode;
        data->playerParametersByMode(mode)[Index(Skill::HealthPoints)].value = 2;
        hero->playerData = before;
        // These totals stay on the hero and enter the next computation, so one row would spill
        // into the other.
        hero->additionalStackedMaxHP = hero->additionalReducedMaxHP = 0;
        change();
        EXPECT_EQ(hero->playerData.Health, health) << what;
        EXPECT_EQ(hero->playerData.MaxHealth, most) << what;
    };
    // A change of 0 computes the maximum from its parts: 100 and twice 25 percent give 150. The
    // health left is not touched.
    check("computed anew", Mode::Easy, {100, 80}, 80, 150, [&] { session->ModifyHP(hero, 0); });
    // Any other change is added to the present maximum: 100 becomes 120, and half of that is 60.
    check("raised, the share stays", Mode::Easy, {100, 50}, 60, 120, [&] { session->ModifyHP(hero, 20); });
    // Stacked amounts are added after the percentages: 150 + 30 - 10 = 170. Added before them they
    // would give 180.
    check("stacked", Mode::Easy, {100, 50}, 50, 170, [&] {
        session->ExtendMaxHp(hero, 30);
        session->ReduceMaxHp(hero, 10);
        session->ModifyHP(hero, 0);
    });
    check("reduced below what is left", Mode::Easy, {100, 90}, 70, 70, [&] { session->ReduceMaxHp(hero, 30); });
    // 150 - 160 would be negative, so the maximum stops at 1. The 26 points left are kept although
    // they exceed it.
    check("paid more than an item's absence leaves", Mode::Easy, {200, 26}, 26, 1, [&] {
        session->ReduceMaxHp(hero, 160);
        session->ModifyHP(hero, 0);
    });
    // Keeping the share here would turn 26 of 1 into 286 of 11, so health above the maximum is not
    // scaled.
    check("more than the most stays as it is", Mode::Easy, {1, 26}, 26, 11, [&] { session->ModifyHP(hero, 10); });
    check("healed to the top", Mode::Easy, {100, 90}, 100, 100, [&] { session->AddHP(hero, 30, true); });
    // Health above the maximum is not cut down to it by healing, but the percentage below still
    // ends at 100.
    check("a heart never hurts", Mode::Easy, {100, 130}, 130, 100, [&] { session->AddHP(hero, 5); });
    EXPECT_EQ(session->GetHealthPercent(hero), 100) << "what helps the hurt would harm him";
    // In this mode both values stay at 1, whichever way the maximum is changed.
    check("against the clock", Mode::TimeShift, {100, 90}, 1, 1, [&] { session->ReduceMaxHp(hero, 30); });
    check("against the clock", Mode::TimeShift, {1, 1}, 1, 1, [&] { session->ModifyHP(hero, 50); });

    check("hurt", Mode::Easy, {100, 30}, 10, 100, [&] { session->ReduceHP(hero, 20); });
    hero->isDead = true;
    check("dead already", Mode::Easy, {100, 30}, 30, 100, [&] { session->ReduceHP(hero, 40); });
}

TEST_F(SessionTest, WhoIsAliveIsFound) {
    Ref<SceneObject> enemy = SceneObject::Make("Enemy");
    hero->SetPosition({-2, 0});
    other->SetPosition({2, 0});
    EXPECT_EQ(session->GetClosestPlayer(enemy), hero);
    // The second hero stands in the room but is not listed yet, so he is not found.
    EXPECT_EQ(session->GetOtherAlivePlayer(hero), nullptr);
    session->activePlayers = session->alivePlayers = {hero, other};
    EXPECT_TRUE(session->isLocalCoOp());
    EXPECT_EQ(session->GetClosestPlayer(enemy), hero); // as near as the other
    // Now 1.9 from the other and 2.1 from the hero.
    enemy->SetPosition({0.1f, 0});
    EXPECT_EQ(session->GetClosestPlayer(enemy), other);
    EXPECT_EQ(session->GetOtherAlivePlayer(hero), other);
    session->alivePlayers.clear();
    // Both are still active players. Only the list of the living counts, and an empty one gives
    // null.
    EXPECT_EQ(session->GetClosestPlayer(enemy), nullptr);
    EXPECT_EQ(session->GetRandomAlivePlayer(), nullptr);
}
}
