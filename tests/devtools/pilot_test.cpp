/*
 * Sends the self-playing pilot through real rooms and checks that it gets where it was told to go.
 * PilotBench loads a room with open openings and without active enemies, and its Frame runs one
 * step: the pilot looks, the test gives its order, the keys are sent and the game moves on. Until
 * repeats that step until the order succeeds or time runs out, and Stand sets the hero down at a
 * starting point. One test replays leaps of the reach graph, another crosses from opening to
 * opening, and the others take up single difficult spots.
 */
#include "core/profile/game_data.h"
#include "devtools/quick_start.h"
#include "devtools/self_play/pilot.h"

#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "devtools/self_play/controls.h"
#include "hazards/blockade_wall.h"
#include "hero/hero_test.h"
#include "world/level_entrance.h"
#include "world/world.h"
#include "world/world_map.h"

#include <cstdlib>
#include <iterator>

namespace {
using Trip = Pilot::Trip;

// Keeps the page from walling up the openings of the first room that is loaded.
class OpeningKeeper : public Component {
public:
    // The keeper is made in one room and needed while the next one loads, so it has to survive the
    // change of scenes. It takes itself off the list after the first scene with "Room" in its
    // name; other scenes loaded before that don't use it up.
    void Created() override {
        KeepAcrossScenes(Object());
        Scenes::WhenPlacing().Add(*this, [this](Scene& scene) {
            const auto entrances = FindAllIn<LevelEntrance>(scene, Inactive::Include);
            for (const Ref<LevelEntrance>& entrance : entrances) entrance->testOpen = true;
            if (scene.name.find("Room") != std::string::npos) Scenes::WhenPlacing().Remove(*this);
        });
    }
};
COMPONENT(OpeningKeeper)

// The hero in a room without enemies, with all its openings open, and a pilot at the keys.
class PilotBench {
public:
    PilotBench(const std::string& room, uint64_t seed = 1) : game(GameBench::Everything, seed) {
        // A first room is loaded just so that the profile can be changed and the keeper made
        // before the room under test is placed.
        game.Start(QuickStart::kQuickestRoom);
        game.Frames(2);
        // A story that is still to be heard would take the first room's floor opening away.
        for (auto& fragment : GameData::FindInstance()->storyFragmentsList) fragment.visited = true;
        SceneObject::Make("Keeper")->AddComponent<OpeningKeeper>();
        game.Start(room);
        game.Frames(3);
        game.Until(GameBench::IsPagePlayed);
        game.Seconds(0.5f);
        hero = SessionData::FindInstance()->player;
        for (const Ref<DamageableObjectEnemy>& enemy : FindAll<DamageableObjectEnemy>())
            enemy->Object().SetActive(false);
        for (const Ref<BlockadeWall>& wall : FindAll<BlockadeWall>()) DestroyNow(wall->Object()); // a shaman's
        if (CurrentRoom()) CurrentRoom()->hasBlockedEnterances = false;
        // Two steps without an order let the pilot look at the room as it is now, after enemies
        // and walls have gone.
        Frame([] {});
        Frame([] {});
    }

    // The order matters: `play` decides by what Look has just seen, and the keys it chooses leave
    // with Send before the game moves. Health is refilled first, so that hazards along the way
    // don't add up to the hero's death.
    void Frame(const std::function<void()>& play) {
        hero->playerData.Health = hero->playerData.MaxHealth;
        pilot.Look(hero);
        play();
        controls.Send();
        game.Frames(1);
    }
    // The limit is in game seconds, counted by frames. The frame in which `play` succeeds is still
    // finished, so the game is one frame further when this returns.
    bool Until(const std::function<bool()>& play, float longest) {
        bool isDone = false;
        for (float time = 0; !isDone && time < longest; time += GameBench::kFrame) Frame([&] { isDone = play(); });
        return isDone;
    }
    void Stand(Vec2 feet) {
        controls.Send();
        hero->ResetMovement();
        // Set down slightly above the floor, so that the hero drops onto it rather than starting
        // inside it; the wait gives him time to land.
        hero->SetPosition(feet + Vec2(0, 0.1f));
        game.Seconds(0.3f);
    }

    GameBench game;
    Ref<PlatformerCharacter2D> hero;
    // Has to stand before the pilot, which is built with it and puts its keys there.
    Controls controls;
    Pilot pilot{controls};
};

// The environment variable takes precedence over `usual`, and both are split at white space. "all"
// counts as a keyword only when it is the single word. If ROOMS is set but empty, the list is
// empty and no room is played.
std::vector<std::string> RoomsToPlay(const char* usual) {
    const char* asked = std::getenv("ROOMS");
    std::istringstream words(asked ? asked : usual);
    std::vector<std::string> rooms{std::istream_iterator<std::string>(words), {}};
    if (rooms != std::vector<std::string>{"all"}) return rooms;
    rooms.clear();
    const GameBench game;
    for (const LevelDescription& room : World::ReadLevelDescriptions())
        if (!room.name.starts_with("W00_") && room.bosses.empty()) // lessons and bosses let nobody through
            rooms.push_back(room.name);
    return rooms;
}

// The content builder relies on this. The environment variable ROOMS plays all leaps of the rooms that it names.
TEST(PilotTest, TheLeapsOfTheGraphCanReallyBePlayed) {
    const bool rooms = std::getenv("ROOMS");
    for (const std::string& room : RoomsToPlay("W01_PracticeRoom_Floors W01_PracticeRoom_Fight")) {
        PilotBench bench(room);
        // An opening that still worked could take the hero out of the room in the middle of a
        // leap.
        for (const Ref<LevelEntrance>& entrance : FindAll<LevelEntrance>()) entrance->SetEnabled(false);
        const ReachGraph graph = bench.pilot.Graph(); // a copy, because the pilot may survey the room again
        int count = 0, played = 0, failed = 0;
        for (const ReachGraph::Spot& spot : graph.Spots())
            for (const ReachGraph::Move& move : spot.moves) {
                const ReachGraph::Spot& goal = graph[move.to];
                // Leaves out moves that depend on more than the leap itself: harm, climbing, a
                // lift at either end, or a goal in an opening.
                const bool isPlain = !move.hurts && !spot.hurts && !move.climbs && spot.lift == ReachGraph::kNone &&
                                     goal.lift == ReachGraph::kNone && goal.opening == ReachGraph::kNone;
                // Unless ROOMS is set, one plain leap in 23 is played to save time: of 100 it
                // would be numbers 23, 46, 69 and 92. The counter comes last in the condition, so
                // moves that were ruled out before don't advance it.
                if (move.kind != ReachGraph::Move::Kind::Leap || !isPlain || (!rooms && ++count % 23)) continue;
                bench.Stand(spot.feet);
                // The first wait orders the move until the hero is in his leap. The second gives
                // no more orders and lets the pilot finish it.
                bench.Until([&] { return bench.pilot.Play(move), bench.pilot.IsLeaping(); }, 1);
                bench.Until([&] { return !bench.pilot.IsLeaping(); }, 5);
                const int landed = bench.pilot.Spot();
                ++played;
                // Landing anywhere on the goal's ledge is enough, it needn't be the same spot. The
                // check for kNone must come first, since that is no index into the graph.
                if (landed != ReachGraph::kNone && graph[landed].ledge == goal.ledge) continue;
                ++failed;
                ADD_FAILURE() << Join(
                    room, " from ", spot.feet.x, " ", spot.feet.y, " to ", goal.feet.x, " ", goal.feet.y, " ended at ",
                    bench.hero->Position().x, " ", bench.hero->Position().y, "; start ", int(move.leap.start),
                    " steer ", move.leap.steerFrom, " dash ", move.leap.dashAt, " release ", move.leap.releaseAt);
            }
        // Keeps a room from passing without a single leap. When sampling, that takes at least 23
        // plain ones.
        EXPECT_GT(played, 0);
        if (rooms) Log(room, ": ", failed, " of ", played, " leaps failed");
    }
}

// Comes in as from next door, and is there when the opening is about to take the hero away.
bool Cross(PilotBench& bench, const Ref<LevelEntrance>& from, const Ref<LevelEntrance>& to) {
    World& world = *World::FindInstance();
    Level& room = *world.currentLevel;
    // All pairs of a room share one bench, so whatever an earlier crossing left switched off or
    // set is put back here and in the lines below.
    room.areEntrancesDisabled.assign(room.areEntrancesDisabled.size(), false);
    // The opening's position is relative to the room, while the world expects its own coordinates,
    // hence the sum.
    world.enteredEntranceWorldPosition = Vec2(from->Position()) + Vec2(room.position);
    world.placeAtClosestEntrance = true;
    world.worldMap->willGoToNextLevel = false;
    world.levelTimer = 0;
    bench.controls.Send();
    world.PlacePlayer();
    bool isAtOpening = false;
    // Reads the flag and clears it in one go, so that the test learns of the departure but the
    // world doesn't go on to the next room.
    bench.Until(
        [&] { return bench.pilot.Leave(to), isAtOpening = std::exchange(world.worldMap->willGoToNextLevel, false); },
        60);
    // Leaving through a wrong opening would set the flag too, so the hero must also be near the
    // one he was sent to.
    return isAtOpening && (bench.hero->Position() - to->Position()).Length() < 6;
}

// The environment variable ROOMS names other rooms, or says "all"; SEEDS says how often, each time with other variants.
TEST(PilotTest, ItCrossesRoomsFromEveryOpeningToEveryOther) {
    const char* seeds = std::getenv("SEEDS");
    for (const std::string& room : RoomsToPlay("W01_Room_11_21_01 W01_Room_13_21_01"))
        for (int seed = 1; seed <= (seeds ? std::atoi(seeds) : 1); ++seed) {
            PilotBench bench(room, uint64_t(seed));
            const std::vector<Ref<LevelEntrance>> entrances = FindAllIn<LevelEntrance>(Scenes::Active());
            // If an opening were missing from the scene, its crossings would silently be left out.
            ASSERT_EQ(entrances.size(), CurrentRoom()->description.entrancesPositions.size()) << room;
            for (const Ref<LevelEntrance>& from : entrances)
                for (const Ref<LevelEntrance>& to : entrances)
                    EXPECT_TRUE(from == to || Cross(bench, from, to))
                        << Join(room, " with seed ", seed, " from ", from->Object().name, " to ", to->Object().name,
                                " ended at ", bench.hero->Position().x, " ", bench.hero->Position().y);
        }
}

TEST(PilotTest, ItGetsOutOfAPitThatIsAsNarrowAsTheHero) {
    PilotBench bench("W03_Room_11_23_05");
    bench.Stand({10.5f, -9.8f});
    // No order is given here, just the height read: the way out has to come from the pilot's own
    // Look in each frame.
    EXPECT_TRUE(bench.Until([&] { return bench.hero->Position().y > -5; }, 5));
}

TEST(PilotTest, ItComesOutOfAFloorOpeningThatTheFriendDoesntTake) {
    PilotBench bench("W01_Room_11_26_04");
    GameMaster::SetCoopActive(true, {}, false);
    const std::vector<Ref<LevelEntrance>> entrances = FindAllIn<LevelEntrance>(Scenes::Active());
    // The room must have an opening on the side asked for, because the result of the search is
    // used unchecked.
    const auto at = [&](Direction side) {
        return *std::ranges::find(entrances, side, [](const auto& entrance) { return entrance->direction; });
    };
    const Ref<LevelEntrance> floor = at(Direction::Down), ceiling = at(Direction::Up);
    // The friend stays behind, so the hero can't leave alone. The test therefore looks for his
    // wish to leave close to the opening, not for the departure itself.
    const auto waitsAt = [&](const Ref<LevelEntrance>& entrance) {
        return bench.hero->wantsToLeaveLevel && (entrance->Position() - bench.hero->Position()).Length() < 6;
    };
    // Ends the test on failure, since coming out of the floor opening means nothing if he never
    // got into it.
    ASSERT_TRUE(bench.Until([&] { return bench.pilot.Leave(floor), waitsAt(floor); }, 30));
    EXPECT_TRUE(bench.Until([&] { return bench.pilot.Leave(ceiling), waitsAt(ceiling); }, 30));
}

// As in a fight, whose enemies are now on one side and now on the other.
TEST(PilotTest, ItStillFindsUpToALedgeWhenItHasOftenTurnedRoundThere) {
    PilotBench bench("W01_Room_11_28_02");
    const Vec2 edge{9, 2.4f}, ledge{5, 3}, floorBelow{11, -1.5f};
    const auto arrivesAt = [&](Vec2 place) { return bench.pilot.GoTo(place, 0.6f) == Trip::Arrived; };
    for (int times = 0; times < 8; ++times) {
        bench.Stand(edge);
        // One frame of the order to go up, which is broken off at once by the order to go down.
        // After eight such attempts the pilot must still be willing to take the way up.
        bench.Frame([&] { arrivesAt(ledge); });
        ASSERT_TRUE(bench.Until([&] { return arrivesAt(floorBelow); }, 5));
    }
    EXPECT_TRUE(bench.Until([&] { return arrivesAt(ledge); }, 10));
}

TEST(PilotTest, ItRidesALiftToWhereNoJumpLeads) {
    PilotBench bench("W01_PracticeRoom_Lifts");
    const ReachGraph& graph = bench.pilot.Graph();
    const Vec2 top = std::ranges::max(graph.Spots(), {}, [](const auto& spot) { return spot.feet.y; }).feet;
    // Makes sure that the highest spot of the graph really lies far above the hero; otherwise the
    // ride would prove nothing.
    ASSERT_GT(top.y, bench.hero->Position().y + 9);
    EXPECT_TRUE(bench.Until([&] { return bench.pilot.GoTo(top, 1) == Trip::Arrived; }, 30));
    // And back down again, from where the first ride ended.
    EXPECT_TRUE(
        bench.Until([&] { return bench.pilot.GoTo(FindObject("SpawnPoint_01")->Position(), 1) == Trip::Arrived; }, 30));
}

TEST(PilotTest, ItGetsUpByEveryKindOfPlatform) {
    for (const char* kind : {"Pad", "Crumble", "Burst", "Blinker", "Stream"}) {
        PilotBench bench(Join("W01_PracticeRoom_", kind));
        // The five rooms must agree on this: the goal lies 23 to the side of where the hero begins
        // and 9 above.
        const Vec2 top = Vec2(bench.hero->Position()) + Vec2(23, 9);
        EXPECT_TRUE(bench.Until([&] { return bench.pilot.GoTo(top, 2) == Trip::Arrived; }, 20)) << kind;
    }
}

TEST(PilotTest, ItLeavesAPlatformThatAlwaysCarriesItBack) {
    PilotBench bench("W03_Room_11_24_06", 5);
    // A reference to the world's own flag, so that clearing it below also keeps the page from
    // moving on.
    bool& isLeaving = World::FindInstance()->worldMap->willGoToNextLevel;
    const std::vector<Ref<LevelEntrance>> entrances = FindAllIn<LevelEntrance>(Scenes::Active());
    const Ref<LevelEntrance> below = *std::ranges::find(entrances, Direction::Left, &LevelEntrance::direction);
    for (const float x : {-8.3f, -10.f, -12.f}) { // the platforms have gone on each time
        bench.Stand({x, 5.4f});
        // Cleared after Stand, during which the game runs on, so that a departure counts only if
        // it comes from the order below.
        isLeaving = false;
        EXPECT_TRUE(bench.Until([&] { return bench.pilot.Leave(below), std::exchange(isLeaving, false); }, 30)) << x;
    }
}
}
