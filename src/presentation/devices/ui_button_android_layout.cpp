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

// Shows the icon and the label of a key or button, or on a touch screen a button for fingers.
void UIButtonAndroidLayout::ShowFor(InputKind device) {
    const bool isTouch = device == InputKind::Touch;
    const std::vector<Ref<SceneObject>>& iconAndLabel = replacedtoBeDestroyed;
    for (const Ref<SceneObject>& part : iconAndLabel) part->SetActive(!isTouch);
    // A prompt that cannot be clicked only names a button, which is of no use on a touch screen.
    const bool isForFingers = isTouch && GetComponent<Button>()->IsEnabled();
    for (const Ref<SceneObject>& object : androidSpecificObjects) object->SetActive(isForFingers);
    if (!isTouch) UIRoot::Get()->UIButtons()->RefreshButtonImage(Object(), imageIdx, actionId, UIButtons::WhoSteers());
}
