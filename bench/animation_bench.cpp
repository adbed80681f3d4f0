/*
 * Times Animators::Advance for 100 figures whose ten parts turn between two poses. The poses and a
 * looping state are built as JSON and become one controller that all figures share. The clock is
 * moved by one frame before the loop and not again, so the loop holds nothing but the advance
 * itself.
 */
#include "engine/animation/animator.h"
#include "engine/animation/animators.h"
#include "engine/animation/controller.h"
#include "engine/engine.h"
#include "engine/log.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"

#include <benchmark/benchmark.h>
#include <nlohmann/json.hpp>

// A frame of 100 running figures with ten moving parts each.
static void HundredRunningFigures(benchmark::State& state) {
    Engine::Start({.window = false, .seed = 1});
    Json pose = Json::object(), other = Json::object();
    for (int part = 0; part < 10; ++part) {
        pose[Join("part", part)] = 30 + part;
        other[Join("part", part)] = -20 - part;
    }
    Json document = {{"animator", "Runner"},
                     {"poses", {{"step", pose}, {"pass", other}}},
                     {"states", {{"Run", {{"loop", true}, {"keys", {{"0", "step"}, {"0.5", "pass"}}}}}}}};
    const AnimatorController* controller = AnimatorController::Add(document);
    for (int figure = 0; figure < 100; ++figure) {
        Ref<SceneObject> object = SceneObject::Make("Runner");
        for (int part = 0; part < 10; ++part) SceneObject::Make(Join("part", part), object);
        // Stays off until its animator has the controller, so it is never active with an empty
        // one.
        object->SetActive(false);
        object->AddComponent<Animator>()->controller = controller;
        object->SetActive(true);
    }
    Time::BeginFrame(0.016f);
    for (auto _ : state) Animators::Advance();
    // Neither pose leaves part3 at 0: it has 33 in one and -23 in the other.
    if (FindObject("part3")->LocalRotation() == Rotation(0)) state.SkipWithError("nothing moves");
    Engine::Stop();
}
BENCHMARK(HundredRunningFigures)->Unit(benchmark::kMillisecond);
