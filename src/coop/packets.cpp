// How messages are packed, sent, and taken apart again.
#include "common/current.h"
#include "coop/lobby/multiplayer_lobby.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "engine/log.h"
#include "hero/platformer_character_2d.h"

#include <ranges>

namespace {
constexpr size_t kChunk = TorvexMultiplayer::MAX_PACKET_SIZE - 20; // leaves room for what goes around it
constexpr size_t kLongestMessage = 2'500'000;
constexpr size_t kPositionSize = 28;
constexpr size_t kMostEarlyMessages = 300;
constexpr int kPacketEvent = 1; // the network's code for packets; it carries nothing else

// A piece of a message that is too long for a packet.
struct BufferedMessage : Message<BufferedMessage> {
    std::vector<uint8_t> buffer;
    bool isFinalMessage = false;
    FIELDS(buffer, isFinalMessage)

    static void Send(std::string_view chunk, bool isFinal) {
        instance().buffer.assign(chunk.begin(), chunk.end());
        instance().isFinalMessage = isFinal;
        instance().Write();
    }
    void Process() override;
};
MESSAGE(BufferedMessage, 45)

struct RequestPacketRetryMessage : Message<RequestPacketRetryMessage> {};
MESSAGE(RequestPacketRetryMessage, 32)
struct TemplateMessage : Message<TemplateMessage> {};
MESSAGE(TemplateMessage, 40)

// An object that never comes would keep its messages for ever, so the oldest go first.
void KeepForLater(std::vector<TorvexMultiplayer::EarlyMessage>& early, TorvexMultiplayer::EarlyMessage message) {
    if (early.size() >= kMostEarlyMessages) early.erase(early.begin());
    early.push_back(std::move(message));
}

// The rest of a packet becomes the first that is read next time.
void PutBack(std::string_view rest, int sender) {
    TorvexMultiplayer::Lobby()->messages.push_front({std::string(rest), sender});
}

// Returns none for a type that this game doesn't know.
MultiplayerMessage* MessageOf(const TorvexMultiplayer& hub, TorvexMultiplayer::MessageType type) {
    const size_t code = size_t(type);
    return code < hub.messagesByCode.size() ? hub.messagesByCode[code].get() : nullptr;
}

// `unread` is what is left of the packet. Only the size of the whole packet is looked at, so a position that is cut
// short after other messages isn't noticed here.
void WarnOfShortPosition(std::string_view unread, size_t packetSize) {
    const TorvexMultiplayer::MessageType next{MultiplayerMessage::ReadCode(unread)};
    if (next == TorvexMultiplayer::MessageType::PlayerPositionMessage && packetSize < kPositionSize)
        LogError("PlayerPositionMessage received too short: ", packetSize);
}

bool IsDeveloperBuild() {
    const Ref<GameData> data = GameData::FindInstance();
    const Ref<BuildVersion> build = data ? data->BuildVersion() : nullptr;
    return build && build->isDevBuild;
}

// Of a message that is too long nothing is kept, and it then reads like an empty one.
void Append(TorvexMultiplayer::LongMessage& whole, const std::vector<uint8_t>& piece) {
    if (whole.bytes.size() + piece.size() > kLongestMessage) whole.isTooLong = true;
    if (whole.isTooLong)
        whole.bytes.clear();
    else
        whole.bytes.append(piece.begin(), piece.end());
}

// For a message that is too long for a packet. BufferedMessage::Process puts it together again.
void WriteInPieces(std::string_view message) {
    for (size_t start = 0; start < message.size(); start += kChunk) {
        const bool isLast = start + kChunk >= message.size();
        BufferedMessage::Send(message.substr(start, kChunk), isLast);
    }
}

// A packet that can't be sent yet stays the first in its queue.
void SendFirst(std::deque<TorvexMultiplayer::CustomMessage>& queue, bool isReliable, NetworkService& service) {
    if (queue.empty()) return;
    const TorvexMultiplayer::CustomMessage& packet = queue.front();
    const auto receiver = packet.isHost ? NetworkService::To::Others : NetworkService::To::Host;
    const bool isSent = service.Raise(kPacketEvent, packet.data, receiver, isReliable);
    if (isSent) queue.pop_front();
    service.SendNow();
}
}

// Adds the piece to those that came before, and reads the whole message after the last one.
void BufferedMessage::Process() {
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    TorvexMultiplayer::LongMessage& whole = hub.incoming;
    if (whole.isBeingRead) throw GameError("pieces of a message within a message");
    const bool isFromSomebodyElse = whole.sender != sender;
    if (isFromSomebodyElse) whole = {.sender = sender};
    Append(whole, buffer);
    if (!isFinalMessage) return;

    const std::string message = std::move(whole.bytes);
    whole = {.sender = sender, .isBeingRead = true};
    hub.processPacket(message, sender);
    whole = {};
}

std::string& TorvexMultiplayer::StartMessage() {
    if (!areMessagesJoined_) lastMessageStart_ = messagesToSend[0].size();
    return messagesToSend[0];
}

void TorvexMultiplayer::JoinMessages() {
    StartMessage();
    areMessagesJoined_ = true;
}

// A message has been written to the end of the newest packet, which is the first in the list. If that has become too
// long, the message gets a packet of its own, or several.
void TorvexMultiplayer::EndMessage() {
    if (areMessagesJoined_) return; // they end together, in SendMessages
    std::string& packet = messagesToSend.front();
    const bool fits = packet.size() < MAX_PACKET_SIZE;
    if (fits) return;

    std::string message = packet.substr(lastMessageStart_);
    packet.resize(lastMessageStart_); // without the message
    const bool fitsIntoOwnPacket = message.size() < MAX_PACKET_SIZE;
    if (fitsIntoOwnPacket)
        messagesToSend.insert(messagesToSend.begin(), std::move(message));
    else
        WriteInPieces(message);
}

// Queues all that was written since the last time, and sends as much of both queues as may go now. `important` says
// into which queue it goes: what isn't important may get lost on the way.
void TorvexMultiplayer::SendMessages(bool important) {
    if (areMessagesJoined_) { // they count as one long message, which ends here (see JoinMessages)
        areMessagesJoined_ = false;
        EndMessage();
    }
    QueueWrittenPackets(important ? customToSendBytesListReliable : customToSendBytesListUnreliable);
    MultiplayerLobby* lobby = Lobby();
    if (lobby && !isLeaving) realSendMessages(lobby->service);
}

// Moves the written packets to the end of the queue. Outside of a room nobody hears them, and they are dropped.
void TorvexMultiplayer::QueueWrittenPackets(std::deque<CustomMessage>& queue) {
    const MultiplayerLobby* lobby = Lobby();
    const bool isHeard = lobby && lobby->inRoom && !isLeaving;
    if (isHeard)
        for (const std::string& packet : messagesToSend | std::views::reverse) // the oldest first
            if (!packet.empty()) queue.push_back({packet, IsHost()});
    messagesToSend.resize(1); // an empty packet, for what is written next
    messagesToSend[0].clear();
}

void TorvexMultiplayer::ForceSendEntranceEnteredInASeparatePacket(const Component& enteredEntrance) {
    SendMessages(kImportant);
    EntranceEnteredMessage::Send(enteredEntrance);
    SendMessages(kImportant);
}
void TorvexMultiplayer::ForceSendFastTravelInASeparatePacket(const Level& targetLevel, Vec2 enteredEntrancePosition) {
    SendMessages(kImportant);
    FastTravelMessage::Send(targetLevel, enteredEntrancePosition);
    SendMessages(kImportant);
}

// Sends at most one packet of each queue, so that a long message leaves over many frames and doesn't clog the line.
void TorvexMultiplayer::realSendMessages(NetworkService& service) {
    constexpr bool kReliable = true;
    SendFirst(customToSendBytesListReliable, kReliable, service);
    SendFirst(customToSendBytesListUnreliable, !kReliable, service);
}

// Called when somebody has left the room, also when it was this device. Nothing that was under way between the two
// matters any more.
void TorvexMultiplayer::ClearCustomToSend() {
    customToSendBytesListReliable.clear();
    customToSendBytesListUnreliable.clear();
    incoming = {};          // a message of which only a part has come
    earlyMessages.clear();  // about objects that this device has yet to find
    dressFriend = nullptr;  // the friend's newest look
    readsOnWhen_ = nullptr; // the wait until this device is where its host is
}

// Takes the next message off the packet. Returns none when this game doesn't know it, and then it is also unknown where
// another one would begin.
MultiplayerMessage* TorvexMultiplayer::ReadNextMessage(std::string_view& packet, int sender) {
    const MessageType type{MultiplayerMessage::ReadCode(packet)};
    MultiplayerMessage* message = MessageOf(*this, type);
    if (!message) {
        NoteUnknown(type);
        return nullptr;
    }
    if (type == MessageType::GameState) gameStateReceived = true; // a client acts on nothing before it
    message->Read(packet, sender);
    return message;
}

// Reads the messages of a packet one after the other, and acts on each. After one that leads into another room, the
// rest is about what is there, and waits until this device has come to it.
void TorvexMultiplayer::processPacket(std::string_view packet, int sender) {
    const size_t packetSize = packet.size();
    const std::shared_ptr<Level> room = CurrentRoom();
    std::string_view unread = packet;
    try {
        while (!unread.empty()) {
            const bool isRestForLater = room != CurrentRoom() || IsWaitingToReadOn();
            if (isRestForLater) return PutBack(unread, sender);

            WarnOfShortPosition(unread, packetSize);
            const char* start = unread.data();
            MultiplayerMessage* message = ReadNextMessage(unread, sender);
            if (!message) return; // it is unknown, and so is where the next one begins

            const std::string_view bytes(start, size_t(unread.data() - start));
            if (IsEarly(*message))
                KeepForLater(earlyMessages, {message->Awaits(), sender, std::string(bytes)});
            else
                Act(*message);
        }
    } catch (const std::exception& error) {
        HandleException(error); // a message was cut short, so nothing can follow it
    }
}

// Some messages are only for clients and some only for hosts: the first wrong one of a kind is logged. And a client
// listens to nothing before it has heard how the host's game stands.
bool TorvexMultiplayer::IsForThisDevice(const MultiplayerMessage& message) const {
    if (IsClient() && !gameStateReceived) return false;
    const ActsOn theOtherSide = IsHost() ? ActsOn::Client : ActsOn::Host;
    if (message.kind->who != theOtherSide) return true;
    const std::string text = Join(message.kind->name, ": dropped, it is not for the ", IsHost() ? "host" : "client");
    if (FirstTime(text)) LogWarning(text);
    return false;
}

// Does what the message says. If that fails, the game goes on without it.
void TorvexMultiplayer::Act(MultiplayerMessage& message) {
    try {
        if (IsForThisDevice(message)) {
            message.ExpectSane();
            message.Process();
        }
        lastProcessedMessage = MessageType{message.kind->code};
    } catch (const std::exception& error) {
        LogError(message.kind->name, ": ", error.what());
    }
}

// This game doesn't know the message. A developer reads which one it was, and after which other one. In a player's game
// it only counts as the last that has come.
void TorvexMultiplayer::NoteUnknown(MessageType type) {
    if (!IsDeveloperBuild()) {
        lastProcessedMessage = type;
        return;
    }
    const std::string& name = NameOf(type);
    Log("Unknown Message Type: ", name.empty() ? std::to_string(int(type)) : name,
        ", previous message: ", NameOf(lastProcessedMessage));
}

// Logs why a packet couldn't be read to its end, and who was playing.
void TorvexMultiplayer::HandleException(const std::exception& error) const {
    std::string heroes;
    if (Ref<SessionData> session = SessionData::FindInstance())
        for (const Ref<PlatformerCharacter2D>& hero : session->activePlayers)
            heroes += (heroes.empty() ? "" : " ") + hero->Name();
    LogError("Torvex Ping = ", highestPing, ", Players = ", heroes, ", IsHost = ", IsHost() ? "True" : "False",
             ", Exception = ", error.what());
}
