#include "coop/messages/session_messages.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "expected_errors.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "noise.h"
#include "two_devices.h"

#include <cstdlib>

namespace {
using Packets = std::vector<std::string>;

// Puts a value there that no honest peer would send, or not at this time.
class Bender {
public:
    explicit Bender(Noise& noise) : noise_(noise) {}

    void Bend(MultiplayerMessage& message) {
        const std::vector<Field>& fields = message.kind->fields.fields;
        if (fields.empty()) return;
        for (int i = noise_.Below(3); i >= 0; --i) {
            const Field& field = fields[size_t(noise_.Below(int(fields.size())))];
            Bend(field.In(&message), field.type->exact);
        }
    }

private:
    template <class T> T Pick(std::initializer_list<T> values) {
        return values.begin()[noise_.Below(int(values.size()))];
    }
    int Number() {
        constexpr int kMost = std::numeric_limits<int>::max();
        return noise_.Below(2) ? noise_.Below(120) : Pick({-1, 0, 1, 2, 255, 100'000, kMost, -kMost - 1});
    }
    float Real() {
        using Limits = std::numeric_limits<float>;
        return Pick({0.f, -1.f, 0.5f, 1.f, 40.f, 1e6f, -1e30f, Limits::infinity(), Limits::quiet_NaN()});
    }
    template <class T, class Make> bool Replace(void* value, const std::type_index& type, const Make& make) {
        if (type != typeid(T)) return false;
        *static_cast<T*>(value) = make();
        return true;
    }
    void Bend(void* value, const std::type_index& type) {
        Replace<int>(value, type, [&] { return Number(); }) || Replace<float>(value, type, [&] { return Real(); }) ||
            Replace<bool>(value, type, [&] { return noise_.Below(2) == 0; }) ||
            Replace<uint8_t>(value, type, [&] { return uint8_t(Number()); }) ||
            Replace<uint16_t>(value, type, [&] { return uint16_t(Number()); }) ||
            Replace<uint64_t>(value, type, [&] { return uint64_t(Number()); }) ||
            Replace<Vec2>(value, type,
                          [&] {
                              return Vec2{Real(), Real()};
                          }) ||
            Replace<Vec3>(value, type,
                          [&] {
                              return Vec3{Real(), Real(), Real()};
                          }) ||
            Replace<std::string>(value, type,
                                 [&] {
                                     return Pick<std::string>({"", "0", "Skeleton", "{}", "[1,"});
                                 }) ||
            Replace<std::vector<int>>(value, type,
                                      [&] { return std::vector<int>(size_t(noise_.Below(60)), Number()); }) ||
            Replace<std::vector<uint8_t>>(
                value, type, [&] { return std::vector<uint8_t>(size_t(noise_.Below(3000)), uint8_t(Number())); });
    }
    Noise& noise_;
};

// The other player of a running game means no good. The game is the host's or the client's.
// With BAD_PEERS=100 in the environment it meets so many of them, and each sends ten times as much.
int BadPeers() {
    const char* asked = std::getenv("BAD_PEERS");
    return asked ? std::max(1, std::atoi(asked)) : 1;
}
const int kMessages = BadPeers() > 1 ? 20000 : 2000;

struct BadPeerTest : testing::TestWithParam<std::tuple<bool, int>> {
    const bool isHost = std::get<0>(GetParam());
    const int seed = std::get<1>(GetParam());
    GameBench game{GameBench::Everything, uint64_t(seed)};
    std::optional<HostedGame> two;

    // The hand-over of the run, and the fight that follows, fill the messages with what they usually hold.
    void SetUp() override {
        game.StartRun(seed % 3, seed / 3 % 3);
        two.emplace();
        two->ownHub->SetEnabled(false);
        for (Device* device : {&two->host, &two->client})
            device->hub->multiplayerMode = TorvexMultiplayer::MultiplayerMode::Public;
        two->client.Use();
        RequestGameStateMessage::Send();
        two->client.hub->SendMessages(true);
        Frames(two->host, 5);
        two->host.hub->remotePlayerGameState = GameMaster::GameState::Gameplay;
        Frames(two->host, 60);
    }
    void Frames(Device& device, int count) {
        for (int i = 0; i < count; ++i) {
            device.Frame();
            game.Frames(1);
        }
    }
    void MakeThisTheClientsGame() {
        two->client.Use();
        SessionData::FindInstance()->players[0]->isLocalPlayer = false;
        SessionData::FindInstance()->players[1]->isLocalPlayer = true;
    }

    static Packets PacketsOf(Device& device, MultiplayerMessage& message) {
        device.Use();
        device.hub->messagesToSend = {""};
        message.Write();
        Packets packets = std::exchange(device.hub->messagesToSend, {""});
        std::ranges::reverse(packets);
        return packets;
    }
    Packets NextFrom(Device& peer, const std::vector<Packets>& samples, Noise& noise) {
        const Packets& packets = samples[size_t(noise.Below(int(samples.size())))];
        if (noise.Below(4) == 0) return {noise.Next()};
        if (packets.size() > 1) return packets;
        std::string_view packet = packets[0];
        MultiplayerMessage& message = *peer.hub->messages[size_t(MultiplayerMessage::ReadCode(packet))];
        message.Read(packet, 0);
        Bender(noise).Bend(message);
        return PacketsOf(peer, message);
    }

    // What the player has made of its own heroes. Ink that it finds as a guest is its own too.
    static std::vector<int> Earned() {
        GameData& data = *GameData::FindInstance();
        std::vector<int> all;
        for (size_t mode = 0; mode < Index(GameData::GameMode::OnlineMultiplayerClient); ++mode) {
            all.push_back(*data.playerHeroLevelByMode[mode]);
            for (const auto& skill : data.playerParametersByMode(GameData::GameMode(mode))) all.push_back(skill.value);
        }
        return all;
    }
};
INSTANTIATE_TEST_SUITE_P(Of, BadPeerTest, testing::Combine(testing::Bool(), testing::Range(0, BadPeers())),
                         [](const auto& each) {
                             return Join(std::get<0>(each.param) ? "TheHost" : "AClient", std::get<1>(each.param));
                         });

TEST_P(BadPeerTest, DoesNoHarm) {
    ExpectedErrors errors{""};
    std::vector<Packets> samples;
    Packets all;
    for (const auto& message : two->host.hub->messages) {
        if (!message) continue;
        samples.push_back(PacketsOf(two->host, *message));
        all.insert(all.end(), samples.back().begin(), samples.back().end());
    }
    if (!isHost) MakeThisTheClientsGame();
    Device &player = isHost ? two->host : two->client, &peer = isHost ? two->client : two->host;
    *GameData::FindInstance()->playerHeroLevelByMode[0] = 3;
    const std::vector<int> earned = Earned();

    Noise noise(all, unsigned(seed));
    for (int sent = 0; sent < kMessages && player.lobby.IsPlaying(); ++sent) { // a client may be sent away
        const Packets packets = NextFrom(peer, samples, noise);
        player.Use();
        for (const std::string& packet : packets) player.hub->processPacket(packet, peer.service->LocalNumber());
        if (noise.Below(5) == 0) Frames(player, 1);
    }
    Frames(player, 60);
    if (!isHost) EXPECT_EQ(Earned(), earned);
}
}
