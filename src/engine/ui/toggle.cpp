#include "engine/ui/toggle.h"

COMPONENT(Toggle)
COMPONENT(ToggleGroup)

void Toggle::GoLive() {
    Selectable::GoLive();
    if (group) group->members_.emplace_back(*this);
    ShowMark();
}

void Toggle::GoDark() {
    if (group) std::erase(group->members_, Ref<Toggle>(*this));
    Selectable::GoDark();
}

void Toggle::SetOn(bool on) {
    if (isOn == on) return;
    if (!on && group && !group->allowNone && !group->IsOnBeside(*this)) return;
    isOn = on;
    ShowMark();
    if (on && group) // the others first, so that listeners find one that is on
        for (const Ref<Toggle>& other : std::vector(group->members_))
            if (other && other != this) other->SetOn(false);
    CallAll(whenChanged, *this);
    changed.Call(on);
}

void Toggle::ShowMark() {
    if (mark) mark->SetFade(isOn ? 1.f : 0.f);
}

void Toggle::Submitted() {
    if (!IsInteractable()) return;
    ShowPress();
    SetOn(!isOn);
}

void Toggle::Clicked(const Pointer&) {
    if (IsInteractable()) SetOn(!isOn);
}

bool ToggleGroup::IsOnBeside(const Toggle& toggle) const {
    return std::any_of(members_.begin(), members_.end(),
                       [&](const Ref<Toggle>& member) { return member && member != &toggle && member->IsOn(); });
}

void ToggleGroup::AllOff() {
    bool before = std::exchange(allowNone, true);
    for (const Ref<Toggle>& member : std::vector(members_))
        if (member) member->SetOn(false);
    allowNone = before;
}
