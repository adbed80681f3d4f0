/*
 * Seats players in named rooms, hands on what they send there, and tells whoever waits in the
 * lobby which rooms are open. A message enters through Receive, which charges it to its sender and
 * picks a handler; that reads all values before it changes a room, and answers leave through the
 * callbacks. Time moves only in Advance, which refills what players may send, gives up places kept
 * too long and sends the list. A seat can outlast its player's connection, but a room ends with
 * its last connected seat. Players point straight into the map of rooms, so these pointers must be
 * cleared before a room is erased.
 */
#include "engine/net/room_server.h"

#include "engine/log.h"
#include "engine/net/protocol.h"

#include <deque>

using protocol::Ask;
using protocol::Reader;
using protocol::Say;
using protocol::Writer;

namespace {
constexpr size_t kMostUsers = 20000;  // remembered at a time
constexpr int kMostOfOneAddress = 10; // listed rooms: nobody fills the list alone
constexpr size_t kMostLeavers = 1000; // remembered in a room
constexpr double kGreetingTime = 5;   // seconds to say who one is
// Seconds between two lists of games: at least so many, and more for each room, because a long list is long on its way.
constexpr double kListPause = 1, kRoomPause = 0.01;
// What one player may send in a second. Two packets a frame each way at 144 frames stay below half of it.
constexpr double kMessagesPerSecond = 1000, kBytesPerSecond = 1'000'000;

struct Room;

// Stands for a connection, not a person: somebody who calls again before his old connection has
// ended has two of these with the same `user`. That stays 0 until the greeting, and real users
// count from 1.
struct Player {
    uint32_t address = 0;
    bool isGreeted = false, isInLobby = false;
    std::string name{};
    uint64_t user = 0;
    Room* room = nullptr;
    int number = 0; // in the room
    double since = 0;
    double messages = kMessagesPerSecond, bytes = kBytesPerSecond; // that may still come
};

// Holds its own copy of the user and the address, because it may outlast its Player, first as a
// kept place and then among the leavers, and a ban needs both.
struct Seat {
    RoomMember member;
    uint32_t address;
    int player; // 0 when cut off
    double cutOff = 0;
};

struct Room {
    RoomInfo info;
    double patience;
    uint32_t serial; // so that what was meant for an earlier room isn't taken for this one
    // Goes up with each entry and never back, so a number means one stay: whoever leaves as 2 and
    // returns gets a new one.
    int nextNumber = 1;
    // In the order of entering: when the first seat goes, the next in line becomes host, but the
    // room stays closed because his number isn't 1.
    std::vector<Seat> seats;    // the first is the host
    std::deque<Seat> leavers{}; // the last one last: a ban is also for who goes while the host is being asked
    // Players who were removed for good. A changed game may come back with another key, so the address counts, too.
    std::set<uint64_t> bannedUsers{};
    std::set<uint32_t> bannedAddresses{};

    // A game ends with the host who opened it, though his friends may still read there how it went.
    bool IsOpen() const { return seats[0].member.number == 1 && seats[0].player; }
};
}

struct RoomServer::Rooms {
    // The view points into a Writer that ends soon after the call, so the bytes must be sent or
    // copied before this returns.
    std::function<void(int, std::string_view, bool)> send;
    // Neither may call Disconnected from within, because loops over `players` and references into
    // it are still in use.
    std::function<void(int)> drop, doubt;
    std::map<int, Player> players;
    // A map leaves its elements in place while others come and go, which Player::room relies on.
    std::map<std::string, Room> rooms;
    std::map<std::string, uint64_t> users; // by the key that only their own profile holds
    uint64_t lastUser = 0;
    uint32_t lastSerial = 0;
    double now = 0, listedAt = 0;
    bool listChanged = false;

    void Say(int player, const Writer& message, bool reliable = true) {
        if (player) send(player, message.bytes, reliable);
    }
    // Null as the sender means the whole room. Seats that were cut off have player 0, which Say
    // skips.
    void SayOthers(const Room& room, const Player* sender, const Writer& message, bool reliable = true) {
        for (const Seat& seat : room.seats)
            if (!sender || seat.member.number != sender->number) Say(seat.player, message, reliable);
    }

    // Goes through the rooms by name and counts them by the host's address; an eleventh of one
    // address is passed over and uses up none of the 500 places. The longest list has 500 rooms of
    // 1108 bytes and 3 bytes for the kind and the count, 554,003 in all, which is just
    // kLongestToPlayer.
    Writer ListRooms() const {
        std::vector<const Room*> listed;
        std::map<uint32_t, int> shares;
        for (const auto& [name, room] : rooms) {
            if (!room.IsOpen() || listed.size() >= protocol::kMostListed) continue;
            int& share = shares[room.seats[0].address];
            ++share;
            if (share <= kMostOfOneAddress) listed.push_back(&room);
        }
        Writer message(Say::Rooms);
        message.Number(uint16_t(listed.size()));
        for (const Room* room : listed) message.Room(room->info);
        return message;
    }

    void Greet(int id, Player& player, Reader& message) {
        uint32_t version = message.Number<uint32_t>();
        std::string key = message.Text();
        // A second greeting is ignored, since `user` mustn't change while a seat holds a copy of
        // it.
        if (!message.IsComplete() || player.isGreeted) return;
        if (version != protocol::kVersion || key.size() < 16) return drop(id);
        if (users.size() >= kMostUsers) users.clear();
        // With lastUser at 7, a new key gets 8 and lastUser follows; a known key keeps its number.
        // As lastUser isn't reset when the map is cleared, no number goes to two keys.
        auto [known, isNew] = users.try_emplace(key, lastUser + 1);
        lastUser += isNew;
        // A player who comes back after a crash finds his old place free. But a copied profile has the same key, so his
        // old line is only given up when nobody answers there.
        for (const auto& [other, old] : players)
            if (old.user == known->second) doubt(other);
        // Frees only seats that are cut off already. One whose old connection still stands goes
        // later in Leave, where IsBack finds the user here.
        FreePlaces(known->second);
        player.user = known->second;
        player.isGreeted = true;
        Say(id, Writer(Say::Welcome));
    }

    // Compares by place in the map, so `lost` must be the entry in `players` itself; a copy would
    // find its own original.
    bool IsBack(const Player& lost) const {
        return std::ranges::any_of(
            players, [&](const auto& each) { return &each.second != &lost && each.second.user == lost.user; });
    }

    // Removes a user from where he was cut off.
    void FreePlaces(uint64_t user) {
        // Seats are visited from the last to the first, since RemoveSeat moves the later ones
        // down.
        for (auto& [name, room] : rooms)
            for (size_t i = room.seats.size(); i-- > 0;)
                if (!room.seats[i].player && room.seats[i].member.user == user) RemoveSeat(room, i);
    }

    void Create(int id, Player& player, Reader& message) {
        player.name = message.Text();
        Room room{{message.Text(), message.Texts()}};
        // 0 becomes 1, and 200 becomes 8.
        room.info.most = std::clamp<int>(message.Number<uint8_t>(), 1, int(protocol::kMostMembers));
        // Milliseconds come in and seconds are kept: 30,000 becomes 30, and anything above 60,000
        // becomes 60.
        room.patience = std::min<uint32_t>(message.Number<uint32_t>(), 60'000) / 1000.;
        if (!message.IsComplete() || player.room) return;
        // A copy, because the room itself is moved into the map under this name.
        std::string name = room.info.name;
        if (name.empty() || rooms.contains(name))
            return Say(id, Writer(Say::CreateFailed)
                               .Number(uint8_t(name.empty() ? NetworkListener::Fault::Other
                                                            : NetworkListener::Fault::NameTaken)));
        room.serial = ++lastSerial;
        Enter(id, player, rooms.emplace(name, std::move(room)).first->second, Say::Created);
    }

    void Join(int id, Player& player, Reader& message) {
        player.name = message.Text();
        auto found = rooms.find(message.Text());
        if (!message.IsComplete() || player.room) return;
        using Fault = NetworkListener::Fault;
        // A room whose host is cut off or gone counts as not there, even for its former members.
        if (found == rooms.end() || !found->second.IsOpen())
            return Say(id, Writer(Say::JoinFailed).Number(uint8_t(Fault::NotThere)));
        Room& room = found->second;
        if (room.bannedUsers.contains(player.user) || room.bannedAddresses.contains(player.address))
            return Say(id, Writer(Say::JoinFailed).Number(uint8_t(Fault::Other)));
        // Places kept for members who were cut off count, too: with 4 allowed, three present and
        // one awaited fill the room.
        if (int(room.seats.size()) >= room.info.most)
            return Say(id, Writer(Say::JoinFailed).Number(uint8_t(Fault::Full)));
        Enter(id, player, room, Say::Joined);
    }

    // Needs a player who is in no room, which Create and Join have checked. The type is written in
    // full because plain Say would be the function here. The seat is added before the message is
    // built, so the newcomer finds himself among the members.
    void Enter(int id, Player& player, Room& room, protocol::Say how) {
        player.isInLobby = false;
        player.room = &room;
        player.number = room.nextNumber++;
        room.seats.push_back({{player.number, player.user, player.name}, player.address, id});
        room.info.members = int(room.seats.size());
        listChanged = true;
        Writer message(how);
        message.Number(room.serial).Number(int32_t(player.number)).Room(room.info);
        message.Number(uint8_t(room.seats.size()));
        for (const Seat& seat : room.seats) message.Member(seat.member);
        Say(id, message);
        SayOthers(room, &player, Writer(Say::Entered).Member(room.seats.back().member));
    }

    // Keeps a copy among the leavers, so that Remove can still ban him. The others are told after
    // the seat is erased, so the one who goes doesn't hear it from here. Player::room is left
    // alone: the caller clears it, and also sees to it that a room without connected seats ends.
    void RemoveSeat(Room& room, size_t index) {
        int number = room.seats[index].member.number;
        if (room.leavers.size() >= kMostLeavers) room.leavers.pop_front();
        room.leavers.push_back(room.seats[index]);
        room.seats.erase(room.seats.begin() + ptrdiff_t(index));
        room.info.members = int(room.seats.size());
        listChanged = true;
        SayOthers(room, nullptr, Writer(Say::Gone).Number(int32_t(number)));
    }

    // Whoever was only cut off finds his place free for as long as the room waits for him.
    void Leave(Player& player, bool onPurpose) {
        if (!player.room) return;
        Room& room = *player.room;
        player.room = nullptr;
        const auto seat =
            std::ranges::find(room.seats, player.number, [](const Seat& each) { return each.member.number; });
        // No place is kept when the patience is 0, or for a user who is already on another
        // connection.
        const bool isAwaited = !onPurpose && room.patience > 0 && !IsBack(player);
        if (seat != room.seats.end()) {
            if (isAwaited)
                KeepFree(*seat, room, player);
            else
                RemoveSeat(room, size_t(seat - room.seats.begin()));
        }
        // This may erase the room, so nothing may use `room` afterwards.
        RemoveIfDeserted(room);
    }

    // The seat keeps its position: a host who is cut off remains first, so nobody else can act as
    // host until his seat is removed.
    void KeepFree(Seat& seat, const Room& room, const Player& lost) {
        seat.player = 0;
        seat.cutOff = now;
        seat.member.isAway = true;
        listChanged = true;
        SayOthers(room, &lost, Writer(Say::Away).Number(int32_t(lost.number)));
    }

    // Kept places alone don't hold a room: it ends at once when the last connected member goes,
    // whatever its patience. No player points to it then.
    void RemoveIfDeserted(const Room& room) {
        if (std::any_of(room.seats.begin(), room.seats.end(), [](const Seat& seat) { return seat.player != 0; }))
            return;
        listChanged = true;
        rooms.erase(std::string(room.info.name));
    }

    static bool IsHost(const Player& player) {
        return player.room && player.room->seats[0].member.number == player.number;
    }

    static const Seat* FindSeat(const auto& seats, int number) {
        const auto found = std::ranges::find_if(seats, [&](const Seat& seat) { return seat.member.number == number; });
        return found == seats.end() ? nullptr : &*found;
    }

    // With `forGood` it goes by user as well as by number: if 3 has left and come back as 5, a ban
    // of 3 finds the leaver, bans his user and removes 5.
    void Remove(const Player& host, Reader& message) {
        const int number = message.Number<int32_t>();
        const bool forGood = message.Number<uint8_t>() != 0;
        if (!message.IsComplete() || !IsHost(host) || number == host.number) return;
        Room& room = *host.room;
        const Seat* meant = FindSeat(room.seats, number);
        if (!meant) meant = FindSeat(room.leavers, number);
        if (!meant) return;
        // Copied now, since `meant` points into a list that RemoveSeat changes.
        const uint64_t user = meant->member.user;
        if (forGood) {
            room.bannedUsers.insert(user);
            // Others in the host's own house must still find their way in.
            if (meant->address != host.address) room.bannedAddresses.insert(meant->address);
        }
        // The host stays in any case: his friend's profile may be a copy of his, with the same key.
        for (size_t i = room.seats.size(); --i > 0;) {
            const Seat seat = room.seats[i];
            if (seat.member.number != number && !(forGood && seat.member.user == user)) continue;
            // Otherwise he could still raise events here, and his pointer would outlive the room.
            if (seat.player) players.at(seat.player).room = nullptr;
            Say(seat.player, Writer(Say::Gone).Number(int32_t(seat.member.number)));
            RemoveSeat(room, i);
        }
    }

    // Merges instead of replacing: known keys get the new value, others are added while there are
    // fewer than 8, and none is taken out. With 7 there, only the first of two new keys finds
    // room. Everybody gets the whole set, the host included.
    void SetProperties(Player& player, Reader& message) {
        RoomProperties properties = message.Texts();
        if (!message.IsComplete() || !IsHost(player)) return;
        RoomProperties& all = player.room->info.properties;
        for (auto& [key, value] : properties)
            if (all.contains(key) || all.size() < protocol::kMostProperties) all[key] = value;
        listChanged = true;
        SayOthers(*player.room, nullptr, Writer(Say::Properties).Texts(all));
    }

    // The event's bytes are passed on unread, whatever their number up to the limit, hence IsValid
    // and not IsComplete. The sender's number comes from the server's own record. What a host
    // sends to the host goes nowhere, as does an event for a host who is cut off.
    void Raise(Player& player, Reader& message, bool reliable) {
        uint32_t serial = message.Number<uint32_t>();
        bool toHost = message.Number<uint8_t>() != 0;
        uint8_t code = message.Number<uint8_t>();
        std::string_view bytes = message.Rest();
        if (!message.IsValid() || !player.room || player.room->serial != serial) return;
        if (bytes.size() > NetworkService::kLongestEvent) return;
        Writer event(Say::Event);
        event.Number(serial).Number(int32_t(player.number)).Number(code);
        event.bytes += bytes;
        const Seat& host = player.room->seats[0];
        if (!toHost)
            SayOthers(*player.room, &player, event, reliable);
        else if (host.member.number != player.number)
            Say(host.player, event, reliable);
    }

    void JoinLobby(int id, Player& player, const Reader& message) {
        if (!message.IsComplete() || player.room || player.isInLobby) return;
        player.isInLobby = true;
        Say(id, Writer(Say::LobbyJoined));
        const Writer list = ListRooms();
        player.bytes -= double(list.bytes.size()); // or who comes and goes would have it sent without end
        Say(id, list);
    }

    // Charges before it looks at the content, so malformed messages count, too. A new player has
    // 1000: without an Advance in between, his 1001st message takes him to -1 and ends the
    // connection.
    void Receive(int id, Player& player, std::string_view bytes, bool reliable) {
        player.messages -= 1;
        player.bytes -= double(bytes.size());
        if (player.messages < 0 || player.bytes < 0) {
            Log("Player ", id, " sends too much and is cut off.");
            return drop(id);
        }
        if (bytes.empty() || bytes.size() > protocol::kLongestToServer) return;
        Reader message(bytes.substr(1));
        const Ask ask = Ask(bytes[0]);
        if (ask != Ask::Greet && !player.isGreeted) return;
        switch (ask) {
        case Ask::Greet: return Greet(id, player, message);
        case Ask::Create: return Create(id, player, message);
        case Ask::Join: return Join(id, player, message);
        case Ask::SetProperties: return SetProperties(player, message);
        case Ask::Raise: return Raise(player, message, reliable);
        case Ask::Remove: return Remove(player, message);
        case Ask::JoinLobby: return JoinLobby(id, player, message);
        case Ask::Count: return;
        }
    }

    // Places are given up before the list is sent, so that it shows the change at once. A clock
    // that goes back adds nothing to what players may send.
    void Advance(double time) {
        const double passed = std::max(0., time - now);
        now = time;
        for (auto& [id, player] : players) AllowMore(player, passed);
        DropSilentPlayers();
        GiveUpLostMembers();
        // 50 rooms leave the pause at 1 second, and 300 make it 3. All changes in between go out
        // as one list.
        const double pause = std::max(kListPause, kRoomPause * double(rooms.size()));
        if (listChanged && now - listedAt >= pause) SendList();
    }

    // What a player doesn't use adds up, for two seconds at most.
    static void AllowMore(Player& player, double passed) {
        player.messages = std::min(player.messages + passed * kMessagesPerSecond, 2 * kMessagesPerSecond);
        player.bytes = std::min(player.bytes + passed * kBytesPerSecond, 2 * kBytesPerSecond);
    }

    // Calls `drop` again on each Advance until Disconnected has removed the player.
    void DropSilentPlayers() {
        for (const auto& [id, player] : players)
            if (!player.isGreeted && now - player.since > kGreetingTime) drop(id);
    }

    // No room runs empty here, because one without a connected seat has already ended in
    // RemoveIfDeserted.
    void GiveUpLostMembers() {
        for (auto& [name, room] : rooms)
            for (size_t i = room.seats.size(); i-- > 0;) {
                const bool isCutOff = !room.seats[i].player;
                if (isCutOff && now - room.seats[i].cutOff >= room.patience) RemoveSeat(room, i);
            }
    }

    // Builds the list once for the whole lobby. Unlike the one in JoinLobby, it isn't charged to
    // the players.
    void SendList() {
        listChanged = false;
        listedAt = now;
        const Writer list = ListRooms();
        for (const auto& [id, player] : players)
            if (player.isInLobby) Say(id, list);
    }
};

RoomServer::RoomServer(std::function<void(int, std::string_view, bool)> send, std::function<void(int)> drop,
                       std::function<void(int)> doubt)
    : rooms_(std::make_unique<Rooms>()) {
    rooms_->send = std::move(send);
    rooms_->drop = std::move(drop);
    rooms_->doubt = std::move(doubt);
}
RoomServer::~RoomServer() = default;

void RoomServer::Connected(int player, uint32_t address) {
    // This replaces an entry with the same number, so a number may come again only after
    // Disconnected; else the old seat would stay behind.
    rooms_->players[player] = {.address = address, .since = rooms_->now};
}
void RoomServer::Disconnected(int player, bool onPurpose) {
    auto found = rooms_->players.find(player);
    if (found == rooms_->players.end()) return;
    // Must come before the entry is erased, since Leave reads it and IsBack compares its place in
    // the map.
    rooms_->Leave(found->second, onPurpose);
    rooms_->players.erase(found);
}
void RoomServer::Received(int player, std::string_view bytes, bool reliable) {
    auto found = rooms_->players.find(player);
    if (found != rooms_->players.end()) rooms_->Receive(player, found->second, bytes, reliable);
}
void RoomServer::Advance(double now) {
    rooms_->Advance(now);
}
