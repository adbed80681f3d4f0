/*
 * Gathers what a player wants to press during a frame, and passes it to the input in `Send`. Later
 * wishes for the same action replace earlier ones.
 */
#include "devtools/self_play/controls.h"

#include "engine/input/input.h"
#include "engine/input/scripted_input.h"
#include "engine/render/camera.h"
#include "engine/time.h"

void Controls::PassTo(int player) {
    if (player == player_) return;
    // The old player gets zeros for every action used so far, before the number changes.
    Drop();
    Send();
    player_ = player;
}

void Controls::Drop() {
    // The entries stay, at 0, so that `Send` still reports them as let go.
    for (auto& [action, amount] : wanted_) amount = 0;
}

void Controls::Tap(std::string_view action, float every, float amount) {
    double& last = lastTaps_[action];
    if (Time::Now() - last < every) return;
    last = Time::Now();
    Hold(action, amount);
}

void Controls::PressAnew(std::string_view action, float every) {
    // The order matters: when a tap is due, its 0 overwrites this hold for one frame.
    Hold(action);
    Tap(action, every, 0);
}

bool Controls::IsTapping(std::string_view action) const {
    constexpr double kLatest = 0.6; // seconds ago
    const auto last = lastTaps_.find(action);
    return last != lastTaps_.end() && Time::Now() - last->second < kLatest;
}

void Controls::AimAt(Vec2 from, Vec2 target) {
    constexpr float kAhead = 8; // units: the mouse stays on the screen
    const Vec2 way = target - from;
    if (player_ > 0) return Hold("AimX", way.Unit().x), Hold("AimY", way.Unit().y);
    // A target 20 units away puts the mouse 8 units from `from`, one 3 units away is hit exactly.
    Hands::MoveMouse(Camera::Main()->WorldToScreen(from + way.Unit() * std::min(way.Length(), kAhead)));
}

void Controls::Send() {
    for (auto& [action, amount] : wanted_) Input::Player(player_).Push(action, std::exchange(amount, 0));
}
