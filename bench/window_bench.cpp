/*
 * Finds the longest frame around the opening of each NPC's window, in processor time of this
 * thread. Every window gets a new game, in which its owner is put at the player's feet. Twenty
 * frames are watched from there, and twenty more after the press that opens it.
 */
#include "npc_windows.h"
#include "thread_time.h"

#include <benchmark/benchmark.h>

namespace {
constexpr int kWatchedFrames = 20;

double LongestFrame(GameBench& game) {
    double longest = 0;
    for (int frame = 0; frame < kWatchedFrames; ++frame) {
        const double start = ThreadMilliseconds();
        game.Frames(1);
        longest = std::max(longest, ThreadMilliseconds() - start);
    }
    return longest;
}

// The frames before the press count too, because a shop rolls its wares as it starts.
void OpenWindow(benchmark::State& state) {
    double longest = 0;
    for (auto _ : state)
        for (const NpcWindow& window : kNpcWindows) {
            GameBench game;
            game.StartRun();
            game.Seconds(1);
            const Vec2 place = SessionData::FindInstance()->player->playerBottom->Position();
            const Ref<InteractableItem> owner = game.Put<InteractableItem>(window.owner, place);
            if (window.prepare) window.prepare(*owner);
            const double starting = LongestFrame(game);
            // The press has an effect only once the owner offers itself to the player.
            game.Until([&] { return owner->showGUI; }, 1);
            game.Press("Use2");
            const double opening = LongestFrame(game);
            // One window that stays shut ends the whole benchmark, under that window's name.
            if (!InteractableItemUI::Shown()) return state.SkipWithError(window.name);
            std::fprintf(stderr, "%s: %.2f ms to start, %.2f ms to open\n", window.name, starting, opening);
            longest = std::max({longest, starting, opening});
        }
    state.counters["milliseconds"] = longest;
}
BENCHMARK(OpenWindow)->Iterations(1)->Repetitions(1);
}
