#pragma once
#include "engine/input/controller.h"

enum class Pole { Positive = 0, Negative = 1 };
enum class AxisKind { None = 0, Normal = 1, Split = 2 }; // a button, a whole axis, one side of an axis

// Something a player can do, as listed in content/actions.yaml.
struct InputAction {
    int id = 0;
    std::string name;            // "Horizontal"
    std::string descriptiveName; // "Run"; texts name buttons by it
    std::string positiveName;    // "Run right"
    std::string negativeName;    // "Run left"
    bool isAxis = false;
    bool isForMenus = false;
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
    int action = 0;               // index in Input::Actions()
    std::string element;          // "Left Stick X", "Space", "Left Mouse Button"; one side of an axis: "Vertical -"
    std::string keyName = "None"; // what is printed on the key; none on other devices
    Pole pole = Pole::Positive;
    AxisKind axisKind = AxisKind::None;
    int elementId = 0; // index in ElementNames

    // Bindings are written as the element's name, after a "-" or "+" for one pole of an action: "-Left Shift".
    static bool Parse(std::string_view text, ControllerType type, ElementMap& map);
    std::string Text() const;
};

// What the elements of one kind of device do for one player.
struct ControlMap {
    int id = 0;
    ControllerType type = ControllerType::Keyboard;
    std::vector<ElementMap> elements;
};

// One player, with a set of devices and control maps. A press or release is reported to every caller within its frame.
class InputPlayer final : public Thing {
public:
    const int id;
    const std::string name;

    bool IsHeld(ActionKey action) const; // an axis is held while pushed to its positive side
    bool WasPressed(ActionKey action) const;
    bool WasReleased(ActionKey action) const;
    float Axis(ActionKey action) const;    // -1 to 1, growing from 0 at the edge of a stick's dead zone
    float RawAxis(ActionKey action) const; // as the stick stands, and 0 within the dead zone
    float PreviousAxis(ActionKey action) const;
    bool IsAnyHeld() const; // any action but the axes
    bool WasAnyPressed() const;
    // For scripts, and for code that plays: pushes an action until told otherwise, but for one frame at least.
    void Push(ActionKey action, float amount);

    const std::vector<Ref<Controller>>& Controllers() const { return controllers_; }
    std::vector<Ref<Controller>> Controllers(ControllerType type) const;
    bool Has(const Ref<Controller>& controller) const;
    bool Has(ControllerType type) const;
    bool HasKeyboard() const { return Has(ControllerType::Keyboard); }
    bool HasMouse() const { return Has(ControllerType::Mouse); }
    void SetHasKeyboard(bool has) { SetHas(ControllerType::Keyboard, has); }
    void SetHasMouse(bool has) { SetHas(ControllerType::Mouse, has); }
    void Add(const Ref<Controller>& controller, bool takeFromOthers = false);
    void Remove(const Ref<Controller>& controller);
    void RemoveAllControllers() { controllers_.clear(); }
    void AwaitRelease(); // a button that is pushed now, or is in the next frame, counts only once it has been let go
    // The same for all that the buttons of these actions do, if one of them is pushed now.
    void AwaitReleaseOf(std::initializer_list<ActionKey> keys);
    // These return the device that this player used last; none before the first press, or after that device was
    // unplugged or removed.
    Ref<Controller> LastActive() const;
    Ref<Controller> LastActive(ControllerType type) const;

    // Adding a map replaces the one with its id. A device without a map does nothing for the player.
    std::vector<ControlMap> Maps(ControllerType type) const;
    void AddMap(ControlMap map);
    void RemoveMap(ControllerType type, int mapId);

    // What an action is bound to, in the order of the maps, for button glyphs and the controls page.
    std::vector<ElementMap> ElementMaps(ActionKey action, ControllerType type) const;

    // Rebinds an action and saves that in the preferences. Actions that had the new element get the old one, unless one
    // is for menus and the other for play; what shared the old one then moves along. Returns false when the element
    // does not exist.
    bool Rebind(ControllerType type, const ElementMap& old, std::string_view element);
    // The same, also from a key to a mouse button or back.
    bool Rebind(ControllerType oldType, const ElementMap& old, ControllerType type, std::string_view element);
    void ResetBindings();
    // Some windows listen to an action of play beside those of menus. While `first` is apart from `others`, a button
    // that has both does only the first. Where another has no other button, it keeps that one, and the first its
    // standard button. With no others all is as before.
    void SetApart(ActionKey first, std::initializer_list<ActionKey> others);
    // For a friend who joins with this pad, which was in the hands of `former` until now. Each of them has the buttons
    // that were set with his own pad, whoever set his first. Who has no pad left keeps all: he may have set them for
    // himself.
    void TakeButtonsOf(const Ref<Controller>& pad, InputPlayer& former);
    int timesRebound = 0; // for texts that show buttons

    // For the engine.
    explicit InputPlayer(int id_);
    void LoadMaps();
    void BeginFrame();
    void MarkUsed(const Ref<Controller>& controller);

private:
    struct State { // of an action
        float raw = 0, value = 0, previous = 0;
        bool held = false, wasHeld = false, mustRelease = false;
        InputElement script; // what Push has asked for
        void BeginFrame(float rawOfDevices, float valueOfDevices);
        void TakePush(float rawOfDevices, float valueOfDevices);
    };
    struct PadChange {
        Ref<Controller> pad; // with which it was made
        ElementMap chosen;
    };
    const State& StateOf(ActionKey action) const;
    void AwaitRelease(size_t action);
    void SetHas(ControllerType type, bool has);
    std::vector<ElementMap*> BindingsBeside(const ElementMap& binding, ControllerType type);
    void Exchange(ControllerType type, const ElementMap& old, const ElementMap& chosen);
    void NotePadChange(const ElementMap& chosen);
    void Repeat(const PadChange& change);
    void KeepOnly(const std::vector<PadChange>& changes);
    void StoreBindings(ControllerType type);
    std::string PreferenceKey(ControllerType type) const;
    std::vector<ElementMap>& PadButtons();
    const std::vector<ControlMap>& MapsInUse() const { return mapsApart_.empty() ? maps_ : mapsApart_; }

    std::vector<State> states_; // one for each action
    std::vector<ControlMap> maps_;
    std::vector<ControlMap> mapsApart_;               // in use while two actions are apart, else empty
    std::vector<Ref<Controller>> controllers_, used_; // the one used last comes last
    std::vector<PadChange> padChanges_;               // made while this player had all devices
    std::vector<ElementMap> buttonsBefore_;           // those of pads, before these changes
};
