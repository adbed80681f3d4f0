/*
 * Flying enemies are met one at a time in a fixed place and watched through their animator's
 * states and the hero's health. Meet sets the hero back, replaces the flyer and fills the fields
 * that the helpers read, so it has to come before them. The tests then move the hero, freeze, hit
 * or push the flyer, or put rock in its way, and let frames pass before they check. At the end a
 * whole group hunts a hero through real rooms, where none may get into the rock.
 */
#include "enemies/flyers/flying_melee_attacker.h"
#include "enemies/flyers/follow_player_flying_agent.h"
#include "enemies/flying_object.h"
#include "enemies/machines/machine_test.h"
#include "enemies/parts/flippable_object.h"
#include "engine/physics/particle_touch.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "run_tools.h"

namespace {
class FlyersTest : public MachineTest {
protected:
    // The flyer takes the place of the one before.
    void Meet(std::string_view name, Vec2 offset) {
        // There is none on the first call, and one that blew itself up is gone already, so the
        // reference is tested first.
        if (flyer) Remove(flyer);
        Stand(At("SpawnPoint_01"));
        flyer = Put<FlyingObject>(name, offset);
        enemy = Damage(flyer);
        figure = flyer->animator;
    }
    // It returns as soon as the state is reached, and false only after the whole time. A test that
    // expects false therefore also proves that the state did not come during that time.
    bool UntilIn(const char* state, float seconds = 6) {
        return game.Until([&] { return figure->IsIn(state); }, seconds);
    }
    // Health is compared with that at the call, so wounds from before do not count.
    bool IsHurtWithin(float seconds) {
        const int health = Health();
        return game.Until([&] { return Health() < health; }, seconds);
    }

    Ref<FlyingObject> flyer;
    Ref<DamageableObjectEnemy> enemy;
    Ref<Animator> figure;
};

TEST_F(FlyersTest, EachWarnsAndThenHurtsAHeroWhoStandsStillOnEitherSide) {
    const struct {
        const char *name, *warning;
    } cases[] = {{"W01_Wasp_01", "Rears"},
                 {"W01_Wasp_04", "Shoot"},
                 {"W01_Wasp_04_Elite", "Shoot"},
                 {"W01_Skeleton_02", "WindUp"},
                 {"W01_Skeleton_02_Green", "Shoot"},
                 {"W02_Jetpacker_01", "Shoot"},
                 {"W02_Jetpacker_02", "ShootWarning"},
                 {"W03_Drone_02", "Shoot"},
                 {"W03_SpawnerWasp_01", "Primed"}};
    for (const auto& c : cases)
        for (const float side : {-1.f, 1.f}) {
            SCOPED_TRACE(Join(c.name, " at ", side));
            Meet(c.name, {11 * side, 0}); // on the ground, as a room places it
            // This is kept now because the flyer may be gone by the time the hero is hurt.
            const DamageSource source = enemy->damageInfo.source;
            EXPECT_TRUE(UntilIn(c.warning));
            // The warning must leave the hero at least 0.35 seconds, and the harm must follow
            // within the next 4.
            EXPECT_FALSE(IsHurtWithin(0.35f));
            EXPECT_TRUE(IsHurtWithin(4));
            EXPECT_EQ(hero->lastReceivedDamageInfo.source, source);
            if (flyer) Remove(flyer);
            // Shots still in the air would otherwise hurt him in the next case and be taken for
            // that flyer's.
            hero->isInvulnerable = true;
            game.Seconds(1.5f); // its shots fly past
            hero->isInvulnerable = false;
            SessionData::FindInstance()->AddHP(hero, 100);
        }
}

TEST_F(FlyersTest, AWallOrCamouflageHidesTheHeroButAHitGivesHimAway) {
    const struct {
        bool hasWall, isHit;
        float camouflage;
        bool follows;
    } cases[] = {{false, false, 0, true}, {true, false, 0, false}, {false, false, 50, false}, {true, true, 50, true}};
    for (const auto& c : cases) {
        Meet("W01_Wasp_01", {16, 4});
        // The wasp is 16 to the right, so a wall at 8 stands between them. In the other cases it
        // stands at -8, behind the hero, and hides nothing.
        const Ref<SceneObject> wall = PutBlock(Vec2(hero->Position()) + Vec2(c.hasWall ? 8 : -8, 3), {1, 12});
        // This is set in each case, also to 0, so that the camouflage of the case before does not
        // last.
        Item(Modifier::Camouflage) = c.camouflage;
        game.Frames(2);
        // The hit comes after the flyer had time to lose the hero, so following him again is owed
        // to the hit.
        if (c.isHit) Hit(flyer, 1);
        game.Frames(2);
        EXPECT_EQ(flyer->isFollowingPlayer, c.follows) << c.hasWall << c.isHit << c.camouflage;
        DestroyNow(wall);
    }
}

TEST_F(FlyersTest, IceDropsAFlyerUntilItThawsAndPoisonHalvesItsSpeedOnce) {
    Meet("W01_Wasp_01", {18, 6});
    game.Seconds(0.3f);
    const float x = flyer->Position().x;
    enemy->Hit(1, {}, {.elementalType = ElementalType::Ice}, {}, hero, 0);
    enemy->SetIsFrozen(true, 1.5f);
    game.Seconds(1.2f);
    // It hung about 6 up and is still frozen here, 1.2 seconds into 1.5. It must lie on the
    // ground, right below where it was.
    EXPECT_NEAR(flyer->Position().y, Feet() + 1, 0.3f);
    EXPECT_NEAR(flyer->Position().x, x, 0.5f);
    // The hero is to its left, so a smaller x means that it is after him again.
    EXPECT_TRUE(game.Until([&] { return flyer->Position().x < x - 2; }, 2));

    const float speed = flyer->agent->maxSpeed;
    // The second true in a row must not halve the speed again: a speed of 6 goes 6, 3, 3, 6.
    for (const bool isPoisoned : {false, true, true, false}) {
        flyer->OnChangeIsPoison(isPoisoned);
        EXPECT_FLOAT_EQ(flyer->agent->maxSpeed, isPoisoned ? speed / 2 : speed);
    }
}

TEST_F(FlyersTest, AHitCallsOffAWindUpButNotALunge) {
    for (const bool lunges : {false, true}) {
        Meet("W01_Wasp_01", {7, 3});
        // Rearing is the wind-up, which the hit must end without harm to the hero. Once the attack
        // has begun, the hit must neither stop the dash nor save him.
        ASSERT_TRUE(UntilIn(lunges ? "Attack" : "Rears"));
        Hit(flyer, 1);
        EXPECT_EQ(flyer->GetComponent<FlyingMeleeAttacker>()->isDashing, lunges);
        EXPECT_EQ(IsHurtWithin(1), lunges);
    }
}

TEST_F(FlyersTest, ALungeGoesThroughThinFloors) {
    for (const bool fromAbove : {true, false}) {
        SCOPED_TRACE(fromAbove);
        Stand(At("SpawnPoint_01"));
        const Ref<SceneObject> floor =
            PutBlock(Vec2(hero->Position()) + Vec2(0, 5), {8, 0.2f}, "CollisionOneWay", "Collision");
        Meet("W01_Wasp_01", {0, fromAbove ? 7.f : 1.f});
        // Meet puts the hero back on the ground, so he can be lifted only after it. The floor's
        // top is 5.1 up, and he is set just above it with the wasp below.
        if (!fromAbove) hero->SetPosition(hero->Position() + Vec3(0, 5.2f));
        ASSERT_TRUE(UntilIn("Attack"));
        EXPECT_TRUE(IsHurtWithin(1));
        DestroyNow(floor);
    }
}

TEST_F(FlyersTest, AHitPushesNoneIntoTheCornerOfARock) {
    const Vec2 middle = Vec2(hero->Position()) + Vec2(0, 9);
    PutBlock(middle, {2, 2});
    for (const float side : {-1.f, 1.f}) {
        Meet("W01_Wasp_01", {20, 4});
        // Without its own steering it cannot avoid the rock, so it is up to the knockback to keep
        // it out.
        flyer->SetSteering(false);
        // The rock reaches 1 to each side, which leaves 0.45 between its edge and the flyer's
        // middle. The first push goes straight at the rock and the second goes up along it.
        flyer->SetPosition(middle + Vec2(side * 1.45f, -1.05f)); // beside the rock and a little lower
        for (const Vec2 push : {Vec2(-side, 0), Vec2(0, 1)}) {
            flyer->hitKnockback->Add(push * 10);
            for (int frame = 0; frame < 20; ++frame) {
                game.Frames(1);
                // This is checked after each frame, since a flyer might be in the rock for a
                // moment and come out again.
                ASSERT_TRUE(Physics::InCircle(flyer->Position(), 0.3f, kWalls).empty()) << side << " " << frame;
            }
        }
    }
}

TEST_F(FlyersTest, TheRammerChargesThroughTheHeroIntoAWallAndIsDazed) {
    for (const float side : {-1.f, 1.f}) {
        Meet("W03_ChargeDrone_01", {10 * side, 0});
        const Ref<SceneObject> sight = flyer->Object().FindChild("Sight");
        ASSERT_TRUE(game.Until([&] { return sight->FindChild("Band")->IsActive(); }, 2));
        const Vec2 way = (hero->playerCenter->Position() - flyer->Position()).Unit();
        // The sight points down in its own space. A product above 0.99 means that it is less than
        // about 8 degrees off the line to the hero.
        EXPECT_GT(way.Dot(sight->WorldRotation() * Vec2(0, -1)), 0.99f);
        // From the moment the band shows, the hero has at least 0.7 seconds to get away.
        EXPECT_FALSE(IsHurtWithin(0.7f));
        EXPECT_TRUE(IsHurtWithin(1));
        ASSERT_TRUE(UntilIn("Dazed", 2));
        // It stays dazed for longer than 1.8 seconds, and must have recovered by 2.8.
        EXPECT_FALSE(UntilIn("Idle", 1.8f));
        EXPECT_TRUE(UntilIn("Idle", 1));
    }
}

TEST_F(FlyersTest, TheRammerNeedsAWideCorridorUnlessItIsNear) {
    const struct {
        float ahead;
        Vec2 rock;
        bool aims;
    } cases[] = {{10, {5, 4.2f}, false}, {3, {0.7f, 3.8f}, true}};
    for (const auto& c : cases) {
        Meet("W03_ChargeDrone_01", {c.ahead, 3.5f});
        // It must judge from where it is, for if it could move, it would change the distance or
        // find a freer way.
        flyer->agent->maxSpeed = 0;
        const Ref<SceneObject> rock = PutBlock(Vec2(hero->Position()) + c.rock, {0.6f, 0.6f});
        // When it should not aim, this waits the full second to make sure.
        EXPECT_EQ(game.Until([&] { return flyer->Object().FindChild("Sight")->IsActive(); }, 1), c.aims) << c.ahead;
        DestroyNow(rock);
    }
}

TEST_F(FlyersTest, AWaspComesNearerWhenALedgeWouldStopItsShots) {
    Meet("W01_Wasp_04", {8, 8});
    // The block's top is 6 above the ground and its edges are 1.8 from the middle. The hero stands
    // on top, and the wasp is then set 2.4 to the side, just past the edge.
    PutBlock({hero->Position().x, Feet() + 3}, {3.6f, 6});
    hero->SetPosition(hero->Position() + Vec3(0, 6.1f));
    game.Frames(20);
    flyer->SetPosition(hero->Position() + Vec3(2.4f, 0.2f));
    // It starts about 2.4 away, so it has to give up its place and come closer.
    EXPECT_TRUE(game.Until([&] { return (flyer->Position() - hero->Position()).Length() < 2; }, 2));
}

TEST_F(FlyersTest, ASkeletonWakesAfterAWhileOrAtOnceWhenHurt) {
    for (const bool isHurt : {false, true}) {
        Meet("W01_Skeleton_02", {12, 0});
        const Ref<StateMachineComponent> machine = flyer->GetComponent<StateMachineComponent>();
        game.Frames(2);
        EXPECT_EQ(machine->GetStates().size(), 4u);
        if (isHurt) Hit(flyer, 1);
        // Left alone, it still hides after 1.2 seconds and wakes in the 1.5 after that. When hurt,
        // it must be flying within 0.05.
        game.Seconds(isHurt ? 0.05f : 1.2f);
        EXPECT_EQ(machine->StateName(), isHurt ? "StateFlying" : "StateHidden");
        EXPECT_TRUE(UntilIn("Idle", 1.5f));
    }
}

TEST_F(FlyersTest, ASkeletonFollowsAHeroWhoLeavesItUpward) {
    hero->isInvulnerable = true;
    Meet("W01_Skeleton_02", {5, 1});
    ASSERT_TRUE(UntilIn("Attack"));
    const Ref<SceneObject> ledge = PutBlock(Vec2(hero->Position()) + Vec2(0, 10), {6, 1});
    // The ledge's top is 10.5 up, so he stands on it, and the skeleton below has to find its way
    // around.
    hero->SetPosition(hero->Position() + Vec3(0, 10.6f));
    Hit(flyer, 1); // or it might lose sight of him
    EXPECT_TRUE(game.Until([&] { return flyer->Position().y > hero->Position().y - 2; }, 6));
    DestroyNow(ledge);
}

TEST_F(FlyersTest, ASkeletonBetweenTwoHeroesKeepsToOneOfThem) {
    const Ref<PlatformerCharacter2D> second = LetFriendJoin();
    hero->isInvulnerable = second->isInvulnerable = true;
    const float middle = At("SpawnPoint_01").x;
    // Both heroes are held 4 to either side of the middle in each frame. A comparison that differs
    // adds 1, so the sum is the number of frames in which the flyer turned.
    const auto countTurns = [&](int frames) {
        int turns = 0;
        for (; frames > 0; --frames) {
            hero->SetPosition({middle - 4, hero->Position().y});
            second->SetPosition({middle + 4, second->Position().y});
            const bool facedRight = flyer->flippableObject->facingRight;
            game.Frames(1);
            turns += flyer->flippableObject->facingRight != facedRight;
        }
        return turns;
    };
    for (const char* name : {"W01_Skeleton_02_Green", "W01_Skeleton_02"}) {
        Meet(name, {0.7f, 5});
        // A skeleton that chose the nearer hero anew in each frame would swing back and forth near
        // the middle and exceed this.
        EXPECT_LT(countTurns(900), 8) << name;
    }
    flyer->flippableObject->Flip();
    // A newer message frame stands for word from the host. The flyer's own logic must then leave
    // it as it was just turned.
    ++enemy->lastReceivedObjectPositionMessageFrame;
    EXPECT_EQ(countTurns(60), 0) << "the host's device has turned it";
}

TEST_F(FlyersTest, IceDoesNotWakeASkeletonThatIsFarAway) {
    Meet("W01_Skeleton_02", {28, 0});
    game.Frames(2);
    const Vec3 bed = flyer->Position();
    enemy->SetIsFrozen(true, 0.5f);
    // The ice lasts half a second, so this also covers the time after the thaw.
    game.Seconds(2);
    EXPECT_EQ(flyer->GetComponent<StateMachineComponent>()->StateName(), "StateHidden");
    EXPECT_LT((flyer->Position() - bed).Length(), 1);
}

TEST_F(FlyersTest, TheFlameGoesOutWhenTheHeroGetsBehindItOrTheBurnerIsFrozen) {
    hero->isInvulnerable = true;
    for (const bool freezes : {false, true}) {
        Meet("W02_Jetpacker_02", {6, 3});
        // The flame is off until the burner shoots, so inactive parts must be searched too.
        const Ref<SceneObject> flame = flyer->GetComponentInChildren<ParticleTouch>(kInactiveToo)->Object();
        ASSERT_TRUE(UntilIn("Shoot"));
        EXPECT_TRUE(flame->IsActive());
        if (freezes)
            enemy->SetIsFrozen(true, 1);
        else
            hero->SetPosition({flyer->Position().x + 3, Feet()});
        game.Frames(2);
        EXPECT_FALSE(flame->IsActive());
    }
}

TEST_F(FlyersTest, ASwarmKeepsApartAndHoldsTogetherOnALongWay) {
    const struct {
        int neighbours;
        float toTarget, rise;
    } cases[] = {{1, 12, -3}, {3, 12, -9}, {4, 10, -12}, {4, 12, -11}};
    for (const auto& c : cases) {
        // The agents of the case before would otherwise be counted as neighbours.
        GameMaster::gm->flyingAgentsOnLevel.clear();
        for (int i = 0; i < c.neighbours; ++i) game.Put("W03_SpawnerWasp_01", Vec2(0, 4));
        game.Put("W03_SpawnerWasp_01", Vec2(8, 0)); // too far to count
        const auto agent = game.Put<FollowPlayerFlyingAgent>("W03_SpawnerWasp_01", Vec2());
        // Each neighbour 4 above adds 3 downward, so 1 gives -3 and 3 give -9. Four give -12 when
        // the target is 10 away, but -11 at 12, where holding together takes 1 back. The one 8 to
        // the side changes nothing.
        EXPECT_EQ(agent->chooseMovementDirection({c.toTarget, 0}, {}), Vec2(c.toTarget, c.rise));
    }
}

TEST_F(FlyersTest, APictureTurnsAlongItsWayAndIsMirroredRatherThanUpsideDown) {
    const Ref<SceneObject> rocket = SceneObject::Make("Rocket"), picture = SceneObject::Make("Picture", rocket);
    const Ref<Body> body = rocket->AddComponent<Body>();
    body->isKinematic = true;
    rocket->AddComponent(*ClassInfo::Find("RotateTowardsMovementDirection"));
    picture->AddComponent(*ClassInfo::Find("RotateUpwards"));
    // A way to the left is shown mirrored and half a turn back: up and left is 135 degrees, which
    // becomes -45. The order of the cases matters, because at rest the picture must keep the 45
    // and the mirroring of the case before.
    const struct {
        Vec2 velocity;
        float angle, mirror;
    } cases[] = {{{1, 1}, 45, 1}, {{-1, 1}, -45, -1}, {{-1, -1}, 45, -1}, {{0, 0}, 45, -1}, {{1, 0}, 0, 1}};
    for (const auto& c : cases) {
        body->velocity = c.velocity;
        game.Frames(3);
        EXPECT_NEAR(picture->WorldRotation().Signed(), c.angle, 0.1f);
        EXPECT_EQ(picture->LocalScale().x, c.mirror);
    }
}

// Flyers hunt a hero who jumps from place to place, and are shot toward the walls meanwhile.
void HuntThrough(const std::string& roomName, int places) {
    GameBench game;
    game.Start(roomName);
    game.Frames(3);
    RunTools::PressOnToNextPage(game); // a boss's card would stop the game
    const World::Room room = World::FindInstance()->currentLevel;
    const LevelDescription& description = room->description;
    World::FindInstance()->levelTimer = 10;
    // The room's own enemies would get in the way, so only the flyers put in below take part.
    for (const auto& other : FindAllIn<DamageableObjectEnemy>(*room->loadedScene))
        if (other) other->Object().SetActive(false);
    for (const auto& machine : FindAllIn<StateMachineComponent>(*room->loadedScene)) // some lead a boss from outside
        if (machine) machine->Object().SetActive(false);

    const auto anywhere = [&] {
        // The wish lies within the middle nine tenths of the room and may be in rock. The flight
        // map turns it into the nearest place that can be reached from the centre.
        const Vec2 wish = description.size * Vec2(Random(-0.45f, 0.45f), Random(-0.45f, 0.45f));
        return FlightMap::Current()->NearestReachable(description.center, description.center + wish);
    };
    std::vector<Ref<FlyingObject>> flyers;
    for (const char* name : {"W01_Wasp_01", "W01_Wasp_04_Elite", "W01_Skeleton_02", "W01_Skeleton_02_Green",
                             "W02_Jetpacker_02", "W03_ChargeDrone_01"}) {
        flyers.push_back(game.Put<FlyingObject>(name, anywhere()));
        flyers.back()->alwaysGoToPlayer = true;
        // They are pushed about for the whole hunt and must not die of it.
        flyers.back()->GetComponent<DamageableObjectEnemy>()->isInvulnerable = true;
    }
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
    hero->isInvulnerable = true;
    for (int i = 0; i < places; ++i) {
        const Vec2 place = anywhere();
        // The hero is pinned to each place for 150 frames, or he would fall from it.
        for (int frame = 0; frame < 150; ++frame) {
            hero->ResetMovement();
            hero->SetPosition(place);
            game.Frames(1);
            for (const Ref<FlyingObject>& flyer : flyers) {
                // That is a strong push in a random direction at frames 0, 50 and 100 of each
                // place.
                if (frame % 50 == 0) flyer->hitKnockback->Add(RandomDirection() * 50);
                // Only the flyer's middle is tested, as its edge may touch a wall. A failure ends
                // the hunt in this room, but not the test that called it.
                ASSERT_TRUE(Physics::InCircle(flyer->Position(), 0.01f, kWalls).empty())
                    << flyer->Name() << " in " << description.name << " at " << flyer->Position().x << ", "
                    << flyer->Position().y;
            }
        }
    }
}

TEST(FlyersInRoomsTest, NoneEndsUpInRock) {
    HuntThrough("W01_Room_21_22_01", 6);
}

// Too long for every change; .ci/soak runs it. The tutorial has no flyers, and they would fly through its gates.
TEST(FlyersInRoomsTest, DISABLED_NoneEndsUpInRockInAnyRoom) {
    // The game that reads the catalogue is gone before the first hunt starts its own.
    const std::vector<LevelDescription> catalogue = [] {
        GameBench game;
        return World::ReadLevelDescriptions();
    }();
    for (const LevelDescription& room : catalogue)
        if (!room.name.starts_with("W00_")) HuntThrough(room.name, 4);
}
}
