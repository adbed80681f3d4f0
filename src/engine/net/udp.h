#pragma once
#include "engine/net/network.h"

// Players and the room server over UDP.
namespace udp {
constexpr int kUsualPort = 27415;

std::shared_ptr<NetworkService> MakeService(std::string host, int port);

class Server {
public:
    // Port 0 takes any free one. Throws when the port can't be had.
    Server(int port, bool onlyThisMachine);
    ~Server();
    int Port() const;
    void Serve(int milliseconds); // waits at most so long for the first message

private:
    struct Host;
    std::unique_ptr<Host> host_;
};
}
