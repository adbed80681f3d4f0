/*
 * Checks the beam of one enemy, W03_AlienLaser_01, from its warning through its damage to its end.
 * Face starts each round with a fresh machine and the hero back at the spawn point, and the other
 * helpers then read the beam that Face has stored, so it has to be called first. The tests tell
 * two signs apart: the visible band, which is there from the warning on, and the collider, which
 * is enabled only while the beam hurts.
 */
#include "combat/beams/laser_weapon.h"
#include "enemies/parts/flippable_object.h"
#include "machine_test.h"

namespace {
class LaserMachineTest : public MachineTest {
protected:
    void Face(Vec2 offset, bool isElite = false) {
        if (machine) Remove(machine);
        // The hero goes back before the machine is put down, because the offset counts from where
        // he stands.
        Stand(At("SpawnPoint_01"));
        machine = Put("W03_AlienLaser_01", offset);
        Damage(machine)->isElite = isElite;
        laser = machine->GetComponentInChildren<LaserWeapon>();
    }
    bool Burns() const { return laser->beamCollider->IsActiveAndEnabled(); }
    bool IsSeen() const { return laser->beamCollider->Object().FindChild("Band")->IsActive(); }
    bool UntilItWarns(float seconds = 3) {
        return game.Until([&] { return IsSeen(); }, seconds);
    }
    bool UntilItBurns(float seconds = 3) {
        return game.Until([&] { return Burns(); }, seconds);
    }
    void Move(float x) { hero->SetPosition(hero->Position() + Vec3(x, 0)); }
    // Measures how far the beam rises, in degrees. The arcsine looks only at the height of the
    // direction, so beams to the left and to the right give the same sign. One frame is played at
    // the wanted rate before the first reading.
    float DegreesUpIn(float seconds, int rate) {
        const auto rise = [&] { return std::asin(laser->shootingDirection.Unit().y) / kDegrees; };
        Engine::Frame(1 / float(rate));
        const float before = rise();
        for (int frame = 0; frame < Round(seconds * float(rate)); ++frame) Engine::Frame(1 / float(rate));
        return rise() - before;
    }

    Ref<ShootingStateMachine> machine;
    Ref<LaserWeapon> laser;
};

TEST_F(LaserMachineTest, ItWarnsThenBurnsWhoStaysAndStopsHurtingWithItsBeam) {
    for (const Vec2 place : {Vec2{4.5f, 0}, {-16, 0}, {-6, 7}}) {
        SCOPED_TRACE(place.x);
        Face(place);
        const int health = Health();
        ASSERT_TRUE(UntilItWarns());
        EXPECT_EQ(machine->StateName(), "StateShooting");
        // The warning lasts at least 0.65 seconds, and the first damage has to follow within the
        // next 0.2.
        EXPECT_FALSE(UntilItBurns(0.65f));
        EXPECT_EQ(Health(), health);
        ASSERT_TRUE(game.Until([&] { return Health() < health; }, 0.2f));
        EXPECT_EQ(hero->lastReceivedDamageInfo.source, DamageSource::W03AlienLaser);
        EXPECT_TRUE(machine->animator->GetBool("Shoot"));

        ASSERT_TRUE(game.Until([&] { return !IsSeen(); }, 3));
        const int wounded = Health();
        // The wait until the next warning is pinned from both sides: none until 0.2 seconds before
        // TimeToFire, then one within 0.4.
        EXPECT_FALSE(UntilItWarns(machine->TimeToFire() - 0.2f));
        EXPECT_EQ(Health(), wounded);
        EXPECT_FALSE(machine->animator->GetBool("Shoot"));
        EXPECT_TRUE(UntilItWarns(0.4f));
    }
}

TEST_F(LaserMachineTest, TheBeamTurnsFasterWhileItWarnsAlikeOnBothSidesAndAtAnyFrameRate) {
    struct Case {
        float side;
        int rate;
        bool isElite;
        float burning; // rotation speed
    };
    hero->isInvulnerable = true;
    for (const Case& c : {Case{1, 60, false, 4}, {-1, 30, false, 4}, {-1, 240, false, 4}, {1, 60, true, 8}}) {
        SCOPED_TRACE(Join(c.side, " at ", c.rate));
        Face({4 * c.side, 6}, c.isElite);
        ASSERT_TRUE(UntilItWarns());
        // The hero moves from 4 to 16 units away sideways, so the steep beam has to rise a long
        // way and does not reach him while it is measured.
        Move(-12 * c.side);
        // The speed while warning is 11, which makes about 7.7 degrees in 0.4 seconds. While
        // burning it is 4, or 2.8 degrees; an elite has 8, and 2 when frozen.
        EXPECT_NEAR(DegreesUpIn(0.4f, c.rate), 0.4f * 11 * 1.745f, 0.3f);
        ASSERT_TRUE(UntilItBurns());
        EXPECT_NEAR(DegreesUpIn(0.4f, c.rate), 0.4f * c.burning * 1.745f, 0.3f);
        if (!c.isElite) continue;
        Damage(machine)->SetIsFrozen(true, 5);
        EXPECT_NEAR(DegreesUpIn(0.4f, c.rate), 0.4f * 2 * 1.745f, 0.3f);
    }
}

TEST_F(LaserMachineTest, ItTurnsRoundUnderItsFeetToAHeroWhoGotBehindIt) {
    hero->isInvulnerable = true;
    for (const float side : {1.f, -1.f}) {
        Face({4 * side, 7});
        ASSERT_TRUE(UntilItWarns());
        // With side = 1 the machine is 4 units to the right of the hero, who now lands 5 units
        // beyond it. After five frames it still faces the old way, because the beam has to swing
        // round first, and it must stay visible during the turn.
        Move(9 * side);
        game.Frames(5);
        EXPECT_EQ(machine->flippableObject->facingRight, side < 0);
        EXPECT_TRUE(game.Until([&] { return machine->flippableObject->facingRight == (side > 0); }, 1));
        EXPECT_TRUE(IsSeen());
    }
}

TEST_F(LaserMachineTest, TheBeamIsBrokenOffByAHeroWhoComesCloseByFrostAndByDeath) {
    hero->isInvulnerable = true;
    for (const bool burns : {false, true}) {
        const auto interrupt = [&](const std::function<void()>& act) {
            Face({8, 0});
            // Keeps a killed machine in the scene, so that its beam can still be examined after
            // the fatal hit.
            Damage(machine)->destructionDelay = 10;
            ASSERT_TRUE(burns ? UntilItBurns() : UntilItWarns());
            act();
            game.Frames(1);
            EXPECT_FALSE(IsSeen() || Burns() || laser->shoot) << burns;
        };
        // Brings the hero from 8 to 2.5 units, where the machine strikes instead of shooting.
        interrupt([&] { Move(5.5f); });
        EXPECT_TRUE(game.Until([&] { return machine->animator->IsIn("AttackClose"); }, 0.5f));

        interrupt([&] { Damage(machine)->SetIsFrozen(true, 0.3f); });
        // The wait starts afresh after the frost, so there is no warning until about TimeToFire
        // after the thaw.
        EXPECT_FALSE(UntilItWarns(0.2f + machine->TimeToFire()));
        EXPECT_TRUE(UntilItBurns(1.2f));

        interrupt([&] { Hit(machine, 1000); });
    }
}

TEST_F(LaserMachineTest, ItDoesNotShootAtAHeroWhomOnlyItsHeadSees) {
    Face({10, 0});
    machine->enemyHead = SceneObject::Make("High head");
    // The wall reaches 4 units above the machine's feet, so a head at 9 looks over it while the
    // laser does not. SeePlayer is true, and still no beam may come. Once the wall is gone the
    // warning follows at once, since the wait has already run out.
    machine->enemyHead->SetPosition(machine->Position() + Vec3(0, 9));
    const Ref<SceneObject> wall = SceneObject::Make("Wall");
    wall->SetPosition(machine->Position() - Vec3(3, 0));
    wall->AddComponent<BoxCollider>()->size = {1, 8};
    EXPECT_FALSE(UntilItWarns(1.5f));
    EXPECT_TRUE(machine->SeePlayer());
    DestroyNow(wall);
    EXPECT_TRUE(UntilItWarns(0.3f));
}
}
