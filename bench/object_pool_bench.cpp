/*
 * Times a pooled object in two ways: taken from the pool and switched off again, or only switched
 * on and off. The difference between the two is what the pool itself costs.
 */
#include "common/object_pool.h"
#include "engine/engine.h"
#include "engine/scenes/scene.h"

#include <benchmark/benchmark.h>

namespace {
// Taking one of 200 splinters, and what switching an object on costs by itself.
void Pool(benchmark::State& state, bool takes) {
    Engine::Start({.window = false, .seed = 1});
    Ref<ObjectPool> pool = SceneObject::Make("ObjectPool")->AddComponent<ObjectPool>();
    Ref<SceneObject> splinter = SceneObject::Make("Splinter");
    splinter->AddComponent<PrefabInfo>()->projectUniquePrefabID = 1;
    Templates::Keep(splinter);
    pool->CreatePrefabsPoolIfNeeded(splinter, 200);
    int slot = 1;
    // Taken ahead of the loop, because SwitchOnAndOff never asks the pool and needs an object to
    // work on.
    Ref<SceneObject> one = pool->GetFromPoolRepositioned(splinter, {}, Rotation(0), slot);
    for (auto _ : state) {
        if (takes)
            one = pool->GetFromPoolRepositioned(splinter, {1, 2}, Rotation(30), slot);
        else
            one->SetActive(true);
        one->SetActive(false);
    }
    Engine::Stop();
}
BENCHMARK_CAPTURE(Pool, TakeAndGiveBack, true);
BENCHMARK_CAPTURE(Pool, SwitchOnAndOff, false);
}
