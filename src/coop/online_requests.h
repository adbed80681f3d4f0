#pragma once
#include "coop/multiplayer_lobby.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <thread>

// Something that is asked of the network service and answered later. Whoever queues it keeps it, and watches its flags.
class OnlineRequest {
public:
    explicit OnlineRequest(std::string name_) : name(std::move(name_)) {}
    virtual ~OnlineRequest() = default;

    const std::string name;
    std::atomic<bool> failure = false, IsFinished = false;

protected:
    friend class OnlineRequestsModule;
    // In this order, on the module's own thread. Process sets waitingForCallback, then asks, then waits: an answer may
    // come at once. The listener clears the flag on the main thread.
    virtual void AttachCallbacks() {}
    virtual void Process() = 0;
    virtual void DetachCallbacks() {}
    virtual void OnFailed(); // no answer came

    void WaitForCallback();

    std::atomic<bool> waitingForCallback = false;
    float patience = 10; // seconds

private:
    void Attempt(void (OnlineRequest::*step)());
    void Finish();

    std::stop_token stop_;
};

// Works off one request after the other, beside the main thread, and owns the way to the other player.
class OnlineRequestsModule {
public:
    static inline OnlineRequestsModule* instance = nullptr; // lives as long as the game master
    static OnlineRequestsModule* Get() { return instance; }

    explicit OnlineRequestsModule(NetworkService& service = Network::Service());
    ~OnlineRequestsModule();

    MultiplayerLobby multiplayerLobby;
    std::shared_ptr<OnlineRequest> createLobbyRequest; // for the room of a host; the last one

    // One for the main thread runs in the next frame, and the others wait until it is done.
    void AddRequest(std::shared_ptr<OnlineRequest> request, bool isMainThreadRequest = false);
    void RunMainThreadRequest(); // the first, if there is any

private:
    void ProcessRequestsThread(const std::stop_token& stop);

    std::mutex lock_; // of the queues
    std::condition_variable_any changed_;
    std::deque<std::shared_ptr<OnlineRequest>> queue_, queueMainThread_;
    std::jthread thread_; // the last member: it ends before anything that it uses
};
