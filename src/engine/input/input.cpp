#include "engine/input/input.h"

#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "engine/engine.h"
#include "engine/input/touch_controls.h"
#include "engine/log.h"
#include "engine/render/renderer.h"
#include "engine/time.h"

#include <SDL.h>
#include <filesystem>
#include <nlohmann/json.hpp>

static_assert(int(Key::Z) == SDL_SCANCODE_Z && int(Key::Digit0) == SDL_SCANCODE_0 &&
              int(Key::Space) == SDL_SCANCODE_SPACE);
static_assert(int(Key::Slash) == SDL_SCANCODE_SLASH && int(Key::F12) == SDL_SCANCODE_F12 &&
              int(Key::Up) == SDL_SCANCODE_UP);
static_assert(int(Key::LeftAlt) == SDL_SCANCODE_LALT && int(Key::RightAlt) == SDL_SCANCODE_RALT);

namespace {
constexpr float kFlick = 0.15f;  // seconds between two of its notches at most
constexpr float kMouseWakes = 5; // pixels in a frame: a nudged table doesn't take over from the pad

std::vector<InputAction> actions;
std::unordered_map<std::string, int> actionsByName;
std::unordered_map<int, int> actionsById;
std::vector<ControlMap> standardMaps;

std::vector<std::unique_ptr<InputPlayer>> players;
std::vector<std::unique_ptr<Controller>> controllers; // keyboard, mouse, touch controls, then joysticks
std::vector<std::unique_ptr<Controller>> pulledOut;   // until the end of the frame: somebody may be reading them
Ref<Controller> lastActive;
InputKind lastKind = InputKind::KeyboardAndMouse;
int nextJoystick = 0;

// A pad that comes back, after a change of batteries, goes to whom it belonged.
struct FormerPad {
    std::string hardware, serial;
    std::vector<int> players;
};
std::vector<FormerPad> formerPads;

struct PointerState {
    Vec2 position, moved, inWindow;
    bool held = false, tapped = false, now = false, before = false;
};
PointerState pointer;
Vec2 scroll;
float wheelRested = 1; // seconds
std::vector<Touch> touches;
std::string typedText;

Controller& Keyboard() {
    return *controllers.at(0);
}
Controller& Mouse() {
    return *controllers.at(1);
}
Controller* Joystick(int device) {
    for (const auto& controller : controllers)
        if (controller->type == ControllerType::Joystick && controller->device == device) return controller.get();
    return nullptr;
}

// Windows count from the top left, and in points that need not be pixels.
Vec2 ToScreen(uint32_t window, float x, float y) {
    int width = Renderer::Width(), height = Renderer::Height();
    if (SDL_Window* source = SDL_GetWindowFromID(window)) SDL_GetWindowSize(source, &width, &height);
    return {x * float(Renderer::Width()) / float(width),
            (float(height) - y) * float(Renderer::Height()) / float(height)};
}

// The game shows a button by its maker's name, which it looks for in the name of the pad.
std::string PadName(SDL_GameController* pad, const std::string& hardware) {
    switch (SDL_GameControllerGetType(pad)) {
    case SDL_CONTROLLER_TYPE_PS3:
    case SDL_CONTROLLER_TYPE_PS4: return "DualShock";
    case SDL_CONTROLLER_TYPE_PS5: return "DualSense";
    case SDL_CONTROLLER_TYPE_NINTENDO_SWITCH_PRO:
    case SDL_CONTROLLER_TYPE_NINTENDO_SWITCH_JOYCON_PAIR: return "Nintendo Switch Pro Controller";
    default: return hardware;
    }
}

// Tells a pad from others of its make, also after it was unplugged. SDL knows the serial number only of pads that it
// reads without the system's driver. Of the others Linux knows the radio address, or else the socket that they are in.
std::string SerialOf(SDL_GameController* pad) {
    if (const char* serial = SDL_GameControllerGetSerial(pad)) return serial;
    const char* path = SDL_GameControllerPath(pad); // "/dev/input/event7", and another number each time
    if (!path) return "";
    const std::string device = "/sys/class/input/" + std::filesystem::path(path).filename().string() + "/device/";
    const std::string address = ReadFile(device + "uniq").value_or("");
    return address.size() > 1 ? address : ReadFile(device + "phys").value_or(""); // an empty one is a line's end
}

// Returns the pad that was unplugged and has come back as this one: the very same, or else one of its make.
std::vector<FormerPad>::iterator FindFormer(const Controller& pad) {
    // Who put his pad on its cable has another one already, and waits for none.
    const auto hasAnother = [](int owner) { return players.at(size_t(owner))->Has(ControllerType::Joystick); };
    const auto isAwaited = [&](const FormerPad& former) {
        return former.hardware == pad.hardwareName && std::ranges::none_of(former.players, hasAnother);
    };
    const auto isTheSame = [&](const FormerPad& former) { return former.serial == pad.serial && isAwaited(former); };
    const auto same = std::ranges::find_if(formerPads, isTheSame);
    return same != formerPads.end() ? same : std::ranges::find_if(formerPads, isAwaited);
}

// A new pad is the first player's. Only whoever plays in a friend's game is the second one, and holds all devices here.
InputPlayer& OwnerOfNewPad() {
    const bool isClient = players[0]->Controllers().empty() && !players[1]->Controllers().empty();
    return *players[isClient ? 1 : 0];
}

// Gives a pad that was just plugged in to whoever had it before it was unplugged.
void GiveToItsPlayers(Controller& pad) {
    const auto former = FindFormer(pad);
    const bool isNew = former == formerPads.end();
    if (isNew) return OwnerOfNewPad().Add(pad);
    for (int owner : former->players) players.at(size_t(owner))->Add(pad);
    formerPads.erase(former);
    pad.isBack = true;
}

// A pad was plugged in, the one at this place in the system's list.
void PlugIn(int index) {
    // Without a window only the pads of scripts and tests count, not what happens to be connected to this machine.
    if (!Engine::Options().window && !SDL_JoystickIsVirtual(index)) return;
    const int device = SDL_JoystickGetDeviceInstanceID(index);
    const bool isKnown = Joystick(device) != nullptr;
    if (isKnown) return;
    SDL_GameController* pad = SDL_GameControllerOpen(index);
    if (!pad) return;

    const char* given = SDL_GameControllerName(pad);
    const std::string hardware = given ? given : "Gamepad";
    controllers.push_back(
        std::make_unique<Controller>(ControllerType::Joystick, nextJoystick, PadName(pad, hardware), hardware));
    ++nextJoystick;
    Controller& joystick = *controllers.back();
    joystick.device = device;
    joystick.serial = SerialOf(pad);
    GiveToItsPlayers(joystick);
    Log("Controller connected: ", hardware);
}

// A pad was unplugged. Whose it was is remembered, should it come back.
void PullOut(int device) {
    Controller* pad = Joystick(device);
    if (!pad) return;
    FormerPad former{pad->hardwareName, pad->serial, {}};
    for (const auto& player : players)
        if (player->Has(pad)) former.players.push_back(player->id);
    formerPads.push_back(former);
    Log("Controller disconnected: ", former.hardware);

    pad->Expire(); // all references to it become empty
    const auto place = std::ranges::find_if(controllers, [&](const auto& each) { return each.get() == pad; });
    pulledOut.push_back(std::move(*place));
    controllers.erase(place);
    SDL_GameControllerClose(SDL_GameControllerFromInstanceID(device));
}

// A stick or trigger was moved. The system numbers them like the game, but counts sticks downward.
void MoveStick(const SDL_ControllerAxisEvent& event) {
    Controller* pad = Joystick(event.which);
    if (!pad || event.axis > SDL_CONTROLLER_AXIS_TRIGGERRIGHT) return;
    bool isVertical = event.axis == SDL_CONTROLLER_AXIS_LEFTY || event.axis == SDL_CONTROLLER_AXIS_RIGHTY;
    float amount = std::max(float(event.value) / 32767, -1.f);
    pad->elements[event.axis].Push(isVertical ? -amount : amount);
}

// Returns the name of a pad's button, or nullptr for one that the game has no use for.
const char* PadButtonName(int button) {
    switch (button) {
    case SDL_CONTROLLER_BUTTON_A: return "A";
    case SDL_CONTROLLER_BUTTON_B: return "B";
    case SDL_CONTROLLER_BUTTON_X: return "X";
    case SDL_CONTROLLER_BUTTON_Y: return "Y";
    case SDL_CONTROLLER_BUTTON_LEFTSHOULDER: return "Left Shoulder";
    case SDL_CONTROLLER_BUTTON_RIGHTSHOULDER: return "Right Shoulder";
    case SDL_CONTROLLER_BUTTON_TOUCHPAD: // in the middle of some pads, where others have Back
    case SDL_CONTROLLER_BUTTON_BACK: return "Back";
    case SDL_CONTROLLER_BUTTON_START: return "Start";
    case SDL_CONTROLLER_BUTTON_LEFTSTICK: return "Left Stick Button";
    case SDL_CONTROLLER_BUTTON_RIGHTSTICK: return "Right Stick Button";
    case SDL_CONTROLLER_BUTTON_DPAD_UP: return "D-Pad Up";
    case SDL_CONTROLLER_BUTTON_DPAD_RIGHT: return "D-Pad Right";
    case SDL_CONTROLLER_BUTTON_DPAD_DOWN: return "D-Pad Down";
    case SDL_CONTROLLER_BUTTON_DPAD_LEFT: return "D-Pad Left";
    default: return nullptr;
    }
}

// A button of a pad was pressed or let go. Those of the D-pad also push its two axes.
void PressPad(const SDL_ControllerButtonEvent& event) {
    Controller* pad = Joystick(event.which);
    const char* name = PadButtonName(event.button);
    if (!pad || !name) return;
    pad->Set(name, event.state == SDL_PRESSED ? 1 : 0);

    const auto pushOf = [&](const char* button) {
        return pad->elements[size_t(FindElement(ControllerType::Joystick, button))].pushed;
    };
    pad->Set("D-Pad X", pushOf("D-Pad Right") - pushOf("D-Pad Left"));
    pad->Set("D-Pad Y", pushOf("D-Pad Up") - pushOf("D-Pad Down"));
}

// A key was pressed or let go. Letters come as typed text of their own, but Backspace and Enter only here.
void PressKey(const SDL_KeyboardEvent& event) {
    const bool isDown = event.state == SDL_PRESSED;
    const size_t key = event.keysym.scancode;
    if (isDown && key == SDL_SCANCODE_BACKSPACE) typedText += '\b';
    if (isDown && (key == SDL_SCANCODE_RETURN || key == SDL_SCANCODE_KP_ENTER)) typedText += '\n';
    if (!event.repeat && key < Keyboard().elements.size()) Keyboard().elements[key].Push(isDown ? 1 : 0);
}

void MovePointer(Vec2 position) {
    pointer.moved += position - pointer.position;
    pointer.position = position;
}
// A window that changes its size reports the mouse again. That is no move, and must not select what lies under it now.
void MoveMouse(const SDL_MouseMotionEvent& event) {
    const Vec2 inWindow{float(event.x), float(event.y)};
    if (pointer.inWindow == inWindow) return;
    pointer.inWindow = inWindow;
    MovePointer(ToScreen(event.windowID, inWindow.x, inWindow.y));
}
void PressPointer(bool isDown) {
    pointer.held = isDown;
    pointer.tapped |= isDown;
}

// A mouse button was pressed or let go.
void PressMouse(const SDL_MouseButtonEvent& event) {
    MovePointer(ToScreen(event.windowID, float(event.x), float(event.y)));
    const bool isDown = event.state == SDL_PRESSED;
    if (event.button == SDL_BUTTON_LEFT) PressPointer(isDown);

    // Places in ElementNames. The system counts from 1, and the middle button before the right one.
    constexpr size_t kElements[] = {0, 2, 1, 3, 4};
    const bool isKnown = event.button >= 1 && event.button <= std::size(kElements);
    if (isKnown) Mouse().elements[kElements[event.button - 1]].Push(isDown ? 1 : 0);
}

// The wheel acts as two buttons, which LetGoOfRestingWheel lets go again.
void TurnWheel(const SDL_MouseWheelEvent& event) {
    scroll += {event.preciseX, event.preciseY};
    if (event.y == 0) return;
    Mouse().Set("Mouse Wheel Up", event.y > 0 ? 1 : 0);
    Mouse().Set("Mouse Wheel Down", event.y < 0 ? 1 : 0);
    wheelRested = 0;
}

// Called in each frame. A flick turns the wheel by several notches and means one press, so that ends only when the
// wheel has rested for a moment.
void LetGoOfRestingWheel() {
    const bool isHeld = wheelRested <= kFlick;
    if (!isHeld) return;
    wheelRested += Time::UnscaledDelta();
    const bool isStillTurning = wheelRested <= kFlick;
    if (isStillTurning) return;
    Mouse().Set("Mouse Wheel Up", 0);
    Mouse().Set("Mouse Wheel Down", 0);
}

InputKind KindOf(const Controller& controller) {
    if (controller.type == ControllerType::Joystick) return InputKind::Pad;
    if (controller.type == ControllerType::Custom) return InputKind::Touch;
    return InputKind::KeyboardAndMouse;
}

// Remembers which device was used last, here and for the player who has it.
void MarkUsed(Controller& controller) {
    lastActive = controller;
    lastKind = KindOf(controller);
    for (const auto& player : players) player->MarkUsed(controller);
}

// A finger that is down has moved or was lifted.
void UpdateTouch(Touch& touch, Vec2 position, bool isLifted) {
    touch.position = position;
    touch.ended = isLifted;
    if (isLifted) PressPointer(/*isDown=*/false);
}

void BeginTouch(SDL_FingerID finger, Vec2 position) {
    touches.push_back({.finger = finger, .position = position, .start = position, .began = true});
    PressPointer(/*isDown=*/true);
}

// A finger came down, moved or was lifted. All fingers together also act as one pointer: it is where the last of them
// has moved, and the first that is lifted lets go of it.
void FollowFinger(const SDL_TouchFingerEvent& event) {
    const Vec2 position{event.x * float(Renderer::Width()), (1 - event.y) * float(Renderer::Height())};
    const auto touch = std::ranges::find_if(
        touches, [&](const Touch& known) { return known.finger == event.fingerId && !known.ended; });
    const bool isKnown = touch != touches.end();
    if (isKnown)
        UpdateTouch(*touch, position, /*isLifted=*/event.type == SDL_FINGERUP);
    else if (event.type == SDL_FINGERDOWN)
        BeginTouch(event.fingerId, position);
    MovePointer(position);
    MarkUsed(Input::TouchControls()); // also where nothing is to be pushed
}

// Lets go of the mouse, because another window will hear of its release.
void LoseFocus() {
    for (InputElement& button : Mouse().elements) button.Push(0);
    pointer.held = false;
    Engine::SetFocus(false);
}

void Handle(const SDL_Event& event) {
    switch (event.type) {
    case SDL_QUIT: return Engine::Quit();
    case SDL_WINDOWEVENT:
        if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) Engine::SetFocus(true);
        if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) LoseFocus();
        return;
    case SDL_KEYDOWN:
    case SDL_KEYUP: return PressKey(event.key);
    case SDL_TEXTINPUT: typedText += event.text.text; return;
    case SDL_MOUSEMOTION: return MoveMouse(event.motion);
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: return PressMouse(event.button);
    case SDL_MOUSEWHEEL: return TurnWheel(event.wheel);
    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP: return FollowFinger(event.tfinger);
    case SDL_CONTROLLERDEVICEADDED: return PlugIn(event.cdevice.which);
    case SDL_CONTROLLERDEVICEREMOVED: return PullOut(event.cdevice.which);
    case SDL_CONTROLLERAXISMOTION: return MoveStick(event.caxis);
    case SDL_CONTROLLERBUTTONDOWN:
    case SDL_CONTROLLERBUTTONUP: return PressPad(event.cbutton);
    default: return;
    }
}

// Ends what lasts for one frame only.
void ForgetLastFrame() {
    pulledOut.clear();
    typedText.clear();
    scroll = {};
    pointer.moved = {};
    std::erase_if(touches, [](const Touch& touch) { return touch.ended; });
    for (Touch& touch : touches) touch.began = false;
}

// Takes the new values of all devices, and notes which ones are in use.
void ReadControllers() {
    for (const auto& controller : controllers) {
        controller->BeginFrame();
        const bool isMovedMouse =
            controller->type == ControllerType::Mouse && touches.empty() && pointer.moved.Length() > kMouseWakes;
        if (controller->IsInUse() || isMovedMouse) MarkUsed(*controller);
    }
    // The one marked last counts. So a press is heard beside a stick that a friend moves.
    for (const auto& controller : controllers)
        if (controller->IsAnyPressed()) MarkUsed(*controller);
}

bool IsDown(const Controller& controller, size_t element) {
    return element < controller.elements.size() && controller.elements[element].raw > 0;
}
bool WasDown(const Controller& controller, size_t element) {
    return element < controller.elements.size() && controller.elements[element].before > 0;
}

// Adds the buttons that content gives an action to the standard maps.
void ReadBindings(const Json& action, int actionIndex) {
    constexpr std::pair<const char*, ControllerType> kDevices[] = {{"keyboard", ControllerType::Keyboard},
                                                                   {"mouse", ControllerType::Mouse},
                                                                   {"pad", ControllerType::Joystick},
                                                                   {"touch", ControllerType::Custom}};
    for (const auto& [device, type] : kDevices) {
        ControlMap& map = *std::ranges::find(standardMaps, type, &ControlMap::type);
        for (const Json& element : action.value(device, Json::array())) {
            ElementMap binding{.action = actionIndex};
            const bool isKnown = ElementMap::Parse(element.get<std::string>(), type, binding);
            if (isKnown)
                map.elements.push_back(binding);
            else
                LogError("actions: a ", device, " has no ", element);
        }
    }
}
}

static InputAction ReadAction(const std::string& name, const Json& entry, bool isForMenus) {
    InputAction action{.id = entry.at("id"), .name = name, .descriptiveName = entry.value("called", name)};
    action.positiveName = entry.value("plus", action.descriptiveName);
    action.negativeName = entry.value("minus", action.descriptiveName);
    action.isAxis = entry.value("axis", false);
    action.isForMenus = isForMenus;
    return action;
}

ActionKey::ActionKey(int id) {
    auto found = actionsById.find(id);
    index = found == actionsById.end() ? -1 : found->second;
    if (index < 0 && FirstTime(Join("action ", id))) LogWarning("There is no action number ", id);
}
ActionKey::ActionKey(std::string_view name) {
    thread_local std::string text; // keeps its memory: this runs many times a frame
    text = name;
    const auto found = actionsByName.find(text);
    index = found == actionsByName.end() ? -1 : found->second;
    if (index < 0 && FirstTime(Join("action ", name))) LogWarning("There is no action \"", name, "\"");
}

const std::vector<InputAction>& Input::Actions() {
    return actions;
}
const InputAction* Input::Find(ActionKey action) {
    return action.index < 0 ? nullptr : &actions[size_t(action.index)];
}
const std::vector<ControlMap>& Input::StandardMaps() {
    return standardMaps;
}

// Adds a group of actions, with the buttons that they have at first.
static void AddActions(const Json& group, bool isForMenus) {
    for (const auto& [name, entry] : group.items()) {
        const int index = int(actions.size());
        actions.push_back(ReadAction(name, entry, isForMenus));
        actionsByName[name] = index;
        actionsById[actions.back().id] = index;
        ReadBindings(entry, index);
    }
}

// Starts anew with these actions. They are listed in two groups: what is done in play, and in menus.
void Input::SetActions(const Json& table) {
    actions.clear();
    actionsByName.clear();
    actionsById.clear();
    standardMaps = {{0, ControllerType::Keyboard, {}},
                    {1, ControllerType::Mouse, {}},
                    {2, ControllerType::Joystick, {}},
                    {3, ControllerType::Custom, {}}};
    AddActions(table.value("play", Json::object()), /*isForMenus=*/false);
    AddActions(table.value("menus", Json::object()), /*isForMenus=*/true);
    for (const auto& player : players) player->LoadMaps(); // which refer to the actions
}

// Asks the system for what players do. Mouse and fingers must not be reported as each other: Input does that itself.
static void ConnectToSystem() {
    const bool hasWindow = Engine::Options().window;
    // A window that nobody sees never has the focus.
    SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, hasWindow ? "0" : "1");
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, hasWindow ? "0" : "1"); // a run that hangs can be ended from outside
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
    SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
    if (SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) != 0) LogWarning("No controllers: ", SDL_GetError());
}

// Begins with the devices that are always there, all with the first player. Pads are added as they report themselves.
void Input::Start() {
    ConnectToSystem();
    SetTyping(false); // it is on at first

    nextJoystick = 0;
    lastKind = InputKind::KeyboardAndMouse;
    pointer = {};
    controllers.push_back(std::make_unique<Controller>(ControllerType::Keyboard, 0, "Keyboard", "Keyboard"));
    controllers.push_back(std::make_unique<Controller>(ControllerType::Mouse, 0, "Mouse", "Mouse"));
    controllers.push_back(std::make_unique<Controller>(ControllerType::Custom, 0, "Touch controls", "Touch screen"));
    for (int i : {0, 1}) players.push_back(std::make_unique<InputPlayer>(i));
    for (const auto& controller : controllers) players[0]->Add(*controller);

    std::optional<Json> table;
    if (Bundles::Has("list", "actions")) table = Bundles::ReadJson("list", "actions");
    SetActions(table.value_or(Json::object()));
}

void Input::Stop() {
    std::vector<int> pads; // a list of their own, because PullOut takes them from `controllers`
    for (const auto& controller : controllers)
        if (controller->type == ControllerType::Joystick) pads.push_back(controller->device);
    for (int pad : pads) PullOut(pad);
    pulledOut.clear();
    players.clear();
    controllers.clear();
    formerPads.clear();
    touches.clear();
    typedText.clear();
    SDL_QuitSubSystem(SDL_INIT_GAMECONTROLLER);
}

// Reads all devices, then what the players do with them.
void Input::BeginFrame() {
    LetGoOfRestingWheel();
    ForgetLastFrame();
    for (SDL_Event event; SDL_PollEvent(&event);) Handle(event);

    pointer.before = pointer.now;
    pointer.now = pointer.held || pointer.tapped; // a short press counts for one frame, even if it is over
    pointer.tapped = false;
    TouchRegion::ReadAll(); // pushes the touch controls, which are read with the other controllers
    ReadControllers();
    for (const auto& player : players) player->BeginFrame();
}

InputPlayer& Input::Player(int index) {
    return *players.at(size_t(index));
}
std::vector<Ref<InputPlayer>> Input::Players() {
    std::vector<Ref<InputPlayer>> all;
    for (const auto& player : players) all.push_back(*player);
    return all;
}
std::vector<Ref<Controller>> Input::Controllers() {
    std::vector<Ref<Controller>> all;
    for (const auto& controller : controllers) all.push_back(*controller);
    return all;
}
std::vector<Ref<Controller>> Input::Controllers(ControllerType type) {
    std::vector<Ref<Controller>> found;
    for (const auto& controller : controllers)
        if (controller->type == type) found.push_back(*controller);
    return found;
}
Ref<Controller> Input::LastActive() {
    return lastActive;
}
InputKind Input::LastKind() {
    return lastKind;
}
Controller& Input::TouchControls() {
    return *controllers.at(2);
}

bool Input::IsHeld(Key key) {
    return IsDown(Keyboard(), Index(key));
}
bool Input::WasPressed(Key key) {
    return IsHeld(key) && !WasDown(Keyboard(), Index(key));
}
bool Input::IsAnyKeyHeld() {
    for (const Controller* controller : {&Keyboard(), &Mouse()})
        for (const InputElement& element : controller->elements)
            if (element.raw > 0) return true;
    return false;
}
bool Input::IsMouseHeld(int button) {
    return IsDown(Mouse(), size_t(button));
}
bool Input::WasMousePressed(int button) {
    return IsMouseHeld(button) && !WasDown(Mouse(), size_t(button));
}
bool Input::WasMouseReleased(int button) {
    return !IsMouseHeld(button) && WasDown(Mouse(), size_t(button));
}

Vec2 Input::Pointer() {
    return pointer.position;
}
bool Input::WasPointerPressed() {
    return pointer.now && !pointer.before;
}
bool Input::WasAnythingPressed() {
    return FindPressedElement() || WasPointerPressed() || Player(0).WasAnyPressed() || Player(1).WasAnyPressed();
}
Vec2 Input::Scroll() {
    return scroll;
}
const std::vector<Touch>& Input::Touches() {
    return touches;
}
const std::string& Input::TypedText() {
    return typedText;
}
void Input::SetTyping(bool isOn) {
    if (Engine::Options().window) isOn ? SDL_StartTextInput() : SDL_StopTextInput();
}

// Returns a button, trigger or side of an axis that has just been pushed, on any device.
std::optional<Input::PressedElement> Input::FindPressedElement() {
    constexpr float kClear = 0.5f;
    for (const auto& controller : controllers)
        for (size_t i = 0; i < controller->elements.size(); ++i) {
            const InputElement& element = controller->elements[i];
            const bool isNew = std::abs(element.raw) >= kClear && std::abs(element.before) < kClear;
            if (!isNew) continue;
            const std::string& name = ElementNames(controller->type)[i];
            if (name == "D-Pad X" || name == "D-Pad Y") continue; // its four buttons come too
            const bool isAxis = int(i) < AxisCount(controller->type);
            const bool hasSides = isAxis && !name.ends_with("Trigger");
            const char* side = element.raw < 0 ? " -" : " +";
            return PressedElement{*controller, hasSides ? name + side : name};
        }
    return std::nullopt;
}
