#pragma once
#include "engine/net/network.h"

#include <deque>

// The game's ear on the network: it knows whether this device is the host and who is in the room, and collects the
// packets that come in. Alone it is there as well, and the host.
class MultiplayerLobby final : public NetworkListener {
public:
    struct Message {
        std::string messageData; // a packet
        int sender;              // a number that the service gives, not the sender
    };

    explicit MultiplayerLobby(NetworkService& service_);
    ~MultiplayerLobby() override;

    NetworkService& service;
    bool isHost = true;
    bool inRoom = false;
    std::vector<RoomMember> existingMembers; // of the room, as last seen
    std::deque<Message> messages;

    bool IsPlaying() const { return inRoom && service.IsReady(); }
    void UpdateLobbyMembers(); // the hero of a member who has gone leaves the game
    void LeaveLobby();
    void Reset();

    void Connected() override;
    void ReadyForLobby() override;
    void Disconnected(Cause cause) override;
    void EventReceived(int sender, int code, const std::string& bytes) override;
    void RoomJoined() override;
    void RoomLeft() override;
    void MemberEntered(const RoomMember& member) override;
    void MemberLeft(const RoomMember& member) override;
    void HostChanged(const RoomMember& host) override;
};
