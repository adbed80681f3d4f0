#include "engine/ui/event_system.h"

#include "engine/input/input.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/reading_time.h"
#include "engine/ui/selectable.h"

COMPONENT(EventSystem, Order{order::kEventSystem})

namespace {
constexpr float kStick = 0.5f;       // how far an axis must be pushed to count as a step
constexpr double kFirstRepeat = 0.5; // seconds until a held direction steps on
constexpr double kRepeat = 0.12;
constexpr double kNever = std::numeric_limits<double>::infinity();
constexpr float kSideways = 1.5f; // how much farther sideways than up a stick must be pushed to leave up or down
constexpr float kDragStart = 12;  // pixels a finger may slip and still click
constexpr int64_t kMouse = INT64_MIN;

std::vector<EventSystem*> liveSystems;

// Calls all parts of an object that answer to H. What one does to the others doesn't disturb the walk: a button that
// closes its own page is still heard.
template <class H, class Call> void Tell(const Ref<SceneObject>& object, const char* event, const Call& call) {
    if (!object || !object->IsActive()) return;
    for (const Ref<Component>& component : object->GetComponents<Component>())
        if (component && component->IsEnabled())
            if (H* handler = As<H>(component.Get())) Guard(component.Get(), event, [&] { call(*handler); });
}

template <class H> bool HasHandler(const SceneObject& object) {
    for (const Ref<Component>& component : object.GetComponents<Component>())
        if (component->IsActiveAndEnabled() && As<H>(component.Get())) return true;
    return false;
}

// Returns the nearest object from here upward that answers to one of the interfaces.
template <class... H> Ref<SceneObject> FindHandler(Ref<SceneObject> object) {
    for (; object; object = object->Parent())
        if ((HasHandler<H>(*object) || ...)) return object;
    return {};
}

void ScrollWidgetAt(Vec2 position, float notches) {
    const Ref<SceneObject> widget = FindHandler<ScrollHandler>(EventSystem::HitAt(position));
    Tell<ScrollHandler>(widget, "Scrolled", [&](ScrollHandler& handler) { handler.Scrolled(notches); });
}

// A menu follows the mouse of its own players. While nobody has the mouse, it acts for everybody.
bool IsMouseOfSomebodyElse(const std::vector<int>& playersOfMenu) {
    const auto hasMouse = [](int player) { return Input::Player(player).HasMouse(); };
    const bool isTaken = hasMouse(0) || hasMouse(1);
    return isTaken && std::ranges::none_of(playersOfMenu, hasMouse);
}

// Of several players who steer a menu at once, the one counts who pushes farthest.
Vec2 StrongestPush(const EventSystem& events) {
    Vec2 strongest;
    for (int index : events.players) {
        const InputPlayer& player = Input::Player(index);
        const Vec2 push{player.RawAxis(events.horizontal), player.RawAxis(events.vertical)};
        if (push.LengthSquared() > strongest.LengthSquared()) strongest = push;
    }
    return strongest;
}

bool WasSubmitted(const EventSystem& events) {
    if (ReadingTime::IsRunning()) return false; // nobody can have read yet what he would submit
    return std::ranges::any_of(events.players,
                               [&](int index) { return Input::Player(index).WasPressed(events.submit); });
}

// A stick that is held between two directions must not choose each of them in turn, so up and down are kept longer.
Direction4 DirectionOf(Vec2 push, std::optional<Direction4> held) {
    const bool wasUpright = held == Direction4::Up || held == Direction4::Down;
    const bool isSideways = std::abs(push.x) > std::abs(push.y) * (wasUpright ? kSideways : 1);
    if (isSideways) return push.x < 0 ? Direction4::Left : Direction4::Right;
    return push.y < 0 ? Direction4::Down : Direction4::Up;
}
}

// A menu has opened. What players did with fingers, mouse and sticks before means nothing to it.
void EventSystem::GoLive() {
    liveSystems.push_back(this); // the first of them is the current one
    tracks_.clear();             // not in GoDark: a click may close the menu, and its track is still in use then
    IgnoreHeld();                // as by a hero who was running when the menu opened
}

void EventSystem::GoDark() {
    std::erase(liveSystems, this);
}

Ref<EventSystem> EventSystem::Current() {
    return liveSystems.empty() ? nullptr : liveSystems.front();
}

bool EventSystem::IsNothingSelected() {
    const Ref<EventSystem> events = Current();
    return events && !events->Selected();
}

void EventSystem::SelectNothing() {
    if (const Ref<EventSystem> events = Current()) events->Select(nullptr);
}

void EventSystem::LetSteer(std::vector<int> players) {
    if (const Ref<EventSystem> events = Current()) events->players = std::move(players);
}

Ref<SceneObject> EventSystem::Selected() const {
    return selected_ && selected_->IsActive() ? selected_ : nullptr;
}

// Tells the object that was selected and the one that is now. What these select meanwhile is ignored.
void EventSystem::Select(const Ref<SceneObject>& object) {
    if (isSelecting_) return;
    clickedAway_ = nullptr;
    if (object == selected_) return;
    isSelecting_ = true;
    const Ref<SceneObject> before = selected_;
    selected_ = object;
    Tell<SelectHandler>(before, "Deselected", [](SelectHandler& handler) { handler.Deselected(); });
    Tell<SelectHandler>(object, "Selected", [](SelectHandler& handler) { handler.Selected(); });
    isSelecting_ = false;
}

Ref<SceneObject> EventSystem::HitAt(Vec2 screen) {
    for (const Canvas* canvas : Canvas::Shown())
        if (Ref<SceneObject> hit = canvas->HitAt(screen)) return hit;
    return {};
}

// Selects what was selected when the menu was switched off, or else its first widget.
void EventSystem::Enabled() {
    const Ref<SceneObject> selected = Selected() ? Selected() : firstSelected;
    Select(nullptr); // so that the widget is told in any case: it has not heard of its selection since
    if (selected) Select(selected);
}

void EventSystem::Update() {
    const bool isSelectedGone = selected_ && !selected_->IsActive();
    if (isSelectedGone) Select(nullptr);
    ReadFingers();
    ReadMouse();
    if (sendsNavigation) Navigate();
}

EventSystem::Track* EventSystem::FindTrack(int64_t finger) {
    const auto found = std::ranges::find(tracks_, finger, &Track::finger);
    return found == tracks_.end() ? nullptr : &*found;
}

// Brings fingers to the widgets.
void EventSystem::ReadFingers() {
    for (const Touch& touch : Input::Touches()) {
        Track* track = FindTrack(touch.finger);
        // Others were put down before there was a menu, or before that could be read.
        const bool isMeantForMenu = touch.began && !ReadingTime::IsRunning();
        if (!track && isMeantForMenu) track = &tracks_.emplace_back(Track{touch.finger});
        if (track) Follow(*track, touch.position, touch.began, touch.ended);
    }
    std::erase_if(tracks_, [](const Track& track) { return track.finger != kMouse && !track.isDown; });
}

// Brings the mouse to the widgets, unless a finger is down, or a player has the mouse who isn't listened to.
void EventSystem::ReadMouse() {
    Track* mouse = FindTrack(kMouse);
    if (!mouse) {
        mouse = &tracks_.emplace_back(Track{kMouse});
        mouse->pointer.position = Input::Pointer();
    }
    const bool isFingerDown = !Input::Touches().empty();
    if (isFingerDown) {
        mouse->pointer.position = Input::Pointer(); // carried along by the finger, which isn't moving the mouse
    } else if (IsMouseOfSomebodyElse(players)) {
        Hover(*mouse, {});
    } else {
        const bool isPressed = Input::WasMousePressed(0) && !ReadingTime::IsRunning();
        Follow(*mouse, Input::Pointer(), isPressed, Input::WasMouseReleased(0));
    }
}

// Tells the widgets what a finger or the mouse has done in this frame.
void EventSystem::Follow(Track& track, Vec2 position, bool pressed, bool released) {
    const bool isMouse = track.finger == kMouse;
    track.pointer.moved = position - track.pointer.position;
    track.pointer.position = position;
    const bool hasMoved = track.pointer.moved != Vec2();
    const bool isInUse = pressed || released || track.isDown || hasMoved;
    UpdateHovered(track, isInUse);

    if (pressed)
        PressDown(track);
    else if (track.isDown && hasMoved)
        Drag(track);
    if (released && track.isDown) Release(track);

    const float notches = Input::Scroll().y;
    if (isMouse && notches != 0) ScrollWidgetAt(position, notches);
}

// Tells widgets that a pointer has come to them or left them. A mouse that lies still must not take the selection on a
// page that has come up under it, and nothing may while a page opens.
void EventSystem::UpdateHovered(Track& track, bool isInUse) {
    const bool isOverHiddenWidget = track.pointer.over && !track.pointer.over->IsActive();
    if (isInUse && !ReadingTime::IsOpening())
        Hover(track, HitAt(track.pointer.position));
    else if (isOverHiddenWidget)
        Hover(track, {});
}

// Calls for an object and for all above it. A call may destroy them.
template <class Call> static void ForEachUpward(Ref<SceneObject> object, const Call& call) {
    while (object) {
        const Ref<SceneObject> parent = object->Parent(); // asked before the object may be gone
        call(object);
        object = parent;
    }
}

// A widget counts as entered while the pointer is on it or on anything below it.
void EventSystem::Hover(Track& track, const Ref<SceneObject>& over) {
    const Ref<SceneObject> before = track.pointer.over;
    if (before == over) return;
    track.pointer.over = over;

    const Pointer pointer = track.pointer;
    ForEachUpward(before, [&](const Ref<SceneObject>& object) {
        const bool isLeft = !over || !over->IsOnOrBelow(*object);
        if (isLeft)
            Tell<HoverHandler>(object, "PointerLeft", [&](HoverHandler& handler) { handler.PointerLeft(pointer); });
    });
    ForEachUpward(over, [&](const Ref<SceneObject>& object) {
        const bool isEntered = !before || !before->IsOnOrBelow(*object);
        if (isEntered)
            Tell<HoverHandler>(object, "PointerEntered",
                               [&](HoverHandler& handler) { handler.PointerEntered(pointer); });
    });
}

// Clears the selection when something else is pressed. The next key or push brings it back.
void EventSystem::DeselectUnlessOn(const Ref<SceneObject>& pressed) {
    const bool isOnSelected = FindHandler<SelectHandler>(pressed) == selected_;
    if (isOnSelected) return;
    const Ref<SceneObject> lastSelected = selected_ ? selected_ : clickedAway_;
    Select(nullptr);
    clickedAway_ = lastSelected; // only now, because Select forgets it
}

// Begins a press, which may become a click or a drag.
void EventSystem::PressDown(Track& track) {
    track.isDown = true;
    track.start = track.pointer.position;
    track.dragged = nullptr;
    track.clickable = FindHandler<ClickHandler>(track.pointer.over);
    track.pointer.pressed = FindHandler<PressHandler, ClickHandler>(track.pointer.over);
    DeselectUnlessOn(track.pointer.over); // before the widget is told, which may select itself
    const Pointer pointer = track.pointer;
    Tell<PressHandler>(pointer.pressed, "PointerDown", [&](PressHandler& handler) { handler.PointerDown(pointer); });
}

// Lets the widget on which the pointer went down follow it, once it has moved too far for a click.
void EventSystem::Drag(Track& track) {
    if (!track.dragged) {
        const bool isStillClick = (track.pointer.position - track.start).Length() < kDragStart;
        if (isStillClick) return;
        track.dragged = FindHandler<DragHandler>(track.pointer.pressed ? track.pointer.pressed : track.pointer.over);
        if (!track.dragged) return;
        if (track.dragged != track.clickable) track.clickable = nullptr; // scrolling is no click
    }
    const Pointer pointer = track.pointer;
    Tell<DragHandler>(track.dragged, "Dragged", [&](DragHandler& handler) { handler.Dragged(pointer); });
}

// Ends a press. It was a click if the pointer is still on the widget on which it went down.
void EventSystem::Release(Track& track) {
    const Pointer pointer = track.pointer;
    const Ref<SceneObject> clickable = track.clickable;
    const bool isClick = clickable && clickable == FindHandler<ClickHandler>(pointer.over);
    const bool isFinger = track.finger != kMouse;
    track.isDown = false;
    track.pointer.pressed = nullptr;
    track.clickable = nullptr;
    track.dragged = nullptr;

    // A listener may end the track's life, so this is the last use of it.
    if (isFinger) Hover(track, {});
    Tell<PressHandler>(pointer.pressed, "PointerUp", [&](PressHandler& handler) { handler.PointerUp(pointer); });
    if (isClick) Tell<ClickHandler>(clickable, "Clicked", [&](ClickHandler& handler) { handler.Clicked(pointer); });
}

// Lets pads and keys submit the selected widget and step to its neighbours.
void EventSystem::Navigate() {
    const Vec2 push = StrongestPush(*this);
    const bool isPushed = std::max(std::abs(push.x), std::abs(push.y)) >= kStick;
    const bool isSubmitted = WasSubmitted(*this);

    const bool hasClickDeselected = clickedAway_ && clickedAway_->IsActive();
    if (hasClickDeselected && (isSubmitted || isPushed)) return BringSelectionBack();
    if (isSubmitted) Tell<SubmitHandler>(Selected(), "Submitted", [](SubmitHandler& handler) { handler.Submitted(); });
    if (isPushed)
        StepAsPushed(push);
    else
        LetGo();
}

// Selects the widget that a click beside it has deselected. The press that does this does nothing else.
void EventSystem::BringSelectionBack() {
    const Ref<SceneObject> lastSelected = clickedAway_; // which Select forgets
    Select(lastSelected);
    IgnoreHeld();
}

// Steps to the neighbour on that side. A direction that is held steps again and again, but one that was held before the
// menu could be read never does.
void EventSystem::StepAsPushed(Vec2 push) {
    if (ReadingTime::IsOpening()) IgnoreHeld();
    const Direction4 direction = DirectionOf(push, held_);
    if (direction != held_) {
        BeginToHold(direction);
    } else if (Time::Now() >= nextStep_) {
        nextStep_ = Time::Now() + kRepeat;
        Step(direction);
    }
}

// Steps at once, and lets further steps follow while the direction is held. One that is to be ignored does neither.
void EventSystem::BeginToHold(Direction4 direction) {
    held_ = direction;
    if (ignoresHeld_) {
        ignoresHeld_ = false; // the next direction counts
        nextStep_ = kNever;
        return;
    }
    nextStep_ = Time::Now() + kFirstRepeat;
    Step(direction);
}

void EventSystem::LetGo() {
    held_.reset();
    ignoresHeld_ = false;
}

// What is pushed now, in whatever direction, does nothing until it is let go or turned.
void EventSystem::IgnoreHeld() {
    held_.reset();
    ignoresHeld_ = true;
}

// Selects the neighbour on that side, unless the selected widget takes the step for itself, as a slider does.
void EventSystem::Step(Direction4 direction) {
    const Ref<SceneObject> selected = Selected();
    const Ref<Selectable> widget = selected ? selected->GetComponent<Selectable>() : nullptr;
    if (!widget) return;
    const bool isTaken = widget->Moved(direction);
    if (isTaken) return;
    if (const Ref<Selectable> next = widget->Neighbour(direction)) Select(next->Object());
}
