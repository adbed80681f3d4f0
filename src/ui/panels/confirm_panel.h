#pragma once
#include "engine/objects/component.h"

class Button;
class Text;

// A yes-or-no question. The screen that opens it sets what Yes does:
//     menu->GoToPanel(Panel::Confirm, Panel::Options, Object());
//     confirm->yesButton->clicked.RemoveAll();
//     confirm->yesButton->clicked.Add(*this, [this] { ResetPlayer(); });
class ConfirmPanel : public Component {
public:
    Ref<Text> questionText;
    Ref<Button> yesButton, noButton;
    Ref<SceneObject> logo;
    FIELDS(questionText, yesButton, noButton, logo)

    void Back();
    OPERATIONS(Back)

    void Enabled() override;
    void Update() override;
    void Disabled() override;
};
