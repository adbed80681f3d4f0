#include "coop/lobby/multiplayer_lobby.h"

#include "coop/torvex_multiplayer.h"
#include "engine/log.h"
#include "hero/platformer_character_2d.h"

namespace {
// Ends the play of a member who has left the room. His hero, if he had one already, is free again.
void DisconnectHeroOf(const RoomMember& member) {
    const Ref<SessionData> session = SessionData::FindInstance();
    if (!session) return;
    for (const Ref<PlatformerCharacter2D>& hero : session->players) {
        const bool isPlayedByMember = hero->playerInfo.playerId == member.number && !hero->isLocalPlayer;
        if (!isPlayedByMember) continue;
        Log("Disconnecting other player");
        TorvexMultiplayer::Get()->DisconnectPlayer(hero->playerIndex, /*showDisconnectedNotification=*/true);
    }
}

std::vector<RoomMember> WhoLeft(const std::vector<RoomMember>& before, const std::vector<RoomMember>& now) {
    std::vector<RoomMember> gone;
    for (const RoomMember& member : before) {
        const bool isHere = std::ranges::count(now, member.number, &RoomMember::number) > 0;
        if (!isHere) gone.push_back(member);
    }
    return gone;
}
}

MultiplayerLobby::MultiplayerLobby(NetworkService& service_) : service(service_) {
    service.AddListener(*this);
}
MultiplayerLobby::~MultiplayerLobby() {
    service.RemoveListener(*this);
}

// Called in each frame, and whenever somebody has come or left. Acts on who has left since the last time: a host plays
// on without the friend, and a client ends the session without its host.
void MultiplayerLobby::UpdateLobbyMembers() {
    if (!service.InRoom()) return;
    const std::vector<RoomMember> before = std::move(existingMembers);
    existingMembers = service.Members();
    for (const RoomMember& member : WhoLeft(before, existingMembers)) DisconnectHeroOf(member);
    const bool hasHostLeft = !before.empty() && HasClientInheritedRoom();
    if (hasHostLeft) TorvexMultiplayer::Get()->ConnectionLost();
}

// When a host leaves, its room passes to the client. One that still waits for the run notices it only by that, because
// it knows no hero of its host.
bool MultiplayerLobby::HasClientInheritedRoom() const {
    const bool isRoomOwn = service.InRoom() && service.HostNumber() == service.LocalNumber();
    return !isHost && isRoomOwn;
}

void MultiplayerLobby::SendFriendAway() {
    for (const RoomMember& member : service.Members())
        if (member.number != service.LocalNumber()) service.Remove(member.number, /*forGood=*/false);
}

// Leaves the room by hanging up on its server. Until the line is closed (see Disconnected), nothing is sent any more.
void MultiplayerLobby::LeaveLobby() {
    const bool willServerConfirm = service.IsConnected();
    if (Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get()) hub->isLeaving = willServerConfirm;
    existingMembers.clear();
    service.Disconnect();
}

// Called when somebody has left the room, also when it was this device. Only two play together, so nobody is left whom
// this device could send to: it forgets who was there, and what is still on its way between them.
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
// Called when the line to the room server is closed, whoever has closed it.
void MultiplayerLobby::Disconnected(Cause cause) {
    Log("disconnected  ", NameOf(cause));
    inRoom = false;
    isRefused = cause == Cause::Refused;
    if (Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get()) hub->ConnectionLost(); // nothing if it hung up itself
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
// The server says that this player is no longer in the room. The game itself never asks for that, but hangs up to
// leave. So the host has sent him away.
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
    UpdateLobbyMembers(); // first, because it has to know who was there
    Reset();              // a room is for two, so nobody else is left
}
void MultiplayerLobby::HostChanged(const RoomMember&) {
    UpdateLobbyMembers();
    Reset();
}
