#pragma once
#include "engine/net/network.h"

#include <deque>

// Listens to the network service: tracks whether this device is the host and who is in the room, and queues incoming
// packets. Offline it also exists, and counts as the host.
class MultiplayerLobby final : public NetworkListener {
public:
    struct Message {
        std::string messageData; // a packet
        int sender;              // the sender's member number in the room
    };

    explicit MultiplayerLobby(NetworkService& service_);
    ~MultiplayerLobby() override;

    NetworkService& service;
    bool isHost = true;
    bool inRoom = false;
    bool isRefused = false;                  // by a room server of another version, at the last call
    std::vector<RoomMember> existingMembers; // of the room, as last seen
    std::deque<Message> messages;

    bool IsPlaying() const { return inRoom && service.IsReady(); }
    void UpdateLobbyMembers(); // removes the hero of a member who has left
    void SendFriendAway();     // from the host's room, whether he plays already or still waits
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

private:
    bool HasClientInheritedRoom() const;
};
