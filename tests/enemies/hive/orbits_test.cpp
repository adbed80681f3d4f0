/*
 * Checks rings of orbs that circle an enemy or the hero: how they form, are launched, share a
 * pool, close gaps and are kept in step on a client. Some tests place the real enemy and let its
 * firearm run, others call the firearm's setup directly or build bare orbiters with just the
 * components they need. Orbs are pooled objects, so a ring may hold a reference to one that has
 * since been handed to another ring, and several checks turn on that.
 */
#include "../machines/machine_test.h"
#include "combat/projectiles/ammo.h"
#include "coop/messages/enemy_messages.h"
#include "enemies/orbits/circular_movement.h"
#include "enemies/orbits/moving_circle_firearm.h"
#include "enemies/orbits/on_circle_keep_distance_between.h"

namespace {
// Holds the helpers that place a whole enemy or a bare orbiter. The enemy placed last is kept in
// machine, so that a test can hit or remove it while working with its firearm.
class OrbitTest : public MachineTest {
protected:
    // The firearm is found among the enemy's children. A second call overwrites machine, after
    // which the first enemy can be reached only through its own firearm.
    Ref<MovingCircleFirearm> PutBrain(float ahead) {
        machine = Put("W03_AlienPsionic_01", {ahead, 0});
        return machine->GetComponentInChildren<MovingCircleFirearm>();
    }
    Ref<CircularMovement> PutOrbiter(float startAngle) const {
        const Ref<CircularMovement> movement = SceneObject::Make("Orbiter")->AddComponent<CircularMovement>();
        movement->center = hero->Object();
        movement->startAngle = startAngle;
        return movement;
    }
    static int OrbsInTheRoom() { return int(FindAll<CircularMovement>().size()); }

    Ref<ShootingStateMachine> machine;
};

TEST_F(OrbitTest, TheRingFormsBeforeItIsSentAtTheHeroOneByOne) {
    for (const float side : {1.f, -1.f}) {
        Stand(At("SpawnPoint_01"));
        const auto gun = PutBrain(12 * side);
        const int health = Health();
        ASSERT_TRUE(game.Until([&] { return gun->projectilesOnOrbit.size() == 6; }, 3));
        ASSERT_TRUE(game.Until([&] { return !gun->goingToEnableBullets; }, 2));
        // The first orb may already have been sent off when the bullets are enabled, so five of
        // the six are enough.
        EXPECT_GE(gun->projectilesOnOrbit.size(), 5u);
        for (const auto& orb : gun->projectilesOnOrbit) {
            EXPECT_NEAR((orb->Position() - gun->Position()).Length(), gun->radius, 0.01f);
            EXPECT_TRUE(orb->GetComponent<Collider>()->IsEnabled());
        }
        ASSERT_TRUE(game.Until([&] { return Health() < health; }, 2));
        EXPECT_EQ(hero->lastReceivedDamageInfo.source, DamageSource::W03AlienPsionic);
        EXPECT_TRUE(game.Until([&] { return machine->StateName() == "StateIdleSeeing"; }, 3));
        Remove(machine);
        game.Seconds(2);
    }
}

TEST_F(OrbitTest, NoOrbStaysBehindItsOwner) {
    for (const bool hasStopped : {false, true}) {
        const auto gun = PutBrain(12);
        // The owner is killed at two moments: when its first orb exists, and when shooting has
        // begun.
        ASSERT_TRUE(game.Until([&] { return hasStopped ? gun->shoot : !gun->projectilesOnOrbit.empty(); }, 3));
        Hit(machine, 1000);
        game.Seconds(0.3f);
        // Orbs still in the room must be flying rather than hanging where the ring was. One that
        // has already gone passes as well.
        for (const Ref<Ammo>& orb : FindAll<Ammo>())
            EXPECT_GT(orb->GetComponent<Body>()->velocity.Length(), 1) << hasStopped;
    }
}

TEST_F(OrbitTest, AnOrbThatWasShotDownIsNotLaunchedFromAnotherRing) {
    const auto first = PutBrain(14), second = PutBrain(-14);
    game.Frames(2);
    first->InitalizeOrbitalBullets(false);
    // Switching the orbs off stands for their being shot down, which frees them for the pool while
    // the first ring still refers to them.
    for (const auto& orb : first->projectilesOnOrbit) orb->SetActive(false);
    // Asking for all 24 forces the second ring to take the very objects the first had. If the
    // first kept them, it could launch orbs that aren't its own.
    second->numberOfBullets = 24; // the whole pool
    second->InitalizeOrbitalBullets(false);
    game.Frames(1);
    EXPECT_TRUE(first->projectilesOnOrbit.empty());
    EXPECT_EQ(OrbsInTheRoom(), 24);
}

TEST_F(OrbitTest, SurvivorsCloseTheGap) {
    for (const int count : {3, 5}) {
        std::vector<Ref<SceneObject>> ring;
        for (int i = 0; i < count; ++i) ring.push_back(PutOrbiter(360.f / float(count) * float(i))->Object());
        for (const auto& object : ring) {
            const auto spacing = object->AddComponent<OnCircleKeepDistanceBetween>();
            spacing->objectsOnCircle = ring;
            spacing->radius = 5;
            spacing->storedSpeed = 1;
            // The spacing asked for is that of the ring after one death: 180 degrees for two
            // survivors of three, 90 for four of five.
            spacing->demandedAngle = 360.f / float(count - 1);
        }
        game.Frames(1);
        // The test leaves the dead entry in every list, so the spacing has to cope with it. The
        // gap between the last and second orbiter starts at 240 or 144 degrees and must shrink to
        // 180 or 90.
        DestroyNow(ring[0]);
        game.Seconds(8);
        EXPECT_NEAR(ring.back()->GetComponent<OnCircleKeepDistanceBetween>()->CalculateAngularDistance(*ring[1]),
                    360.f / float(count - 1), 5);
    }
}

// A client drops a number that has grown out of range.
TEST_F(OrbitTest, TheAngleStaysWithinATurnBothWays) {
    for (const bool goesLeft : {false, true}) {
        const auto movement = PutOrbiter(0);
        movement->moveLeft = goesLeft;
        movement->moveSpeed = 30;
        game.Seconds(1);
        // The bound applies to the absolute value, because moving one way makes the angle grow and
        // the other makes it fall below zero.
        EXPECT_LE(std::abs(movement->baseAngleRadians), 2 * kPi) << goesLeft;
    }
}

TEST_F(OrbitTest, TheClientTakesTheHostsAngleOnlyWhenItIsOffAndSane) {
    const auto movement = PutOrbiter(0);
    const auto synced = movement->Object().AddComponent<SyncedObject>();
    // The message names its target only by ID, so the object has to be registered by hand before
    // it can be found.
    World::FindInstance()->currentLevel->syncedObjectsByID[synced->objectID] = synced;
    movement->InitialPosition();
    // An angle off by 0.02 is ignored, also when it is 0.02 short of a full turn, and so is one
    // that is not a number; 0.1 is taken. The accepted case must come last, since the angle
    // carries over and the others expect 0. The speed is taken in all four.
    for (const auto& [sent, kept] : {std::pair{0.02f, 0.f}, {2 * kPi - 0.02f, 0}, {NAN, 0}, {0.1f, 0.1f}}) {
        CircularMovementSyncMessage message;
        message.objectID = synced->objectID;
        message.position = movement->Position();
        message.baseAngleRadians = sent;
        message.moveSpeed = 7;
        message.Process();
        EXPECT_EQ(movement->baseAngleRadians, kept);
        EXPECT_EQ(movement->moveSpeed, 7);
    }
}
}
