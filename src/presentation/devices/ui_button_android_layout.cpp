#include "presentation/devices/ui_button_android_layout.h"

#include "engine/ui/selectable.h"
#include "hero/platformer_character_2d.h"
#include "ui/ui_root.h"
#include "ui/widgets/ui_buttons.h"

COMPONENT(UIButtonAndroidLayout)

void UIButtonAndroidLayout::Update() {
    const InputKind device = UIButtons::DeviceInUse();
    const int rebound = UIButtons::WhoSteers()->controller->timesRebound;
    if (shownOn == device && shownFor == Input::LastActive() && timesRebound == rebound) return;
    timesRebound = rebound;
    shownOn = device;
    shownFor = Input::LastActive();
    const bool isTouch = device == InputKind::Touch;
    for (const Ref<SceneObject>& object : replacedtoBeDestroyed) object->SetActive(!isTouch);
    // A prompt that cannot be clicked only names a button, which is of no use on a touch screen.
    const bool isForFingers = isTouch && GetComponent<Button>()->IsEnabled();
    for (const Ref<SceneObject>& object : androidSpecificObjects) object->SetActive(isForFingers);
    if (!isTouch) UIRoot::Get()->UIButtons()->RefreshButtonImage(Object(), imageIdx, actionId, UIButtons::WhoSteers());
}
