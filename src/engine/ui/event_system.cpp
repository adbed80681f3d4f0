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
constexpr int kNoDirection = -1, kAnyDirection = -2;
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
}

void EventSystem::GoLive() {
    liveSystems.push_back(this);
    held_ = kAnyDirection; // what is held as it opens, as by a running hero, counts for nothing
}

void EventSystem::GoDark() {
    std::erase(liveSystems, this);
    tracks_.clear();
}

Ref<EventSystem> EventSystem::Current() {
    return liveSystems.empty() ? nullptr : liveSystems.front();
}

bool EventSystem::IsNothingSelected() {
    const Ref<EventSystem> events = Current();
    return events && !events->Selected();
}

void EventSystem::LetSteer(std::vector<int> players) {
    if (const Ref<EventSystem> events = Current()) events->players = std::move(players);
}

Ref<SceneObject> EventSystem::Selected() const {
    return selected_ && selected_->IsActive() ? selected_ : nullptr;
}

void EventSystem::Select(const Ref<SceneObject>& object) {
    if (isSelecting_) return;
    clickedAway_ = nullptr;
    if (object == selected_) return;
    isSelecting_ = true;
    Ref<SceneObject> before = std::exchange(selected_, object);
    Tell<SelectHandler>(before, "Deselected", [](SelectHandler& handler) { handler.Deselected(); });
    Tell<SelectHandler>(object, "Selected", [](SelectHandler& handler) { handler.Selected(); });
    isSelecting_ = false;
}

Ref<SceneObject> EventSystem::HitAt(Vec2 screen) {
    for (const Canvas* canvas : Canvas::Shown())
        if (Ref<SceneObject> hit = canvas->HitAt(screen)) return hit;
    return {};
}

void EventSystem::Enabled() {
    // What was selected when it was switched off has not heard of it since.
    Ref<SceneObject> selected = Selected() ? Selected() : firstSelected;
    Select(nullptr);
    if (selected) Select(selected);
}

void EventSystem::Update() {
    if (selected_ && !Selected()) Select(nullptr);
    ReadPointers();
    if (sendsNavigation) Navigate();
}

void EventSystem::ReadPointers() {
    for (const Touch& touch : Input::Touches()) {
        auto track = std::find_if(tracks_.begin(), tracks_.end(), [&](auto& t) { return t.finger == touch.finger; });
        if (track == tracks_.end()) {
            // It was put down before there was a menu, or before that could be read.
            if (!touch.began || ReadingTime::IsRunning()) continue;
            track = tracks_.insert(track, Track{touch.finger});
        }
        Follow(*track, touch.position, touch.began, touch.ended);
    }
    std::erase_if(tracks_, [](const Track& track) { return track.finger != kMouse && !track.isDown; });
    auto mouse = std::find_if(tracks_.begin(), tracks_.end(), [](auto& t) { return t.finger == kMouse; });
    if (mouse == tracks_.end()) {
        mouse = tracks_.insert(mouse, Track{kMouse});
        mouse->pointer.position = Input::Pointer();
    }
    if (!Input::Touches().empty()) {
        mouse->pointer.position = Input::Pointer(); // carried along by a finger, which isn't moving the mouse
        return;
    }

    // The mouse acts for the player who has it, and for everybody while nobody has.
    bool isOurs = false, isTaken = false;
    for (int i = 0; i < 2; ++i) {
        bool listens = std::find(players.begin(), players.end(), i) != players.end();
        if (Input::Player(i).HasMouse()) (listens ? isOurs : isTaken) = true;
    }
    if (isTaken && !isOurs) return Hover(*mouse, {});
    const bool isPressed = Input::WasMousePressed(0) && !ReadingTime::IsRunning();
    Follow(*mouse, Input::Pointer(), isPressed, Input::WasMouseReleased(0));
}

void EventSystem::Follow(Track& track, Vec2 position, bool pressed, bool released) {
    track.pointer.moved = position - track.pointer.position;
    track.pointer.position = position;
    // A mouse that lies still must not take the selection on a page that has come up under it.
    if ((pressed || released || track.isDown || track.pointer.moved != Vec2()) && !ReadingTime::IsOpening())
        Hover(track, HitAt(position));
    else if (track.pointer.over && !track.pointer.over->IsActive())
        Hover(track, {});
    if (pressed) PressDown(track);
    if (track.isDown && !pressed && track.pointer.moved != Vec2()) Drag(track);
    if (released && track.isDown) Release(track);
    if (float steps = Input::Scroll().y; steps != 0 && track.finger == kMouse)
        Tell<ScrollHandler>(FindHandler<ScrollHandler>(HitAt(position)), "Scrolled",
                            [&](ScrollHandler& handler) { handler.Scrolled(steps); });
}

// A widget counts as entered while the pointer is on it or on anything below it.
void EventSystem::Hover(Track& track, const Ref<SceneObject>& over) {
    Ref<SceneObject> before = track.pointer.over;
    if (before == over) return;
    track.pointer.over = over;
    auto contains = [](const Ref<SceneObject>& object, const SceneObject& part) {
        return object && (object == &part || object->IsBelow(part));
    };
    const Pointer pointer = track.pointer;
    for (Ref<SceneObject> object = before; object;) {
        Ref<SceneObject> above = object->Parent();
        if (!contains(over, *object))
            Tell<HoverHandler>(object, "PointerLeft", [&](HoverHandler& handler) { handler.PointerLeft(pointer); });
        object = above;
    }
    for (Ref<SceneObject> object = over; object;) {
        Ref<SceneObject> above = object->Parent();
        if (!contains(before, *object))
            Tell<HoverHandler>(object, "PointerEntered",
                               [&](HoverHandler& handler) { handler.PointerEntered(pointer); });
        object = above;
    }
}

void EventSystem::PressDown(Track& track) {
    track.isDown = true;
    track.start = track.pointer.position;
    track.dragged = nullptr;
    track.clickable = FindHandler<ClickHandler>(track.pointer.over);
    track.pointer.pressed = FindHandler<PressHandler, ClickHandler>(track.pointer.over);
    if (Ref<SceneObject> selectable = FindHandler<SelectHandler>(track.pointer.over); selectable != selected_) {
        const Ref<SceneObject> before = selected_ ? selected_ : clickedAway_;
        Select(nullptr);
        clickedAway_ = before;
    }
    const Pointer pointer = track.pointer;
    Tell<PressHandler>(pointer.pressed, "PointerDown", [&](PressHandler& handler) { handler.PointerDown(pointer); });
}

void EventSystem::Drag(Track& track) {
    if (!track.dragged) {
        if ((track.pointer.position - track.start).Length() < kDragStart) return;
        track.dragged = FindHandler<DragHandler>(track.pointer.pressed ? track.pointer.pressed : track.pointer.over);
        if (!track.dragged) return;
        if (track.dragged != track.clickable) track.clickable = nullptr; // scrolling is no click
    }
    const Pointer pointer = track.pointer;
    Tell<DragHandler>(track.dragged, "Dragged", [&](DragHandler& handler) { handler.Dragged(pointer); });
}

void EventSystem::Release(Track& track) {
    const Pointer pointer = track.pointer;
    Ref<SceneObject> clicked = track.clickable;
    track.isDown = false;
    track.pointer.pressed = track.clickable = track.dragged = nullptr;
    bool isClick = clicked && clicked == FindHandler<ClickHandler>(pointer.over);
    bool isFinger = track.finger != kMouse;
    if (isFinger) Hover(track, {}); // may end this track's life in a listener, so it comes last
    Tell<PressHandler>(pointer.pressed, "PointerUp", [&](PressHandler& handler) { handler.PointerUp(pointer); });
    if (isClick) Tell<ClickHandler>(clicked, "Clicked", [&](ClickHandler& handler) { handler.Clicked(pointer); });
}

void EventSystem::Navigate() {
    Vec2 push;
    bool submitted = false;
    for (int index : players) {
        const InputPlayer& player = Input::Player(index);
        Vec2 own{player.RawAxis(horizontal), player.RawAxis(vertical)};
        if (own.LengthSquared() > push.LengthSquared()) push = own;
        submitted = submitted || (player.WasPressed(submit) && !ReadingTime::IsRunning());
    }
    const bool isPushed = std::max(std::abs(push.x), std::abs(push.y)) >= kStick;
    if ((submitted || isPushed) && clickedAway_ && clickedAway_->IsActive()) {
        Select(std::exchange(clickedAway_, {}));
        held_ = kAnyDirection; // the press that brings the selection back does nothing else
        return;
    }
    if (submitted) Tell<SubmitHandler>(Selected(), "Submitted", [](SubmitHandler& handler) { handler.Submitted(); });

    if (!isPushed) {
        held_ = kNoDirection;
        return;
    }
    if (ReadingTime::IsOpening()) held_ = kAnyDirection;
    // A stick that is held between two directions must not choose each of them in turn.
    const bool wasUpright = held_ == int(Direction4::Up) || held_ == int(Direction4::Down);
    const bool isSideways = std::abs(push.x) > std::abs(push.y) * (wasUpright ? kSideways : 1);
    const Direction4 direction = isSideways ? (push.x < 0 ? Direction4::Left : Direction4::Right)
                                            : (push.y < 0 ? Direction4::Down : Direction4::Up);
    if (held_ == kAnyDirection) { // it counts once it has been let go
        held_ = int(direction);
        nextStep_ = kNever;
    }
    const bool isNew = held_ != int(direction);
    if (!isNew && Time::Now() < nextStep_) return;
    held_ = int(direction);
    nextStep_ = Time::Now() + (isNew ? kFirstRepeat : kRepeat);
    Step(direction);
}

void EventSystem::Step(Direction4 direction) {
    Ref<SceneObject> from = Selected();
    Ref<Selectable> widget = from ? from->GetComponent<Selectable>() : nullptr;
    if (!widget || widget->Moved(direction)) return;
    if (Ref<Selectable> next = widget->Neighbour(direction)) Select(next->Object());
}
