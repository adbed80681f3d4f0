/*
 * Lets the self-player fight each kind of boss and finds the dearest stretch of 30 frames.
 * HeaviestMoment plays one fight to its end, and HeaviestBossMoment keeps the highest figure of
 * all kinds and hands it over as a counter.
 */
#include "boss_fight.h"
#include "thread_time.h"
#include "world/generator/boss_lists.h"

#include <benchmark/benchmark.h>

namespace {
constexpr int kMomentFrames = 30;

// Milliseconds a frame in the busiest half second of a fight, without what the self-playing hero thinks.
double HeaviestMoment(DamageSource kind) {
    BossFight fight(kind);
    fight.CloseCard();
    SelfPlayer player({.staysInRoom = true});
    double heaviest = 0;
    while (fight.room->HasBoss() && !player.IsOver()) {
        double spent = 0;
        for (int frame = 0; frame < kMomentFrames; ++frame) {
            player.Play();
            const double start = ThreadMilliseconds();
            // The clock is read on both sides of this call alone, so the player's turn above stays
            // out.
            fight.game.Frames(1);
            spent += ThreadMilliseconds() - start;
        }
        if (fight.HealthShare() <= 0) break; // the last boss's end loads the next scene
        // An average: 45 ms spent in 30 frames count as 1.5.
        heaviest = std::max(heaviest, spent / kMomentFrames);
    }
    return heaviest;
}

void HeaviestBossMoment(benchmark::State& state) {
    double heaviest = 0;
    for (auto _ : state)
        for (const DamageSource kind : AllBosses()) {
            const double milliseconds = HeaviestMoment(kind);
            if (milliseconds > heaviest) std::fprintf(stderr, "%s: %.2f ms\n", NameOf(kind).c_str(), milliseconds);
            heaviest = std::max(heaviest, milliseconds);
        }
    // Summary takes this counter in place of the time measured around the loop.
    state.counters["milliseconds"] = heaviest;
}
BENCHMARK(HeaviestBossMoment)->Iterations(1)->Repetitions(1);
}
