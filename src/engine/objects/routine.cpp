#include "engine/objects/routine.h"

#include "engine/objects/component.h"
#include "engine/objects/event.h"
#include "engine/time.h"

#include <cstdlib>
#include <deque>
#include <memory_resource>

namespace {
struct Run {
    uint64_t number;
    std::coroutine_handle<Routine::promise_type> handle; // none for a timed call
    std::function<void()> call;
    Ref<Component> host; // it was started on this one
    bool lasts = false;  // it sleeps while the object is off
    uint32_t writerSlot = 0, writerGeneration = 0;
    double due = 0, period = 0;
    uint64_t since = 0; // the pass and the frame in which its wait began
    int sinceFrame = 0;
    bool ended = false, running = false;
};

// A deque: entries stay where they are while routines start others. Its blocks come and go with every flash of a hit.
std::pmr::unsynchronized_pool_resource blocks;
std::pmr::deque<Run> runs(&blocks);
uint64_t lastNumber = 0, pass = 0;

// Memory of ended routines that waits to be used again: a chain for each size, in steps of 64 bytes.
struct FreeFrame {
    FreeFrame* next;
};
std::array<FreeFrame*, 32> freeFrames;
// The address sanitizer sees the use of an ended routine, or a leaked one, only when frames really are freed.
constexpr bool kReusesFrames = !__has_feature(address_sanitizer);
constexpr size_t kFrameStep = 64;

bool IsOrphan(const Run& run) {
    return !run.host || (!run.lasts && !run.host->Object().IsActive()) ||
           (run.writerSlot && !things::Exists(run.writerSlot, run.writerGeneration));
}

void End(Run& run) {
    run.ended = true;
    if (run.running) return; // in the middle of its step: it ends at the next wait
    if (run.handle) std::exchange(run.handle, nullptr).destroy();
    run.call = nullptr;
}

void Step(Run& run) {
    run.running = true;
    if (run.handle) {
        run.handle.resume();
        if (auto error = std::exchange(run.handle.promise().error, nullptr))
            Guard(run.host.Get(), "a routine", [&] { std::rethrow_exception(error); });
    } else {
        Guard(run.host.Get(), "a timed call", run.call);
    }
    run.running = false;
    if (run.ended || (run.handle && run.handle.done()) || IsOrphan(run)) return End(run);
    if (!run.handle) return;
    const Wait& wait = run.handle.promise().wait;
    run.since = pass;
    run.sinceFrame = Time::Frame();
    if (wait.kind == Wait::GameTime) run.due = Time::GameNow() + wait.seconds;
    if (wait.kind == Wait::RealTime) run.due = Time::Now() + wait.seconds;
}

bool IsDue(const Run& run, Wait::Kind now) {
    if (!run.host->Object().IsActive()) return false;
    if (!run.handle) return now == Wait::NextFrame && Time::GameNow() >= run.due;
    const Wait& wait = run.handle.promise().wait;
    if (now != Wait::NextFrame) return wait.kind == now && run.since != pass;
    if (run.sinceFrame == Time::Frame()) return false;
    switch (wait.kind) {
    case Wait::NextFrame: return true;
    case Wait::GameTime: return Time::GameNow() >= run.due;
    case Wait::RealTime: return Time::Now() >= run.due;
    case Wait::OtherRoutine: return !Routines::IsRunning(wait.routine);
    case Wait::Condition: {
        bool met = false;
        Guard(run.host.Get(), "a routine's condition", [&] { met = wait.condition(); });
        return met;
    }
    default: return false;
    }
}
}

void* Routine::promise_type::operator new(size_t size) {
    if (!kReusesFrames) return std::malloc(size); // not `new`, which the tests count
    size_t step = (size + kFrameStep - 1) / kFrameStep;
    if (step >= freeFrames.size() || !freeFrames[step]) return ::operator new(step* kFrameStep);
    return std::exchange(freeFrames[step], freeFrames[step]->next);
}

void Routine::promise_type::operator delete(void* frame, size_t size) {
    if (!kReusesFrames) return std::free(frame);
    size_t step = (size + kFrameStep - 1) / kFrameStep;
    if (step >= freeFrames.size()) return ::operator delete(frame);
    freeFrames[step] = std::construct_at(static_cast<FreeFrame*>(frame), freeFrames[step]);
}

RoutineId Routines::Start(Component& host, Routine routine, bool lasts) {
    auto handle = std::exchange(routine.handle_, nullptr);
    auto& promise = handle.promise();
    runs.push_back({++lastNumber, handle, nullptr, host, lasts, promise.writerSlot, promise.writerGeneration});
    RoutineId id{lastNumber};
    Step(runs.back());
    return id;
}

RoutineId Routines::Call(Component& host, float firstAfter, float period, std::function<void()> call) {
    runs.push_back({++lastNumber, nullptr, std::move(call), host});
    runs.back().due = Time::GameNow() + firstAfter;
    runs.back().period = period;
    return {lastNumber};
}

bool Routines::IsRunning(RoutineId routine) {
    for (const Run& run : runs)
        if (run.number == routine.number) return !run.ended;
    return false;
}

void Routines::Stop(RoutineId routine) {
    for (Run& run : runs)
        if (run.number == routine.number && !run.ended) End(run);
}

void Routines::StopAllOf(const Component& host) {
    for (Run& run : runs)
        if (!run.ended && run.host == &host) End(run);
}

void Routines::StopOrphans() {
    for (size_t i = 0; i < runs.size(); ++i) // what goes with a routine may start another one
        if (!runs[i].ended && IsOrphan(runs[i])) End(runs[i]);
}

void Routines::Resume(Wait::Kind now) {
    ++pass;
    size_t count = runs.size(); // what is started from here on has just run up to its first wait
    for (size_t i = 0; i < count; ++i) {
        Run& run = runs[i];
        if (!run.ended && IsOrphan(run)) End(run);
        while (!run.ended && IsDue(run, now)) {
            if (!run.handle) {
                if (run.period > 0)
                    run.due += run.period;
                else
                    run.ended = true;
            }
            Step(run);
            if (run.handle) break;
        }
    }
    std::erase_if(runs, [](const Run& run) { return run.ended && !run.running; });
}

void Routines::Clear() {
    for (Run& run : runs)
        if (!run.ended) End(run);
    runs.clear();
}
