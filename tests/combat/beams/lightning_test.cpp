/*
 * Plays lightning strikes in a simulated game and checks what the enemies lose, which lines remain
 * and how they are coloured. The fixture hands the hero a gun first; enemies, boxes and emitters
 * are then placed at distances ahead of him. Strikes come from a standing emitter, from a shot or
 * from items that act on a hit or a death. Tests let frames or seconds pass and read the losses
 * afterwards.
 */
#include "beam_test.h"
#include "combat/beams/damage_nearby_enemies.h"
#include "combat/beams/lightning_lines.h"
#include "combat/beams/player_hit_scan_weapon.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"

namespace {
class LightningTest : public BeamTest {
protected:
    void SetUp() override {
        BeamTest::SetUp();
        gun = Give<PlayerHitScanWeapon>("TeslaRifle");
    }
    // One that stands still and strikes again and again.
    Ref<DamageNearbyEnemies> PutEmitter(float ahead) {
        const auto emitter = SceneObject::Make("Emitter")->AddComponent<DamageNearbyEnemies>();
        emitter->SetPosition(hero->Position() + Vec3(ahead, 2));
        emitter->line = PrefabReference::GetPrefab("LightningBolt");
        emitter->range = 6;
        emitter->damage = 10;
        return emitter;
    }
    // Fires one level shot to the right. The fire point is first moved onto the gun itself, so the
    // ray begins there, and the time afterwards lets the jumps end before a caller reads the
    // losses.
    void Shoot() {
        game.Frames(1);
        gun->firePoint->SetPosition(gun->Position());
        gun->RaycastDirection({1, 0});
        game.Seconds(0.7f);
    }

    Ref<PlayerHitScanWeapon> gun;
};

// The emitter at 8 with range 6 reaches from 2 to 14. That takes in the enemies at 5 and 10. The
// one at 13 is near enough but stands behind the box at 12, the one at 17 is too far, and the one
// at 6 can't be hurt, so two lines remain.
TEST_F(LightningTest, EachEnemyInSightGetsOneLineAsLongAsItIsNear) {
    const auto left = PutEnemy(5), right = PutEnemy(10), late = PutEnemy(17), hidden = PutEnemy(13), safe = PutEnemy(6);
    safe->isInvulnerable = true;
    PutBox(12, "Default");
    const auto emitter = PutEmitter(8);
    game.Seconds(1);
    EXPECT_EQ(emitter->damageLineToNearbyEnemies.size(), 2u);
    EXPECT_NEAR(Lost(left), 120, 10); // every 0.08 seconds
    EXPECT_EQ(Lost(right), Lost(left));
    EXPECT_EQ(Lost(late) + Lost(hidden), 0);
    EXPECT_EQ(left->lastDamageInfo.type, DamageType::Electric);

    // Three changes at once: one comes to 1 from the emitter, one goes to 13 from it, and one is
    // so weak that the next strike kills him. Both old lines must go and one new line appear.
    late->SetPosition(hero->Position() + Vec3(9, 2));
    left->SetPosition(hero->Position() + Vec3(-5, 2));
    right->Health = 1;
    game.Seconds(0.2f);
    ASSERT_EQ(emitter->damageLineToNearbyEnemies.size(), 1u);
    EXPECT_EQ(emitter->damageLineToNearbyEnemies[0]->enemy, late);
    emitter->Object().SetActive(false);
    EXPECT_EQ(emitter->Object().ChildCount(), 0); // its line is back in the pool
}

TEST_F(LightningTest, WhoIsStruckAgainAndAgainFlashesOnlyNowAndThen) {
    const auto enemy = PutEnemy(8);
    const auto picture = enemy->Object().AddComponent<SpriteRenderer>();
    PutEmitter(6);
    int white = 0;
    for (int i = 0; i < 120; ++i) {
        game.Frames(1);
        white += picture->MaterialName().starts_with("Sprites-Flash");
    }
    EXPECT_GT(white, 5);
    EXPECT_LT(white, 30);
}

TEST_F(LightningTest, ASingleStrikeSparesWhereItBeganAndGrowsWithTheGunsWorld) {
    const auto first = PutEnemy(8), second = PutEnemy(11);
    gun->worldPickUpIndex = 2;
    const auto emitter = PutEmitter(8);
    emitter->damageOnce = true;
    emitter->damageOriginalTarget = false;
    emitter->originalTargetEnemy = first;
    // Half a second would hold six strikes of an emitter that repeats, so 18 is the loss from one
    // strike: the damage of 10, grown by the gun's index of 2.
    game.Seconds(0.5f);
    EXPECT_EQ(Lost(first), 0);
    EXPECT_EQ(Lost(second), 18);
}

// The bolt does so also when all links in the pool have been used.
TEST_F(LightningTest, TheTeslaBoltJumpsToEachEnemyOnceAndWeakerEveryTime) {
    const std::vector enemies{PutEnemy(5), PutEnemy(8), PutEnemy(12), PutEnemy(17)};
    for (int shots = 1; shots <= 5; ++shots) {
        Shoot();
        const int lost[] = {23, 20, 8, 1};
        // After the fifth shot the expected losses are 115, 100, 40 and 5. The first two must be
        // exact, the others may be off by one for each shot. For the last enemy that would allow
        // no loss at all, hence the separate lower bound.
        for (size_t i = 0; i < enemies.size(); ++i) EXPECT_NEAR(Lost(enemies[i]), lost[i] * shots, i < 2 ? 0 : shots);
        EXPECT_GE(Lost(enemies[3]), shots);
    }
}

TEST_F(LightningTest, ArmourStopsAJump) {
    const auto first = PutEnemy(5), second = PutEnemy(9);
    const auto emitter = PutEmitter(7);
    emitter->singleLighting = emitter->damageOnce = true;
    emitter->nextJumpProbablity = 100;
    emitter->damageInfo.enemiesHitByThisAlready = std::make_shared<std::vector<Ref<DamageableObjectEnemy>>>();
    // The armour stands between the emitter at 7 and the enemy at 5. The other enemy goes on to
    // 11, so the covered one is nearer, and yet the jump must pass him over.
    PutBox(6, "Enemy")->tag = "Armor";
    second->SetPosition(second->Position() + Vec3(2, 0));
    game.Seconds(0.3f);
    EXPECT_EQ(Lost(first), 0);
    EXPECT_EQ(Lost(second), 10);
}

TEST_F(LightningTest, ItemsLetLightningLeaveWhoIsHitOrDies) {
    gun = Give<PlayerHitScanWeapon>("HitScan");
    // The health is that of the enemy who is shot: 1000 lets him live, 1 makes the shot deadly.
    // What is lost is taken from the other one, 4 further on.
    struct Case {
        Modifier item;
        float value;
        int health, lost;
    };
    for (const Case& one :
         {Case{Modifier::ElectricShockOnDamage, 100, 1000, 14}, Case{Modifier::ElectricShockOnDeath, 100, 1, 14},
          Case{Modifier::DarkEnergyShockOnDeath, 30, 1, 30}}) {
        const auto first = PutEnemy(5, one.health), second = PutEnemy(9);
        Item(one.item) = one.value;
        Shoot();
        EXPECT_EQ(Lost(second), one.lost);
        Item(one.item) = 0;
        for (const auto& enemy : {first, second}) Destroy(enemy->Object());
    }
}

TEST_F(LightningTest, PotionsColourItBeforeBullets) {
    using enum Modifier;
    const auto sprite = SceneObject::Make("Bolt")->AddComponent<SpriteRenderer>();
    const auto sparks = sprite->Object().AddComponent<ParticleSystem>();
    // The number is the index of the expected colour. IgnitePotion wins over PoisonBullet, but
    // between two bullets poison wins over fire. The case without items comes first, while the
    // sparks still have their default colour.
    const std::pair<std::vector<Modifier>, size_t> cases[] = {{{}, 1},
                                                              {{IgnitePotion, PoisonBullet}, 2},
                                                              {{IgniteBullet, PoisonBullet}, 3},
                                                              {{FreezingPotion, IgniteBullet}, 1}};
    for (const auto& [items, color] : cases) {
        for (const Modifier item : items) Item(item) = 1;
        DamageLineToNearbyEnemy::ColorSprites({}, gun, {sprite}, {sparks});
        EXPECT_EQ(sprite->color, Weapons().ammoModifierColors[color]);
        EXPECT_EQ(sparks->startColor, items.empty() ? Color() : sprite->color);
        for (const Modifier item : items) Item(item) = 0;
    }
    sprite->color = {};
    gun->gunLightColorPolicy = Firearm::GunLightColorPolicy::CustomWithoutElementals;
    DamageLineToNearbyEnemy::ColorSprites(hero, gun, {sprite}, {});
    EXPECT_EQ(sprite->color, Color());
}

TEST_F(LightningTest, TheDarkOrbLashesWhatItPassesAndTakesItsBoltsAlongAtItsEnd) {
    const Ref<Firearm> dark = Give("DarkEnergy");
    Aim(1);
    const auto above = PutEnemy(10);
    above->SetPosition(above->Position() + Vec3(0, 5));
    game.Press("Fire1");
    game.Seconds(1);
    const auto orb = dark->projectilesList.at(0)->GetComponent<DamageNearbyEnemies>();
    EXPECT_GT(Lost(above), 10);
    EXPECT_EQ(above->lastDamageInfo.weaponType, WeaponType::DarkEnergy);
    // An empty list would let the loop below pass without checking anything.
    ASSERT_FALSE(orb->linesToWalls.empty());
    EXPECT_LE(ssize(orb->linesToWalls), orb->wallLinesMaxCount);
    for (const Ref<LineToWall>& arc : orb->linesToWalls)
        EXPECT_NEAR(arc->targetPoint.y, Feet(), 1.2f); // the floor is the nearest wall
    ASSERT_TRUE(game.Until([&] { return !orb->Object().IsActive(); }, 3));
    EXPECT_TRUE(FindAll<LightningLine>().empty());
}
}
