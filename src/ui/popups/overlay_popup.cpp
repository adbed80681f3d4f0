/*
 * Shows a message with localized texts, using Popup for answers, input and pause.
 */
#include "ui/popups/overlay_popup.h"

#include "engine/ui/text.h"
#include "ui/widgets/localized_text_label.h"

COMPONENT(OverlayPopup)

void OverlayPopup::Show(std::string_view keyText, std::string_view keyAccept, std::string_view keyCancel,
                        bool pauseGame) {
    Object().SetActive(true);
    message->text = LocalizedText(keyText);
    ShowAnswers(keyAccept, keyCancel);
    HoldInput();
    // Does nothing in the main menu.
    if (pauseGame) PauseRun();
}
