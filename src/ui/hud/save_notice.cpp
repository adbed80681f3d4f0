#include "core/profile/storage_module.h"
#include "engine/ui/text.h"
#include "ui/popups/ui_error_popup.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"

// A slip of paper that tells on every screen what is wrong with the save file, for as long as something is. What
// loses progress also opens the error popup.
class SaveNotice : public Component {
public:
    Ref<SceneObject> slip;
    Ref<Text> label;
    FIELDS(slip, label)

    void Created() override {
        StorageModule::whenNoticeChanged.Add(*this, [this] { Show(); });
        Show();
    }

private:
    void Show() {
        const std::string& key = StorageModule::notice;
        slip->SetActive(!key.empty());
        if (key.empty()) return;
        label->text = LocalizedText(key);
        AskWhatToDo(key);
    }

    // Opens the popup for those notices that tell of lost progress.
    static void AskWhatToDo(std::string_view notice) {
        using enum UIErrorPopup::ErrorType;
        if (notice == "SaveFile.NotWritten") OpenPopup(SaveFail);
        if (notice == "SaveFile.Lost") OpenPopup(LoadFail);
        if (notice == "SaveFile.NotRead") OpenPopup(LoadFailWithRetry);
    }
    static void OpenPopup(UIErrorPopup::ErrorType error) { UIRoot::Get()->UIErrorPopup()->Enable(error); }
};
COMPONENT(SaveNotice)
