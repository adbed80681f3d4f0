#include "ui/panels/confirm_panel.h"

#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "ui/gameplay_tools.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"

COMPONENT(ConfirmPanel)

namespace {
using Panel = MainMenu::Panel;
}

void ConfirmPanel::Ask(Panel from, const Ref<SceneObject>& screen, std::function<void()> yes,
                       std::string_view question) {
    beforeThat_ = Menu().formerPanel;
    Menu().GoToPanel(Panel::Confirm, from, screen);
    questionText->text = LocalizedText(question);
    yesButton->clicked.RemoveAll();
    yesButton->clicked.Add(*this, std::move(yes));
}

void ConfirmPanel::Enabled() {
    if (logo) logo->SetActive(Menu().formerPanel == Panel::Pause);
    Menu().ShowHowToGoBack(*this, [this] { Back(); });
    GameplayTools::HighlightFirstButton(Object());
}

void ConfirmPanel::Update() {
    if (MainMenu::WasCancelPressed()) Back();
}

void ConfirmPanel::Back() {
    Menu().Back(Object());
    Menu().formerPanel = beforeThat_;
}

// An option that has done its work hides the question; the options come back then.
void ConfirmPanel::Disabled() {
    if (!Object().IsActiveSelf() && Menu().currentPanel == Panel::Confirm && Menu().formerPanel == Panel::Options)
        Menu().Back();
}
