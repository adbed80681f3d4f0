#include "engine/engine.h"
#include "engine/log.h"
#include "engine/objects/life_cycle.h"
#include "engine/random.h"
#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/render/sprite_renderer.h"

#include <benchmark/benchmark.h>

// Moves and turns a little in every frame.
class Leaf : public Component {
public:
    float turn = 0;
    void Update() override {
        turn += 1;
        Object().SetLocalRotation(Rotation(turn));
        Object().SetLocalPosition(Object().LocalPosition() + Vec3(turn > 100 ? 0.001f : -0.001f, 0));
    }
};
COMPONENT(Leaf)

// The updates and the picture of a full fight, up to the last call to the graphics card. Drawing itself says nothing on
// a machine without one.
static void MovingSprites(benchmark::State& state) {
    Engine::Start({.window = false, .seed = 1});
    Ref<Camera> camera = SceneObject::Make("Camera")->AddComponent<Camera>();
    camera->isPerspective = true;
    camera->fieldOfView = 125;
    camera->SetPosition({0, 0, -10});
    Ref<Texture> texture = Texture::Make(8, 8);
    for (int i = 0; i < 20; ++i) Sprite::Make(Join("bench/", i), texture);
    for (int i = 0; i < state.range(0); ++i) {
        Ref<SpriteRenderer> renderer = SceneObject::Make("Sprite")->AddComponent<SpriteRenderer>();
        renderer->sprite = Sprite::Find(Join("bench/", i % 20));
        renderer->order = i % 10;
        renderer->SetPosition({Random(-30.f, 30.f), Random(-17.f, 17.f), Random(0.f, 5.f)});
        renderer->Object().AddComponent<Leaf>();
    }
    LifeCycle::RunStarts();
    for (auto _ : state) {
        LifeCycle::RunPass(ClassInfo::kUpdate);
        Renderer::Prepare();
    }
    Engine::Stop();
}
BENCHMARK(MovingSprites)->Arg(3000)->Unit(benchmark::kMillisecond);
