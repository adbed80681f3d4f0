#pragma once
#include "engine/ui/ui_events.h"

// Selects a button when the mouse points at it, unless it wants a click. UIRoot adds one to every button.
class ButtonHighlightFix : public Component, public HoverHandler, public SelectHandler {
public:
    void PointerEntered(const Pointer&) override;
    void Deselected() override;
};

// Turns a page with the shoulder buttons: once for each press.
class BumpersSelection : public Component {
public:
    std::vector<Binding> onTriggerLeft, onTriggerRight;
    float previousAxisInput = 0;
    FIELDS(onTriggerLeft, onTriggerRight)

    void Update() override;

private:
    virtual const char* Axis() const { return "MenuBumpersBrowse"; }
};
