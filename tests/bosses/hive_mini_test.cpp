/*
 * Plays fights against smaller bosses and checks their opening attacks, the timing of their shots
 * and poses, whom their attacks reach and what their death leaves behind. Most tests let the boss
 * choose, shorten its attacks to letters with NextAttacks() and compare strings. Others force a
 * state, through Shift() or by filling stateChangesQueue, and then watch positions, colliders or
 * the hero's hit flag frame by frame. That flag has to be cleared before a second hit can be told
 * from the first.
 */
#include "combat/firearm.h"
#include "common/parts/forwarders.h"
#include "enemies/orbits/circular_movement.h"
#include "engine/engine.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "watched_fight.h"

#include <gtest/gtest.h>

namespace {
// Returns the next attacks, each as the last letter of its state's name: "g" for StateShooting, "2" for StateShooting2.
std::string NextAttacks(WatchedFight& fight, int count) {
    // Takes the last character of each name, so "3g" stands for StateShooting3 and then
    // StateShooting. A state's name must not be empty.
    std::string letters;
    for (int i = 0; i < count; ++i) letters += fight.NextAttack().back();
    return letters;
}

// Deals exactly the health that is left, so the death comes about through Hit() and not through a
// direct Kill().
void KillPart(DamageableObjectEnemy& part, const WatchedFight& fight) {
    part.Hit(part.Health, {}, {}, part.Position(), fight.hero, 0);
}

TEST(HiveMiniBosses, TheyOpenWithTheirSetAttacks) {
    // The length of each string also sets how many attacks are played.
    const std::pair<DamageSource, std::string> kOpenings[] = {{DamageSource::W03DroneBoss01, "2"},
                                                              {DamageSource::W03DroneBoss02, "3g"},
                                                              {DamageSource::W03UFO, "g2cg2c"},
                                                              {DamageSource::W03WaspBoss, "ggg"},
                                                              {DamageSource::W03JetpackerBoss, "gggggg2ggggg2"}};
    for (const auto& [kind, attacks] : kOpenings) {
        WatchedFight fight(kind);
        EXPECT_EQ(NextAttacks(fight, int(attacks.size())), attacks) << NameOf(kind);
    }
}

TEST(Juggler, HeFiresThreeSeriesWhileHisRingIsWideAndThenPullsItBack) {
    WatchedFight fight(DamageSource::W03DroneBoss01);
    const Ref<CircularMovement> ball = FindAll<CircularMovement>().at(0);
    // Waits for exactly 9, the wide end of the ring. From there three attacks ending in "g" must
    // come before the "2", by which time the radius is back at 6.
    ASSERT_TRUE(fight.game.Until([&] { return fight.Heal(), ball->radius == 9; }, 300));
    EXPECT_EQ(NextAttacks(fight, 4), "ggg2");
    EXPECT_EQ(ball->radius, 6);
}

TEST(Inspector, HisPistolsAnnounceABurstAndLoseNoneOfItsShots) {
    WatchedFight fight(DamageSource::W03DroneBoss02);
    const Firearm& pistol = *fight.boss->Object().FindChild("arm-left")->GetComponent<Firearm>();
    ASSERT_TRUE(fight.game.Until([&] { return pistol.shoot; }));
    std::vector<float> shots; // in seconds
    // The clock starts on the frame in which the pistol is told to shoot, so the first entry is
    // the length of the announcement. Four shots have three gaps between them: 3 * 0.11 = 0.33
    // seconds, divided by the pace.
    for (float seconds = 0; seconds < 1.2f;) {
        fight.game.Frames(1);
        seconds += Time::Delta(); // a hit on the hero slows the game
        if (pistol.didFireLastFrame) shots.push_back(seconds);
    }
    ASSERT_EQ(shots.size(), 4u);
    EXPECT_GT(shots[0], 0.4f);
    EXPECT_NEAR(shots[3] - shots[0], 3 * 0.11f / BossStateMachine::Pace(), 0.05f);
}

// A client that lags behind is called into the host's next state at once.
TEST(HiveMiniBosses, AnAttackThatIsCutShortLeavesNoPoseBehind) {
    // Each case pairs a boss with the index of the attack state it is thrown into.
    const struct {
        DamageSource kind;
        int attack;
    } cases[] = {{DamageSource::W03LaserCannonBoss, 4}, {DamageSource::W03MutantAlienBoss, 4}};
    for (const auto& [kind, attack] : cases) {
        WatchedFight fight(kind);
        fight.NextAttack();
        // Three frames of the attack and then state 0 cut it off near its start. The machine is
        // switched off afterwards, so no later state can tidy up the pose: the animator has to
        // reach Idle from what the exit left.
        fight.boss->stateChangesQueue = {attack};
        fight.game.Frames(3);
        SCOPED_TRACE(fight.boss->StateName());
        fight.boss->stateChangesQueue = {0};
        fight.game.Frames(2);
        fight.boss->SetEnabled(false);
        fight.game.Seconds(2.5f);
        EXPECT_TRUE(fight.boss->animator->IsIn("Idle"));
    }
}

TEST(LadyLustre, SheHoldsHerPoseForAsLongAsEachGreatShotFlies) {
    WatchedFight fight(DamageSource::W03LaserCannonBoss);
    fight.SetHealth(0.7f);
    fight.NextAttack();
    fight.SetHealth(1); // healing doesn't take the attack away
    const Firearm& gun = *fight.boss->Object().FindChild("GreatGun")->GetComponent<Firearm>();
    for (int shot = 0; shot < 2; ++shot) {
        // Each shot is checked in three steps: the pose begins, it still holds half a second
        // later, and when it gives way to Idle more than half a second has passed since the gun
        // fired.
        ASSERT_TRUE(fight.game.Until([&] { return fight.Heal(), fight.boss->animator->IsIn("Shoot_02"); }, 60));
        fight.game.Seconds(0.5f);
        EXPECT_TRUE(fight.boss->animator->IsIn("Shoot_02"));
        ASSERT_TRUE(fight.game.Until([&] { return fight.boss->animator->IsIn("Idle"); }, 3));
        EXPECT_GT(gun.timeSinceShot, 0.5f);
    }
}

TEST(Newlyweds, WhicheverIsLeftPutsOutTheLaserAndFiresAllGunsAtOnce) {
    // The index of the one who dies first; 1 - first is then the survivor. Both orders are played,
    // as either may be left.
    for (const size_t first : {0, 1}) {
        WatchedFight fight(DamageSource::W03DuoLaserBoss);
        fight.boss = fight.machines.at(1 - first);
        // Looked up from the parent, since the laser doesn't hang below either machine's own
        // object, and before the kill, while both are there.
        const Ref<SceneObject> laser = fight.boss->Object().Parent()->FindChild("Ribbon");
        KillPart(*fight.machines.at(first)->Body(), fight);
        EXPECT_EQ(NextAttacks(fight, 3), "222");
        EXPECT_FALSE(laser->IsActive());
        EXPECT_TRUE(fight.room->HasBoss());
    }
}

TEST(PairedBosses, TwoWhoDieOfOneBlowAreWonOnce) {
    for (const DamageSource kind : {DamageSource::W02RailBoss03, DamageSource::W03DuoLaserBoss}) {
        WatchedFight fight(kind);
        // No frame passes between the two kills, so both deaths are dealt with together. The win
        // must still count as 1 and not as 2.
        for (const Ref<BossStateMachine>& machine : fight.machines) KillPart(*machine->Body(), fight);
        EXPECT_TRUE(fight.game.Until([&] { return !fight.room->HasBoss(); }, 5));
        const HeroStats& stats = SessionData::FindInstance()->heroStats;
        EXPECT_EQ(stats.winCount.at(Index(kind)), 1) << NameOf(kind);
        EXPECT_EQ(stats[StatsNames::BossesKilled], 1) << NameOf(kind);
    }
}

TEST(Tourist, HeLandsOnceForBothWoundsAndClimbsBackBelowTheCeiling) {
    WatchedFight fight(DamageSource::W03UFO);
    fight.NextAttack();
    // One fall to 0.15 takes in both wounds. The landing comes once, and the next three letters
    // are "g2c", with no "k" from a second StateFallLandAttack.
    fight.SetHealth(0.15f);
    EXPECT_EQ(fight.NextAttack(), "StateFallLandAttack");
    EXPECT_NEAR(fight.boss->Position().y, 3.5f, 1);
    EXPECT_FALSE(fight.Shows("Field"));
    EXPECT_EQ(NextAttacks(fight, 3), "g2c");
}

TEST(Tourist, HisPhotographsReachWhoWaitsNearADoor) {
    for (const float x : {-31.5f, -29.5f, -27.5f, 27.5f, 29.5f, 31.5f}) {
        WatchedFight fight(DamageSource::W03UFO);
        fight.hero->ResetMovement();
        fight.hero->SetPosition({x, -4.4f});
        fight.NextAttack();
        // Noted after the attack has begun, so earlier damage doesn't count. The wait doesn't
        // heal, because it looks for a loss of health.
        const int health = fight.hero->playerData.Health;
        EXPECT_TRUE(fight.game.Until([&] { return fight.hero->playerData.Health < health; }, 10)) << x;
    }
}

TEST(Duchess, SheCallsHerGnatsWhenWoundedAndTakesThemAlongInDeath) {
    WatchedFight fight(DamageSource::W03WaspBoss);
    const auto gnats = [] {
        // Counts over the whole scene, leaving out enemies that weren't spawned and those already
        // dead. No frame passes between her death and the last count, so the gnats must die with
        // her at once.
        return std::ranges::count_if(FindAll<DamageableObjectEnemy>(),
                                     [](const auto& enemy) { return enemy->isSpawn && !enemy->isDead; });
    };
    fight.NextAttack();
    fight.SetHealth(0.7f);
    EXPECT_EQ(fight.NextAttack(), "StateSpawning");
    EXPECT_EQ(gnats(), 3);
    KillPart(*fight.boss->Body(), fight);
    EXPECT_EQ(gnats(), 0);
}

// On this place depends whether her next shots come out on this side of the hero or in the rock behind him.
TEST(Duchess, SheEndsAChargeAtTheSamePlaceAtAnyFrameRate) {
    std::vector<float> places;
    for (const float framesPerSecond : {30.f, 60.f, 144.f}) {
        WatchedFight fight(DamageSource::W03WaspBoss);
        fight.NextAttack();
        const auto& states = fight.boss->GetStates();
        // Forces the charge, state 2, and steps the engine directly to choose the length of a
        // frame. The loop has no time limit: it ends when she leaves that state.
        fight.boss->Shift(*states[2]);
        do Engine::Frame(1 / framesPerSecond);
        while (fight.boss->CurrentState() == states[2]);
        places.push_back(fight.boss->Position().x);
        EXPECT_LT(std::abs(places.back() - fight.hero->Position().x), 3);
        // The run at 30 frames a second is the measure for the other two; on the first pass it is
        // compared with itself.
        EXPECT_NEAR(places.back(), places.front(), 0.1f) << framesPerSecond;
    }
}

TEST(Duchess, AtAWallSheStillFiresIntoTheRoom) {
    for (const float side : {-1.f, 1.f}) {
        WatchedFight fight(DamageSource::W03WaspBoss);
        fight.hero->SetPosition({32 * side, -6, 0});
        fight.NextAttack();
        const auto& states = fight.boss->GetStates();
        fight.boss->Shift(*states[2]);
        fight.game.Frames(2);
        ASSERT_TRUE(fight.game.Until([&] { return fight.Heal(), fight.boss->CurrentState() != states[2]; }));
        const Ref<SceneObject> start = fight.boss->Object().FindChild("muzzle")->GetComponent<Firearm>()->firePoint;
        // Room for one collider is enough, since any hit at all fails the test.
        Ref<Collider> rock[1];
        EXPECT_EQ(Physics::InCircle(start->Position(), 0.3f, LayerMask{"Default"}, rock), 0) << start->Position().x;
    }
}

TEST(Duchess, HerChargesAlsoHurtAHeroWhoIsStillInsideHer) {
    WatchedFight fight(DamageSource::W03WaspBoss);
    const Ref<SceneObject> foil = fight.boss->Object().FindChild("Foil");
    fight.NextAttack();
    const auto& states = fight.boss->GetStates();
    int hits = 0;
    for (int charge = 0; charge < 6; ++charge) {
        fight.boss->Shift(*states[2]);
        // Cleared for each charge, so that one adds at most 1 to the count however many frames he
        // spends inside her.
        fight.hero->playerHitOnBossLevel = false;
        do {
            // Measured from the hero's centre but added to his position, which keeps the offset
            // between the two. With the foil at (5, 1) and his centre at (2, 0), he moves by (3,
            // 1) and his centre lands on the foil.
            const Vec2 gap = foil->GetComponent<Collider>()->Center() - Vec2(fight.hero->playerCenter->Position());
            fight.hero->ResetMovement();
            fight.hero->SetPosition(fight.hero->Position() + Vec3(gap));
            fight.Heal();
            fight.game.Frames(1);
        } while (fight.boss->CurrentState() == states[2]);
        hits += fight.hero->playerHitOnBossLevel;
    }
    EXPECT_GE(hits, 3); // one that follows a hit at once may not
}

TEST(Leftover, ItStrikesAHeroWhoIsCloseAndCannotBeHitWhileItTeleports) {
    WatchedFight fight(DamageSource::W03MutantAlienBoss);
    const Vec3 home = fight.boss->Position();
    const Ref<Collider> body = fight.boss->GetComponent<Collider>();
    fight.hero->SetPosition(home + Vec3(3, 0.2f));
    EXPECT_EQ(fight.NextAttack(), "StateAttackClose");
    EXPECT_TRUE(fight.hero->playerHitOnBossLevel);

    fight.hero->SetPosition(home + Vec3(-26, 0.2f));
    ASSERT_TRUE(fight.game.Until([&] { return fight.Heal(), fight.boss->Position() != home; }));
    EXPECT_FALSE(body->IsEnabled());
    // The hero stands 26 to the left of home and it comes out 3 short of him: -26 + 3 = -23.
    EXPECT_NEAR(fight.boss->Position().x, home.x - 23, 0.1f);
    EXPECT_TRUE(fight.game.Until([&] { return body->IsEnabled(); }, 2));
}

TEST(Leftover, ItsSpikesWarnAndThenHurtAlsoWhenTheyAreUsedAgain) {
    WatchedFight fight(DamageSource::W03MutantAlienBoss);
    // With the machine off, the spikes are set off by the event alone, and other attacks can't
    // raise the hit flag.
    fight.boss->SetEnabled(false);
    fight.hero->SetPosition(fight.boss->Position() + Vec3(22, 0.2f));
    for (int use = 0; use < 3; ++use) {
        fight.hero->playerHitOnBossLevel = false;
        fight.boss->GetComponent<IAnimationEventListener>()->ReceiveEvent("Spawn");
        fight.game.Seconds(0.6f);
        EXPECT_FALSE(fight.hero->playerHitOnBossLevel);
        // A hit must fall between 0.6 and 0.9 seconds after the event. The 3 seconds that follow
        // let the spikes finish before they are used again.
        fight.game.Seconds(0.3f);
        EXPECT_TRUE(fight.hero->playerHitOnBossLevel);
        fight.game.Seconds(3);
    }
}

TEST(Express, ItsBubblesBurstOneASecondAndTheLastKillsItWhateverHealthItHasLeft) {
    WatchedFight fight(DamageSource::W03CentipedeSpiderBoss);
    std::vector<Ref<DamageableObjectEnemy>> bubbles = fight.boss->GetComponentsInChildren<DamageableObjectEnemy>();
    // Her own body is among the children's components or may be; without it the list holds just
    // what is to burst.
    std::erase(bubbles, fight.boss->Body());
    EXPECT_EQ(bubbles.at(0)->Health + 500, bubbles.at(1)->Health);
    fight.SetHealth(1.5f); // as against two heroes
    for (const Ref<DamageableObjectEnemy>& bubble : bubbles) KillPart(*bubble, fight);

    // All bubbles die in the same frame, but they go one after another: 2.2 seconds leave time for
    // two. A Ref to a destroyed object equals nullptr, which is what the count relies on.
    fight.game.Seconds(2.2f);
    EXPECT_EQ(std::ranges::count(bubbles, nullptr), 2);
    EXPECT_TRUE(fight.game.Until([&] { return fight.Heal(), !fight.room->HasBoss(); }, 4));
    EXPECT_EQ(GameData::FindInstance()->heroStats.winCount.at(Index(DamageSource::W03CentipedeSpiderBoss)), 1);
}
}
