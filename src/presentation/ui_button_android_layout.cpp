/*
 * Fits a button to the device in use: touch shows one set of objects and hides the other, while
 * other devices do the reverse and get a fresh button image, only when the device changes.
 */
#include "presentation/ui_button_android_layout.h"

#include "core/session_data.h"
#include "engine/ui/selectable.h"
#include "ui/ui_buttons.h"
#include "ui/ui_root.h"

COMPONENT(UIButtonAndroidLayout)

void UIButtonAndroidLayout::Update() {
    const InputKind device = UIButtons::DeviceInUse();
    if (shownFor == device) return;
    shownFor = device;
    const bool isTouch = device == InputKind::Touch;
    for (const Ref<SceneObject>& object : replacedtoBeDestroyed) object->SetActive(!isTouch);
    // What can't be clicked only tells of a button, and fingers have none.
    const bool isForFingers = isTouch && GetComponent<Button>()->IsEnabled();
    // Runs for other devices too, so that leaving touch hides these again.
    for (const Ref<SceneObject>& object : androidSpecificObjects) object->SetActive(isForFingers);
    if (!isTouch)
        UIRoot::Get()->UIButtons()->RefreshButtonImage(Object(), imageIdx, actionId,
                                                       SessionData::FindInstance()->player);
}
