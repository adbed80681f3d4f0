#pragma once
#include "engine/objects/component.h"

// Says that the progress could not be stored or read.
// TODO: the popup's texts and buttons.
class UIErrorPopup : public Component {
public:
    CLASS_ENUM(ErrorType, SaveFail, LoadFail, LoadFailWithRetry)

    ErrorType errorType = ErrorType::SaveFail;

    void Enable(ErrorType type); // shows in the next frame
    void SetActiveTrue() { Object().SetActive(true); }
};
