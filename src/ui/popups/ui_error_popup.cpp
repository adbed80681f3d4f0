#include "ui/popups/ui_error_popup.h"

#include "core/profile/game_data.h"
#include "core/profile/storage_module.h"
#include "engine/engine.h"
#include "engine/ui/event_system.h"
#include "engine/ui/text.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"

COMPONENT(UIErrorPopup)

namespace {
struct ErrorKeys {
    const char *body, *accept, *decline;
};
constexpr ErrorKeys kKeysByError[] = {{"UI.ErrorSaveFail", "UI.Retry", "ControlMapper.Cancel"},
                                      {"UI.ErrorLoadFail", "MainMenu.MainPanel.Continue", "ControlMapper.Cancel"},
                                      {"UI.ErrorLoadFailRetry", "UI.Retry", "UI.ErrorLoadFailCreateNew"}};

// The notice about the save file has led to this popup. Once it is gone, a second failure is news again.
void TakeNoticeAway() {
    StorageModule::Tell("");
}
}

// Asks for the popup. UIRoot opens it in the next frame.
void UIErrorPopup::Enable(ErrorType type) {
    errorType = type;
    UIRoot::Get()->shouldShowErrorPopup = true;
}

// Opens the popup, and lets nothing else go on until the player has answered. If his profile couldn't be loaded,
// nothing is stored either: that would put a new one in its place.
void UIErrorPopup::SetActiveTrue() {
    Object().SetActive(true);
    WriteTexts();
    HoldInput();
    PauseRun();
    const bool hasLoadingFailed = errorType != ErrorType::SaveFail;
    StorageModule::Get().storageDisabled = hasLoadingFailed;
}

// Says what has failed, and offers the answers to that.
void UIErrorPopup::WriteTexts() const {
    const ErrorKeys& keys = kKeysByError[Index(errorType)];
    message->text = LocalizedText(keys.body);
    ShowAnswers(keys.accept, keys.decline);
}

// Called for the first answer. That is "Retry", or "Continue" for a profile that is lost for good.
void UIErrorPopup::Accept() {
    close();
    StorageModule::Get().storageDisabled = false; // or a new attempt would do nothing
    TakeNoticeAway();                             // the one that led here; if it fails again, that is news
    switch (errorType) {
    case ErrorType::SaveFail: GameData::FindInstance()->StoreKeepingRun(); break;
    case ErrorType::LoadFail: break; // the player goes on with the new profile, which is there already
    case ErrorType::LoadFailWithRetry: LoadAgain(); break;
    }
}

// Tries once more to read the profile.
void UIErrorPopup::LoadAgain() {
    GameData::FindInstance()->LoadFromStorageModule();
    GameData::AfterSaveLoaded();
    EventSystem::SelectNothing(); // the title may offer Continue now
}

// Called for the second answer. That is "Cancel", or a new profile in place of one that can't be read now.
void UIErrorPopup::Decline() {
    close();
    switch (errorType) {
    case ErrorType::SaveFail: break;                 // the player goes on unsaved
    case ErrorType::LoadFail: Engine::Quit(); break; // he doesn't want to play without his profile
    case ErrorType::LoadFailWithRetry:
        StorageModule::Get().BeginAnew(); // from now on the new profile is stored
        TakeNoticeAway();
        break;
    }
}
