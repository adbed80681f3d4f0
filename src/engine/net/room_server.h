#pragma once
#include "engine/net/network.h"

// Keeps the list of rooms and passes events between their members. It is independent of the transport and trusts no
// message: malformed or forbidden ones are dropped, and a player who floods it is disconnected.
class RoomServer {
public:
    // `send` gets a message for a player; `drop` ends the connection of one; `doubt` ends it if he doesn't answer soon.
    RoomServer(std::function<void(int player, std::string_view bytes, bool reliable)> send,
               std::function<void(int player)> drop, std::function<void(int player)> doubt);
    ~RoomServer();

    void Connected(int player, uint32_t address); // any number that the same household always has
    void Disconnected(int player, bool onPurpose);
    void Received(int player, std::string_view bytes, bool reliable);
    void Advance(double now); // call regularly, with the time in seconds

private:
    struct Rooms;
    std::unique_ptr<Rooms> rooms_;
};
