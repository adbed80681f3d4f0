/*
 * Measures how much processor time the room server needs for 250 rooms of two players, who live in
 * the same process. CrowdedServer owns the server, the players' sockets and the guests, and its
 * constructor returns only when everybody has a partner. Each Frame lets the guests send, calls
 * the server in between, and at the end hands the guests what came back. Only the time inside the
 * server's Serve is added up. The guests count their events, so that a server which drops them
 * can't pass for a fast one.
 */
#include "engine/log.h"
#include "engine/net/udp.h"
#include "thread_time.h"

#include <benchmark/benchmark.h>
#include <enet/enet.h>

namespace {
// Two guests share a room, so 250 rooms make 500 guests, who need 32 sockets of 16.
constexpr int kRooms = 250, kFramesPerSecond = 60;
constexpr int kPlayersOnMachine = 16; // as many as the server lets in from one address
// What the hub of a game sends in a full fight: positions in each frame, and now and then what must not get lost.
constexpr size_t kPositions = 430, kNews = 200; // bytes
// At 60 frames this makes 10 news a second, in frames 0, 6 and so on up to 54.
constexpr int kFramesBetweenNews = 6;

using Host = std::unique_ptr<ENetHost, decltype(&enet_host_destroy)>;

// One of many players who share a socket, so that the measured server isn't kept waiting by them.
class Guest final : public NetworkService, public NetworkListener {
public:
    Guest(ENetHost& machine, int port) : machine_(machine), port_(port) { AddListener(*this); }
    int received = 0;

    // Events only wait here. The guest sees them when its own Deliver() asks Receive() for them.
    void Take(const ENetEvent& event) {
        if (event.type == ENET_EVENT_TYPE_CONNECT) arrivals_.push_back({Arrival::Opened});
        if (event.type == ENET_EVENT_TYPE_DISCONNECT) arrivals_.push_back({Arrival::Closed});
        if (event.type != ENET_EVENT_TYPE_RECEIVE) return;
        arrivals_.push_back(
            {Arrival::Message, {reinterpret_cast<char*>(event.packet->data), event.packet->dataLength}});
        // ENet leaves a received packet to the receiver, who must free it, and only after its
        // bytes were read.
        enet_packet_destroy(event.packet);
    }
    void EventReceived(int, int, const std::string&) override { ++received; }

private:
    bool Open() override {
        ENetAddress server{0, uint16_t(port_)};
        enet_address_set_host_ip(&server, "127.0.0.1");
        peer_ = enet_host_connect(&machine_, &server, 2, 0);
        // Events of a shared socket name only the peer, so this pointer leads them back to their
        // guest. It holds as long as the guest stays at its address.
        peer_->data = this;
        return true;
    }
    // The peer belongs to the shared socket, and goes with it.
    void Close() override {}
    bool Send(std::string_view bytes, bool reliable) override {
        const auto flag = reliable ? ENET_PACKET_FLAG_RELIABLE : 0;
        // Reliable messages take channel 0 and the others channel 1, so a position never waits
        // behind news that must be sent again. This only queues the packet; flushing or servicing
        // the socket sends it.
        return enet_peer_send(peer_, reliable ? 0 : 1, enet_packet_create(bytes.data(), bytes.size(), flag)) == 0;
    }
    bool Receive(Arrival& arrival) override {
        if (arrivals_.empty()) return false;
        arrival = std::move(arrivals_.front());
        arrivals_.pop_front();
        return true;
    }

    ENetHost& machine_;
    const int port_;
    ENetPeer* peer_ = nullptr;
    std::deque<Arrival> arrivals_;
};

class CrowdedServer {
public:
    CrowdedServer() {
        for (int i = 0; i < 2 * kRooms; ++i) {
            if (i % kPlayersOnMachine == 0) {
                ENetAddress address{0, 0};
                enet_address_set_host_ip(&address, Join("127.0.1.", machines_.size() + 1).c_str());
                machines_.emplace_back(enet_host_create(&address, kPlayersOnMachine, 2, 0, 0), enet_host_destroy);
            }
            guests_.emplace_back(*machines_.back(), server_.Port()).Connect();
        }
        Until([](const Guest& guest) { return guest.IsReady(); });
        // Even guests open a room named after their number, and the next odd one joins it: guest 7
        // goes to room "6". All rooms must exist before anybody joins.
        for (size_t i = 0; i < guests_.size(); i += 2) guests_[i].CreateRoom(std::to_string(i), {});
        Until([](const Guest& guest) { return guest.IsReady(); });
        for (size_t i = 0; i < guests_.size(); i += 2) guests_[i + 1].JoinRoom(std::to_string(i));
        Until([](const Guest& guest) { return guest.Members().size() == 2; });
    }

    // Each player sends what a frame has to say.
    void Frame(int frame) {
        const std::string positions(kPositions, 'p'), news(kNews, 'n');
        for (size_t i = 0; i < guests_.size(); ++i) {
            guests_[i].Raise(1, positions, NetworkService::To::Others, false);
            if (frame % kFramesBetweenNews == 0) guests_[i].Raise(1, news, NetworkService::To::Others, true);
            if (i % kPlayersOnMachine == 0) Serve(); // frames of different players don't begin together
        }
        // The last stop in the loop is at guest 496, so this one takes what guests 497 to 499
        // sent.
        Serve();
        Deliver();
    }
    double Busy() const { return busy_; }
    double Received() const {
        double sum = 0;
        for (const Guest& guest : guests_) sum += guest.received;
        return sum;
    }

private:
    void Serve() {
        // The guests' packets leave before the clock starts, so that sending them isn't charged to
        // the server.
        for (const Host& machine : machines_) enet_host_flush(machine.get());
        const double start = ThreadMilliseconds();
        server_.Serve(0);
        busy_ += ThreadMilliseconds() - start;
    }
    void Deliver() {
        ENetEvent event;
        for (const Host& machine : machines_)
            while (enet_host_service(machine.get(), &event, 0) > 0) static_cast<Guest*>(event.peer->data)->Take(event);
        for (Guest& guest : guests_) guest.Deliver();
    }
    // Server and guests run only when they are called, so waiting means turning both by hand.
    // After 20 seconds it throws instead of hanging.
    void Until(bool (*condition)(const Guest&)) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        while (!std::ranges::all_of(guests_, condition)) {
            if (std::chrono::steady_clock::now() > end) throw GameError("The players don't get into their rooms");
            Serve();
            Deliver();
        }
    }

    udp::Server server_{0, "127.0.0.1"};
    std::vector<Host> machines_;
    // A deque, because adding a guest must not move the others: their peers point to them.
    // Declared after the sockets, the guests are destroyed before them.
    std::deque<Guest> guests_; // two by two in a room
    double busy_ = 0;          // milliseconds that the server took
};
}

// What a second of 250 full fights costs the server. At 1000 ms it has no time left.
static void RoomServerWith500Players(benchmark::State& state) {
    CrowdedServer crowd;
    double seconds = 0;
    // Connecting and joining cost the server time too, which is left out.
    const double before = crowd.Busy();
    for (auto _ : state) {
        for (int frame = 0; frame < kFramesPerSecond; ++frame) crowd.Frame(frame);
        ++seconds;
    }
    // One second makes 2 * 250 * (60 + 10) = 35000 events, as each one goes to a single partner.
    // Positions may get lost, so 1% may be missing.
    const double sent = seconds * 2 * kRooms * (kFramesPerSecond + kFramesPerSecond / kFramesBetweenNews);
    if (crowd.Received() < 0.99 * sent)
        state.SkipWithError(Join(crowd.Received(), " of ", sent, " events arrived").c_str());
    state.counters["milliseconds"] = (crowd.Busy() - before) / seconds;
}
BENCHMARK(RoomServerWith500Players);
