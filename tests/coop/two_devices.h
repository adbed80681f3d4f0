#pragma once
#include "coop/lobby/online_requests.h"
#include "coop/torvex_multiplayer.h"
#include "engine/engine.h"
#include "engine/net/memory_network.h"
#include "engine/objects/scene_object.h"

#include <gtest/gtest.h>

// One of several devices in this program, with its own hub and its own way to the network. The rest of the game is the
// same for all: whatever the game looks up with Get() and the like means the device that was used last.
struct Device {
    explicit Device(std::shared_ptr<NetworkService> way) : service(std::move(way)), requests(*service) {
        hub = SceneObject::Make("Device")->AddComponent<TorvexMultiplayer>();
        hub->SetEnabled(false); // its frames come from Frame()
    }

    std::shared_ptr<NetworkService> service;
    OnlineRequestsModule requests;
    MultiplayerLobby& lobby = requests.multiplayerLobby;
    Ref<TorvexMultiplayer> hub;

    void Use() {
        TorvexMultiplayer::instance = hub;
        OnlineRequestsModule::instance = &requests;
    }
    void Frame() {
        Use();
        service->Deliver();
        hub->Update();
    }
    // The next step on the way into a room of its own, or into the one that there is.
    void Approach(bool asHost) {
        lobby.isHost = asHost;
        if (!service->IsConnected()) service->Connect();
        if (service->InLobby())
            asHost ? service->CreateRoom("Jungle", {.most = 3, .patience = 1}) : service->JoinRoom("Jungle");
    }
    void Enter(bool asHost) {
        for (int i = 0; i < 9; ++i) {
            Approach(asHost);
            Frame();
        }
        EXPECT_TRUE(lobby.IsPlaying());
        hub->gameStateReceived = true;
    }

    // As it was sent or came in last.
    template <class T> T& The() { return static_cast<T&>(*hub->messagesByCode[size_t(T::code)]); }
    // What is waiting to be sent, which then isn't.
    std::string Take() { return std::exchange(hub->messagesToSend, {""}).back(); }
};

// A host and a client in a room, once the engine runs.
struct TwoDevices {
    MemoryNetwork network;
    Device host{network.MakeService()}, client{network.MakeService()};

    TwoDevices() {
        host.Enter(true);
        client.Enter(false);
    }
    void Frames(int count) {
        for (int i = 0; i < count; ++i)
            for (Device* device : {&host, &client}) device->Frame();
    }
};

// Gives a running game its own hub back. As a base it outlasts the devices.
struct OwnHubKeeper {
    Ref<TorvexMultiplayer> ownHub = TorvexMultiplayer::instance;
    OnlineRequestsModule* ownRequests = OnlineRequestsModule::instance;

    ~OwnHubKeeper() {
        TorvexMultiplayer::instance = ownHub;
        OnlineRequestsModule::instance = ownRequests;
    }
};

// The running game is the host's for as long as this lives.
struct HostedGame : OwnHubKeeper, TwoDevices {
    HostedGame() { host.Use(); }
};
