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
}

// Asks for the popup. UIRoot opens it in the next frame.
void UIErrorPopup::Enable(ErrorType type) {
    errorType = type;
    UIRoot::Get()->shouldShowErrorPopup = true;
}

// Says what has failed, and holds the game until the player has answered.
void UIErrorPopup::SetActiveTrue() {
    Object().SetActive(true);
    const ErrorKeys& keys = kKeysByError[Index(errorType)];
    message->text = LocalizedText(keys.body);
    ShowAnswers(keys.accept, keys.decline);
    HoldInput();
    PauseRun();
    // Unless the player says so, nothing takes the place of the lost profile.
    StorageModule::Get().storageDisabled = errorType != ErrorType::SaveFail;
}

// Tries again what has failed. A profile that is lost for good is given up.
void UIErrorPopup::Accept() {
    close();
    StorageModule::Get().storageDisabled = false;
    StorageModule::Tell(""); // so that a second failure is news again
    switch (errorType) {
    case ErrorType::SaveFail: GameData::FindInstance()->StoreKeepingRun(); break;
    case ErrorType::LoadFail: break;
    case ErrorType::LoadFailWithRetry: LoadAgain(); break;
    }
}

void UIErrorPopup::LoadAgain() {
    GameData::FindInstance()->LoadFromStorageModule();
    GameData::AfterSaveLoaded();
    if (const Ref<EventSystem> events = EventSystem::Current()) events->Select({}); // the title may offer Continue now
}

// Without the lost profile the player may quit, or begin a new one in its place.
void UIErrorPopup::Decline() {
    close();
    if (errorType == ErrorType::LoadFail) Engine::Quit();
    if (errorType == ErrorType::LoadFailWithRetry) {
        StorageModule::Get().BeginAnew();
        StorageModule::Tell("");
    }
}
