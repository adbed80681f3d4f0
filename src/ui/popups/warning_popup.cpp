#include "ui/popups/warning_popup.h"

#include "core/profile/game_data.h"
#include "engine/time.h"
#include "engine/ui/text.h"
#include "ui/ui_root.h"

COMPONENT(WarningPopup)

Ref<WarningPopup> WarningPopup::Get() {
    return UIRoot::Get()->GetComponentInChildren<WarningPopup>(kInactiveToo);
}

void WarningPopup::Show(std::string text, float time) {
    Object().SetActive(true);
    message->text = std::move(text);
    if (!locked) ShowAnswers("", "");
    secondsLeft_ = time;
}

void WarningPopup::ShowLocked(std::string text, bool savefail, bool loadfail) {
    Object().SetActive(true);
    message->text = std::move(text);
    ShowAnswers(savefail   ? "UI.Retry"
                : loadfail ? "MainMenu.MainPanel.Continue"
                           : "",
                savefail ? "ControlMapper.Cancel" : "");
    locked = true;
    saveFail_ = savefail;
    HoldInput();
}

void WarningPopup::Update() {
    if (!locked && (secondsLeft_ -= Time::Delta()) < 0) close();
}

void WarningPopup::Accept() {
    close();
    if (saveFail_) GameData::FindInstance()->StoreKeepingRun();
}

void WarningPopup::close() {
    locked = false;
    Popup::close();
}
