#pragma once
#include "ui/popups/popup.h"

// Any message, by the keys of its texts: UIRoot::Get()->overlayPopup->Show(...).
class OverlayPopup : public Popup {
public:
    // An answer whose key is empty is left out.
    void Show(std::string_view keyText, std::string_view keyAccept, std::string_view keyCancel, bool pauseGame);

protected:
    void Cancel() override { close(); } // also without a button for it
};
