#include "engine/input/input_player.h"

#include "engine/data/fields.h"
#include "engine/data/preferences.h"
#include "engine/input/input.h"
#include "engine/log.h"

#include <SDL.h>
#include <nlohmann/json.hpp>
#include <set>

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
}

bool ElementMap::Parse(std::string_view text, ControllerType type, ElementMap& map) {
    if (text.size() > 1 && (text[0] == '-' || text[0] == '+')) {
        map.pole = text[0] == '-' ? Pole::Negative : Pole::Positive;
        text.remove_prefix(1);
    }
    map.element = text;
    map.elementId = FindElement(type, text);
    map.axisKind = map.elementId >= 0 && map.elementId < AxisCount(type) ? AxisKind::Normal : AxisKind::None;
    if (map.elementId < 0 && (text.ends_with(" -") || text.ends_with(" +"))) {
        map.elementId = FindElement(type, text.substr(0, text.size() - 2));
        map.axisKind = AxisKind::Split;
    }
    if (type == ControllerType::Keyboard && map.elementId >= 0) {
        // Without a window the system doesn't know the keyboard's layout.
        map.keyName = SDL_GetKeyName(SDL_GetKeyFromScancode(static_cast<SDL_Scancode>(map.elementId)));
        if (map.keyName.empty()) map.keyName = map.element;
    }
    return map.elementId >= 0;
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
    if (action.index >= 0 && size_t(action.index) < states_.size()) states_[size_t(action.index)].pushed.Push(amount);
}

void InputPlayer::BeginFrame() {
    std::erase_if(controllers_, [](const auto& controller) { return !controller; });
    std::erase_if(used_, [this](const auto& controller) { return !controller || !Has(controller); });
    struct Sums {
        Sum raw, value;
    };
    static std::vector<Sums> sums; // kept, so that a frame allocates nothing
    sums.assign(states_.size(), {});
    for (const ControlMap& map : MapsInUse())
        for (const Ref<Controller>& controller : controllers_) {
            if (controller->type != map.type) continue;
            for (const ElementMap& binding : map.elements) {
                const InputElement& element = controller->elements[size_t(binding.elementId)];
                if (element.raw == 0) continue;
                sums[size_t(binding.action)].raw.Add(Contribution(binding, element.raw));
                sums[size_t(binding.action)].value.Add(Contribution(binding, element.value));
            }
        }
    for (size_t i = 0; i < states_.size(); ++i) {
        State& state = states_[i];
        float pushed = state.pushed.pushed != 0 ? state.pushed.pushed : state.pushed.tapped;
        state.pushed.tapped = 0;
        state.previous = state.value;
        state.mustRelease = state.mustRelease && sums[i].raw.Total() != 0;
        const bool counts = pushed == 0 && !state.mustRelease;
        state.raw = counts ? sums[i].raw.Total() : pushed;
        state.value = counts ? sums[i].value.Total() : pushed;
        state.wasHeld = state.held;
        state.held = state.raw > (state.held ? InputElement::kReleased : InputElement::kPressed);
    }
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
void InputPlayer::AwaitRelease(size_t action) {
    State& state = states_[action];
    if (!Input::Actions()[action].isAxis) state.mustRelease = true, state.held = state.wasHeld = false;
}
void InputPlayer::AwaitReleaseOf(std::initializer_list<ActionKey> keys) {
    const auto forEachPushed = [this](const auto& visit) {
        for (const Ref<Controller>& controller : controllers_)
            for (const ControlMap& map : MapsInUse())
                for (const ElementMap& binding : map.elements)
                    if (controller && controller->type == map.type &&
                        controller->elements[size_t(binding.elementId)].raw != 0)
                        visit(std::pair(controller.Get(), binding.elementId), binding.action);
    };
    std::set<std::pair<const Controller*, int>> shared;
    forEachPushed([&](const auto& button, int action) {
        if (std::ranges::count(keys, action, &ActionKey::index) > 0) shared.insert(button);
    });
    forEachPushed([&](const auto& button, int action) {
        if (shared.contains(button)) AwaitRelease(size_t(action));
    });
}
void InputPlayer::MarkUsed(const Ref<Controller>& controller) {
    if (!Has(controller)) return;
    std::erase(used_, controller);
    used_.push_back(controller);
}
Ref<Controller> InputPlayer::LastActive() const {
    for (size_t i = used_.size(); i-- > 0;)
        if (Has(used_[i])) return used_[i];
    return {};
}
Ref<Controller> InputPlayer::LastActive(ControllerType type) const {
    for (size_t i = used_.size(); i-- > 0;)
        if (Has(used_[i]) && used_[i]->type == type) return used_[i];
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
    std::vector<ElementMap> found;
    for (const ControlMap& map : MapsInUse())
        for (const ElementMap& binding : map.elements)
            if (map.type == type && binding.action == action.index) found.push_back(binding);
    return found;
}

bool InputPlayer::Rebind(ControllerType type, const ElementMap& old, std::string_view element) {
    ElementMap chosen = old;
    if (!ElementMap::Parse(element, type, chosen)) return false;
    const bool hasAllDevices = std::ranges::all_of(
        Input::Players(), [this](const auto& player) { return player == this || player->Controllers().empty(); });
    if (type == ControllerType::Joystick && hasAllDevices) {
        if (padChanges_.empty()) buttonsBefore_ = PadButtons();
        padChanges_.push_back({LastActive(type), chosen});
    }
    Exchange(type, old, chosen);
    StoreBindings(type);
    return true;
}

void InputPlayer::Exchange(ControllerType type, const ElementMap& old, const ElementMap& chosen) {
    const std::vector<InputAction>& table = Input::Actions();
    std::vector<ElementMap*> moving, displaced;
    for (ControlMap& map : maps_)
        if (map.type == type)
            for (ElementMap& binding : map.elements) {
                if (table[size_t(binding.action)].isForMenus != table[size_t(old.action)].isForMenus) continue;
                if (binding.element == chosen.element)
                    displaced.push_back(&binding);
                else if (binding.element == old.element)
                    moving.push_back(&binding);
            }
    // What shares the old button stays there, unless another action gets it.
    if (displaced.empty())
        std::erase_if(moving, [&](auto* it) { return it->action != old.action || it->pole != old.pole; });
    const auto give = [](const std::vector<ElementMap*>& bindings, const ElementMap& button) {
        for (ElementMap* binding : bindings) {
            ElementMap next = button;
            next.action = binding->action;
            next.pole = binding->pole;
            *binding = next;
        }
    };
    give(moving, chosen);
    give(displaced, old);
}

bool InputPlayer::Rebind(ControllerType oldType, const ElementMap& old, ControllerType type, std::string_view element) {
    if (type == oldType) return Rebind(type, old, element);
    const auto from = std::ranges::find(maps_, oldType, &ControlMap::type);
    const auto to = std::ranges::find(maps_, type, &ControlMap::type);
    ElementMap chosen;
    if (from == maps_.end() || to == maps_.end() || !ElementMap::Parse(element, type, chosen)) return false;
    const auto give = [](ControlMap& map, ElementMap binding, const ElementMap& owner) {
        binding.action = owner.action;
        binding.pole = owner.pole;
        map.elements.insert(map.elements.begin(), binding);
    };
    const std::vector<InputAction>& table = Input::Actions();
    std::erase_if(from->elements,
                  [&](const ElementMap& it) { return it.action == old.action && it.element == old.element; });
    std::erase_if(to->elements, [&](const ElementMap& it) {
        const bool hasChosen =
            it.element == chosen.element && table[size_t(it.action)].isForMenus == table[size_t(old.action)].isForMenus;
        if (hasChosen) give(*from, old, it);
        return hasChosen;
    });
    give(*to, chosen, old);
    StoreBindings(oldType);
    StoreBindings(type);
    return true;
}

void InputPlayer::SetApart(ActionKey first, std::initializer_list<ActionKey> others) {
    ++timesRebound;
    mapsApart_.clear();
    AwaitReleaseOf({first}); // what is pushed now must not do the other thing next
    if (others.size() == 0) return;
    mapsApart_ = maps_;
    for (ControlMap& map : mapsApart_)
        for (const ActionKey other : others) {
            const std::vector<ElementMap> firsts = ElementMaps(first, map.type), its = ElementMaps(other, map.type);
            const auto isShared = [&](const ElementMap& it) {
                return std::ranges::count(firsts, it.element, &ElementMap::element) > 0 &&
                       std::ranges::count(its, it.element, &ElementMap::element) > 0;
            };
            const bool isNeeded = !its.empty() && std::ranges::all_of(its, isShared);
            const int loser = isNeeded ? first.index : other.index;
            std::erase_if(map.elements, [&](const ElementMap& it) { return it.action == loser && isShared(it); });
            if (!isNeeded) continue;
            for (const ElementMap& it : std::ranges::find(Input::StandardMaps(), map.type, &ControlMap::type)->elements)
                if (it.action == first.index && !isShared(it)) map.elements.push_back(it);
        }
}

std::vector<ElementMap>& InputPlayer::PadButtons() {
    return std::ranges::find(maps_, ControllerType::Joystick, &ControlMap::type)->elements;
}

void InputPlayer::TakeButtonsOf(const Ref<Controller>& pad, InputPlayer& former) {
    const std::vector<PadChange> changes = std::exchange(former.padChanges_, {});
    if (!pad || !std::ranges::count(changes, pad, &PadChange::pad)) return;
    const bool hasAnother = former.Has(ControllerType::Joystick);
    if (hasAnother) former.PadButtons() = former.buttonsBefore_;
    for (const PadChange& change : changes) {
        if (change.pad == pad)
            Repeat(change);
        else if (hasAnother)
            former.Repeat(change);
    }
    for (InputPlayer* player : {this, &former}) player->StoreBindings(ControllerType::Joystick);
}

// The action may have another button here than where it was changed.
void InputPlayer::Repeat(const PadChange& change) {
    const auto isChanged = [&](const ElementMap& it) {
        return it.action == change.chosen.action && it.pole == change.chosen.pole;
    };
    const auto found = std::ranges::find_if(PadButtons(), isChanged);
    if (found != PadButtons().end()) Exchange(ControllerType::Joystick, ElementMap(*found), change.chosen);
}

std::string InputPlayer::PreferenceKey(ControllerType type) const {
    return Join("Controls.", name, ".", DeviceName(type));
}

// Stores only what differs from the table, so that actions added later come with their own keys.
void InputPlayer::StoreBindings(ControllerType type) {
    ++timesRebound;
    auto list = [](const ControlMap& map, size_t action) {
        Json elements = Json::array();
        for (const ElementMap& binding : map.elements)
            if (size_t(binding.action) == action) elements.push_back(binding.Text());
        return elements;
    };
    Json changes = Json::object();
    for (const ControlMap& map : maps_) {
        const auto standard = std::ranges::find_if(
            Input::StandardMaps(), [&](const ControlMap& each) { return each.type == type && each.id == map.id; });
        if (map.type != type || standard == Input::StandardMaps().end()) continue;
        for (size_t i = 0; i < Input::Actions().size(); ++i)
            if (Json own = list(map, i); own != list(*standard, i)) changes[Input::Actions()[i].name] = own;
    }
    Preferences::SetText(PreferenceKey(type), changes.dump());
    Preferences::Save();
}

void InputPlayer::LoadMaps() {
    states_.assign(Input::Actions().size(), {});
    maps_.clear();
    for (ControlMap map : Input::StandardMaps()) {
        if (map.type == ControllerType::Custom && id != 0)
            continue; // comes with the touch controls when they are given
        Json changes = Json::parse(Preferences::GetText(PreferenceKey(map.type), "{}"), nullptr, false);
        if (!changes.is_object()) changes = Json::object();
        for (int action = 0; action < int(states_.size()); ++action) {
            Json elements = changes.value(Input::Actions()[size_t(action)].name, Json());
            if (!elements.is_array()) continue;
            std::vector<ElementMap> chosen;
            for (const Json& element : elements) {
                ElementMap binding{.action = action};
                if (element.is_string() && ElementMap::Parse(element.get<std::string>(), map.type, binding))
                    chosen.push_back(binding);
            }
            if (chosen.empty() && !elements.empty()) continue; // names that mean nothing here leave the usual keys
            std::erase_if(map.elements, [&](const ElementMap& binding) { return binding.action == action; });
            map.elements.insert(map.elements.end(), chosen.begin(), chosen.end());
        }
        maps_.push_back(std::move(map));
    }
}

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
