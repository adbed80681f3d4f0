#pragma once
#include "engine/objects/ref.h"

#include <vector>

// The numbers are those that the game's lists of controllers use.
enum class ControllerType { Keyboard = 0, Mouse = 1, Joystick = 2, Custom = 20 };

// One thing on a device that can be pushed: a key, a button, a trigger, an axis of a stick.
struct InputElement {
    // Triggers and sticks act as buttons from here on; the way back is longer, or a shaky finger would press twice.
    static constexpr float kPressed = 0.5f, kReleased = 0.35f;

    float pushed = 0; // the device's current value
    float tapped = 0; // the last push since the frame began: even if it is over, it counts for one frame
    float raw = 0;    // in this frame: -1 to 1, or 0 to 1 for what has no middle
    float value = 0;  // `raw`, rescaled to start from 0 at the edge of a stick's dead zone
    float before = 0; // the raw value in the frame before

    void Push(float amount);
};

// An input device, real or virtual: the controls on a touch screen are a custom controller. A Ref to an unplugged
// controller becomes empty.
//
// Joysticks are all numbered alike, whatever their maker: axes 0 and 1 are the left stick, 2 and 3 the right one,
// 4 and 5 the triggers, 6 and 7 the D-pad; buttons 0 to 13 are A, B, X, Y, both shoulders, Back, Start, both stick
// buttons, then D-pad up, right, down, left.
class Controller final : public Thing {
public:
    const ControllerType type;
    const int id; // unique among the controllers of a type
    const std::string name;
    const std::string hardwareName;
    bool isBack = false; // it had been unplugged, and is in the same hands again

    float Axis(int number) const;
    bool IsHeld(int button) const;
    bool WasPressed(int button) const;
    void Rumble(float left, float right); // both motors, 0 to 1, until told otherwise

    // For virtual devices: sets how far an element is pushed, until it is set again.
    void Set(std::string_view element, float amount);

    // For the engine.
    std::vector<InputElement> elements; // one for each name in ElementNames(type)
    int device = -1;                    // the system's own number for a joystick
    std::string serial;                 // tells a joystick from others of its make, if anything does

    Controller(ControllerType type_, int id_, std::string name_, std::string hardwareName_);
    void BeginFrame();
    bool IsInUse() const;      // an axis was moved or a button pressed, in this frame
    bool IsAnyPressed() const; // a button, in this frame
};

// The elements of each kind of controller, axes first, as bindings name them.
const std::vector<std::string>& ElementNames(ControllerType type);
int AxisCount(ControllerType type);
int FindElement(ControllerType type, std::string_view name); // -1: there is none
