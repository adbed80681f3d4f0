/*
 * Fires projectiles at walls, enemies and the hero and checks where they end, how much health they
 * take, what they leave behind and whether a reused one acts like a new one. The usual path is to
 * place the obstacles, run a frame so that they can be hit, launch, run until the shot ends or
 * time is up, and then read health, place or pooled effects. Cases in one test share the room, the
 * pool and the item counts, so the loops clear shots, enemies and items where the next case would
 * feel them. Where chance plays a part, the random generator is seeded first, so that flights can
 * be compared.
 */
#include "combat/beams/damage_nearby_enemies.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/destroyable_boss_ammo.h"
#include "combat/projectiles/sinusoid_velocity_modifier.h"
#include "combat/projectiles/spawn_object_on_collision.h"
#include "common/search.h"
#include "core/run/run_life_cycle.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/input/scripted_input.h"
#include "hazards/traps/poisontrap.h"
#include "hazards/traps/w03_laser_explosion.h"
#include "projectile_bench.h"

namespace {
class ProjectileTest : public ProjectileBench {};

struct Kind {
    const char* name;
    WeaponType weapon;
};
// Tests pick entries by index, such as kKinds[3] for the grenade, so an entry put in before the
// end would silently change what they fire.
constexpr Kind kKinds[] = {{"RevolverBullet", WeaponType::Revolver}, {"BazookaRocket", WeaponType::Bazooka},
                           {"CrossbowBolt", WeaponType::Crossbow},   {"LaunchedGrenade", WeaponType::GrenadeLauncher},
                           {"SawBlade", WeaponType::Sawgun},         {"AcidGlob", WeaponType::AcidGun},
                           {"IceShard", WeaponType::IceGun},         {"SwarmRocket", WeaponType::SfGun},
                           {"HungrySkull", WeaponType::SoulGun}};

// At 15 frames a second a shot with speed 3000 covers 200 units in one frame, while the wall is
// 0.1 thick. A check of end positions alone would miss both obstacles.
TEST_F(ProjectileTest, NoneGoesThroughAWallOrAnEnemyAtAnySpeedOrFrameRate) {
    Wall({3, 0}, {0.1f, 14});
    const Ref<DamageableObjectEnemy> enemy = Target({-3, 0}, 1000000);
    for (const float rate : {15.f, 60.f, 240.f}) {
        // These frames also give the new enemy the first frame it needs before it can be hit.
        for (int i = 0; i < 3; ++i) Engine::Frame(1 / rate);
        for (const float speed : {25.f, 200.f, 3000.f})
            for (const Kind& kind : kKinds) {
                SCOPED_TRACE(Join(kind.name, " at ", speed, ", ", rate, " frames a second"));
                // One enemy takes the hits of 81 launches (three rates, three speeds, nine kinds),
                // so its health is filled up before each.
                enemy->Health = 1000000;
                const Ref<Ammo> atWall = Launch(kind.name, {2, 0}, {speed, 0}, kind.weapon);
                const Ref<Ammo> atEnemy = Launch(kind.name, {-2, 0}, {-speed, 0}, kind.weapon);
                // Long enough for 1.6 units of flight and one frame more; the wall is 0.95 units
                // away. At speed 25 and 60 frames a second the limit is about 0.081 s, which makes
                // five frames.
                for (float time = 0; time < 1.6f / speed + 1 / rate; time += 1 / rate) Engine::Frame(1 / rate);
                EXPECT_GT(atWall->numCollisions, 0);
                EXPECT_LT(Where(*atWall).x, 3);
                EXPECT_TRUE(std::ranges::count(atEnemy->hitEnemies, enemy));
                ClearAllShots();
            }
    }
}

TEST_F(ProjectileTest, LeftAndRightAreMirrored) {
    Wall({0, -4}, {30, 1});
    for (const float side : {-1.f, 1.f}) Wall({side * 12, 0}, {1, 16});
    for (const Kind& kind : kKinds)
        for (const Vec2 velocity : {Vec2{24, 3}, Vec2{18, -18}}) {
            struct Outcome {
                Vec2 place;
                int health;
            } outcomes[2];
            for (const int side : {0, 1}) {
                const Vec2 mirror{side ? -1.f : 1.f, 1};
                const Ref<DamageableObjectEnemy> enemy = Target(Vec2{5, 2} * mirror);
                game.Frames(1);
                // The same seed for both sides gives them the same draws, so a difference can come
                // only from the direction.
                SeedRandom(7);
                const Ref<Ammo> shot = Launch(kind.name, {}, velocity * mirror, kind.weapon);
                if (const auto blast = shot->GetComponent<Explosion>()) blast->cluster = false; // they go by chance
                Ends(shot, 0.4f);
                // Multiplying by the mirror again folds the left flight onto the right one: an end
                // at {-5, 2} becomes {5, 2}. A shot still in flight after 0.4 s is compared in the
                // same way.
                outcomes[side] = {Where(*shot) * mirror, enemy->Health};
                ClearAllShots();
                DestroyNow(Ref<SceneObject>(enemy->Object()));
            }
            EXPECT_NEAR((outcomes[0].place - outcomes[1].place).Length(), 0, 0.05f) << kind.name;
            EXPECT_EQ(outcomes[0].health, outcomes[1].health) << kind.name;
        }
}

TEST_F(ProjectileTest, OneThatWasUsedAThousandTimesFliesAndHurtsLikeANewOne) {
    origin.x += 12; // out of the hero's way
    const Kind kinds[] = {kKinds[1], kKinds[2], kKinds[8]};
    auto fly = [&](const Kind& kind) {
        const Ref<DamageableObjectEnemy> enemy = Target({5, 0});
        game.Frames(1);
        SeedRandom(3);
        const Ref<Ammo> shot = Launch(kind.name, {}, {20, 1}, kind.weapon);
        Ends(shot, 0.35f);
        shot->DestroyMe();
        // The pointer is part of the outcome, so the later comparison also demands that the pool
        // hands back the very same object. Places are rounded to hundredths of a unit, which
        // leaves room for tiny float differences.
        const auto outcome = std::tuple(shot.Get(), Round(Where(*shot).x * 100), Round(Where(*shot).y * 100),
                                        enemy->Health, enemy->isBurning, enemy->isFrozen, shot->Object().LocalScale().x,
                                        DestroyableBossAmmo::IsOn(shot->Object()));
        DestroyNow(Ref<SceneObject>(enemy->Object()));
        return outcome;
    };
    for (const Kind& kind : kinds) {
        const auto fresh = fly(kind);
        const Ref<DamageableObjectEnemy> victim = Target({-5, 0});
        victim->Object().name = "TankBackCollider";
        victim->isInvulnerable = true;
        game.Frames(1);
        // From here each use changes what a shot can carry over: the items for fire and bouncing,
        // the critical and held states, the boss mark, the super grenade and the wave. If reuse
        // failed to reset one of them, the second measured flight could differ from the first.
        Item(Modifier::IgnitePotion) = Item(Modifier::RichochetBullets) = 3;
        for (int use = 0; use < 1000; ++use) {
            const Ref<Ammo> shot = Launch(kind.name, {-4.5f, 0}, {-30, 9}, kind.weapon);
            shot->isCritical = shot->pausedVelocity = true;
            DestroyableBossAmmo::Mark(shot->Object(), true);
            if (const Ref<Explosion> blast = shot->GetComponent<Explosion>()) blast->superGrenade = true;
            if (const auto wave = shot->GetComponent<SinusoidVelocityModifier>()) wave->Initialize();
            // The hit is delivered by hand, so a thousand uses need no frames and no flight.
            shot->TriggerEntered(victim->GetComponent<Collider>());
            shot->DestroyMe();
            // As no frame runs in this loop, effects get no time to end and would pile up. The
            // pool keeps a container for each sort of object, hence the two levels.
            ObjectPool::Get()->Object().EachChild([](SceneObject& container) { // the effects, too
                container.EachChild([](SceneObject& instance) { instance.SetActive(false); });
            });
        }
        // The first measured flight had no items, so they must be gone before the second.
        Item(Modifier::IgnitePotion) = Item(Modifier::RichochetBullets) = 0;
        DestroyNow(Ref<SceneObject>(victim->Object()));
        EXPECT_EQ(fly(kind), fresh) << kind.name;
    }
}

TEST_F(ProjectileTest, WhatGoesThroughARowOfEnemiesLeavesInThem) {
    struct {
        Kind kind;
        bool pierces;
        int health;
        // A piercing bullet halves its damage with each enemy (40, 20, 10), a blade keeps it (40,
        // 40, 40) and a skull doubles it (40, 80, 160). In the fourth case the blade kills the
        // first enemy, which has just 40 health, goes on, and ends in the second, so the third
        // loses nothing.
        std::array<int, 3> lost;
    } cases[] = {
        {{"RevolverBullet", WeaponType::Revolver}, false, 1000, {40, 0, 0}},
        {{"RevolverBullet", WeaponType::Revolver}, true, 1000, {40, 20, 10}},
        {{"SawBlade", WeaponType::Sawgun}, true, 1000, {40, 40, 40}},
        {{"SawBlade", WeaponType::Sawgun}, false, 40, {40, 40, 0}}, // on through the first, which dies
        {{"HungrySkull", WeaponType::SoulGun}, true, 1000, {40, 80, 160}},
    };
    for (const auto& c : cases) {
        const Ref<DamageableObjectEnemy> row[] = {Target({2, 0}, c.health), Target({4, 0}), Target({6, 0})};
        // The shot meets this collider after it has already hit the same enemy. If that counted
        // again, the first enemy would lose 80 to a piercing blade and not 40.
        row[0]->Object().AddComponent<CircleCollider>()->offset = {0.6f, 0}; // met a second time
        game.Frames(1);
        const Ref<Ammo> shot = Launch(c.kind.name, {}, {30, 0}, c.kind.weapon);
        shot->hitDamage = 40;
        shot->isPiercing = c.pierces;
        Ends(shot, 0.3f);
        for (size_t i = 0; i < 3; ++i) {
            EXPECT_EQ(row[i]->initialHealth - row[i]->Health, c.lost[i]) << c.kind.name << " in number " << i;
            Destroy(row[i]->Object());
        }
        ClearAllShots();
    }
}

TEST_F(ProjectileTest, TheDrumAtATanksBackTakesDoubleDamage) {
    const Ref<SceneObject> tank = game.Put("W02_Tank_01", origin);
    game.Frames(2);
    const auto model = tank->GetComponentInChildren<DamageableObjectEnemy>();
    const Vec2 drum = Vec2(CommonTools::FindInHierarchy(tank, "TankBackCollider")->Position()) - origin;
    for (const bool isFromBehind : {true, false}) {
        const int before = model->Health;
        // The shot starts five units out, on the drum's side or on the opposite one, and flies
        // back towards the middle at 60. With the drum at x = -1, a shot from behind starts at -5
        // and flies with +60.
        const float side = std::copysign(5.f, isFromBehind ? drum.x : -drum.x);
        const Ref<Ammo> shot = Launch("RevolverBullet", {side, drum.y}, {-12 * side, 0});
        shot->hitDamage = 20;
        ASSERT_TRUE(Ends(shot));
        EXPECT_EQ(before - model->Health, isFromBehind ? 40 : 20);
    }
}

TEST_F(ProjectileTest, WhatOneHitDoes) {
    struct {
        const char* what;
        std::function<void(Ammo&, DamageableObjectEnemy&)> prepare;
        int lost;
        bool ends;
    } cases[] = {
        {"a tank's back", [](auto&, auto& enemy) { enemy.Object().name = "TankBackCollider"; }, 60, true},
        {"armour", [](auto&, auto& enemy) { enemy.Object().tag = "Armor"; }, 0, true},
        {"fading with distance",
         [](auto& shot, auto&) { shot.reduceDamageOverDistance = true, shot.damageReductionFactor = 10; }, 6, true},
        {"a grenade in gold",
         [](auto& shot, auto& enemy) {
             shot.damageInfo.weaponType = WeaponType::Grenade;
             enemy.damageInfo.source = DamageSource::DestroyableGold;
         },
         0, false},
    };
    for (const auto& c : cases) {
        const Ref<DamageableObjectEnemy> enemy = Target({5, 0});
        game.Frames(1);
        const Ref<Ammo> shot = Launch("RevolverBullet", {}, {60, 0});
        shot->hitDamage = 30;
        // Both the shot and the enemy are changed after the launch but before the next frame, so
        // the hit already sees the changes.
        c.prepare(*shot, *enemy);
        // In 0.15 s a shot with speed 60 covers nine units and the enemy stands at five, so false
        // means that it flew on and not that it was too slow to arrive.
        EXPECT_EQ(Ends(shot, 0.15f), c.ends) << c.what;
        EXPECT_EQ(1000 - enemy->Health, c.lost) << c.what;
        Destroy(enemy->Object());
        ClearAllShots();
    }
}

TEST_F(ProjectileTest, ItemsLetBulletsPierceAndNeverMakeARocketHarmless) {
    for (const Modifier item : {Modifier::PiercingBullets, Modifier::PiercingOverDistance}) {
        Item(item) = 10;
        for (const Kind& kind : {kKinds[0], kKinds[1], kKinds[3], kKinds[6]}) {
            const Ref<DamageableObjectEnemy> enemy = Target({3, 0});
            game.Frames(1);
            const Ref<Ammo> shot = Launch(kind.name, {}, {30, 0}, kind.weapon);
            shot->SetPiercing(false); // as its gun does
            // At speed 30 the limit allows 7.5 units, well past the enemy at three. The bullet
            // must still be flying by then, while the rocket, the grenade and the ice shard must
            // have ended in spite of the item.
            EXPECT_EQ(Ends(shot, 0.25f), kind.weapon != WeaponType::Revolver) << kind.name;
            EXPECT_LT(enemy->Health, 1000) << kind.name;
            Destroy(enemy->Object());
            ClearAllShots();
        }
        Item(item) = 0;
    }
}

TEST_F(ProjectileTest, TheBulletsOfEveryPlainGunBounceOnlyWithTheItem) {
    Wall({0, -2}, {30, 1});
    for (const float walls : {0.f, 2.f})
        for (const char* gun : {"Revolver", "SMG", "AssaultRifle", "Shotgun", "SniperRifle", "Minigun", "ChargeGun"}) {
            Item(Modifier::RichochetBullets) = walls;
            // The top of the wall is 1.5 units below the start, which takes 0.05 s at 30
            // downwards. The other half of the time shows whether the bullet survived its bounce.
            EXPECT_EQ(Ends(Launch(Join(gun, "Bullet"), {}, {30, -30}), 0.1f), walls == 0) << gun;
            ClearAllShots();
        }
}

TEST_F(ProjectileTest, ABladeStillBouncesWhenItsGunIsPutAwayAndEndsHeadOn) {
    Wall({0, -3}, {30, 1});
    Item(Modifier::RichochetBullets) = 5;
    const Ref<Ammo> slanted = Launch("SawBlade", {}, {20, -20}, WeaponType::Sawgun);
    const Ref<Ammo> straight = Launch("SawBlade", {-3, 0}, {1, -20}, WeaponType::Sawgun);
    game.Frames(1);
    // The blades need 0.125 s to reach the top of the wall, 2.5 units down, so the item is gone
    // before they touch it. The slanted one must still turn from {20, -20} to {20, 20}, which is
    // 45 degrees; the other comes in almost at a right angle and ends.
    Item(Modifier::RichochetBullets) = 0;
    game.Seconds(0.3f);
    EXPECT_NEAR(slanted->GetComponent<Body>()->velocity.Angle(), 45, 0.1f);
    EXPECT_TRUE(straight->isBeingDestroyed);
}

TEST_F(ProjectileTest, AGrenadeCountsEachBounceOnce) {
    Wall({0, -2}, {30, 1});
    const Ref<Ammo> grenade = Launch("LaunchedGrenade", {}, {2, -10}, WeaponType::GrenadeLauncher);
    // The third collision ends the grenade, so two bounces can be seen. If one bounce counted as
    // two collisions, the limit would be reached at the second touch and only one would be seen.
    grenade->maxNumCollisions = 3;
    grenade->lifetime = 10;
    int bounces = 0;
    // The cap of nine bounces stops the loop should the grenade fail to end.
    for (bool wasFalling = true; !grenade->isBeingDestroyed && bounces < 9; game.Frames(1)) {
        const bool falls = grenade->GetComponent<Body>()->velocity.y < 0;
        // A bounce is the change from falling to not falling; std::exchange gives the state of the
        // frame before and stores the new one.
        bounces += std::exchange(wasFalling, falls) && !falls;
    }
    EXPECT_EQ(bounces, 2);
}

TEST_F(ProjectileTest, AHeldOneNeitherMovesNorAges) {
    const Ref<Ammo> shot = Launch("HungrySkull", {}, {10, 0});
    shot->pausedVelocity = true;
    shot->pausedVelocityTime = 0.5f;
    shot->Update(); // released by a hit, it has its first frame before its first step
    game.Frames(1);
    const Vec2 place = Where(*shot);
    const float life = shot->lifetime;
    // The frame before and these 0.45 s lie within the hold of 0.5 s, and the 0.2 s further down
    // go beyond it.
    game.Seconds(0.45f);
    EXPECT_EQ(Where(*shot), place);
    EXPECT_EQ(shot->lifetime, life);
    game.Seconds(0.2f);
    EXPECT_NEAR(shot->GetComponent<Body>()->velocity.x, 10, 0.01f);
    // Both values must come from the launch velocity and not from the time at rest, or the shot
    // would go on at a wrong speed after the hold.
    EXPECT_EQ(shot->initialVelocityMagnitude, 10);
    EXPECT_EQ(shot->GetComponent<SinusoidVelocityModifier>()->initialVelocity, (Vec2{10, 0}));
}

TEST_F(ProjectileTest, ItsAnimationRestsWhileEffectsAreOffAlsoWhenItIsUsedAgain) {
    // A reference into the live options, so each assignment below takes effect for the next
    // launch.
    int& effects = GameOptions::FindInstance()->graphicQualities.at(
        Index(GameOptions::GraphicQualityElementsNames::EnviroParticles));
    // The order covers a reuse without change, then switching effects on, then off again for a
    // blade whose animation was running.
    for (const int quality : {0, 0, 1, 0}) {
        effects = quality;
        const Ref<Ammo> blade = Launch("SawBlade", {}, {20, 0}, WeaponType::Sawgun);
        game.Frames(2);
        EXPECT_EQ(blade->GetComponentInChildren<Animator>()->IsEnabled(), quality == 1);
        ClearAllShots();
    }
}

TEST_F(ProjectileTest, OnlyAHeroWhoIsHurtBleeds) {
    struct {
        const char* protection;
        std::function<void()> protect;
        size_t splashes, sparks;
    } cases[] = {{"an item after a hit", [&] { hero->damageTimeAvoidance = 5; }, 0, 0},
                 {"a power", [&] { hero->damageTimeAvoidance = 0, hero->isInvulnerable = true; }, 0, 1},
                 {"none", [&] { hero->isInvulnerable = false; }, 1, 1}}; // the last, because it throws the hero back
    for (const auto& c : cases) {
        // Each case also lifts the protection of the one before it where that would still shield
        // the hero.
        c.protect();
        const Ref<Ammo> shot =
            Launch("EnemyBullet", Vec2(hero->playerCenter->Position()) - origin - Vec2{3, 0}, {30, 0});
        shot->damageInfo = {.source = DamageSource::Wasp01};
        // Launch names the hero as the shooter, which would make this his own shot, so the owner
        // is taken away and the source becomes an enemy.
        shot->sourcePlayer = nullptr;
        ASSERT_TRUE(Ends(shot, 0.3f)) << c.protection;
        EXPECT_EQ(Pooled("HeroBlood").size(), c.splashes) << c.protection;
        EXPECT_EQ(Pooled("BulletSpark").size(), c.sparks) << c.protection;
        // The marks are counted by pool, so those of this case must go before the next one counts.
        ClearAway("HeroBlood");
        ClearAway("BulletSpark");
    }
}

TEST_F(ProjectileTest, TurfAndRockShowWhereTheyWereHit) {
    ASSERT_TRUE(Ends(Launch("RevolverBullet", {}, {10, -80})));
    EXPECT_EQ(Pooled("JungleGroundHit").size(), 1u);
    // Turf leaves no debris, so the two pieces counted after the second shot belong to the rock
    // alone.
    EXPECT_EQ(Pooled("JungleWallDebris").size(), 0u);
    ASSERT_TRUE(Ends(Launch("RevolverBullet", {}, {80, 0})));
    EXPECT_EQ(Pooled("JungleWallHit").size(), 1u);
    EXPECT_EQ(Pooled("JungleWallDebris").size(), 2u);
}

TEST_F(ProjectileTest, MinesGoOffTogetherAndEachOnce) {
    Wall({0, -1}, {40, 1});
    std::vector<Ref<Ammo>> mines;
    for (const float x : {-5.f, 0.f, 5.f, 15.f}) mines.push_back(Launch("CrossbowBolt", {x, 0}, {0, -30}));
    game.Seconds(0.3f);
    EXPECT_EQ(Pooled("CrossbowBolt").size(), 4u);
    // A blast reaches a mine 5 units away but not one 10 units away: the mine at -5 sets off the
    // one at 0, that sets off the one at 5, and the one at 15 stays. No frame runs before the
    // count, so the whole chain happens inside this call.
    mines[0]->DestroyMe(); // reaches the third only through the second
    EXPECT_EQ(Pooled("SmallBlast").size(), 3u);
    EXPECT_FALSE(mines[3]->isBeingDestroyed);
    EXPECT_TRUE(Ends(mines[3]));
}

TEST_F(ProjectileTest, ABoltGoesWithItsEnemyAndGoesOffWhenThatIsGone) {
    const std::function<void(DamageableObjectEnemy&)> ends[] = {[&](auto& enemy) { enemy.Kill({}, hero); },
                                                                [](auto& enemy) { Destroy(enemy.Object()); },
                                                                [](auto& enemy) { enemy.Object().SetActive(false); }};
    Ref<Ammo> first;
    for (const auto& end : ends) {
        const Ref<DamageableObjectEnemy> enemy = Target({3, 0});
        game.Frames(1);
        const Ref<Ammo> bolt = Launch("CrossbowBolt", {}, {50, 0}, WeaponType::Crossbow);
        if (!first) first = bolt;
        // The first bolt is remembered, and each later launch must return that same object,
        // whichever way its last enemy went.
        EXPECT_TRUE(bolt == first);                               // it has found its way back to the pool
        EXPECT_TRUE(bolt->GetComponent<Animator>()->IsEnabled()); // its lamp ticks again
        game.Seconds(0.2f);
        enemy->SetIsFrozen(true);
        enemy->SetPosition(origin + Vec2{6, 2});
        game.Frames(2);
        EXPECT_NEAR((Where(*bolt) - Vec2{6, 2}).Length(), 0, 0.3f);
        ASSERT_FALSE(bolt->isBeingDestroyed);
        end(*enemy);
        game.Frames(1);
        // A stuck bolt sits below its enemy in the hierarchy, so destroying the enemy would take
        // the bolt with it unless it had left before. The reference would then read as empty.
        ASSERT_TRUE(first);
        EXPECT_EQ(Pooled("SmallBlast").size(), 1u);
        ClearAway("SmallBlast");
    }
}

// The log would tell of a blast that looks for a room or a hero who is gone.
TEST_F(ProjectileTest, ChargesThatStillStickDoNotDisturbTheEndOfARunOrOfTheProgram) {
    // The first round leaves through the menu and waits until the enemy and the mine are gone; the
    // second restarts while both charges still stick.
    for (const bool endsProgram : {false, true}) {
        const Ref<DamageableObjectEnemy> enemy = Target({3, 0});
        game.Frames(1);
        const Ref<Ammo> bolt = Launch("CrossbowBolt", {}, {50, 0}), mine = Launch("CrossbowBolt", {}, {0, -90});
        game.Seconds(0.2f);
        ASSERT_TRUE(bolt->Object().IsBelow(enemy->Object()) && mine->numCollisions == 1);
        if (!endsProgram) {
            GameplayTools::QuitGameAndGotoMenu(true, false);
            ASSERT_TRUE(game.Until([&] { return !enemy && !mine; }));
        }
        game.Restart("W01_PracticeRoom_Flat");
        game.Seconds(0.3f);
        // The restarted room has its own player, so the fixture's reference must be fetched again
        // before the next round uses it.
        hero = SessionData::FindInstance()->player;
    }
}

TEST_F(ProjectileTest, ASplashStandsOnAnArcBeforeTheWall) {
    Wall({0, -2}, {30, 1});
    for (const float side : {-1.f, 1.f}) {
        const Ref<Ammo> glob = Launch("AcidGlob", {}, {side * 5, -20}, WeaponType::AcidGun);
        ASSERT_TRUE(Ends(glob));
        std::vector<int> angles;
        for (const Ref<SceneObject>& drop : Pooled("AcidDrop")) {
            const Vec2 way = drop->Position() - glob->Position();
            EXPECT_NEAR(way.Length(), 3, 0.05f);
            // Turning x against the flight direction lets both sides share one list of angles,
            // counted from the side the glob came from, in tens of degrees.
            angles.push_back(Round(Vec2{way.x * -side, way.y}.Angle() / 10));
        }
        std::ranges::sort(angles);
        // A step is 33 degrees, so a first drop at 41 would be followed by 74, 107, 140 and 173,
        // which round to these numbers.
        EXPECT_EQ(angles, (std::vector{4, 7, 11, 14, 17})); // 165 degrees in five steps
        ClearAllShots();
    }
}

TEST_F(ProjectileTest, ASplashStaysOnItsSideOfAThinWall) {
    Wall({0, -2}, {30, 1});
    Wall({1, 0}, {0.2f, 8});
    ASSERT_TRUE(Ends(Launch("AcidGlob", {}, {0, -20}, WeaponType::AcidGun)));
    // The arc has a radius of 3, yet the near face of the thin wall is at 0.9. All five drops must
    // still be there, so that leaving some out cannot pass for keeping them on their side.
    ASSERT_EQ(Pooled("AcidDrop").size(), 5u);
    for (const Ref<SceneObject>& drop : Pooled("AcidDrop")) EXPECT_LT(drop->Position().x - origin.x, 0.9f);
}

TEST_F(ProjectileTest, ATrapAtAWallKnowsWhatLeftIt) {
    Wall({3, 0}, {1, 12});
    const Ref<SceneObject> puddle = SceneObject::Make("Puddle");
    // Switched off, the model for the traps is not counted by FindAll below, which must find just
    // the one that the shot left.
    puddle->SetActive(false);
    puddle->AddComponent<PrefabInfo>()->projectUniquePrefabID = 4990;
    puddle->AddComponent<Poisontrap>();
    for (const Kind& kind : {kKinds[0], kKinds[3]}) { // one that is swept, one that bounces
        const Ref<Ammo> shot = Launch(kind.name, {}, {30, 0}, kind.weapon);
        shot->makeTrap = true;
        shot->Trap = puddle;
        game.Seconds(0.2f);
        const auto traps = FindAll<Poisontrap>();
        ASSERT_EQ(traps.size(), 1u) << kind.name;
        EXPECT_EQ(traps[0]->damageInfo.weaponType, kind.weapon);
        // The near face of the wall is at 2.5, so the trap has to lie between 1.5 and that face,
        // not inside the wall.
        EXPECT_NEAR(Where(*traps[0]).x, 2, 0.5f) << kind.name;
        traps[0]->Object().SetActive(false);
    }
}

TEST_F(ProjectileTest, WhatIsLeftBehindLearnsOfItsHeroItsEnemyAndItsWall) {
    Wall({0, -2}, {30, 1});
    for (const float side : {-1.f, 1.f}) Wall({side * 6, 0}, {1, 12});
    const Ref<DamageableObjectEnemy> enemy = Target({0, 6});
    const Ref<SceneObject> lasers = SceneObject::Make("Lasers");
    lasers->AddComponent<W03LaserExplosion>();
    game.Frames(1);
    auto leave = [&](const Ref<SceneObject>& thing, Vec2 velocity) {
        const Ref<Ammo> shard = Launch("IceShard", {}, velocity, WeaponType::IceGun);
        shard->GetComponent<Explosion>()->doExplode = false;
        const Ref<SpawnObjectOnCollision> addOn = shard->GetComponent<SpawnObjectOnCollision>();
        addOn->spawnedObjectPrefab = thing;
        // Without this the shard would leave nothing at an enemy, and the lightning below needs
        // one to learn of.
        addOn->spawnOnEnemyCollision = true;
        EXPECT_TRUE(Ends(shard));
        return addOn->spawnedGameObject;
    };
    const std::pair<Vec2, Vec2> waysFromWalls[] = {{{40, 9}, {-1, 0}}, {{-40, 9}, {1, 0}}, {{9, -40}, {0, 1}}};
    for (const auto& [velocity, away] : waysFromWalls) {
        const Ref<SceneObject> fan = leave(lasers, velocity);
        const float angle = fan->GetComponent<W03LaserExplosion>()->wallBasicAngle;
        DestroyNow(fan); // no room holds many
        // Comparing directions and not angles makes 180 and -180 degrees equal, as both point away
        // from the right wall.
        EXPECT_NEAR((Rotation(angle) * Vec2{1, 0} - away).Length(), 0, 0.01f);
    }
    const auto lightning = leave(Templates::Find("LightningLink"), {0, 40})->GetComponent<DamageNearbyEnemies>();
    EXPECT_TRUE(lightning->sourcePlayer == hero && lightning->originalTargetEnemy == enemy);
    EXPECT_EQ(lightning->damageInfo.weaponType, WeaponType::IceGun);
}

TEST_F(ProjectileTest, SomethingIsLeftAtWallsOnly) {
    Wall({4, 0}, {1, 8});
    Target({-4, 0});
    const Ref<SceneObject> marker = SceneObject::Make("Marker");
    game.Frames(1);
    for (const float side : {-1.f, 1.f}) {
        // With isSpawnedBefore set, the marker itself is switched on and moved, not a copy, so its
        // active state tells whether something was left. It must be off before each shot.
        marker->SetActive(false);
        const Ref<Ammo> shard = Launch("IceShard", {}, {side * 40, 0}, WeaponType::IceGun);
        shard->GetComponent<SpawnObjectOnCollision>()->spawnedObjectPrefab = marker;
        shard->GetComponent<SpawnObjectOnCollision>()->isSpawnedBefore = true;
        ASSERT_TRUE(Ends(shard));
        EXPECT_EQ(marker->IsActive(), side > 0);
    }
    // The face of the wall is at 3.5, so the marker stands 0.3 units in front of it.
    EXPECT_NEAR(marker->Position().x - origin.x, 3.2f, 0.05f);
}

TEST_F(ProjectileTest, AWaveIsTheSameAtAnyFrameRate) {
    std::vector<Vec2> places;
    for (const int rate : {30, 60, 240}) {
        for (int i = 0; i < 3; ++i) Engine::Frame(1 / float(rate));
        const Ref<Ammo> skull = Launch("HungrySkull", {}, {10, 0});
        // Seeding right before Initialize gives the wave the same draws at each rate.
        SeedRandom(5);
        skull->GetComponent<SinusoidVelocityModifier>()->additionalVelocity = 20;
        skull->GetComponent<SinusoidVelocityModifier>()->Initialize();
        // Five, ten or forty frames, each time a sixth of a second.
        for (int i = 0; i < rate / 6; ++i) Engine::Frame(1 / float(rate));
        places.push_back(Where(*skull));
        EXPECT_NEAR(places.back().y, places[0].y, 0.05f) << rate;
        ClearAllShots();
    }
    // Without this, three skulls that flew straight on would agree as well and the test would pass
    // with no wave at all.
    EXPECT_GT(places[0].y, 2);
}

TEST_F(ProjectileTest, ASkullLooksAheadFromItsFirstPicture) {
    for (const float side : {-1.f, 1.f}) {
        const Ref<Ammo> skull = Launch("HungrySkull", {}, {side * 10, 0});
        skull->GetComponent<SinusoidVelocityModifier>()->Initialize();
        // No frame runs before this check. Rotation and scale are taken together because a skull
        // may face left by half a turn or by a negative scale, and both give -1 here.
        const Vec2 nose = skull->Object().WorldRotation() * Vec2{skull->Object().LocalScale().x, 0};
        EXPECT_NEAR(nose.x, side, 0.01f);
    }
}

TEST_F(ProjectileTest, ChanceNeverTurnsARocketRoundOrLetsItsWaveGrowWithoutEnd) {
    const Ref<Ammo> rocket = Launch("SwarmRocket", {}, {1, 0}, WeaponType::SfGun); // slower than what it may lose
    const auto wave = rocket->GetComponent<SinusoidVelocityModifier>();
    rocket->lifetime = 10;
    float fastest = 0;
    for (int frame = 0; frame < 240; ++frame) {
        game.Frames(1);
        ASSERT_GT(wave->initialVelocity.x, 0);
        ASSERT_NEAR(wave->initialVelocityPerpendicular.Length(), 1, 0.151f);
        fastest = std::max(fastest, wave->initialVelocity.x);
    }
    // The rocket starts at 1 and has to get to between 3 and 6, so a speed that merely stays
    // positive is not enough.
    EXPECT_NEAR(fastest, 4.5f, 1.5f);
}

TEST_F(ProjectileTest, EachHeavyGunDoesItsWorkInTheHerosHands) {
    for (const std::string name :
         {"Bazooka", "GrenadeLauncher", "Crossbow", "Sawgun", "AcidGun", "IceGun", "SfGun", "SoulGun"}) {
        const Ref<DamageableObjectEnemy> enemy = PutEnemy(9);
        const Ref<Firearm> gun = game.Put<Firearm>(name, origin);
        hero->playerWeaponController->AssignNewWeapon(gun, 1);
        // Aims at the enemy before the trigger is held, and the frames that follow let the new gun
        // and the aim take effect.
        Hands::MoveMouse({1100, 280});
        game.Frames(2);
        game.Hold("Fire1");
        EXPECT_TRUE(game.Until([&] { return enemy->Health < 1000; }, 1.5f)) << name;
        game.Release("Fire1");
        // Poison must come from the acid gun alone and frost from the ice gun alone, so each is
        // also checked to be absent for the other guns.
        EXPECT_EQ(enemy->isPoisoned, name == "AcidGun") << name;
        EXPECT_EQ(enemy->isFrozen, name == "IceGun") << name;
        ClearAllShots();
        Destroy(enemy->Object());
        game.Seconds(0.2f); // until the last shrapnel has flown
        // The first clearing takes the shots in flight, this one what came out of them since, so
        // that neither can hurt the next gun's enemy.
        ClearAllShots();
    }
}
}
