#pragma once
#include "coop/lobby/online_requests.h"

// Must be equal on both devices. Two builds with the same number may still have different messages, and one would
// misread the other's; so these count, too.
std::string OnlineVersion();

// What players see of a room before they join it: the host's name, how far the run is, its mode and the game's version.
RoomProperties DescribeRoom();

// A request that hears the network's answer. It listens from the start, because the answer may come at once. What is
// final below it stops that when it is deleted.
class LobbyRequest : public OnlineRequest, protected NetworkListener {
protected:
    explicit LobbyRequest(std::string name_);
    void Process() override { WaitForCallback(); }
    void DetachCallbacks() override { service.RemoveListener(*this); }
    void Disconnected(Cause) override { Answer(false); }
    void Answer(bool isGood);

    NetworkService& service;
};

// Opens a room for two. It is asked for at once, so that the screen that hosts can close the lobby in the same frame.
class CreateLobbyRequest final : public LobbyRequest {
public:
    CreateLobbyRequest();
    ~CreateLobbyRequest() override { DetachCallbacks(); }

private:
    void RoomJoined() override { Answer(true); }
    void RoomCreateFailed(Fault fault) override;
};

// Enters a room as a client, if its game has the same version.
class JoinLobbyRequest final : public LobbyRequest {
public:
    JoinLobbyRequest(std::string roomName_, std::string lobbyVersion_);
    ~JoinLobbyRequest() override { DetachCallbacks(); }

    const std::string roomName, lobbyVersion;
    const bool hasOwnVersion;
    std::atomic<bool> slotAvailable = true;

private:
    void Process() override;
    void RoomJoined() override { Answer(true); }
    void RoomJoinFailed(Fault fault) override;
};

// Fetches the rooms that can be joined. It goes on listening until it is deleted, so that the list stays up to date.
class LobbyListRequest final : public LobbyRequest {
public:
    struct LobbyInfo {
        std::string roomName;  // by which it is joined
        std::string lobbyName; // of the host, who chose it
        std::string progress, version;
        int difficulty = 0, numMembers = 0;
        bool isDev = false;
    };

    LobbyListRequest() : LobbyRequest("LobbyListRequest") {}
    ~LobbyListRequest() override { LobbyRequest::DetachCallbacks(); }
    std::vector<LobbyInfo> lobbies;
    bool HasAnswer() const { return hasAnswer_ || IsFinished; } // without waiting for the requests' thread

private:
    void DetachCallbacks() override {}
    void RoomsListed(const std::vector<RoomInfo>& rooms) override;
    void Disconnected(Cause cause) override;

    bool hasAnswer_ = false;
};
