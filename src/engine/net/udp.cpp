#include "engine/net/udp.h"

#include "engine/log.h"
#include "engine/net/protocol.h"
#include "engine/net/room_server.h"

#include <enet/enet.h>

#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <future>

// Takes the place of ENet's own function. That one reads the time of day, and setting it would cut the players off.
extern "C" enet_uint32 enet_time_get() {
    using namespace std::chrono;
    return enet_uint32(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

namespace {
constexpr size_t kMostPlayers = 1000, kMostFromOneAddress = 16;
constexpr int kServeTime = 50;     // milliseconds until the server looks whether it shall end
constexpr uint32_t kOnPurpose = 1; // sent along with a farewell
constexpr int kMostFarewells = 30; // tries, each of 10 ms, until a server ends without all answers
// Milliseconds without any answer until a line counts as cut. A busy machine stalls a game for seconds.
constexpr uint32_t kLongestSilence = 8000;
constexpr uint32_t kSuspiciousSilence = 3000; // the same, when the player seems to be back on another line
constexpr uint32_t kLongestWait = 1000;       // milliseconds until a lost packet is sent again
constexpr double kLongestCall = 5;            // seconds until a server that doesn't answer counts as not there
enum Channel : uint8_t { kReliable, kUnreliable, kChannels };

double Now() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

struct DeleteHost {
    void operator()(ENetHost* host) const { enet_host_destroy(host); }
};
using Host = std::unique_ptr<ENetHost, DeleteHost>;

// Opens a socket that others can call at this address or, without one, a socket that only calls others.
Host MakeHost(const ENetAddress* address, size_t peers, size_t longestMessage) {
    static const bool ready = enet_initialize() == 0;
    Host host(ready ? enet_host_create(address, peers, kChannels, 0, 0) : nullptr);
    if (!host) return host;
    host->maximumPacketSize = longestMessage;
    // ENet has up to 64 kB on its way. When one packet of these is lost, the others wait for it, and it must still find
    // room: else it is refused whenever it comes, and the connection ends.
    host->maximumWaitingData = std::max<size_t>(128 * 1024, 8 * longestMessage);
    host->duplicatePeers = kMostFromOneAddress;
    return host;
}

bool SendTo(ENetPeer* peer, std::string_view bytes, bool reliable) {
    ENetPacket* packet = enet_packet_create(bytes.data(), bytes.size(), reliable ? ENET_PACKET_FLAG_RELIABLE : 0);
    if (!packet) return false;
    // A host's limit is meant for what comes in, but ENet applies it to what is sent, too.
    size_t& limit = peer->host->maximumPacketSize;
    const size_t usualLimit = limit;
    limit = bytes.size();
    const bool isSent = enet_peer_send(peer, reliable ? kReliable : kUnreliable, packet) == 0;
    limit = usualLimit;
    if (!isSent) enet_packet_destroy(packet);
    return isSent;
}

// Limits how long ENet waits until it sends any of these packets again.
void LimitWaits(ENetList& sentPackets, uint32_t longestWait) {
    ENetListIterator place = enet_list_begin(&sentPackets);
    for (; place != enet_list_end(&sentPackets); place = enet_list_next(place)) {
        // A packet's record begins with its place in the list. ENet gets at it in the same way.
        auto& packet = *reinterpret_cast<ENetOutgoingCommand*>(place);
        packet.roundTripTimeout = std::min(packet.roundTripTimeout, longestWait);
    }
}

// ENet waits twice as long whenever it sends a lost packet again. After a few losses in a row, all that is behind that
// packet would be held up for many seconds, and a line on which everything else arrives would count as cut.
void LimitWaits(ENetHost& host) {
    for (ENetPeer& peer : std::span(host.peers, host.peerCount)) {
        const uint32_t longest = std::max(kLongestWait, peer.roundTripTime + 4 * peer.roundTripTimeVariance);
        LimitWaits(peer.sentReliableCommands, longest);
        peer.nextTimeout = host.serviceTime; // so that ENet looks at them all again
    }
}

// Says after how many milliseconds without any answer the line counts as cut.
void AllowSilence(ENetPeer* peer, uint32_t longestSilence) {
    enet_peer_timeout(peer, 0, longestSilence, longestSilence);
}

// Returns what has come in a packet, and frees that.
std::string TakeBytes(ENetPacket* packet) {
    std::string bytes(reinterpret_cast<const char*>(packet->data), packet->dataLength);
    enet_packet_destroy(packet);
    return bytes;
}

class UdpService final : public NetworkService {
public:
    UdpService(std::string host, int port) : server_(std::move(host)), port_(port) {}
    ~UdpService() override {
        for (int i = 0; i < 20 && parting_; ++i) SeeOff(10);
    }

    std::string Server() const override { return Join(server_, ":", port_); }

private:
    bool Open() override {
        host_ = MakeHost(nullptr, 1, protocol::kLongestToPlayer);
        if (!host_) return false;
        openedAt_ = Now();
        lookup_ = {};
        ENetAddress address;
        if (enet_address_set_host_ip(&address, server_.c_str()) == 0) return Call(address.host), true;
        // Looking up a name can take longer than anybody waits for it.
        std::packaged_task<uint32_t()> lookUp([name = server_] {
            ENetAddress found;
            return enet_address_set_host(&found, name.c_str()) == 0 ? found.host : 0;
        });
        lookup_ = lookUp.get_future();
        std::thread(std::move(lookUp)).detach();
        return true;
    }

    void Call(uint32_t address) {
        ENetAddress to{address, uint16_t(port_)};
        peer_ = enet_host_connect(host_.get(), &to, kChannels, 0);
        if (peer_) AllowSilence(peer_, kLongestSilence);
    }

    // The farewell goes out after all that was sent before, and is repeated until it is answered.
    void Close() override {
        if (peer_) {
            enet_peer_disconnect_later(peer_, kOnPurpose);
            enet_host_flush(host_.get());
            parting_ = std::move(host_);
            partingSince_ = Now();
        }
        host_ = nullptr;
        peer_ = nullptr;
    }

    void SeeOff(uint32_t milliseconds) {
        ENetEvent event;
        LimitWaits(*parting_);
        while (enet_host_service(parting_.get(), &event, milliseconds) > 0) {
            if (event.type == ENET_EVENT_TYPE_RECEIVE) enet_packet_destroy(event.packet);
            if (event.type == ENET_EVENT_TYPE_DISCONNECT) return parting_.reset();
        }
        if (Now() - partingSince_ > 3) parting_.reset();
    }

    bool Send(std::string_view bytes, bool reliable) override { return peer_ && SendTo(peer_, bytes, reliable); }
    void Flush() override {
        if (host_) enet_host_flush(host_.get());
    }

    bool Receive(Arrival& arrival) override {
        if (parting_) SeeOff(0);
        if (!host_) return false;
        const bool isLookingUp = lookup_.valid() && !peer_;
        if (isLookingUp) {
            const bool isFound = lookup_.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
            if (!isFound) return LoseIfCalledTooLong(arrival);
            if (const uint32_t address = lookup_.get()) Call(address);
            if (!peer_) return Lose(arrival);
        }
        ENetEvent event;
        if (!ReceiveEvent(event)) {
            const bool isAnswered = peer_->state != ENET_PEER_STATE_CONNECTING;
            return !isAnswered && LoseIfCalledTooLong(arrival);
        }
        if (event.type == ENET_EVENT_TYPE_DISCONNECT) return Lose(arrival);
        arrival.kind = event.type == ENET_EVENT_TYPE_CONNECT ? Arrival::Opened : Arrival::Message;
        if (event.type == ENET_EVENT_TYPE_RECEIVE) arrival.bytes = TakeBytes(event.packet);
        return true;
    }
    bool ReceiveEvent(ENetEvent& event) const {
        LimitWaits(*host_);
        return enet_host_check_events(host_.get(), &event) > 0 || enet_host_service(host_.get(), &event, 0) > 0;
    }
    // Both return whether the connection was given up.
    bool LoseIfCalledTooLong(Arrival& arrival) { return Now() - openedAt_ > kLongestCall && Lose(arrival); }
    bool Lose(Arrival& arrival) {
        host_ = nullptr;
        peer_ = nullptr;
        arrival.kind = Arrival::Closed;
        return true;
    }

    const std::string server_;
    const int port_;
    Host host_, parting_;
    double openedAt_ = 0, partingSince_ = 0;
    ENetPeer* peer_ = nullptr;
    std::future<uint32_t> lookup_;
};
}

// A packet begins with the number that the server gave its sender, in 12 bits. A newcomer sends the highest.
static bool IsFromNewcomer(const ENetHost& host) {
    if (host.receivedDataLength < 2) return false;
    const int sender = (host.receivedData[0] & 0x0F) << 8 | host.receivedData[1];
    return sender == ENET_PROTOCOL_MAXIMUM_PEER_ID;
}

static bool OwesAnswer(const ENetPeer& peer) {
    return peer.state == ENET_PEER_STATE_ACKNOWLEDGING_CONNECT;
}

// Returns for how many milliseconds a player has left the server's first words to him without an answer. ENet notes
// their time as the beginning of its count of lost packets.
static uint32_t SilenceSinceGreeting(const ENetHost& host, const ENetPeer& peer) {
    const bool wasGreeted = peer.packetLossEpoch != 0;
    return wasGreeted ? host.serviceTime - peer.packetLossEpoch : 0;
}

// Returns who has owed his first answer longest, of those that `mayBeChosen` accepts; null when there is none.
template <class Accept> static ENetPeer* FindLongestSilent(ENetHost& host, const Accept& mayBeChosen) {
    ENetPeer* longest = nullptr;
    for (ENetPeer& peer : std::span(host.peers, host.peerCount)) {
        if (!OwesAnswer(peer) || !mayBeChosen(peer)) continue;
        const bool isLonger = !longest || SilenceSinceGreeting(host, peer) > SilenceSinceGreeting(host, *longest);
        if (isLonger) longest = &peer;
    }
    return longest;
}

static bool IsTaken(const ENetPeer& place) {
    return place.state != ENET_PEER_STATE_DISCONNECTED;
}

// Whoever hears nothing calls again, and has a place already.
static bool HasCalledBefore(std::span<const ENetPeer> peers, const ENetAddress& caller) {
    return std::ranges::any_of(peers, [&](const ENetPeer& peer) {
        return OwesAnswer(peer) && peer.address.host == caller.host && peer.address.port == caller.port;
    });
}

// A connection takes a place before its first answer comes back. When there is no place for a newcomer, the oldest of
// those without an answer gives way, so that they lock nobody out.
static void MakeRoomForNewcomer(ENetHost& host) {
    const std::span<ENetPeer> peers(host.peers, host.peerCount);
    const ENetAddress& newcomer = host.receivedAddress;
    if (HasCalledBefore(peers, newcomer)) return;

    const auto isNeighbour = [&](const ENetPeer& peer) { return IsTaken(peer) && peer.address.host == newcomer.host; };
    const bool isAddressFull = std::ranges::count_if(peers, isNeighbour) >= ptrdiff_t(host.duplicatePeers);
    ENetPeer* givesWay = nullptr;
    if (isAddressFull)
        givesWay = FindLongestSilent(host, isNeighbour); // no other place may go to this address
    else if (std::ranges::all_of(peers, IsTaken))
        givesWay = FindLongestSilent(host, [](const ENetPeer&) { return true; });
    if (givesWay) enet_peer_reset(givesWay);
}

// ENet calls this for each packet before it handles it.
static int SeePacketFirst(ENetHost* host, ENetEvent*) {
    constexpr int kHandleIt = 0;
    if (IsFromNewcomer(*host)) MakeRoomForNewcomer(*host);
    return kHandleIt;
}

std::shared_ptr<NetworkService> udp::MakeService(std::string host, int port) {
    return std::make_shared<UdpService>(std::move(host), port);
}

struct udp::Server::Host {
    ::Host enet;
    int port = 0;
    std::map<int, ENetPeer*> peers;
    int lastPlayer = 0;
    RoomServer rooms{[this](int player, std::string_view bytes, bool reliable) {
                         if (auto peer = peers.find(player); peer != peers.end()) SendTo(peer->second, bytes, reliable);
                     },
                     [this](int player) {
                         if (auto peer = peers.find(player); peer != peers.end()) enet_peer_disconnect(peer->second, 0);
                     },
                     [this](int player) {
                         if (auto peer = peers.find(player); peer != peers.end())
                             AllowSilence(peer->second, kSuspiciousSilence);
                     }};

    void Handle(const ENetEvent& event) {
        // The number of a player sits in the peer, where ENet keeps a pointer for its user.
        int player = int(reinterpret_cast<intptr_t>(event.peer->data));
        if (event.type == ENET_EVENT_TYPE_CONNECT) {
            player = ++lastPlayer;
            event.peer->data = reinterpret_cast<void*>(intptr_t(player));
            AllowSilence(event.peer, kLongestSilence);
            // Without this, ENet holds back what may get lost, for seconds, when a line gets slower, at either end.
            enet_peer_throttle_configure(event.peer, ENET_PEER_PACKET_THROTTLE_INTERVAL,
                                         ENET_PEER_PACKET_THROTTLE_ACCELERATION, 0);
            peers[player] = event.peer;
            rooms.Connected(player, event.peer->address.host);
        } else if (event.type == ENET_EVENT_TYPE_DISCONNECT) {
            rooms.Disconnected(player, event.data == kOnPurpose);
            peers.erase(player);
            event.peer->data = nullptr;
        } else if (event.type == ENET_EVENT_TYPE_RECEIVE) {
            AllowSilence(event.peer, kLongestSilence); // whoever was doubted is there
            rooms.Received(player, TakeBytes(event.packet), event.channelID == kReliable);
        }
    }
};

udp::Server::Server(int port, const std::string& address) : host_(std::make_unique<Host>()) {
    ENetAddress place{ENET_HOST_ANY, uint16_t(port)};
    const bool isPort = port >= 0 && port <= 65535;
    const bool isPlace = isPort && (address.empty() || enet_address_set_host_ip(&place, address.c_str()) == 0);
    if (!isPlace)
        throw GameError(
            Join("The room server can't listen on \"", address, "\", port ", port, ": there is no such place."));

    host_->enet = MakeHost(&place, kMostPlayers, protocol::kLongestToServer);
    const bool isListening = host_->enet && enet_socket_get_address(host_->enet->socket, &place) == 0;
    if (!isListening)
        throw GameError(Join("The room server can't listen on port ", port, ": ", std::strerror(errno), "."));
    host_->enet->intercept = SeePacketFirst;
    host_->port = place.port; // which the system has chosen if any would do
}

// The players learn at once that it ends, instead of waiting for its next word.
udp::Server::~Server() {
    for (const auto& [player, peer] : host_->peers) enet_peer_disconnect_later(peer, 0);
    for (int i = 0; i < kMostFarewells && !host_->peers.empty(); ++i) Serve(10);
}

int udp::Server::Port() const {
    return host_->port;
}

// Waits so long for something to come in, then handles all that has come.
void udp::Server::Serve(int milliseconds) {
    constexpr int kMostAtOnce = 1000;
    ENetEvent event;
    LimitWaits(*host_->enet);
    auto wait = uint32_t(milliseconds);
    for (int i = 0; i < kMostAtOnce; ++i) {
        const bool hasCome = enet_host_service(host_->enet.get(), &event, wait) > 0;
        if (!hasCome) break;
        host_->Handle(event);
        wait = 0; // whatever else has come is there already
    }
    host_->rooms.Advance(Now());
    enet_host_flush(host_->enet.get());
}

struct RoomServerThread::Running {
    udp::Server server;
    std::jthread thread{[this](const std::stop_token& stop) {
        while (!stop.stop_requested()) server.Serve(kServeTime);
    }};
};
RoomServerThread::RoomServerThread(int port, const std::string& address) : running_(new Running{{port, address}}) {}
RoomServerThread::~RoomServerThread() = default;
int RoomServerThread::Port() const {
    return running_->server.Port();
}

static std::atomic<bool> stopAsked;

int RunRoomServer(int port, const std::string& address) try {
    udp::Server server(port, address);
    std::signal(SIGINT, [](int) { stopAsked = true; });
    std::signal(SIGTERM, [](int) { stopAsked = true; });
    std::printf("The room server listens on port %d. Ctrl+C ends it.\n", server.Port());
    std::fflush(stdout);
    while (!stopAsked) server.Serve(kServeTime);
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
