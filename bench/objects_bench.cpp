/*
 * Measures what objects cost the engine: many idle components, copies of a figure, a pool that is
 * emptied and filled, and rooms that are switched off. Each benchmark starts the engine, builds
 * its objects, in most cases runs a few untimed rounds, and stops the engine at the end.
 * MakeFigure supplies the figure for the copies and for the rooms.
 */
#include "allocations.h"
#include "common/object_pool.h"
#include "engine/animation/animator.h"
#include "engine/engine.h"
#include "engine/log.h"
#include "engine/objects/life_cycle.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/render/sprite_renderer.h"
#include "engine/scenes/scene.h"

#include <benchmark/benchmark.h>

namespace {
constexpr float kFrame = 1 / 60.f;

// Has something to remember, and no steps of its own.
class Quiet : public Component {
public:
    std::string label = "a mark that doesn't fit into the string itself";
    std::vector<float> numbers{1, 2, 3};
    Ref<SceneObject> owner;
    float strength = 1, reach = 2;
    int kind = 0;
    FIELDS(label, numbers, owner, strength, reach, kind)
};
COMPONENT(Quiet)

class Patrol : public Component {
public:
    // The step, not the place. It grows by 0.001 with each update, so three updates move the
    // object by 0.001 + 0.002 + 0.003 = 0.006.
    float way = 0;
    void Update() override { SetPosition(Position() + Vec3(way += 0.001f, 0)); }
    // Does nothing but wake in each frame, so that an active figure has a routine to resume as
    // well as an update.
    Routine Watch() {
        while (true) co_await NextFrame();
    }
    void Enabled() override { StartRoutine(Watch()); }
};
COMPONENT(Patrol)

void QuietComponents(benchmark::State& state) {
    Engine::Start({.window = false, .seed = 1});
    // Four components to an object: 20000 makes 5000 objects. With 0 there are none, which shows
    // what an empty frame costs.
    for (int i = 0; i < state.range(0) / 4; ++i) {
        Ref<SceneObject> object = SceneObject::Make("stone");
        for (int c = 0; c < 4; ++c) object->AddComponent<Quiet>();
    }
    for (int i = 0; i < 3; ++i) Engine::Frame(kFrame);
    for (auto _ : state) Engine::Frame(kFrame);
    Engine::Stop();
}
BENCHMARK(QuietComponents)->Arg(0)->Arg(20000)->Unit(benchmark::kMillisecond);

// 20 objects such as an enemy has: parts that are seen, two that are hit, and what it knows of itself.
Ref<SceneObject> MakeFigure() {
    Ref<SceneObject> top = SceneObject::Make("figure");
    // Comes back switched off, so callers can still add to it. They must switch it on themselves.
    top->SetActive(false);
    top->AddComponent<Quiet>()->owner = top;
    top->AddComponent<Body>()->isKinematic = true;
    for (int i = 0; i < 19; ++i) {
        // Every third part hangs on the top, and the next two on that part: 1 and 2 belong to 0, 4
        // and 5 to 3. So the tree is three levels deep.
        Ref<SceneObject> part = SceneObject::Make(Join("part", i), i % 3 ? top->Child(top->ChildCount() - 1) : top);
        part->AddComponent<SpriteRenderer>();
        if (i % 8 == 1) part->AddComponent<BoxCollider>();
        // These point back to the top, so the figure has references among its own objects and not
        // just plain values.
        if (i % 4 == 2) part->AddComponent<Quiet>()->owner = top;
    }
    return top;
}

void FiftyCopiesOfTwentyObjects(benchmark::State& state) {
    Engine::Start({.window = false, .seed = 1});
    Ref<SceneObject> figure = Templates::Keep(MakeFigure());
    figure->SetActive(true);
    std::vector<Ref<SceneObject>> copies;
    for (auto _ : state) {
        for (int i = 0; i < 50; ++i) copies.push_back(Instantiate(figure, Vec3(float(i), 0)));
        state.PauseTiming();
        // Clearing away stays off the clock. The list lets go of the copies before FreeMemory
        // runs, so it holds none of them by then.
        for (const Ref<SceneObject>& copy : copies) DestroyNow(copy);
        copies.clear();
        LifeCycle::FreeMemory();
        state.ResumeTiming();
    }
    Engine::Stop();
}
BENCHMARK(FiftyCopiesOfTwentyObjects)->Unit(benchmark::kMillisecond);

void ThousandPooledObjects(benchmark::State& state) {
    Engine::Start({.window = false, .seed = 1});
    Ref<ObjectPool> pool = SceneObject::Make("pool")->AddComponent<ObjectPool>();
    Ref<SceneObject> spark = SceneObject::Make("spark");
    spark->SetActive(false);
    spark->AddComponent<PrefabInfo>()->projectUniquePrefabID = 1;
    spark->AddComponent<SpriteRenderer>();
    spark->AddComponent<Quiet>();
    spark = Templates::Keep(spark);
    spark->SetActive(true);
    pool->CreatePrefabsPoolIfNeeded(spark, 1000);
    std::vector<Ref<SceneObject>> taken;
    // Room for all of them at once. As clear keeps that room, the list asks for no memory while
    // allocations are counted.
    taken.reserve(1000);
    auto takeAll = [&] {
        for (int i = 0; i < 1000; ++i) taken.push_back(pool->GetFromPoolRepositioned(spark, {float(i), 0}));
        // Nothing is given back until all 1000 are out, which is as many as the pool was made for.
        for (const Ref<SceneObject>& each : taken) each->SetActive(false);
        taken.clear();
    };
    // Three rounds with a frame after each, so that what is allocated only at first is done before
    // the count starts.
    for (int i = 0; i < 3; ++i, Engine::Frame(kFrame)) takeAll();
    size_t before = Allocations();
    for (auto _ : state) takeAll();
    // The limit holds for all iterations together, not for each.
    if (size_t asked = Allocations() - before; asked > 10) // the measuring itself needs a few
        state.SkipWithError(Join("asked for memory ", asked, " times").c_str());
    Engine::Stop();
}
BENCHMARK(ThousandPooledObjects)->Unit(benchmark::kMillisecond);

void SleepingRooms(benchmark::State& state) {
    Engine::Start({.window = false, .seed = 1});
    for (int room = 0; room < state.range(0); ++room) {
        for (int i = 0; i < 20; ++i) {
            Ref<SceneObject> figure = MakeFigure();
            figure->AddComponent<Patrol>();
            figure->AddComponent<Animator>();
            figure->SetActive(true);
        }
        // The room lives through one frame before it is switched off, so its figures have been
        // active and are not merely unused. With 27 rooms that makes 540 figures of 20 objects
        // each.
        Engine::Frame(kFrame);
        Scenes::Active().SetRootsActive(false);
    }
    for (int i = 0; i < 3; ++i) Engine::Frame(kFrame);
    for (auto _ : state) Engine::Frame(kFrame);
    Engine::Stop();
}
BENCHMARK(SleepingRooms)->Arg(0)->Arg(27)->Unit(benchmark::kMillisecond);
}
