/*
 * Times the writing and reading of input messages together: one hero's input is sent 10,000 times,
 * then all that was queued goes through the packet handler.
 */
#include "coop/messages/hero_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"

#include <benchmark/benchmark.h>

// 10,000 messages.
static void PackAndReadMessages(benchmark::State& state) {
    GameBench game;
    game.Start("W01_PracticeRoom_Flat");
    game.Frames(2);
    const Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    PlatformerCharacter2D& hero = *SessionData::FindInstance()->player;
    hero.isLocalPlayer = false; // nobody else may steer an own hero
    Platformer2DUserControl& control = *hero.userControl;
    for (auto _ : state) {
        for (int i = 0; i < 10000; ++i) PlayerInputMessage::Send(control, 0);
        // Counts down from the last entry: a size of 3 gives 2, 1, 0, and an empty queue gives no
        // call.
        for (size_t i = hub->messagesToSend.size(); i-- > 0;) hub->processPacket(hub->messagesToSend[i], 2);
        // Without this the queue would carry its messages into the next iteration.
        hub->messagesToSend = {""};
    }
}
BENCHMARK(PackAndReadMessages)->Unit(benchmark::kMillisecond);
