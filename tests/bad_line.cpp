/*
 * Relays UDP packets between players and a server on the loopback address, and delays or drops
 * them on the way. Serve does the work in its caller's thread: it waits, takes in what has
 * arrived, and sends on what is due. Keep decides a packet's fate on arrival and queues it for its
 * direction. Each player gets a socket of its own to the server, which tells the server's answers
 * apart.
 */
#include "bad_line.h"

#include <algorithm>
#include <arpa/inet.h>
#include <chrono>
#include <poll.h>
#include <sstream>
#include <stdexcept>
#include <unistd.h>
#include <vector>

namespace {
constexpr int kHeaders = 28; // bytes that UDP and IP add to each packet

double Seconds() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}
sockaddr_in ThisMachine(int port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(uint16_t(port));
    return address;
}
const sockaddr* Plain(const sockaddr_in& address) {
    return reinterpret_cast<const sockaddr*>(&address);
}
}

BadLine::BadLine(int port, int serverPort)
    : serverPort_(serverPort), socket_(socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)) {
    const sockaddr_in address = ThisMachine(port);
    if (bind(socket_, Plain(address), sizeof address) != 0)
        throw std::runtime_error("The bad line can't have port " + std::to_string(port));
}
BadLine::~BadLine() {
    close(socket_);
    for (const Player& player : players_) close(player.socket);
}

int BadLine::Port() const {
    sockaddr_in address{};
    socklen_t size = sizeof address;
    // Asks the system, because with port 0 it chose the number itself.
    getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
    return ntohs(address.sin_port);
}

void BadLine::Keep(Way& way, std::string packet) {
    const double now = Seconds();
    // Counted before the loss is decided, so the traffic includes packets that go no further.
    way.bytes[int(now)] += int(packet.size()) + kHeaders;
    if (isCut || int(chance_() % 100) < loss) return;
    const double due = now + (delay + int(chance_() % unsigned(jitter + 1))) / 1000.;
    // Never due before the packet ahead: if that one is due at 10.19 s and this one at 10.16, it
    // waits until 10.19. So Serve needs to look at the front only.
    way.packets.emplace_back(way.packets.empty() ? due : std::max(due, way.packets.back().first), std::move(packet));
}

void BadLine::Serve(int milliseconds) {
    std::vector<pollfd> sockets{{socket_, POLLIN, 0}};
    double next = Seconds() + milliseconds / 1000.;
    for (const Player& player : players_) {
        sockets.push_back({player.socket, POLLIN, 0});
        for (const Way* way : {&player.toServer, &player.toPlayer})
            if (!way->packets.empty()) next = std::min(next, way->packets.front().first);
    }
    // Rounds up, or poll would wake just before a packet is due: 2.5 ms left become int(3.4),
    // which is 3. Overdue packets give 0, so it returns at once.
    poll(sockets.data(), sockets.size(), std::max(0, int((next - Seconds()) * 1000 + 0.9)));

    char packet[65536];
    sockaddr_in from{};
    socklen_t size = sizeof from;
    // The sockets don't block: -1 ends the loop once nothing is left, while an empty packet has
    // length 0 and is passed on.
    for (ssize_t length;
         (length = recvfrom(socket_, packet, sizeof packet, 0, reinterpret_cast<sockaddr*>(&from), &size)) >= 0;) {
        auto player = std::ranges::find_if(players_, [&](const Player& each) {
            return each.address.sin_port == from.sin_port; // all are on this machine
        });
        if (player == players_.end()) {
            const int way = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
            const sockaddr_in server = ThisMachine(serverPort_);
            // Once connected, the socket takes packets from the server only, and send needs no
            // address.
            connect(way, Plain(server), sizeof server);
            player = players_.insert(player, Player{from, way});
        }
        Keep(player->toServer, {packet, size_t(length)});
        ++sent;
    }
    for (Player& player : players_) {
        for (ssize_t length; (length = recv(player.socket, packet, sizeof packet, 0)) >= 0;)
            Keep(player.toPlayer, {packet, size_t(length)});
        const auto deliver = [](Way& way, const auto& send) {
            for (; !way.packets.empty() && way.packets.front().first <= Seconds(); way.packets.pop_front())
                send(way.packets.front().second);
        };
        deliver(player.toServer, [&](const std::string& each) { send(player.socket, each.data(), each.size(), 0); });
        deliver(player.toPlayer, [&](const std::string& each) {
            sendto(socket_, each.data(), each.size(), 0, Plain(player.address), sizeof player.address);
        });
    }
}

std::string BadLine::DescribeTraffic() const {
    std::ostringstream text;
    text.precision(3);
    for (const Player& player : players_) {
        text << "player at port " << ntohs(player.address.sin_port);
        for (const auto& [name, way] : {std::pair("sent", &player.toServer), std::pair("got", &player.toPlayer)}) {
            double sum = 0, most = 0;
            // Averages over seconds with traffic, not over silent ones: 3000 bytes in one and 1000
            // in another give 2 kB/s, at most 3.
            for (const auto& [second, bytes] : way->bytes) sum += bytes, most = std::max(most, double(bytes));
            text << ", " << name << ' ' << sum / 1000 / double(std::max<size_t>(1, way->bytes.size()))
                 << " kB/s, at most " << most / 1000;
        }
        text << '\n';
    }
    return text.str();
}
