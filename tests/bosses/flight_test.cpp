/*
 * Checks how flying bosses choose their points and move between them, alone, with two heroes and
 * as a client that follows its host. The fixture puts points and a bare flyer into the sky above
 * the hero, while two tests use real fights. A test for a client turns the lobby's host flag off,
 * gives the orders a host would send, and turns the flag on again at its end. Places come from the
 * hero's position at the time of the call, so a test that moves him has to work out its goals
 * beforehand.
 */
#include "boss_fight.h"
#include "bosses/move_to_point.h"
#include "bosses/path_boss_point.h"
#include "common/current.h"
#include "coop/lobby/multiplayer_lobby.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "enemies/paths/path_points.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/input/scripted_input.h"
#include "fight_test.h"

#include <set>

namespace {
class BossFlightTest : public FightTest {
protected:
    // Places count from a spot high above the hero, too far for him to attract anybody.
    Vec2 Sky(Vec2 place) const { return Vec2(hero->Position()) + Vec2(0, 14) + place; }

    Ref<PathBossPoint> Point(Vec2 place) { return game.Put<PathBossPoint>("FlightPoint", Sky(place)); }

    Ref<MoveToPoint> PutFlyer(MoveToPoint::MoveType type, Vec2 place) const {
        const Ref<SceneObject> flyer = SceneObject::Make("Flyer");
        flyer->SetPosition(Sky(place));
        // Gives the flyer the object ID by which a peer's message finds it.
        flyer->AddComponent<SyncedObject>();
        const Ref<MoveToPoint> flight = flyer->AddComponent<MoveToPoint>();
        flight->moveType = type;
        return flight;
    }
};

TEST_F(BossFlightTest, AnEasedFlightTakesTwoSecondsLeansOnItsWayAndEndsInARest) {
    Point({-10, 0}), Point({10, 0});
    const Ref<MoveToPoint> flight = PutFlyer(MoveToPoint::MoveType::RandomPoints, {});
    flight->rotateToMovingDirection = flight->stayOnPostion = true;
    flight->maxDeviationAngle = 20;
    game.Seconds(1);
    const float side = flight->flyingHorizontalDirection;
    // Which of the two points is drawn first is open, so the side is read from the flight. After 1
    // of 2 seconds an even ease has covered half of the 10 units, and the lean is at its full 20
    // degrees, against the way it flies.
    EXPECT_NEAR(flight->Position().x, Sky({5 * side, 0}).x, 0.3f);
    EXPECT_NEAR(flight->Object().WorldRotation().Signed(), -20 * side, 0.5f);

    ASSERT_TRUE(game.Until([&] { return !flight->isFlying; }, 1));
    const Vec3 resting = flight->Position();
    EXPECT_NEAR(resting.x, Sky({10 * side, 0}).x, 0.2f);
    game.Seconds(0.4f);
    EXPECT_EQ(flight->Position(), resting);
}

TEST_F(BossFlightTest, LettersAboveEachOtherMakeAColumnAndItFollowsTheHeroThere) {
    for (const Vec2 place : {Vec2(12, -3), Vec2(-12, 0), Vec2(0, 0), Vec2(12, 0), Vec2(0, -3)}) Point(place);
    const Ref<MoveToPoint> flight = PutFlyer(MoveToPoint::MoveType::PointsInZones, {-12, 0});
    // Worked out before the hero moves, since Sky would then give a place 7 units further right.
    const Vec2 topRight = Sky({12, 0});
    const auto& zones = flight->Columns()->zonesTransforms;
    ASSERT_EQ(zones.size(), 3u);
    // Columns run from left to right and each begins with its top point: (12, 0) comes first here
    // although (12, -3) was put down earlier.
    EXPECT_EQ(Vec2(zones[2].columnsTransforms.at(0)->Position()), topRight);

    // At 7 units he is 5 from the column at 12 and 7 from the one at 0, so the right one is
    // nearest, and the flyer has to cross over from -12.
    hero->SetPosition(hero->Position() + Vec3(7, 0));
    EXPECT_TRUE(game.Until([&] { return std::abs(flight->Position().x - topRight.x) < 0.2f; }, 5));
}

TEST_F(BossFlightTest, OfTwoHeroesItFollowsTheOneWhoIsAlive) {
    ScriptedPad pad;
    // The new pad needs a frame to be listed among the controllers, from which the first is taken
    // below.
    game.Frames(1);
    GameMaster::SetCoopActive(true, Input::Controllers(ControllerType::Joystick).at(0), false);
    const Ref<PlatformerCharacter2D> friendOfHis = SessionData::FindInstance()->players.at(1);
    EXPECT_EQ(OrFirstHero({}), hero);
    SessionData::FindInstance()->ReduceHP(hero, 1000);
    ASSERT_TRUE(game.Until([&] { return hero->isDead; }, 1));
    EXPECT_EQ(OrFirstHero({}), friendOfHis);
}

// He takes turns on the two, who stand far apart.
TEST(TwoHeroes, ABossHoversOverTheOneHeIsAfter) {
    constexpr float kBeside = 4; // units
    BossFight fight(DamageSource::W02BossHeli02, 1, [] { GameMaster::SetCoopActive(true, {}, false); });
    fight.CloseCard();
    const Ref<BossStateMachine> boss = fight.machines.at(0);
    const auto& heroes = SessionData::FindInstance()->players;
    for (const Ref<PlatformerCharacter2D>& target : {heroes[1], heroes[0]}) {
        // Runs at each check of the wait. The heroes are put back 12 units left and right of the
        // room's middle, 24 apart, so a boss within 4 units of one can't be near the other. The
        // target is set again each time, because the boss also chooses for himself.
        const auto hovers = [&] {
            for (const Ref<PlatformerCharacter2D>& each : heroes) {
                each->isInvulnerable = true;
                each->ResetMovement();
                each->SetPosition(
                    Vec2(fight.room->description.center.x + (each->playerIndex ? 12.f : -12.f), each->Position().y));
            }
            boss->player = target;
            return std::abs(boss->Body()->Position().x - target->Position().x) < kBeside;
        };
        EXPECT_TRUE(fight.game.Until(hovers, 8)) << "hero " << target->playerIndex + 1;
    }
}

TEST_F(BossFlightTest, OverAMeshItVisitsEveryPointButCrossesNoWall) {
    const std::vector points = {Point({-6, 0}), Point({6, 0}), Point({-6, -6}), Point({6, -6})};
    PutBlock(Sky({0, 0}), {1, 3});
    const Ref<MoveToPoint> flight = PutFlyer(MoveToPoint::MoveType::PointsFromMesh, {-5, 0});
    flight->stopWhileRotating = true;
    std::set<const SceneObject*> visited;
    game.Until(
        [&] {
            EXPECT_GT((Vec2(flight->Position()) - Sky({0, 0})).Length(), 2);
            if (flight->toMovePoint) visited.insert(flight->toMovePoint.Get());
            // Lets the wait run its full 15 seconds, so that the distance to the wall is checked
            // all the way.
            return false;
        },
        15);
    EXPECT_EQ(visited.size(), points.size());
    // The upper right point is still known as the closest on that side, but the block between them
    // keeps it from being a neighbour to fly to. The way there leads round below, through the
    // other two points.
    EXPECT_EQ(points[0]->closestNeighbours[PathBossPoint::Right], points[1]);
    EXPECT_FALSE(points[0]->neighbours[PathBossPoint::Right]);
}

TEST_F(BossFlightTest, APointPrefersTheHeroAndOfEqualsTheOneBelow) {
    const std::vector points = {Point({0, 0}), Point({0, 1}), Point({0, -1}), Point({0, -12})};
    for (const Ref<PathBossPoint>& point : points) point->FindNeighbours({points[0], points[1], points[2]}, 0.1f);
    EXPECT_EQ(points[0]->GetNeighbourWithHighestPriority(), points[2]);
    // Set by hand and read before a frame passes, as the points work out their own priority while
    // the game runs, which the loop below relies on.
    points[1]->priority = 1;
    EXPECT_EQ(points[0]->GetNeighbourWithHighestPriority(), points[1]);

    // The hero's pull reaches 12 units: just inside it a point gets 8, just outside it 0.
    for (const auto& [distance, priority] : {std::pair(11.9f, 8), std::pair(12.1f, 0)}) {
        points[3]->SetPosition(hero->playerCenter->Position() + Vec3(distance, 0));
        game.Frames(2);
        EXPECT_EQ(points[3]->priority, priority);
    }
}

TEST_F(BossFlightTest, AClientLeavesEachPointWithItsHost) {
    const std::vector points = {Point({-10, 0}), Point({0, 0}), Point({10, 0})};
    TorvexMultiplayer::Lobby()->isHost = false;
    const Ref<MoveToPoint> flight = PutFlyer(MoveToPoint::MoveType::PointsInZones, {});
    flight->stayOnPostion = true;
    const auto rests = [&](float seconds) {
        const Vec3 place = flight->Position();
        game.Seconds(seconds);
        return flight->Position() == place;
    };
    const auto arrives = [&] {
        return game.Until([&] { return flight->isFlying; }, 1) && game.Until([&] { return !flight->isFlying; }, 3);
    };
    game.Frames(2);
    flight->FollowHostTo(points[0]->Object());
    EXPECT_TRUE(arrives());
    EXPECT_TRUE(rests(0.8f)) << "the host has drawn the same point again";
    flight->FollowHostTo(points[2]->Object());
    // The order came while it was at rest, so it waits about half a second first: still there
    // after 0.45 seconds, gone by 0.55.
    EXPECT_TRUE(rests(0.45f));
    EXPECT_FALSE(rests(0.1f));
    // This order comes during the flight to points[2]. After that landing the client must go on at
    // once, without a rest of its own.
    flight->FollowHostTo(points[1]->Object());
    EXPECT_TRUE(arrives());
    EXPECT_FALSE(rests(0.1f)) << "the host has rested already";
    // The flag belongs to the lobby and not to the test, so it is put back for what runs next. A
    // fatal assertion further up would return before this line.
    TorvexMultiplayer::Lobby()->isHost = true;
}

TEST(Helicopter, AClientHearsItBankIntoEachFlight) {
    BossFight fight(DamageSource::W02BossHeli01);
    fight.CloseCard();
    const Ref<MoveToPoint> flight = fight.machines.at(0)->GetComponentInParent<MoveToPoint>();
    TorvexMultiplayer::Lobby()->isHost = false;
    for (int flights = 0; flights < 2; ++flights) {
        // Silenced before each flight, so that an event instance found afterwards has to come from
        // the new one. The second round shows that it isn't only the first flight that is heard.
        flight->movementTurnSoundEmitter->Stop(true);
        flight->FollowHostTo(flight->Columns()->GetRandomPoint(flight->lastChosenPoint));
        fight.game.Seconds(0.1f);
        EXPECT_TRUE(flight->movementTurnSoundEmitter->EventInstance());
    }
    TorvexMultiplayer::Lobby()->isHost = true;
}

TEST_F(BossFlightTest, AClientBeginsEachFlightThatTheStatesAskForWhereTheLastOneEnded) {
    Point({-10, 0}), Point({10, 0});
    TorvexMultiplayer::Lobby()->isHost = false;
    const Ref<MoveToPoint> flight = PutFlyer(MoveToPoint::MoveType::CustomPosition, {});
    // Its own place as the first goal gives it nowhere to go until the loop sets another.
    flight->customPosition = flight->Position();
    for (const Vec2 goal : {Vec2(0, 8), Vec2(6, 8), Vec2()}) {
        game.Frames(2);
        const Vec2 before = flight->Position();
        flight->customPosition = Sky(goal);
        game.Frames(2);
        // Two frames of flight are short, so a larger step is a jump. If the second flight began
        // where the first did, at (0, 0) and not at (0, 8), it would show here as 8 units.
        EXPECT_LT((Vec2(flight->Position()) - before).Length(), 0.2f);
        EXPECT_TRUE(game.Until([&] { return !flight->isFlying; }, 3));
    }
    TorvexMultiplayer::Lobby()->isHost = true;
}

// His host puts him in his place all the time, so that he may never quite reach a point.
TEST_F(BossFlightTest, OverAMeshAClientTurnsToEachPointAsSoonAsItsHostDoes) {
    const std::vector points = {Point({-6, 0}), Point({6, 0}), Point({-6, -6}), Point({6, -6})};
    const Ref<MoveToPoint> flight = PutFlyer(MoveToPoint::MoveType::PointsFromMesh, {-5, 0});
    // Kept slow, so that the next order comes while it is still on its way and it has to turn
    // without arriving.
    flight->linearMovingSpeed = 1;
    TorvexMultiplayer::Lobby()->isHost = false;
    for (const size_t next : {3, 0, 1, 2}) {
        flight->FollowHostTo(flight->PointAt(points[next]->Position()));
        game.Seconds(0.5f);
        EXPECT_EQ(flight->toMovePoint.Get(), &points[next]->Object());
    }
    TorvexMultiplayer::Lobby()->isHost = true;
}

TEST_F(BossFlightTest, ThePeersPointIsTakenOnlyIfTheRoomHasIt) {
    const Ref<PathBossPoint> known = Point({10, 0});
    const Ref<MoveToPoint> flight = PutFlyer(MoveToPoint::MoveType::RandomPoints, {});
    game.Frames(1);
    ChosenPathPointMessage message;
    message.objectID = flight->GetComponent<SyncedObject>()->objectID;
    // One unit beside the known point: a near miss must not be taken for it, and no point is
    // chosen at all.
    message.pointPosition = Sky({11, 0});
    message.Process();
    EXPECT_FALSE(flight->nextPoint);
    message.pointPosition = known->Position();
    message.Process();
    EXPECT_EQ(flight->nextPoint.Get(), &known->Object());
}
}
