#include "coop/lobby/multiplayer_lobby.h"

#include "coop/torvex_multiplayer.h"
#include "engine/log.h"
#include "hero/platformer_character_2d.h"

MultiplayerLobby::MultiplayerLobby(NetworkService& service_) : service(service_) {
    service.AddListener(*this);
}
MultiplayerLobby::~MultiplayerLobby() {
    service.RemoveListener(*this);
}

void MultiplayerLobby::UpdateLobbyMembers() {
    if (!service.InRoom()) return;
    std::vector<RoomMember> members = service.Members();
    std::vector<RoomMember> before = std::exchange(existingMembers, members);
    for (const RoomMember& member : before) {
        if (std::ranges::find(members, member.number, &RoomMember::number) != members.end()) continue;
        Ref<SessionData> session = SessionData::FindInstance();
        for (size_t i = 0; session && i < session->players.size(); ++i) {
            const PlatformerCharacter2D& hero = *session->players[i];
            if (hero.playerInfo.playerId != member.number || hero.isLocalPlayer) continue;
            Log("Disconnecting other player");
            TorvexMultiplayer::Get()->DisconnectPlayer(int(i), true);
        }
    }
    // A client who still waits for the run knows no hero of its host. The room then passes to the client itself.
    if (!isHost && !before.empty() && service.InRoom() && service.HostNumber() == service.LocalNumber())
        TorvexMultiplayer::Get()->ConnectionLost();
}

void MultiplayerLobby::SendFriendAway() {
    for (const RoomMember& member : service.Members())
        if (member.number != service.LocalNumber()) service.Remove(member.number, false);
}

void MultiplayerLobby::LeaveLobby() {
    // What is still written on the way out goes nowhere. Without a connection no answer would end that.
    if (Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get()) hub->isLeaving = service.IsConnected();
    existingMembers.clear();
    service.Disconnect();
}

void MultiplayerLobby::Reset() {
    existingMembers.clear();
    Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    if (!hub) return;
    hub->ClearCustomToSend();
    hub->isLeaving = false;
}

void MultiplayerLobby::Connected() {
    Log("connected");
    isRefused = false;
}
void MultiplayerLobby::ReadyForLobby() {
    Log("connected to master");
    service.JoinLobby();
}
void MultiplayerLobby::Disconnected(Cause cause) {
    Log("disconnected  ", NameOf(cause));
    inRoom = false;
    isRefused = cause == Cause::Refused;
    if (Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get()) hub->ConnectionLost();
    Reset();
}

void MultiplayerLobby::EventReceived(int sender, int, const std::string& bytes) {
    if (sender < 1 || sender == service.LocalNumber() || bytes.empty()) return;
    messages.push_back({bytes, sender});
}

void MultiplayerLobby::RoomJoined() {
    inRoom = true;
    messages.clear(); // of another room, whose members had the same numbers
    if (Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get()) hub->isLeaving = false;
    UpdateLobbyMembers();
}
// The game itself leaves a room by hanging up, so the host has sent this player away.
void MultiplayerLobby::RoomLeft() {
    inRoom = false;
    if (Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get()) hub->KickRequestReceived = true;
    Reset();
}
void MultiplayerLobby::MemberEntered(const RoomMember& member) {
    Log("Player Joined Room  actor number ", member.number, " name ", member.name);
    UpdateLobbyMembers();
}
void MultiplayerLobby::MemberLeft(const RoomMember& member) {
    Log("Player Left Room  actor number ", member.number, " name ", member.name);
    UpdateLobbyMembers();
    Reset();
}
void MultiplayerLobby::HostChanged(const RoomMember&) {
    UpdateLobbyMembers();
    Reset();
}
