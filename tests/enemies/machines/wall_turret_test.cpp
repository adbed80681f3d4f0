/*
 * Puts wall turrets into a running game around a hero and measures what they do: when they come
 * out, how fast and how far they turn, whom they see, how they shoot and what they hand to a
 * successor. The fixture brings a turret to its idle state and reads turning speed from the change
 * of its angle between frames. Offsets count from the hero's place, so moving the hero changes the
 * angle and distance at which a turret finds him. Tests that go through several turrets remove
 * each one before they put the next, so that one alone acts at a time.
 */
#include "enemies/machines/wall_turret_shooting_machine.h"
#include "enemies/parts/invisible_object.h"
#include "enemies/paths/follow_path.h"
#include "engine/render/sprite_renderer.h"
#include "machine_test.h"

namespace {
using Turret = Ref<WallTurretShootingMachine>;

class WallTurretTest : public MachineTest {
protected:
    // Comes back with a turret that has reached Idle and had two more frames to act there. A
    // turret that fails to come out marks the test as failed but doesn't end it, because a gtest
    // ASSERT can't stand in a function that returns a value.
    Turret Out(std::string_view name, Vec2 offset) {
        const Turret turret = Put<WallTurretShootingMachine>(name, offset);
        EXPECT_TRUE(game.Until([&] { return turret->animator->IsIn("Idle"); }));
        game.Frames(2);
        return turret;
    }
    static float Angle(const Turret& turret) { return turret->Object().LocalRotation().Signed(); }
    // Runs the game for four frames and keeps the largest change. A frame in which the turret
    // reaches a limit covers less than its speed allows, so a mean would come out too low.
    float DegreesASecond(const Turret& turret) {
        float fastest = 0;
        for (int frame = 0; frame < 4; ++frame) { // in one of them it may come to an end
            const float before = Angle(turret);
            game.Frames(1);
            fastest = std::max(fastest, std::abs(Angle(turret) - before) / GameBench::kFrame);
        }
        return fastest;
    }
};

TEST_F(WallTurretTest, HidesUntilAHeroIsNearAndOnlyHisItemGivesItAway) {
    const Turret turret = Put<WallTurretShootingMachine>("W02_WallTurret_Right", {22, 2});
    const Ref<InvisibleObject> hiding = turret->GetComponent<InvisibleObject>();
    game.Seconds(1.5f);
    EXPECT_TRUE(hiding->isHidden);
    EXPECT_FALSE(turret->GetComponent<Collider>()->IsEnabled());
    // The turret is 22 units away, so a reach of 30 gets there and 10 doesn't. Ending with 10
    // after 30 also shows that the particles go out again.
    for (const auto& [reach, isShown] : {std::pair{0.f, false}, {30.f, true}, {10.f, false}}) {
        Item(Modifier::SeeHidden) = reach;
        game.Frames(1);
        EXPECT_EQ(hiding->particles->IsActive(), isShown);
    }
    // With the reach back at 30 the particles would show a hidden turret, so their absence after
    // the hero's approach comes from its having left its hiding.
    Item(Modifier::SeeHidden) = 30;
    Stand(hero->Position() + Vec3(10, 0));
    EXPECT_FALSE(hiding->isHidden || hiding->particles->IsActive());
    EXPECT_FALSE(turret->GetComponent<Collider>()->IsEnabled()) << "not before it is all out";
    game.Seconds(0.7f);
    EXPECT_TRUE(turret->GetComponent<Collider>()->IsEnabled());

    // Taken before the hit, since the turret may be gone afterwards. The reference turns false
    // once the whole object has been destroyed.
    const Ref<SceneObject> whole = turret->Object().Root();
    Hit(turret, 1000);
    EXPECT_TRUE(game.Until([&] { return !whole; }, 2));
}

TEST_F(WallTurretTest, SweepsBetweenItsLimitsAtTheSpeedOfItsCondition) {
    const Turret turret = Out("W02_WallTurret_Left", {4, 6}); // with its back to the hero
    float lowest = 0, highest = 0;
    // The condition ends in false on purpose, which makes this a watch of six seconds. From the
    // middle to one limit and on to the other is 70 + 140 = 210 degrees, about five seconds at the
    // 42 degrees a second measured below.
    game.Until(
        [&] { return lowest = std::min(lowest, Angle(turret)), highest = std::max(highest, Angle(turret)), false; }, 6);
    EXPECT_NEAR(lowest, -70, 0.01f);
    EXPECT_NEAR(highest, 70, 0.01f);

    EXPECT_NEAR(DegreesASecond(turret), 24 * 1.745f, 0.3f);
    Damage(turret)->timeBetweenPoisonDamage = 5; // a bite would alarm it
    // The second round begins with the poison of the first still on, so it alone tests the change
    // from poisoned to frozen.
    for (int round = 0; round < 2; ++round) {    // each puts an end to the other
        Damage(turret)->SetIsFrozen(true, 5);
        EXPECT_NEAR(DegreesASecond(turret), 12 * 1.745f, 0.3f);
        Damage(turret)->Poison(0, 5, {});
        EXPECT_NEAR(DegreesASecond(turret), 17 * 1.745f, 0.3f);
    }
    Damage(turret)->Detoxify();

    const Color calm = turret->alarmLight->color;
    Hit(turret, 1);
    EXPECT_NEAR(DegreesASecond(turret), 60 * 1.745f, 0.3f);
    // With the four measured frames the second hit comes about 2.4 seconds into the alarm, and the
    // last check 0.4 seconds after it. An alarm begun anew by that hit would still be red then.
    game.Seconds(2.3f);
    Hit(turret, 1); // doesn't lengthen the alarm
    EXPECT_EQ(turret->alarmLight->color, (Color{1, 0, 0, 1}));
    game.Seconds(0.4f);
    EXPECT_EQ(turret->alarmLight->color, calm);
}

TEST_F(WallTurretTest, FollowsAHeroDuringASeriesAlikeOnBothWallsAndWithinItsLimits) {
    // The hero steps towards the turret, from 12 units beside it to 9 or 5. Eight units below and
    // 5 beside is a slope of about 58 degrees, so the second case presses the turret against its
    // limit of 32.
    for (const auto& [limit, step] : {std::pair{70, 3.f}, {32, 7.f}}) {
        std::vector<Shot> sides[2];
        for (const int side : {0, 1}) {
            // The step of the pass before has moved the hero, and both sides must start from the
            // same place to be comparable.
            Stand(At("SpawnPoint_01"));
            const float way = side ? 1 : -1;
            const Turret turret = Out(side ? "W02_WallTurret_Right" : "W02_WallTurret_Left", {way * 12, 8});
            // Turning down makes the angle smaller here on both walls, so this is the limit that
            // the downward turn runs into.
            turret->upFirearmLimit = -limit;
            turret->rotationUnitPerFrame = 0.2f;
            ASSERT_TRUE(game.Until([&] { return turret->StateName() == "StateShooting"; }));
            game.Frames(1);
            const float before = Angle(turret);
            hero->SetPosition(hero->Position() + Vec3(way * step, 0));
            sides[side] = ShotsOf(turret, 0.95f);
            ASSERT_EQ(sides[side].size(), 4u);
            EXPECT_LT(Angle(turret), before - 2) << "it has turned down";
            EXPECT_GE(Angle(turret), float(-limit) - 0.01f);
            Remove(turret);
        }
        // Walls on opposite sides must give mirrored shots: opposite in x, equal in y.
        EXPECT_NEAR(sides[0].back().direction.x, -sides[1].back().direction.x, 0.02f);
        EXPECT_NEAR(sides[0].back().direction.y, sides[1].back().direction.y, 0.02f);
    }
}

TEST_F(WallTurretTest, FindsItsWallAndNotesItsRail) {
    const Ref<SceneObject> rock = SceneObject::Make("Rock");
    rock->SetPosition(hero->Position() + Vec3(10, 9));
    rock->AddComponent<BoxCollider>()->size = {2, 2};
    for (const auto& [name, side] : {std::pair{"W02_WallTurret_Left", Vec2{1, 0}},
                                     {"W02_WallTurretAcid_Right", {-1, 0}},
                                     {"W02_WallTurretRocket", {0, -1}},
                                     {"W02_MovinglTurret", {0, -1}}}) {
        // The rock's faces lie 1 unit from its middle and the turret begins 2.3 from it, so it has
        // 1.3 to go. The left one starts at x 12.3 from the hero and must end at 11.
        const Turret turret = Put<WallTurretShootingMachine>(name, Vec2{10, 9} + side * 2.3f);
        game.Frames(2);
        const Vec2 place = turret->Object().Root()->Position();
        EXPECT_LT((place - (Vec2(rock->Position()) + side)).Length(), 0.05f) << name;
        // The name is a plain character pointer, so one side has to be a std::string for the
        // letters to be compared and not the addresses.
        EXPECT_EQ(Damage(turret)->movingEnemyPathPositions.size(), name == std::string("W02_MovinglTurret") ? 2u : 0u);
        Remove(turret);
    }
}

TEST_F(WallTurretTest, OnlyAnAcidTurretSeesBesideItsBarrel) {
    for (const auto& [name, sees] : {std::pair{"W02_WallTurret_Right", false}, {"W02_WallTurretAcid_Right", true}}) {
        const Turret turret = Out(name, {12, 5.5f});
        EXPECT_EQ(turret->SeePlayer(), sees) << name;
        Remove(turret);
    }
}

TEST_F(WallTurretTest, ATurretOnARailFiresAtAGlimpseAtAnyFrameRate) {
    constexpr float kShoulder = 0.86f; // units beside the hero's middle
    hero->isInvulnerable = true;
    const Vec3 aside = hero->Position();
    for (const int rate : {15, 20, 60, 240}) {
        const Turret turret = Put<WallTurretShootingMachine>("W02_MovinglTurret", {4, 9});
        turret->angleLimits = {0, 0}; // it looks straight down
        // With the carriage halted and the sweep shut off, the frame rate is what differs between
        // the passes.
        turret->GetComponentInParent<FollowPath>()->Speed = 0;
        game.Seconds(2);
        hero->SetPosition({turret->Position().x + kShoulder, aside.y});
        // The glimpse lasts a tenth of a second at each rate, such as 2 frames at 20 and 24 at
        // 240. The hero is gone again before shots are counted, so the full series of four must
        // follow from the glimpse alone.
        for (int frame = 0; frame < Round(0.1f * float(rate)); ++frame) Engine::Frame(1 / float(rate));
        hero->SetPosition(aside);
        EXPECT_EQ(ShotsOf(turret, 1, rate).size(), 4u) << "at " << rate;
        Remove(turret);
    }
}

TEST_F(WallTurretTest, ATurretOnARailHandsItsWayToAnotherKindAndIsSlowedOnIt) {
    const Turret old = Put<WallTurretShootingMachine>("W02_MovinglTurret", {5, 9});
    old->startAngle = 10;
    old->angleLimits = {-20.5f, 40.5f};
    old->Object().Root()->FindChild("To")->SetLocalPosition({-3, 1});
    const std::vector<float> kept = old->GetReplacementParameters(DamageSource::W02WallTurretMoving);
    // The order is the contract between old and new turret: start angle, both limits, then the
    // rail, whose last pair is the local place of "To". A kind without a rail gets just the first
    // three.
    EXPECT_EQ(kept, (std::vector<float>{10, -20.5f, 40.5f, 0, 0, -3, 1}));
    EXPECT_EQ(old->GetReplacementParameters(DamageSource::W02WallTurret).size(), 3u);

    const Turret turret = Put<WallTurretShootingMachine>("W02_MovinglTurretAcid", {5, 9});
    turret->SetReplacementParameters(kept, DamageSource::W02AcidWallTurretMoving);
    EXPECT_EQ(turret->GetReplacementParameters(DamageSource::W02AcidWallTurretMoving), kept);
    // The limits in whole degrees must come out as -20 and 40, not -21 or 41, while the values
    // read back above keep their halves.
    EXPECT_EQ(std::pair(turret->upFirearmLimit, turret->downFirearmLimit), std::pair(-20, 40));
    const Ref<FollowPath> carriage = turret->GetComponentInParent<FollowPath>();
    // Passing -2.5 means that the carriage is heading for the handed-over end at x -3.
    EXPECT_TRUE(game.Until([&] { return carriage->Object().LocalPosition().x < -2.5f; }, 2));
    Damage(turret)->SetIsFrozen(true, 5);
    EXPECT_EQ(carriage->Speed, 3);
    Damage(turret)->SetIsFrozen(false);
    EXPECT_EQ(carriage->Speed, 5);
}
}
