/*
 * Puts single enemies of the W02 and W03 kinds before the hero and checks the timing and order of
 * their shots, what they do behind walls, and how they answer hits. Most tests go through
 * GunsFiring, which plays the game on and turns the shots into a string, so a whole series can be
 * compared at once. Because that call itself advances time, the order of calls in a test is its
 * timetable: an empty string means that this stretch passed in silence, and the next call goes on
 * from there. Walls are added, hidden or destroyed between calls to change what an enemy sees.
 */
#include "common/current.h"
#include "coop/lobby/multiplayer_lobby.h"
#include "coop/torvex_multiplayer.h"
#include "enemies/machines/machine_test.h"
#include "enemies/machines/w02_tank_state_machine.h"
#include "enemies/parts/flippable_object.h"
#include "enemies/shooters/railgun.h"
#include "engine/render/sprite_renderer.h"

namespace {
class FactoryMachineTest : public MachineTest {
protected:
    // The factor shortens the enemies' waiting times, so it is pinned after the inherited set-up;
    // the seconds in these tests are meant for the value 1.
    void SetUp() override {
        MachineTest::SetUp();
        GameMaster::EnemiesGlobalDangerFactor = 1;
    }
    // Returns which of the enemy's guns fire, in order. Their shots are taken out of the air.
    std::string GunsFiring(const Ref<ShootingStateMachine>& machine, float seconds, size_t most = 100) {
        const std::vector<Ref<Firearm>> guns = machine->GetComponentsInChildren<Firearm>();
        std::string fired;
        for (float time = 0; time < seconds && fired.size() < most; time += GameBench::kFrame) {
            game.Frames(1);
            for (const Ref<Firearm>& gun : guns) {
                if (!gun->didFireLastFrame) continue;
                fired += gun == machine->firearm ? '0' : '1';
                for (const Ref<Body>& shot : gun->projectilesList) shot->Object().SetActive(false);
            }
        }
        return fired;
    }
    static bool ShowsLine(const Ref<Component>& sniper) {
        return std::ranges::any_of(sniper->GetComponentsInChildren<SpriteRenderer>(),
                                   [](const auto& part) { return part->Name() == "Line" && part->IsEnabled(); });
    }
    Vec2 Ahead(float distance, float height) const { return Vec2(hero->Position()) + Vec2{distance, height}; }
};

TEST_F(FactoryMachineTest, MachinesHaveTheStatesThatDevicesCountOn) {
    const struct {
        const char* name;
        size_t states;
    } cases[] = {{"W02_Sniper_01", 18}, {"W02_Officer_01", 12}, {"W02_AcidSoldier_01", 14}};
    for (const auto& [name, states] : cases) {
        const auto machine = Put(name, {10, 0});
        game.Frames(2);
        EXPECT_EQ(machine->GetStates().size(), states) << name;
        Remove(machine);
    }
}

TEST_F(FactoryMachineTest, TheSniperShowsHisLineBeforeEveryShot) {
    for (const float side : {-1.f, 1.f}) {
        const auto sniper = Put("W02_Sniper_01", {12 * side, 0});
        for (int shot = 0; shot < 2; ++shot) {
            // Waits for the line to go out first, so that the next wait catches it as it appears
            // and the 0.7 seconds are measured from there.
            ASSERT_TRUE(game.Until([&] { return !ShowsLine(sniper); }, 1));
            ASSERT_TRUE(game.Until([&] { return ShowsLine(sniper); }, 4));
            EXPECT_EQ(GunsFiring(sniper, 0.7f), "") << "there is time to see it";
            EXPECT_EQ(GunsFiring(sniper, 1, 1), "0");
        }
        Remove(sniper);
    }
}

TEST_F(FactoryMachineTest, TheSniperHoldsHisFireWhileHisLineEndsOnSomethingElse) {
    const auto sniper = Put("W02_Sniper_01", {12, 0});
    const Ref<SceneObject> low = PutBlock(Ahead(2, 0.9f), {0.3f, 1.8f}); // he sees the hero's head over it
    EXPECT_EQ(GunsFiring(sniper, 5), "");
    EXPECT_TRUE(sniper->SeePlayer());
    DestroyNow(low);
    EXPECT_EQ(GunsFiring(sniper, 0.5f), "0");

    // This wall hides the hero completely, so the sniper no longer aims at him and sweeps his
    // rifle instead.
    PutBlock(Ahead(2, 4), {0.3f, 8});
    game.Seconds(1.5f);
    // Starting beyond both ends of the range of a signed angle makes the first look set both
    // values. The 80 looks cover 240 frames.
    float lowest = 180, highest = -180;
    for (int look = 0; look < 80; ++look, game.Frames(3)) {
        const float turn = Aiming::TurnOf(sniper->firearm->Object(), sniper->Object()).Signed();
        lowest = std::min(lowest, turn);
        highest = std::max(highest, turn);
    }
    EXPECT_NEAR(highest - lowest, 10, 1.5f) << "the sweep of his rifle";
    EXPECT_FALSE(ShowsLine(sniper));
}

TEST_F(FactoryMachineTest, TheSniperLaysMinesOnTheFloorButNoneBehindAWallOrBelowAnOpening) {
    const auto mines = [] {
        // Mines are found among the roots of the scene, by the start of their name, because they
        // do not hang on the sniper.
        std::vector<Ref<SceneObject>> found = Scenes::Active().Roots();
        std::erase_if(found, [](const auto& root) { return !root->name.starts_with("SniperMine"); });
        return found;
    };
    TorvexMultiplayer::Lobby()->isHost = false; // on a friend's device, too
    Put("W02_Sniper_01", {-10, 0});
    game.Frames(3);
    EXPECT_EQ(mines().size(), 2u);
    TorvexMultiplayer::Lobby()->isHost = true;
    // The wall stands 1.5 units beyond the second sniper and leaves him only one side to mine, so
    // the count goes from 2 to 3.
    PutBlock(Ahead(11.5f, 2), {0.3f, 4});
    Put("W02_Sniper_01", {10, 0});
    game.Frames(3);
    EXPECT_EQ(mines().size(), 3u);
    for (const auto& mine : mines()) EXPECT_NEAR(mine->Position().y, hero->Position().y, 0.2f);

    for (const auto& mine : mines()) DestroyNow(mine);
    // The opening lies 3.5 units to the left of the next sniper and 20 above the floor. The mine
    // on that side has to be left out, so the one that remains lies to his right.
    CurrentRoom()->description.entrancesPositions = {Vec2(hero->Position()) + Vec2(-13.5f, 20)};
    CurrentRoom()->description.entrancesDirections = {Direction::Up};
    Put("W02_Sniper_01", {-10, 0});
    game.Frames(3);
    ASSERT_EQ(mines().size(), 1u) << "none lies where heroes drop in";
    EXPECT_GT(mines()[0]->Position().x, hero->Position().x - 10);
}

TEST_F(FactoryMachineTest, TheOfficersPistolsTakeTurnsAndAHitBreaksHisSeries) {
    const auto officer = Put("W02_Officer_01", {10, 0});
    // The first series is 0101010 and ends on gun 0, so the next one begins with gun 1. Each
    // series does not start over with the main gun.
    EXPECT_EQ(GunsFiring(officer, 8, 9), "010101010") << "seven to a series, and the next goes on from there";
    Hit(officer, 1);
    EXPECT_EQ(GunsFiring(officer, 1), "");

    // The last shot before the hit came from gun 0, so the turn passes to gun 1 even across the
    // broken series.
    ASSERT_EQ(GunsFiring(officer, 2, 1), "1");
    Damage(officer)->isElite = true;
    Hit(officer, 1);
    EXPECT_EQ(GunsFiring(officer, 1.5f), "010101") << "an elite goes on";
}

TEST_F(FactoryMachineTest, TheOfficerDoesNotShakeWhenTwoHeroesHideOnBothSidesOfHim) {
    GameMaster::SetCoopActive(true, {}, false);
    // The heroes stand at 0 and 17 with the officer at 10 between them. The walls at 7 and 13 are
    // put up only after his first shot, so that he loses sight of both in the middle of a series.
    SessionData::FindInstance()->players.at(1)->SetPosition(Ahead(17, 0));
    const auto officer = Put("W02_Officer_01", {10, 0});
    ASSERT_NE(GunsFiring(officer, 8, 1), "");
    for (const float wall : {7.f, 13.f}) PutBlock(Ahead(wall, 4), {0.5f, 8});
    int turns = 0;
    for (int frame = 0; frame < 60; ++frame) { // his series lasts longer
        const bool facedRight = officer->flippableObject->facingRight;
        game.Frames(1);
        // Adds one for each change of direction. A machine that chose anew between two hidden
        // heroes in each frame would turn back and forth; a single turn is allowed.
        turns += officer->flippableObject->facingRight != facedRight;
    }
    EXPECT_FALSE(officer->SeePlayer());
    EXPECT_LE(turns, 1);
}

TEST_F(FactoryMachineTest, TheAcidSoldierFiresAtWallsOnlyAfterHeHasLostTheHero) {
    PutBlock(Ahead(0, 8), {30, 1});
    Ref<SceneObject> cover = PutBlock(Ahead(3, 2), {1, 4});
    const auto soldier = Put("W02_AcidSoldier_01", {10, 0});
    // Walls are in reach from the start, but he has not seen the hero yet and must not fire at
    // them.
    EXPECT_EQ(GunsFiring(soldier, 4), "");

    cover->SetActive(false);
    // A glimpse of 0.3 seconds is enough to make him fire later on. The shots come more than two
    // seconds apart, with the hero still out of sight.
    game.Seconds(0.3f);
    cover->SetActive(true);
    const std::vector<Shot> shots = ShotsOf(soldier, 8);
    ASSERT_GE(shots.size(), 2u);
    EXPECT_GT(shots[0].time, 2);
    EXPECT_GT(shots[1].time - shots[0].time, 2);
    EXPECT_FALSE(soldier->SeePlayer());
}

TEST_F(FactoryMachineTest, ARiposteAnswersAHitButNotOneDuringItsRest) {
    const auto beetle = Put("W03_AlienHeavy_02", {12, 0});
    EXPECT_EQ(GunsFiring(beetle, 6), "0") << "only its greeting";
    Hit(beetle, 1);
    EXPECT_EQ(GunsFiring(beetle, 1), "0");
    // This hit falls into the rest after the first answer and is ignored, not saved up: four more
    // seconds stay silent. By then the rest is over, and the next hit is answered.
    Hit(beetle, 1);
    EXPECT_EQ(GunsFiring(beetle, 4), "");
    Hit(beetle, 1);
    EXPECT_EQ(GunsFiring(beetle, 1), "0");
}

TEST_F(FactoryMachineTest, TheTanksCannonNeverSweepsThroughItsOwnHull) {
    const auto tank = Put<W02TankStateMachine>("W02_Tank_01", {10, 0});
    // With its own updates off, the tank's cannon is turned only by the calls below.
    tank->SetEnabled(false);
    tank->cannonRotationLimit = 30;
    game.Frames(1);
    const struct {
        // A limit of 30 bars the sector from 30 to 150 degrees. From 20 to 160 the short way leads
        // through it, so the cannon has to go round by 270. A target of 60 lies inside, so the
        // cannon rests at the edge, 30, and is not on target; 33 is close enough to the edge to
        // count.
        float from, target, end;
        bool isOnTarget;
    } cases[] = {{0, 180, 180, true},  {180, 20, 20, true},   {20, 160, 160, true}, {359, 1, 1, true},
                 {200, 60, 30, false}, {10, 120, 150, false}, {270, 33, 33, true}};
    for (const float step : {40.f, 400.f}) // the second stands for a low frame rate
        for (const auto& [from, target, end, isOnTarget] : cases) {
            SCOPED_TRACE(Join(from, " to ", target, " at ", step));
            tank->cannon->SetLocalRotation(Rotation(from));
            for (int frame = 0; frame < 600; ++frame) {
                tank->ThisFrameRotation(Rotation(target) * Vec2{-1, 0}, step);
                // Checked after each single turn, since a cannon that ends in the right place may
                // still have crossed the hull. The bound of 55 instead of 60 leaves 5 degrees of
                // tolerance.
                ASSERT_GT(std::abs(tank->cannon->LocalRotation().Degrees() - 90), 55);
            }
            EXPECT_NEAR(tank->cannon->LocalRotation().Degrees(), end, 5);
            EXPECT_EQ(tank->isLookingAtPlayer, isOnTarget);
        }
}

TEST_F(FactoryMachineTest, TheRailBeamWarnsThenHurtsThroughAWallAndPushesAway) {
    PutBlock(Ahead(3, 3), {1, 6});
    const auto tank = Put<W02TankStateMachine>("W02_Tank_01", {10, 0});
    for (int shot = 0; shot < 2; ++shot) {
        ASSERT_TRUE(game.Until([&] { return tank->railgun->isShooting; }, 6));
        EXPECT_GT(tank->Position().x, hero->Position().x + 5) << "it stops at the wall";
        EXPECT_GE(tank->railgun->GetWallCollisionPoints().size(), 2u);
        const int health = Health();
        const Vec3 stood = tank->Position(), heroStood = hero->Position();
        // The beam may not hurt during its first 0.9 seconds; the damage has to come before the
        // shooting ends. The hero is pushed at least half a unit to the left, while the tank must
        // not move at all.
        game.Seconds(0.9f);
        EXPECT_EQ(Health(), health);
        ASSERT_TRUE(game.Until([&] { return !tank->railgun->isShooting; }, 1));
        EXPECT_LT(Health(), health);
        EXPECT_LT(hero->Position().x, heroStood.x - 0.5f);
        EXPECT_EQ(tank->Position(), stood);
    }
}

TEST_F(FactoryMachineTest, TheGrenadiersCrateTakesHimWithIt) {
    const Ref<DamageableObjectEnemy> grenadier = PutAhead("W02_Grenadier_01", 12);
    game.Seconds(0.5f);
    const std::vector<Ref<DamageableObjectEnemy>> both = FindAllIn<DamageableObjectEnemy>(Scenes::Active());
    ASSERT_EQ(both.size(), 2u);
    // The comparison gives 1 when the grenadier is first in the list and 0 otherwise, so it picks
    // the other of the two, whichever order they come in.
    both[both[0] == grenadier]->Hit(30, {}, {}, {}, hero, 0);
    game.Seconds(0.5f);
    EXPECT_TRUE(!grenadier || grenadier->isDead);
}
}
