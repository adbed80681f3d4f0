#pragma once
#include "ui/panels/main_menu.h"

class Button;
class Text;

// A yes-or-no question.
class ConfirmPanel : public Component {
public:
    Ref<Text> questionText;
    Ref<Button> yesButton, noButton;
    Ref<SceneObject> logo;
    FIELDS(questionText, yesButton, noButton, logo)

    // Shows the question in place of `screen`, to which No leads back. Whoever asks also hides the panel after a Yes.
    void Ask(MainMenu::Panel from, const Ref<SceneObject>& screen, std::function<void()> yes,
             std::string_view question);

    void Back();
    OPERATIONS(Back)

    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    MainMenu::Panel wayBackOfAsker_ = MainMenu::Panel::Main; // where the screen that asks leads back to
    bool hasSaidYes_ = false;                                // to the last question
};
