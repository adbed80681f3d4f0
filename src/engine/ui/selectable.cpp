#include "engine/ui/selectable.h"

#include "engine/animation/animator.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"

COMPONENT(Selectable)
COMPONENT(Button)

namespace {
constexpr const char* kTriggers[] = {"Normal", "Highlighted", "Pressed", "Disabled"};
constexpr double kSubmitPress = 0.15; // seconds that a submit looks like a press
constexpr Vec2 kWays[] = {{-1, 0}, {1, 0}, {0, 1}, {0, -1}};

std::vector<Selectable*> liveSelectables;

bool IsLocked(const SceneObject& widget, bool visiblyOnly) {
    for (const SceneObject* object = &widget; object; object = object->Parent().Get())
        if (const CanvasGroup* group = object->GetComponent<CanvasGroup>().Get();
            group && group->IsEnabled() && !group->interactable && (group->showsLock || !visiblyOnly))
            return true;
    return false;
}
}

void CallAll(const std::vector<Binding>& bindings, Component& owner) {
    if (bindings.empty()) return;
    for (const Binding& binding : std::vector(bindings)) Guard(&owner, "a bound operation", [&] { binding.Call(); });
}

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
    return interactable && IsEnabled() && !IsLocked(Object(), false);
}

void Selectable::Select() {
    if (Ref<EventSystem> events = EventSystem::Current()) events->Select(Object());
}

// Returns the nearest widget on that side, preferring what lies straight ahead.
Ref<Selectable> Selectable::Neighbour(Direction4 direction) const {
    if (navigation == Navigation::None) return {};
    if (navigation == Navigation::Explicit) {
        const Ref<Selectable>* const neighbours[] = {&left, &right, &up, &down};
        Ref<Selectable> next = *neighbours[Index(direction)];
        return next && next->IsActiveAndEnabled() && next->IsInteractable() ? next : nullptr;
    }
    Vec2 way = kWays[Index(direction)];
    Ref<Canvas> canvas = GetComponentInParent<Canvas>();
    Rect own = RectOf(*this).Bounds();
    Vec2 from = own.Center() + way * Vec2{own.width / 2, own.height / 2};
    Selectable* best = nullptr;
    float bestScore = 0;
    for (Selectable* other : liveSelectables) {
        if (other == this || other->navigation == Navigation::None || !other->IsInteractable()) continue;
        Ref<Canvas> place = other->GetComponentInParent<Canvas>();
        if (!place || !place->IsSeen() || (canvas && canvas->IsOnScreen() != place->IsOnScreen())) continue;
        Vec2 there = RectOf(*other).Bounds().Center() - from;
        float ahead = there.Dot(way);
        if (ahead <= 0) continue;
        float score = ahead / there.LengthSquared();
        if (score > bestScore) best = other, bestScore = score;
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

Selectable::State Selectable::Now() const {
    if (!interactable || !IsEnabled() || IsLocked(Object(), true)) return State::Disabled;
    if ((isPressed_ && isHovered_) || Time::Now() < pressEnds_) return State::Pressed;
    return isSelected_ || (isHovered_ && !isChosenByClick) ? State::Highlighted : State::Normal;
}

void Selectable::Update() {
    State state = Now();
    if (state != shown_) Show(state);
}

void Selectable::Show(State state) {
    shown_ = state;
    Animator* animator = GetComponent<Animator>().Get();
    if (transition == Transition::Animation || (transition == Transition::Automatic && animator)) {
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
