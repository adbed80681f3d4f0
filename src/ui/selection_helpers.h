#pragma once
#include "engine/ui/ui_events.h"

// Lets the mouse select the button that it points at. The interface's root puts one on every button.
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
};
