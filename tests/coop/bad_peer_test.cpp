/*
 * Plays a running two-device game in which one side sends damaged messages, and checks that the
 * other side survives with its progress intact. SetUp starts a run and lets the real hand-over
 * fill the messages; ExpectNoHarm takes these as samples, and NextFrom turns them into noise,
 * repeats or bent copies. HandsOverABentRun instead damages the saved texts of a run and lets the
 * client load them. Both devices share one process and one game, so the right device must be put
 * in use before anything is sent or received. The random choices come from the test's seed.
 */
#include "coop/messages/session_messages.h"
#include "core/profile/game_data.h"
#include "core/profile/storage_module.h"
#include "core/run/session_data.h"
#include "engine/log.h"
#include "expected_errors.h"
#include "game_bench.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "noise.h"
#include "two_devices.h"
#include "world/world.h"

#include <cstdlib>

namespace {
using Packets = std::vector<std::string>;

// Well-formed but nested 100,000 deep, so a reader that calls itself for every level would run out
// of stack.
const std::string kDeep = std::string(100'000, '[') + std::string(100'000, ']');

// Puts a value there that no honest peer would send, or not at this time.
class Bender {
public:
    // The noise is kept by reference and must outlive the Bender.
    explicit Bender(Noise& noise) : noise_(noise) {}

    void Bend(MultiplayerMessage& message) {
        const std::vector<Field>& fields = message.kind->fields.fields;
        // Without fields there is nothing to choose from, and the message goes out as it is.
        if (fields.empty()) return;
        // Makes one to three changes; the same field may be hit twice.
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
        // Half of the numbers are small enough to pass as an index or an amount, the others sit on
        // or beyond the usual limits. The last one is the lowest int, written so that it doesn't
        // overflow.
        return noise_.Below(2) ? noise_.Below(120) : Pick({-1, 0, 1, 2, 255, 100'000, kMost, -kMost - 1});
    }
    float Real() {
        using Limits = std::numeric_limits<float>;
        return Pick({0.f, -1.f, 0.5f, 1.f, 40.f, 1e6f, -1e30f, Limits::infinity(), Limits::quiet_NaN()});
    }
    // Calls make only if the type fits, so a value draws from the noise just once, and returns
    // true to end the chain in Bend.
    template <class T, class Make> bool Replace(void* value, const std::type_index& type, const Make& make) {
        if (type != typeid(T)) return false;
        *static_cast<T*>(value) = make();
        return true;
    }
    // Tries the known types in turn until one fits; a field of another type keeps its value.
    // Narrower types get the number cut to their size: -1 becomes 255 in a uint8_t, and 100000
    // becomes 34464 in a uint16_t.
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
                                     return Pick<std::string>({"", "0", "Skeleton", "{}", "[1,", kDeep});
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
    // Text that is no number counts as 0 and is raised to 1, which is the short run.
    return asked ? std::max(1, std::atoi(asked)) : 1;
}
const int kMessages = BadPeers() > 1 ? 20000 : 2000, kRuns = BadPeers() > 1 ? 100 : 10;

struct BadPeerTest : testing::TestWithParam<int> {
    // Stands before `game` because members are made in this order and the game is built from it.
    const int seed = GetParam();
    GameBench game{GameBench::Everything, uint64_t(seed)};
    // Empty until SetUp has started the run on which the hosted game is built.
    std::optional<HostedGame> two;

    // The hand-over of the run, and the fight that follows, fill the messages with what they usually hold.
    void SetUp() override {
        // Seeds 0 to 8 go through all nine pairs: 5, for example, gives 2 and 1.
        game.StartRun(seed % 3, seed / 3 % 3);
        *GameData::FindInstance()->playerHeroLevelByMode[0] = 3;
        two.emplace();
        two->ownHub->SetEnabled(false);
        for (Device* device : {&two->host, &two->client})
            device->hub->multiplayerMode = TorvexMultiplayer::MultiplayerMode::Public;
        two->client.Use();
        // The client asks for the run, and the host answers during its next frames. This must be
        // sent while the client is in use.
        RequestGameStateMessage::Send();
        two->client.hub->SendMessages(true);
        Frames(two->host, 5);
        // Tells the host that its friend is playing, without waiting for a client that really
        // loads.
        two->host.hub->remotePlayerGameState = GameMaster::GameState::Gameplay;
        Frames(two->host, 60);
    }
    void Frames(Device& device, int count) {
        for (int i = 0; i < count; ++i) {
            two->network.Pass(GameBench::kFrame);
            device.Frame();
            game.Frames(1);
        }
    }
    // There is one session for both devices, so changing sides means swapping which of its two
    // heroes is the local one.
    void MakeThisTheClientsGame() {
        two->client.Use();
        SessionData::FindInstance()->players[0]->isLocalPlayer = false;
        SessionData::FindInstance()->players[1]->isLocalPlayer = true;
    }

    static Packets PacketsOf(Device& device, MultiplayerMessage& message) {
        device.Use();
        // The waiting packets are replaced before the writing and taken out after it, so the
        // result holds this message alone and nothing goes out by itself.
        device.hub->messagesToSend = {""};
        message.Write();
        Packets packets = std::exchange(device.hub->messagesToSend, {""});
        std::ranges::reverse(packets);
        return packets;
    }
    // A quarter of the results are plain noise. A message of several packets is passed on
    // unchanged, since the reading below takes a single packet.
    Packets NextFrom(Device& peer, const std::vector<Packets>& samples, Noise& noise) {
        const Packets& packets = samples[size_t(noise.Below(int(samples.size())))];
        if (noise.Below(4) == 0) return {noise.Next()};
        if (packets.size() > 1) return packets;
        std::string_view packet = packets[0];
        MultiplayerMessage& message = *peer.hub->messagesByCode[size_t(MultiplayerMessage::ReadCode(packet))];
        // Reading the sample back first undoes what an earlier round has bent in this shared
        // message, so changes don't pile up.
        message.Read(packet, 0);
        Bender(noise).Bend(message);
        return PacketsOf(peer, message);
    }

    void ExpectNoHarm(Device& player, Device& peer);
    void HandOver(const WorldStateMessage& run);

    // What the player has made of its own heroes. The guns aren't in it: a challenge that is met together unlocks them
    // for both.
    static std::vector<int> Earned() {
        constexpr Skill kGuns[] = {Skill::UnlockSniperRifle, Skill::UnlockShotgun, Skill::UnlockBazooka};
        GameData& data = *GameData::FindInstance();
        std::vector<int> all;
        // Stops before the client's mode, so what is gained there isn't compared.
        for (size_t mode = 0; mode < Index(GameData::GameMode::OnlineMultiplayerClient); ++mode) {
            all.push_back(*data.playerHeroLevelByMode[mode]);
            all.push_back(*data.inkByMode[mode]);
            const auto& skills = data.playerParametersByMode(GameData::GameMode(mode));
            for (size_t i = 0; i < skills.size(); ++i)
                if (!std::ranges::count(kGuns, Skill(i))) all.push_back(skills[i].value);
        }
        return all;
    }
};
INSTANTIATE_TEST_SUITE_P(Of, BadPeerTest, testing::Range(0, BadPeers()));

void BadPeerTest::ExpectNoHarm(Device& player, Device& peer) {
    ExpectedErrors errors{""};
    std::vector<Packets> samples;
    Packets all;
    for (const auto& message : two->host.hub->messagesByCode) {
        if (!message) continue;
        // The host's messages still hold what SetUp made them carry, which gives samples with
        // believable contents.
        samples.push_back(PacketsOf(two->host, *message));
        all.insert(all.end(), samples.back().begin(), samples.back().end());
    }
    const std::vector<int> earned = Earned();
    const GameData& data = *GameData::FindInstance();
    const int ink = GameData::FindInstance()->ink();
    Noise noise(all, unsigned(seed));
    // Ends early if the player leaves the game: breaking off with such a peer is a proper answer.
    for (int sent = 0; sent < kMessages && player.lobby.IsPlaying(); ++sent) {
        const Packets packets = NextFrom(peer, samples, noise);
        // NextFrom has left the peer in use, and the packets have to arrive at the player.
        player.Use();
        for (const std::string& packet : packets) player.hub->processPacket(packet, peer.service->LocalNumber());
        // A frame follows about every fifth message, so several of them often meet within one
        // frame.
        if (noise.Below(5) == 0) Frames(player, 1);
    }
    // Gives whatever the last messages have set going time to happen before the count.
    Frames(player, 60);
    if (&player == &two->client) // who is sent away brings home what he has picked up
        EXPECT_TRUE(std::ranges::equal(Earned(), earned, std::greater_equal()));
    else
        EXPECT_GE(GameData::FindInstance()->ink(), ink);
    EXPECT_GE(data.inkGainedWhileCoopClient, 0);
}

TEST_P(BadPeerTest, SendsNonsenseToTheHost) {
    ExpectNoHarm(two->host, two->client);
}
TEST_P(BadPeerTest, SendsNonsenseToAClient) {
    MakeThisTheClientsGame();
    ExpectNoHarm(two->client, two->host);
}

// Some numbers of a record are made up.
std::string Bent(std::string text, Noise& noise) {
    static const std::string kValues[] = {"-1",   "0",    "7",    "99", "2147483647", "1e30",
                                          "null", "true", "\"\"", "[]", kDeep};
    for (int i = noise.Below(3); i >= 0 && !text.empty(); --i) {
        const size_t start = text.find_first_of("0123456789", size_t(noise.Below(int(text.size()))));
        // No digit follows the chosen place, so this round changes nothing.
        if (start == text.npos) continue;
        const size_t end = std::min(text.size(), text.find_first_not_of("0123456789.", start));
        text.replace(start, end - start, kValues[noise.Below(int(std::size(kValues)))]);
    }
    // One text in ten is also cut off at a random length. The added 1 allows the full length and
    // keeps the range above zero for an empty text.
    if (noise.Below(10) == 0) text.resize(size_t(noise.Below(int(text.size()) + 1)));
    return text;
}

// The client loads what it accepts.
void BadPeerTest::HandOver(const WorldStateMessage& run) {
    GameMaster::SetCoopActive(false, {}, true); // as on the way into a game
    auto& message = two->client.The<WorldStateMessage>();
    message = run;
    message.Process();
    Frames(two->client, 5);
    // Loading takes a varying number of frames. The limit keeps a run that never finishes from
    // hanging the test; the check at the end then fails if it was the whole one.
    for (int frames = 0; frames < 1200 && !World::FindInstance()->isDoneLoading; ++frames) Frames(two->client, 1);
    game.Press("Submit"); // there is a page to read
    Frames(two->client, 60);
}

TEST_P(BadPeerTest, HandsOverABentRun) {
    constexpr std::string WorldStateMessage::*kTexts[] = {
        &WorldStateMessage::jsonSavedWorld,       &WorldStateMessage::jsonSavedPlayer1,
        &WorldStateMessage::jsonSavedPlayer2,     &WorldStateMessage::jsonSavedSession,
        &WorldStateMessage::jsonSavedGameData,    &WorldStateMessage::jsonSavedChallengesList,
        &WorldStateMessage::jsonSavedPackagesList};
    ExpectedErrors errors{""};
    LogError("Bent items are logged and left out, but not every time there are some.");
    // A copy, so that nothing written to the shared message later can change the pattern for all
    // runs.
    const WorldStateMessage whole = two->host.The<WorldStateMessage>();
    MakeThisTheClientsGame();
    Noise noise({}, unsigned(seed));
    for (int i = 0; i < kRuns; ++i) {
        WorldStateMessage run = whole;
        std::string& text = run.*kTexts[noise.Below(int(std::size(kTexts)))];
        // The texts travel zipped. Bending the unzipped text gets the damage past the unpacking
        // and into the code that reads the record.
        text = StorageModule::Zip(Bent(StorageModule::Unzip(text), noise));
        try {
            HandOver(run);
        } catch (const std::exception& refusal) {
            // An exception is an allowed answer to a bent run, and the next one is tried on the
            // same game.
            std::cout << "refused: " << refusal.what() << "\n";
        }
    }
    // After all the bent runs, the undamaged one must still load into a room: none of them may
    // leave something behind that prevents it.
    HandOver(whole);
    EXPECT_TRUE(World::FindInstance()->isDoneLoading && World::IsInRoom());
}
}
