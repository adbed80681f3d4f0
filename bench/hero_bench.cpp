/*
 * Times whole frames of a co-op game in a room with slopes, with both players' input set anew
 * before each frame.
 */
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"

#include <benchmark/benchmark.h>

namespace {
// A whole frame with two heroes who run to and fro, jump and turn their aim.
void TwoHeroes(benchmark::State& state) {
    GameBench game;
    game.Start("W01_PracticeRoom_Slopes");
    game.Frames(5);
    GameMaster::SetCoopActive(true, {}, false);
    if (SessionData::FindInstance()->activePlayers.size() != 2) return state.SkipWithError("there is one hero only");
    int frame = 0;
    for (auto _ : state) {
        for (int player : {0, 1}) {
            // Player 0 starts to the left and player 1 to the right; both turn every 60 frames.
            float way = (frame / 60 + player) % 2 ? 1.f : -1.f;
            game.Hold("Horizontal", way, player);
            game.Hold("AimX", way, player);
            // The aim swings up and down once in about 126 frames, 20 times two pi.
            game.Hold("AimY", std::sin(float(frame) / 20), player);
            game.Hold("Jump", frame % 50 < 10, player);
        }
        game.Frames(1);
        ++frame;
    }
}
BENCHMARK(TwoHeroes)->Unit(benchmark::kMillisecond);
}
