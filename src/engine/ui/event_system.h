#pragma once
#include "engine/ui/ui_events.h"

class Selectable;

// Keeps the one selection and brings pad, keys, pointer and touch to the widgets. There is none while its object is
// inactive, as during play, so callers test for it:
//     if (Ref<EventSystem> ui = EventSystem::Current()) ui->Select(button);
class EventSystem : public Component {
public:
    std::vector<int> players{0, 1}; // the input players it listens to
    bool sendsNavigation = true;    // false: no moving and no submitting by pad or keys
    Ref<SceneObject> firstSelected; // selected when the event system starts with nothing
    std::string horizontal = "HorizontalMenu", vertical = "VerticalMenu", submit = "Submit";
    FIELDS(players, sendsNavigation, firstSelected, horizontal, vertical, submit)

    static Ref<EventSystem> Current();

    Ref<SceneObject> Selected() const;           // an inactive one counts as none
    void Select(const Ref<SceneObject>& object); // nothing clears the selection
    void Select(const Ref<Component>& widget);
    bool IsSelecting() const { return isSelecting_; } // inside Select: a second one is refused

    // The foremost widget at a point of the screen that stops the pointer.
    Ref<SceneObject> HitAt(Vec2 screen) const;
    bool IsPointerOverUi() const;

    void Enabled() override;
    void Disabled() override;
    void Start() override;
    void Update() override;

private:
    struct Press;
    Ref<SceneObject> selected_;
    bool isSelecting_ = false;
};
