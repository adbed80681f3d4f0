/*
 * Cuts lines, leaves rooms and joins again between a host and a client on a simulated network, and
 * checks what the host's run keeps. Both devices share one game: the heroes are players 0 and 1 of
 * the same session, whichever device acts on them. A test picks the device that writes with Use(),
 * then runs frames that carry the packets across before it looks at the result.
 */
#include "coop/messages/session_messages.h"
#include "core/run/session_data.h"
#include "core/start/common_elements_loader.h"
#include "devtools/quick_start.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "two_devices.h"

namespace {
using Session = TorvexMultiplayer::MultiplayerMode;

// The host's game, with a friend in it.
struct LobbyTest : testing::Test {
    GameBench game;
    std::optional<HostedGame> two;
    Ref<SessionData> session;
    Ref<PlatformerCharacter2D> hero, other;

    void SetUp() override {
        game.Start(QuickStart::kQuickestRoom);
        game.Frames(2);
        session = SessionData::FindInstance();
        hero = session->players[0];
        other = session->players[1];
        GameMaster::SetCoopActive(true, {}, true);
        two.emplace();
        hero->playerInfo = {"Ann", 1};
        other->playerInfo = {"Ben", 2};
        other->isLocalPlayer = false;
        hero->inventory->readInventoryJson = other->inventory->readInventoryJson = "items";
        for (Device* device : {&two->host, &two->client}) device->hub->multiplayerMode = Session::Public;
        two->Frames(1);
        EXPECT_TRUE(two->host.hub->isOnlineMultiplayer);
    }
    // The flag is static, so a test that sets it would otherwise leave it set for the tests that
    // follow.
    void TearDown() override { CommonElementsLoader::isMainMenu = false; }

    static void SendHead(size_t size, uint8_t color) {
        PlayerCustomizationMessage& message = PlayerCustomizationMessage::instance();
        message.customHeadData0.assign(size, color);
        message.headScale = 1;
        message.Write();
    }
};

TEST_F(LobbyTest, WhoVanishesInTheMiddleOfAMessageLeavesTheRun) {
    two->client.Use();
    SendHead(50000, 1);
    // The picture goes out in pieces of up to 1160 bytes, about 44 of them, so that the cut falls
    // between the first and the last.
    two->Frames(5);
    other->playerData.Health = 40;
    two->network.CutOff(*two->client.service);
    two->network.Pass(0.9f);
    two->host.Frame();
    EXPECT_TRUE(other->IsConnected()); // may still come back
    two->network.Pass(0.2f);
    // 0.9 and 0.2 make 1.1 seconds without the friend: he is given up somewhere between the two
    // checks.
    two->host.Frame();
    EXPECT_FALSE(other->IsConnected());
    EXPECT_FALSE(two->host.hub->isOnlineMultiplayer);
    EXPECT_EQ(session->activePlayers.size(), 1u);
    // The health he had is stored under his name, not under his number.
    EXPECT_EQ(two->host.hub->hpWhenLeft["Ben"], 40);

    Device next(two->network.MakeService());
    next.Enter(false);
    SendHead(3000, 2);
    // The newcomer's picture must not be joined to the half left behind by the one who vanished:
    // exactly 3000 bytes of 2 arrive, and no 1.
    for (int i = 0; i < 4; ++i) {
        next.Frame();
        two->host.Frame();
    }
    EXPECT_EQ(two->host.The<PlayerCustomizationMessage>().customHeadData0, std::vector<uint8_t>(3000, 2));
}

TEST_F(LobbyTest, AHostWhoseLineDropsPlaysOnWithEverythingItHas) {
    two->network.CutOff(*two->host.service);
    two->host.Frame();
    EXPECT_EQ(two->host.hub->multiplayerMode, Session::Local);
    EXPECT_TRUE(TorvexMultiplayer::IsHost());
    EXPECT_FALSE(other->IsConnected());
    EXPECT_EQ(hero->inventory->readInventoryJson, "items");
}

TEST_F(LobbyTest, ALostConnectionCostsALonePlayerNothing) {
    two->host.hub->multiplayerMode = Session::Local;
    CommonElementsLoader::isMainMenu = true;
    two->network.CutOff(*two->host.service);
    two->host.Frame();
    EXPECT_EQ(hero->inventory->readInventoryJson, "items");
}

TEST_F(LobbyTest, WhoLeftOnceIsHeardInTheNextRoom) {
    two->client.Use();
    two->client.hub->EndCurrentSession();
    // Sent after leaving, so it must not reach the host. The same message does arrive once the
    // client has entered again.
    GamePauseMessage::Send(true);
    two->Frames(2);
    EXPECT_FALSE(two->host.hub->isOtherPlayerPaused);
    EXPECT_FALSE(two->host.hub->isOnlineMultiplayer);
    two->client.lobby.LeaveLobby(); // with nothing left to leave
    two->client.Enter(false);
    GamePauseMessage::Send(true);
    two->Frames(2);
    EXPECT_TRUE(two->host.hub->isOtherPlayerPaused);
}

TEST_F(LobbyTest, ASlowLineMakesPositionsRarer) {
    for (int i = 0; i < 60; ++i) {
        Engine::Frame(0.016f);
        two->Frames(1);
    }
    two->Frames(4); // there and back
    TorvexMultiplayer& hub = *two->host.hub;
    EXPECT_TRUE(hub.pings.contains(2));
    EXPECT_TRUE(two->client.hub->pings.contains(1));
    EXPECT_EQ(hub.updateFrequency, 2);

    // Otherwise a measured ping could replace the 1600 that is set below.
    hub.isOnlineMultiplayer = false; // no more measuring
    std::vector<int> after;
    for (int tenths = 1; tenths <= 120; ++tenths) {
        Engine::Frame(0.1f);
        hub.highestPing = 1600;
        two->host.Frame();
        // Samples are taken at steps 1, 41 and 81, that is every 4 seconds. The value climbs from
        // 2 to 3 at once, but then only one step at a time: still 3 after 4 seconds, 4 after 8 and
        // 5 at the end of the 12.
        if (tenths % 40 == 1) after.push_back(hub.updateFrequency);
    }
    EXPECT_EQ(after, (std::vector<int>{3, 3, 4}));
    EXPECT_EQ(hub.updateFrequency, 5);
}
}
