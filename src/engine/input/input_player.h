#pragma once
#include "engine/input/controller.h"

enum class Pole { Positive = 0, Negative = 1 };
enum class AxisKind { None = 0, Normal = 1, Split = 2 }; // a button, a whole axis, one half of an axis

// Something the player can do, as listed in content/actions.yaml.
struct InputAction {
    int id = 0;
    std::string name;            // "Horizontal"
    std::string descriptiveName; // "Run"; texts name buttons by it
    std::string positiveName;    // "Run right"
    std::string negativeName;    // "Run left"
    bool isAxis = false;
};

// Names an action by name or by id. One that doesn't exist is logged once and never happens.
struct ActionKey {
    ActionKey(int id);
    ActionKey(std::string_view name);
    ActionKey(const char* name) : ActionKey(std::string_view(name)) {}
    ActionKey(const std::string& name) : ActionKey(std::string_view(name)) {}
    int index; // in Input::Actions(), or -1
};

// One element of a device that feeds an action.
struct ElementMap {
    int actionId = 0;
    std::string element; // "Left Stick X", "Space", "Left Mouse Button"; one half of an axis ends in " +" or " -"
    std::string keyName = "None"; // what is printed on the key, for keyboards
    Pole pole = Pole::Positive;
    AxisKind axisKind = AxisKind::None;
};

// What the elements of one kind of device do for one player.
struct ControlMap {
    int id = 0;
    ControllerType type = ControllerType::Keyboard;
    int controllerId = -1; // -1: all controllers of the type
    bool enabled = true;
    std::vector<ElementMap> elements;
};

// One person at the controls, with a set of devices and of control maps. What was pressed or released stays so for
// everybody who asks within the frame.
class InputPlayer final : public Thing {
public:
    const int id;
    const std::string name;

    bool IsHeld(ActionKey action) const; // an axis is held while pushed to its positive side
    bool WasPressed(ActionKey action) const;
    bool WasReleased(ActionKey action) const;
    float Axis(ActionKey action) const;    // -1 to 1; grows from 0 at the edge of a stick's dead zone
    float RawAxis(ActionKey action) const; // as the stick stands, 0 within the dead zone
    float PreviousAxis(ActionKey action) const;
    bool IsAnyHeld() const; // any action but the axes
    bool WasAnyPressed() const;

    std::vector<Ref<Controller>> Controllers() const;
    std::vector<Ref<Controller>> Controllers(ControllerType type) const;
    bool Has(const Ref<Controller>& controller) const;
    bool HasKeyboard() const;
    bool HasMouse() const;
    void SetHasKeyboard(bool has);
    void SetHasMouse(bool has);
    void Add(const Ref<Controller>& controller, bool takeFromOthers = false);
    void Remove(const Ref<Controller>& controller);
    void RemoveAllControllers();
    // The controller this player used last; none before the first press and once it is pulled out or taken away.
    Ref<Controller> LastActive() const;
    Ref<Controller> LastActive(ControllerType type) const;

    // Adding a map replaces the one with its id.
    std::vector<ControlMap> Maps(ControllerType type, int controllerId) const;
    void AddMap(ControlMap map, bool enabled = true);
    void RemoveMap(ControllerType type, int controllerId, int mapId);
    void SetMapsEnabled(ControllerType type, bool enabled);

    // What an action is bound to, in the order of the maps, for button glyphs and the controls page.
    std::vector<ElementMap> ElementMaps(ActionKey action) const;
    std::vector<ElementMap> ElementMaps(ActionKey action, ControllerType type) const;

    // The player's own choice, kept in the preferences. An action that used the new element gets the old one.
    void Rebind(ControllerType type, const ElementMap& old, const std::string& element);
    void ResetBindings();

    struct State {
        float value = 0, raw = 0, previous = 0;
        bool held = false, wasHeld = false;
        float scripted = 0; // pressed by a script or by code
    };
    std::vector<State> states; // one an action
    std::vector<ControlMap> maps;
    std::vector<Ref<Controller>> controllers;
    std::vector<Ref<Controller>> lastActive; // the last one last

    explicit InputPlayer(int id_);
    void Read();
    void LoadBindings();
};
