#pragma once
#include "coop/lobby/multiplayer_lobby.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <thread>

// A request to the network service that is answered later. The caller keeps it and polls its flags.
class OnlineRequest {
public:
    explicit OnlineRequest(std::string name_) : name(std::move(name_)) {}
    virtual ~OnlineRequest() = default;

    const std::string name;
    std::atomic<bool> failure = false, IsFinished = false;

protected:
    friend class OnlineRequestsModule;
    // These run in this order on the module's thread. Process must set `waitingForCallback` before it asks, because the
    // answer may come at once. The listener clears the flag on the main thread.
    virtual void AttachCallbacks() {}
    virtual void Process() = 0;
    virtual void DetachCallbacks() {}
    virtual void OnFailed(); // called when no answer came

    void WaitForCallback();

    std::atomic<bool> waitingForCallback = false;
    float patience = 10; // seconds

private:
    void Attempt(void (OnlineRequest::*step)());
    void GiveUp();
    void Finish();

    std::stop_token stop_;
};

// Runs requests one after the other on its own thread, and owns the lobby.
class OnlineRequestsModule {
public:
    static inline OnlineRequestsModule* instance = nullptr; // lives as long as the game master
    static OnlineRequestsModule* Get() { return instance; }

    explicit OnlineRequestsModule(NetworkService& service = Network::Service());
    ~OnlineRequestsModule();

    MultiplayerLobby multiplayerLobby;
    std::shared_ptr<OnlineRequest> createLobbyRequest; // the latest request to create a room

    // Queues a request. A main-thread request runs in the next frame, and the others wait until it is done.
    void AddRequest(std::shared_ptr<OnlineRequest> request, bool isMainThreadRequest = false);
    void RunMainThreadRequest(); // runs the first one, if any

private:
    void ProcessRequestsThread(const std::stop_token& stop);
    std::shared_ptr<OnlineRequest> WaitForRequest(const std::stop_token& stop);
    void WaitForMainThread(const std::stop_token& stop);

    std::mutex lock_; // of the queues
    std::condition_variable_any changed_;
    std::deque<std::shared_ptr<OnlineRequest>> queue_, queueMainThread_;
    std::jthread thread_; // the last member: it ends before anything that it uses
};
