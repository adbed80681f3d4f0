#include "presentation/devices/ui_button_android_layout.h"

#include "engine/ui/selectable.h"
#include "hero/platformer_character_2d.h"
#include "ui/ui_root.h"
#include "ui/widgets/ui_buttons.h"

COMPONENT(UIButtonAndroidLayout)

// The prompt changes with the device in use, and with the keys that the player has chosen.
void UIButtonAndroidLayout::Update() {
    const InputKind kind = UIButtons::DeviceInUse();
    const Ref<Controller> device = Input::LastActive();
    const int rebound = UIButtons::WhoSteers()->controller->timesRebound;
    const bool isUpToDate = shownOn == kind && shownFor == device && timesRebound == rebound;
    if (isUpToDate) return;
    shownOn = kind;
    shownFor = device;
    timesRebound = rebound;
    ShowFor(kind);
}

// A prompt shows the icon of a key or button with a label, or on any touch screen a button for fingers.
void UIButtonAndroidLayout::ShowFor(InputKind device) {
    const std::vector<Ref<SceneObject>>& iconAndLabel = replacedtoBeDestroyed;
    const std::vector<Ref<SceneObject>>& buttonForFingers = androidSpecificObjects;
    const bool isTouch = device == InputKind::Touch;
    const bool isForFingers = isTouch && GetComponent<Button>()->IsEnabled(); // others only name a key
    for (const Ref<SceneObject>& part : iconAndLabel) part->SetActive(!isTouch);
    for (const Ref<SceneObject>& part : buttonForFingers) part->SetActive(isForFingers);
    if (!isTouch) UIRoot::Get()->UIButtons()->RefreshButtonImage(Object(), imageIdx, actionId, UIButtons::WhoSteers());
}
