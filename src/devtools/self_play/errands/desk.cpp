#include "devtools/self_play/errand.h"
#include "ui/modes/change_difficulty_panel.h"
#include "ui/panels/desk_panel.h"
#include "ui/ui_root.h"

namespace {
// Opens the comic book that was asked for in the mode that was, also if the profile hasn't earned them.
class OpenComic : public Errand {
    bool Play(Bot& bot) override {
        const Ref<DeskPanel> desk = UIRoot::Get() ? UIRoot::Get()->DeskPanel() : nullptr;
        if (!desk || !desk->IsActiveAndEnabled()) return false;
        // A profile that has earned new modes is shown them first.
        if (desk->chooseDifficultyGameObject->IsActiveAndEnabled()) {
            bot.controls.Tap("Cancel");
            return true;
        }
        if (!desk->isOnTop) return false;
        if (desk->activePage == DeskPanel::ActivePage::Handbook) {
            bot.controls.Hold("HorizontalMenu");
        } else if (!desk->lockedInEpilogue && desk->iComic != bot.options.book - 1) {
            bot.controls.Tap("MenuAdditionalAction");
        } else {
            GameData& profile = *GameData::FindInstance();
            profile.gameMode = bot.options.mode.value_or(profile.gameMode);
            desk->comicsList.at(size_t(desk->iComic)).UnlockedComic(true);
            bot.controls.Tap("Submit");
        }
        return true;
    }
};
ERRAND(OpenComic, Urgency::Screen)
}
