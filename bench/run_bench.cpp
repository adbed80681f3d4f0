#include "allocations.h"
#include "core/run/run_life_cycle.h"
#include "core/start/common_elements_loader.h"
#include "devtools/self_play/self_player.h"
#include "engine/log.h"
#include "game_bench.h"
#include "memory_in_use.h"

#include <benchmark/benchmark.h>

namespace {
constexpr int kRuns = 3;

// Three runs in one program, each from the title through a page, with all its rooms, fights and windows.
struct Runs {
    FrameTimes frames[kRuns];
    double megabytes[kRuns]{};            // in use at the title after each
    int quietFrames = 0, otherFrames = 0; // those without a call for memory, and the rest
    std::string failure;

    Runs() {
        GameBench game;
        game.Start();
        for (int run = 0; run < kRuns && failure.empty(); ++run) {
            SelfPlayer player({.pages = 1});
            while (!player.IsOver()) {
                player.Play();
                const size_t before = Allocations();
                game.Frames(1);
                ++(Allocations() == before ? quietFrames : otherFrames);
            }
            player.LetGo();
            failure = player.Failure();
            frames[run] = player.Frames();
            for (int presses = 0; presses < 100 && !GameBench::IsPagePlayed(); ++presses) { // until the next page opens
                game.Press("Submit");
                game.Seconds(0.1f);
            }
            GameplayTools::QuitGameAndGotoMenu(false, false);
            game.Until([] { return CommonElementsLoader::isMainMenu; });
            game.Seconds(1);
            megabytes[run] = MegabytesInUse();
        }
    }
    static const Runs& Played() {
        static const Runs runs;
        return runs;
    }
};

// Any of the runs may have been disturbed by another program, so the best one counts.
void Report(benchmark::State& state, double share) {
    const Runs& runs = Runs::Played();
    for (auto _ : state) {
    }
    double best = INFINITY;
    for (const FrameTimes& frames : runs.frames) best = std::min(best, double(frames.Of(share)));
    state.counters["milliseconds"] = best;
    if (!runs.failure.empty()) state.SkipWithError(runs.failure.c_str());
}
void OneFrameInAThousand(benchmark::State& state) {
    Report(state, 0.999);
}
void LongestFrame(benchmark::State& state) {
    Report(state, 1);
}
BENCHMARK(OneFrameInAThousand)->Iterations(1)->Repetitions(1);
BENCHMARK(LongestFrame)->Iterations(1)->Repetitions(1);

// A steady frame asks for no memory, but shots that fill a pool and changes of rooms may. Counts how many frames do.
void QuietFrames(benchmark::State& state) {
    const Runs& runs = Runs::Played();
    for (auto _ : state) {
    }
    state.counters["allocations"] = double(runs.otherFrames) / double(runs.quietFrames + runs.otherFrames);
    if (runs.quietFrames < runs.otherFrames) state.SkipWithError("steady frames ask for memory");
}
BENCHMARK(QuietFrames)->Iterations(1)->Repetitions(1);

void RunsInARow(benchmark::State& state) {
    const Runs& runs = Runs::Played();
    for (auto _ : state) {
    }
    Log("Megabytes after each run: ", runs.megabytes[0], ", ", runs.megabytes[1], ", ", runs.megabytes[2]);
    if (runs.megabytes[2] > runs.megabytes[1] + kLeakAllowed) state.SkipWithError("memory grows from run to run");
}
BENCHMARK(RunsInARow)->Iterations(1)->Repetitions(1);
}
