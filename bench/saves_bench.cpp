#include "core/profile/game_data.h"
#include "core/profile/storage_module.h"
#include "engine/log.h"
#include "game_bench.h"

#include <benchmark/benchmark.h>

namespace {
// The game in a room, played by somebody who has seen most of it.
class Veteran {
public:
    GameBench game;
    Ref<GameData> data;

    Veteran() {
        game.Start("W01_PracticeRoom_Pit");
        game.Frames(10);
        data = GameData::FindInstance();
        for (int& value : data->heroStats.statsValues) value = 123456;
        for (int i = 0; i < 400; ++i) data->everSeenItems.insert(Join("Firearm_Revolver_", i));
        data->jsonSavedWorld.assign(2'000'000, ' ');
    }
};

void StoreProfile(benchmark::State& state) {
    Veteran veteran;
    for (auto _ : state) {
        veteran.data->Store(true, true);
        state.PauseTiming();
        StorageModule::Get().Finish();
        state.ResumeTiming();
    }
}
BENCHMARK(StoreProfile)->Iterations(5); // each writes to the log

// From the disk to the heroes' looks.
void LoadProfile(benchmark::State& state) {
    Veteran veteran;
    veteran.data->Store(true, true);
    for (auto _ : state) veteran.data->LoadFromStorageModule();
}
BENCHMARK(LoadProfile)->Iterations(5)->MeasureProcessCPUTime();
}
