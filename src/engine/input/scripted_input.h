#pragma once
#include "engine/input/keys.h"
#include "engine/math.h"

#include <memory>
#include <string>
#include <string_view>

// Simulated input for tests and play scripts. It takes the same path as real input and acts from the next frame on. To
// press an action regardless of its binding, use InputPlayer::Push.
namespace Hands {
void SetKey(Key key, bool isDown);
void Type(const std::string& text);
void MoveMouse(Vec2 screenPoint);
void SetMouse(int button, bool isDown); // 0 left, 1 right, 2 middle
void TurnWheel(float steps);
enum class Finger { Down, Moves, Up };
void Touch(int64_t finger, Finger step, Vec2 screenPoint);
}

// A gamepad that is connected as long as this object lives.
class ScriptedPad {
public:
    explicit ScriptedPad(const std::string& name = "Scripted pad");
    ~ScriptedPad();
    void Set(std::string_view element, float amount); // named as in bindings; throws for what a pad doesn't have
    Vec2 Rumble() const;                              // both motors, 0 to 1

private:
    struct Device;
    std::unique_ptr<Device> device_;
};
