#pragma once
#include "coop/lobby/online_requests.h"

// What players see of a room before they join it: the host's name, how far the run is, its mode and the game's version.
RoomProperties DescribeRoom();

// A request that hears the network's answer to it.
class LobbyRequest : public OnlineRequest, protected NetworkListener {
protected:
    using OnlineRequest::OnlineRequest;
    void AttachCallbacks() override { lobby.service.AddListener(*this); }
    void DetachCallbacks() override { lobby.service.RemoveListener(*this); }
    void Answer(bool isGood);

    MultiplayerLobby& lobby = OnlineRequestsModule::Get()->multiplayerLobby;
};

// Opens a room for two. It is asked for at once, so that the screen that hosts can close the lobby in the same frame.
class CreateLobbyRequest final : public LobbyRequest {
public:
    CreateLobbyRequest();
    ~CreateLobbyRequest() override { DetachCallbacks(); }

private:
    void Process() override { WaitForCallback(); }
    void RoomJoined() override { Answer(true); }
    void RoomCreateFailed(Fault fault) override;
    void Disconnected(Cause) override { Answer(false); }
};

// Enters a room as a client, if its game has the same version.
class JoinLobbyRequest final : public LobbyRequest {
public:
    JoinLobbyRequest(std::string roomName_, std::string lobbyVersion_);

    const std::string roomName, lobbyVersion;
    const bool hasOwnVersion;
    std::atomic<bool> slotAvailable = true;

private:
    void Process() override;
    void RoomJoined() override { Answer(true); }
    void RoomJoinFailed(Fault fault) override;
    void Disconnected(Cause) override { Answer(false); }
};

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
    std::vector<LobbyInfo> lobbies; // complete once the request is finished

private:
    void Process() override;
    void RoomsListed(const std::vector<RoomInfo>& rooms) override;
    void Disconnected(Cause) override { Answer(false); }
};
