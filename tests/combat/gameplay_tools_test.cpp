/*
 * Calls the shared combat helpers directly and checks what they return or leave on objects:
 * projectile fans, weighted choices, multi-kill drops, collision forecasts, beams and damage.
 * SetUp starts a fresh game for each test with the hero's item modifiers at zero, so a test
 * switches on just the items it needs. Target notes the arguments of a hit, which shows what a
 * helper passed to an enemy. Several tests switch the room off and measure around a far point, so
 * that only their own colliders count.
 */
#include "combat/gameplay_tools.h"
#include "common/odds.h"

#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/sinusoid_velocity_modifier.h"
#include "common/layers.h"
#include "common/object_pool.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "enemies/parts/flippable_object.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "game_bench.h"
#include "hazards/collectible.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "ui/hud/in_game_ui.h"
#include "world/world.h"

#include <gtest/gtest.h>

namespace {
// Remembers the last hit.
class Target : public DamageableObjectEnemy {
public:
    int damage = 0;
    bool wasCritical = false;
    Vec3 way, place;

    // The arguments are noted before the base class runs, so tests see what the caller passed; the
    // base then lets the enemy react as usual.
    void Hit(int hitDamage, Vec3 velocity, DamageInfo info, Vec3 lasthitposition,
             const Ref<PlatformerCharacter2D>& hero, float push) override {
        damage = hitDamage;
        wasCritical = info.isCritical;
        way = velocity;
        place = lasthitposition;
        DamageableObjectEnemy::Hit(hitDamage, velocity, info, lasthitposition, hero, push);
    }
};
COMPONENT(Target)

class CombatToolsTest : public testing::Test {
protected:
    // The factor is static and outlives a test. The constructor runs before SetUp, so the game
    // already starts with 1.
    CombatToolsTest() { GameMaster::EnemiesGlobalDangerFactor = 1; }
    void SetUp() override {
        game.Start("W01_PracticeRoom_Pit");
        game.Frames(2);
        hero = SessionData::FindInstance()->player;
        hero->inventory->modifiers.assign(Index(Modifier::NumModifiers), 0);
    }
    float& Item(Modifier modifier) { return hero->inventory->modifiers.at(Index(modifier)); }

    // The number is the template's prefab ID and is used as its pool slot, so different templates
    // in one test need different numbers.
    static Ref<SceneObject> Template(const char* name, int number) {
        Ref<SceneObject> object = SceneObject::Make(name);
        object->AddComponent<PrefabInfo>()->projectUniquePrefabID = number;
        return Templates::Keep(object);
    }
    static Ref<SceneObject> Bullet(float gravityScale, float wave) {
        Ref<SceneObject> bullet = Template("Bullet", 4990);
        bullet->AddComponent<Body>()->gravityScale = gravityScale;
        bullet->AddComponent<Ammo>()->maxLifeTime = 2;
        bullet->AddComponent<SinusoidVelocityModifier>()->additionalVelocity = wave;
        return bullet;
    }
    Ref<Target> Enemy(Vec2 place, int health = 100) {
        Ref<SceneObject> object = SceneObject::Make("Enemy");
        // Inactive until place and health are set, so that nothing on it starts with the defaults.
        object->SetActive(false);
        object->SetPosition(place);
        Ref<Target> target = object->AddComponent<Target>();
        target->Health = health;
        object->SetActive(true);
        return target;
    }

    GameBench game;
    Ref<PlatformerCharacter2D> hero;
};

TEST_F(CombatToolsTest, FansCoverTheirArc) {
    Ref<SceneObject> bullet = Bullet(0, 2);
    // Both ends of an arc are used: 3 pieces from 0 to 90 are 45 apart. In a full circle the ends
    // would coincide, so 4 pieces stand 90 apart, and 270 reads as -90. Three are 120 apart and
    // begin at 60. A single piece takes the start of the arc, and a count of zero or less gives
    // none.
    struct {
        int count;
        float from, to;
        std::vector<int> expected; // degrees
    } cases[] = {{3, 0, 90, {0, 45, 90}}, {4, 0, 360, {0, 90, 180, -90}}, {3, 0, 360, {60, 180, -60}},
                 {1, 30, 90, {30}},       {2, 90, -90, {90, -90}},        {0, 0, 90, {}},
                 {-2, 0, 90, {}}};
    for (const auto& c : cases) {
        std::vector<int> flown;
        for (const Ref<Body>& body : GameplayTools::CreateProjectiles(bullet, {1, 2}, c.count, c.from, c.to, 8, 8)) {
            int degrees = Round(body->velocity.Angle());
            // Straight left can read as 180 or -180 after a tiny rounding error; both count as
            // 180.
            flown.push_back(degrees == -180 ? 180 : degrees);
            EXPECT_NEAR(body->GetComponent<Ammo>()->initialVelocityMagnitude, 8, 1e-3);
            EXPECT_EQ(body->Position(), Vec3(1, 2));
            body->Object().SetActive(false);
        }
        EXPECT_EQ(flown, c.expected);
    }
}

TEST_F(CombatToolsTest, LobbedFansLeanToNeitherSide) {
    const Ref<SceneObject> bullet = Bullet(1, 2);
    auto drift = [&](float from, float to) { // of the average piece
        float sum = 0;
        for (const Ref<Body>& body : GameplayTools::CreateProjectiles(bullet, {}, 200, from, to, 8, 8)) {
            sum += body->velocity.x;
            body->gravityScale = 1;
            body->Object().SetActive(false);
        }
        return sum / 200;
    };
    // All pieces go right here, so the mean is 12.5 * 0.66 = 8.25. Below, mirrored arcs must give
    // opposite means, and a full circle or straight up about zero.
    EXPECT_NEAR(drift(0, 0), (8 + 4.5f) * 0.66f, 0.5f);
    EXPECT_NEAR(drift(120, 180), -drift(0, 60), 0.7f);
    EXPECT_NEAR(drift(0, 360), 0, 0.7f);
    EXPECT_NEAR(drift(90, 90), 0, 0.8f);
}

TEST_F(CombatToolsTest, ProjectilesAreReadyWheneverTheyFly) {
    Ref<SceneObject> bullet = Bullet(1, 2);
    // Repeated because pieces that were switched off may be used again: a wave scaled on top of
    // the last round's would be 0.32 instead of 0.8 the second time.
    for (int round = 0; round < 20; ++round) {
        // Filled in by the call with the template's prefab ID, which each piece also carries as
        // its pool index.
        int slot = -1;
        auto fan = GameplayTools::CreateProjectiles(bullet, {}, 3, 0, 90, 0, 0, 0, slot);
        EXPECT_EQ(slot, 4990);
        float waves[3];
        for (size_t i = 0; i < 3; ++i) {
            waves[i] = fan[i]->GetComponent<SinusoidVelocityModifier>()->additionalVelocity;
            Ref<Ammo> ammo = fan[i]->GetComponent<Ammo>();
            EXPECT_TRUE(ammo->disableInsteadOfDestroy && ammo->thisAmmoPoolIdx == slot);
            EXPECT_TRUE(ammo->lifetime >= 1 && ammo->lifetime <= 2);
            // From 9.9 to 15.84, although both speeds passed in are 0 and the first piece points
            // at 0 degrees: the lift is added by the call.
            EXPECT_GE(fan[i]->velocity.y, 15 * 0.66f - 1e-3f); // thrown up, because it falls
            EXPECT_LE(fan[i]->velocity.y, 24 * 0.66f + 1e-3f);
            fan[i]->gravityScale = 1; // the projectile's own business
            fan[i]->Object().SetActive(false);
        }
        // The outer pieces take the template's wave of 2 with opposite signs. The middle one gets
        // 0.4 of it, with either sign.
        EXPECT_EQ(waves[0], -2);
        EXPECT_NEAR(std::abs(waves[1]), 0.8f, 1e-5);
        EXPECT_EQ(waves[2], 2);
    }
}

TEST_F(CombatToolsTest, OddsAreWeights) {
    EXPECT_EQ(GameplayTools::ChooseFromOddsTable({}), -1);
    EXPECT_EQ(GameplayTools::ChooseFromOddsTable({0, 0}), -1);
    int counts[4] = {};
    // Weights 1 and 3 give index 1 a quarter of 4000, about 1000. The standard deviation is about
    // 27, so a miss by more than 100 is very rare.
    for (int i = 0; i < 4000; ++i) ++counts[GameplayTools::ChooseFromOddsTable({0, 1, 0, 3})];
    EXPECT_EQ(counts[0] + counts[2], 0);
    EXPECT_NEAR(counts[1], 1000, 100);
}

TEST_F(CombatToolsTest, MultiKillsPayWhatTheItemsPromise) {
    Ref<SceneObject> ink = Template("InkDrop", 4991), health = Template("HealthDrop", 4992);
    ink->AddComponent<Collectible>()->SetEnabled(false); // only what is written on them counts here
    health->AddComponent<Collectible>()->SetEnabled(false);
    Ref<SpawnCollectiblesOnDestroy> spawner = SceneObject::Make("Spawner")->AddComponent<SpawnCollectiblesOnDestroy>();
    spawner->spawnedCollectible = ink;
    spawner->healthCollectible = health;
    Item(Modifier::MultiKillBonusInk) = 1;
    Item(Modifier::GranadeMultiKillBonusHealer) = 100;
    Item(Modifier::HealerExtendedLifeTime) = 4;
    // Counts what the pool of a slot holds, so the number runs on over both calls. A slot without
    // a pool counts as 0.
    auto drops = [](int slot) {
        const auto& pool = ObjectPool::Get()->defaultPoolGroup[slot];
        return pool ? int(pool->objects.size()) : 0;
    };
    Ref<InGameUI> hud = GameMaster::gm->inGameUi = SceneObject::Make("HUD")->AddComponent<InGameUI>();
    HeroStats& run = SessionData::FindInstance()->heroStats;
    const int before = run[StatsNames::InkDropped];
    GameplayTools::MultiKillSpawnCollectibles(spawner, 3, {.type = DamageType::Normal}, hero);
    EXPECT_EQ(drops(4991), 3);
    EXPECT_EQ(drops(4992), 0);
    EXPECT_EQ(run[StatsNames::InkDropped], before + 90);

    // Reads the flag and clears it in one step, so that the check after the second call sees only
    // what that call did.
    EXPECT_TRUE(std::exchange(hud->multiKillUiActive, false));
    SessionData::FindInstance()->activePlayers.push_back(SessionData::FindInstance()->players.at(1));
    GameplayTools::MultiKillSpawnCollectibles(spawner, 2,
                                              {.type = DamageType::Explosion, .weaponType = WeaponType::Grenade}, hero);
    // Still the three from before: the grenade's two kills are paid in health.
    EXPECT_EQ(drops(4991), 3);
    ASSERT_EQ(drops(4992), 2);
    EXPECT_FALSE(hud->multiKillUiActive); // with two heroes nobody would know who is meant
    Ref<Collectible> drop = ObjectPool::Get()->GetObjectsListFromPool(4992)[0]->GetComponent<Collectible>();
    EXPECT_EQ(drop->bonusHealth, 5);
    EXPECT_EQ(drop->extraLifeTime, 4);
}

TEST_F(CombatToolsTest, JumpsAndThrowsAreForeseen) {
    Scenes::Active().SetRootsActive(false); // the room
    const Vec2 far{100, 100};
    Ref<SceneObject> ground = SceneObject::Make("Ground");
    ground->SetPosition(far + Vec2{0, -5});
    ground->AddComponent<BoxCollider>()->size = {100, 2}; // its top is at -4
    // The fall is 4 units. Landing 4.6 away at a side speed of 5 means 0.92 seconds in the air;
    // thrown up at 10 first, it takes 2.36 seconds and comes down at -11.8.
    struct {
        Vec2 velocity;
        float gravity, landsAt;
    } cases[] = {{{0, -5}, 0, 0}, {{5, 0}, 1, 4.6f}, {{-5, 10}, 1, -11.8f}};
    for (const auto& c : cases) {
        RayHit hit = GameplayTools::PredictCollisionOnDirection(far, c.velocity, c.gravity, kWalls, true);
        ASSERT_TRUE(hit);
        EXPECT_NEAR(hit.point.y, far.y - 4, 0.01f);
        EXPECT_NEAR(hit.point.x, far.x + c.landsAt, 0.7f);
        EXPECT_TRUE(GameplayTools::PredictCollisionOnDirection(far, c.velocity, c.gravity, kWalls));
    }
    EXPECT_FALSE(GameplayTools::PredictCollisionOnDirection(far, {0, 5}, 0, kWalls, true)); // flies on for ever
    // The hero is now 2 below the start. Straight down at him, no landing is reported. At {30,
    // -20} the 4 units down take 0.2 seconds, in which the flight goes 6 to the side, and the
    // ground counts again.
    hero->SetPosition(Vec3(far + Vec2{0, -2}));
    EXPECT_FALSE(GameplayTools::PredictCollisionOnDirection(far, {0, -5}, 0, kWalls, false));
    EXPECT_TRUE(GameplayTools::PredictCollisionOnDirection(far, {30, -20}, 0, kWalls, false));
}

TEST_F(CombatToolsTest, EnemiesTurnAwayFromWalls) {
    Scenes::Active().SetRootsActive(false);
    const Vec2 far{100, 100};
    Ref<SceneObject> wall = SceneObject::Make("Wall"), enemy = SceneObject::Make("Enemy");
    wall->SetPosition(far - Vec2{1.5f, 0});
    wall->AddComponent<BoxCollider>();
    enemy->SetPosition(Vec3(far));
    Ref<FlippableObject> facing = enemy->AddComponent<FlippableObject>();
    Direction side;
    // True means room on both sides, false a wall within reach. The side is written either way:
    // where the wall is, or None. The wall's near face is 1 unit away, between the two reaches
    // tried.
    EXPECT_FALSE(GameplayTools::CheckWallCollision(far, 2, side));
    EXPECT_EQ(side, Direction::Left);
    EXPECT_TRUE(GameplayTools::CheckWallCollision(far, 0.5f, side));
    EXPECT_EQ(side, Direction::None);
    GameplayTools::FlipFromWallAtStart(enemy, facing, 2);
    EXPECT_TRUE(facing->facingRight);
    EXPECT_EQ(enemy->LocalScale().x, -1);
    SceneObject::Make("Other wall")->SetPosition(far + Vec2{1.5f, 0});
    FindObject("Other wall")->AddComponent<BoxCollider>();
    // With walls on both sides the right one is reported.
    EXPECT_FALSE(GameplayTools::CheckWallCollision(far, 2, side));
    EXPECT_EQ(side, Direction::Right);
}

TEST_F(CombatToolsTest, ReachesAndEntrances) {
    Ref<SceneObject> enemy = SceneObject::Make("Enemy");
    Vec2 middle = hero->GetComponent<Collider>()->Center();
    enemy->SetPosition(Vec3(middle + Vec2{5.9f, 0}));
    EXPECT_TRUE(GameplayTools::CheckPlayerInRange(enemy, 6, hero));
    // With this item the same distance of 5.9 no longer counts as within 6.
    Item(Modifier::Camouflage) = 20;
    EXPECT_FALSE(GameplayTools::CheckPlayerInRange(enemy, 6, hero));

    LevelDescription& room = World::FindInstance()->currentLevel->description;
    // Overwrites the description of the room in play: one exit to the right at x = 10, one
    // downwards at y = -5. A distance of 2 moves the border inwards, so 8.9 is beyond x = 8 and 7
    // is not; -2 moves it out to 12. Only the axis of the exit counts, so the height of 9 makes no
    // difference.
    room = {"", {{10, 0}, {0, -5}}, {Direction::Right, Direction::Down}};
    struct {
        Vec2 place;
        float distance;
        bool isOutside;
    } cases[] = {{{8.9f, 0}, 2, true},   {{7, 0}, 2, false},    {{10.5f, 9}, 2, true}, {{11.9f, 0}, -2, false},
                 {{12.1f, 0}, -2, true}, {{0, -5.1f}, 0, true}, {{0, -4.9f}, 0, false}};
    for (const auto& c : cases)
        EXPECT_EQ(GameplayTools::CheckIfPositionIsOutsideOfEnterance(c.place, c.distance), c.isOutside) << c.place.x;
}

TEST_F(CombatToolsTest, BeamsReachToTheFirstObstacle) {
    Scenes::Active().SetRootsActive(false);
    const Vec2 far{100, 100};
    Ref<SceneObject> beam = SceneObject::Make("Beam"), wall = SceneObject::Make("Wall");
    beam->SetPosition(Vec3(far));
    wall->SetPosition(Vec3(far + Vec2{8.5f, 0}));
    wall->AddComponent<BoxCollider>();
    // The target 3 units away gives only the direction. The beam runs on to the wall's near face
    // at 8, 0.1 is added, and each unit is 0.25 of y scale. It grows along its own up axis, so
    // pointing right is 270 degrees.
    GameplayTools::RotateAndScaleToTarget(beam, far + Vec2{3, 0}, 20, {});
    EXPECT_EQ(beam->WorldRotation().Degrees(), 270);
    EXPECT_NEAR(beam->LocalScale().y, 8.1f * 0.25f, 1e-3);

    // The light hangs under the hand, the hand and the wall under the beam. The hand changes layer
    // although it is inactive; the light keeps 27, and the wall, which has a collider, keeps 0.
    Ref<SceneObject> hand = SceneObject::Make("Hand", beam), light = SceneObject::Make("Light", hand);
    wall->SetParent(beam);
    light->layer = 27;
    hand->SetActive(false);
    GameplayTools::SetChildrenLayers(beam, 5);
    EXPECT_EQ((std::vector{beam->layer, hand->layer, light->layer, wall->layer}), (std::vector{5, 5, 27, 0}));
}

TEST_F(CombatToolsTest, OneAttackHitsAllTheSame) {
    Ref<SceneObject> gun = SceneObject::Make("Gun");
    Ref<Firearm> firearm = gun->AddComponent<Firearm>();
    firearm->damage = 10;
    // A quarter more than 10 is 12.5, which arrives as 12.
    Item(Modifier::BulletDamage) = 25;
    Ref<Target> near = Enemy({3, 4}), far = Enemy({-10, 0}), dead = Enemy({1, 1});
    dead->isDead = far->shieldedSkeleton = true;
    far->onDeathParticlePoint = SceneObject::Make("Head");
    DamageInfo info;
    // The empty entry and the dead enemy are passed over. Only the first entry has a contact
    // point, so near is hit in the direction from the gun to {0, 4} and not to its own place at
    // {3, 4}.
    GameplayTools::DamageEnemies(hero, info, gun, firearm, {near, {}, dead, far}, {{0, 4, 0}});
    EXPECT_EQ(near->damage, 12);
    EXPECT_EQ(far->damage, 5); // two fifths of 12, once
    EXPECT_EQ(dead->damage, 0);
    EXPECT_EQ(near->way, Vec3(0, 1));
    EXPECT_EQ(near->place, Vec3(0, 4));
    EXPECT_EQ(far->way, Vec3(-1, 0));
    EXPECT_EQ(far->place, Vec3());
    // It may come out either way, but it is decided once for the whole attack and written back to
    // info.
    EXPECT_TRUE(near->wasCritical == info.isCritical && far->wasCritical == info.isCritical);

    Item(Modifier::LaserDamageOverDistance) = 2;
    info.weaponType = WeaponType::Laser;
    // Near is 5 units from the gun and far is 10. Of the 13 passed in, 3 and 1 arrive, and far
    // still has its shield.
    GameplayTools::DamageEnemies(hero, info, gun, firearm, {near, far}, {}, 13);
    EXPECT_EQ(near->damage, 3);
    EXPECT_EQ(far->damage, 1);
}

TEST_F(CombatToolsTest, PotionsDecideBeforeBullets) {
    // ElementalBonus alone sets nothing alight, even at 90. A potion comes before bullets: with
    // two bullet items at 100 the enemy is still only poisoned. The flame-thrower gets nothing
    // from the poison potion.
    struct {
        std::vector<std::pair<Modifier, float>> items;
        WeaponType weapon;
        int health; // after a hit of 1, of 100
        bool burns, freezes, isPoisoned;
    } cases[] = {
        {{{Modifier::IgniteBullet, 20}, {Modifier::ElementalBonus, 10}}, WeaponType::SMG, 25, true, false, false},
        {{{Modifier::IgniteBullet, 0}, {Modifier::ElementalBonus, 90}}, WeaponType::SMG, 25, false, false, false},
        {{{Modifier::PoisonPotion, 1}, {Modifier::IgniteBullet, 100}, {Modifier::FreezingBullet, 100}},
         WeaponType::SMG,
         99,
         false,
         false,
         true},
        {{{Modifier::FreezingPotion, 1}, {Modifier::PoisonBullet, 100}}, WeaponType::SMG, 99, false, true, false},
        {{{Modifier::PoisonPotion, 1}}, WeaponType::FlameThrower, 99, false, false, false}};
    Ref<SceneObject> gun = SceneObject::Make("Gun");
    Ref<Firearm> firearm = gun->AddComponent<Firearm>();
    for (const auto& c : cases) {
        hero->inventory->modifiers.assign(Index(Modifier::NumModifiers), 0);
        for (auto [modifier, value] : c.items) Item(modifier) = value;
        Ref<Target> target = Enemy({5, 0});
        // Enemy() starts it with 100, and only then is it lowered, to one more than wanted because
        // the hit takes 1: 26 becomes 25.
        target->Health = c.health + 1;
        DamageInfo info;
        info.weaponType = c.weapon;
        GameplayTools::DamageEnemies(hero, info, gun, firearm, {target}, {}, 1);
        EXPECT_EQ((std::vector{target->isBurning, target->isFrozen, target->isPoisoned}),
                  (std::vector{c.burns, c.freezes, c.isPoisoned}));
    }
}

TEST_F(CombatToolsTest, LooseThingsNoticeBlastsAndHeroes) {
    using Element = GameOptions::GraphicQualityElementsNames;
    int& isLively = GameOptions::FindInstance()->graphicQualities.at(Index(Element::EnviroParticles));
    const Vec2 place = hero->Position() + Vec3(2, 0);
    const Ref<Animator> prop = game.Put<Animator>("JungleProp", place);
    game.Frames(2);
    const auto blast = [&] {
        GameplayTools::NeutralsInAreaReaction(place, 3, GameplayTools::kByNoise);
        game.Frames(2);
    };
    isLively = 0;
    blast();
    EXPECT_TRUE(prop->IsIn("Still"));
    isLively = 1;
    blast();
    EXPECT_TRUE(prop->IsIn("Hop"));
    // The hero is 2 units to the left and now walks towards the prop, which answers him with
    // another animation than a blast.
    game.Hold("Horizontal");
    EXPECT_TRUE(game.Until([&] { return prop->IsIn("Shake"); }, 1));
}
}
