/*
 * Times the physics step together with 200 rays, once in a full fight and once beside fights that
 * are switched off. MakeFight builds the room, the enemies and the shots, and Step moves them and
 * casts the rays. Engine::Start comes first because it sets the seed for the random places and
 * speeds.
 */
#include "engine/engine.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/physics/terrain_path.h"
#include "engine/random.h"
#include "engine/scenes/scene.h"

#include <benchmark/benchmark.h>
#include <nlohmann/json.hpp>

namespace {
constexpr float kStep = 0.02f;

// Flies through enemies and turns back at walls, so that the fight goes on for ever.
class Bouncer : public Component {
public:
    void TriggerEntered(const Ref<Collider>& other) override {
        if (!As<TerrainPath>(other.Get())) return;
        Ref<Body> body = GetComponent<Body>();
        body->velocity = -body->velocity;
    }
};
COMPONENT(Bouncer)

void MakeRoom() {
    Ref<TerrainPath> room = SceneObject::Make("room")->AddComponent<TerrainPath>();
    room->fill = TerrainFill::InvertedClosed;
    for (int i = 0; i < 300; ++i) {
        // The points go round an oval of 35 by 14. The remainders shift them a little, point 4 by
        // 0.3 and 0.8 for instance, so the outline is uneven.
        Vec2 direction = Rotation(float(-i) * 360 / 300) * Vec2{1, 0};
        room->vertices.push_back({direction.x * 35 + float(i % 3) * 0.3f, direction.y * 14 + float(i % 5) * 0.2f});
    }
    room->Rebuild();
}

void MakeFight() {
    MakeRoom();
    for (int i = 0; i < 40; ++i) {
        Ref<SceneObject> enemy = SceneObject::Make("enemy");
        // Even the far corner, 20 by 8, lies well inside the oval of the room.
        enemy->SetPosition({Random(-20.f, 20.f), Random(-8.f, 8.f)});
        Ref<Body> body = enemy->AddComponent<Body>();
        body->isKinematic = true;
        body->velocity = RandomDirection() * 0.1f;
        enemy->AddComponent<BoxCollider>()->size = {2, 3};
        Ref<BoxCollider> trigger = enemy->AddComponent<BoxCollider>();
        // Reaches 0.25 beyond the solid box on each side.
        trigger->size = {2.5f, 3.5f};
        trigger->isTrigger = true;
    }
    for (int i = 0; i < 400; ++i) {
        Ref<SceneObject> bullet = SceneObject::Make("bullet");
        bullet->SetPosition({Random(-20.f, 20.f), Random(-8.f, 8.f)});
        bullet->AddComponent<CircleCollider>()->radius = 0.2f;
        bullet->AddComponent<Bouncer>();
        Ref<Body> body = bullet->AddComponent<Body>();
        body->isSwept = true;
        body->gravityScale = 0;
        // At 60 a shot covers 1.2 in a step of 0.02, three times its own width of 0.4.
        body->velocity = RandomDirection() * Random(10.f, 60.f);
        bullet->layer = 2;
    }
    // Shots are paired with Default only; no pair of Shots with Shots is listed.
    Layers::Set(Json::parse(R"({"layers": {"Default": 0, "Shots": 2}, "collide": [["Default", "Shots"]]})"));
}

void Step(int rays) {
    Physics::Step(kStep);
    for (int i = 0; i < rays; ++i) {
        // The rays start from a grid of 20 by 10, two apart across and one apart upwards: ray 47
        // starts at -6, -3. Each is turned 37 degrees further than the last.
        Vec2 from{float(i % 20) * 2 - 20, float(i / 20) - 5};
        benchmark::DoNotOptimize(Physics::Ray(from, Rotation(float(i) * 37) * Vec2{1, 0}, 60, kWalls));
    }
}

void PhysicsFullFight(benchmark::State& state) {
    Engine::Start({.window = false, .seed = 1});
    MakeFight();
    // One second of the fight, 50 steps of 0.02, passes before the timing.
    for (int i = 0; i < 50; ++i) Step(200);
    for (auto _ : state) Step(200);
    Engine::Stop();
}
BENCHMARK(PhysicsFullFight)->Unit(benchmark::kMicrosecond);

void PhysicsSleepingRooms(benchmark::State& state) { // as much as with none
    Engine::Start({.window = false, .seed = 1});
    for (int i = 0; i < state.range(0); ++i) {
        MakeFight();
        // A step while the fight is still active, so physics has met its bodies before they are
        // switched off.
        Step(0);
        Scenes::Active().SetRootsActive(false);
    }
    // One more untimed step after the last room is switched off, so the loop doesn't begin with
    // that change.
    Step(0);
    for (auto _ : state) Step(200);
    Engine::Stop();
}
BENCHMARK(PhysicsSleepingRooms)->Arg(0)->Arg(27)->Unit(benchmark::kMicrosecond);
}
