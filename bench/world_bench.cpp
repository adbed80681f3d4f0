#include "devtools/developer_tools.h"
#include "devtools/quick_start.h"
#include "memory_in_use.h"
#include "run_tools.h"
#include "thread_time.h"

#include <benchmark/benchmark.h>

using namespace RunTools;

namespace {
struct SafeRun : GameBench {
    SafeRun(int book, int page) {
        DeveloperTools::isPlayerImmortal = true;
        StartRun(book, page);
    }
    ~SafeRun() { DeveloperTools::isPlayerImmortal = false; }
};

// From the old page's end to the new one's last room, one room a frame.
void LoadPage(benchmark::State& state) {
    const int book = int(state.range(0));
    SafeRun game(book, 0);
    for (auto _ : state) {
        QuickStart::NewRun(book);
        game.Until(GameBench::IsPagePlayed);
    }
}
BENCHMARK(LoadPage)->Arg(0)->Arg(3)->Iterations(1)->Repetitions(2)->MeasureProcessCPUTime();

// The longest frame on a walk through every room of a page, each with the stored run.
void ChangeRoom(benchmark::State& state) {
    SafeRun game(0, 2);
    double longest = 0;
    for (const World::Room& goal : TheWorld().RoomsOfGrid())
        for (const World::Room& next : WayTo(goal)) {
            const Ref<LevelEntrance> entrance = EntranceTo(next);
            const double start = ThreadMilliseconds();
            entrance->EnterEntrance();
            game.Frames(1);
            longest = std::max(longest, ThreadMilliseconds() - start);
            game.Frames(2);
        }
    for (auto _ : state) {
    }
    state.counters["milliseconds"] = longest;
}
BENCHMARK(ChangeRoom)->Iterations(1)->Repetitions(2);

void FiftyPages(benchmark::State& state) {
    SafeRun game(0, 0);
    const auto turn = [&](int pages) {
        for (; pages > 0; --pages) {
            TheWorld().worldSubIndex = 0; // the book never ends
            TurnPage(game);
        }
        return MegabytesInUse();
    };
    const double before = turn(20); // by then the caches are full, also those of sounds and music
    double after = 0;
    for (auto _ : state) after = turn(50);
    Log("Megabytes after twenty pages: ", before, ", fifty later: ", after);
    if (after > before + kLeakAllowed) state.SkipWithError("memory grows from page to page");
}
BENCHMARK(FiftyPages)->Iterations(1)->Repetitions(1);
}
