/*
 * Checks how messages are packed into packets, cut into pieces and put together again, and what a
 * reader does with packets it can't use. Messages that are written gather in messagesToSend,
 * newest packet first, so tests that feed packets by hand walk it from the back. Many tests put a
 * pause message next to the one in question: whether the pause gets through shows if the rest of
 * the packet was still read.
 */
#include "coop/messages/hero_messages.h"
#include "coop/messages/item_messages.h"
#include "coop/messages/session_messages.h"
#include "expected_errors.h"
#include "noise.h"
#include "two_devices.h"
#include "world/level.h"

namespace {
using Sizes = std::vector<size_t>;

struct PacketsTest : testing::Test {
    void SetUp() override { Engine::Start({.window = false, .seed = 1}); }
    void TearDown() override { Engine::Stop(); }
};

// A message with as many bytes as wanted.
void SendSized(size_t size) {
    constexpr size_t kWithoutPictures = 53;
    PlayerCustomizationMessage::instance().customHeadData0.assign(size - kWithoutPictures, 7);
    PlayerCustomizationMessage::instance().Write();
}

TEST_F(PacketsTest, HoldWholeMessagesOrPiecesOfLongOnes) {
    // A packet holds up to 1179 bytes: 600 and 579 share one, 600 and 580 don't. From 1180 on a
    // message is cut into pieces of 1160 bytes with 9 more in front, so 1180 gives 1169 and 20 + 9
    // = 29. The last piece shares its packet with what follows: 29 + 60 = 89.
    const std::pair<Sizes, Sizes> cases[] = {
        {{600, 500}, {1100}}, {{600, 579}, {1179}},   {{600, 580}, {600, 580}},           {{1179}, {1179}},
        {{1180}, {1169, 29}}, {{2320}, {1169, 1169}}, {{100, 1180, 60}, {100, 1169, 89}},
    };
    Device device(MemoryNetwork().MakeService());
    device.Use();
    for (const auto& [messages, packets] : cases) {
        for (size_t size : messages) SendSized(size);
        Sizes written;
        // The newest packet is at the front, so inserting at the beginning restores the order of
        // writing.
        for (const std::string& packet : device.hub->messagesToSend) written.insert(written.begin(), packet.size());
        EXPECT_EQ(written, packets) << messages[0];
        // An empty queue is one empty packet, not none.
        device.hub->messagesToSend = {""};
    }
}

TEST_F(PacketsTest, ALongMessageArrivesBetweenItsNeighbours) {
    TwoDevices two;
    two.host.Use();
    GamePauseMessage::Send(true);
    auto& run = WorldStateMessage::instance();
    run.currentWorldIndex = 2;
    // With two bytes for each letter this makes 120000 bytes, more than a hundred pieces. The
    // second pause message must not overtake them, so the client stays paused after 3 frames.
    run.jsonSavedWorld.assign(60000, 'a');
    run.jsonSavedPackagesList = "last";
    run.Write();
    GamePauseMessage::Send(false);
    two.Frames(3);
    EXPECT_TRUE(two.client.hub->isOtherPlayerPaused);
    two.Frames(80);
    EXPECT_FALSE(two.client.hub->isOtherPlayerPaused);
    EXPECT_EQ(two.client.The<WorldStateMessage>().jsonSavedWorld, two.host.The<WorldStateMessage>().jsonSavedWorld);
    EXPECT_EQ(two.client.The<WorldStateMessage>().jsonSavedPackagesList, "last");
}

TEST_F(PacketsTest, JoinedMessagesArriveInOneFrame) {
    TwoDevices two;
    two.host.Use();
    two.host.hub->JoinMessages();
    GamePauseMessage::Send(true);
    InteractableItemContentsMessage::Send(std::string(3000, 'x'));
    InteractableItemUIActionMessage::Send(7, "");
    const auto& last = two.client.The<InteractableItemUIActionMessage>();
    for (int frame = 0; frame < 12; ++frame) {
        two.Frames(1);
        // The pause is written first and the action last, with 6000 bytes of text between them.
        // Either both have arrived in a frame or neither has.
        EXPECT_EQ(two.client.hub->isOtherPlayerPaused, last.actionIndex == 7) << frame;
    }
    EXPECT_TRUE(two.client.hub->isOtherPlayerPaused);
}

TEST_F(PacketsTest, TheWayToAnotherRoomTravelsAlone) {
    TwoDevices two;
    Level room;
    room.gridPosition = {2, 5};
    two.host.Use();
    GamePauseMessage::Send(true);
    GamePauseMessage::Send(false);
    two.host.hub->ForceSendEntranceEnteredInASeparatePacket(*two.host.hub);
    GamePauseMessage::Send(true);
    two.host.hub->ForceSendFastTravelInASeparatePacket(room, {1, 2});
    GamePauseMessage::Send(true);
    // Only delivered, not processed, so the packets can still be measured.
    two.client.service->Deliver();
    Sizes sizes;
    for (const MultiplayerLobby::Message& packet : two.client.lobby.messages)
        sizes.push_back(packet.messageData.size());
    // A pause message has 5 bytes. The two before the entrance go out together as 10, the entrance
    // follows alone with 12, then one pause and the fast travel with 20. The last pause is
    // missing, as nothing has sent it yet.
    EXPECT_EQ(sizes, (Sizes{10, 12, 5, 20}));
}

TEST_F(PacketsTest, AMessageThatIsTooLongIsLeftOutWhole) {
    TwoDevices two;
    two.host.Use();
    InteractableItemContentsMessage::Send(std::string(1'300'000, 'x'));
    const std::vector<std::string> pieces = std::exchange(two.host.hub->messagesToSend, {""});
    GamePauseMessage::Send(true);
    const std::string pause = two.host.Take();
    SendSized(3000);
    std::vector<std::string> next = std::exchange(two.host.hub->messagesToSend, {""});

    two.client.Use();
    for (size_t i = pieces.size(); i-- > 0;) two.client.hub->processPacket(pieces[i], 1);
    EXPECT_EQ(two.client.The<InteractableItemContentsMessage>().json, "");
    // What is left of the message that was too long must not spoil the next long one, which
    // arrives in pieces too.
    for (size_t i = next.size(); i-- > 0;) two.client.hub->processPacket(next[i], 1);
    EXPECT_EQ(two.client.The<PlayerCustomizationMessage>().customHeadData0.size(), 3000u - 53);
    two.client.hub->processPacket(pause, 1);
    EXPECT_TRUE(two.client.hub->isOtherPlayerPaused);
}

TEST_F(PacketsTest, WhatCannotBeReadEndsThePacket) {
    ExpectedErrors errors{"Torvex Ping", "PlayerHealthMessage"};
    using namespace std::string_literals;
    const std::pair<const char*, std::string> unreadable[] = {
        {"a code that means nothing", "\x04\0\0\0"s},
        {"a code out of range", "\x69\0\0\0"s},
        {"a negative code", "\xff\xff\xff\xff"s},
        {"a text of negative length", "\x66\0\0\0\xfe\xff\xff\xff"s},
        {"a text longer than the packet", "\x66\0\0\0\0\0\0\x7f"s},
        {"half a letter", "\x66\0\0\0\x01\0\0\0x"s},
        {"a list longer than the packet", "\x47\0\0\0\xff\xff\xff\x7f"s},
    };
    const std::string failing = "\x2b\0\0\0\0\0\0\0\x09\0\0\0"s; // the health of a tenth hero
    const std::string pause = "\x3f\0\0\0\x02"s;
    TwoDevices two;
    two.client.Use();
    bool& isPaused = two.client.hub->isOtherPlayerPaused;
    auto read = [&](const std::string& packet) {
        // Cleared each time, so the result tells whether this very packet brought a pause.
        isPaused = false;
        two.client.hub->processPacket(packet, 1);
        return isPaused;
    };
    EXPECT_TRUE(read(pause));
    // This message can be read to its end and fails only when it is carried out, so the reader
    // still knows where the next one begins.
    EXPECT_TRUE(read(failing + pause));
    EXPECT_TRUE(read(pause + "\x2a\0"s));
    EXPECT_FALSE(read(pause.substr(0, 4)));
    for (const auto& [name, packet] : unreadable) {
        // Here the end of the message is unknown, and whatever follows can't be found any more.
        // What came before it has already been done.
        EXPECT_FALSE(read(packet + pause)) << name;
        EXPECT_TRUE(read(pause + packet)) << name;
    }
}

// Sets every number with a fraction, also in lists. Returns false if the message has none.
bool SetFractions(MultiplayerMessage& message, float value) {
    bool hasAny = false;
    // Writes only if the field has exactly the type of the value, so of the four calls below at
    // most one applies. The number sits in the last component or the second element, where a check
    // of only the first would miss it.
    const auto set = [&]<class T>(const Field& field, const T& to) {
        if (field.type->exact != typeid(T)) return;
        *static_cast<T*>(field.In(&message)) = to;
        hasAny = true;
    };
    for (const Field& field : message.kind->fields.fields) {
        set(field, value);
        set(field, Vec2{0, value});
        set(field, Vec3{0, 0, value});
        set(field, std::vector<Vec2>{{}, {value, 0}});
    }
    return hasAny;
}

TEST_F(PacketsTest, ANumberBeyondAnythingCostsOnlyItsMessage) {
    TwoDevices two;
    for (const auto& message : two.host.hub->messagesByCode)
        for (const float number : {NAN, -INFINITY, 1e30f, -2e6f}) {
            // The packet is read by the client, so messages on which only the host acts are left
            // out.
            if (!message || message->kind->who == ActsOn::Host || !SetFractions(*message, number)) continue;
            const ExpectedErrors errors{"is out of range"};
            two.host.Use();
            message->Write();
            GamePauseMessage::Send(true);
            const std::string packet = two.host.Take();
            two.client.Use();
            two.client.hub->isOtherPlayerPaused = false;
            two.client.hub->processPacket(packet, 1);
            EXPECT_TRUE(two.client.hub->isOtherPlayerPaused) << message->kind->name;
            // The pause in the same packet still counts, and the fault is reported exactly once.
            EXPECT_EQ(errors.Count(), 1) << message->kind->name;
        }
}

TEST_F(PacketsTest, NoiseDisturbsNothing) {
    TwoDevices two;
    two.host.Use();
    std::vector<std::string> samples;
    for (const auto& message : two.host.hub->messagesByCode) {
        if (!message || message->kind->code == 17 || message->kind->code == 18) continue; // passed on without end
        message->Write();
        samples.push_back(two.host.Take());
    }
    SendSized(3000);
    for (const std::string& piece : std::exchange(two.host.hub->messagesToSend, {""})) samples.push_back(piece);
    Noise noise(samples);
    testing::internal::CaptureStdout(); // every fault is logged
    testing::internal::CaptureStderr();
    for (Device* device : {&two.host, &two.client}) {
        device->Use();
        // The sender is the other device: 3 - 1 = 2 and 3 - 2 = 1.
        for (int i = 0; i < 20000; ++i) device->hub->processPacket(noise.Next(), 3 - device->service->LocalNumber());
        device->hub->messagesToSend = {""};
    }
    testing::internal::GetCapturedStdout();
    testing::internal::GetCapturedStderr();
    // Noise may have left the beginning of a long message here, and the pieces of the real one
    // would be added to it.
    two.client.hub->incoming = {};
    two.host.Use();
    SendSized(3000);
    two.Frames(5);
    EXPECT_EQ(two.client.The<PlayerCustomizationMessage>().customHeadData0.size(), 3000u - 53);
}

TEST_F(PacketsTest, OnlyWhomItConcernsActsOnAMessage) {
    using Mode = TorvexMultiplayer::CashSharingMode;
    TwoDevices two;
    TorvexMultiplayer& client = *two.client.hub;
    auto send = [&](Device& from) {
        from.Use();
        CashSharingModeMessage::instance().cashSharingMode = int(Mode::OnlyHostCanBuy);
        CashSharingModeMessage::instance().Write();
        GamePauseMessage::Send(true);
        two.Frames(2);
    };
    client.gameStateReceived = false; // it doesn't know yet what it is in
    send(two.host);
    // The fields are filled even though the client doesn't act on the message yet.
    EXPECT_EQ(two.client.The<CashSharingModeMessage>().cashSharingMode, int(Mode::OnlyHostCanBuy));
    EXPECT_FALSE(client.isOtherPlayerPaused);

    GameStateMessage::instance().GameMasterGameState = int(GameMaster::GameState::Gameplay);
    two.host.Use();
    GameStateMessage::instance().GameMasterGameState = int(GameMaster::GameState::Gameplay);
    GameStateMessage::instance().Write();
    send(two.host);
    // With the state of the host's game known, the same two messages now take effect.
    EXPECT_EQ(client.remotePlayerGameState, GameMaster::GameState::Gameplay);
    EXPECT_EQ(client.cashSharingMode, Mode::OnlyHostCanBuy);
    EXPECT_TRUE(client.isOtherPlayerPaused);

    send(two.client);
    // The mode is for the host to decide, so his own stays as it was, while the guest's pause does
    // count.
    EXPECT_EQ(two.host.hub->cashSharingMode, Mode::IndividualLimit);
    EXPECT_TRUE(two.host.hub->isOtherPlayerPaused);

    two.host.Use();
    two.host.hub->clientNeedsInitialWorldData = true;
    GamePauseMessage::Send(true);
    // While the client still waits for the world, ordinary messages aren't even queued.
    EXPECT_EQ(two.host.Take(), "");
}
}
