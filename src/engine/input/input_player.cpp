#include "engine/input/input_player.h"

#include "engine/data/fields.h"
#include "engine/data/preferences.h"
#include "engine/input/input.h"
#include "engine/log.h"

#include <SDL.h>
#include <nlohmann/json.hpp>

namespace {
const char* DeviceName(ControllerType type) {
    switch (type) {
    case ControllerType::Keyboard: return "Keyboard";
    case ControllerType::Mouse: return "Mouse";
    case ControllerType::Joystick: return "Pad";
    case ControllerType::Custom: break;
    }
    return "Touch";
}

// The strongest push to each side counts; left and right together are 0.
struct Sum {
    float most = 0, least = 0;
    void Add(float amount) {
        most = std::max(most, amount);
        least = std::min(least, amount);
    }
    float Total() const { return most + least; }
};

float Contribution(const ElementMap& map, float amount) {
    if (map.axisKind == AxisKind::Split) amount = std::max(0.f, map.element.back() == '-' ? -amount : amount);
    return map.pole == Pole::Negative ? -amount : amount;
}

// What all devices of a player do for one action.
struct DevicePushes {
    Sum raw, value;
};

// Adds what a device pushes now to the sums of the actions for which its buttons stand.
void AddPushes(const Controller& controller, const ControlMap& map, std::vector<DevicePushes>& pushes) {
    for (const ElementMap& binding : map.elements) {
        const InputElement& element = controller.elements[size_t(binding.elementId)];
        if (element.raw == 0) continue;
        DevicePushes& ofAction = pushes[size_t(binding.action)];
        ofAction.raw.Add(Contribution(binding, element.raw));
        ofAction.value.Add(Contribution(binding, element.value));
    }
}

// Something that a pushed button does. One button may have several of these.
struct PushedBinding {
    const Controller* controller;
    int element, action;
    bool IsOfSameButton(const PushedBinding& other) const {
        return controller == other.controller && element == other.element;
    }
};

std::vector<PushedBinding> FindPushed(const std::vector<Ref<Controller>>& devices,
                                      const std::vector<ControlMap>& maps) {
    std::vector<PushedBinding> pushed;
    for (const Ref<Controller>& controller : devices)
        for (const ControlMap& map : maps) {
            if (!controller || controller->type != map.type) continue;
            for (const ElementMap& binding : map.elements)
                if (controller->elements[size_t(binding.elementId)].raw != 0)
                    pushed.push_back({controller.Get(), binding.elementId, binding.action});
        }
    return pushed;
}

std::string PrintedOnKey(const ElementMap& key) {
    const std::string printed = SDL_GetKeyName(SDL_GetKeyFromScancode(static_cast<SDL_Scancode>(key.elementId)));
    // Without a window the system doesn't know the keyboard's layout.
    return printed.empty() ? key.element : printed;
}

bool IsForMenus(const ElementMap& binding) {
    return Input::Actions()[size_t(binding.action)].isForMenus;
}

// Returns a binding that does the same with another button.
ElementMap WithButton(const ElementMap& binding, const ElementMap& button) {
    ElementMap moved = button;
    moved.action = binding.action;
    moved.pole = binding.pole;
    return moved;
}

// Lets two buttons of a device change places, with all that they do.
void SwapButtons(const std::vector<ElementMap*>& bindings, const ElementMap& one, const ElementMap& other) {
    for (ElementMap* binding : bindings)
        if (binding->element == other.element)
            *binding = WithButton(*binding, one);
        else if (binding->element == one.element)
            *binding = WithButton(*binding, other);
}

// Texts show an action's first button, so a new one comes before the others.
void AddInFront(ControlMap& map, const ElementMap& binding) {
    map.elements.insert(map.elements.begin(), binding);
}

// Removes what a button does, in menus or in play, and returns that. `like` is an action of the side that is meant.
std::vector<ElementMap> FreeButton(ControlMap& map, const std::string& button, const ElementMap& like) {
    const auto isMeant = [&](const ElementMap& binding) {
        return binding.element == button && IsForMenus(binding) == IsForMenus(like);
    };
    std::vector<ElementMap> removed;
    std::ranges::copy_if(map.elements, std::back_inserter(removed), isMeant);
    std::erase_if(map.elements, isMeant);
    return removed;
}

// Gives an action a button of another device instead of its old one. Actions that had that button get the old one.
void MoveToOtherDevice(ControlMap& oldMap, const ElementMap& old, ControlMap& newMap, const ElementMap& chosen) {
    std::erase_if(oldMap.elements, [&](const ElementMap& binding) {
        return binding.action == old.action && binding.element == old.element;
    });
    for (const ElementMap& displaced : FreeButton(newMap, chosen.element, old))
        AddInFront(oldMap, WithButton(displaced, old));
    AddInFront(newMap, WithButton(old, chosen));
}

// Returns the buttons of `bindings` that are also in `others`.
std::vector<std::string> SharedButtons(const std::vector<ElementMap>& bindings, const std::vector<ElementMap>& others) {
    std::vector<std::string> shared;
    for (const ElementMap& binding : bindings)
        if (std::ranges::count(others, binding.element, &ElementMap::element) > 0) shared.push_back(binding.element);
    return shared;
}

void RemoveButtons(ControlMap& map, ActionKey action, const std::vector<std::string>& buttons) {
    std::erase_if(map.elements, [&](const ElementMap& binding) {
        return binding.action == action.index && std::ranges::count(buttons, binding.element) > 0;
    });
}

Json ButtonsOf(const ControlMap& map, size_t action) {
    Json buttons = Json::array();
    for (const ElementMap& binding : map.elements)
        if (size_t(binding.action) == action) buttons.push_back(binding.Text());
    return buttons;
}

// Adds the buttons of each action that has others than usual, by the action's name.
void AddChanges(const ControlMap& standard, const ControlMap& own, Json& changes) {
    for (size_t action = 0; action < Input::Actions().size(); ++action) {
        const Json buttons = ButtonsOf(own, action);
        if (buttons != ButtonsOf(standard, action)) changes[Input::Actions()[action].name] = buttons;
    }
}

// Reads the buttons of an action as ButtonsOf wrote them, without those that don't exist.
std::vector<ElementMap> ReadButtons(const Json& buttons, int action, ControllerType type) {
    std::vector<ElementMap> found;
    for (const Json& button : buttons) {
        ElementMap binding{.action = action};
        const bool exists = button.is_string() && ElementMap::Parse(button.get<std::string>(), type, binding);
        if (exists) found.push_back(binding);
    }
    return found;
}

// Reads what AddChanges has stored. A text that can't be read changes nothing.
Json ReadChanges(const std::string& stored) {
    const Json changes = Json::parse(stored, /*cb=*/nullptr, /*allow_exceptions=*/false);
    return changes.is_object() ? changes : Json::object();
}

// Gives the actions of a standard map the buttons that AddChanges has stored.
void ApplyChanges(const Json& changes, ControlMap& map) {
    for (int action = 0; action < int(Input::Actions().size()); ++action) {
        const Json buttons = changes.value(Input::Actions()[size_t(action)].name, Json());
        if (!buttons.is_array()) continue;
        const std::vector<ElementMap> chosen = ReadButtons(buttons, action, map.type);
        const bool existsNone = chosen.empty() && !buttons.empty();
        if (existsNone) continue; // the action keeps its usual ones
        std::erase_if(map.elements, [&](const ElementMap& binding) { return binding.action == action; });
        map.elements.insert(map.elements.end(), chosen.begin(), chosen.end());
    }
}

// Cuts off the side of an axis, as in "Left Stick X +". A name that ends like that itself stays whole.
std::string_view WithoutSide(std::string_view element, ControllerType type) {
    const bool isWholeName = FindElement(type, element) >= 0;
    const bool namesSide = !isWholeName && (element.ends_with(" -") || element.ends_with(" +"));
    return namesSide ? element.substr(0, element.size() - 2) : element;
}

AxisKind AxisKindOf(ControllerType type, int elementId, bool isOneSide) {
    if (isOneSide) return AxisKind::Split;
    const bool isAxis = elementId < AxisCount(type); // a device's axes come before its buttons
    return isAxis ? AxisKind::Normal : AxisKind::None;
}

// Gives an action its standard buttons back, without those that are needed elsewhere.
void AddStandardButtons(ControlMap& map, ActionKey action, const std::vector<std::string>& except) {
    const auto standard = std::ranges::find(Input::StandardMaps(), map.type, &ControlMap::type);
    for (const ElementMap& binding : standard->elements)
        if (binding.action == action.index && std::ranges::count(except, binding.element) == 0)
            map.elements.push_back(binding);
}

std::vector<ElementMap> FindBindings(const std::vector<ControlMap>& maps, ActionKey action, ControllerType type) {
    std::vector<ElementMap> found;
    for (const ControlMap& map : maps)
        for (const ElementMap& binding : map.elements)
            if (map.type == type && binding.action == action.index) found.push_back(binding);
    return found;
}

// Lets the buttons that two actions share on a device do only `first`. If the other one would be left without a button,
// it keeps them, and `first` gets its standard buttons back. `map` is the one of `maps` that changes.
void TakeApart(const std::vector<ControlMap>& maps, ControlMap& map, ActionKey first, ActionKey other) {
    const std::vector<ElementMap> buttonsOfOther = FindBindings(maps, other, map.type);
    const std::vector<std::string> shared = SharedButtons(buttonsOfOther, FindBindings(maps, first, map.type));
    const bool otherHasOnlyShared = !shared.empty() && shared.size() == buttonsOfOther.size();
    if (otherHasOnlyShared) {
        RemoveButtons(map, first, shared);
        AddStandardButtons(map, first, shared);
    } else {
        RemoveButtons(map, other, shared);
    }
}

// Returns the maps changed so that no button does `first` and also one of the `others`.
std::vector<ControlMap> SetApartInMaps(std::vector<ControlMap> maps, ActionKey first,
                                       std::initializer_list<ActionKey> others) {
    for (ControlMap& map : maps)
        for (const ActionKey other : others) TakeApart(maps, map, first, other);
    return maps;
}
}

// Reads which button does an action, as "Space", "-Left Shift" or "Left Stick X +". A sign in front is the pole of the
// action, and without one `map` keeps its own. Returns whether the device has that button; else `map` is of no use.
bool ElementMap::Parse(std::string_view text, ControllerType type, ElementMap& map) {
    const bool namesPole = text.size() > 1 && (text[0] == '-' || text[0] == '+');
    if (namesPole) map.pole = text[0] == '-' ? Pole::Negative : Pole::Positive;
    map.element = namesPole ? text.substr(1) : text;
    const std::string_view wholeElement = WithoutSide(map.element, type);
    map.elementId = FindElement(type, wholeElement);
    if (map.elementId < 0) return false;

    map.axisKind = AxisKindOf(type, map.elementId, /*isOneSide=*/wholeElement != map.element);
    if (type == ControllerType::Keyboard) map.keyName = PrintedOnKey(map);
    return true;
}

std::string ElementMap::Text() const {
    return (pole == Pole::Negative ? "-" : "+") + element;
}

InputPlayer::InputPlayer(int id_) : id(id_), name(Join("Player ", id_ + 1)) {}

const InputPlayer::State& InputPlayer::StateOf(ActionKey action) const {
    static const State never;
    return action.index >= 0 && size_t(action.index) < states_.size() ? states_[size_t(action.index)] : never;
}
bool InputPlayer::IsHeld(ActionKey action) const {
    return StateOf(action).held;
}
bool InputPlayer::WasPressed(ActionKey action) const {
    return StateOf(action).held && !StateOf(action).wasHeld;
}
bool InputPlayer::WasReleased(ActionKey action) const {
    return !StateOf(action).held && StateOf(action).wasHeld;
}
float InputPlayer::Axis(ActionKey action) const {
    return StateOf(action).value;
}
float InputPlayer::RawAxis(ActionKey action) const {
    return StateOf(action).raw;
}
float InputPlayer::PreviousAxis(ActionKey action) const {
    return StateOf(action).previous;
}
bool InputPlayer::IsAnyHeld() const {
    for (size_t i = 0; i < states_.size(); ++i)
        if (states_[i].held && !Input::Actions()[i].isAxis) return true;
    return false;
}
bool InputPlayer::WasAnyPressed() const {
    for (size_t i = 0; i < states_.size(); ++i)
        if (states_[i].held && !states_[i].wasHeld && !Input::Actions()[i].isAxis) return true;
    return false;
}
void InputPlayer::Push(ActionKey action, float amount) {
    if (action.index >= 0 && size_t(action.index) < states_.size()) states_[size_t(action.index)].script.Push(amount);
}

// Takes over how far an action is pushed in this frame. An axis counts as held only on its positive side.
void InputPlayer::State::BeginFrame(float rawOfDevices, float valueOfDevices) {
    previous = value;
    wasHeld = held;
    TakePush(rawOfDevices, valueOfDevices);
    held = raw > (wasHeld ? InputElement::kReleased : InputElement::kPressed);
}

// What a script pushes counts instead of the player's devices.
void InputPlayer::State::TakePush(float rawOfDevices, float valueOfDevices) {
    const bool isLetGo = rawOfDevices == 0;
    if (isLetGo) mustRelease = false;
    const float scripted = script.pushed != 0 ? script.pushed : script.tapped; // a tap counts for one frame
    script.tapped = 0;
    if (scripted != 0) {
        raw = value = scripted;
    } else if (mustRelease) {
        raw = value = 0;
    } else {
        raw = rawOfDevices;
        value = valueOfDevices;
    }
}

// Reads what the player does in this frame, with all of his devices.
void InputPlayer::BeginFrame() {
    std::erase_if(controllers_, [](const auto& controller) { return !controller; });
    std::erase_if(used_, [this](const auto& controller) { return !controller || !Has(controller); });

    static std::vector<DevicePushes> pushes; // one for each action; kept, so that a frame allocates nothing
    pushes.assign(states_.size(), {});
    for (const ControlMap& map : MapsInUse())
        for (const Ref<Controller>& controller : controllers_)
            if (controller->type == map.type) AddPushes(*controller, map, pushes);

    for (size_t action = 0; action < states_.size(); ++action)
        states_[action].BeginFrame(pushes[action].raw.Total(), pushes[action].value.Total());
}

std::vector<Ref<Controller>> InputPlayer::Controllers(ControllerType type) const {
    std::vector<Ref<Controller>> found;
    for (const Ref<Controller>& controller : controllers_)
        if (controller && controller->type == type) found.push_back(controller);
    return found;
}
bool InputPlayer::Has(const Ref<Controller>& controller) const {
    return controller && std::find(controllers_.begin(), controllers_.end(), controller) != controllers_.end();
}
bool InputPlayer::Has(ControllerType type) const {
    return std::any_of(controllers_.begin(), controllers_.end(),
                       [&](const Ref<Controller>& controller) { return controller && controller->type == type; });
}
void InputPlayer::SetHas(ControllerType type, bool has) {
    for (const Ref<Controller>& controller : Input::Controllers(type)) has ? Add(controller) : Remove(controller);
}
void InputPlayer::Add(const Ref<Controller>& controller, bool takeFromOthers) {
    if (takeFromOthers)
        for (const Ref<InputPlayer>& player : Input::Players())
            if (player != this) player->Remove(controller);
    if (controller && !Has(controller)) controllers_.push_back(controller);
}
void InputPlayer::Remove(const Ref<Controller>& controller) {
    std::erase(controllers_, controller);
}
void InputPlayer::AwaitRelease() {
    for (size_t i = 0; i < states_.size(); ++i) AwaitRelease(i);
}
// A button that is pushed now counts only once it has been let go. Axes go on as they are.
void InputPlayer::AwaitRelease(size_t action) {
    State& state = states_[action];
    if (Input::Actions()[action].isAxis) return;
    state.mustRelease = true;
    state.held = state.wasHeld = false;
}

// A button may do several things. If it is pushed for one of these actions, the others must not happen next.
void InputPlayer::AwaitReleaseOf(std::initializer_list<ActionKey> keys) {
    const std::vector<PushedBinding> pushed = FindPushed(controllers_, MapsInUse());
    for (const PushedBinding& asked : pushed) {
        const bool isOfKeys = std::ranges::count(keys, asked.action, &ActionKey::index) > 0;
        if (!isOfKeys) continue;
        for (const PushedBinding& each : pushed)
            if (each.IsOfSameButton(asked)) AwaitRelease(size_t(each.action));
    }
}

void InputPlayer::MarkUsed(const Ref<Controller>& controller) {
    if (!Has(controller)) return;
    std::erase(used_, controller);
    used_.push_back(controller);
}
Ref<Controller> InputPlayer::LastActive() const {
    for (const Ref<Controller>& controller : std::views::reverse(used_))
        if (Has(controller)) return controller;
    return {};
}
Ref<Controller> InputPlayer::LastActive(ControllerType type) const {
    for (const Ref<Controller>& controller : std::views::reverse(used_))
        if (Has(controller) && controller->type == type) return controller;
    return {};
}

std::vector<ControlMap> InputPlayer::Maps(ControllerType type) const {
    std::vector<ControlMap> found;
    for (const ControlMap& map : maps_)
        if (map.type == type) found.push_back(map);
    return found;
}
void InputPlayer::AddMap(ControlMap map) {
    RemoveMap(map.type, map.id);
    maps_.push_back(std::move(map));
}
void InputPlayer::RemoveMap(ControllerType type, int mapId) {
    std::erase_if(maps_, [&](const ControlMap& map) { return map.type == type && map.id == mapId; });
}

std::vector<ElementMap> InputPlayer::ElementMaps(ActionKey action, ControllerType type) const {
    return FindBindings(MapsInUse(), action, type);
}

// Gives an action another button of the same device. Returns false when that has none of this name.
bool InputPlayer::Rebind(ControllerType type, const ElementMap& old, std::string_view element) {
    ElementMap chosen = old;
    if (!ElementMap::Parse(element, type, chosen)) return false;
    if (type == ControllerType::Joystick) NotePadChange(chosen); // first: it also notes how the buttons were before
    Exchange(type, old, chosen);
    StoreBindings(type);
    return true;
}

// Called before a change of a pad's buttons. While one player has all devices, the pad in his hands may be that of a
// friend, who joins later and then gets the buttons that were set with it: see TakeButtonsOf.
void InputPlayer::NotePadChange(const ElementMap& chosen) {
    const bool hasAllDevices = std::ranges::all_of(
        Input::Players(), [this](const auto& player) { return player == this || player->Controllers().empty(); });
    if (!hasAllDevices) return;
    const bool isFirstChange = padChanges_.empty();
    if (isFirstChange) buttonsBefore_ = PadButtons(); // which he gets back then
    padChanges_.push_back({LastActive(ControllerType::Joystick), chosen});
}

// Returns the bindings of a device that are for menus like this one, or for play like this one.
std::vector<ElementMap*> InputPlayer::BindingsBeside(const ElementMap& binding, ControllerType type) {
    std::vector<ElementMap*> found;
    for (ControlMap& map : maps_)
        for (ElementMap& each : map.elements)
            if (map.type == type && IsForMenus(each) == IsForMenus(binding)) found.push_back(&each);
    return found;
}

// Gives an action the chosen button instead of its old one. If the chosen one does something already, the two buttons
// change places, so that nothing is left without one.
void InputPlayer::Exchange(ControllerType type, const ElementMap& old, const ElementMap& chosen) {
    const std::vector<ElementMap*> bindings = BindingsBeside(old, type);
    const bool isChosenFree = std::ranges::count(bindings, chosen.element, &ElementMap::element) == 0;
    if (!isChosenFree) return SwapButtons(bindings, old, chosen);

    for (ElementMap* binding : bindings) {
        const bool isOld =
            binding->action == old.action && binding->pole == old.pole && binding->element == old.element;
        if (isOld) *binding = WithButton(*binding, chosen);
    }
}

// Gives an action another button, also from the keyboard to the mouse or back.
bool InputPlayer::Rebind(ControllerType oldType, const ElementMap& old, ControllerType type, std::string_view element) {
    if (type == oldType) return Rebind(type, old, element);
    const auto oldMap = std::ranges::find(maps_, oldType, &ControlMap::type);
    const auto newMap = std::ranges::find(maps_, type, &ControlMap::type);
    if (oldMap == maps_.end() || newMap == maps_.end()) return false;
    ElementMap chosen;
    if (!ElementMap::Parse(element, type, chosen)) return false;
    MoveToOtherDevice(*oldMap, old, *newMap, chosen);
    StoreBindings(oldType);
    StoreBindings(type);
    return true;
}

// For windows that listen to `first` beside the `others`: no button does both until this is called without others.
void InputPlayer::SetApart(ActionKey first, std::initializer_list<ActionKey> others) {
    mapsApart_.clear(); // the usual buttons count again, and tell the next line what those pushed now can do
    AwaitReleaseOf({first});
    if (others.size() > 0) mapsApart_ = SetApartInMaps(maps_, first, others);
    ++timesRebound; // texts show other buttons now
}

std::vector<ElementMap>& InputPlayer::PadButtons() {
    return std::ranges::find(maps_, ControllerType::Joystick, &ControlMap::type)->elements;
}

// Called when a friend joins with a pad that was in the hands of `former` until now. Afterwards each of them has the
// buttons that were set with his own pad.
void InputPlayer::TakeButtonsOf(const Ref<Controller>& pad, InputPlayer& former) {
    std::vector<PadChange> withPad, withOthers;
    for (const PadChange& change : former.padChanges_)
        if (change.pad == pad)
            withPad.push_back(change);
        else
            withOthers.push_back(change);
    former.padChanges_.clear(); // they were noted for this moment only
    if (!pad || withPad.empty()) return;

    for (const PadChange& change : withPad) Repeat(change);
    // Who has no pad left keeps all buttons: he may have set them for himself.
    const bool hasAnotherPad = former.Has(ControllerType::Joystick);
    if (hasAnotherPad) former.KeepOnly(withOthers);

    StoreBindings(ControllerType::Joystick);
    former.StoreBindings(ControllerType::Joystick);
}

// Gives the player the pad buttons that he had before all noted changes, and repeats only these ones.
void InputPlayer::KeepOnly(const std::vector<PadChange>& changes) {
    PadButtons() = buttonsBefore_;
    for (const PadChange& change : changes) Repeat(change);
}

// Makes a change here that was made by another player, or before. The action may have another button here than there.
void InputPlayer::Repeat(const PadChange& change) {
    const auto isChanged = [&](const ElementMap& it) {
        return it.action == change.chosen.action && it.pole == change.chosen.pole;
    };
    const auto found = std::ranges::find_if(PadButtons(), isChanged);
    if (found == PadButtons().end()) return;
    const ElementMap old = *found; // a copy, because Exchange writes to what was found
    Exchange(ControllerType::Joystick, old, change.chosen);
}

std::string InputPlayer::PreferenceKey(ControllerType type) const {
    return Join("Controls.", name, ".", DeviceName(type));
}

// Stores only what differs from the standard maps, so that actions added later come with their own keys.
void InputPlayer::StoreBindings(ControllerType type) {
    ++timesRebound;
    Json changes = Json::object();
    for (const ControlMap& map : maps_) {
        if (map.type != type) continue;
        const auto standard = std::ranges::find_if(
            Input::StandardMaps(), [&](const ControlMap& each) { return each.type == type && each.id == map.id; });
        if (standard != Input::StandardMaps().end()) AddChanges(*standard, map, changes);
    }
    Preferences::SetText(PreferenceKey(type), changes.dump());
    Preferences::Save();
}

// Gives the player the standard buttons, and then those that he has changed.
void InputPlayer::LoadMaps() {
    states_.assign(Input::Actions().size(), {});
    maps_.clear();
    for (ControlMap map : Input::StandardMaps()) {
        const bool comesLater = map.type == ControllerType::Custom && id != 0; // with the touch controls
        if (comesLater) continue;
        ApplyChanges(ReadChanges(Preferences::GetText(PreferenceKey(map.type), "{}")), map);
        maps_.push_back(std::move(map));
    }
}

// Gives the player the standard buttons back, and forgets what he has changed.
void InputPlayer::ResetBindings() {
    ++timesRebound;
    padChanges_.clear();
    for (ControlMap& map : maps_) {
        for (const ControlMap& standard : Input::StandardMaps())
            if (standard.type == map.type && standard.id == map.id) map.elements = standard.elements;
        Preferences::Remove(PreferenceKey(map.type));
    }
    Preferences::Save();
}
