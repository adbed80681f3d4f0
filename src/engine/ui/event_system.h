#pragma once
#include "engine/ui/ui_events.h"

// Keeps the one selection and brings pad, keys, pointer and touch to the widgets. There is none while its object is
// inactive, as during play, so callers test for it:
//     if (Ref<EventSystem> ui = EventSystem::Current()) ui->Select(button);
class EventSystem : public Component {
public:
    std::vector<int> players{0, 1}; // the input players it listens to
    bool sendsNavigation = true;    // false: no moving and no submitting by pad or keys
    Ref<SceneObject> firstSelected; // selected whenever it is switched on with nothing selected
    std::string horizontal = "HorizontalMenu", vertical = "VerticalMenu", submit = "Submit"; // actions
    FIELDS(players, sendsNavigation, firstSelected, horizontal, vertical, submit)

    static Ref<EventSystem> Current();
    static bool IsNothingSelected(); // false without an event system, too
    static void SelectNothing();
    static void LetSteer(std::vector<int> players);
    static void LetBothSteer() { LetSteer({0, 1}); }

    Ref<SceneObject> Selected() const;           // an inactive one counts as none
    void Select(const Ref<SceneObject>& object); // an empty object clears the selection

    // The foremost widget at a point of the screen that stops the pointer.
    static Ref<SceneObject> HitAt(Vec2 screen);

    void Enabled() override;
    void Update() override;

protected:
    void GoLive() override;
    void GoDark() override;

private:
    // One finger, or the mouse.
    struct Track {
        int64_t finger = 0;
        Pointer pointer;
        Ref<SceneObject> clickable, dragged;
        Vec2 start;
        bool isDown = false;
    };
    Track* FindTrack(int64_t finger);
    void ReadFingers();
    void ReadMouse();
    void Follow(Track& track, Vec2 position, bool pressed, bool released);
    void UpdateHovered(Track& track, bool isInUse);
    void Hover(Track& track, const Ref<SceneObject>& over);
    void DeselectUnlessOn(const Ref<SceneObject>& pressed);
    void PressDown(Track& track);
    void Release(Track& track);
    void Drag(Track& track);
    void Navigate();
    void BringSelectionBack();
    void StepAsPushed(Vec2 push);
    void BeginToHold(Direction4 direction);
    void Step(Direction4 direction);
    void LetGo();
    void IgnoreHeld();

    std::vector<Track> tracks_;
    Ref<SceneObject> selected_;
    Ref<SceneObject> clickedAway_;   // lost its selection to a click beside it; the next key or push brings it back
    bool isSelecting_ = false;       // during Select, when nested calls are ignored
    std::optional<Direction4> held_; // in which direction players push now
    bool ignoresHeld_ = false;       // what is pushed now does nothing until it is let go or turned
    double nextStep_ = 0;
};
