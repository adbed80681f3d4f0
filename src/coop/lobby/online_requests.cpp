#include "coop/lobby/online_requests.h"

#include "engine/log.h"

using namespace std::chrono_literals;

void OnlineRequest::OnFailed() {
    Log(name, " timeout!");
}

// Holds its thread up until the main thread has noted an answer or a failure here. After a while the request fails.
void OnlineRequest::WaitForCallback() {
    const auto end = std::chrono::steady_clock::now() + std::chrono::duration<float>(patience);
    while (waitingForCallback && !failure && !stop_.stop_requested()) {
        const bool isTooLate = std::chrono::steady_clock::now() > end;
        if (isTooLate) GiveUp();
        std::this_thread::sleep_for(5ms);
    }
}

// No answer has come in time.
void OnlineRequest::GiveUp() {
    OnFailed();
    failure = true;
    Log("Abandoning request ", name);
}

// Takes one step of the request. If the step throws, the request has failed. It still ends like the others, because its
// caller waits for that.
void OnlineRequest::Attempt(void (OnlineRequest::*step)()) {
    try {
        (this->*step)();
    } catch (const std::exception& error) {
        LogError(name, ": ", error.what());
        failure = true;
    }
}

void OnlineRequest::Finish() {
    IsFinished = true;
    Log("OnlineRequestModule: Finished processing of: ", name, " with result: ", failure ? "False" : "True");
}

OnlineRequestsModule::OnlineRequestsModule(NetworkService& service)
    : multiplayerLobby(service), thread_([this](const std::stop_token& stop) { ProcessRequestsThread(stop); }) {
    instance = this;
    Log("Initialize Starting Thread");
}
OnlineRequestsModule::~OnlineRequestsModule() {
    if (instance == this) instance = nullptr;
}

void OnlineRequestsModule::AddRequest(std::shared_ptr<OnlineRequest> request, bool isMainThreadRequest) {
    std::lock_guard lock(lock_);
    std::deque<std::shared_ptr<OnlineRequest>>& queue = isMainThreadRequest ? queueMainThread_ : queue_;
    queue.push_back(std::move(request));
    changed_.notify_all();
}

// The queues are unlocked while the request runs, so that it may add another one. It stays in its queue until it is
// done, because those of the other thread wait for that.
void OnlineRequestsModule::RunMainThreadRequest() {
    std::unique_lock lock(lock_);
    if (queueMainThread_.empty()) return;
    std::shared_ptr<OnlineRequest> request = queueMainThread_.front();
    lock.unlock();

    request->Attempt(&OnlineRequest::Process);
    request->Finish();

    lock.lock();
    queueMainThread_.pop_front(); // still this request, because others are added behind it
    changed_.notify_all();
}

// Returns the next request as soon as there is one, or none when the module ends.
std::shared_ptr<OnlineRequest> OnlineRequestsModule::WaitForRequest(const std::stop_token& stop) {
    std::unique_lock lock(lock_);
    changed_.wait(lock, stop, [this] { return !queue_.empty(); });
    if (queue_.empty() || stop.stop_requested()) return nullptr;
    std::shared_ptr<OnlineRequest> request = queue_.front();
    queue_.pop_front();
    return request;
}

void OnlineRequestsModule::WaitForMainThread(const std::stop_token& stop) {
    std::unique_lock lock(lock_);
    changed_.wait(lock, stop, [this] { return queueMainThread_.empty(); });
}

// Runs on the module's own thread, and sees to one request after the other. Each waits until those of the main thread
// are done. If anything has failed by then, it isn't made, but still ends like the others.
void OnlineRequestsModule::ProcessRequestsThread(const std::stop_token& stop) {
    while (const std::shared_ptr<OnlineRequest> request = WaitForRequest(stop)) {
        request->stop_ = stop;
        request->Attempt(&OnlineRequest::AttachCallbacks);
        WaitForMainThread(stop);
        if (!request->failure) request->Attempt(&OnlineRequest::Process);
        request->Attempt(&OnlineRequest::DetachCallbacks);
        request->Finish();
    }
}
