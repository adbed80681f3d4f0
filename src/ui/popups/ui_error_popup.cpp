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

void UIErrorPopup::Enable(ErrorType type) {
    errorType = type;
    UIRoot::Get()->shouldShowErrorPopup = true;
}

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

void UIErrorPopup::Accept() {
    close();
    StorageModule::Get().storageDisabled = false;
    StorageModule::Tell(""); // so that a second failure is news again
    if (errorType == ErrorType::SaveFail) GameData::FindInstance()->StoreKeepingRun();
    if (errorType != ErrorType::LoadFailWithRetry) return;
    GameData::FindInstance()->LoadFromStorageModule();
    GameData::AfterSaveLoaded();
    if (const Ref<EventSystem> events = EventSystem::Current()) events->Select({}); // the title may offer Continue now
}

void UIErrorPopup::Decline() {
    close();
    if (errorType == ErrorType::LoadFail) Engine::Quit();
    if (errorType != ErrorType::LoadFailWithRetry) return;
    StorageModule::Get().BeginAnew();
    StorageModule::Tell("");
}
