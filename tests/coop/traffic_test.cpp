/*
 * Counts the bytes that one device's packets cost in a second of a fight between two heroes and
 * forty enemies, and holds both directions against one limit. In each of the sixty frames the
 * network's clock moves on, the sending hub runs, the game plays and the receiver's lobby is
 * emptied. The host's direction is measured first; then the local hero changes and the client
 * sends.
 */
#include "common/current.h"
#include "online_fight_test.h"

namespace {
// Both directions have to fit through a poor line.
struct TrafficTest : OnlineFightTest {
    static constexpr size_t kMost = 30'000;     // bytes a second
    static constexpr size_t kAroundPacket = 50; // bytes that the way to the server adds to each

    size_t BytesInASecond(Device& from, Device& to) {
        from.Use();
        size_t bytes = 0;
        for (int frame = 0; frame < 60; ++frame) {
            for (int player : {0, 1}) {
                // Frames 0 to 14 go right and 15 to 29 left, so the heroes keep near where they
                // began.
                game.Hold("Horizontal", frame % 30 < 15 ? 1 : -1, player);
                game.Hold("AimX", 1, player);
                game.Hold("Fire1", 1, player);
            }
            two->network.Pass(GameBench::kFrame);
            from.Frame();
            game.Frames(1);
            to.service->Deliver();
            for (const MultiplayerLobby::Message& packet : std::exchange(to.lobby.messages, {}))
                bytes += packet.messageData.size() + kAroundPacket;
        }
        return bytes;
    }
};

TEST_F(TrafficTest, AFullFightFitsThroughAPoorLine) {
    constexpr const char* kKinds[] = {"W01_Skeleton_01", "W02_Soldier_01", "W03_Alien_01", "W01_Wasp_04"};
    for (int i = 0; i < 40; ++i) {
        CurrentRoom()->enemiesOnLevel.push_back(PutAhead(kKinds[i % 4], float(i) - 20));
        CurrentRoom()->enemiesOnLevel.back()->Health = 1'000'000;
    }
    for (const Ref<PlatformerCharacter2D>& each : {hero, other})
        each->playerData.Health = each->playerData.MaxHealth = 1'000'000;
    hero->playerInfo = {"Ann", 1};
    other->playerInfo = {"Ben", 2};
    for (const Ref<TorvexMultiplayer>& hub : FindAll<TorvexMultiplayer>()) hub->SetEnabled(false); // the game's own
    BytesInASecond(two->host, two->client); // until all are at it
    const size_t fromHost = BytesInASecond(two->host, two->client);
    // At least 10'000 bytes, or a fight with little going on would pass the upper limit too.
    EXPECT_GT(fromHost, kMost / 3) << "this is no full fight";
    EXPECT_LT(fromHost, kMost);

    hero->isLocalPlayer = false;
    other->isLocalPlayer = true;
    EXPECT_LT(BytesInASecond(two->client, two->host), kMost);
}
}
