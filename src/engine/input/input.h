#pragma once
#include "engine/input/input_player.h"
#include "engine/input/keys.h"
#include "engine/math.h"

#include <nlohmann/json_fwd.hpp>

#include <optional>

enum class InputKind { KeyboardAndMouse, Pad, Touch };

struct Touch {
    int64_t finger = 0;
    Vec2 position, start; // screen pixels, y up
    bool began = false;   // in this frame
    bool ended = false;   // in this frame: the last one in which it is listed
};

// All player input. The results do not change within a frame.
namespace Input {
const std::vector<InputAction>& Actions();
const InputAction* Find(ActionKey action); // null when there is none

InputPlayer& Player(int index); // 0 is the first hero's, 1 the second's
std::vector<Ref<InputPlayer>> Players();

std::vector<Ref<Controller>> Controllers();
std::vector<Ref<Controller>> Controllers(ControllerType type);
Ref<Controller> LastActive(); // of all players
InputKind LastKind();
// Returns the controller that the touch controls feed. It belongs to the first player at first.
Controller& TouchControls();

bool IsHeld(Key key);
bool WasPressed(Key key);
bool IsAnyKeyHeld();          // keys and mouse buttons
bool IsMouseHeld(int button); // 0 left, 1 right, 2 middle
bool WasMousePressed(int button);
bool WasMouseReleased(int button);

// Where the mouse or the last finger points, in screen pixels from the bottom left; pressed by either.
Vec2 Pointer();
bool WasPointerPressed();
bool WasAnythingPressed(); // a key, a button, the mouse or a finger
Vec2 Scroll();             // steps of the wheel in this frame, up is positive
const std::vector<Touch>& Touches();
const std::string& TypedText(); // in this frame, UTF-8; backspace comes as \b, return as \n
void SetTyping(bool isOn);      // where text is asked for; an input method would keep the letter keys to itself in play

// For rebinding controls: the element that was pressed in this frame.
struct PressedElement {
    Ref<Controller> controller;
    std::string element;
};
std::optional<PressedElement> FindPressedElement();

// For the engine. Start reads the table of actions from the content, if it is there.
void Start();
void Stop();
void BeginFrame();
void SetActions(const nlohmann::json& table);
const std::vector<ControlMap>& StandardMaps();
}
