/*
 * Puts the smaller bosses through scripted fights and checks their attack patterns, aim, movement,
 * steam, stamping and what happens at their deaths. The tests step the game by frames or seconds,
 * or until a condition holds, and many of those conditions also heal the hero or put him back in
 * place, because they run again and again during the wait. Where one attack is studied alone, the
 * boss's guns are switched off first. Some waits are expected to run out: they show that something
 * does not happen within the given time.
 */
#include "bosses/boss_state_machine_2.h"
#include "bosses/move_to_point.h"
#include "combat/firearm.h"
#include "combat/projectiles/ammo.h"
#include "coop/messages/enemy_messages.h"
#include "enemies/paths/follow_path.h"
#include "engine/animation/animator.h"
#include "watched_fight.h"

#include <gtest/gtest.h>

namespace {
// The assertion has to sit in a function that returns void, and when it fails it leaves only this
// helper: the calling test goes on with its next line.
void ExpectAttacks(WatchedFight& fight, int times, std::string_view attack) {
    for (int i = 0; i < times; ++i) ASSERT_EQ(fight.NextAttack(), attack) << "attack " << i;
}

TEST(FactoryMiniBosses, TheyOpenWithThreeLightAttacksAndThenAHeavyOne) {
    using enum DamageSource;
    for (const DamageSource kind : {W02BossHeli01, W02BossHeli03A, W02RailBoss02, W02TankBoss01}) {
        SCOPED_TRACE(NameOf(kind));
        WatchedFight fight(kind);
        ExpectAttacks(fight, 3, "StateShooting");
        EXPECT_NE(fight.NextAttack(), "StateShooting");
    }
}

TEST(FactoryMiniBosses, AWoundedHelicopterBombsEverySecondTimeAndLeavesItsBayOpen) {
    WatchedFight fight(DamageSource::W02BossHeli03B);
    const Ref<Animator> bay = fight.boss->Object().FindChild("body")->GetComponent<Animator>();
    ExpectAttacks(fight, 3, "StateShooting");
    ExpectAttacks(fight, 1, "StateShooting2");
    EXPECT_FALSE(bay->GetBool("Open"));

    fight.SetHealth(0.45f);
    // The wound may come in the middle of the old pattern, so up to three other attacks may pass
    // before the first StateShooting2; a fourth fails. From there on the strict alternation can be
    // counted.
    for (int rockets = 0; fight.NextAttack() != "StateShooting2"; ++rockets) ASSERT_LT(rockets, 3);
    for (int round = 0; round < 3; ++round) {
        ExpectAttacks(fight, 1, "StateShooting");
        EXPECT_TRUE(bay->GetBool("Open"));
        ExpectAttacks(fight, 1, "StateShooting2");
    }
}

// Also to one who stands higher than he hovers.
TEST(FactoryMiniBosses, PrivateItchPointsHisBodyAtAHeroOnEitherSide) {
    WatchedFight fight(DamageSource::W02BossHeli03A);
    for (const float side : {-1.f, 1.f})
        for (const float height : {-2.f, 2.f}) {
            for (int frame = 0; frame < 120; ++frame) {
                fight.Heal();
                fight.hero->ResetMovement();
                // The place is taken anew from the boss in each frame, because he moves too; a
                // hero placed once would soon be at another angle.
                fight.hero->SetPosition(fight.boss->Position() + Vec3(side * 8, height));
                fight.game.Frames(1);
            }
            // His body points down when unturned, so turning (0, -1) by his rotation gives the way
            // he faces. A hero 8 units aside and 2 up or down lies at 8 / 8.25 = 0.97 of full
            // sideways, so 0.9 leaves some room but fails a body turned to the wrong side.
            const Vec2 aim = fight.boss->Object().LocalRotation() * Vec2{0, -1};
            EXPECT_GT(aim.x * side, 0.9f) << side << " " << height;
        }
}

TEST(FactoryMiniBosses, TheRatHoldsItsFireInTheRockAndForAMomentAfter) {
    WatchedFight fight(DamageSource::W02RailBoss01);
    const Ref<MoveToPoint> mover = fight.boss->GetComponent<MoveToPoint>();
    const Ref<BossStateMachine2> rat = fight.boss->GetComponent<BossStateMachine2>();
    ASSERT_TRUE(fight.game.Until([&] { return fight.Heal(), mover->isBehindScene; }, 90));
    // Gives the boss's state machine a frame to take notice of the mover's change.
    fight.game.Frames(1);
    EXPECT_FALSE(rat->canShoot);
    ASSERT_TRUE(fight.game.Until([&] { return !mover->isBehindScene; }));
    // Together with the 0.2 seconds below, this pins the pause after the rock to between 1.4 and
    // 1.6 seconds.
    fight.game.Seconds(1.4f);
    EXPECT_EQ(rat->StateName(), "StateInactive");
    EXPECT_FALSE(rat->canShoot);
    fight.game.Seconds(0.2f);
    EXPECT_TRUE(rat->canShoot);
}

// Held below the boss, a hero is let go a quarter of a second after its whistle, or stays.
TEST(FactoryMiniBosses, TheirSteamScaldsWhoStaysBelowAndNotWhoRunsAtItsWhistle) {
    using enum DamageSource;
    for (const DamageSource kind : {W02RailBoss01, W02RailBoss02, W02BossHeli03A})
        for (const float way : {-1.f, 1.f, 0.f}) {
            WatchedFight fight(kind);
            const Ref<SceneObject> steam = fight.boss->Object().FindChild("Steam");
            // Without guns no shot can set the hit flag that is read at the end.
            for (const Ref<Firearm>& gun : fight.boss->GetComponentsInChildren<Firearm>()) gun->SetEnabled(false);
            const auto isWhistling = [&] { return steam->FindChild("Leaks")->IsActive(); };
            const auto hold = [&] {
                fight.hero->ResetMovement();
                fight.hero->SetPosition(fight.boss->Position() + Vec3(0, -4));
            };
            ASSERT_TRUE(fight.game.Until([&] { return hold(), isWhistling(); }));
            // The hero is still held for these 15 frames, as a player needs time to react. Hits up
            // to then are forgotten, and the next 60 frames, a second, decide.
            for (int frame = 0; frame < 15; ++frame) hold(), fight.game.Frames(1);
            fight.hero->playerHitOnBossLevel = false;
            for (int frame = 0; frame < 60; ++frame) {
                if (way == 0) hold();
                fight.game.Hold("Horizontal", way);
                fight.game.Frames(1);
            }
            EXPECT_EQ(fight.hero->playerHitOnBossLevel, way == 0) << NameOf(kind) << ", running " << way;
        }
}

TEST(FactoryMiniBosses, TheConductorStaysOnHisRails) {
    constexpr float kOuterWall = 33; // units from the room's middle
    WatchedFight fight(DamageSource::W02RailBoss02);
    // The wait is expected to run out: 25 seconds in which he is not once beyond the wall on
    // either side.
    EXPECT_FALSE(fight.game.Until([&] { return fight.Heal(), std::abs(fight.boss->Position().x) > kOuterWall; }, 25));
}

TEST(FactoryMiniBosses, ThePairPaysOnceWhenItsLastHasFallenApart) {
    for (const float between : {0.5f, 4.f}) { // seconds: the first one is still dying, or gone
        WatchedFight fight(DamageSource::W02RailBoss03);
        ASSERT_EQ(fight.machines.size(), 2u);
        const Ref<BossStateMachine> last = fight.machines[1];
        fight.game.Seconds(2);
        fight.boss->Body()->Kill({}, fight.hero);
        fight.game.Seconds(between);
        EXPECT_TRUE(fight.room->HasBoss());
        // With its partner killed, the survivor must have gone over from following its path to
        // flying between points.
        EXPECT_TRUE(last->GetComponent<MoveToPoint>()->IsEnabled() && !last->GetComponent<FollowPath>()->IsEnabled());

        fight.Heal();
        last->Body()->Kill({}, fight.hero);
        ASSERT_TRUE(fight.game.Until([&] { return !fight.room->HasBoss(); }));
        EXPECT_FALSE(fight.boss);
        // Leaves time for a second payment to arrive, which would make the count 2.
        fight.game.Seconds(3);
        EXPECT_EQ(SessionData::FindInstance()->heroStats[StatsNames::BossesKilled], 1);
    }
}

TEST(FactoryMiniBosses, TheToadHaltsAndShellsItsRowFromTheHerosEnd) {
    for (const float away : {1.f, -1.f}) {
        WatchedFight fight(DamageSource::W02TankBoss01);
        const Vec3 entrance = fight.hero->Position(); // on either side of the room, whose middle is at 0
        // Puts the hero on the left for away = 1 and on the right for -1, whichever side he came
        // in by.
        fight.hero->SetPosition({-away * std::abs(entrance.x), entrance.y});
        const Ref<Firearm> gun = fight.boss->Object().FindChild("RoofGun")->GetComponent<Firearm>();
        const auto tracks = fight.boss->GetComponent<FollowPathWithMovingAnimation>();
        ExpectAttacks(fight, 3, "StateShooting");
        // Lies beyond every angle between -360 and 360, so that the first shell passes the
        // comparison below whatever its angle in that range.
        float lastAngle = away > 0 ? 360 : -360;
        for (int target = 0; target < 6; ++target) {
            ExpectAttacks(fight, 1, "StateShooting2");
            EXPECT_EQ(tracks->isStopped, target < 5);
            const float angle = gun->shootingDirection.Angle();
            // The exchange stores the new angle and gives back the one before. For away = 1 the
            // angles must fall: from 360 to 150 gives 210, and then 150 to 140 gives 10. For away
            // = -1 the factor turns the sign, so they must rise.
            EXPECT_GT((std::exchange(lastAngle, angle) - angle) * away, 0);
        }
        const auto isFallenSplinter = [&](const Ref<Ammo>& shot) {
            return shot->Name().starts_with("MachineShard") && shot->Position().y < tracks->Position().y + 5;
        };
        EXPECT_TRUE(fight.game.Until([&] { return std::ranges::any_of(FindAll<Ammo>(), isFallenSplinter); }, 2));
        ExpectAttacks(fight, 4, "StateShooting");
    }
}

TEST(FactoryMiniBosses, TheElephantChangesEndsAndNeverShellsAHeroBehindItsMuzzle) {
    WatchedFight fight(DamageSource::W02TankBoss02);
    const Ref<SceneObject> cannon = fight.boss->Object().FindChild("cannon");
    const float start = fight.boss->Position().x;
    ExpectAttacks(fight, 3, "StateShooting");
    ASSERT_TRUE(fight.game.Until([&] { return fight.Heal(), cannon->LocalScale().x < 0; }));
    EXPECT_NEAR(start - fight.boss->Position().x, 22, 0.5f); // it begins on its way
    // The hero is now behind the muzzle, so the boss has to stay in StateInactive for the whole 3
    // seconds. Moving him 20 units to the right brings the attacks back.
    EXPECT_FALSE(fight.game.Until([&] { return fight.Heal(), fight.boss->StateName() != "StateInactive"; }, 3));

    fight.hero->SetPosition(fight.boss->Position() + Vec3(20, 1));
    ExpectAttacks(fight, 4, "StateShooting");
    const Ref<Animator> trunk = cannon->GetComponent<Animator>();
    ASSERT_TRUE(fight.game.Until([&] { return fight.Heal(), trunk->IsIn("Flip_01"); }));
    fight.boss->Body()->Kill({}, fight.hero);
    // No frame passes after the kill, so a cannon caught in the middle of its flip must have the
    // positive scale as soon as Kill returns.
    EXPECT_GT(cannon->LocalScale().x, 0);
}

TEST(FactoryMiniBosses, TheElephantStampsOnAHeroWhoStaysCloseAndMissesOneWhoLeaps) {
    for (const bool leaps : {false, true}) {
        WatchedFight fight(DamageSource::W02TankBoss02);
        for (const Ref<Firearm>& gun : fight.boss->GetComponentsInChildren<Firearm>()) gun->SetEnabled(false);
        fight.hero->SetPosition(fight.boss->Position() + Vec3(1, 0));
        ASSERT_TRUE(fight.game.Until([&] { return fight.Shows("Mark"); }, 1));
        fight.game.Seconds(0.5f);
        if (leaps) fight.game.Hold("Jump", 1);
        fight.game.Seconds(0.7f);
        EXPECT_EQ(fight.hero->playerHitOnBossLevel, !leaps);
    }
}

TEST(FactoryMiniBosses, TheElephantLeavesWhenTheHostSaysSo) {
    WatchedFight fight(DamageSource::W02TankBoss02);
    const float start = fight.boss->Position().x;
    TankPathSyncMessage().Process();
    fight.game.Seconds(1);
    EXPECT_LT(fight.boss->Position().x, start - 5);
    EXPECT_FALSE(fight.boss->GetComponent<BossStateMachine2>()->canShoot);

    // Parked, it has the hero behind it, and doesn't wait for him to come round.
    const auto isAway = [&] { return fight.Heal(), start - fight.boss->Position().x > 21; };
    ASSERT_TRUE(fight.game.Until(isAway));
    EXPECT_TRUE(fight.game.Until([&] { return !isAway(); }));
}
}
