#pragma once
#include <functional>

// Work beside the main thread. Results come back on it at the start of a frame, in the order in which they were ready.
class Workers {
public:
    static void Run(std::function<void()> work, std::function<void()> whenDone = nullptr);
    // From any thread: `call` runs on the main thread at the start of the next frame.
    static void OnMainThread(std::function<void()> call);
    static void Deliver();
    static void Finish(); // waits until all work is done and delivered
};
