#pragma once
#include "ui/main_menu.h"

// Asks before the player leaves: from the title the game ends, from a run it goes back to the title.
class QuitPanel : public Component, public MenuScreen {
public:
    Ref<Button> yesButton, noButton;
    Ref<Text> titleText, questionText;
    Ref<SceneObject> mainLogo, pauseLogo; // over the question from the title, and from a run
    bool saveBeforeQuit = false;          // the run can be taken up again
    bool disableBack = false;             // there is no way back any more
    FIELDS(yesButton, noButton, titleText, questionText, mainLogo, pauseLogo)

    virtual void YesButton();
    virtual void NoButton();
    OPERATIONS(YesButton, NoButton)

    void QuitToMenu();
    void QuitToMenuAction();
    void HighlightFirstButton();

    void Enabled() override;
    void Update() override;
    void Disabled() override { saveBeforeQuit = false; }
    void Opened() override { HighlightFirstButton(); }
};

// Asks before a new run takes the place of a stored one, or a run is left without storing it.
class LoseProgressPanel : public QuitPanel {
public:
    void YesButton() override;
    void NoButton() override;
};
