/*
 * Checks what the death of an enemy sets off: statistics, combo, power charge, ink, lightning and
 * the repeat on a second device. The tests put an enemy ahead of the hero, strike it through Hit
 * or Kill without any weapon, and then read counters that outlive the enemy. Those counters are
 * shared, so a test sets them, or notes their value, before the blow. The two-device tests give a
 * second enemy the first one's ID and then run frames until the news has crossed.
 */
#include "combat/combo_system.h"
#include "common/object_pool.h"
#include "coop/two_devices.h"
#include "fight_test.h"
#include "hero/powers/super_power.h"
#include "ui/hud/health_bar.h"

namespace {
using Enemy = DamageableObjectEnemy;

class KillsTest : public FightTest {
protected:
    // Matches by the beginning of the name, so all variants of a prefab are counted together.
    static int Shown(std::string_view name) {
        return int(std::ranges::count_if(FindAll<PrefabInfo>(),
                                         [&](const Ref<PrefabInfo>& it) { return it->Name().starts_with(name); }));
    }
    // Devices share one room here, so a second enemy plays the first one's copy on the other device.
    static void LetStandIn(Enemy& copy, const Enemy& enemy) {
        TorvexMultiplayer::UpdateSyncedObject(copy, enemy.objectID);
    }
};

TEST_F(KillsTest, AVolleyKillsEachKindOfEnemyOnce) {
    int kills = 0;
    for (const char* kind : {"W01_Skeleton_01", "W01_Skeleton_03", "W02_Soldier_01", "W02_RocketSoldier_01",
                             "W03_Alien_01", "W03_Alien_02", "W02_WallTurret_Left"}) {
        SCOPED_TRACE(kind);
        const Ref<Enemy> enemy = PutAhead(kind, 14);
        game.Frames(3);
        Stat(StatsNames::EnemiesInRoom) = 5;
        Stat(StatsNames::DamageDealt) = Stat(StatsNames::InkDropped) = 0;
        SuperPower& power = *hero->superPowers.at(0);
        // Starting from zero makes a kill that charges twice visible as 2.
        power.availableUsages = power.chargingCounter = 0;
        const Ref<HealthBar> bar = enemy->healthBar;
        const int health = enemy->Health, numbers = Shown("HitNumber");

        // With 100 health, say, each pellet does 99: the first leaves 1, the second kills, and the
        // last two meet a dead enemy. Hence two new numbers, and a damage total of 100 rather than
        // 396.
        for (int pellet = 0; pellet < 4; ++pellet)
            enemy->Hit(health - 1, {20, 0}, {.source = DamageSource::Player}, enemy->BodyCenter(), hero, 1);
        enemy->Kill({0, 1}, hero); // and a stomp in the same moment
        EXPECT_EQ(Shown("HitNumber"), numbers + 2);
        // The combo isn't reset between kinds, so it has to climb from 1 to 7 over the loop.
        EXPECT_EQ(hero->comboSystem->actualCombo, ++kills);
        EXPECT_EQ(power.chargingCounter, 1);
        EXPECT_EQ(Stat(StatsNames::EnemiesInRoom), 4);
        EXPECT_EQ(Stat(StatsNames::DamageDealt), health);
        EXPECT_NEAR(Stat(StatsNames::InkDropped), 30 * hero->comboSystem->getInkMultiplier(), 1);
        game.Seconds(0.15f);
        EXPECT_TRUE(enemy == nullptr && bar == nullptr);
    }
}

TEST_F(KillsTest, ThePagesSummaryCountsNoCrates) {
    Stat(StatsNames::OnPageEnemiesKilled) = Stat(StatsNames::OnPageEnemiesMet) = 0;
    for (const DamageSource kind : {DamageSource::Skeleton01, DamageSource::W02GrenadeBox}) {
        const Ref<Enemy> thing = PutAhead("GroundEnemy", 8);
        // Set before the first frames, so that the enemy lives through them as the kind it stands
        // for.
        thing->damageInfo.source = kind;
        game.Frames(3);
        thing->Kill({}, hero);
    }
    // Both kills feed the combo, but the box is left out of the page's two counts.
    EXPECT_EQ(hero->comboSystem->actualCombo, 2);
    EXPECT_EQ(Stat(StatsNames::OnPageEnemiesKilled), 1);
    EXPECT_EQ(Stat(StatsNames::OnPageEnemiesMet), 1);
}

TEST_F(KillsTest, LightningComesAlsoOfItemsThatAddUpToAnUnusualStrength) {
    Item(Modifier::ElectricShockOnDeath) = 200;
    Item(Modifier::DarkEnergyShockOnDeath) = 2;
    const Ref<Enemy> enemy = PutAhead("GroundEnemy", 8);
    game.Frames(1);
    // The damage is Normal, so the lightning has to come from the two items.
    enemy->Hit(1000, {}, {.type = DamageType::Normal}, {}, hero, 1);
    EXPECT_EQ(Shown("ElectricSpawnedObject_0100"), 1);
    EXPECT_EQ(Shown("DarkEnerySpawnedObject_02"), 1);
}

TEST_F(KillsTest, AKillOnEitherDeviceIsRepeatedOnTheOtherAndTheEchoDies) {
    const Ref<Enemy> pairs[2][2] = {{PutAhead("GroundEnemy", 8), PutAhead("GroundEnemy", 11)},
                                    {PutAhead("GroundEnemy", -8), PutAhead("GroundEnemy", -11)}};
    game.Frames(1);
    TwoDevices two;
    for (const bool byHost : {true, false}) {
        // The bool is the index: the host's round takes the pair behind the hero, the client's the
        // pair ahead.
        const auto& [enemy, copy] = pairs[byHost];
        const int before = Stat(StatsNames::MeleeKills);
        (byHost ? two.host : two.client).Use();
        enemy->Hit(1000, {3, -4}, {.weaponType = WeaponType::Melee, .isCritical = true}, {}, hero, 1);
        // Joined after the hit but before the frames that carry the news, so that the copy is
        // known by the time it arrives.
        LetStandIn(*copy, *enemy);
        two.Frames(12);
        EXPECT_TRUE(copy->isDead && copy->lastDamageInfo.isCritical);
        EXPECT_EQ(Vec2(copy->destructionVelocity), Vec2(3, -4));
        EXPECT_EQ(Stat(StatsNames::MeleeKills), before + 2); // once on each
        // A copy that reported its own death would leave something here to send back.
        EXPECT_EQ(two.host.Take() + two.client.Take(), "");
    }
}

TEST_F(KillsTest, TheHostsEliteIsOneOnTheClientToo) {
    const Ref<Enemy> copy = PutAhead("W02_Soldier_01", 8);
    game.Frames(1);
    TwoDevices two;
    two.host.Use();
    const Ref<Enemy> enemy = PutAhead("W02_Soldier_01", 11);
    enemy->isElite = true;
    // Called by hand so that the elite flag takes effect at once. The copy has already started as
    // a plain soldier, so its 450 health must come from the host.
    enemy->Start();
    LetStandIn(*copy, *enemy);
    two.Frames(6);
    EXPECT_TRUE(copy->isElite && copy->eliteEnemyBackground && !copy->canPlayerStomp);
    EXPECT_EQ(copy->Health, 450);
    EXPECT_EQ(enemy->Health, 450);
}
}
