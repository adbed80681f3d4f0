/*
 * Connects network services to one room server by direct calls under a common lock. What a service
 * sends reaches the server at once, while the answers wait in the player's inbox until the service
 * receives them. A player without an inbox is no longer connected.
 */
#include "engine/net/memory_network.h"

#include "engine/net/room_server.h"

#include <deque>

struct MemoryNetwork::Lines {
    std::mutex lock;
    std::map<int, std::deque<std::string>> inboxes; // of the players who are connected
    std::vector<int> dropped;
    int last = 0;
    uint32_t lastAddress = 0;
    double now = 0;
    bool areLossy = false;
    RoomServer server{[this](int player, std::string_view bytes, bool reliable) {
                          // Only the way to the players is lossy: Send still passes unreliable
                          // messages to the server.
                          if (areLossy && !reliable) return;
                          if (auto inbox = inboxes.find(player); inbox != inboxes.end())
                              inbox->second.emplace_back(bytes);
                      },
                      [this](int player) { dropped.push_back(player); },
                      [](int) {}}; // everybody answers until he is cut off

    // The inbox goes first, so whatever the server still sends to this player is discarded.
    void End(int player, bool onPurpose) {
        inboxes.erase(player);
        server.Disconnected(player, onPurpose);
    }
    // Called once the server's own call has returned, as its callback only notes whom to drop.
    void EndDropped() {
        for (int player : std::exchange(dropped, {})) End(player, false);
    }
};

namespace {
class MemoryService final : public NetworkService {
public:
    explicit MemoryService(std::shared_ptr<MemoryNetwork::Lines> lines) : lines_(std::move(lines)) {}
    ~MemoryService() override { Close(); }

    void CutOff() { End(false); }

private:
    bool Open() override {
        std::lock_guard lock(lines_->lock);
        player_ = ++lines_->last;
        lines_->inboxes[player_];
        lines_->server.Connected(player_, address_);
        isNew_ = true;
        return true;
    }
    void Close() override {
        End(true);
        player_ = 0;
    }
    void End(bool onPurpose) {
        std::lock_guard lock(lines_->lock);
        if (player_) lines_->End(player_, onPurpose);
    }
    bool Send(std::string_view bytes, bool reliable) override {
        std::lock_guard lock(lines_->lock);
        if (!lines_->inboxes.contains(player_)) return false;
        lines_->server.Received(player_, bytes, reliable);
        lines_->EndDropped();
        return true;
    }
    bool Receive(Arrival& arrival) override {
        std::lock_guard lock(lines_->lock);
        if (!player_) return false;
        auto inbox = lines_->inboxes.find(player_);
        // Messages not yet received are lost with the inbox, and Closed comes once, as player_ is
        // 0 afterwards. A cut before the first Receive gives Closed without Opened, which
        // listeners get as NoAnswer.
        if (inbox == lines_->inboxes.end()) {
            arrival.kind = Arrival::Closed;
            player_ = 0;
            return true;
        }
        if (std::exchange(isNew_, false)) {
            arrival.kind = Arrival::Opened;
            return true;
        }
        if (inbox->second.empty()) return false;
        arrival = {Arrival::Message, std::move(inbox->second.front())};
        inbox->second.pop_front();
        return true;
    }

    std::shared_ptr<MemoryNetwork::Lines> lines_;
    // Stays the same when the service reconnects, unlike player_. Its initializer needs lines_ to
    // be declared first.
    const uint32_t address_ = ++lines_->lastAddress;
    int player_ = 0;
    bool isNew_ = false;
};
}

MemoryNetwork::MemoryNetwork() : lines_(std::make_shared<Lines>()) {}
MemoryNetwork::~MemoryNetwork() = default;

std::shared_ptr<NetworkService> MemoryNetwork::MakeService() {
    return std::make_shared<MemoryService>(lines_);
}
// Lets time pass for the server.
void MemoryNetwork::Pass(float seconds) {
    std::lock_guard lock(lines_->lock);
    // The server takes the total, not the step: two calls with 0.5 give it 0.5, then 1.
    lines_->now += double(seconds);
    lines_->server.Advance(lines_->now);
    lines_->EndDropped();
}
// The service must come from MakeService, as the cast is unchecked.
void MemoryNetwork::CutOff(NetworkService& service) {
    static_cast<MemoryService&>(service).CutOff();
}
void MemoryNetwork::LoseWhatMayGetLost() {
    lines_->areLossy = true;
}
