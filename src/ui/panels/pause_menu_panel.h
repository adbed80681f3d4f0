#pragma once
#include "ui/panels/main_menu.h"

class Animator;
class CanvasGroup;
class LocalizedTextLabel;

// The menu of a paused game.
class PauseMenuPanel : public Component, public MenuScreen {
public:
    Ref<CanvasGroup> buttonsCanvasGroup;
    Ref<GridLayout> layoutGroup;
    Ref<Text> versionName;
    bool shouldAnimateLogo = true; // when it is next shown
    Ref<Animator> logoAnimator;
    std::vector<Ref<Button>> buttons;
    std::vector<MainMenu::Panel> screens; // where each button leads
    Ref<Button> coopButton, aloneButton, playersButton, easyModeButton, restartButton,
        saveAndQuitButton; // not always offered
    Ref<LocalizedTextLabel> coopLabel, whyNotSaved;
    std::string newsletterAddress, socialAddress, communityAddress; // of web pages; an empty one opens nothing
    FIELDS(buttonsCanvasGroup, layoutGroup, versionName, logoAnimator, screens, coopButton, aloneButton, playersButton,
           easyModeButton, restartButton, saveAndQuitButton, coopLabel, whyNotSaved, newsletterAddress, socialAddress,
           communityAddress)
    NEEDS("logoAnimator parameters: t_show")

    void Continue();
    static void GiveWay(); // a window opens that doesn't wait until this player is back
    void StatsButton() { LeaveTo(MainMenu::Panel::Stats); }
    void OptionsButton() { LeaveTo(MainMenu::Panel::Options); }
    void ControlsButton() { LeaveTo(MainMenu::ControlsInUse()); }
    void PlayersButton() { LeaveTo(MainMenu::Panel::Players); }
    void EasyModeButton() { LeaveTo(MainMenu::Panel::EasyModeAdjustement); }
    void ReassignControllersButton() { LeaveTo(MainMenu::Panel::AddPlayer); }
    void AchievementsButton() { LeaveTo(MainMenu::Panel::Achievements); }
    void PlayAloneButton();           // sends the second local player away, and asks first
    void OnButtonClickResetSession(); // asks first
    void QuitButton();                // without saving
    void SaveAndQuitPanel();
    void UINewsletterPanelButton();
    void OpenTwitterButton();
    void DiscordButton();
    OPERATIONS(Continue, StatsButton, OptionsButton, ControlsButton, PlayersButton, EasyModeButton,
               ReassignControllersButton, AchievementsButton, PlayAloneButton, OnButtonClickResetSession, QuitButton,
               SaveAndQuitPanel, UINewsletterPanelButton, OpenTwitterButton, DiscordButton)

    void ResetSession(); // restarts the run, behind a black page
    void ResetAction();
    void HighlightFirstButton();

    void Created() override;
    void Enabled() override;
    void Update() override;
    void Opened() override;

private:
    void OfferButtons() const;
    void OfferChangesOfPlayers() const;
    void OfferToSave() const;
    void LeaveTo(MainMenu::Panel where);
};
