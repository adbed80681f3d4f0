/*
 * Burns enemies with the hero's laser, tries a laser carried by an enemy, and follows the sight
 * line of the guns that have one. Ready() gives and aims the laser, and Burn() then holds Fire1
 * until the beam's collider is enabled, so the time counted after it is time spent burning. Many
 * numbers rest on ten ticks of damage a second, which also use up the clip: 25 charges last 2.5
 * seconds.
 */
#include "beam_test.h"
#include "combat/beams/damage_enemy_over_time.h"
#include "combat/beams/laser_sight.h"
#include "combat/beams/player_laser_weapon.h"
#include "engine/animation/animator.h"
#include "engine/render/sprite_renderer.h"

namespace {
class LaserTest : public BeamTest {
protected:
    void Ready(float side = 1) {
        gun = Give<PlayerLaserWeapon>("Laser");
        Aim(side);
    }
    // Leaves the trigger held, so a test that wants the beam off has to release it. The assertion
    // ends only this helper: if the beam doesn't start, the test fails but runs on.
    void Burn() {
        game.Hold("Fire1");
        ASSERT_TRUE(game.Until([&] { return gun->beamCollider->IsEnabled(); }, 1));
    }
    static Vec2 EndOf(const Ref<Collider>& beam) { return beam->Object().World().ToWorld({0, 1}); }

    Ref<PlayerLaserWeapon> gun;
};

TEST_F(LaserTest, ItHurtsTheFirstEnemyAlikeOnBothSidesAndAtAnyFrameRate) {
    for (const auto& [rate, side] : {std::pair{30, 1.f}, {60, -1.f}, {144, 1.f}}) {
        Ready(side);
        const auto near = PutEnemy(6 * side), far = PutEnemy(9 * side);
        Burn();
        // Steps the engine directly to choose the frame length: 2 * rate frames of 1 / rate
        // seconds make 2 seconds at any rate.
        for (int i = 0; i < 2 * rate; ++i) Engine::Frame(1.f / float(rate));
        game.Release("Fire1");
        // Two seconds of ten ticks make 20 hits, and one more or less is allowed.
        EXPECT_NEAR(Lost(near), 2 * 10 * gun->damage, gun->damage) << rate;
        EXPECT_EQ(Lost(far), 0);
        // The third round shoots to the right again, where the first round's enemies would still
        // stand in the beam.
        for (const auto& enemy : {near, far}) Destroy(enemy->Object());
    }
}

TEST_F(LaserTest, ItKeepsHurtingAnEnemyWhoBacksAway) {
    Ready();
    const auto enemy = PutEnemy(5);
    Burn();
    // The comma expression yields false, so this runs for its full 0.75 seconds and moves the
    // enemy by 0.15 at every poll. That time holds about 7 ticks, of which 6 must land.
    game.Until([&] { return enemy->SetPosition(enemy->Position() + Vec3(0.15f, 0)), false; }, 0.75f);
    EXPECT_GE(Lost(enemy), 6 * gun->damage);
}

TEST_F(LaserTest, ItHurtsOnlyWhoTouchesTheHeroIfSomebodyDoes) {
    Ready();
    const auto close = PutEnemy(0.5f), behind = PutEnemy(6);
    Burn();
    game.Seconds(0.5f);
    EXPECT_GT(Lost(close), 3 * gun->damage);
    EXPECT_EQ(Lost(behind), 0);
}

TEST_F(LaserTest, AnEnemyOfTwoPartsIsHurtUntilBothHaveLeftTheBeam) {
    Ready();
    const auto enemy = PutEnemy(6);
    const Ref<SceneObject> part = PutBlock(enemy->Position() + Vec3(0, 2), {1, 1}, "Enemy", "Enemy", enemy->Object());
    Burn();
    game.Seconds(0.3f);
    // Lifts one part out of the beam while the enemy's own body stays in it. The part's leaving
    // must not end the damage.
    part->SetPosition(part->Position() + Vec3(0, 9));
    const int before = Lost(enemy);
    game.Seconds(0.5f);
    EXPECT_GT(Lost(enemy), before + 3 * gun->damage);
}

TEST_F(LaserTest, APiercingBeamEndsAtTheWallAndBurnsShotsOnItsWay) {
    Ready();
    gun->isPiercing = true;
    const auto near = PutEnemy(6), far = PutEnemy(9), hidden = PutEnemy(13);
    const Ref<SceneObject> wall = PutBox(12, "Default");
    const auto soft = PutEnemyShot(7, true), hard = PutEnemyShot(10, false);
    Burn();
    game.Seconds(0.3f);
    EXPECT_GT(Lost(near), 0);
    // A piercing beam doesn't weaken from one enemy to the next.
    EXPECT_EQ(Lost(far), Lost(near));
    EXPECT_EQ(Lost(hidden), 0);
    EXPECT_NEAR(EndOf(gun->beamCollider).x, wall->Position().x, 0.2f);
    EXPECT_TRUE(IsGone(soft));
    EXPECT_FALSE(IsGone(hard));
}

TEST_F(LaserTest, ItCoolsWhenItRestsButMustBeReloadedWhenItRunsDry) {
    Ready();
    EXPECT_EQ(gun->actualClipSize, 25);
    EXPECT_EQ(gun->GetDPS(hero), 67); // 275 in 2.5 + 1.6 seconds
    Burn();
    game.Seconds(0.6f);
    // 0.6 seconds at ten charges a second use up 6 of the 25.
    EXPECT_EQ(gun->actualClipSize, 19);
    game.Release("Fire1");
    game.Seconds(0.45f);
    EXPECT_EQ(gun->actualClipSize, 25);
    EXPECT_FALSE(gun->isReloading);
    // 20 counts as percent: 25 * 1.2 = 30.
    Item(Modifier::GunClipSize) = 20;
    game.Seconds(0.5f);
    EXPECT_EQ(gun->actualClipSize, 30);
    Item(Modifier::GunClipSize) = 0;
    game.Frames(2);

    const auto enemy = PutEnemy(6);
    Burn();
    ASSERT_TRUE(game.Until([&] { return gun->isReloading; }, 2.6f));
    game.Frames(3);
    const int lost = Lost(enemy);
    // Reloading takes 1.6 seconds, so after 1.3 the clip is still empty and the beam off.
    game.Seconds(1.3f);
    EXPECT_EQ(gun->actualClipSize, 0);
    EXPECT_EQ(Lost(enemy), lost);
    EXPECT_TRUE(gun->beamAnimator->IsIn("Hidden"));
    EXPECT_TRUE(game.Until([&] { return Lost(enemy) > lost; }, 1)); // the trigger is still held
}

TEST_F(LaserTest, NoTapHoweverShortLeavesItOn) {
    Ready();
    // Lets go after 1, 2 and so on up to 13 frames, so that the release falls at a different
    // moment each time. The message names the length that left something on.
    for (int frames = 1; frames < 14; ++frames) {
        game.Hold("Fire1");
        game.Frames(frames);
        game.Release("Fire1");
        game.Seconds(0.25f);
        EXPECT_TRUE(gun->beamAnimator->IsIn("Hidden")) << frames;
        EXPECT_FALSE(gun->beamCollider->IsEnabled()) << frames;
        EXPECT_FALSE(gun->firearmAnimator->GetBool("Shoot")) << frames;
    }
}

TEST_F(LaserTest, AGrowingBeamTakesItsTimeAndBeginsAnew) {
    Ready();
    gun->timeScalingLaser = true;
    for (int shot = 0; shot < 2; ++shot) {
        Burn();
        const float before = gun->beamCollider->Object().LocalScale().y;
        EXPECT_LT(before, 9);
        game.Frames(10);
        // The beam grows by 0.7 a frame, so ten frames add 7. The second round shows that a new
        // shot starts short again.
        EXPECT_NEAR(gun->beamCollider->Object().LocalScale().y, before + 7, 0.01f);
        game.Release("Fire1");
        game.Seconds(0.5f);
    }
}

TEST_F(LaserTest, MoreBeamsKeepTheirAnglesOnBothSides) {
    for (const float side : {1.f, -1.f}) {
        gun = Give<PlayerLaserWeapon>("Laser");
        // Makes a second beam from a copy of the first. Its collider moves under a pivot turned by
        // 90 - 30 = 60 degrees, and keeps its local placement there.
        const Ref<SceneObject> ray = Instantiate(gun->beamAnimator->Object(), gun->Object());
        const Ref<Collider> second = ray->GetComponentInChildren<Collider>(kInactiveToo);
        const Ref<SceneObject> pivot = SceneObject::Make("Pivot", ray);
        ray->SetLocalRotation(Rotation(180));
        pivot->SetLocalRotation(Rotation(90 - 30));
        second->Object().SetParent(pivot, false);
        gun->additionalBeamCollider = {second};
        gun->additionalBeamAnimator = {ray->GetComponent<Animator>()};
        // Called by hand once the lists are filled, so that the gun starts with the extra beam in
        // place.
        gun->Start();
        Aim(side);
        Burn();
        game.Frames(10);
        game.Release("Fire1");
        EXPECT_TRUE(second->IsEnabled());
        EXPECT_NEAR(EndOf(second).y, Feet(), 0.3f); // it points at the floor, and ends there
        // Multiplied by side, so the beam must lead forward on the left as well as on the right.
        EXPECT_GT((EndOf(second).x - Muzzle().x) * side, 2);
    }
}

TEST_F(LaserTest, AnEnemysBeamStopsAtTheHeroRunsOutAndGoesOutInIce) {
    const auto enemy = PutEnemy(10);
    const Ref<SceneObject> ray = Instantiate(PrefabReference::GetPrefab("LaserRay"), enemy->Object());
    ray->SetLocalRotation(Rotation(90));
    const Ref<LaserWeapon> laser = enemy->Object().AddComponent<LaserWeapon>();
    laser->beamAnimator = ray->GetComponent<Animator>();
    laser->beamCollider = ray->GetComponentInChildren<Collider>();
    laser->shootingDirection = {-1, 0};
    laser->shootTime = 0.5f;
    game.Frames(2);
    // Looks at the object as well as the component, since either can switch the beam off.
    auto isOn = [&] { return laser->beamCollider->IsActiveAndEnabled(); };
    laser->InitShoot();
    game.Seconds(0.1f);
    EXPECT_FALSE(isOn()); // a warning first
    game.Seconds(0.5f);
    EXPECT_TRUE(isOn());
    // The beam comes from the right, so it ends on that side of the hero, 0.82 from his position.
    EXPECT_NEAR(EndOf(laser->beamCollider).x, hero->Position().x + 0.82f, 0.05f);
    game.Seconds(0.3f);
    EXPECT_FALSE(isOn() || laser->shoot);

    for (const float when : {0.1f, 0.4f}) { // while it warns, and while it burns
        laser->InitShoot();
        game.Seconds(when);
        enemy->Stun(true, 0.1f);
        EXPECT_FALSE(isOn() || laser->shoot || laser->beamCollider->Object().FindChild("Band")->IsActive());
        // Waits well past the 0.1 seconds of the stun: the interrupted shot must not resume.
        EXPECT_FALSE(game.Until(isOn, 0.6f));
    }

    laser->InitShoot();
    ASSERT_TRUE(game.Until(isOn, 1));
    // Freezing leaves a boss's beam burning, but puts out the same beam once its owner is no boss.
    enemy->isBoss = true;
    laser->OnChangeIsFrozen(true);
    EXPECT_TRUE(isOn());
    enemy->isBoss = false;
    laser->OnChangeIsFrozen(true);
    EXPECT_FALSE(isOn());
    // Thawing doesn't light the beam again; that takes another InitShoot().
    laser->OnChangeIsFrozen(false);
    game.Seconds(0.3f);
    EXPECT_FALSE(isOn());
    EXPECT_TRUE(laser->beamAnimator->IsIn("Hidden"));

    laser->InitShoot();
    game.Seconds(0.1f);
    laser->OnChangeIsFrozen(true); // before it is hot
    laser->OnChangeIsFrozen(false);
    game.Seconds(1);
    EXPECT_FALSE(isOn() || laser->shoot);
}

TEST_F(LaserTest, TheSightEndsAtTheFirstObstacleAndFadesAfterTheLastShot) {
    for (const float side : {1.f, -1.f}) {
        const Ref<LaserSight> sight = Give("HitScan")->GetComponentInChildren<LaserSight>();
        Aim(side);
        const Ref<SceneObject> wall = PutBox(9 * side, "Default");
        game.Press("Fire1");
        // At 0.95 seconds the sight still has its full strength, and 0.45 later, at 1.4, it is
        // gone.
        game.Seconds(0.95f);
        const Ref<SpriteRenderer> line = sight->GetComponent<SpriteRenderer>();
        EXPECT_EQ(line->color.a, 1);
        // The wall is 0.2 thick, so its near face lies 0.1 before its centre.
        EXPECT_NEAR(Weapons().laserSightEnd->Position().x, wall->Position().x - 0.1f * side, 0.05f);
        // The line and the mark at its end are separate objects, and have to meet.
        EXPECT_NEAR(sight->Object().World().ToWorld({1, 0}).x, Weapons().laserSightEnd->Position().x, 0.01f);
        game.Seconds(0.45f);
        EXPECT_EQ(line->color.a, 0);
    }
}

TEST_F(LaserTest, TheSightChangesItsColorAsSoonAsAFriendJoins) {
    const Ref<SpriteRenderer> line =
        Give("HitScan")->GetComponentInChildren<LaserSight>()->GetComponent<SpriteRenderer>();
    EXPECT_EQ(line->sprite, Weapons().possibleLaserSights[0]);
    GameMaster::SetCoopActive(true, {}, false);
    game.Press("Fire1");
    game.Seconds(0.2f);
    EXPECT_EQ(line->sprite, Weapons().possibleLaserSights[1]);
    // The mark at the end has sprites of its own, which must change along with the line's.
    EXPECT_EQ(Weapons().laserSightEnd->GetComponentInChildren<SpriteRenderer>()->sprite, Weapons().possibleLaserEnd[1]);
}

TEST_F(LaserTest, ADeadHeroHasNoSight) {
    const Ref<SpriteRenderer> line =
        Give("HitScan")->GetComponentInChildren<LaserSight>()->GetComponent<SpriteRenderer>();
    game.Press("Fire1");
    game.Frames(3);
    EXPECT_EQ(line->color.a, 1);
    hero->PlatformerCharacterKillPlayer({});
    // Two frames are far less than the time a sight stays after a shot, so his death itself must
    // put it out.
    game.Frames(2);
    EXPECT_EQ(line->color.a, 0);
}

TEST_F(LaserTest, TheSightGivesWayToTheBeamAndIsBackWithTheNextGun) {
    Ready();
    Burn();
    EXPECT_FALSE(Weapons().laserSightEnd->IsActive());
    EXPECT_FALSE(gun->GetComponentInChildren<LaserSight>());
    Give("HitScan");
    // The mark is reached through the weapon controller and outlasts the laser, so it has to be
    // switched on again for the next gun with a sight.
    EXPECT_TRUE(Weapons().laserSightEnd->IsActive());
}
}
