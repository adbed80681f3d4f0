/*
 * Plays fights against three main bosses and checks the order of their attacks, where these hurt
 * the hero and, for one boss, what his death puts an end to. A test builds a fresh fight, waits
 * for a moment told by attack, state name or visible object, and only then measures. The hit flag
 * on the hero may still tell of an earlier hit, so it is cleared before the span that counts.
 */
#include "core/run/end_world_panel.h"
#include "ui/widgets/figure_image.h"
#include "watched_fight.h"

namespace {
class FactoryFight : public WatchedFight {
public:
    using WatchedFight::WatchedFight;

    // Heals the hero at each check, so that he can stay under fire for up to 90 seconds; the comma
    // passes on only what moment() says.
    bool Reaches(const std::function<bool()>& moment) {
        return game.Until([&] { return Heal(), moment(); }, 90);
    }
    void StandBeside(float units) const { hero->SetPosition({boss->Position().x + units, hero->Position().y}); }
    bool IsHitWithin(float seconds) {
        hero->playerHitOnBossLevel = false;
        return game.Until([this] { return hero->playerHitOnBossLevel; }, seconds);
    }
};

TEST(AdmiralBallast, HisInnerRocketsFollowTheOuterAndABurstComesBetweenAllOtherAttacks) {
    FactoryFight fight(DamageSource::W02BossMain01);
    // Stands for an attack before the first one, so that the rule for what follows StateShooting3
    // makes the first real attack StateShooting.
    std::string last = "StateShooting3";
    for (int i = 0; i < 24; ++i) {
        const std::string attack = fight.NextAttack();
        // Comparing the two truths checks both ways: StateShooting3 comes right after each
        // StateShooting2 and after nothing else.
        EXPECT_EQ(attack == "StateShooting3", last == "StateShooting2");
        if (last == "StateShooting3" || last == "StateShootingRailguns") EXPECT_EQ(attack, "StateShooting");
        last = attack;
    }
    EXPECT_NEAR(fight.boss->Position().y - fight.hero->Position().y, 21, 1);
}

TEST(AdmiralBallast, HisRailgunsHitAHeroWhoStandsAndHeDoesNotFollowOneWhoRuns) {
    for (const bool runs : {false, true}) {
        FactoryFight fight(DamageSource::W02BossMain01);
        fight.game.Until([&] { return fight.Heal(), false; }, 5); // the railguns turn slowly
        ASSERT_TRUE(fight.Reaches([&] { return !fight.Shows("Beam"); }));
        ASSERT_TRUE(fight.Reaches([&] { return fight.Shows("Beam"); }));
        const float x = fight.boss->Position().x;
        fight.game.Seconds(0.35f); // a player's time to react
        if (runs) fight.game.Hold("Horizontal", fight.hero->Position().x < 0 ? 1 : -1);
        // The call forgets earlier hits, so what counts is the time from 0.35 to 1.3 seconds after
        // the beam was seen.
        EXPECT_EQ(fight.IsHitWithin(0.95f), !runs);
        EXPECT_NEAR(fight.boss->Position().x, x, 0.1f);
    }
}

TEST(SergeantReveille, ACannonAttackWhileHisDoorOpensCountsAgainstTheSpinningCannon) {
    // Each sum moves one attack from StateShooting2 to StateShooting: 1 and 10 become 2 and 9, 5
    // and 10 become 6 and 9, while the totals stay 11 and 15.
    const std::pair<std::string, int> phases[] = {{"StateShooting", 1 + 1},   {"StateShooting2", 10 - 1},
                                                  {"StateShooting3", 2},      {"StateShooting", 5 + 1},
                                                  {"StateShooting2", 10 - 1}, {"StateShooting3", 2}};
    FactoryFight fight(DamageSource::W02BossMain02);
    for (const auto& [attack, times] : phases)
        for (int i = 0; i < times; ++i) ASSERT_EQ(fight.NextAttack(), attack) << i;
}

TEST(SergeantReveille, HeDropsOneBombToEachSideWhichHurtsOnlyOnTheMarkedFloor) {
    // He is hit at 18 units but not at 22, so the marked floor has to end between the two.
    for (const auto& [beside, isHit] : {std::pair(-18.f, true), {18.f, true}, {0.f, false}, {22.f, false}}) {
        FactoryFight fight(DamageSource::W02BossMain02);
        ASSERT_TRUE(fight.Reaches([&] { return fight.boss->StateName() == "StateShooting3"; }));
        ASSERT_TRUE(fight.Reaches([&] { return fight.boss->StateName() == "StateInactive"; })); // the slugs are gone
        fight.StandBeside(beside);
        fight.hero->playerHitOnBossLevel = false;
        ASSERT_TRUE(fight.Reaches([&] { return fight.boss->StateName() == "StateShooting"; }));
        EXPECT_EQ(fight.hero->playerHitOnBossLevel, isHit) << beside;
    }
}

TEST(ChefShrapnel, HeServesFansLeftAndRightThenFlamesThenRockets) {
    FactoryFight fight(DamageSource::W02BossMain03);
    for (int round = 0; round < 2; ++round) {
        int fans = 0;
        // The count starts at 0 in each round, so a round opens with StateShooting even if the one
        // before had 5 fans and closed on it.
        for (std::string attack; (attack = fight.NextAttack()) != "StateFlamethrowers"; ++fans)
            ASSERT_EQ(attack, fans % 2 == 0 ? "StateShooting" : "StateShooting2");
        EXPECT_TRUE(fans >= 4 && fans <= 6) << fans;
        EXPECT_EQ(fight.NextAttack(), "StateShooting3");
    }
}

TEST(ChefShrapnel, HisFlamesSweepBothSidesAndSpareAHeroUnderHisKettle) {
    for (const auto& [beside, isHit] : {std::pair(-12.f, true), {12.f, true}, {0.f, false}}) {
        FactoryFight fight(DamageSource::W02BossMain03);
        ASSERT_TRUE(fight.Reaches([&] { return fight.Shows("Flame"); }));
        fight.StandBeside(beside);
        EXPECT_EQ(fight.IsHitWithin(4.5f), isHit) << beside;
    }
}

TEST(ChefShrapnel, HisDeathPutsOutHisFlamesAndTheEndOfTheBookShowsHim) {
    FactoryFight fight(DamageSource::W02BossMain03);
    ASSERT_TRUE(fight.Reaches([&] { return fight.Shows("Flame"); }));
    fight.boss->Body()->Kill({}, fight.hero);
    fight.game.Frames(3);
    EXPECT_FALSE(fight.Shows("Flame"));

    while (FindAll<EndWorldPanel>().empty()) ASSERT_TRUE(fight.Play());
    EXPECT_EQ(FindAll<EndWorldPanel>()[0]->bossAppearances.at(0)->figures.at(0)->name, "W02BossMain03");
}
}
