#pragma once
#include "ui/popups/popup.h"

// A notice that goes by itself, or a locked one that waits for an answer.
class WarningPopup : public Popup {
public:
    static Ref<WarningPopup> Get();

    bool locked = false;

    void Show(std::string text, float time);
    // A failed save can be tried again or given up; a failed load can only be accepted.
    void ShowLocked(std::string text, bool savefail, bool loadfail);
    void close() override;
    void Accept();
    OPERATIONS(Accept)

    void Update() override;

private:
    float secondsLeft_ = 0;
    bool saveFail_ = false;
};
