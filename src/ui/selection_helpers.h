#pragma once
#include "engine/ui/ui_events.h"

// Selects a button when the mouse points at it. UIRoot adds one to every button.
class ButtonHighlightFix : public Component, public HoverHandler, public SelectHandler {
public:
    void PointerEntered(const Pointer&) override;
    void Deselected() override;
};

// Turns a page with the shoulder buttons: once for each press.
class BumpersSelection : public Component {
public:
    std::vector<Binding> onTriggerLeft, onTriggerRight;
    std::string axis = "MenuBumpersBrowse"; // or "MenuTriggersBrowse"
    float previousAxisInput = 0;
    FIELDS(onTriggerLeft, onTriggerRight, axis)

    void Update() override;
};
