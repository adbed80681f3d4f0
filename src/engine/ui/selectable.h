#pragma once
#include "engine/ui/graphic.h"
#include "engine/ui/ui_events.h"

// A widget that can be selected, hovered and pressed, and shows it. With an Animator on its object it sets the triggers
// "Normal", "Highlighted", "Pressed" and "Disabled"; else it tints its picture.
class Selectable : public Component, public SelectHandler, public HoverHandler, public PressHandler {
public:
    CLASS_ENUM(Transition, Automatic, None, Tint, Animation)
    CLASS_ENUM(Navigation, Automatic, Explicit, None)

    bool interactable = true;
    Transition transition = Transition::Automatic; // animation if there is an animator
    Ref<Graphic> picture;                          // to be tinted; the one on the same object if none is given
    Color normalColor, highlightedColor{0.96f, 0.96f, 0.96f, 1}, pressedColor{0.78f, 0.78f, 0.78f, 1},
        disabledColor{0.78f, 0.78f, 0.78f, 0.5f};
    Navigation navigation = Navigation::Automatic;
    Ref<Selectable> left, right, up, down; // for explicit navigation
    // Pointing at it does nothing. For widgets whose selection a button elsewhere acts on: the pointer crosses others
    // on its way there.
    bool isChosenByClick = false;
    FIELDS(interactable, transition, picture, normalColor, highlightedColor, pressedColor, disabledColor, navigation,
           left, right, up, down, isChosenByClick)
    NEEDS("parameters: Normal? Highlighted? Pressed? Disabled?")

    bool IsInteractable() const; // also false when a parent CanvasGroup locks it
    void Select();               // if there is an event system
    Ref<Selectable> Neighbour(Direction4 direction) const;
    // A step by pad or key while selected; a slider takes those along its own axis and returns true.
    virtual bool Moved(Direction4) { return false; }

    void Selected() override;
    void Deselected() override;
    void PointerEntered(const Pointer&) override;
    void PointerLeft(const Pointer&) override;
    void PointerDown(const Pointer& pointer) override;
    void PointerUp(const Pointer&) override;

    void Update() override;

protected:
    void GoLive() override;
    void GoDark() override;
    void ShowPress(); // for a moment, after a submit

private:
    enum class State { Normal, Highlighted, Pressed, Disabled, Unknown };
    State StateNow() const;
    void Show(State state);

    State shown_ = State::Unknown;
    bool isSelected_ = false, isHovered_ = false, isPressed_ = false;
    double pressEnds_ = 0;
};

class Button : public Selectable, public SubmitHandler, public ClickHandler {
public:
    std::vector<Binding> whenClicked; // from content
    FIELDS(whenClicked)
    Event<> clicked; // for listeners from code; RemoveAll leaves the bound ones

    void Click(); // as if by the player; nothing while not interactable
    OPERATIONS(Click)

    void Submitted() override;
    void Clicked(const Pointer& pointer) override;
};
