#include "ui/panels/confirm_panel.h"

#include "common/parts/lifetimes.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "ui/gameplay_tools.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"

COMPONENT(ConfirmPanel)

namespace {
using Panel = MainMenu::Panel;
}

// Shows the question in place of the screen that asks, and goes back there after No.
void ConfirmPanel::Ask(Panel from, const Ref<SceneObject>& screen, std::function<void()> yes,
                       std::string_view question) {
    wayBackOfAsker_ = Menu().formerPanel;
    Menu().GoToPanel(Panel::Confirm, from, screen);
    questionText->text = LocalizedText(question);
    yesButton->clicked.RemoveAll();
    yesButton->clicked.Add(*this, std::move(yes));
}

void ConfirmPanel::Enabled() {
    const bool isAskedInRun = Menu().formerPanel == Panel::Pause;
    SetShown(logo, isAskedInRun);
    Menu().ShowHowToGoBack(*this, [this] { Back(); });
    GameplayTools::HighlightFirstButton(Object());
}

void ConfirmPanel::Update() {
    if (MainMenu::WasCancelPressed()) Back();
}

void ConfirmPanel::Back() {
    Menu().Back(Object());
    Menu().formerPanel = wayBackOfAsker_;
}

// Opens the options again if they have asked and the player has said Yes: they only hide this panel then. After a No
// the menu has gone back already.
void ConfirmPanel::Disabled() {
    const bool wasHiddenWithMenu = Object().IsActiveSelf();
    const bool wasAnsweredWithYes = !wasHiddenWithMenu && Menu().currentPanel == Panel::Confirm;
    const bool haveOptionsAsked = Menu().formerPanel == Panel::Options;
    if (wasAnsweredWithYes && haveOptionsAsked) Menu().Back();
}
