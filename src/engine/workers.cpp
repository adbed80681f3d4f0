/*
 * Runs jobs on a few shared threads and hands their results to whoever calls `Deliver`. `Run`
 * queues a job; when a thread has done it, `whenDone` joins the results, as calls from
 * `OnMainThread` do directly. One mutex guards both queues and the count of open jobs. The threads
 * start at the first use.
 */
#include "engine/workers.h"

#include "engine/objects/event.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace {
class Crew {
public:
    Crew() {
        // One to three threads: 8 cores give 3, and an unknown number, reported as 0, gives 1.
        unsigned count = std::clamp(std::thread::hardware_concurrency(), 2u, 4u) - 1;
        for (unsigned i = 0; i < count; ++i) threads_.emplace_back([this](std::stop_token stop) { Work(stop); });
    }
    void Add(std::function<void()> job) {
        {
            std::lock_guard lock(mutex_);
            jobs_.push_back(std::move(job));
            ++open_;
        }
        wake_.notify_one();
    }
    void Return(std::function<void()> call) {
        std::lock_guard lock(mutex_);
        results_.push_back(std::move(call));
    }
    std::vector<std::function<void()>> TakeResults() {
        std::lock_guard lock(mutex_);
        return std::exchange(results_, {});
    }
    void WaitUntilIdle() {
        std::unique_lock lock(mutex_);
        idle_.wait(lock, [this] { return open_ == 0; });
    }

private:
    void Work(std::stop_token stop) {
        while (true) {
            std::function<void()> job;
            {
                std::unique_lock lock(mutex_);
                // After a stop request this still yields waiting jobs, and ends the thread only
                // when none is left.
                if (!wake_.wait(lock, stop, [this] { return !jobs_.empty(); })) return;
                job = std::move(jobs_.front());
                jobs_.pop_front();
            }
            // Without the lock, so that the job can queue more work or return results.
            Guard(nullptr, "work in the background", job);
            std::lock_guard lock(mutex_);
            // Counted down only after the job has run, so its result is already there when
            // `WaitUntilIdle` wakes.
            if (--open_ == 0) idle_.notify_all();
        }
    }

    std::mutex mutex_;
    std::condition_variable_any wake_, idle_;
    std::deque<std::function<void()>> jobs_;
    std::vector<std::function<void()>> results_; // costs nothing while it is empty
    int open_ = 0;
    std::vector<std::jthread> threads_; // last: they end before the rest goes
};

Crew& TheCrew() {
    static Crew crew;
    return crew;
}
}

void Workers::Run(std::function<void()> work, std::function<void()> whenDone) {
    TheCrew().Add([work = std::move(work), whenDone = std::move(whenDone)]() mutable {
        Guard(nullptr, "work in the background", work);
        if (whenDone) TheCrew().Return(std::move(whenDone));
    });
}

void Workers::OnMainThread(std::function<void()> call) {
    TheCrew().Return(std::move(call));
}

void Workers::Deliver() {
    // Calls returned during this loop wait for the next delivery.
    for (auto& result : TheCrew().TakeResults()) Guard(nullptr, "a result from the background", result);
}

void Workers::Finish() {
    TheCrew().WaitUntilIdle();
    Deliver();
}
