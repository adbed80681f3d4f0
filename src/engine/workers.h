#pragma once
#include <functional>

// Runs work on background threads. Results are delivered on the main thread at the start of a frame, in the order in
// which they finished.
class Workers {
public:
    static void Run(std::function<void()> work, std::function<void()> whenDone = nullptr);
    // From any thread: `call` runs on the main thread at the start of the next frame.
    static void OnMainThread(std::function<void()> call);
    static void Deliver();
    static void Finish(); // waits until all work is done and delivered
};
