/*
 * Places hive enemies and hazards near the hero, lets game time run, and checks health, positions
 * and object counts. Each step is timed: game.Until returns whether its condition came true within
 * the given seconds, so an expected false means that nothing happened for that long. Health is
 * sampled just before the moment that matters, and other sources of harm are removed first, so a
 * drop can be put down to the thing under test. Tests about counts or timing make the hero
 * invulnerable instead. Loops over names or flags reuse one room, so they remove or wait out what
 * the previous round left.
 */
#include "../machines/machine_test.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/spawn_object_on_collision.h"
#include "common/current.h"
#include "coop/messages/enemy_messages.h"
#include "enemies/parts/auto_healing_damagable_object_coroutine.h"
#include "enemies/parts/invisible_object.h"
#include "enemies/shooters/auto_shooting_coroutine.h"
#include "enemies/spawning/spawn_counted_on_scene.h"
#include "engine/scenes/scene.h"
#include "hazards/traps/w03_laser_explosion.h"

namespace {
using HiveCastTest = MachineTest;

TEST_F(HiveCastTest, TheEldersSnareHurtsOnceWhoStaysAndSparesWhoLeaves) {
    Put("W03_AlienElder_01", {10, 0});
    // The third round repeats the first, so a cast that follows a miss is covered too.
    for (const bool stays : {true, false, true}) {
        const int health = Health();
        Ref<SceneObject> snare;
        ASSERT_TRUE(game.Until([&] { return bool(snare = FindObject("ElderSnare(Clone)")); }, 4));
        EXPECT_LT((snare->Position() - hero->playerCenter->Position()).Length(), 0.2f);
        game.Seconds(0.6f);
        // For the first 0.6 seconds the snare only warns. The hero steps aside after this check,
        // which proves that leaving late still spares him.
        EXPECT_EQ(Health(), health);
        if (!stays) hero->SetPosition(hero->Position() + Vec3(3, 0));
        // Health is compared once the snare has gone inactive, so a hit at any moment of its life
        // counts.
        ASSERT_TRUE(game.Until([&] { return !snare->IsActive(); }, 1));
        EXPECT_EQ(Health() < health, stays);
    }
}

TEST_F(HiveCastTest, WhereAPipersSeedHitsAWallBeamsSpareWhoRunsAtOnce) {
    const Vec3 home = hero->Position();
    // The wall stands 8 to the hero's left and the piper 8 to his right, so the seed has to cross
    // the hero before it hits. The block is centred on the given point: it reaches from 2 below
    // the hero's position to 10 above.
    PutBlock(Vec2(home) + Vec2{-8, 4}, {1, 12}, "Default", "Collision");
    for (const bool runs : {false, true}) {
        Stand(home);
        const auto piper = Put("W03_Alien_02", {8, 0});
        ASSERT_TRUE(game.Until([] { return bool(FindObject("PiperSeed(Clone)")); }, 4));
        game.Seconds(0.2f);
        EXPECT_EQ(FindAll<SpawnObjectOnCollision>().size(), 1u) << "plain beads follow the seed";
        // With the piper gone and the flying beads cleared below, only the fan can still take
        // health after the sample.
        Remove(piper);
        Ref<W03LaserExplosion> fan; // behind the hero, through whom the seed has flown
        ASSERT_TRUE(game.Until([&] { return bool(fan = FindFirst<W03LaserExplosion>()); }, 3));
        CurrentRoom()->RemoveAmmo();
        const int health = Health();
        Stand({fan->Position().x + 0.6f, home.y}); // for so long that he has seen the threads
        if (runs) game.Hold("Horizontal");
        game.Seconds(0.6f);
        EXPECT_EQ(Health(), health);
        // The beams must be over before the comparison. The run key is held until then, so the
        // hero doesn't stop inside the fan.
        ASSERT_TRUE(game.Until([&] { return !fan; }, 2));
        game.Release("Horizontal");
        EXPECT_EQ(Health() < health, !runs);
    }
}

TEST_F(HiveCastTest, ManySeedsDoNotFillTheRoomWithBeams) {
    hero->isInvulnerable = true;
    // The seeds start 4, 6, 8, 10 and 12 to the right, at one height and one speed, so over level
    // ground they land nearly together.
    for (int i = 0; i < 5; ++i)
        game.Put<Body>("PiperSeed", Vec2(hero->Position()) + Vec2{4 + 2.f * float(i), 4})->velocity = {0, -20};
    ASSERT_TRUE(game.Until([] { return bool(FindFirst<W03LaserExplosion>()); }, 1));
    game.Seconds(0.2f);
    const std::vector<Ref<W03LaserExplosion>> fans = FindAll<W03LaserExplosion>();
    // Five seeds leave three fans, so the number of fans in the room is capped.
    EXPECT_EQ(fans.size(), 3u);
    ASSERT_EQ(fans[0]->directions.size(), 2u);
    // Beams that mirror each other about the vertical have opposite x parts, such as 0.5 and -0.5.
    // A lean turns these into, say, 0.6 and -0.4, and the difference of 0.2 exceeds the tolerance.
    EXPECT_NEAR(fans[0]->directions[0].x, -fans[0]->directions[1].x, 0.05f) << "it leans to one side";
}

TEST_F(HiveCastTest, AMutantWaitsUntilTheHeroIsBelowItWithNothingBetween) {
    for (const char* name : {"W03_MutTop_01", "W03_MutTop_02"}) {
        Stand(At("SpawnPoint_01"));
        const auto mutant = PutAhead(name, 6);
        game.Seconds(1);
        EXPECT_GT(mutant->Position().y, Feet() + 6);
        // The roof hangs 3 below the mutant. The hero is then moved right under both, so only the
        // roof keeps the mutant hidden and its collider off.
        const auto roof = PutBlock(Vec2(mutant->Position()) - Vec2{0, 3}, {4, 0.5f});
        hero->SetPosition(hero->Position() + Vec3(6, 0));
        game.Seconds(1);
        EXPECT_TRUE(mutant->GetComponent<InvisibleObject>()->isHidden);
        EXPECT_FALSE(mutant->GetComponent<Collider>()->IsEnabled());

        const int health = Health();
        DestroyNow(roof);
        // No harm in the first second and harm within the next 1.5 means that the hit falls
        // between 1 and 2.5 seconds after the roof has gone.
        EXPECT_FALSE(game.Until([&] { return Health() < health; }, 1));
        EXPECT_TRUE(game.Until([&] { return Health() < health; }, 1.5f));
        EXPECT_TRUE(mutant->GetComponent<Collider>()->IsEnabled());
        Remove(mutant);
        game.Seconds(2);
    }
}

TEST_F(HiveCastTest, WhatWaitsForAHeroWaitsForTheLastOneToo) {
    const Ref<PlatformerCharacter2D> second = LetFriendJoin();
    const Vec3 home = hero->Position();
    // The first hero dies before the mutant and the crumbling floor are placed, so both can react
    // only to the friend.
    GameMaster::gm->KillPlayer(hero);
    game.Seconds(2);
    const auto mutant = game.Put<InvisibleObject>("W03_MutTop_01", Vec2(home) + Vec2{6, 0});
    game.Frames(3);
    second->SetPosition(home + Vec3(6, 0));
    EXPECT_TRUE(game.Until([&] { return !mutant->isHidden; }, 1));

    game.Put("HiveCrumble", Vec2(home) + Vec2{-6, 5});
    // He is put just above the floor piece, which is 5 up. He can get below a height of 1 only if
    // it gives way.
    second->SetPosition(home + Vec3(-6, 5.2f));
    EXPECT_TRUE(game.Until([&] { return second->Position().y < home.y + 1; }, 4)) << "it goes away under him";
}

TEST_F(HiveCastTest, ADrippersSplashReachesFarAndHitsOnItsHeadHastenIt) {
    const auto mutant = PutAhead("W03_MutTop_02", 0);
    const auto gun = mutant->GetComponentInChildren<Firearm>();
    game.Seconds(0.3f);
    // The mutant was placed right at the hero, who is now 8 away, so it is the width of the splash
    // that has to reach him.
    hero->SetPosition(hero->Position() + Vec3(8, 0));
    const int health = Health();
    ASSERT_TRUE(game.Until([&] { return gun->didFireLastFrame; }, 2));
    for (int i = 0; i < 4; ++i)
        game.Put("HeroBullet", Vec2(mutant->Object().FindChild("SoreSpot")->Position()) - Vec2{0, 0.3f});
    // These frames let the bullets strike and also take the game past the shot awaited above.
    // Otherwise the next condition could be met by that same shot.
    game.Frames(2);
    EXPECT_TRUE(game.Until([&] { return gun->didFireLastFrame; }, 1));
    ASSERT_TRUE(game.Until([&] { return Health() < health; }, 1.5f));
    EXPECT_EQ(hero->lastReceivedDamageInfo.source, DamageSource::W03TopMutant02);
}

TEST_F(HiveCastTest, AMoundBreedsUntilTheRoomIsFullAndOnceMoreWhenItDies) {
    hero->isInvulnerable = true;
    // In a room of one cell, the four counted objects made below are enough to stop the breeding.
    World::FindInstance()->currentLevel->gridSize = {1, 1};
    // The mound is an enemy itself, so a count of 1 means that it is alone. The bare counted
    // objects don't add to this number.
    const auto enemies = [] { return int(FindAll<DamageableObjectEnemy>().size()); };
    const auto mound = PutAhead("W03_Spawner", 20);
    ASSERT_TRUE(game.Until([&] { return SpawnCountedOnScene::ActiveCount() == 1; }, 5));
    for (const auto& gnat : FindAll<SpawnCountedOnScene>()) Remove(gnat);
    for (int i = 0; i < 4; ++i) SceneObject::Make("Counted")->AddComponent<SpawnCountedOnScene>();
    EXPECT_FALSE(game.Until([&] { return enemies() > 1; }, 5));

    RandomSpawnMessage message;
    message.objectID = mound->objectID;
    // An index of -1 must spawn nothing, while index 0 spawns even though the room is full: the
    // message carries a choice already made.
    message.chosenTemplateIdx = -1;
    message.Process();
    EXPECT_FALSE(game.Until([&] { return enemies() > 1; }, 1.1f));
    message.chosenTemplateIdx = 0;
    message.Process();
    EXPECT_TRUE(game.Until([&] { return enemies() > 1; }, 1));

    Hit(mound, 1000);
    ASSERT_TRUE(game.Until([&] { return !mound; }, 1));
    // The mound no longer counts here. One enemy can be the one from the message, so the second
    // must have come from the mound's death.
    EXPECT_GE(enemies(), 2);
}

TEST_F(HiveCastTest, GnatsAllAroundTheHeroDoNotKeepEachOtherFromHim) {
    hero->isInvulnerable = true;
    for (const Vec2 offset : {Vec2{5.9f, -1}, {2, 5}, {-6.1f, 4.7f}, {-2.1f, -1}})
        game.Put("W03_SpawnerWasp_01", Vec2(hero->Position()) + offset);
    // A gnat that was held back by the others would still be in the room after 20 seconds.
    EXPECT_TRUE(game.Until([] { return FindAll<SpawnCountedOnScene>().empty(); }, 20));
}

TEST_F(HiveCastTest, TimedBurstsFanTowardTheHeroAndGoOnAfterTheRoomWasLeft) {
    hero->isInvulnerable = true;
    const auto totem = SceneObject::Make("Totem")->AddComponent<AutoShootingCoroutine>();
    totem->SetPosition(hero->playerCenter->Position() - Vec3(15, 0));
    totem->shootingPoint = totem->Object();
    totem->ammo = Templates::Find("BileBead");
    totem->autoStart = totem->isAiming = true;
    totem->numProjectiles = 2;
    totem->angleRandom = 0;
    // With the delay set to this factor, shooting must begin between 0.9 and 1.1 seconds, as if
    // the delay were divided by the factor.
    totem->startDelay = GameMaster::EnemiesGlobalDangerFactor;
    totem->damageInfo.source = DamageSource::BossShamanBlue;
    EXPECT_FALSE(game.Until([&] { return totem->hasBeenStarted; }, 0.9f));
    ASSERT_TRUE(game.Until([&] { return totem->hasBeenStarted; }, 0.2f));
    ASSERT_EQ(FindAll<Ammo>().size(), 2u);
    for (const Ref<Ammo>& shot : FindAll<Ammo>()) {
        // The totem is level with the hero's centre, so straight at him is 0 degrees. The two
        // shots leave at 30 and -30, and the absolute value covers both.
        EXPECT_NEAR(std::abs(shot->GetComponent<Body>()->velocity.Angle()), 30, 0.5f);
        EXPECT_EQ(shot->damageInfo.source, DamageSource::BossShamanBlue);
    }
    // Switching the object off and on stands for leaving the room and coming back. The old shots
    // are then cleared, so the two that are counted must be new.
    totem->Object().SetActive(false);
    totem->Object().SetActive(true);
    World::FindInstance()->currentLevel->RemoveAmmo();
    EXPECT_TRUE(game.Until([] { return FindAll<Ammo>().size() == 2u; }, 3));
}

TEST_F(HiveCastTest, HealingComesInPortionsUpToFullHealth) {
    const auto enemy = PutEnemy(9, 100);
    game.Frames(2);
    enemy->Health = enemy->initialHealth - 7;
    const auto healer = enemy->Object().AddComponent<AutoHealingDamagableObjectCoroutine>();
    healer->damageableObjectToBeHealed = enemy;
    healer->healthValue = 5;
    healer->timeBetweenHeal = 1;
    game.Seconds(0.9f);
    // The first portion has come before the first second is over: -7 + 5 = -2. The second would
    // give +3 and is cut off at full health.
    EXPECT_EQ(enemy->Health, enemy->initialHealth - 2);
    game.Seconds(0.2f);
    EXPECT_EQ(enemy->Health, enemy->initialHealth);
}
}
