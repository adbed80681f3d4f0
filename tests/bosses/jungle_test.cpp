/*
 * Fights two bosses in simulated time and checks the order of their attacks, their looks at low
 * health and whether a hero who stands or runs is hit. Each test builds its own WatchedFight from
 * a DamageSource, then steps from attack to attack with NextAttack() or lets some seconds pass and
 * looks at the outcome. The waits add up, so changing one shifts the later checks of the same
 * test.
 */
#include "enemies/spawning/spawn_counted_on_scene.h"
#include "watched_fight.h"

#include <gtest/gtest.h>

namespace {
TEST(OldMulch, HeOpensWithAVolleyNeverSlamsTwiceAndReturnsToHisHeight) {
    WatchedFight fight(DamageSource::W01BossMain01);
    // Seeded with the slam, so that an opening slam fails the check of last below, just as two in
    // a row would.
    std::string last = "StateMelee";
    int slams = 0;
    for (int i = 0; i < 16; ++i) {
        const std::string attack = fight.NextAttack();
        if (attack == "StateMelee") {
            ++slams;
            EXPECT_EQ(last, "StateShooting");
            EXPECT_NEAR(fight.boss->Position().y - fight.hero->Position().y, 16, 1);
        }
        last = attack;
    }
    EXPECT_GT(slams, 1);
}

TEST(OldMulch, HisSlamHitsAHeroWhoStandsAndMissesOneWhoRunsAtItsWarning) {
    for (const bool runs : {false, true}) {
        WatchedFight fight(DamageSource::W01BossMain01);
        // The comma runs Heal() at every poll, and only IsIn() decides when the wait ends.
        ASSERT_TRUE(fight.game.Until([&] { return fight.Heal(), fight.boss->animator->IsIn("Attack_03"); }, 60));
        fight.game.Seconds(0.35f); // a player's time to react
        // Cleared only now, so a hit before this point doesn't count as the slam's.
        fight.hero->playerHitOnBossLevel = false;
        if (runs) fight.game.Hold("Horizontal", fight.hero->Position().x < 0 ? 1 : -1);
        fight.game.Seconds(1.3f);
        EXPECT_EQ(fight.hero->playerHitOnBossLevel, !runs);
    }
}

TEST(OldMulch, HeWearsDownAndTradesHisWreathForAShieldThatTurnsSlowly) {
    WatchedFight fight(DamageSource::W01BossMain01);
    EXPECT_TRUE(fight.Shows("hat") && !fight.Shows("sprout"));
    // 0.301 and 0.29 lie on either side of the change: at the first he keeps the wreath, at the
    // second he loses it.
    fight.SetHealth(0.301f);
    fight.game.Seconds(1);
    EXPECT_TRUE(!fight.Shows("hat") && fight.Shows("sprout"));
    EXPECT_TRUE(fight.Shows("wreath") && !fight.Shows("Lid"));

    fight.SetHealth(0.29f);
    fight.game.Seconds(0.4f);
    EXPECT_TRUE(!fight.Shows("wreath") && !fight.Shows("Lid"));
    fight.hero->SetPosition(fight.hero->Position() + Vec3(30, 0));
    fight.game.Seconds(0.6f);
    ASSERT_TRUE(fight.Shows("Lid"));
    const float turned = fight.boss->Object().FindChild("ShieldHolder")->WorldRotation().Degrees() - 180;
    // 0.5 * 6 makes 3 degrees, times Pace(), with half a degree to spare.
    EXPECT_NEAR(turned, 0.5f * 6 * BossStateMachine::Pace(), 0.5f);
}

TEST(WaspNest, ItKeepsAFewWaspsWithOneShooterUntilItIsEmpty) {
    WatchedFight fight(DamageSource::W01BossNest);
    const auto killWasps = [&] {
        fight.game.Seconds(1.5f); // until the last ones have landed
        const std::vector<Ref<SpawnCountedOnScene>> wasps = FindAll<SpawnCountedOnScene>();
        EXPECT_LE(std::ranges::count_if(wasps, [](const auto& wasp) { return wasp->isShooter; }), 1);
        for (const Ref<SpawnCountedOnScene>& wasp : wasps)
            if (const auto body = wasp->GetComponent<DamageableObjectEnemy>()) body->Kill({}, fight.hero);
    };
    while (SpawnCountedOnScene::ActiveCount() < 3) ASSERT_EQ(fight.NextAttack(), "StateShooting2");
    // Once three wasps are out, seven fans must follow before the next StateShooting2.
    for (int fans = 0; fans < 7; ++fans) ASSERT_EQ(fight.NextAttack(), "StateShooting");
    EXPECT_EQ(fight.NextAttack(), "StateShooting2");

    for (int i = 0; i < 12; ++i) killWasps(), fight.NextAttack();
    // Kills what the twelfth attack may have brought, so that the count can stay at 0 during the
    // three attacks that follow.
    killWasps();
    for (int i = 0; i < 3; ++i) EXPECT_EQ(fight.NextAttack(), "StateShooting");
    EXPECT_EQ(SpawnCountedOnScene::ActiveCount(), 0);
}

TEST(WaspNest, ItsStingsHitAHeroWhoStandsOnEitherSideAndMissOneWhoRunsAtItsWarning) {
    for (const auto& [side, runs] : {std::pair{-1.f, false}, {1.f, false}, {1.f, true}}) {
        WatchedFight fight(DamageSource::W01BossNest);
        fight.hero->SetPosition({fight.boss->Position().x + 20 * side, fight.hero->Position().y});
        fight.game.Seconds(1.6f); // until it is awake
        fight.boss->Shift(1);
        fight.game.Seconds(0.25f); // a player's time to react
        // Minus side runs toward the nest: a hero at +20 holds left.
        if (runs) fight.game.Hold("Horizontal", -side);
        fight.game.Seconds(2.7f);
        EXPECT_EQ(fight.hero->playerHitOnBossLevel, !runs) << side;
    }
}
}
