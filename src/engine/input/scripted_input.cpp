/*
 * Feeds made-up keyboard, mouse, wheel and finger events into SDL's queue and plugs in a virtual
 * gamepad. The functions of Hands each build an SDL_Event and push it, turning points counted from
 * the bottom into SDL's count from the top. Mouse buttons carry the position left by the last
 * MoveMouse, so move first and press afterwards. A ScriptedPad sets the state of a virtual
 * joystick instead, and hears of rumble through a callback.
 */
#include "engine/input/scripted_input.h"

#include "engine/input/controller.h"
#include "engine/log.h"
#include "engine/render/renderer.h"

#include <SDL.h>

namespace {
Vec2 mouse; // from the top left, as the system counts

// With a height of 720, a y of 80 becomes 640.
Vec2 FromTop(Vec2 point) {
    return {point.x, float(Renderer::Height()) - point.y};
}
}

void Hands::SetKey(Key key, bool isDown) {
    SDL_Event event{.type = Uint32(isDown ? SDL_KEYDOWN : SDL_KEYUP)};
    event.key.state = isDown ? SDL_PRESSED : SDL_RELEASED;
    // The cast works only as long as the values of Key are SDL scancodes.
    event.key.keysym.scancode = static_cast<SDL_Scancode>(key);
    event.key.keysym.sym = SDL_GetKeyFromScancode(event.key.keysym.scancode);
    SDL_PushEvent(&event);
}

// Types one letter after the other, as keyboards do. In UTF-8 a letter may go on for several bytes.
void Hands::Type(const std::string& text) {
    // Bytes of the form 10xxxxxx continue a letter. So "é" (C3 A9) goes out as one event of two
    // bytes, not as two broken halves.
    const auto goesOnAt = [&](size_t place) { return place < text.size() && (text[place] & 0xC0) == 0x80; };
    SDL_Event event{.type = SDL_TEXTINPUT};
    size_t from = 0;
    while (from < text.size()) {
        size_t end = from + 1;
        while (goesOnAt(end)) ++end;
        const std::string letter = text.substr(from, end - from);
        SDL_strlcpy(event.text.text, letter.c_str(), sizeof event.text.text);
        SDL_PushEvent(&event);
        from = end;
    }
}

void Hands::MoveMouse(Vec2 screenPoint) {
    mouse = FromTop(screenPoint);
    SDL_Event event{.type = SDL_MOUSEMOTION};
    event.motion.x = int(mouse.x);
    event.motion.y = int(mouse.y);
    SDL_PushEvent(&event);
}

void Hands::SetMouse(int button, bool isDown) {
    // Indexed by `button` without a check, so it must be 0, 1 or 2.
    constexpr Uint8 kButtons[] = {SDL_BUTTON_LEFT, SDL_BUTTON_RIGHT, SDL_BUTTON_MIDDLE};
    SDL_Event event{.type = Uint32(isDown ? SDL_MOUSEBUTTONDOWN : SDL_MOUSEBUTTONUP)};
    event.button.button = kButtons[button];
    event.button.state = isDown ? SDL_PRESSED : SDL_RELEASED;
    event.button.x = int(mouse.x);
    event.button.y = int(mouse.y);
    SDL_PushEvent(&event);
}

void Hands::TurnWheel(float steps) {
    SDL_Event event{.type = SDL_MOUSEWHEEL};
    // The whole steps lose their fraction: 0.5 gives 0 here, and only preciseY keeps the half.
    event.wheel.y = int(steps);
    event.wheel.preciseY = steps;
    SDL_PushEvent(&event);
}

void Hands::Touch(int64_t finger, Finger step, Vec2 screenPoint) {
    // In the order of Finger, whose value is the index.
    constexpr Uint32 kTypes[] = {SDL_FINGERDOWN, SDL_FINGERMOTION, SDL_FINGERUP};
    SDL_Event event{.type = kTypes[int(step)]};
    event.tfinger.fingerId = finger;
    // SDL wants fingers as fractions of the window, not pixels: in 1280 x 720 the point 320, 180
    // becomes 0.25, 0.75.
    event.tfinger.x = screenPoint.x / float(Renderer::Width());
    event.tfinger.y = 1 - screenPoint.y / float(Renderer::Height());
    SDL_PushEvent(&event);
}

namespace {
// In the order in which the game numbers them: see ElementNames.
constexpr int kButtons[] = {
    SDL_CONTROLLER_BUTTON_A,
    SDL_CONTROLLER_BUTTON_B,
    SDL_CONTROLLER_BUTTON_X,
    SDL_CONTROLLER_BUTTON_Y,
    SDL_CONTROLLER_BUTTON_LEFTSHOULDER,
    SDL_CONTROLLER_BUTTON_RIGHTSHOULDER,
    SDL_CONTROLLER_BUTTON_BACK,
    SDL_CONTROLLER_BUTTON_START,
    SDL_CONTROLLER_BUTTON_LEFTSTICK,
    SDL_CONTROLLER_BUTTON_RIGHTSTICK,
    SDL_CONTROLLER_BUTTON_DPAD_UP,
    SDL_CONTROLLER_BUTTON_DPAD_RIGHT,
    SDL_CONTROLLER_BUTTON_DPAD_DOWN,
    SDL_CONTROLLER_BUTTON_DPAD_LEFT,
};

// The system counts triggers from -1, and sticks downward.
float AsSystemCounts(int axis, float amount) {
    const bool isTrigger = axis >= SDL_CONTROLLER_AXIS_TRIGGERLEFT;
    const bool isVertical = axis == SDL_CONTROLLER_AXIS_LEFTY || axis == SDL_CONTROLLER_AXIS_RIGHTY;
    // A released trigger (0) becomes -1, a half pulled one 0, a full one 1.
    if (isTrigger) return amount * 2 - 1;
    return isVertical ? -amount : amount;
}
}

// Lives on the heap, so the pointer given to SDL as userdata stays valid for the rumble callback.
struct ScriptedPad::Device {
    SDL_JoystickID id = -1;
    SDL_Joystick* joystick = nullptr;
    Vec2 rumble;
};

// Plugs in a pad that the system takes for a real one.
ScriptedPad::ScriptedPad(const std::string& name) : device_(std::make_unique<Device>()) {
    SDL_VirtualJoystickDesc pad{};
    pad.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION;
    pad.type = SDL_JOYSTICK_TYPE_GAMECONTROLLER;
    pad.naxes = SDL_CONTROLLER_AXIS_MAX;
    // The D-pad's right has the highest number in kButtons, so one more makes room for all of
    // them.
    pad.nbuttons = SDL_CONTROLLER_BUTTON_DPAD_RIGHT + 1;
    pad.name = name.c_str();
    pad.userdata = device_.get();
    pad.Rumble = [](void* device, Uint16 low, Uint16 high) {
        static_cast<Device*>(device)->rumble = Vec2{float(low), float(high)} / 0xffff;
        return 0;
    };
    // A negative index means failure. It leaves the joystick null, so that one check covers both
    // attaching and opening.
    int index = SDL_JoystickAttachVirtualEx(&pad);
    device_->joystick = index < 0 ? nullptr : SDL_JoystickOpen(index);
    if (!device_->joystick) throw GameError(Join("no scripted pad: ", SDL_GetError()));
    device_->id = SDL_JoystickInstanceID(device_->joystick);
    for (const char* trigger : {"Left Trigger", "Right Trigger"}) Set(trigger, 0); // the system has them half pulled
}

ScriptedPad::~ScriptedPad() {
    // Looks the pad up by its instance ID, because device indices shift when other pads come or
    // go.
    for (int i = 0; i < SDL_NumJoysticks(); ++i)
        if (SDL_JoystickGetDeviceInstanceID(i) == device_->id) SDL_JoystickDetachVirtual(i);
    SDL_JoystickClose(device_->joystick);
}

// Pushes a button or an axis, by its name. The D-pad has four buttons for that: for the system it is no axis.
void ScriptedPad::Set(std::string_view element, float amount) {
    const int index = FindElement(ControllerType::Joystick, element); // the axes come first
    // Negative for axes and for unknown names, whose index is negative too; those end in the throw
    // below.
    const int button = index - AxisCount(ControllerType::Joystick);
    const bool isAxis = index >= 0 && index <= SDL_CONTROLLER_AXIS_TRIGGERRIGHT;
    if (button >= 0)
        SDL_JoystickSetVirtualButton(device_->joystick, kButtons[button], amount > 0);
    else if (isAxis)
        SDL_JoystickSetVirtualAxis(device_->joystick, index, Sint16(AsSystemCounts(index, amount) * 32767));
    else
        throw GameError(Join("a pad has no ", element));
}

Vec2 ScriptedPad::Rumble() const {
    return device_->rumble;
}
