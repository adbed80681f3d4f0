#include "coop/hero_messages.h"
#include "coop/torvex_multiplayer.h"
#include "engine/engine.h"
#include "engine/objects/scene_object.h"

#include <benchmark/benchmark.h>

// 10,000 messages.
static void PackAndReadMessages(benchmark::State& state) {
    Engine::Start({.window = false, .seed = 1});
    Ref<TorvexMultiplayer> hub = SceneObject::Make("Hub")->AddComponent<TorvexMultiplayer>();
    for (auto _ : state) {
        for (int i = 0; i < 10000; ++i) PlayerInputMessage::Send();
        for (size_t i = hub->messagesToSend.size(); i-- > 0;) hub->processPacket(hub->messagesToSend[i], 2);
        hub->messagesToSend = {""};
    }
    Engine::Stop();
}
BENCHMARK(PackAndReadMessages)->Unit(benchmark::kMillisecond);
