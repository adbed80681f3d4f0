#pragma once
#include "engine/net/network.h"

// Keeps the list of rooms and passes events between their members. It knows nothing of the way that messages take, and
// believes none of them: what is malformed or not allowed is dropped, and who sends far too much is cut off.
class RoomServer {
public:
    // `send` gets a message for a player; `drop` ends the connection of one.
    RoomServer(std::function<void(int player, std::string_view bytes, bool reliable)> send,
               std::function<void(int player)> drop);
    ~RoomServer();

    void Connected(int player);
    void Disconnected(int player, bool onPurpose);
    void Received(int player, std::string_view bytes, bool reliable);
    void Advance(double now); // seconds; now and then

    size_t RoomCount() const;

private:
    struct Rooms;
    std::unique_ptr<Rooms> rooms_;
};
