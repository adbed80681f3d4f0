#include "ui/popups/warning_popup.h"

#include "core/profile/game_data.h"
#include "engine/time.h"
#include "engine/ui/text.h"
#include "ui/ui_root.h"

COMPONENT(WarningPopup)

Ref<WarningPopup> WarningPopup::Get() {
    return UIRoot::Get()->GetComponentInChildren<WarningPopup>(kInactiveToo);
}

// Shows a notice for `time` seconds. If a locked one is still waiting for its answer, only its text changes.
void WarningPopup::Show(std::string text, float time) {
    Object().SetActive(true);
    message->text = std::move(text);
    secondsLeft_ = time; // doesn't run down while locked
    if (!locked) ShowAnswers("", "");
}

// Shows a notice that stays until it is answered or closed. It may tell that saving has failed, or that loading has.
void WarningPopup::ShowLocked(std::string text, bool savefail, bool loadfail) {
    Object().SetActive(true);
    message->text = std::move(text);
    if (savefail)
        ShowAnswers("UI.Retry", "ControlMapper.Cancel");
    else if (loadfail)
        ShowAnswers("MainMenu.MainPanel.Continue", "");
    else
        ShowAnswers("", ""); // whoever shows the notice also closes it
    locked = true;
    saveFail_ = savefail;
    HoldInput();
}

// A notice that isn't locked goes by itself.
void WarningPopup::Update() {
    if (locked) return;
    secondsLeft_ -= Time::Delta();
    if (secondsLeft_ < 0) close();
}

void WarningPopup::Accept() {
    close();
    if (saveFail_) GameData::FindInstance()->StoreKeepingRun();
}

void WarningPopup::close() {
    locked = false;
    Popup::close();
}
