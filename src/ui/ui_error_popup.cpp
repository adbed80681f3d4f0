/*
 * Stores the error's type and leaves showing the popup to UIRoot.
 */
#include "ui/ui_error_popup.h"

#include "ui/ui_root.h"

COMPONENT(UIErrorPopup)

void UIErrorPopup::Enable(ErrorType type) {
    errorType = type;
    UIRoot::Get()->shouldShowErrorPopup = true;
}
