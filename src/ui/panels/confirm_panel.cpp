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
    hasSaidYes_ = false;
    yesButton->clicked.RemoveAll();
    yesButton->clicked.Add(*this, [this, yes = std::move(yes)] {
        hasSaidYes_ = true;
        yes();
    });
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

// After a Yes the options only hide this panel, so they are opened again here. Others who ask go on by themselves.
void ConfirmPanel::Disabled() {
    if (!hasSaidYes_) return;
    const bool haveOptionsAsked = Menu().formerPanel == Panel::Options;
    if (haveOptionsAsked) Menu().Back();
}
