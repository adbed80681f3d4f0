#pragma once
#include "engine/objects/binding.h"
#include "engine/objects/event.h"

// Runs bound operations; what one of them throws is logged and the next one follows.
void CallAll(const std::vector<Binding>& bindings, Component& owner);

// What the event system tells to components: implement the ones you need beside Component. Only enabled components on
// active objects are told.

struct Pointer {
    Vec2 position, moved;     // in screen pixels
    Ref<SceneObject> over;    // the widget that the pointer hit first
    Ref<SceneObject> pressed; // the widget that took the press
};

ENUM(Direction4, Left, Right, Up, Down)

class SelectHandler {
public:
    virtual ~SelectHandler() = default;
    virtual void Selected() {}
    virtual void Deselected() {}
};
class SubmitHandler { // confirmed by pad or key while selected
public:
    virtual ~SubmitHandler() = default;
    virtual void Submitted() = 0;
};
class HoverHandler {
public:
    virtual ~HoverHandler() = default;
    virtual void PointerEntered(const Pointer&) {}
    virtual void PointerLeft(const Pointer&) {}
};
// A press goes to the nearest widget above the pointer's hit that has a handler; so does a click, which is a press and
// a release over the same widget.
class PressHandler {
public:
    virtual ~PressHandler() = default;
    virtual void PointerDown(const Pointer&) {}
    virtual void PointerUp(const Pointer&) {}
};
class ClickHandler {
public:
    virtual ~ClickHandler() = default;
    virtual void Clicked(const Pointer&) = 0;
};
class DragHandler {
public:
    virtual ~DragHandler() = default;
    virtual void Dragged(const Pointer&) = 0; // for each move of a pressed pointer
};
class ScrollHandler {
public:
    virtual ~ScrollHandler() = default;
    virtual void Scrolled(float steps) = 0; // positive is away from the player
};

ENUM(UiEvent, Select, Deselect, Submit, PointerEnter, PointerExit, PointerDown, PointerUp, PointerClick)

// Ties any of these events to operations, in content or at run time:
//     EventTrigger: {entries: [{event: Select, calls: [{call: Shop.ShowItem, on: /Shop, with: 2}]}]}
class EventTrigger : public Component,
                     public SelectHandler,
                     public SubmitHandler,
                     public HoverHandler,
                     public PressHandler,
                     public ClickHandler {
public:
    struct Entry {
        UiEvent event = UiEvent::Select;
        std::vector<Binding> calls;
        FIELDS(event, calls)
    };
    std::vector<Entry> entries;
    FIELDS(entries)

    void Add(UiEvent event, Component& owner, std::function<void()> listener);
    void RemoveAll(UiEvent event); // bound ones too

    void Selected() override { Tell(UiEvent::Select); }
    void Deselected() override { Tell(UiEvent::Deselect); }
    void Submitted() override { Tell(UiEvent::Submit); }
    void PointerEntered(const Pointer&) override { Tell(UiEvent::PointerEnter); }
    void PointerLeft(const Pointer&) override { Tell(UiEvent::PointerExit); }
    void PointerDown(const Pointer&) override { Tell(UiEvent::PointerDown); }
    void PointerUp(const Pointer&) override { Tell(UiEvent::PointerUp); }
    void Clicked(const Pointer&) override { Tell(UiEvent::PointerClick); }

private:
    void Tell(UiEvent event);
    std::array<Event<>, 8> listeners_;
};
