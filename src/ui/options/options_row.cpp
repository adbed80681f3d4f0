#include "ui/options/options_row.h"

#include "engine/input/input.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "presentation/devices/device_popups.h"
#include "ui/options/option.h"
#include "ui/widgets/localized_text_label.h"

COMPONENT(OptionsRow)

namespace {
constexpr float kBesideBar = 82; // a slider's value makes room for its bar

Rect Area(const SceneObject& widget) {
    return widget.GetComponent<UiRect>()->Bounds();
}
}

void OptionsRow::Created() {
    option_ = Option::Find(Object().name);
    label->localizedKey = "OptionsPanel." + Object().name;
    const bool isSwitch = option_ && option_->kind == Option::Switch;
    const bool isSlider = option_ && option_->kind == Option::Slider;
    box->SetActive(isSwitch);
    bar->Object().Parent()->SetActive(isSlider);
    for (const Ref<SceneObject>& arrow : {less, more}) arrow->SetActive(option_ && !isSwitch);
    value->Object().SetActive(option_ && !isSwitch);
    if (isSlider) value->GetRect().SetAnchoredPosition(value->Object().LocalPosition() + Vec3(kBesideBar, 0));
}

void OptionsRow::Refresh() {
    if (!option_) return;
    const int now = option_->get();
    if (option_->text) value->text = option_->text(now);
    mark->SetActive(now != 0);
    bar->fillAmount = float(now - option_->least) / float(std::max(1, option_->Most() - option_->least));
}

void OptionsRow::Change(int newValue) {
    if (!option_ || !IsInteractable()) return;
    option_->Change(newValue);
    for (const Ref<OptionsRow>& row : Object().Parent()->GetComponentsInChildren<OptionsRow>())
        row->Refresh(); // some follow from others
}

void OptionsRow::Step(int steps) {
    if (option_) Change(option_->After(steps));
}

void OptionsRow::Update() {
    Button::Update();
    if (option_ && option_->kind == Option::Choice && Input::WasMousePressed(1) && !DevicePopup::IsMenuCovered() &&
        GetComponent<UiRect>()->Contains(Input::Pointer()))
        Step(-1);
}

bool OptionsRow::Moved(Direction4 direction) {
    if (direction == Direction4::Up || direction == Direction4::Down) return false;
    Step(direction == Direction4::Left ? -1 : 1);
    return true;
}

void OptionsRow::Submitted() {
    Button::Submitted();
    if (option_ && option_->kind != Option::Slider) Step(1);
}

void OptionsRow::Clicked(const Pointer& pointer) {
    Button::Clicked(pointer);
    if (!option_ || isSliding_) return;
    const float x = pointer.position.x;
    const bool isOnValue = option_->kind != Option::Switch && x >= Area(*less).x;
    if (isOnValue && x < Area(*less).Max().x)
        Step(-1);
    else if (option_->kind != Option::Slider || x >= Area(*more).x)
        Step(1);
}

void OptionsRow::PointerDown(const Pointer& pointer) {
    Button::PointerDown(pointer);
    const float x = pointer.position.x;
    isSliding_ = option_ && option_->kind == Option::Slider && x >= Area(*less).Max().x && x < Area(*more).x;
    Follow(pointer);
}

void OptionsRow::Dragged(const Pointer& pointer) {
    Follow(pointer);
}

void OptionsRow::Follow(const Pointer& pointer) {
    if (!isSliding_) return;
    const Rect track = Area(bar->Object());
    const float part = std::clamp((pointer.position.x - track.x) / track.width, 0.f, 1.f);
    Change(Round(Lerp(float(option_->least), float(option_->most), part)));
}
