#include "core/common_elements_loader.h"
#include "devtools/quick_start.h"
#include "devtools/self_play/errand.h"
#include "ui/main_panel.h"
#include "ui/ui_root.h"

namespace {
// The title, page turns, the game-over screen and most windows go on with what they have selected themselves.
class Confirm : public Errand {
    bool Play(Bot& bot) override {
        bot.controls.Tap("Submit");
        return true;
    }
};
ERRAND(Confirm, Urgency::AnyScreen)

// A new profile can't open the later comics, so a run in one of them begins right from the title.
class OpenLaterBook : public Errand {
    bool Play(Bot& bot) override {
        if (bot.options.book == 1 || isOpened_ || !CommonElementsLoader::isMainMenu || !UIRoot::Get()) return false;
        if (!UIRoot::Get()->MainPanel()->IsActiveAndEnabled()) return false;
        QuickStart::NewRun(bot.options.book - 1);
        return isOpened_ = true;
    }

    bool isOpened_ = false;
};
ERRAND(OpenLaterBook, Urgency::Screen)
}
