#pragma once
#include "ui/main_menu.h"

class LocalizedTextLabel;

// The menu of a paused game.
class PauseMenuPanel : public Component, public MenuScreen {
public:
    Ref<GridLayout> layoutGroup;
    Ref<LocalizedTextLabel> coopLabel;
    std::vector<Ref<Button>> buttons;
    std::vector<MainMenu::Panel> screens; // where each button leads
    bool shouldAnimateLogo = true;        // when it is next shown
    FIELDS(layoutGroup, coopLabel, screens)

    void Continue(bool unPause);
    void OptionsButton() { LeaveTo(MainMenu::Panel::Options); }
    void ControlsButton() { LeaveTo(MainMenu::Panel::Controls); }
    void CoopButton(); // adds or removes a second local player
    void QuitButton(); // without saving
    OPERATIONS(Continue, OptionsButton, ControlsButton, CoopButton, QuitButton)

    void ResetSession(); // a new run in the book in which this one began, behind a black page
    void ResetAction();
    void HighlightFirstButton();

    void Created() override;
    void Update() override;
    void Opened() override;

private:
    void LeaveTo(MainMenu::Panel where);
};
