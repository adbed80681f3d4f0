#pragma once
#include "engine/objects/ref.h"

#include <vector>

// The numbers are those that the game's lists of controllers use.
enum class ControllerType { Keyboard = 0, Mouse = 1, Joystick = 2, Custom = 20 };

// A device, or something that acts as one: the touch controls on the screen are a custom controller. A Ref to one that
// is pulled out turns empty.
//
// Joysticks are all numbered alike, whatever their maker: axes 0 and 1 are the left stick, 2 and 3 the right one,
// 4 and 5 the triggers, 6 and 7 the D-pad; buttons are A, B, X, Y, both shoulders, Back, Start, both stick buttons,
// then D-pad up, right, down, left.
class Controller final : public Thing {
public:
    const ControllerType type;
    const int id; // unique among controllers of one type
    const std::string name;
    const std::string hardwareName;

    float Axis(int number) const;
    bool IsHeld(int button) const;
    bool WasPressed(int button) const;    // in this frame
    void Rumble(float left, float right); // 0 to 1, until told otherwise

    // For what acts as a controller: how far one of its elements is pushed, until told otherwise. A push that ends
    // within the frame in which it began still counts for one frame.
    void Set(std::string_view element, float value);

    struct Element {
        std::string name;
        bool isAxis = false;
        float pushed = 0; // as the device says
        bool wasTapped = false;
        float now = 0, before = 0; // in this frame and the one before
    };
    std::vector<Element> elements; // axes first
    int axisCount = 0;
    uint32_t device = 0; // the system's own number for it

    Controller(ControllerType type_, int id_, std::string name_, std::string hardwareName_);
    Element* Find(std::string_view element);
    void Push(Element& element, float value);
};
