// How messages are packed, sent, and taken apart again.
#include "common/current.h"
#include "coop/lobby/multiplayer_lobby.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "engine/log.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr size_t kChunk = TorvexMultiplayer::MAX_PACKET_SIZE - 20; // leaves room for what goes around it
constexpr size_t kLongestMessage = 2'500'000;
constexpr size_t kPositionSize = 28;
constexpr size_t kMostEarlyMessages = 300;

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
}

void BufferedMessage::Process() {
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    TorvexMultiplayer::LongMessage& whole = hub.incoming;
    if (whole.isBeingRead) throw GameError("pieces of a message within a message");
    if (whole.sender != sender) whole = {.sender = sender};
    whole.isTooLong |= whole.bytes.size() + buffer.size() > kLongestMessage;
    if (whole.isTooLong)
        whole.bytes.clear();
    else
        whole.bytes.append(buffer.begin(), buffer.end());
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

void TorvexMultiplayer::EndMessage() {
    if (areMessagesJoined_) return;
    const size_t size = messagesToSend[0].size();
    if (size < MAX_PACKET_SIZE) return;
    std::string message = messagesToSend[0].substr(lastMessageStart_);
    messagesToSend[0].resize(lastMessageStart_);
    if (message.size() < MAX_PACKET_SIZE) {
        messagesToSend.insert(messagesToSend.begin(), std::move(message));
        return;
    }
    for (size_t start = 0; start < message.size(); start += kChunk)
        BufferedMessage::Send(std::string_view(message).substr(start, kChunk), start + kChunk >= message.size());
}

void TorvexMultiplayer::SendMessages(bool important) {
    if (std::exchange(areMessagesJoined_, false)) EndMessage();
    MultiplayerLobby* lobby = Lobby();
    const bool isHeard = lobby && !isLeaving && lobby->inRoom;
    auto& queue = important ? customToSendBytesListReliable : customToSendBytesListUnreliable;
    if (isHeard)
        for (size_t i = messagesToSend.size(); i-- > 0;) // the oldest first
            if (!messagesToSend[i].empty()) queue.push_back({messagesToSend[i], IsHost()});
    messagesToSend.resize(1);
    messagesToSend[0].clear();
    if (lobby && !isLeaving) realSendMessages(lobby->service);
}

void TorvexMultiplayer::ForceSendEntranceEnteredInASeparatePacket(const Component& enteredEntrance) {
    SendMessages(true);
    EntranceEnteredMessage::Send(enteredEntrance);
    SendMessages(true);
}
void TorvexMultiplayer::ForceSendFastTravelInASeparatePacket(const Level& targetLevel, Vec2 enteredEntrancePosition) {
    SendMessages(true);
    FastTravelMessage::Send(targetLevel, enteredEntrancePosition);
    SendMessages(true);
}

// Sends at most one packet of each queue, so that a long message leaves over many frames and doesn't clog the line.
void TorvexMultiplayer::realSendMessages(NetworkService& service) {
    for (auto* queue : {&customToSendBytesListReliable, &customToSendBytesListUnreliable}) {
        if (queue->empty()) continue;
        const CustomMessage& packet = queue->front();
        const auto to = packet.isHost ? NetworkService::To::Others : NetworkService::To::Host;
        if (service.Raise(1, packet.data, to, queue == &customToSendBytesListReliable)) queue->pop_front();
        service.SendNow();
    }
}

void TorvexMultiplayer::ClearCustomToSend() {
    customToSendBytesListReliable.clear();
    customToSendBytesListUnreliable.clear();
    incoming = {};
    earlyMessages.clear();
    dressFriend = nullptr;
    readsOnWhen_ = nullptr;
}

void TorvexMultiplayer::processPacket(std::string_view packet, int sender) {
    const size_t size = packet.size();
    const std::shared_ptr<Level> room = CurrentRoom();
    try {
        while (!packet.empty()) {
            if (room != CurrentRoom() || readsOnWhen_) // the rest is about what is still to come
                return Lobby()->messages.push_front({std::string(packet), sender});
            const std::string_view rest = packet;
            const int code = MultiplayerMessage::ReadCode(packet);
            const MessageType type{code};
            if (type == MessageType::PlayerPositionMessage && size < kPositionSize)
                LogError("PlayerPositionMessage received too short: ", size);
            MultiplayerMessage* message =
                size_t(code) < messagesByCode.size() ? messagesByCode[size_t(code)].get() : nullptr;
            if (!message) return SkipUnknown(type);
            if (type == MessageType::GameState) gameStateReceived = true;
            message->Read(packet, sender);
            if (IsEarly(*message))
                KeepForLater(earlyMessages,
                             {message->Awaits(), sender, std::string(rest.substr(0, rest.size() - packet.size()))});
            else if (Act(*message))
                lastProcessedMessage = type;
        }
    } catch (const std::exception& error) {
        HandleException(error); // where the next message would begin is unknown
    }
}

bool TorvexMultiplayer::Act(MultiplayerMessage& message) {
    const ActsOn who = message.kind->who;
    if (IsClient() && !gameStateReceived) return true;
    if (who == (IsHost() ? ActsOn::Client : ActsOn::Host)) {
        const std::string text =
            Join(message.kind->name, ": dropped, it is not for the ", IsHost() ? "host" : "client");
        if (FirstTime(text)) LogWarning(text);
        return true;
    }
    try {
        message.ExpectSane();
        message.Process();
        return true;
    } catch (const std::exception& error) {
        LogError(message.kind->name, ": ", error.what());
        return false;
    }
}

void TorvexMultiplayer::SkipUnknown(MessageType type) {
    Ref<GameData> data = GameData::FindInstance();
    Ref<BuildVersion> build = data ? data->BuildVersion() : nullptr;
    if (!build || !build->isDevBuild) {
        lastProcessedMessage = type;
        return;
    }
    const std::string& name = NameOf(type);
    Log("Unknown Message Type: ", name.empty() ? std::to_string(int(type)) : name,
        ", previous message: ", NameOf(lastProcessedMessage));
}

void TorvexMultiplayer::HandleException(const std::exception& error) const {
    std::string heroes;
    if (Ref<SessionData> session = SessionData::FindInstance())
        for (const Ref<PlatformerCharacter2D>& hero : session->activePlayers)
            heroes += (heroes.empty() ? "" : " ") + hero->Name();
    LogError("Torvex Ping = ", highestPing, ", Players = ", heroes, ", IsHost = ", IsHost() ? "True" : "False",
             ", Exception = ", error.what());
}
