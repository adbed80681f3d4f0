#pragma once
#include "ui/panels/main_menu.h"

// Asks before quitting: from the main menu it ends the game, from a run it returns to the main menu.
class QuitPanel : public Component, public MenuScreen {
public:
    Ref<Button> yesButton, noButton;
    Ref<Text> titleText, questionText;
    Ref<SceneObject> mainLogo, pauseLogo; // shown when opened from the main menu, and from a run
    bool saveBeforeQuit = false;          // saves the run, so that it can be continued
    bool disableBack = false;             // set once quitting has begun; No then does nothing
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

protected:
    virtual void ShowQuestion(bool isFromTitle) const;
    virtual Ref<Button> FirstAnswer() const { return yesButton; }
};

// Asks before a new run takes the place of a stored one, or a run is left without storing it.
class LoseProgressPanel : public QuitPanel {
public:
    void YesButton() override;
    void NoButton() override;

protected:
    void ShowQuestion(bool isFromTitle) const override;
    Ref<Button> FirstAnswer() const override;

private:
    void ReplaceStoredRun();
    void GoOnToNewRun();
};
