/*
 * Times the generating of one page from a given start room, in a run that is set up once.
 */
#include "core/run/session_data.h"
#include "game_bench.h"
#include "world/world.h"
#include "world/world_generator.h"

#include <benchmark/benchmark.h>

namespace {
void GeneratePage(benchmark::State& state, const char* startRoom, int page) {
    GameBench game;
    game.StartRun();
    World& world = *World::FindInstance();
    world.worldSubIndex = page;
    for (auto _ : state) {
        // Bosses and the current level of the last round are cleared, so that no iteration builds
        // on the one before.
        SessionData::FindInstance()->generatedBosses.clear();
        world.currentLevel = nullptr;
        WorldGenerator::initialLevel = startRoom;
        WorldGenerator(world).Generate();
    }
}
BENCHMARK_CAPTURE(GeneratePage, Book, "W01_Room_11_00_01", 2);
BENCHMARK_CAPTURE(GeneratePage, Epilogue, "W04_Room_12_00_01", 0);
}
