/*
 * Sends every kind of message to another device and back and compares all fields, first within one
 * process and then over UDP with a forked one. Echo plays the far side: it reads a message and
 * writes the same one again from the fields it has just filled. ExchangeAll therefore keeps only
 * one message under way at a time. The last tests pin down codes, names and the exact bytes, so a
 * change to any of them shows here.
 */
#include "coop/messages/enemy_messages.h"
#include "coop/messages/hero_messages.h"
#include "coop/messages/item_messages.h"
#include "coop/messages/session_messages.h"
#include "engine/log.h"
#include "engine/net/udp.h"
#include "two_devices.h"

#include <nlohmann/json.hpp>
#include <random>
#include <sys/wait.h>

namespace {
using Type = TorvexMultiplayer::MessageType;

// The messages made here are gone when the function returns, so the kinds must outlive them. Codes
// without a message are null and are skipped.
std::vector<const MessageKind*> AllKinds() {
    std::vector<const MessageKind*> kinds;
    for (const auto& message : MessageKind::MakeAll())
        if (message) kinds.push_back(message->kind);
    return kinds;
}

std::string TextOf(const MultiplayerMessage& message) {
    std::string json;
    message.kind->fields.Write(&message, json);
    return json;
}

// A value that uses all bytes of the field.
Json SomeValue(const ValueType& type, std::mt19937& random) {
    switch (type.kind) {
    case ValueType::Kind::Bool: return random() % 2 == 0;
    // Letters of one, two and three bytes in UTF-8 and one beyond 16 bits, then 0 to 39 more, so
    // the length varies too.
    case ValueType::Kind::Text: return "Zoë 漫画 \U0001F5EF " + std::string(random() % 40, 'x');
    case ValueType::Kind::Vector:
        return type.exact == typeid(Vec2) ? Json{random() * 0.001f, -1.5f} : Json{random() * 0.001f, -1.5f, 7};
    case ValueType::Kind::List: {
        Json list = Json::array();
        for (size_t i = random() % 5; i > 0; --i) list.push_back(SomeValue(*type.element, random));
        return list;
    }
    default:
        if (type.exact == typeid(float)) return float(random()) / 7;
        if (type.exact == typeid(uint64_t)) return uint64_t(random()) << 32 | random();
        // Small numbers take the top bits of the draw: one byte shifts by 24 and gives 0 to 255,
        // two bytes shift by 16 and give 0 to 65535.
        return type.size == 4 ? int32_t(random()) : int32_t(random() >> (32 - type.size * 8));
    }
}
void Fill(MultiplayerMessage& message, std::mt19937& random) {
    for (const Field& field : message.kind->fields.fields)
        field.type->read(field.In(&message), SomeValue(*field.type, random), nullptr);
}

// The host sends back whatever comes in. It listens like somebody who only just joined, and so acts on nothing.
void Echo(Device& host) {
    host.Use();
    host.lobby.isHost = true;
    // Sends what the previous call wrote, so an answer leaves one call after its message came in.
    host.hub->SendMessages(true);
    host.lobby.isHost = host.hub->gameStateReceived = false;
    // Set back to Invalid so that the check at the end can tell whether this call has read
    // anything.
    host.hub->lastProcessedMessage = Type::Invalid;
    host.service->Deliver();
    for (const MultiplayerLobby::Message& packet : std::exchange(host.lobby.messages, {}))
        host.hub->processPacket(packet.messageData, packet.sender);
    if (host.hub->lastProcessedMessage != Type::Invalid)
        host.hub->messagesByCode[Index(host.hub->lastProcessedMessage)]->Write();
}

// Each message goes to the host and back again.
void ExchangeAll(Device& device, const std::function<void()>& meanwhile) {
    std::mt19937 random(5);
    for (const MessageKind* kind : AllKinds()) {
        if (kind->name == "BufferedMessage") continue; // belongs to the packets
        device.Use();
        MultiplayerMessage& message = *device.hub->messagesByCode[size_t(kind->code)];
        Fill(message, random);
        // Must come before TextOf, so that the expected text holds the 6 as well.
        if (kind->code == 0) static_cast<GameStateMessage&>(message).GameMasterGameState = 6;
        const std::string sent = TextOf(message);
        message.Write();
        // New values overwrite those just sent. If the texts match in the end, the fields were
        // really read from the answer and didn't just stay as they were.
        Fill(message, random);
        device.hub->lastProcessedMessage = Type::Invalid;
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(5);
        // A message that gets lost fails at the checks below after 5 seconds and doesn't hang the
        // test.
        while (device.hub->lastProcessedMessage == Type::Invalid && std::chrono::steady_clock::now() < end) {
            // Cleared on each pass, as a game state that comes back would otherwise let the device
            // act on what follows it.
            device.hub->gameStateReceived = false;
            device.Frame();
            meanwhile();
        }
        EXPECT_EQ(int(device.hub->lastProcessedMessage), kind->code);
        EXPECT_EQ(TextOf(message), sent) << kind->name;
    }
}

struct MessagesTest : testing::Test {
    void SetUp() override { Engine::Start({.window = false, .seed = 1}); }
    void TearDown() override { Engine::Stop(); }
};

TEST_F(MessagesTest, ArriveFieldByField) {
    TwoDevices two;
    ExchangeAll(two.client, [&] { Echo(two.host); });
}

TEST_F(MessagesTest, ReachAnotherProgram) {
    udp::Server server(0, "127.0.0.1");
    // Whatever is still buffered would be copied by the fork and could be printed twice.
    fflush(nullptr);
    // Forked before the serving thread starts, as a child gets only the thread that forks. The
    // server is already there, so both sides know its port.
    const pid_t host = fork();
    if (host == 0) {
        close(STDOUT_FILENO);
        alarm(30); // also when nobody is left to end it
        Device device(udp::MakeService("127.0.0.1", server.Port()));
        for (;;) {
            if (!device.lobby.IsPlaying()) device.Approach(true);
            Echo(device);
            usleep(200);
        }
    }
    // Declared after the server and so destroyed before it: a jthread asks its function to stop
    // and joins it.
    std::jthread serving([&](const std::stop_token& stop) {
        while (!stop.stop_requested()) server.Serve(1);
    });
    {
        Device device(udp::MakeService("127.0.0.1", server.Port()));
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
        while (!device.lobby.IsPlaying() && std::chrono::steady_clock::now() < end) {
            device.Approach(false);
            device.Frame();
        }
        // Number 2 shows that it joined the room of the host and didn't end up in one of its own.
        EXPECT_EQ(device.service->LocalNumber(), 2);
        ExchangeAll(device, [] { usleep(200); });
    }
    // The child loops without end, so it has to be killed; waitpid then clears it away.
    kill(host, SIGKILL);
    waitpid(host, nullptr, 0);
}

// Two players may have different builds: the codes and the bytes stay as they are.
TEST_F(MessagesTest, HaveTheCodeOfTheirName) {
    std::set<std::string> others;
    for (const MessageKind* kind : AllKinds()) {
        const std::string name = NameOf(Type(kind->code));
        if (kind->name != name && kind->name != name + "Message") others.insert(std::string(kind->name));
    }
    // BufferedMessage counts here too. The number has to be raised with every new kind.
    EXPECT_EQ(AllKinds().size(), 88u);
    EXPECT_EQ(others, (std::set<std::string>{"EasyModeSettingsMessage", "FinalBossFightProgressMessage"}));
}

std::string Hex(const std::string& bytes) {
    std::string text;
    // Unsigned, since a byte from 0x80 up could be negative as a plain char and would index before
    // the digits.
    for (unsigned char c : bytes) text += std::string{"0123456789abcdef"[c / 16], "0123456789abcdef"[c % 16]};
    return text;
}

TEST_F(MessagesTest, HaveTheirBytesInOrder) {
    Device device(MemoryNetwork().MakeService());
    auto bytes = [&] { return Hex(device.Take()); };

    BossFightClientClickedMessage::Send();
    EXPECT_EQ(bytes(), "60000000");

    auto& position = PlayerPositionMessage::instance(); // its own fields come before those that it shares
    // Numbers go out with the lowest byte first: -2 becomes feffffff, 0x01020304 becomes 04030201
    // and 600, which is 0x258, becomes 58020000. Fields that aren't set here show up as zeros.
    position.sourceLevelX = 1;
    position.sourceLevelY = -2;
    position.objectID = 0x01020304;
    position.positionXCompressed = 0xfffe;
    position.movementYCompressed = 254;
    position.facingRight = true;
    position.frameIndex = 600;
    position.Write();
    EXPECT_EQ(bytes(), "2a000000"
                       "01000000"
                       "feffffff"
                       "04030201"
                       "feff"
                       "0000"
                       "00"
                       "fe"
                       "00"
                       "01"
                       "58020000");

    // Text travels as UTF-16 and its length counts bytes, not letters: 2 for the é and 4 for the
    // surrogate pair d83d ddef make 6.
    CheatItemsUsedMessage::instance().jsonContent = "é\U0001F5EF";
    CheatItemsUsedMessage::instance().Write();
    EXPECT_EQ(bytes(), "66000000"
                       "06000000"
                       "e900"
                       "3dd8efdd");

    auto& firearm = ChosenBossFirearmMessage::instance();
    // The length of a list counts its elements, unlike that of a text: 2 comes before the 3 and
    // the 4.
    firearm.chosenFirearms = {3, 4};
    firearm.Write();
    EXPECT_EQ(bytes(), "5a000000"
                       "00000000"
                       "02000000"
                       "03000000"
                       "04000000"
                       "00000000"
                       "00000000");
}
}
