// How messages are packed, sent, and taken apart again.
#include "common/current.h"
#include "coop/lobby/multiplayer_lobby.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "engine/log.h"
#include "hero/platformer_character_2d.h"

#include <ranges>

namespace {
constexpr size_t kChunk = TorvexMultiplayer::MAX_PACKET_SIZE - 20; // leaves room for what goes around it
constexpr size_t kLongestMessage = 2'500'000;
constexpr size_t kPositionSize = 28; // bytes of a PlayerPositionMessage with its code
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

// Logs that the next message is a hero's position that was cut off, because reading it will fail. No packet that holds
// a whole one is so short. `unread` is what is left of the packet.
void WarnOfCutOffPosition(std::string_view unread, size_t packetSize) {
    const TorvexMultiplayer::MessageType next{MultiplayerMessage::ReadCode(unread)};
    const bool isPosition = next == TorvexMultiplayer::MessageType::PlayerPositionMessage;
    if (isPosition && packetSize < kPositionSize) LogError("PlayerPositionMessage received too short: ", packetSize);
}

// Some messages are only for clients, and some only for hosts.
bool IsForOtherSide(const MessageKind& kind) {
    const ActsOn otherSide = TorvexMultiplayer::IsHost() ? ActsOn::Client : ActsOn::Host;
    return kind.who == otherSide;
}

// Logged once for each kind, because a changed game may send hundreds.
void WarnOfOtherSide(const MessageKind& kind) {
    const char* thisSide = TorvexMultiplayer::IsHost() ? "host" : "client";
    const std::string text = Join(kind.name, ": dropped, it is not for the ", thisSide);
    if (FirstTime(text)) LogWarning(text);
}

// Does what the message says, or throws if its values are impossible.
void Obey(MultiplayerMessage& message) {
    if (IsForOtherSide(*message.kind)) return WarnOfOtherSide(*message.kind);
    message.ExpectSane();
    message.Process();
}

// Of a message that is too long nothing is kept, and it then reads like an empty one.
void Append(TorvexMultiplayer::LongMessage& whole, const std::vector<uint8_t>& piece) {
    if (whole.bytes.size() + piece.size() > kLongestMessage) whole.isTooLong = true;
    if (whole.isTooLong)
        whole.bytes.clear();
    else
        whole.bytes.append(piece.begin(), piece.end());
}

// For a message too long for a packet. Each piece is a message, and BufferedMessage::Process puts them together again.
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
    const bool isFromHost = packet.isHost;
    const auto receiver = isFromHost ? NetworkService::To::Others : NetworkService::To::Host;
    const bool isSent = service.Raise(kPacketEvent, packet.data, receiver, isReliable);
    if (isSent) queue.pop_front();
    service.SendNow();
}

// Called when the last piece of a long message has come.
void ReadWhole(TorvexMultiplayer& hub, TorvexMultiplayer::LongMessage& whole) {
    const std::string message = std::move(whole.bytes);
    whole.isBeingRead = true;                 // so that BufferedMessage refuses pieces within it
    hub.processPacket(message, whole.sender); // this catches its own errors
    whole = {};                               // ready for the next long message
}
}

// Adds the piece to those that came before, and reads the whole message after the last one.
void BufferedMessage::Process() {
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    TorvexMultiplayer::LongMessage& whole = hub.incoming;
    if (whole.isBeingRead) throw GameError("pieces of a message within a message");
    const bool isFromSomebodyElse = whole.sender != sender;
    if (isFromSomebodyElse) whole = {.sender = sender}; // the other one's message will never be complete
    Append(whole, buffer);
    if (isFinalMessage) ReadWhole(hub, whole);
}

// Returns the newest packet, to whose end the message is written.
std::string& TorvexMultiplayer::StartMessage() {
    if (!areMessagesJoined_) lastMessageStart_ = messagesToSend[0].size();
    return messagesToSend[0];
}

// From here on all that is written counts as one message, until it is sent. So it stays together.
void TorvexMultiplayer::JoinMessages() {
    StartMessage();
    areMessagesJoined_ = true;
}

// Called when a message has been written to the end of the newest packet. If that is too long now, the message gets a
// packet of its own, or is written once more in pieces if it is too long even for that.
void TorvexMultiplayer::EndMessage() {
    if (areMessagesJoined_) return; // they end together, in SendMessages
    const bool fitsInNewestPacket = messagesToSend.front().size() < MAX_PACKET_SIZE;
    if (fitsInNewestPacket) return;
    std::string message = TakeBackLastMessage();
    if (message.size() < MAX_PACKET_SIZE)
        messagesToSend.insert(messagesToSend.begin(), std::move(message)); // the newest packet is the first in the list
    else
        WriteInPieces(message);
}

// Removes the message from the newest packet that StartMessage has begun there, and returns it.
std::string TorvexMultiplayer::TakeBackLastMessage() {
    std::string& newestPacket = messagesToSend.front();
    std::string message = newestPacket.substr(lastMessageStart_);
    newestPacket.resize(lastMessageStart_);
    return message;
}

// All that was written since JoinMessages counts as one message, which ends here.
void TorvexMultiplayer::EndJoinedMessages() {
    if (!areMessagesJoined_) return;
    areMessagesJoined_ = false;
    EndMessage();
}

// Queues all that was written since the last time, either with what must arrive or with what may get lost. Only the
// first packet of each queue leaves now, so that a long message doesn't clog the line.
void TorvexMultiplayer::SendMessages(bool mustArrive) {
    EndJoinedMessages();
    QueueWrittenPackets(mustArrive ? customToSendBytesListReliable : customToSendBytesListUnreliable);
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
    messagesToSend = {""}; // an empty packet, for what is written next
}

// The client changes rooms as soon as it reads this message. So all that was written before it has to arrive first, and
// what follows belongs to the next room.
void TorvexMultiplayer::ForceSendEntranceEnteredInASeparatePacket(const Component& enteredEntrance) {
    SendMessages(kImportant);
    EntranceEnteredMessage::Send(enteredEntrance);
    SendMessages(kImportant);
}

// Travelling on the map changes rooms, too, and needs a packet of its own for the same reason.
void TorvexMultiplayer::ForceSendFastTravelInASeparatePacket(const Level& targetLevel, Vec2 enteredEntrancePosition) {
    SendMessages(kImportant);
    FastTravelMessage::Send(targetLevel, enteredEntrancePosition);
    SendMessages(kImportant);
}

// Sends at most one packet of each queue.
void TorvexMultiplayer::realSendMessages(NetworkService& service) {
    SendFirst(customToSendBytesListReliable, /*isReliable=*/true, service);
    SendFirst(customToSendBytesListUnreliable, /*isReliable=*/false, service);
}

// Called when somebody has left the room, also when it was this device. What was still on its way between the two is
// forgotten, in both directions.
void TorvexMultiplayer::ClearCustomToSend() {
    customToSendBytesListReliable.clear();
    customToSendBytesListUnreliable.clear();
    ForgetWhatHasCome();
}

// Drops all that was received and had to wait.
void TorvexMultiplayer::ForgetWhatHasCome() {
    incoming = {};         // a message of which only a part has come
    earlyMessages.clear(); // about objects that this device has yet to find
    dressFriend = nullptr; // the friend's newest look
    waitToReadOn_.reset(); // until this device is where its host is
}

// Reads a packet and does what its messages say.
void TorvexMultiplayer::processPacket(std::string_view packet, int sender) {
    try {
        ReadMessages(packet, sender);
    } catch (const std::exception& error) {
        HandleException(error); // a message was cut short, so nothing can follow it
    }
}

// Returns whether a message has just led out of the room in which the packet was begun. What follows it is about the
// next room, and waits until this device has come there.
bool TorvexMultiplayer::IsRestForLater(const std::shared_ptr<Level>& roomBefore) const {
    return CurrentRoom() != roomBefore || IsWaitingToReadOn();
}

// Reads the messages of a packet one after the other, and acts on each. Once one of them has led into another room, the
// rest is put off, because this device has yet to come there.
void TorvexMultiplayer::ReadMessages(std::string_view packet, int sender) {
    const std::shared_ptr<Level> roomBefore = CurrentRoom();
    std::string_view unread = packet;
    while (!unread.empty()) {
        if (IsRestForLater(roomBefore)) return PutBack(unread, sender);
        WarnOfCutOffPosition(unread, packet.size());
        unread = ReadFirstMessage(unread, sender);
    }
}

// Does what the packet's first message says, and returns the rest of the packet.
std::string_view TorvexMultiplayer::ReadFirstMessage(std::string_view packet, int sender) {
    std::string_view rest = packet;
    const MessageType type{MultiplayerMessage::ReadCode(rest)}; // each reading shortens the rest
    MultiplayerMessage* message = MessageOf(*this, type);
    if (!message) {
        NoteUnknown(type);
        return {}; // nobody knows where it ends, and the next one begins
    }
    if (type == MessageType::GameState) gameStateReceived = true; // a client acts on this message and all that follow
    message->Read(rest, sender);
    const size_t length = packet.size() - rest.size();
    ActOrKeep(*message, packet.substr(0, length), sender);
    return rest;
}

// A message whose object this client hasn't found yet is kept in the form in which it has come, to be read again.
void TorvexMultiplayer::ActOrKeep(MultiplayerMessage& message, std::string_view bytes, int sender) {
    if (IsEarly(message))
        KeepForLater(earlyMessages, {message.Awaits(), sender, std::string(bytes)});
    else
        Act(message);
}

// Does what the message says. If that fails, the error is logged, and the game goes on without it.
void TorvexMultiplayer::Act(MultiplayerMessage& message) {
    try {
        if (IsListening()) Obey(message);
        lastProcessedMessage = MessageType{message.kind->code};
    } catch (const std::exception& error) {
        LogError(message.kind->name, ": ", error.what());
    }
}

// This game doesn't know the message. A developer reads which one it was, and which known one came last. Other players
// read nothing, so there it can be noted as the last one itself.
void TorvexMultiplayer::NoteUnknown(MessageType type) {
    if (!IsDevBuild()) {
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
