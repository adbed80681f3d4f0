/*
 * Shoots the ray guns at enemies, walls, shields and shots in flight, and checks damage, drawn
 * lines, effects, ammunition and statistics. Ready() hands the hero a gun and aims it, helpers
 * fill the line of fire, and the test then presses Fire1 or calls RaycastDirection() itself. The
 * direct call tries the ray alone, without trigger or charging. Lines() and EndOf() read the
 * result back from the clones in the scene.
 */
#include "beam_test.h"
#include "combat/beams/player_hit_scan_weapon.h"
#include "combat/combo_system.h"
#include "combat/not_damageable_object.h"
#include "common/world_prefab_reference.h"
#include "enemies/parts/shield.h"
#include "engine/animation/animator.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "pooled.h"

namespace {
class HitScanTest : public BeamTest {
protected:
    Ref<PlayerHitScanWeapon> Ready(std::string_view name, float side = 1) {
        const auto gun = Give<PlayerHitScanWeapon>(name);
        Aim(side);
        return gun;
    }
    // Finds the lines by the prefab's name plus the suffix of instantiated copies, and looks only
    // at objects with an Animator.
    static std::vector<Ref<SceneObject>> Lines(const std::string& name) {
        std::vector<Ref<SceneObject>> lines;
        for (const Ref<Animator>& shown : FindAll<Animator>())
            if (shown->Name() == name + "(Clone)") lines.push_back(shown->Object());
        return lines;
    }
    // The line runs from its own position along its local -y, so its scale sets where it ends.
    static Vec2 EndOf(const Ref<SceneObject>& line) { return line->World().ToWorld({0, -1}); }
};

TEST_F(HitScanTest, AStrokeStopsAtTheFirstEnemyOnEitherSide) {
    for (const float side : {1.f, -1.f}) {
        const auto gun = Ready("HitScan", side);
        const auto near = PutEnemy(6 * side), far = PutEnemy(9 * side);
        game.Press("Fire1");
        game.Frames(2);
        EXPECT_EQ(Lost(near), gun->damage);
        EXPECT_EQ(Lost(far), 0);
        ASSERT_EQ(Lines("InkStroke").size(), 1u);
        EXPECT_NEAR(EndOf(Lines("InkStroke")[0]).x, near->Position().x - 0.1f * side, 0.05f);
        game.Seconds(0.3f);
        EXPECT_TRUE(Lines("InkStroke").empty());
    }
}

TEST_F(HitScanTest, AnEnemyNearerThanTheMuzzleIsHitToo) {
    const auto gun = Ready("Railgun");
    // The hero's x cancels out: the enemy stands 1 to the left of the muzzle, behind the point
    // where a ray from the muzzle would start.
    const auto enemy = PutEnemy(Muzzle().x - hero->Position().x - 1);
    game.Frames(1);
    gun->RaycastDirection({1, 0});
    EXPECT_EQ(Lost(enemy), 80);
}

TEST_F(HitScanTest, ARailGoesThroughEnemiesUpToTheWall) {
    const auto gun = Ready("Railgun");
    const auto near = PutEnemy(6), far = PutEnemy(9), hidden = PutEnemy(18);
    PutBox(7, "Enemy", near->Object()); // a second part of the same one
    // The box is 0.2 thick, so its near face lies 12.11 - 0.1 = 12.01 from the muzzle, which fits
    // the width of 12 expected of the spiral.
    PutBox(Muzzle().x - hero->Position().x + 12.11f, "Default");
    game.Frames(1);
    gun->RaycastDirection({1, 0});
    // 80 and not 160, though the rail also meets the box that belongs to this enemy.
    EXPECT_EQ(Lost(near), 80);
    EXPECT_EQ(Lost(far), 80);
    EXPECT_EQ(Lost(hidden), 0);
    const Ref<SceneObject> line = Lines("RailLine").at(0);
    game.Frames(2);
    EXPECT_NEAR(line->FindChild("Spiral")->GetComponent<SpriteRenderer>()->Bounds().width, 12, 0.05f);
    EXPECT_EQ(line->FindChild("Sparks")->GetComponent<ParticleSystem>()->Count(), 60);
}

TEST_F(HitScanTest, WhoKillsSeveralWithOneRailHasAMultiKill) {
    const auto gun = Ready("Railgun");
    // A reference, so it shows the current count after each shot.
    const int& counted = GameData::FindInstance()->heroStats[StatsNames::MultiKills];
    PutEnemy(6, 1);
    game.Frames(1);
    gun->RaycastDirection({1, 0});
    EXPECT_EQ(counted, 0);
    for (const float ahead : {6.f, 9.f, 12.f}) PutEnemy(ahead, 1);
    game.Frames(1);
    gun->RaycastDirection({1, 0});
    EXPECT_EQ(counted, 2); // the second and the third
}

TEST_F(HitScanTest, ShieldsAndPropsTakeTheShotButBoneShieldsOnlyPartOfIt) {
    const auto gun = Ready("HitScan");
    gun->SetDamage(10);
    struct Case {
        DamageSource bearer;
        bool isShield;
        int lost;
    };
    // The last two cases share a bearer: behind its shield it loses 4 of 10, behind a prop
    // nothing. So what gets through depends on the cover as well as on who bears it.
    for (const Case& one : {Case{DamageSource::Skeleton03, true, 0}, Case{DamageSource::SkeletonElite02, true, 4},
                            Case{DamageSource::SkeletonElite02, false, 0}}) {
        const auto enemy = PutEnemy(8);
        enemy->damageInfo.source = one.bearer;
        const Ref<SceneObject> cover = PutBox(7, one.isShield ? "Shields" : "Barrel", enemy->Object());
        if (one.isShield)
            cover->AddComponent<Shield>();
        else
            cover->AddComponent<NotDamageableObject>();
        game.Frames(1);
        hero->comboSystem->actualCombo = 2;
        // Set below 1, so that the check further down proves that a hit on cover raises it, even
        // when the enemy loses nothing.
        hero->comboSystem->actualTime = 0.5f;
        gun->RaycastDirection({1, 0});
        EXPECT_EQ(Lost(enemy), one.lost);
        EXPECT_GT(hero->comboSystem->actualTime, 1);
        // Takes the cover along, as its child, and at once, so the next case has a free line of
        // fire.
        DestroyNow(Ref<SceneObject>(enemy->Object()));
    }
}

TEST_F(HitScanTest, ShotsInTheWayStopNothingAndAreShotDownIfTheyCanBe) {
    const auto gun = Ready("HitScan");
    // The hard shot lies between the two soft ones, so the last is reached only if the ray goes on
    // past it.
    const auto soft = PutEnemyShot(6, true), hard = PutEnemyShot(9, false), last = PutEnemyShot(12, true);
    const auto enemy = PutEnemy(14);
    game.Frames(1);
    gun->RaycastDirection({1, 0});
    EXPECT_GT(Lost(enemy), 0);
    EXPECT_TRUE(IsGone(soft));
    EXPECT_FALSE(IsGone(hard));
    EXPECT_TRUE(IsGone(last));
}

TEST_F(HitScanTest, AShotThatIsShotDownBurstsInItsOwnColourWhoeverUsedTheSparkBefore) {
    const auto gun = Ready("HitScan");
    const Ref<Ammo> shot = PutEnemyShot(6, true);
    const Ref<ParticleSystem> spark = shot->fxAmmoHit;
    ObjectPool& pool = *ObjectPool::Get();
    // Leaves green on the pooled sparks, as an earlier user might. A spark reused without setting
    // its colour would stay green.
    for (const auto& used : pool.GetObjectsListFromPool(pool.CreatePrefabsPoolIfNeeded(spark->Object(), 1)))
        used->GetComponent<ParticleSystem>()->startColor = {0, 1, 0, 1};
    gun->RaycastDirection({1, 0});
    const auto shown = Pooled(spark->Name());
    ASSERT_EQ(shown.size(), 1u);
    EXPECT_EQ(shown[0]->GetComponent<ParticleSystem>()->startColor, spark->startColor);
}

TEST_F(HitScanTest, FloorsThrowUpEarthAndWallsChips) {
    const auto gun = Ready("HitScan");
    const WorldPrefabReference& book = *WorldPrefabReference::GetInstance();
    auto isShown = [](const Ref<ParticleSystem>& effect) { return bool(FindObject(effect->Name() + "(Clone)")); };
    for (const bool isFloor : {true, false}) {
        gun->RaycastDirection(isFloor ? Vec2(1, -1) : Vec2(1, 0));
        EXPECT_EQ(isShown(book.playerHitGroundParticleSystem), isFloor);
        EXPECT_EQ(isShown(book.playerHitWallParticleSystem), !isFloor);
        // Time for the earth to vanish, or the second round would still find it and fail.
        game.Seconds(1.2f);
    }
}

TEST_F(HitScanTest, AFanIsSpreadEvenlyAroundTheAimAndCostsOneShot) {
    const auto gun = Ready("HitScan", -1);
    gun->numberOfBullets = 5;
    gun->angle = 40;
    game.Press("Fire1");
    game.Frames(1);
    std::vector<float> turns;
    // Angles are taken relative to the aim and made signed, because aiming left lies near 180
    // degrees, where plain differences can jump by 360.
    for (const Ref<SceneObject>& line : Lines("InkStroke"))
        turns.push_back(
            Rotation((EndOf(line) - Vec2(line->Position())).Angle() - gun->shootingDirection.Angle()).Signed());
    std::ranges::sort(turns);
    ASSERT_EQ(turns.size(), 5u);
    // Five lines over 40 degrees leave four gaps of 10, so they lie at -20, -10, 0, 10 and 20.
    for (size_t i = 0; i < 5; ++i) EXPECT_NEAR(turns[i], -20 + 10 * float(i), 0.3f);
    EXPECT_LT(gun->shootingDirection.x, 0);
    EXPECT_EQ(gun->actualClipSize, 15);
}

TEST_F(HitScanTest, TheRailgunWarnsWhileItChargesAndChargesAnewAfterReloading) {
    const auto gun = Ready("Railgun");
    const auto enemy = PutEnemy(8);
    game.Hold("Fire1");
    for (const int shots : {1, 2}) {
        ASSERT_TRUE(game.Until([&] { return gun->warningLine->IsIn("Charging"); }, 2));
        // Charging takes 0.6 seconds, so nothing is hit at 0.45. At 0.45 + 0.3 = 0.75 the rail has
        // gone off, and the 0.8 seconds of reloading still run.
        game.Seconds(0.45f);
        EXPECT_EQ(Lost(enemy), 80 * (shots - 1));
        EXPECT_GT(gun->warningLine->Object().LocalScale().y, 10); // through the enemy
        game.Seconds(0.3f);
        EXPECT_EQ(Lost(enemy), 80 * shots);
        EXPECT_TRUE(gun->isReloading);
        EXPECT_TRUE(gun->warningLine->IsIn("Hidden"));
    }
    EXPECT_EQ(gun->GetDPS(hero), 57); // 80 in 0.6 + 0.8 seconds
}
}
