#pragma once
#include "ui/popups/popup.h"

// Says that the progress could not be stored or read, and asks what to do.
class UIErrorPopup : public Popup {
public:
    CLASS_ENUM(ErrorType, SaveFail, LoadFail, LoadFailWithRetry)

    ErrorType errorType = ErrorType::SaveFail;

    void Enable(ErrorType type); // shows in the next frame
    void SetActiveTrue();

    void Accept();
    void Decline();
    OPERATIONS(Accept, Decline)

private:
    void WriteTexts() const;
    void LoadAgain();
};
