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

bool IsOn(const SceneObject& arrow, float x) {
    const Rect area = Area(arrow);
    return x >= area.x && x < area.Max().x;
}
}

// Finds the option with the row's name, and shows the parts for its kind: a box, a bar, or a value between arrows.
void OptionsRow::Created() {
    option_ = Option::Find(Object().name);
    label->localizedKey = "OptionsPanel." + Object().name;
    const bool isSwitch = option_ && option_->kind == Option::Switch;
    const bool isSlider = option_ && option_->kind == Option::Slider;
    const bool hasValue = option_ && !isSwitch;
    box->SetActive(isSwitch);
    bar->Object().Parent()->SetActive(isSlider);
    less->SetActive(hasValue);
    more->SetActive(hasValue);
    value->Object().SetActive(hasValue);
    if (isSlider) value->GetRect().SetAnchoredPosition(value->Object().LocalPosition() + Vec3(kBesideBar, 0));
}

// Shows the option as it is set now, in each of the ways that a row can have.
void OptionsRow::Refresh() {
    if (!option_) return;
    const int now = option_->get();
    if (option_->text) value->text = option_->text(now);
    mark->SetActive(now != 0);
    const int length = std::max(1, option_->Most() - option_->least);
    bar->fillAmount = float(now - option_->least) / float(length);
}

// Sets the option, and shows it.
void OptionsRow::Change(int newValue) {
    if (!option_ || !IsInteractable()) return;
    option_->Change(newValue);
    // Some options follow from others.
    for (const Ref<OptionsRow>& row : Object().Parent()->GetComponentsInChildren<OptionsRow>()) row->Refresh();
}

void OptionsRow::Step(int steps) {
    if (option_) Change(option_->After(steps));
}

// The right mouse button goes back through the choices.
void OptionsRow::Update() {
    Button::Update();
    constexpr int kRightButton = 1;
    const bool isChoice = option_ && option_->kind == Option::Choice;
    const bool isPressed = Input::WasMousePressed(kRightButton) && !DevicePopup::IsMenuCovered();
    if (isChoice && isPressed && GetComponent<UiRect>()->Contains(Input::Pointer())) Step(-1);
}

// Left and right change the option. Up and down are left to the menu.
bool OptionsRow::Moved(Direction4 direction) {
    if (direction == Direction4::Up || direction == Direction4::Down) return false;
    Step(direction == Direction4::Left ? -1 : 1);
    return true;
}

void OptionsRow::Submitted() {
    Button::Submitted();
    if (option_ && option_->kind != Option::Slider) Step(1);
}

// Called at the end of a click on the row.
void OptionsRow::Clicked(const Pointer& pointer) {
    Button::Clicked(pointer);
    const bool wasSliderPulled = isSliding_; // by this click, which has set the option already
    if (option_ && !wasSliderPulled) StepByClick(pointer.position.x);
}

// A click on the left arrow goes back by a step, and one on the right arrow goes on. So does one anywhere else on the
// row, unless it has a slider.
void OptionsRow::StepByClick(float x) {
    const bool hasArrows = option_->kind != Option::Switch;
    if (hasArrows && IsOn(*less, x)) return Step(-1);
    const bool isSlider = option_->kind == Option::Slider;
    if (!isSlider || x >= Area(*more).x) Step(1); // the row ends with the right arrow
}

// A press between the arrows takes hold of a slider's bar.
void OptionsRow::PointerDown(const Pointer& pointer) {
    Button::PointerDown(pointer);
    const float x = pointer.position.x;
    const bool isSlider = option_ && option_->kind == Option::Slider;
    isSliding_ = isSlider && x >= Area(*less).Max().x && x < Area(*more).x;
    Follow(pointer);
}

void OptionsRow::Dragged(const Pointer& pointer) {
    Follow(pointer);
}

// While the pointer holds the bar, the slider is where it is.
void OptionsRow::Follow(const Pointer& pointer) {
    if (!isSliding_) return;
    const Rect track = Area(bar->Object());
    const float part = std::clamp((pointer.position.x - track.x) / track.width, 0.f, 1.f);
    Change(Round(Lerp(float(option_->least), float(option_->Most()), part)));
}
