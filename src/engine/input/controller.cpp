#include "engine/input/controller.h"

#include "engine/log.h"
#include "engine/math.h"

#include <SDL.h>

namespace {
constexpr float kStickRest = 0.2f; // worn sticks come to rest this far from the middle

constexpr int kKeys = 256;
constexpr int kNoAxes = 0, kPadAxes = 8, kTouchAxes = 4;
enum PadAxis : size_t { kLeftStickX, kLeftStickY, kRightStickX, kRightStickY, kLeftTrigger, kRightTrigger };

std::vector<std::string> KeyNames() {
    std::vector<std::string> names;
    for (int i = 0; i < kKeys; ++i) names.push_back(SDL_GetScancodeName(static_cast<SDL_Scancode>(i)));
    names[SDL_SCANCODE_NONUSBACKSLASH] = "Beside Left Shift"; // many keyboards have one key more there
    return names;
}

// The dead zone is round, so that a diagonal is as easy as a straight push.
void ApplyDeadZone(InputElement& x, InputElement& y) {
    const float length = std::min(Vec2{x.raw, y.raw}.Length(), 1.f);
    if (length <= kStickRest) {
        x.raw = y.raw = 0;
        x.value = y.value = 0;
        return;
    }
    const float grownLength = (length - kStickRest) / (1 - kStickRest); // from 0 at the edge of the dead zone
    const float growth = grownLength / length;
    x.value = x.raw * growth;
    y.value = y.raw * growth;
}

// Fingers rest on triggers, so less than a press is nothing.
void IgnoreRestingFinger(InputElement& trigger) {
    const float rest = trigger.before > 0 ? InputElement::kReleased : InputElement::kPressed;
    if (trigger.raw <= rest) trigger.raw = trigger.value = 0;
}
}

// Returns the names of all that can be pushed on a kind of device, axes first. Content and stored buttons use them.
const std::vector<std::string>& ElementNames(ControllerType type) {
    static const std::vector<std::string> keyboard = KeyNames();
    static const std::vector<std::string> mouse = {
        "Left Mouse Button", "Right Mouse Button", "Mouse Button 3",   "Mouse Button 4",
        "Mouse Button 5",    "Mouse Wheel Up",     "Mouse Wheel Down",
    };
    static const std::vector<std::string> joystick = {
        "Left Stick X",
        "Left Stick Y",
        "Right Stick X",
        "Right Stick Y",
        "Left Trigger",
        "Right Trigger",
        "D-Pad X",
        "D-Pad Y",
        "A",
        "B",
        "X",
        "Y",
        "Left Shoulder",
        "Right Shoulder",
        "Back",
        "Start",
        "Left Stick Button",
        "Right Stick Button",
        "D-Pad Up",
        "D-Pad Right",
        "D-Pad Down",
        "D-Pad Left",
    };
    static const std::vector<std::string> touch = {
        "Horizontal", "Vertical", "AimX", "AimY", "LB", "RB", "A", "B", "X", "Y", "Map", "Pause", "SwapWeapon",
    };
    switch (type) {
    case ControllerType::Keyboard: return keyboard;
    case ControllerType::Mouse: return mouse;
    case ControllerType::Joystick: return joystick;
    case ControllerType::Custom: break;
    }
    return touch;
}

int AxisCount(ControllerType type) {
    return type == ControllerType::Joystick ? kPadAxes : type == ControllerType::Custom ? kTouchAxes : kNoAxes;
}

int FindElement(ControllerType type, std::string_view name) {
    const std::vector<std::string>& names = ElementNames(type);
    auto found = std::find(names.begin(), names.end(), name);
    return name.empty() || found == names.end() ? -1 : int(found - names.begin());
}

void InputElement::Push(float amount) {
    pushed = amount;
    if (amount != 0) tapped = amount;
}

Controller::Controller(ControllerType type_, int id_, std::string name_, std::string hardwareName_)
    : type(type_), id(id_), name(std::move(name_)), hardwareName(std::move(hardwareName_)),
      elements(ElementNames(type_).size()) {}

float Controller::Axis(int number) const {
    return number >= 0 && number < AxisCount(type) ? elements[size_t(number)].raw : 0;
}

bool Controller::IsHeld(int button) const {
    size_t element = size_t(button + AxisCount(type));
    return button >= 0 && element < elements.size() && elements[element].raw > 0;
}

bool Controller::WasPressed(int button) const {
    return IsHeld(button) && elements[size_t(button + AxisCount(type))].before <= 0;
}

// Lets both motors of a pad run until they get another level.
void Controller::Rumble(float left, float right) {
    if (type != ControllerType::Joystick) return;
    constexpr Uint32 kLongest = 0xffff; // milliseconds, the most there are
    const auto strengthOf = [](float level) { return Uint16(level > 0 ? std::min(level, 1.f) * 0xffff : 0); };
    if (SDL_GameController* pad = SDL_GameControllerFromInstanceID(device))
        SDL_GameControllerRumble(pad, strengthOf(left), strengthOf(right), kLongest);
}

void Controller::Set(std::string_view element, float amount) {
    if (int index = FindElement(type, element); index >= 0)
        elements[size_t(index)].Push(amount);
    else if (FirstTime(Join("element ", element)))
        LogWarning(name, " has no element \"", element, "\"");
}

// Turns what has come from the device since the last frame into this frame's values.
void Controller::BeginFrame() {
    for (InputElement& element : elements) {
        element.before = element.raw;
        element.raw = element.pushed != 0 ? element.pushed : element.tapped; // a tap that is over counts for one frame
        element.value = element.raw;
        element.tapped = 0;
    }
    if (type != ControllerType::Joystick) return;
    ApplyDeadZone(elements[kLeftStickX], elements[kLeftStickY]);
    ApplyDeadZone(elements[kRightStickX], elements[kRightStickY]);
    IgnoreRestingFinger(elements[kLeftTrigger]);
    IgnoreRestingFinger(elements[kRightTrigger]);
}

bool Controller::IsInUse() const {
    constexpr float kClearPush = 0.3f;
    const auto isMoved = [](const InputElement& axis) {
        return std::abs(axis.raw) > kClearPush && axis.raw != axis.before;
    };
    const std::span axes(elements.data(), size_t(AxisCount(type))); // they come before the buttons
    return std::ranges::any_of(axes, isMoved) || IsAnyPressed();
}

bool Controller::IsAnyPressed() const {
    const auto isPressed = [](const InputElement& button) { return button.raw > 0 && button.before <= 0; };
    return std::any_of(elements.begin() + AxisCount(type), elements.end(), isPressed);
}
