#include "engine/ui/selectable.h"

#include "engine/animation/animator.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"

COMPONENT(Selectable)
COMPONENT(Button)

namespace {
constexpr const char* kTriggers[] = {"Normal", "Highlighted", "Pressed", "Disabled"}; // in the order of State
constexpr double kSubmitPress = 0.15; // seconds that a submit looks like a press
constexpr Vec2 kWays[] = {{-1, 0}, {1, 0}, {0, 1}, {0, -1}};

std::vector<Selectable*> liveSelectables;

// Returns whether a group on or above the widget locks it. Only groups with `accept(group)` count.
template <class Accept> bool IsLockedByGroup(const SceneObject& widget, const Accept& accept) {
    for (const SceneObject* object = &widget; object; object = object->Parent().Get()) {
        const CanvasGroup* group = object->GetComponent<CanvasGroup>().Get();
        const bool locks = group && group->IsEnabled() && !group->interactable;
        if (locks && accept(*group)) return true;
    }
    return false;
}

bool IsLocked(const SceneObject& widget) {
    return IsLockedByGroup(widget, [](const CanvasGroup&) { return true; });
}
bool LooksLocked(const SceneObject& widget) {
    return IsLockedByGroup(widget, [](const CanvasGroup& group) { return group.showsLock; });
}

// Returns the neighbour that content names for a direction, if it can be used now.
Ref<Selectable> NamedNeighbour(const Selectable& widget, Direction4 direction) {
    // In the order of Direction4.
    const Ref<Selectable>* const neighbours[] = {&widget.left, &widget.right, &widget.up, &widget.down};
    const Ref<Selectable> next = *neighbours[Index(direction)];
    return next && next->IsActiveAndEnabled() && next->IsInteractable() ? next : nullptr;
}

// Returns whether a step from a widget on this canvas may lead there: never from the screen into the world or back.
bool MayStepTo(const Selectable& widget, const Ref<Canvas>& from) {
    if (widget.navigation == Selectable::Navigation::None || !widget.IsInteractable()) return false;
    const Ref<Canvas> its = widget.GetComponentInParent<Canvas>();
    if (!its || !its->IsSeen()) return false;
    return !from || from->IsOnScreen() == its->IsOnScreen();
}

// Rates a place for a step in a direction of length 1: higher the nearer and the more straight ahead, 0 behind.
float Rate(Vec2 wayThere, Vec2 direction) {
    const float ahead = wayThere.Dot(direction);
    return ahead > 0 ? ahead / wayThere.LengthSquared() : 0;
}
}

void CallAll(const std::vector<Binding>& bindings, Component& owner) {
    if (bindings.empty()) return;
    for (const Binding& binding : std::vector(bindings)) Guard(&owner, "a bound operation", [&] { binding.Call(); });
}

// The widget was shown or switched on. It may have been selected before, but nobody points at it or presses it yet.
void Selectable::GoLive() {
    liveSelectables.push_back(this);
    isSelected_ = EventSystem::Current() && EventSystem::Current()->Selected() == &Object();
    isHovered_ = isPressed_ = false;
    pressEnds_ = 0;
    shown_ = State::Unknown;
}

void Selectable::GoDark() {
    std::erase(liveSelectables, this);
}

bool Selectable::IsInteractable() const {
    return interactable && IsEnabled() && !IsLocked(Object());
}

void Selectable::Select() {
    if (Ref<EventSystem> events = EventSystem::Current()) events->Select(Object());
}

// Returns the nearest widget on that side, preferring what lies straight ahead.
Ref<Selectable> Selectable::Neighbour(Direction4 direction) const {
    if (navigation == Navigation::None) return {};
    if (navigation == Navigation::Explicit) return NamedNeighbour(*this, direction);
    const Vec2 way = kWays[Index(direction)];
    const Ref<Canvas> canvas = GetComponentInParent<Canvas>();
    const Rect own = RectOf(*this).Bounds();
    const Vec2 ownEdge = own.Center() + way * Vec2{own.width / 2, own.height / 2};
    Selectable* best = nullptr;
    float bestRate = 0; // that of a widget which doesn't lie on that side
    for (Selectable* other : liveSelectables) {
        if (other == this || !MayStepTo(*other, canvas)) continue;
        const float rate = Rate(RectOf(*other).Bounds().Center() - ownEdge, way);
        if (rate <= bestRate) continue;
        best = other;
        bestRate = rate;
    }
    return best;
}

void Selectable::Selected() {
    isSelected_ = true;
}
void Selectable::Deselected() {
    isSelected_ = false;
}
void Selectable::PointerEntered(const Pointer&) {
    isHovered_ = true;
}
void Selectable::PointerLeft(const Pointer&) {
    isHovered_ = false;
}
void Selectable::PointerDown(const Pointer&) {
    isPressed_ = true;
    if (IsInteractable() && navigation != Navigation::None) Select();
}
void Selectable::PointerUp(const Pointer&) {
    isPressed_ = false;
}
void Selectable::ShowPress() {
    pressEnds_ = Time::Now() + kSubmitPress;
}

// Returns how the widget should look now.
Selectable::State Selectable::StateNow() const {
    if (!interactable || !IsEnabled() || LooksLocked(Object())) return State::Disabled;
    const bool isPressedByPointer = isPressed_ && isHovered_;
    const bool wasJustSubmitted = Time::Now() < pressEnds_;
    if (isPressedByPointer || wasJustSubmitted) return State::Pressed;
    const bool isPointedAt = isHovered_ && !isChosenByClick;
    return isSelected_ || isPointedAt ? State::Highlighted : State::Normal;
}

void Selectable::Update() {
    const State state = StateNow();
    if (state != shown_) Show(state);
}

// Shows a state by a trigger of the animator, or by a tint of the picture. Both are listed in the order of State.
void Selectable::Show(State state) {
    shown_ = state;
    Animator* animator = GetComponent<Animator>().Get();
    const bool isAnimated = transition == Transition::Animation || (transition == Transition::Automatic && animator);
    if (isAnimated) {
        if (!animator) return;
        for (const char* trigger : kTriggers) animator->ResetTrigger(trigger);
        animator->SetTrigger(kTriggers[int(state)]);
    } else if (transition != Transition::None) {
        if (!picture) picture = GetComponent<Graphic>();
        const Color tints[] = {normalColor, highlightedColor, pressedColor, disabledColor};
        if (picture) picture->tint = tints[int(state)];
    }
}

void Button::Click() {
    if (!IsActiveAndEnabled() || !IsInteractable()) return;
    CallAll(whenClicked, *this);
    clicked.Call();
}

void Button::Submitted() {
    if (!IsInteractable()) return;
    ShowPress();
    Click();
}

void Button::Clicked(const Pointer&) {
    Click();
}
