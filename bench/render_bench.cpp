#include "engine/engine.h"
#include "engine/random.h"
#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/render/sprite_renderer.h"

#include <benchmark/benchmark.h>

// Preparing the picture of a full fight: at most 2 ms for 3000 sprites that all move and turn, up to the last call to
// the graphics card. Drawing itself says nothing on a machine without one.
static void MovingSprites(benchmark::State& state) {
    Engine::Start({.window = false, .seed = 1});
    Ref<Camera> camera = SceneObject::Make("Camera")->AddComponent<Camera>();
    camera->isPerspective = true;
    camera->fieldOfView = 125;
    camera->SetPosition({0, 0, -10});
    std::vector<Ref<SceneObject>> objects;
    for (int i = 0; i < state.range(0); ++i) {
        Ref<SpriteRenderer> renderer = SceneObject::Make("Sprite")->AddComponent<SpriteRenderer>();
        renderer->sprite = Sprite::Find("bench/" + std::to_string(i % 20));
        renderer->order = i % 10;
        renderer->SetPosition({Random(-30.f, 30.f), Random(-17.f, 17.f), Random(0.f, 5.f)});
        objects.push_back(renderer->Object());
    }
    float turn = 0;
    for (auto _ : state) {
        turn += 1;
        for (const Ref<SceneObject>& object : objects) {
            object->SetLocalRotation(Rotation(turn));
            object->SetLocalPosition(object->LocalPosition() + Vec3(turn > 100 ? 0.001f : -0.001f, 0));
        }
        Renderer::Prepare();
    }
    Engine::Stop();
}
BENCHMARK(MovingSprites)->Arg(3000)->Unit(benchmark::kMillisecond);
