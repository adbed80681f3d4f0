#include "coop/lobby/lobby_requests.h"

#include "coop/messages/multiplayer_message.h"
#include "coop/torvex_multiplayer.h"
#include "core/profile/game_data.h"
#include "core/start/build_version.h"
#include "engine/log.h"
#include "world/world.h"

#include <zlib.h>

#include <charconv>
#include <random>

namespace {
// Returns the code of the messages of this kind, and the types and names of their fields.
std::string DescribeKind(const MessageKind& kind) {
    std::string text = Join(kind.code, ":");
    for (const Field& field : kind.fields.fields) text += Join(field.type->exact.name(), " ", field.name, ",");
    return text;
}

// Returns a number by which games notice that their messages differ, and that they can't play together.
unsigned long ChecksumOfMessages() {
    std::string text;
    for (const auto& message : MessageKind::MakeAll())
        if (message) text += DescribeKind(*message->kind);
    return crc32_z(0, reinterpret_cast<const Bytef*>(text.data()), text.size());
}

// Players may have equal names, rooms may not. The time comes first because rooms are listed by name, and a new one
// must not push the others down while somebody aims at them.
std::string UniqueRoomName() {
    std::random_device chance; // the game's own chance may be the same on two devices
    char name[40];
    std::snprintf(name, sizeof name, "%012llx-%08x", static_cast<unsigned long long>(std::time(nullptr)), chance());
    return name;
}

std::string Read(const RoomProperties& properties, const char* key) {
    const auto found = properties.find(key);
    return found == properties.end() ? "" : found->second;
}
std::optional<int> ReadNumber(const RoomProperties& properties, const char* key) {
    const std::string text = Read(properties, key);
    const char* const textEnd = text.data() + text.size();
    int number = 0;
    const auto [numberEnd, error] = std::from_chars(text.data(), textEnd, number);
    const bool isNumber = error == std::errc() && numberEnd == textEnd;
    return isNumber ? std::optional(number) : std::nullopt;
}

bool IsModeForTwo(std::optional<int> mode) {
    const int lastForTwo = int(GameData::GameMode::Harder); // the modes after it are for one player
    return mode && *mode >= 0 && *mode <= lastForTwo;
}
}

std::string OnlineVersion() {
    static const unsigned long checksum = ChecksumOfMessages();
    return Join(GameData::FindInstance()->BuildVersion()->actualPCBuildVersion, " ", checksum);
}

// What players see of a room before they join it.
RoomProperties DescribeRoom() {
    const std::string name = TorvexMultiplayer::Lobby()->service.Name();
    GameData& data = *GameData::FindInstance();
    const Ref<World> world = World::FindInstance();
    return {{"name", name.empty() ? "no name" : name},
            {"progress", world ? world->GetCurrentSessionProgress() : ""},
            {"isdev", data.BuildVersion()->isDevBuild ? "1" : "0"},
            {"difficulty", Join(Index(data.gameMode))},
            {"version", OnlineVersion()}};
}

LobbyRequest::LobbyRequest(std::string name_)
    : OnlineRequest(std::move(name_)), service(OnlineRequestsModule::Get()->multiplayerLobby.service) {
    waitingForCallback = true;
    service.AddListener(*this);
}

void LobbyRequest::Answer(bool isGood) {
    if (!isGood) failure = true;
    waitingForCallback = false;
}

CreateLobbyRequest::CreateLobbyRequest() : LobbyRequest("CreateLobbyRequest") {
    if (!service.CreateRoom(UniqueRoomName(), {.properties = DescribeRoom()})) RoomCreateFailed(Fault::Other);
}

// The host plays on alone, but must not wait for a friend who can't come.
void CreateLobbyRequest::RoomCreateFailed(Fault fault) {
    Log("Room create failed with message: ", NameOf(fault));
    TorvexMultiplayer::TellThatNobodyCanJoin();
    Answer(false);
}

JoinLobbyRequest::JoinLobbyRequest(std::string roomName_, std::string lobbyVersion_)
    : LobbyRequest("JoinLobbyRequest"), roomName(std::move(roomName_)), lobbyVersion(std::move(lobbyVersion_)),
      hasOwnVersion(lobbyVersion == OnlineVersion()) {
    TorvexMultiplayer::Lobby()->isHost = false;
}

void JoinLobbyRequest::Process() {
    if (!hasOwnVersion || !service.JoinRoom(roomName)) failure = true;
    WaitForCallback();
}

void JoinLobbyRequest::RoomJoinFailed(Fault fault) {
    if (fault == Fault::Full) slotAvailable = false;
    Answer(false);
}

// The server has sent its list of rooms, or a newer one.
void LobbyListRequest::RoomsListed(const std::vector<RoomInfo>& rooms) {
    lobbies.clear();
    for (const RoomInfo& room : rooms) {
        const std::optional<int> difficulty = ReadNumber(room.properties, "difficulty");
        if (!IsModeForTwo(difficulty)) continue;
        lobbies.push_back({.roomName = room.name,
                           .lobbyName = Read(room.properties, "name"),
                           .progress = Read(room.properties, "progress"),
                           .version = Read(room.properties, "version"),
                           .difficulty = *difficulty,
                           .numMembers = room.members,
                           .isDev = ReadNumber(room.properties, "isdev") == 1});
    }
    hasAnswer_ = true;
    Answer(true);
}

// Without a line to the server there are no games. That is an answer, too, so nobody goes on waiting for one.
void LobbyListRequest::Disconnected(Cause) {
    lobbies.clear();
    hasAnswer_ = true;
    Answer(false);
}

// Whoever looks for a game to join sees how far this host's run has got by now.
void TorvexMultiplayer::UpdateLobbyStatus() {
    if (multiplayerMode == MultiplayerMode::Local || IsClient()) return;
    const MultiplayerLobby* lobby = Lobby();
    if (lobby && lobby->IsPlaying()) lobby->service.SetProperties(DescribeRoom());
}
