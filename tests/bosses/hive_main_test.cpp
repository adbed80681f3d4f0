/*
 * Plays fights against three main bosses and checks the order of their attacks, their synced
 * values and the helpers they call. HiveMainFight adds to WatchedFight a set of waits that heal at
 * each poll, and names an attack by the state that follows a pause. Tests bring on a later phase
 * by setting the boss's share of health and then waiting for the attack or the helpers it should
 * cause.
 */
#include "combat/firearm.h"
#include "combat/projectiles/ammo.h"
#include "enemies/orbits/circular_movement.h"
#include "engine/objects/type_name.h"
#include "watched_fight.h"

#include <gtest/gtest.h>

#include <set>

namespace {
class HiveMainFight : public WatchedFight {
public:
    using WatchedFight::WatchedFight;

    // Compares the end of the type's name, so a namespace in front does no harm and StateShooting2
    // doesn't pass for StateShooting. The boss must have a current state, as it is dereferenced.
    bool IsIn(std::string_view state) const {
        const StateMachineComponent::State& current = *boss->CurrentState();
        return TypeName(typeid(current)).ends_with(state);
    }
    bool Reaches(std::string_view state, float seconds = 30) {
        return game.Until([&] { return Heal(), IsIn(state); }, seconds);
    }
    // The condition stays false, so Until() runs for its whole time and heals at each poll.
    void Wait(float seconds) {
        game.Until([&] { return Heal(), false; }, seconds);
    }
    // Plays on until the boss has paused and begun an attack, and returns the attack's name.
    std::string BeginOfAttack() {
        // Waiting for the pause first keeps an attack that is still under way from being returned
        // a second time.
        EXPECT_TRUE(Reaches("StateInactive"));
        EXPECT_TRUE(game.Until([&] { return Heal(), !IsIn("StateInactive"); }));
        return boss->StateName();
    }
    std::vector<Ref<DamageableObjectEnemy>> Helpers() const {
        std::vector<Ref<DamageableObjectEnemy>> all = FindAllIn<DamageableObjectEnemy>(*room->loadedScene);
        std::erase_if(all, [this](const auto& enemy) {
            return enemy->isDead || enemy == boss->Body() || DamageInfo::IsPassiveObject(enemy->damageInfo.source);
        });
        return all;
    }
};

TEST(QueenHeartburn, TwoQuartersLostAtOnceSummonOneBroodWhichDiesWithHer) {
    HiveMainFight fight(DamageSource::W03BossMain01);
    fight.BeginOfAttack();
    // The fall from 1 to 0.45 passes both 0.75 and 0.5, yet may bring two helpers and not four.
    // Reaching 0.25 then brings two more.
    fight.SetHealth(0.45f);
    fight.Wait(9);
    EXPECT_EQ(fight.Helpers().size(), 2u);
    fight.SetHealth(0.25f);
    fight.Wait(6);
    EXPECT_EQ(fight.Helpers().size(), 4u);
    // Fetched before the kill, since Helpers() leaves out the dead and at(0) would then throw.
    const Ref<Firearm> gun = fight.Helpers().at(0)->GetComponentInChildren<Firearm>();
    fight.boss->Body()->Kill({}, fight.hero);
    EXPECT_EQ(fight.Helpers().size(), 0u);

    gun->InitShoot(); // as the event of an attack that it had begun does
    fight.game.Frames(3);
    EXPECT_TRUE(FindAll<Ammo>().empty());
}

TEST(QueenHeartburn, SheNeverVomitsTwiceRunningAndBitesAHeroAtHerHead) {
    HiveMainFight fight(DamageSource::W03BossMain01);
    std::string last;
    for (int i = 0; i < 10; ++i) {
        const std::string attack = fight.BeginOfAttack();
        EXPECT_FALSE(attack == "StateVomiting" && last == attack);
        last = attack;
    }
    ASSERT_TRUE(fight.Reaches("StateInactive"));
    fight.hero->SetPosition(fight.boss->head->Position() - Vec3(0, 2));
    EXPECT_TRUE(fight.Reaches("StateAttackClose", 0.2f));
}

TEST(MaestroVex, HisColorsTakeTurnsAndHisLasersAlternateSides) {
    HiveMainFight fight(DamageSource::W03BossMain02);
    for (int i = 0; i < 3; ++i) ASSERT_EQ(fight.BeginOfAttack(), "StateShooting");
    ASSERT_EQ(fight.BeginOfAttack(), "StateLaserInitial");
    const std::vector<int> lasers = fight.boss->Body()->syncedRandomValues;
    ASSERT_EQ(lasers.size(), 10u);
    // Values below 3 are one side and the rest the other: 1, 4, 0 passes and 1, 2 fails. The first
    // six must all differ, and the seventh starts the same round again.
    for (size_t i = 1; i < lasers.size(); ++i) EXPECT_NE(lasers[i] < 3, lasers[i - 1] < 3);
    EXPECT_EQ(std::set(lasers.begin(), lasers.begin() + 6).size(), 6u);
    EXPECT_EQ(lasers[6], lasers[0]);

    fight.boss->Body()->syncedRandomValues = {99, -1}; // as a faulty host might send them
    for (int i = 0; i < 3; ++i) ASSERT_EQ(fight.BeginOfAttack(), "StateShooting2");
    EXPECT_EQ(fight.BeginOfAttack(), "StateShooting");
}

TEST(MaestroVex, HisShieldCutsTheLasersShortAndHoldsUntilTheLastDroneIsDead) {
    HiveMainFight fight(DamageSource::W03BossMain02);
    ASSERT_TRUE(fight.Reaches("StateLaserAttack"));
    fight.SetHealth(0.39f);
    ASSERT_TRUE(fight.Reaches("StateLowHealth", 5));
    ASSERT_TRUE(fight.Reaches("StateDroneShooting", 5));
    const std::vector<Ref<DamageableObjectEnemy>> drones = fight.Helpers();
    ASSERT_EQ(drones.size(), 6u);
    for (size_t dead = 0; dead < drones.size(); ++dead) {
        EXPECT_TRUE(fight.boss->Body()->isInvulnerable && !drones[dead]->isInvulnerable);
        // Each loss adds 0.3, from 1 with six drones to 2.5 with one left. The wait after each
        // kill gives the others time to speed up.
        EXPECT_NEAR(drones[dead]->GetComponent<CircularMovement>()->moveSpeed, 1 + 0.3f * float(dead), 0.01f);
        drones[dead]->Kill({}, fight.hero);
        fight.Wait(0.5f);
    }
    EXPECT_FALSE(fight.boss->Body()->isInvulnerable);
    EXPECT_TRUE(fight.Reaches("StateShooting3", 5));
}

TEST(EmperorPrism, HeAttacksFiveTimesInEachWayAndNoArmRepeatsItsLaser) {
    HiveMainFight fight(DamageSource::W03BossMain03);
    // Starting from zeros also demands that neither arm's first value is 0.
    std::vector<int> last{0, 0};
    for (const std::string phase : {"StateArmLaserAttack", "StateShooting", "StateLaserRotationAttack"})
        for (int i = 0; i < 5; ++i) {
            ASSERT_EQ(fight.BeginOfAttack(), phase);
            if (phase != "StateArmLaserAttack") continue;
            const std::vector<int>& types = fight.boss->Body()->syncedRandomValues;
            EXPECT_TRUE(types.at(0) != last[0] && types.at(1) != last[1]);
            last = types;
        }
    EXPECT_EQ(fight.BeginOfAttack(), "StateArmLaserAttack");
}
}
