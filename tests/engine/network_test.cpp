/*
 * Tests multiplayer rooms on three levels: three players with real services, in memory or over UDP
 * on this machine; a bare RoomServer that is fed protocol messages by hand; and a client whose
 * server is scripted. In the player tests Step() gives the server or the memory network a turn and
 * then calls Deliver(), upon which the listeners write text notes that Hears() and Until() wait
 * for. Begin() picks the transport and has to run before a service is made. Later fixtures add a
 * game that crashes and starts again, and a line that delays or cuts Ben's packets.
 */
#include "bad_line.h"
#include "engine/data/files.h"
#include "engine/data/preferences.h"
#include "engine/log.h"
#include "engine/net/memory_network.h"
#include "engine/net/protocol.h"
#include "engine/net/room_server.h"
#include "engine/net/udp.h"
#include "engine/workers.h"
#include "noise.h"

#include <enet/enet.h>
#include <gtest/gtest.h>

#include <chrono>
#include <deque>
#include <filesystem>
#include <thread>

namespace {
using Texts = std::vector<std::string>;

// Turns callbacks into short texts, so that a test can compare what a player was told, and in
// which order, with plain strings such as "+2 Ben" or "host 3".
struct Diary : NetworkListener {
    Texts notes;
    std::function<void(const std::string&)> react;

    // The note is stored before react runs, so a react that throws still leaves its note behind;
    // ListenersComeAndGoFromAnyThread counts on that. The reference given to react points into
    // notes and may dangle after the next push_back().
    template <class... Parts> void Note(const Parts&... parts) {
        notes.push_back(Join(parts...));
        if (react) react(notes.back());
    }
    bool Has(const std::string& note) const { return std::find(notes.begin(), notes.end(), note) != notes.end(); }

    void ReadyForLobby() override { Note("ready"); }
    void Disconnected(Cause cause) override { Note("disconnected ", NameOf(cause)); }
    void LobbyJoined() override { Note("lobby"); }
    // A room with one of two places taken and progress "1-1" becomes "rooms Jungle(1/2 1-1)".
    // Without that property the blank stays, as in "rooms Cellar(1/2 )", and an empty list gives
    // just "rooms".
    void RoomsListed(const std::vector<RoomInfo>& rooms) override {
        std::string list = "rooms";
        for (const RoomInfo& room : rooms) {
            auto level = room.properties.find("progress");
            list += Join(" ", room.name, "(", room.members, "/", room.most, " ",
                         level == room.properties.end() ? "" : level->second, ")");
        }
        Note(list);
    }
    void RoomCreated() override { Note("created"); }
    void RoomCreateFailed(Fault fault) override { Note("not created: ", NameOf(fault)); }
    void RoomJoined() override { Note("joined"); }
    void RoomJoinFailed(Fault fault) override { Note("not joined: ", NameOf(fault)); }
    void RoomLeft() override { Note("left"); }
    void MemberEntered(const RoomMember& member) override { Note("+", member.number, " ", member.name); }
    void MemberLeft(const RoomMember& member) override { Note("-", member.number); }
    void HostChanged(const RoomMember& host) override { Note("host ", host.number); }
    // Sender, code and payload: "2:1:hello" is event 1 with the bytes "hello" from member 2.
    void EventReceived(int sender, int code, const std::string& bytes) override { Note(sender, ":", code, ":", bytes); }
};

struct Person {
    std::shared_ptr<NetworkService> service;
    Diary diary;
};

// Ann, Ben and Cem with their services and diaries. A derived fixture calls Begin() in its SetUp()
// to choose the transport; the tests themselves are the same for both.
class ThreePeople : public testing::Test {
protected:
    // The server has to exist before the first MakeService(), which looks at it to choose the
    // transport. It is asked for port 0, and the port it really got is read back with Port().
    void Begin(bool overUdp) {
        if (overUdp) server = std::make_unique<udp::Server>(0, "127.0.0.1");
        for (Person& person : people) person.service = MakeService();
        const char* names[] = {"Ann", "Ben", "Cem"};
        for (int i = 0; i < 3; ++i) {
            people[i].service->SetName(names[i]);
            people[i].service->AddListener(people[i].diary);
        }
    }
    std::shared_ptr<NetworkService> MakeService() {
        return server ? udp::MakeService("127.0.0.1", server->Port()) : memory.MakeService();
    }

    // One turn: first the server or the memory network moves messages on, then the players take in
    // what has arrived. The memory network's time advances by 0.05 seconds here, whatever the real
    // clock says.
    void Step() {
        if (server)
            server->Serve(1);
        else
            memory.Pass(0.05f);
        // Ben has no service between CrashBensGame() and StartBensGame(), hence the test for null.
        for (Person& person : people)
            if (person.service) person.service->Deliver();
    }
    // The condition is tried before the first step, so something already true costs no time. It
    // may also be an action that is repeated until it succeeds, such as JoinRoom(). The limit is
    // in seconds of real time, for the memory network too.
    bool Until(const std::function<bool()>& condition, int longest = 5) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(longest);
        while (!condition()) {
            if (std::chrono::steady_clock::now() > end) return false;
            Step();
        }
        return true;
    }
    // Waits for a note and then takes it out of the diary, so that a second call with the same
    // text needs a new note. A note that came before the call counts as well, which means that the
    // order of two Hears() calls says nothing about the order of the notes.
    bool Hears(Person& person, const std::string& note) {
        bool heard = Until([&] { return person.diary.Has(note); });
        // On a timeout the diary is printed note by note, which shows what the player heard
        // instead.
        if (!heard)
            for (const std::string& each : person.diary.notes) ADD_FAILURE() << person.service->Name() << ": " << each;
        std::erase(person.diary.notes, note);
        return heard;
    }
    // The ASSERT_ macros can be used only in functions that return void, and a failure leaves just
    // this function, not the test that called it.
    void AllIntoLobby() {
        for (Person& person : people) {
            ASSERT_TRUE(person.service->Connect());
            ASSERT_TRUE(Hears(person, "ready"));
            ASSERT_TRUE(person.service->JoinLobby());
            ASSERT_TRUE(Hears(person, "lobby"));
        }
    }
    // Ann opens a room and Ben joins it.
    void TwoIntoARoom() {
        AllIntoLobby();
        // The patience of 1 is how long, in seconds, the place of a member who was cut off is
        // kept; WhoIsCutOffMayStillComeBack measures it. Ann becomes number 1 and Ben number 2,
        // while Cem stays in the lobby.
        ASSERT_TRUE(ann.service->CreateRoom("Jungle", {.patience = 1, .properties = {{"progress", "1-1"}}}));
        ASSERT_TRUE(Hears(ann, "joined"));
        ASSERT_TRUE(ben.service->JoinRoom("Jungle"));
        ASSERT_TRUE(Hears(ben, "joined"));
        // Waiting for Ann's side as well makes sure that she knows of Ben before a test raises
        // events or removes him.
        ASSERT_TRUE(Hears(ann, "+2 Ben"));
    }

    // Declared before people, like the server, so that the services are destroyed first and their
    // network after them.
    MemoryNetwork memory;
    std::unique_ptr<udp::Server> server;
    Person people[3];
    // Names for the elements of the array, so that loops and single tests work on the same three
    // people.
    Person &ann = people[0], &ben = people[1], &cem = people[2];
};

// Checks the same rules in memory and over UDP.
class NetworkTest : public ThreePeople, public testing::WithParamInterface<bool> {
    void SetUp() override { Begin(GetParam()); }
};
// Runs each TEST_P twice and ends the test's name in "Memory" or "Udp" instead of 0 or 1.
INSTANTIATE_TEST_SUITE_P(Way, NetworkTest, testing::Values(false, true),
                         [](const auto& way) { return way.param ? "Udp" : "Memory"; });

// For tests that cut a player off or move time by exact amounts, which they do through memory.
struct MemoryNetworkTest : ThreePeople {
    void SetUp() override { Begin(false); }
};
// For tests that need a real port, raw packets or ENet's own clock.
struct UdpNetworkTest : ThreePeople {
    void SetUp() override { Begin(true); }
};

TEST_P(NetworkTest, PlayersMeetInARoom) {
    // Without a connection the request is refused by the return value, and no callback is awaited.
    EXPECT_FALSE(ann.service->JoinLobby());
    AllIntoLobby();
    EXPECT_TRUE(ann.service->InLobby());
    ASSERT_TRUE(ann.service->CreateRoom("Jungle", {.properties = {{"progress", "1-1"}}}));
    EXPECT_FALSE(ann.service->InLobby()); // else closing the list of rooms would hang up
    EXPECT_FALSE(ann.service->IsReady());
    // The first request is still under way, so a second one is turned down at once.
    EXPECT_FALSE(ann.service->CreateRoom("Another"));
    ASSERT_TRUE(Hears(ann, "created"));
    ASSERT_TRUE(Hears(ann, "joined"));
    EXPECT_EQ(ann.service->LocalNumber(), 1);
    ASSERT_TRUE(Hears(ben, "rooms Jungle(1/2 1-1)"));
    // A listener that is added while its player is in the lobby is given the present list with the
    // next delivery, and nothing of what happened earlier: its diary holds exactly one note.
    Diary late;
    ben.service->AddListener(late);
    Step();
    EXPECT_EQ(late.notes, Texts{"rooms Jungle(1/2 1-1)"});
    // The diary is a local variable, so it has to be taken off the service before it goes out of
    // scope.
    ben.service->RemoveListener(late);

    ben.service->JoinRoom("Jungle");
    ASSERT_TRUE(Hears(ben, "joined"));
    ASSERT_TRUE(Hears(ann, "+2 Ben"));
    EXPECT_EQ(ben.service->LocalNumber(), 2);
    EXPECT_EQ(ben.service->HostNumber(), 1);
    ASSERT_EQ(ben.service->Members().size(), 2u);
    EXPECT_EQ(ben.service->Members()[0].name, "Ann");
    // Ben is a member but not the host, so he may not change the room; Ann may.
    EXPECT_FALSE(ben.service->SetProperties({{"progress", "3-3"}}));
    EXPECT_TRUE(ann.service->SetProperties({{"progress", "1-2"}}));
    // Cem, still in the lobby, sees both changes in one line: the second place taken and the new
    // progress.
    ASSERT_TRUE(Hears(cem, "rooms Jungle(2/2 1-2)"));
    EXPECT_EQ(ann.service->Room().properties["progress"], "1-2");
}

TEST_P(NetworkTest, EventsReachTheOthersInOrder) {
    TwoIntoARoom();
    Texts expected;
    for (int i = 0; i < 200; ++i) {
        EXPECT_TRUE(ann.service->Raise(1, std::to_string(i), NetworkService::To::Others, true));
        expected.push_back("1:1:" + std::to_string(i));
    }
    ann.service->SendNow();
    // Has() rather than Hears(), which would erase the last note that the comparison below still
    // needs.
    ASSERT_TRUE(Until([&] { return ben.diary.Has("1:1:199"); }));
    Texts heard;
    // Keeps Ann's events and leaves out notes such as "joined". Comparing the whole lists then
    // finds lost, doubled and swapped events alike.
    std::copy_if(ben.diary.notes.begin(), ben.diary.notes.end(), std::back_inserter(heard),
                 [](const std::string& note) { return note.starts_with("1:1:"); });
    EXPECT_EQ(heard, expected);

    // A payload of zero bytes at the full permitted length: it must arrive whole and not end at
    // the first zero. One byte more is refused by Raise() itself.
    std::string longest(NetworkService::kLongestEvent, '\0');
    EXPECT_TRUE(ben.service->Raise(7, longest, NetworkService::To::Host, false));
    EXPECT_TRUE(Hears(ann, "2:7:" + longest));
    EXPECT_FALSE(ben.service->Raise(7, longest + "x", NetworkService::To::Host, true));
    // Cem is in no room, so there is nobody to raise an event to.
    EXPECT_FALSE(cem.service->Raise(1, "x", NetworkService::To::Others, true));
    // Ann is the host herself. The call succeeds, but the event doesn't come back to her.
    EXPECT_TRUE(ann.service->Raise(1, "to myself", NetworkService::To::Host, true));
    Step();
    EXPECT_FALSE(ann.diary.Has("1:1:to myself"));
}

TEST_P(NetworkTest, WhoLeavesIsGoneAtOnce) {
    TwoIntoARoom();
    ben.service->Disconnect();
    // The service has left the room when Disconnect() returns, before any step lets the server
    // know.
    EXPECT_FALSE(ben.service->InRoom());
    ASSERT_TRUE(Hears(ann, "-2"));
    EXPECT_EQ(ann.service->Members().size(), 1u);
    ASSERT_TRUE(Hears(ben, "disconnected Asked"));
    EXPECT_TRUE(ben.service->Connect());
    ASSERT_TRUE(Hears(ben, "ready"));
    ben.service->JoinRoom("Jungle");
    ASSERT_TRUE(Hears(ann, "+3 Ben")); // a number never comes again
    ASSERT_TRUE(Hears(ben, "joined"));
    ann.service->Disconnect();
    EXPECT_FALSE(ann.service->IsConnected());
    ASSERT_TRUE(Hears(ben, "-1"));
    // With Ann gone Ben is the one left, so he becomes host under his new number 3, not his old 2.
    ASSERT_TRUE(Hears(ben, "host 3"));
    ASSERT_TRUE(Hears(ann, "disconnected Asked"));
    EXPECT_TRUE(ann.service->Connect());
    ASSERT_TRUE(Hears(ann, "ready"));
}

TEST_P(NetworkTest, OnlyTheHostSendsAwayAndWhoIsBannedStaysAway) {
    TwoIntoARoom();
    // Neither of these two calls may do anything: Ben isn't the host, and the host can't remove
    // herself. If one of them worked, Ann would be gone and the rest of the test would fail.
    ben.service->Remove(1, true);
    ann.service->Remove(1, true);
    ann.service->Remove(2, false);
    ASSERT_TRUE(Hears(ben, "left"));
    ASSERT_TRUE(Hears(ann, "-2"));
    // Until() repeats the request itself after each step until it is taken, and stops with the
    // first one that is. The second argument of Remove() was false, so Ben may come back.
    ASSERT_TRUE(Until([&] { return ben.service->JoinRoom("Jungle"); }));
    ASSERT_TRUE(Hears(ann, "+3 Ben"));
    ann.service->Remove(3, true);
    ASSERT_TRUE(Hears(ben, "left"));
    ben.service->JoinRoom("Jungle");
    // A ban has no fault of its own; it is reported as Other.
    EXPECT_TRUE(Hears(ben, "not joined: Other"));
    EXPECT_EQ(ann.service->Members().size(), 1u);
}

// Cem asks from the lobby and is back in it after each failure without calling JoinLobby() again.
// The room is full because two places is what a room gets when nothing else is asked for.
TEST_P(NetworkTest, AFailedRequestLeadsBackToTheLobby) {
    TwoIntoARoom();
    cem.service->JoinRoom("Nowhere");
    ASSERT_TRUE(Hears(cem, "not joined: NotThere"));
    EXPECT_TRUE(cem.service->InLobby());
    cem.service->JoinRoom("Jungle");
    ASSERT_TRUE(Hears(cem, "not joined: Full"));
    cem.service->CreateRoom("Jungle");
    ASSERT_TRUE(Hears(cem, "not created: NameTaken"));
    cem.service->CreateRoom("");
    ASSERT_TRUE(Hears(cem, "not created: Other"));
    EXPECT_TRUE(cem.service->InLobby());
}

TEST_P(NetworkTest, ListenersComeAndGoFromAnyThread) {
    AllIntoLobby();
    ann.service->AddListener(ann.diary); // twice, but called once
    // Atomic because the worker sets it while the main thread reads it between steps.
    std::atomic<bool> done = false;
    std::thread worker([&] {
        for (int i = 0; i < 300; ++i) {
            // The diary dies at the end of each round. RemoveListener() must therefore not return
            // while the main thread is still inside one of its callbacks, or that callback would
            // write into freed memory.
            auto passing = std::make_unique<Diary>();
            ben.service->AddListener(*passing);
            ben.service->SetName(i % 2 ? "Ben" : "Benjamin");
            ben.service->RemoveListener(*passing); // and gone, whatever the main thread is just telling it
        }
        ben.service->CreateRoom("Cellar");
        done = true;
    });
    // From here on each of Ann's callbacks throws. The service has to catch that within Deliver(),
    // otherwise the exception would leave Step() and end the test.
    ann.diary.react = [&](const std::string&) { throw std::runtime_error("a listener that fails"); };
    // The result is left unchecked on purpose of order: a thread must be joined before its object
    // is destroyed, so nothing may return from the test ahead of join().
    Until([&] { return done.load(); });
    worker.join();
    ASSERT_TRUE(Hears(ben, "joined"));
    ASSERT_TRUE(Until([&] { return ann.diary.Has("rooms Cellar(1/2 )"); }));
    // Ann's diary was added twice but may hold the list once. This is why the line before waits
    // with Has(), which leaves the note in place.
    EXPECT_EQ(std::count(ann.diary.notes.begin(), ann.diary.notes.end(), "rooms Cellar(1/2 )"), 1);
}

TEST_F(MemoryNetworkTest, WhoIsCutOffMayStillComeBack) {
    TwoIntoARoom();
    memory.CutOff(*ben.service);
    Step();
    EXPECT_TRUE(Hears(ben, "disconnected CutOff"));
    ASSERT_EQ(ann.service->Members().size(), 2u);
    EXPECT_TRUE(ann.service->Members()[1].isAway);
    // Remembered to show that number 3 is the same user as number 2 was, in spite of the new
    // number.
    const uint64_t user = ann.service->Members()[1].user;
    ben.service->Connect();
    ASSERT_TRUE(Hears(ben, "ready"));
    ben.service->JoinRoom("Jungle");
    ASSERT_TRUE(Hears(ann, "+3 Ben"));
    EXPECT_EQ(ann.service->Members()[1].user, user);
    // Passes time by hand, since Step() would add 0.05 seconds a turn. After 0.9 seconds of a
    // patience of 1 Ben still has his place; after 0.9 + 0.2 = 1.1 he has lost it.
    memory.CutOff(*ben.service);
    memory.Pass(0.9f);
    ann.service->Deliver();
    EXPECT_EQ(ann.service->Members().size(), 2u);
    memory.Pass(0.2f);
    ann.service->Deliver();
    EXPECT_EQ(ann.service->Members().size(), 1u);
}

// One well-formed request of each kind used here, as raw material for Noise. NoiseDisturbsNobody
// picks some by index: 1 joins the lobby, 3 joins "Jungle" and 5 raises an event, so the order
// matters.
std::vector<std::string> Requests() {
    using protocol::Ask;
    using protocol::Writer;
    RoomProperties level{{"progress", "1-1"}, {"name", "x"}};
    return {Writer(Ask::Greet).Number(protocol::kVersion).Text("0123456789abcdef").bytes,
            Writer(Ask::JoinLobby).bytes,
            Writer(Ask::Create).Text("Eve").Text("Trap").Texts(level).Number(uint8_t(2)).Number(uint32_t(10)).bytes,
            Writer(Ask::Join).Text("Eve").Text("Jungle").bytes,
            Writer(Ask::SetProperties).Texts(level).bytes,
            Writer(Ask::Raise).Number(uint32_t(1)).Number(uint8_t(0)).Number(uint8_t(1)).bytes + "bytes",
            Writer(Ask::Remove).Number(int32_t(1)).Number(uint8_t(1)).bytes};
}

// What a server tells its players, who come from any address.
struct ServerTest : testing::Test {
    // What the server sent to each player, oldest first; back() is the latest answer.
    std::map<int, Texts> heard;
    std::set<int> dropped;
    // The server runs without sockets or threads, and its callbacks write straight into heard and
    // dropped. Those two are declared first, so they exist before the server and outlive it.
    RoomServer server{[this](int player, std::string_view bytes, bool) { heard[player].emplace_back(bytes); },
                      [this](int player) { dropped.insert(player); }, [](int) {}};

    // Connects a player and greets with a key. Address and key are the two things by which the ban
    // tests tell people apart.
    void Enter(int player, uint32_t address, const std::string& key) {
        server.Connected(player, address);
        server.Received(player, protocol::Writer(protocol::Ask::Greet).Number(protocol::kVersion).Text(key).bytes,
                        true);
    }
    // The key is made from the player's number, for instance "the key of player 1".
    // ABanSparesTheHostAndHisHouse repeats that text to play somebody with the host's key.
    void Host(int player, uint32_t address, const std::string& room) {
        Enter(player, address, Join("the key of player ", player));
        protocol::Writer message(protocol::Ask::Create);
        message.Text("Ann").Text(room).Texts({}).Number(uint8_t(2)).Number(uint32_t(0));
        server.Received(player, message.bytes, true);
    }
    // The answer is there as soon as Received() returns, so the first byte of the latest message
    // tells whether the join worked. The player must have entered before, otherwise there may be
    // no message to look at.
    bool Joins(int player) {
        server.Received(player, protocol::Writer(protocol::Ask::Join).Text("Eve").Text("Jungle").bytes, true);
        return protocol::Say(heard[player].back()[0]) == protocol::Say::Joined;
    }
    // The two numbers are of different kinds: host is a connection of the server, number is a
    // member's number within the room. The final 1 asks for a ban and not just a removal.
    void Ban(int host, int number) {
        protocol::Writer message(protocol::Ask::Remove);
        server.Received(host, message.Number(int32_t(number)).Number(uint8_t(1)).bytes, true);
    }
};

TEST_F(ServerTest, ManyGamesAreListedButFewOfOneAddress) {
    // 50 rooms are asked for from address 1 and 500 from an address each. The list must hold 500,
    // with at most 10 from address 1, although those came first and their names begin with '0'.
    constexpr int kGames = 500;
    for (int i = 1; i <= 50; ++i) Host(i, 1, Join("0 ", i)); // before all others
    for (int i = 1; i <= kGames; ++i) Host(1000 + i, uint32_t(1000 + i), Join("1 ", i));
    Enter(2000, 7, "0123456789abcdef");
    server.Received(2000, protocol::Writer(protocol::Ask::JoinLobby).bytes, true);
    // The first byte is the kind of message; behind it come the number of rooms and the rooms
    // themselves.
    protocol::Reader list(std::string_view(heard[2000].back()).substr(1));
    ASSERT_EQ(list.Number<uint16_t>(), kGames);
    int ofOne = 0;
    for (int i = 0; i < kGames; ++i) ofOne += list.Room().name[0] == '0';
    EXPECT_TRUE(list.IsComplete());
    EXPECT_LE(ofOne, 10);
}

TEST_F(ServerTest, ABanIsNotEscapedWithAnotherKeyOrFromAnotherAddress) {
    const std::string first = "the first key of Eve", second = "the second key of Eve";
    Host(1, 1, "Jungle");
    Enter(2, 2, first);
    EXPECT_TRUE(Joins(2));
    Ban(1, 2);
    // Player 3 shares the banned address, player 4 the banned key, and player 5 neither. Player 5
    // has to try last, since he takes the one free place and the others would then be refused for
    // a full room.
    Enter(3, 2, second);
    Enter(4, 3, first);
    Enter(5, 3, second);
    for (const int player : {3, 4, 5}) EXPECT_EQ(Joins(player), player == 5);
}

TEST_F(ServerTest, ABanAlsoReachesWhoLeftAndCameBackWhileTheHostWasAsked) {
    Host(1, 1, "Jungle");
    Enter(2, 2, "the only key of Eve");
    EXPECT_TRUE(Joins(2));
    // Eve leaves and returns with the same key from another address, as number 3. The ban of
    // number 2 must find her there, and must then hold for her key as well as for the address she
    // first came from.
    server.Disconnected(2, true);
    Enter(3, 3, "the only key of Eve");
    EXPECT_TRUE(Joins(3));
    Ban(1, 2); // the number that she had when the question came
    EXPECT_EQ(protocol::Say(heard[3].back()[0]), protocol::Say::Gone);
    EXPECT_FALSE(Joins(3));
    Enter(4, 2, "another key of Eve");
    EXPECT_FALSE(Joins(4));
}

TEST_F(ServerTest, ABanSparesTheHostAndHisHouse) {
    constexpr int kHouse = 1;
    Host(1, kHouse, "Jungle");
    Enter(2, kHouse, "the key of player 1"); // whose profile was copied
    EXPECT_TRUE(Joins(2));
    Ban(1, 2);
    EXPECT_FALSE(Joins(2));
    // Same address as the host and the banned player, but another key. Banning the address would
    // shut out the host's whole house, so this player must get in.
    Enter(3, kHouse, "the key of player 3");
    EXPECT_TRUE(Joins(3)) << "the room goes with its host";
}

TEST_F(ServerTest, AGameIsFoundOnlyWhileItsHostIsThere) {
    for (const bool isOnPurpose : {true, false}) {
        protocol::Writer create(protocol::Ask::Create);
        create.Text("Ann").Text("Jungle").Texts({}).Number(uint8_t(3)).Number(uint32_t(10'000));
        // The second round uses connections 11 to 13, apart from 1 to 3 of the first, but the same
        // room name.
        const int host = isOnPurpose ? 1 : 11, guest = host + 1, late = host + 2;
        for (const int player : {host, guest, late}) Enter(player, 1, Join("the key of player ", player));
        server.Received(host, create.bytes, true);
        EXPECT_TRUE(Joins(guest)); // who stays and reads how it ended
        server.Received(late, protocol::Writer(protocol::Ask::JoinLobby).bytes, true);
        // The guest stays, so the room isn't empty, and one of its three places is free. Still it
        // must be neither listed nor joined once its host has gone, whether on purpose or not.
        server.Disconnected(host, isOnPurpose);
        // Advance() takes the time itself and not a difference: 10 in the first round and 110 in
        // the second, so it runs forward.
        server.Advance(host * 10);
        EXPECT_EQ(heard[late].back(), protocol::Writer(protocol::Say::Rooms).Number(uint16_t(0)).bytes);
        EXPECT_FALSE(Joins(late));
        server.Disconnected(guest, true);
    }
}

TEST_F(ServerTest, NoiseDisturbsNobody) {
    const std::vector<std::string> requests = Requests();
    Host(1, 1, "Jungle");
    Enter(2, 2, "fedcba9876543210");
    server.Received(2, requests[3], true);
    Noise noise(requests);
    double now = 0;
    int player = 3;
    server.Connected(player, 3);
    // Each round is 0.002 seconds of the server's time, so 50000 rounds make 100 seconds. Messages
    // go in with and without the last flag at random.
    for (int i = 0; i < 50000; ++i) {
        server.Received(player, noise.Next(), noise.Below(2) == 0);
        server.Advance(now += 0.002);
        // The noisy player is replaced when the server has dropped him, or else about once in 100
        // rounds. Numbers only go up, so an entry in dropped can't be mistaken for a later player.
        if (noise.Below(100) != 0 && !dropped.contains(player)) continue;
        server.Disconnected(player, noise.Below(2) == 0);
        server.Connected(++player, 3);
    }
    EXPECT_FALSE(dropped.contains(1));
    EXPECT_FALSE(dropped.contains(2));
    // Emptied so that the one event sent next is the only thing player 2 can have heard.
    heard.clear();
    server.Received(1, requests[5], true);
    ASSERT_EQ(heard[2].size(), 1u);
    EXPECT_TRUE(heard[2][0].ends_with("bytes"));

    server.Connected(++player, 3); // one who floods
    // No Advance() in between: for the server all 5000 requests come at the same moment.
    for (int i = 0; i < 5000; ++i) server.Received(player, requests[1], true);
    EXPECT_TRUE(dropped.contains(player));
    server.Connected(++player, 3); // and one who says nothing
    // This player never greets, and ten seconds later the server must have hung up.
    server.Advance(now += 10);
    EXPECT_TRUE(dropped.contains(player));
}

// A service whose server says whatever the test wants.
class Puppet final : public NetworkService {
public:
    // Messages still to be delivered, the first one next. Tests fill it before they call
    // Deliver().
    std::deque<std::string> words;

private:
    // Sets the flag and returns true in one expression, so opening always succeeds.
    bool Open() override { return isNew_ = true; }
    void Close() override {}
    bool Send(std::string_view, bool) override { return true; }
    // Reports one arrival per call: first, once after each Open(), that the connection stands,
    // then the words in order. False means that nothing is waiting.
    bool Receive(Arrival& arrival) override {
        if (std::exchange(isNew_, false)) return arrival.kind = Arrival::Opened, true;
        if (words.empty()) return false;
        arrival = {Arrival::Message, words.front()};
        words.pop_front();
        return true;
    }
    bool isNew_ = false;
};

TEST(NetworkClient, BelievesNoServerBlindly) {
    using protocol::Say;
    using protocol::Writer;
    Puppet puppet;
    Diary diary;
    puppet.AddListener(diary);
    RoomMember me{1, 5, "Ann"}, other{2, 6, "Ben"};
    RoomInfo room{"Jungle", {{"progress", "1-1"}}, 2, 2};
    std::string joined = Writer(Say::Joined)
                             .Number(uint32_t(9))
                             .Number(int32_t(1))
                             .Room(room)
                             .Number(uint8_t(2))
                             .Member(me)
                             .Member(other)
                             .bytes;
    // The event repeats the 9 of the joined message above. The text "hello" follows without a
    // length, as the payload is whatever remains of the message.
    std::string event = Writer(Say::Event).Number(uint32_t(9)).Number(int32_t(2)).Number(uint8_t(1)).bytes + "hello";
    Noise noise({joined, event, Writer(Say::Welcome).bytes, Writer(Say::LobbyJoined).bytes,
                 Writer(Say::Rooms).Number(uint16_t(1)).Room(room).bytes, Writer(Say::Entered).Member(other).bytes,
                 Writer(Say::Gone).Number(int32_t(2)).bytes, Writer(Say::Away).Number(int32_t(2)).bytes,
                 Writer(Say::Properties).Texts(room.properties).bytes,
                 Writer(Say::JoinFailed).Number(uint8_t(0)).bytes});
    // Each round feeds 20 messages after connecting and 20 more after asking for the lobby and the
    // room, so that noise meets the client both before and after its requests.
    for (int round = 0; round < 2000; ++round) {
        puppet.Connect();
        for (int i = 0; i < 20; ++i) puppet.words.push_back(noise.Next());
        puppet.Deliver();
        puppet.JoinLobby();
        puppet.JoinRoom("Jungle");
        for (int i = 0; i < 20; ++i) puppet.words.push_back(noise.Next());
        puppet.Deliver();
        EXPECT_LE(puppet.Members().size(), protocol::kMostMembers);
        // Whatever was said, a client that believes itself in a room must have a valid number
        // there.
        EXPECT_TRUE(!puppet.InRoom() || puppet.LocalNumber() > 0);
        puppet.Disconnect();
    }
    puppet.Connect();
    puppet.Deliver();
    // Assigning replaces whatever the noise may have left in the queue. From here on an orderly
    // conversation must work as if nothing had happened.
    puppet.words = {Writer(Say::Welcome).bytes};
    puppet.Deliver();
    puppet.JoinRoom("Jungle");
    puppet.words = {joined, event};
    diary.notes.clear();
    puppet.Deliver();
    EXPECT_EQ(diary.notes, (Texts{"joined", "2:1:hello"}));
}

TEST_F(UdpNetworkTest, RawPacketsDisturbNobody) {
    TwoIntoARoom();
    ENetSocket socket = enet_socket_create(ENET_SOCKET_TYPE_DATAGRAM);
    // The address is filled in on the next line; the port is the fixture's server, which now also
    // gets packets that no ENet peer has sent.
    ENetAddress address{0, uint16_t(server->Port())};
    enet_address_set_host_ip(&address, "127.0.0.1");
    // Beginnings as the transport writes them: a peer's number, a time, a command.
    Noise noise({std::string("\x8f\xff\x12\x34\x82\xff\x00\x01\x00\x00\xff\x01\x00\x00\x05\x78", 16),
                 std::string("\x80\x00\x12\x34\x86\x00\x00\x01\x00\x05hello", 15),
                 std::string("\x00\x01\x01\x00\x00\x01", 6)});
    for (int i = 0; i < 5000; ++i) {
        std::string bytes = noise.Next();
        ENetBuffer buffer{bytes.data(), bytes.size()};
        enet_socket_send(socket, &address, &buffer, 1);
        // Lets the server read in between, 100 times in all, instead of leaving 5000 packets to
        // pile up in the socket.
        if (i % 50 == 0) Step();
    }
    enet_socket_destroy(socket);
    ann.service->Raise(1, "still here", NetworkService::To::Others, true);
    EXPECT_TRUE(Hears(ben, "1:1:still here"));
    EXPECT_EQ(ann.service->Members().size(), 2u);
}

TEST_F(UdpNetworkTest, NobodyIsCutOffWhenTheSystemsClockIsSet) {
    TwoIntoARoom();
    ann.service->Raise(1, "on its way", NetworkService::To::Others, true);
    // The event must be out before the clock jumps, so that an answer is still awaited when an
    // hour, 3,600,000 milliseconds, seems to have passed.
    ann.service->SendNow();
    enet_time_set(enet_time_get() + 3'600'000); // moves ENet's time as the system's clock would
    EXPECT_TRUE(Hears(ben, "1:1:on its way"));
    EXPECT_TRUE(ann.service->IsConnected());
}

TEST_F(UdpNetworkTest, ConnectionsThatNeverAnswerLockNobodyOut) {
    constexpr size_t kSilent = 40; // more than one address may have
    std::unique_ptr<ENetHost, decltype(&enet_host_destroy)> silent(enet_host_create(nullptr, kSilent, 2, 0, 0),
                                                                   enet_host_destroy);
    ENetAddress address{0, uint16_t(server->Port())};
    enet_address_set_host_ip(&address, "127.0.0.1");
    // Connecting only queues a request; the flush below sends them. This host is not served
    // afterwards, so the server's replies stay unanswered, and the players from the same address
    // must get in all the same.
    for (size_t i = 0; i < kSilent; ++i) enet_host_connect(silent.get(), &address, 2, 0);
    enet_host_flush(silent.get());
    Step();
    TwoIntoARoom();
}

// Two rooms are enough for a list that is longer than anything a player may send.
TEST_F(UdpNetworkTest, RoomsWithLongTextsAreListed) {
    AllIntoLobby();
    RoomProperties longest;
    // Keys "aaa...", "bbb..." and so on differ from each other, so the map keeps them all, each
    // with a text of the greatest length.
    for (size_t i = 0; i < protocol::kMostProperties; ++i)
        longest[std::string(protocol::kLongestText, char('a' + i))] = std::string(protocol::kLongestText, 'x');
    ann.service->CreateRoom("Jungle", {.properties = longest});
    ben.service->CreateRoom("Cellar", {.properties = longest});
    EXPECT_TRUE(Hears(cem, "rooms Cellar(1/2 ) Jungle(1/2 )"));
}

TEST_F(UdpNetworkTest, ThePlayerIsToldWhatIsWrongWithAServer) {
    EXPECT_THROW(RoomServerThread(server->Port(), "127.0.0.1"), GameError); // taken
    EXPECT_THROW(RoomServerThread(70000), GameError);
    EXPECT_THROW(RoomServerThread(0, "192.0.2.1"), GameError); // another machine's
    // An empty port, zero, a port above 65535, a port with letters behind it and a text with
    // several colons.
    for (const char* wrong : {"example.org:", "example.org:0", "example.org:70000", "example.org:1x", "::1"})
        EXPECT_THROW(Network::SetServer(wrong), GameError) << wrong;

    // Takes the server out of the fixture and destroys it at the end of this line, which leaves a
    // port where nobody answers. Step() would turn to the memory network now, so the loop below
    // calls Network::Deliver() itself.
    const int nobody = std::exchange(server, nullptr)->Port();
    Network::SetServer(Join("127.0.0.1:", nobody));
    Diary diary;
    Network::Service().AddListener(diary);
    EXPECT_EQ(Network::Service().Server(), Join("127.0.0.1:", nobody));
    Network::Service().Connect();
    while (diary.notes.empty()) Network::Deliver(), std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_EQ(diary.notes, Texts{"disconnected NoAnswer"});
    // The service and the server's address are shared by the whole program, so both are put back
    // for the tests that follow.
    Network::Stop();
    Network::SetServer("127.0.0.1");
}

TEST_F(UdpNetworkTest, AServerRunsBesideTheGameAndSaysWhenItEnds) {
    auto beside = std::make_unique<RoomServerThread>(0, "127.0.0.1");
    // Ann gets a new service for the second server, so her diary has to be added again.
    ann.service = udp::MakeService("127.0.0.1", beside->Port());
    ann.service->AddListener(ann.diary);
    ann.service->Connect();
    EXPECT_TRUE(Hears(ann, "ready"));
    beside.reset();
    // One second only: the ending server must say so, as waiting until it seems silent would take
    // longer.
    EXPECT_TRUE(Until([&] { return ann.diary.Has("disconnected CutOff"); }, 1));
}

// Ben's game keeps its files, so that it can crash and be started again.
struct CrashTest : UdpNetworkTest {
    // The process number in the name keeps two runs at the same time out of each other's files.
    const std::string saves = std::filesystem::temp_directory_path() / Join("torvex-crash-", getpid());

    // The folder has to be set before StartBensGame() loads the preferences from it, and the
    // server must stand before its port can be asked for.
    void SetUp() override {
        UdpNetworkTest::SetUp();
        folders::Set("", saves);
        Network::SetServer("127.0.0.1", server->Port());
        StartBensGame();
    }
    void TearDown() override {
        CrashBensGame();
        Network::SetServer("127.0.0.1");
        std::filesystem::remove_all(saves);
        folders::Set("", "");
        Preferences::Load();
    }
    void StartBensGame() {
        Preferences::Load();
        // Network owns this service. The empty deleter keeps Ben's pointer from deleting it a
        // second time.
        ben.service = {&Network::Service(), [](NetworkService*) {}};
        ben.service->SetName("Ben");
        ben.service->AddListener(ben.diary);
    }
    void CrashBensGame() { // without a farewell, so the server only hears nothing more
        Workers::Finish();
        // Ben's pointer is cleared before Network lets go of the service, so that Step() can't
        // reach a destroyed one.
        ben.service = nullptr;
        Network::Use(nullptr);
    }
};

TEST_F(CrashTest, WhoStartsAgainFindsHisPlaceFree) {
    // Ann plays with a copy of Ben's profile. She still answers, so he must not take her place.
    ann.service->SetKey(Preferences::GetText(Join("KeyFor ", ben.service->Server()), ""));
    TwoIntoARoom();
    CrashBensGame();
    StartBensGame();
    ben.service->Connect();
    ASSERT_TRUE(Hears(ben, "ready"));
    // Connecting again with the stored key is enough to free Ben's old place, before he even asks
    // for the room. Ann uses the same key but keeps her number 1 and stays host.
    ASSERT_TRUE(Hears(ann, "-2"));
    ben.service->JoinRoom("Jungle");
    EXPECT_TRUE(Hears(ann, "+3 Ben"));
    EXPECT_EQ(ann.service->HostNumber(), 1);
}

// Puts a line that can be slowed or cut between Ben and the server, while Ann and Cem keep talking
// to the server directly.
struct BadLineTest : UdpNetworkTest {
    void SetUp() override {
        UdpNetworkTest::SetUp();
        line.emplace(0, server->Port());
        line->delay = 10;
        line->jitter = 5;
        // The line runs on a thread of its own, so packets move on while the test's thread is busy
        // in Step().
        serving = std::jthread([this](const std::stop_token& stop) {
            while (!stop.stop_requested()) line->Serve(1);
        });
        // Ben's first service talked straight to the server. The new one goes through the line and
        // needs its name and listener again.
        ben.service = udp::MakeService("127.0.0.1", line->Port());
        ben.service->SetName("Ben");
        ben.service->AddListener(ben.diary);
        TwoIntoARoom();
    }
    void Steps(int count) {
        for (int i = 0; i < count; ++i) Step();
    }

    std::optional<BadLine> line;
    // Declared after line and so destroyed before it: the jthread asks its loop to stop and joins
    // while the line still exists.
    std::jthread serving;
};

// Heroes jump when their positions are held back.
TEST_F(BadLineTest, PositionsStillArriveWhenItGetsSlower) {
    constexpr int kSlowFrom = 100, kSent = 400;
    for (int i = 0; i < kSent; ++i) {
        if (i == kSlowFrom) line->delay = 200;
        // Events sent after the slowdown have their own text, so only those are counted: of 300,
        // more than 300 * 8 / 10 = 240 must arrive though they were raised with false.
        ben.service->Raise(1, i < kSlowFrom ? "before" : "here", NetworkService::To::Others, false);
        if (i % 6 == 0) ben.service->Raise(1, "news", NetworkService::To::Others, true);
        Steps(5);
    }
    ben.service->Raise(1, "end", NetworkService::To::Others, true);
    ASSERT_TRUE(Hears(ann, "2:1:end"));
    EXPECT_GT(std::ranges::count(ann.diary.notes, "2:1:here"), (kSent - kSlowFrom) * 8 / 10);
}

// As when a whole run is handed over.
TEST_F(BadLineTest, ManyPacketsAtOnceArriveThoughSomeGetLost) {
    line->delay = 100;
    const std::string piece(1100, 'x');
    // 150 * 1100 = 165,000 bytes are raised without a step in between. As events keep their order,
    // "end" shows that the pieces before it have come through.
    for (int i = 0; i < 150; ++i) ben.service->Raise(1, piece, NetworkService::To::Others, true);
    ben.service->Raise(1, "end", NetworkService::To::Others, true);
    EXPECT_TRUE(Until([&] { return ann.diary.Has("2:1:end"); }, 20));
}

TEST_F(BadLineTest, AShortCutOnlyDelays) {
    line->isCut = true;
    ben.service->Raise(1, "news", NetworkService::To::Others, true);
    const auto begin = std::chrono::steady_clock::now();
    while (std::chrono::steady_clock::now() < begin + std::chrono::seconds(4)) {
        const int before = line->sent;
        // Even while it is cut the line counts what it is given. The pause between two attempts
        // may grow, but must stay below 2 seconds throughout the 4 seconds.
        ASSERT_TRUE(Until([&] { return line->sent > before; }, 2)) << "it waits longer each time";
    }
    EXPECT_FALSE(ann.diary.Has("2:1:news"));
    line->isCut = false;
    EXPECT_TRUE(Hears(ann, "2:1:news"));
}

TEST_F(BadLineTest, ALongCutIsToldToBoth) {
    line->isCut = true;
    // Ben's side and the server notice the silence separately, so both notes must come within the
    // 15 seconds.
    EXPECT_TRUE(Until([&] { return ben.diary.Has("disconnected CutOff") && ann.diary.Has("-2"); }, 15));
}
}
