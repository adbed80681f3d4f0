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

// The only one of a group that is on stays on, unless the group allows none.
void Toggle::SetOn(bool on) {
    if (isOn == on) return;
    const bool mustStayOn = !on && group && !group->allowNone && !group->HasAnotherOn(*this);
    if (mustStayOn) return;
    isOn = on;
    ShowMark();
    if (on && group) SwitchOthersOff(); // before anybody is told, so that listeners find only one that is on
    CallAll(whenChanged, *this);
    changed.Call(on);
}

void Toggle::SwitchOthersOff() {
    for (const Ref<Toggle>& other : std::vector(group->members_)) // a copy, because listeners may change the group
        if (other && other != this) other->SetOn(false);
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

bool ToggleGroup::HasAnotherOn(const Toggle& toggle) const {
    return std::any_of(members_.begin(), members_.end(),
                       [&](const Ref<Toggle>& member) { return member && member != &toggle && member->IsOn(); });
}

// Also switches off the last one that is on, which a group without `allowNone` would keep on.
void ToggleGroup::AllOff() {
    const bool allowedNone = allowNone;
    allowNone = true;
    for (const Ref<Toggle>& member : std::vector(members_))
        if (member) member->SetOn(false);
    allowNone = allowedNone;
}
