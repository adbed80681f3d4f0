#pragma once
#include "engine/math.h"

#include <map>
#include <string_view>

// The first player's keys and mouse. What is not held anew before a frame is let go, so nothing stays down by mistake.
class Controls {
public:
    void Hold(std::string_view action, float amount = 1) { wanted_[action] = amount; } // a literal: the name is kept
    // As a person hits a button again and again: down for one frame in so many seconds of real time.
    void Tap(std::string_view action, float every = 0.4f, float amount = 1);
    void AimAt(Vec2 from, Vec2 target); // with the mouse; both are places in the room
    void Send();

private:
    std::map<std::string_view, float> wanted_;
    std::map<std::string_view, double> lastTaps_;
};
