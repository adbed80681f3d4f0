#pragma once
#include "engine/objects/ref.h"

#include <coroutine>
#include <functional>

class Component;

struct RoutineId {
    uint64_t number = 0;
};

// What a routine waits for. A wait never ends in the pass in which it began.
struct Wait {
    enum Kind { NextFrame, EndOfFrame, GameTime, RealTime, FixedStep, Condition, OtherRoutine };
    Kind kind;
    float seconds = 0;
    std::function<bool()> condition = nullptr;
    RoutineId routine{};
};

inline Wait NextFrame() {
    return {Wait::NextFrame};
}
inline Wait EndOfFrame() {
    return {Wait::EndOfFrame};
} // after drawing
inline Wait Seconds(float gameTime) {
    return {Wait::GameTime, gameTime};
}
inline Wait RealSeconds(float time) {
    return {Wait::RealTime, time};
} // goes on in a pause
inline Wait NextFixedStep() {
    return {Wait::FixedStep};
}
inline Wait Until(std::function<bool()> condition) {
    return {Wait::Condition, 0, std::move(condition)};
}
inline Wait For(RoutineId routine) {
    return {Wait::OtherRoutine, 0, nullptr, routine};
}

// A function that runs over several frames:
//
//     Routine Fade(float seconds) {
//         for (float t = 0; t < seconds; t += Time::Delta()) {
//             picture->color.a = 1 - t / seconds;
//             co_await NextFrame();
//         }
//     }
//     ...
//     StartRoutine(Fade(0.5f));
//
// Parameters are taken by value, because the caller's variables are gone when the routine resumes.
class Routine {
public:
    struct promise_type {
        Wait wait{Wait::NextFrame};
        uint32_t writerSlot = 0, writerGeneration = 0; // the component whose member this is, if any
        std::exception_ptr error;

        promise_type() = default;
        // The constraint tests for members instead of the base class, because the compiler passes a type for which
        // derived_from fails.
        template <class Self, class... Parameters>
        requires requires(Self& self) { self.Slot(), self.Generation(); }
        explicit promise_type(Self& self, Parameters&...)
            : writerSlot(self.Slot()), writerGeneration(self.Generation()) {}

        Routine get_return_object() { return Routine(std::coroutine_handle<promise_type>::from_promise(*this)); }
        std::suspend_always initial_suspend() noexcept { return {}; }
        std::suspend_always final_suspend() noexcept { return {}; }
        void return_void() {}
        void unhandled_exception() { error = std::current_exception(); }
        std::suspend_always await_transform(Wait next) {
            wait = std::move(next);
            return {};
        }
        // Frames come from a free list: routines start and end all the time.
        static void* operator new(size_t size);
        static void operator delete(void* frame, size_t size);
    };

    Routine(Routine&& other) noexcept : handle_(std::exchange(other.handle_, nullptr)) {}
    Routine& operator=(Routine&& other) noexcept {
        std::swap(handle_, other.handle_);
        return *this;
    }
    ~Routine() {
        if (handle_) handle_.destroy();
    }

private:
    friend class Routines;
    explicit Routine(std::coroutine_handle<promise_type> handle) : handle_(handle) {}
    std::coroutine_handle<promise_type> handle_;
};

template <class... Parameters> constexpr bool kParametersByValue = (!std::is_reference_v<Parameters> && ...);
template <class First, class... Rest> struct std::coroutine_traits<Routine, First, Rest...> {
    static_assert(kParametersByValue<Rest...>, "a routine takes its parameters by value");
    using promise_type = Routine::promise_type;
};

// For the frame loop and the life cycle.
class Routines {
public:
    static RoutineId Start(Component& host, Routine routine, bool lasts);
    static RoutineId Call(Component& host, float firstAfter, float period, std::function<void()> call);
    static void Stop(RoutineId routine);
    static void StopAllOf(const Component& host);
    static void StopOrphans(); // stops routines whose host or writer is gone, or whose object is off unless they last
    static bool IsRunning(RoutineId routine);
    static void Resume(Wait::Kind pass); // NextFrame for the pass after the updates, EndOfFrame, FixedStep
    static void Clear();
};
