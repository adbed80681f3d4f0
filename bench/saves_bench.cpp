#include "core/common_elements_loader.h"
#include "core/game_data.h"
#include "core/storage_module.h"
#include "engine/data/bundle.h"
#include "engine/engine.h"
#include "engine/log.h"
#include "engine/scenes/scene.h"
#include "world/world.h"

#include <SDL.h>
#include <benchmark/benchmark.h>

#include <filesystem>

namespace {
// The game in a room, played by somebody who has seen most of it.
class Veteran {
public:
    Ref<GameData> data;

    Veteran() {
        std::unique_ptr<char, decltype(&SDL_free)> beside(SDL_GetBasePath(), SDL_free);
        std::string content = Join(beside.get(), "../content");
        Engine::Start({.contentFolder = content, .saveFolder = folder_, .window = false, .seed = 1});
        CommonElementsLoader::ResetToInitialValues();
        World::additiveElementsLoaded = false;
        Bundles::OpenFolder(content + "/AssetBundles");
        Scenes::Load("W01_Room_11_00_01");
        for (int i = 0; i < 10; ++i) Engine::Frame(1 / 60.f);
        data = GameData::FindInstance();
        for (int& value : data->heroStats.statsValues) value = 123456;
        for (int i = 0; i < 400; ++i) data->everSeenItems.insert(Join("Firearm_Revolver_", i));
        data->jsonSavedWorld.assign(2'000'000, ' ');
    }
    ~Veteran() {
        Engine::Stop();
        std::filesystem::remove_all(folder_);
    }

private:
    const std::string folder_ = std::filesystem::temp_directory_path() / Join("torvex-bench-saves-", getpid());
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
