#pragma once
#include "engine/math.h"

#include <map>
#include <string_view>

// A player's buttons. What is not held anew before a frame is let go, so nothing stays down by mistake.
class Controls {
public:
    explicit Controls(int player = 0) : player_(player) {} // the first has keys and mouse, the second a pad
    void PassTo(int player);
    int Player() const { return player_; }

    void Hold(std::string_view action, float amount = 1) { wanted_[action] = amount; } // a literal: the name is kept
    // As a person hits a button again and again: down for one frame in so many seconds of real time.
    void Tap(std::string_view action, float every = 0.4f, float amount = 1);
    // Keeps a button down, but for one frame in so many seconds: some guns, and each jump, want a press of their own.
    void PressAnew(std::string_view action, float every = 0.3f);
    bool IsTapping(std::string_view action) const; // again and again, until just now
    void AimAt(Vec2 from, Vec2 target);            // both are places in the room
    void Drop();                                   // everything that was held for this frame
    void Send();

private:
    int player_;
    std::map<std::string_view, float> wanted_;
    std::map<std::string_view, double> lastTaps_;
};
