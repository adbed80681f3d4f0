#pragma once
#include "ui/panels/main_menu.h"

class Animator;

// The main menu's first screen. It lists only the choices that are available now.
class MainPanel : public Component, public MenuScreen {
public:
    Ref<GridLayout> layoutGroup; // its children are the buttons
    bool isOnTop = false;        // no other screen is in front
    Ref<Text> versionName;
    bool shouldAnimateLogo = true;
    Ref<Animator> logoAnimator;
    bool didGoToAttractMode = false;  // at a trade show the game plays itself until somebody comes
    std::vector<Ref<Button>> buttons; // the first continues a stored run, the second begins a new one
    // Where each button leads. One whose screen doesn't exist is hidden.
    std::vector<MainMenu::Panel> screens;
    bool instantlyGoToDeskAfterGameCompleted = false;
    FIELDS(layoutGroup, versionName, logoAnimator, screens)

    void ContinueButton();
    void PlayButton();
    void GoToCoop(bool online);
    void OptionsButton() { LeaveTo(MainMenu::Panel::Options); }
    void ControlsButton() { LeaveTo(MainMenu::ControlsInUse()); }
    void CreditsButton() { LeaveTo(MainMenu::Panel::Credits); }
    void AchievementsButton() { LeaveTo(MainMenu::Panel::Achievements); }
    void LeaderboardsButton() { LeaveTo(MainMenu::Panel::Leaderboard); }
    void QuitButton() { LeaveTo(MainMenu::Panel::Quit); }
    OPERATIONS(ContinueButton, PlayButton, GoToCoop, OptionsButton, ControlsButton, CreditsButton, AchievementsButton,
               LeaderboardsButton, QuitButton)

    void proceedWithCoop(bool online, bool isGoingToContinue);
    static void ContinueSavedGame(const Ref<SceneObject>& fromObject);
    static bool IsPlayerNew(); // was never asked how hard the game should be
    void CoopContinueButtonText();
    void StartRun(); // with all heroes that have joined
    void HighlightFirstButton();
    void DisableCoop();

    void Created() override;
    void Enabled() override;
    void Update() override;
    void FocusChanged(bool hasFocus) override;
    void Opened() override;

private:
    void LeaveTo(MainMenu::Panel where);
    void LeaveIfDue(bool isTitleLoaded);
    bool IsAttractModeDue() const;
    void GoToAttractMode();
    void GoToDeskForNextRun();
    void ContinueOnline();
    void ContinueWithSecondPlayer();
    void BeginForTwo(bool online);
    void ShowButtons();
    void OfferToContinue(bool canContinue);
    void KeepSelection();

    bool offersRun_ = false; // the first button is there, and says what it goes on with
};
