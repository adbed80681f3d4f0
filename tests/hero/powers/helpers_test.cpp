/*
 * Sends out turrets and drones and checks whom they shoot at, how long they stay and what takes
 * them away. A test gives a hero the power, starts it towards a point and lets game time pass,
 * since a turret's pack has to fly and land first. Each helper in the scene is found by its
 * TargetEnemies component, so counting those tells how many there are.
 */
#include "combat/projectiles/ammo.h"
#include "hero/powers/auto_helpers.h"
#include "hero/powers/powers_test.h"
#include "hero/powers/target_enemies.h"

namespace {
size_t Helpers() {
    return FindAll<TargetEnemies>().size();
}
}

TEST_F(PowersTest, ATurretShootsTheNearestUntilItsTimeIsUp) {
    const Ref<AutoTurretPower> power = Give<AutoTurretPower>("AutoTurretPower");
    power->duration = 2;
    // Makes two usages. The first Use spends one, the second is refused while the pack is in the
    // air, so 1 is left.
    power->AddUsage(1);
    const auto near = PutEnemy(-6), far = PutEnemy(16);
    Use(power, {4, -2});
    Use(power);
    EXPECT_EQ(power->availableUsages, 1) << "the pack still flies";
    game.Seconds(1.8f);
    EXPECT_EQ(Helpers(), 1u);
    // At least six hits in under 1.8 seconds, all on the nearer enemy; the farther one keeps its
    // full 1000.
    EXPECT_LE(near->Health, 1000 - 6 * power->turretDamage);
    EXPECT_EQ(near->lastDamageInfo.weaponType, WeaponType::Turret);
    // The turret's hits are credited to the hero who threw it.
    EXPECT_EQ(near->lastDamageSourcePlatformerCharacter2D, hero);
    EXPECT_EQ(far->Health, 1000);
    game.Seconds(0.5f);
    EXPECT_EQ(Helpers(), 0u);
}

TEST_F(PowersTest, ATurretGoesOnToTheNextWhenOneIsDeadOrCannotBeHurt) {
    const auto safe = PutEnemy(7), weak = PutEnemy(-3, 10), next = PutEnemy(16);
    // This one stays in the scene unhurt, so a turret that went by distance alone could stick to
    // it.
    safe->isInvulnerable = true;
    const Ref<AutoTurretPower> power = Give<AutoTurretPower>("AutoTurretPower");
    Use(power, {4, -2});
    ASSERT_TRUE(game.Until([&] { return weak->isDead; }, 2));
    // With the collider back on, only being dead can rule the body out as a target.
    weak->GetComponent<Collider>()->SetEnabled(true); // as a body that stays lying
    game.Frames(2);
    EXPECT_EQ(FindFirst<TargetEnemies>()->target, next->GetComponent<Collider>());
}

TEST_F(PowersTest, APackThatLeavesTheRoomDoesNotBlockTheNext) {
    const Ref<AutoTurretPower> power = Give<AutoTurretPower>("AutoTurretPower");
    // Three usages in all: two for the packs that get lost and one for the pack that lands.
    power->AddUsage(2);
    for (int lost = 0; lost < 2; ++lost) {
        Use(power);
        power->autoTurretPack->GetComponent<Collider>()->SetEnabled(false); // as if through an opening
        game.Seconds(2.5f);
        // A lost pack is still out after 2.5 s and is given up before 3.1 s; from then on the next
        // Use is accepted.
        EXPECT_TRUE(power->autoTurretPack->IsActive());
        game.Seconds(0.6f);
    }
    EXPECT_EQ(Helpers(), 0u);
    // The same pack object is thrown again, so its collider has to be restored before it can land.
    power->autoTurretPack->GetComponent<Collider>()->SetEnabled(true);
    Use(power, {4, -2});
    game.Seconds(0.5f);
    EXPECT_EQ(Helpers(), 1u);
}

TEST_F(PowersTest, WhoLeavesTheGameTakesTheHelperAlong) {
    for (const char* item : {"AutoTurretPower", "AutoDronePower"}) {
        const Hero second = Join();
        Give(item, second);
        Use(second->superPowers.at(0), {4, -2});
        game.Seconds(0.5f);
        ASSERT_EQ(Helpers(), 1u) << item;
        GameMaster::SetCoopActive(false, {}, false);
        game.Frames(2);
        EXPECT_EQ(Helpers(), 0u) << item;
    }
}

TEST_F(PowersTest, EachHeroHasOneTurret) {
    const Hero second = Join();
    const auto own = Give<AutoTurretPower>("AutoTurretPower"), other = Give<AutoTurretPower>("AutoTurretPower", second);
    Use(own, {4, -2});
    Use(other, {-4, -2});
    game.Seconds(0.5f);
    // Gives back the usage, so that the second throw is not refused for want of one. It replaces
    // the hero's first turret: two remain, not three.
    own->Refresh();
    Use(own, {2, -2});
    game.Seconds(0.5f);
    const auto turrets = FindAll<TargetEnemies>();
    ASSERT_EQ(turrets.size(), 2u);
    EXPECT_NE(turrets[0]->sourcePlayer, turrets[1]->sourcePlayer);
}

TEST_F(PowersTest, ATurretStaysWhereItLandsOnASlope) {
    Enter("Slopes");
    Use(Give<AutoTurretPower>("AutoTurretPower"), {6, 1});
    game.Seconds(1);
    const TargetEnemies& turret = *game.The<TargetEnemies>();
    const Vec3 place = turret.Position();
    // More than a unit above the hero's feet, so it lies on the slope and not on the level floor.
    ASSERT_GT(place.y, Feet() + 1);
    game.Seconds(1);
    EXPECT_LT((turret.Position() - place).Length(), 0.05f);
}

TEST_F(PowersTest, TheDroneAimsAlikeToBothSides) {
    const Ref<AutoDronePower> power = Give<AutoDronePower>("AutoDronePower");
    Use(power);
    game.Seconds(2);
    const TargetEnemies& drone = *power->drone->GetComponent<TargetEnemies>();
    for (const float height : {-3.f, 4.f})
        for (const float side : {-1.f, 1.f}) {
            const Vec2 way{7 * side, height};
            const auto enemy = PutEnemy(0);
            // Placed relative to the drone, wherever it hovers: 7 to either side, and 3 below or 4
            // above.
            enemy->SetPosition(Vec2(drone.Position()) + way);
            game.Seconds(0.8f);
            EXPECT_LT(enemy->Health, 1000);
            const Vec2 barrel = drone.firearm->Object().World().xAxis;
            // The dot product of two unit vectors is the cosine of the angle between them; above
            // 0.999 the barrel is less than about 2.6 degrees off.
            EXPECT_GT(barrel.Unit().Dot(Vec2(enemy->Position() - drone.firearm->Position()).Unit()), 0.999f)
                << way.x << ' ' << way.y;
            Destroy(enemy->Object());
        }
}

TEST_F(PowersTest, TheDroneFollowsAndIsUsedAgain) {
    const Ref<AutoDronePower> power = Give<AutoDronePower>("AutoDronePower");
    power->duration = 3;
    Item(Modifier::IgniteAutoHelperBullets) = Item(Modifier::PoisionAutoHelperBullets) = 1;
    Use(power);
    const Ref<SceneObject> drone = power->drone;
    EXPECT_EQ(drone->GetComponentInChildren<Firearm>()->gunLightColor,
              hero->playerWeaponController->ammoModifierColors.at(3));
    game.Hold("Horizontal");
    game.Seconds(1);
    game.Release("Horizontal");
    game.Seconds(1.8f);
    // 2.8 of the 3 seconds are over, and the drone has kept up with the run. At 3.1 it is switched
    // off but not destroyed, so the next use can bring back the same object.
    EXPECT_LT((drone->Position() - hero->Object().FindChild("DronePosition")->Position()).Length(), 1);
    game.Seconds(0.3f);
    EXPECT_FALSE(drone->IsActive());
    power->Refresh();
    Use(power);
    game.Seconds(2);
    EXPECT_TRUE(drone->IsActive());
    Give("IceBlastPower");
    // Another power does destroy the drone, which empties the reference.
    EXPECT_FALSE(drone);
}

TEST_F(PowersTest, HelpersShootDownShotsFirstButOnlyInAFight) {
    const Ref<AutoDronePower> power = Give<AutoDronePower>("AutoDronePower");
    Use(power);
    const Ref<Ammo> shot = game.Put<Ammo>("EnemyBullet", Vec2(hero->Position()) + Vec2(-9, 5));
    shot->isDestroyable = true;
    game.Seconds(1);
    // With no enemy about, the drone leaves even a destroyable shot alone. Once one appears the
    // shot goes first, and the enemy is still unhurt at that moment.
    ASSERT_TRUE(shot);
    const auto enemy = PutEnemy(4);
    EXPECT_TRUE(game.Until([&] { return !shot; }, 1));
    EXPECT_EQ(enemy->Health, 1000);
}
