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
    std::coroutine_handle<Routine::promise_type> handle = nullptr; // none for a timed call
    std::function<void()> call = nullptr;
    Ref<Component> host;                           // it was started on this one
    bool lasts = false;                            // it sleeps while the object is off
    uint32_t writerSlot = 0, writerGeneration = 0; // of the thing whose method it is: it ends with that
    double due = 0, period = 0;
    uint64_t waitsSincePass = 0;
    int waitsSinceFrame = 0;
    bool ended = false, running = false;
};

// A deque: entries stay where they are while routines start others. Its blocks come and go with every flash of a hit.
std::pmr::unsynchronized_pool_resource blocks;
std::pmr::deque<Run> runs(&blocks);
uint64_t lastNumber = 0, passNumber = 0;

// Memory of ended routines that waits to be used again: a chain for each size, in steps of 64 bytes.
struct FreeFrame {
    FreeFrame* next;
};
std::array<FreeFrame*, 32> freeFrames;
// The address sanitizer sees the use of an ended routine, or a leaked one, only when frames really are freed.
constexpr bool kReusesFrames = !__has_feature(address_sanitizer);
constexpr size_t kFrameStep = 64;

RoutineId NextId() {
    ++lastNumber;
    return {lastNumber};
}

// Returns whether the host or the writer of a routine is gone, or its object is off and the routine doesn't last.
bool IsOrphan(const Run& run) {
    return !run.host || (!run.lasts && !run.host->Object().IsActive()) ||
           (run.writerSlot && !things::Exists(run.writerSlot, run.writerGeneration));
}

// Ends a routine or a timed call, and frees what it holds.
void End(Run& run) {
    run.ended = true;
    if (run.running) return; // in the middle of its step: it ends at the next wait
    const auto routine = run.handle;
    run.handle = nullptr;
    if (routine) routine.destroy();
    run.call = nullptr;
}

void BeginWait(Run& run) {
    const Wait& wait = run.handle.promise().wait;
    run.waitsSincePass = passNumber;
    run.waitsSinceFrame = Time::Frame();
    if (wait.kind == Wait::GameTime) run.due = Time::GameNow() + wait.seconds;
    if (wait.kind == Wait::RealTime) run.due = Time::Now() + wait.seconds;
}

// Lets a routine go on up to its next wait or its end.
void Continue(Run& run) {
    run.running = true;
    run.handle.resume();
    if (const std::exception_ptr error = run.handle.promise().error)
        Guard(run.host.Get(), "a routine", [&] { std::rethrow_exception(error); }); // logs it
    run.running = false;
    if (run.ended || run.handle.done() || IsOrphan(run))
        End(run);
    else
        BeginWait(run);
}

// Makes a timed call as often as it is due by now.
void MakeDueCalls(Run& run) {
    while (!run.ended && Time::GameNow() >= run.due) {
        const bool isRepeated = run.period > 0;
        if (isRepeated)
            run.due += run.period;
        else
            run.ended = true; // what it holds is freed after the call, by `End`
        run.running = true;
        Guard(run.host.Get(), "a timed call", run.call);
        run.running = false;
        if (run.ended || IsOrphan(run)) End(run);
    }
}

bool IsConditionMet(const Run& run) {
    bool isMet = false;
    Guard(run.host.Get(), "a routine's condition", [&] { isMet = run.handle.promise().wait.condition(); });
    return isMet;
}

// Returns the pass in which a wait can end. Most end in the one that follows the updates.
Wait::Kind PassFor(const Wait& wait) {
    const bool hasOwnPass = wait.kind == Wait::FixedStep || wait.kind == Wait::EndOfFrame;
    return hasOwnPass ? wait.kind : Wait::NextFrame;
}

// Returns whether a wait is too new to end in this pass. One for the next frame may have begun earlier in this frame,
// such as in a fixed step, so there it takes another frame. Everywhere else it takes another pass.
bool HasJustBegun(const Run& run, Wait::Kind thisPass) {
    if (thisPass == Wait::NextFrame) return run.waitsSinceFrame == Time::Frame();
    return run.waitsSincePass == passNumber;
}

// Returns whether a routine goes on in this pass.
bool IsWaitOver(const Run& run, Wait::Kind thisPass) {
    const Wait& wait = run.handle.promise().wait;
    if (PassFor(wait) != thisPass || HasJustBegun(run, thisPass)) return false;
    switch (wait.kind) {
    case Wait::NextFrame:
    case Wait::FixedStep:
    case Wait::EndOfFrame: break; // it waited for nothing but this pass
    case Wait::GameTime: return Time::GameNow() >= run.due;
    case Wait::RealTime: return Time::Now() >= run.due;
    case Wait::OtherRoutine: return !Routines::IsRunning(wait.routine);
    case Wait::Condition: return IsConditionMet(run);
    }
    return true;
}

void GoOnIfDue(Run& run, Wait::Kind thisPass) {
    const bool isTimedCall = !run.handle;
    if (isTimedCall) {
        if (thisPass == Wait::NextFrame) MakeDueCalls(run); // once in each frame
    } else if (IsWaitOver(run, thisPass)) {
        Continue(run);
    }
}
}

// The memory of ended routines is used again, so that starting one in play costs nothing.
void* Routine::promise_type::operator new(size_t size) {
    if (!kReusesFrames) return std::malloc(size); // not `new`, which the tests count
    const size_t steps = (size + kFrameStep - 1) / kFrameStep;
    const bool hasFree = steps < freeFrames.size() && freeFrames[steps];
    if (!hasFree) {
        const size_t rounded = steps * kFrameStep;
        return ::operator new(rounded);
    }
    FreeFrame* frame = freeFrames[steps];
    freeFrames[steps] = frame->next;
    return frame;
}

// Keeps the memory for the next routine of this size, unless it is a very large one.
void Routine::promise_type::operator delete(void* frame, size_t size) {
    if (!kReusesFrames) return std::free(frame);
    const size_t steps = (size + kFrameStep - 1) / kFrameStep;
    const bool isKept = steps < freeFrames.size();
    if (!isKept) return ::operator delete(frame);
    freeFrames[steps] = std::construct_at(static_cast<FreeFrame*>(frame), freeFrames[steps]);
}

// Runs the routine up to its first wait.
RoutineId Routines::Start(Component& host, Routine routine, bool lasts) {
    const auto handle = routine.handle_;
    routine.handle_ = nullptr; // from here on the list owns it
    const Routine::promise_type& promise = handle.promise();
    const RoutineId id = NextId();
    runs.push_back({.number = id.number,
                    .handle = handle,
                    .host = host,
                    .lasts = lasts,
                    .writerSlot = promise.writerSlot,
                    .writerGeneration = promise.writerGeneration});
    Continue(runs.back());
    return id;
}

// Makes a call after some seconds of game time and, with a `period`, again and again.
RoutineId Routines::Call(Component& host, float firstAfter, float period, std::function<void()> call) {
    const RoutineId id = NextId();
    runs.push_back({id.number, nullptr, std::move(call), host});
    runs.back().due = Time::GameNow() + firstAfter;
    runs.back().period = period;
    return id;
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

// Lets all routines whose wait is over go on, in the order in which they were begun.
void Routines::Resume(Wait::Kind thisPass) {
    ++passNumber;
    const size_t count = runs.size(); // what is started from here on has just run up to its first wait
    for (size_t i = 0; i < count; ++i) {
        Run& run = runs[i];
        if (!run.ended && IsOrphan(run)) End(run);
        const bool isAwake = !run.ended && run.host->Object().IsActive(); // a lasting one sleeps with its object
        if (isAwake) GoOnIfDue(run, thisPass);
    }
    std::erase_if(runs, [](const Run& run) { return run.ended && !run.running; });
}

void Routines::Clear() {
    for (Run& run : runs)
        if (!run.ended) End(run);
    runs.clear();
}
