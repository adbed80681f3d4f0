#pragma once
#include "engine/net/network.h"

// Players and the room server over UDP.
namespace udp {
std::shared_ptr<NetworkService> MakeService(std::string host, int port);

class Server {
public:
    Server(int port, const std::string& address); // as RoomServerThread has them
    ~Server();
    int Port() const;
    void Serve(int milliseconds); // waits at most so long for the first message

private:
    struct Host;
    std::unique_ptr<Host> host_;
};
}
