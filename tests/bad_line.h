#pragma once
#include <atomic>
#include <deque>
#include <map>
#include <netinet/in.h>
#include <random>
#include <string>

// Stands between players and a server on this machine, and does to their packets what a bad line would.
class BadLine {
public:
    BadLine(int port, int serverPort); // port 0 takes any free one
    ~BadLine();
    BadLine(const BadLine&) = delete;

    // These may change at any time.
    std::atomic<int> delay = 150, jitter = 40; // milliseconds each way; up to the second comes on top of the first
    std::atomic<int> loss = 5;                 // percent
    std::atomic<bool> isCut = false;           // while it is, nothing gets through

    std::atomic<int> sent = 0;           // packets of the players, also those that got lost
    int Port() const;                    // where players find it
    void Serve(int milliseconds);        // waits at most so long for something to do
    std::string DescribeTraffic() const; // of each player, as it is on the wire

private:
    struct Way {
        std::deque<std::pair<double, std::string>> packets; // by the time when they are due: none overtakes another
        std::map<int, int> bytes;                           // by second
    };
    struct Player {
        sockaddr_in address;
        int socket; // to the server, for which each is a player of its own
        Way toServer, toPlayer;
    };
    void Keep(Way& way, std::string packet);

    const int serverPort_;
    const int socket_;
    std::deque<Player> players_;
    std::mt19937 chance_{1};
};
