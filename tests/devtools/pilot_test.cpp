#include "devtools/self_play/pilot.h"

#include "combat/damageable_object_enemy.h"
#include "devtools/self_play/controls.h"
#include "engine/data/bundle.h"
#include "hero/hero_test.h"
#include "world/level_entrance.h"
#include "world/world.h"
#include "world/world_map.h"

#include <cstdlib>

namespace {
using Trip = Pilot::Trip;

// The hero in a room without enemies, with all its openings open, and a pilot at the keys.
class PilotBench {
public:
    PilotBench(const std::string& room, uint64_t seed = 1) : game(GameBench::Everything, seed) {
        game.Start(room);
        game.Seconds(0.5f);
        hero = SessionData::FindInstance()->player;
        for (const Ref<DamageableObjectEnemy>& enemy : FindAll<DamageableObjectEnemy>())
            enemy->Object().SetActive(false);
        Frame([] {});
        Frame([] {});
    }

    void Frame(const std::function<void()>& play) {
        hero->playerData.Health = hero->playerData.MaxHealth;
        pilot.Look(hero);
        play();
        controls.Send();
        game.Frames(1);
    }
    bool Until(const std::function<bool()>& play, float longest) {
        bool isDone = false;
        for (float time = 0; !isDone && time < longest; time += GameBench::kFrame) Frame([&] { isDone = play(); });
        return isDone;
    }
    void Stand(Vec2 feet) {
        controls.Send();
        hero->ResetMovement();
        hero->SetPosition(feet + Vec2(0, 0.1f));
        game.Seconds(0.3f);
    }

    GameBench game;
    Ref<PlatformerCharacter2D> hero;
    Controls controls;
    Pilot pilot{controls};
};

// The content builder relies on this. The environment variable ROOMS plays all leaps of the rooms that it names.
TEST(PilotTest, TheLeapsOfTheGraphCanReallyBePlayed) {
    const char* rooms = std::getenv("ROOMS");
    std::istringstream names(rooms ? rooms : "W01_PracticeRoom_Floors W01_PracticeRoom_Slopes W01_PracticeRoom_Fight");
    for (std::string room; names >> room;) {
        PilotBench bench(room);
        const ReachGraph& graph = bench.pilot.Graph();
        int count = 0, played = 0, failed = 0;
        for (const ReachGraph::Spot& spot : graph.Spots())
            for (const ReachGraph::Move& move : spot.moves) {
                const ReachGraph::Spot& goal = graph[move.to];
                const bool isPlain = !move.hurts && !spot.hurts && !move.climbs && spot.lift == ReachGraph::kNone &&
                                     goal.lift == ReachGraph::kNone && goal.opening == ReachGraph::kNone;
                if (move.kind != ReachGraph::Move::Kind::Leap || !isPlain || (!rooms && ++count % 23)) continue;
                bench.Stand(spot.feet);
                bench.Until([&] { return bench.pilot.Play(move), bench.pilot.IsLeaping(); }, 1);
                bench.Until([&] { return !bench.pilot.IsLeaping(); }, 5);
                const int landed = bench.pilot.Spot();
                ++played;
                if (landed != ReachGraph::kNone && graph[landed].ledge == goal.ledge) continue;
                ++failed;
                ADD_FAILURE() << Join(
                    room, " from ", spot.feet.x, " ", spot.feet.y, " to ", goal.feet.x, " ", goal.feet.y, " ended at ",
                    bench.hero->Position().x, " ", bench.hero->Position().y, "; start ", int(move.leap.start),
                    " steer ", move.leap.steerFrom, " dash ", move.leap.dashAt, " release ", move.leap.releaseAt);
            }
        EXPECT_GT(played, 0);
        if (rooms) Log(room, ": ", failed, " of ", played, " leaps failed");
    }
}

TEST(PilotTest, ItRidesALiftToWhereNoJumpLeads) {
    PilotBench bench("W01_PracticeRoom_Lifts");
    const ReachGraph& graph = bench.pilot.Graph();
    const Vec2 top = std::ranges::max(graph.Spots(), {}, [](const auto& spot) { return spot.feet.y; }).feet;
    ASSERT_GT(top.y, bench.hero->Position().y + 9);
    EXPECT_TRUE(bench.Until([&] { return bench.pilot.GoTo(top, 1) == Trip::Arrived; }, 30));
    EXPECT_TRUE(
        bench.Until([&] { return bench.pilot.GoTo(FindObject("SpawnPoint_01")->Position(), 1) == Trip::Arrived; }, 30));
}
}
