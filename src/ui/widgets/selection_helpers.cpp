#include "ui/widgets/selection_helpers.h"

#include "core/game_master.h"
#include "engine/animation/animator.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"

COMPONENT(ButtonHighlightFix)
COMPONENT(BumpersSelection)

namespace {
bool IsSelected(const SceneObject& object) {
    Ref<EventSystem> events = EventSystem::Current();
    return events && events->Selected() == &object;
}

void Highlight(const SceneObject& object) {
    if (Ref<Animator> animator = object.GetComponent<Animator>()) animator->SetTrigger("Highlighted");
}
}

// The mouse selects the button to which it moves, so that the keys go on from there. A button that no key leads to
// stays unselected: no key would lead away from it either.
void ButtonHighlightFix::PointerEntered(const Pointer&) {
    Selectable& widget = *GetComponent<Selectable>();
    const bool canKeysReachIt = widget.navigation != Selectable::Navigation::None && widget.IsInteractable();
    const bool waitsForClick = widget.isChosenByClick;
    if (canKeysReachIt && !waitsForClick) widget.Select();
}

// A button that keys have left is highlighted no more, even while the mouse still lies on it.
void ButtonHighlightFix::Deselected() {
    if (const Ref<Selectable> widget = GetComponent<Selectable>()) widget->PointerLeft({});
}

// Holding a button turns one page only.
void BumpersSelection::Update() {
    const float input = GameMaster::GetAxisRaw(Axis());
    const bool isNewPress = input != 0 && previousAxisInput == 0;
    if (isNewPress) CallAll(input > 0 ? onTriggerRight : onTriggerLeft, *this);
    previousAxisInput = input;
}

// Turns a page with the triggers: once for each push.
class TriggersSelection : public BumpersSelection {
    const char* Axis() const override { return "MenuTriggersBrowse"; }
};
COMPONENT(TriggersSelection)

// Keeps an animator in step with the selection of a slider, which has none of its own.
class HighlightAnimatorOnSliderSelect : public Component {
public:
    Ref<Animator> animator;
    FIELDS(animator)

    void Update() override {
        const char* wanted = IsSelected(Object()) ? "Highlighted" : "Normal";
        if (!animator->IsIn(wanted)) animator->SetTrigger(wanted);
    }
};
COMPONENT(HighlightAnimatorOnSliderSelect)

// A button that was selected before its panel opened shows it, and gives the selection back when the panel closes.
class HighlightButtonOnEnableIfSelected : public Component {
public:
    Ref<Button> button; // the one on the same object if none is given
    FIELDS(button)

    void Enabled() override {
        if (!button) button = GetComponent<Button>();
        if (button && IsSelected(button->Object())) Highlight(button->Object());
    }
    void Disabled() override {
        const Ref<EventSystem> events = EventSystem::Current();
        if (!events || !button) return;
        // On a panel that is closing, the button counts as selected no more.
        const bool wasSelected = !events->Selected() || IsSelected(button->Object());
        if (wasSelected) events->Select(nullptr);
    }
};
COMPONENT(HighlightButtonOnEnableIfSelected)

// Selects a widget when it appears, if nothing else is selected.
class SelectedByDefault : public Component {
public:
    void Enabled() override {
        Ref<EventSystem> events = EventSystem::Current();
        if (!events || events->Selected()) return;
        events->Select(Object());
        Highlight(Object());
    }
};
COMPONENT(SelectedByDefault)

// Tells left from right for a widget that is changed to both sides while it is selected.
class LeftRightButtonInput : public Component {
public:
    std::vector<Binding> onPressLeft, onPressRight;
    float previousAxisInput = 0;
    FIELDS(onPressLeft, onPressRight)

    void Update() override {
        constexpr float kPushed = 0.93f;
        float axis = GameMaster::GetAxisRaw("HorizontalMenu");
        if (IsSelected(Object())) {
            if (axis < -kPushed && previousAxisInput >= -kPushed) CallAll(onPressLeft, *this);
            if (axis > kPushed && previousAxisInput < kPushed) CallAll(onPressRight, *this);
        }
        previousAxisInput = axis;
    }
};
COMPONENT(LeftRightButtonInput)

// Blocks input while a panel's animation is playing, which the panel's buttons don't show.
class BlockControlsOnGuiAnimation : public Component {
public:
    void Start() override { GetComponentInChildren<CanvasGroup>()->showsLock = false; }
    void Update() override {
        GetComponentInChildren<CanvasGroup>()->interactable = GetComponent<Animator>()->State().tag == "Idle";
    }
};
COMPONENT(BlockControlsOnGuiAnimation)
