#pragma once
#include "engine/net/network.h"

// A room server within the program, for tests: same rules, no sockets, and time passes only when it is told to.
class MemoryNetwork {
public:
    MemoryNetwork();
    ~MemoryNetwork();

    std::shared_ptr<NetworkService> MakeService();
    void Pass(float seconds);
    void CutOff(NetworkService& service); // drops the connection without notice
    void LoseWhatMayGetLost();            // from now on

    struct Lines;

private:
    std::shared_ptr<Lines> lines_;
};
