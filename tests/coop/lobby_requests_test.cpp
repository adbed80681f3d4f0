/*
 * Plays several devices in one process against a shared in-memory network and checks what the
 * requests for hosting, listing and joining a room answer. A device arrives in the lobby first and
 * then hosts or asks; a request goes into the device's queue, and frames are run until it has
 * finished. One device is in use at a time, so a test has to switch with Use before it acts for
 * another one.
 */
#include "coop/lobby/lobby_requests.h"
#include "core/profile_fixture.h"
#include "core/start/common_elements_loader.h"
#include "two_devices.h"
#include "world/world.h"

namespace {
using namespace std::chrono_literals;
using Lobbies = std::vector<LobbyListRequest::LobbyInfo>;

// Devices that have reached the lobby, as far as there is one.
struct LobbyRequestsTest : ProfileTest {
    OwnHubKeeper keeper;
    MemoryNetwork network;
    std::vector<std::unique_ptr<Device>> devices;

    void TearDown() override {
        // The devices go before the profile is torn down. The flag is static, so a test that sets
        // it would otherwise change the next one.
        devices.clear();
        CommonElementsLoader::isMainMenu = false;
        ProfileTest::TearDown();
    }

    // The reference stays valid when more devices arrive, because the vector holds pointers and
    // growing it doesn't move the devices.
    Device& Arrive(const std::string& name) {
        Device& device = *devices.emplace_back(std::make_unique<Device>(network.MakeService()));
        device.service->SetName(name);
        device.service->Connect();
        for (int i = 0; i < 5; ++i) device.Frame();
        EXPECT_TRUE(device.service->InLobby());
        return device;
    }
    // The requests wait on a thread of their own.
    template <class Request> std::shared_ptr<Request> Finish(Device& device, std::shared_ptr<Request> request) {
        // Gives up after 5000 rounds of at least 1 ms, so a request that never ends fails the test
        // instead of hanging it.
        for (int i = 0; i < 5000 && !request->IsFinished; ++i) {
            device.Frame();
            std::this_thread::sleep_for(1ms);
        }
        EXPECT_TRUE(request->IsFinished);
        return request;
    }
    template <class Request, class... Values> std::shared_ptr<Request> Ask(Device& device, const Values&... values) {
        // Use comes first, so that the request is already made with this device as the current
        // one.
        device.Use();
        auto request = std::make_shared<Request>(values...);
        device.requests.AddRequest(request);
        return Finish(device, request);
    }
    Device& Host(const std::string& name) {
        Device& device = Arrive(name);
        device.Use();
        device.hub->CreateNewSession(TorvexMultiplayer::MultiplayerMode::Public);
        EXPECT_FALSE(device.service->InLobby()); // so that the screen may close without leaving it
        // Waiting here means that callers get a room that stands and can be listed or joined.
        EXPECT_FALSE(Finish(device, device.requests.createLobbyRequest)->failure);
        return device;
    }
    Lobbies List(Device& device) {
        // The list lags behind the rooms until Pass is called, so a room made just before could be
        // missing.
        network.Pass(1);
        return Ask<LobbyListRequest>(device)->lobbies;
    }
};

TEST_F(LobbyRequestsTest, TwoHostsOfOneNameEachGetTheirFriend) {
    Host("Ann");
    Device& second = Host("Ann");
    Device& friendOfSecond = Arrive("Ben");
    const Lobbies rooms = List(friendOfSecond);
    ASSERT_EQ(rooms.size(), 2u);
    EXPECT_EQ(rooms[0].lobbyName, "Ann");
    EXPECT_EQ(rooms[1].lobbyName, "Ann");
    // Both rooms show the same lobby name, so the join has to go by the room name.
    const std::string name = second.service->Room().name;
    EXPECT_FALSE(Ask<JoinLobbyRequest>(friendOfSecond, name, OnlineVersion())->failure);
    EXPECT_FALSE(friendOfSecond.lobby.isHost);
    EXPECT_EQ(second.service->Members().size(), 1u);
    // The host learns of the new member when its own frame runs; until then it counts itself
    // alone.
    second.Frame();
    EXPECT_EQ(second.service->Members().size(), 2u);
}

TEST_F(LobbyRequestsTest, TheListSaysHowFarTheHostIs) {
    CommonElementsLoader::isMainMenu = true;
    data->gameMode = Mode::Hard;
    Device& host = Host("");
    Device& guest = Arrive("Ben");
    Lobbies rooms = List(guest);
    ASSERT_EQ(rooms.size(), 1u);
    EXPECT_EQ(rooms[0].lobbyName, "no name");
    EXPECT_EQ(rooms[0].progress, "");
    EXPECT_EQ(rooms[0].difficulty, 2);
    EXPECT_EQ(rooms[0].numMembers, 1);

    CommonElementsLoader::isMainMenu = false;
    const Ref<World> world = SceneObject::Make("World")->AddComponent<World>();
    // Both indices count from zero and the list from one: 2 and 1 become 3-2.
    world->worldIndex = 2;
    world->worldSubIndex = 1;
    // Asking for the list made the guest the device in use, but the status to send is the host's.
    host.Use();
    host.hub->UpdateLobbyStatus();
    rooms = List(guest);
    ASSERT_EQ(rooms.size(), 1u);
    EXPECT_EQ(rooms[0].progress, "3-2");
}

TEST_F(LobbyRequestsTest, AJoinFailsForAReason) {
    const std::string version = OnlineVersion(), full = Host("Ann").service->Room().name;
    ASSERT_FALSE(Ask<JoinLobbyRequest>(Arrive("Ben"), full, version)->failure);
    // The host and Ben fill the room. A wrong version outweighs that: with a space added to it,
    // the full room still reports a free slot. A room that doesn't exist fails with both flags
    // true, so the flags alone don't show a failure.
    const struct {
        std::string room, version;
        bool hasOwnVersion, slotAvailable;
    } cases[] = {{full, version, true, false}, {full, version + " ", false, true}, {"gone", version, true, true}};
    Device& guest = Arrive("Cleo");
    for (const auto& expected : cases) {
        const auto request = Ask<JoinLobbyRequest>(guest, expected.room, expected.version);
        EXPECT_TRUE(request->failure);
        EXPECT_EQ(request->hasOwnVersion, expected.hasOwnVersion);
        EXPECT_EQ(request->slotAvailable, expected.slotAvailable);
        // The next case joins from the same lobby, so a failed join must not cost the guest its
        // place there.
        EXPECT_TRUE(guest.service->InLobby());
    }
}

TEST_F(LobbyRequestsTest, RoomsWithUnreadablePropertiesAreLeftOut) {
    // Empty, negative, with a trailing space, out of range or too long for 32 bits: these rooms
    // are dropped, and "1" remains. That room has neither a name nor a version, which doesn't hide
    // it.
    for (const char* difficulty : {"", "-1", "2 ", "99", "99999999999", "1"}) {
        Device& host = Arrive("Ann");
        host.service->CreateRoom(Join("room ", difficulty), {.properties = {{"difficulty", difficulty}}});
    }
    Arrive("Ann").service->CreateRoom("bare");
    const Lobbies rooms = List(Arrive("Ben"));
    ASSERT_EQ(rooms.size(), 1u);
    EXPECT_EQ(rooms[0].roomName, "room 1");
}
}
