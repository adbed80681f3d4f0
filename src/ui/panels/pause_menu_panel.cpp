#include "ui/panels/pause_menu_panel.h"

#include "common/current.h"
#include "common/prefab_reference.h"
#include "coop/messages/session_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/ui/canvas.h"
#include "engine/ui/layout.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "engine/web_page.h"
#include "hero/platformer_character_2d.h"
#include "presentation/devices/device_popups.h"
#include "presentation/sound/sound_trigger.h"
#include "progression/tutorial_ui.h"
#include "ui/gameplay_tools.h"
#include "ui/panels/confirm_panel.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/quit_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"

COMPONENT(PauseMenuPanel)

namespace {
constexpr float kHighestPauseRow = 76; // a short list stays together

// What is pressed in the menu isn't meant for the heroes. Each of them listens again once the button is let go.
void KeepPressesFromHeroes() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        hero->blockUseInput = true;
        hero->blockJumpInput = true;
    }
}
}

void PauseMenuPanel::Created() {
    buttons = MainMenu::ListButtons(*layoutGroup);
    Menu().HideDeadEnds(buttons, screens);
    versionName->text = "v." + GameData::FindInstance()->BuildVersion()->buildName;
}

// Shows what can be chosen in this run. The list closes up around it.
void PauseMenuPanel::Enabled() {
    OfferButtons();
    OfferToSave();
    MainMenu::FixButtonsNavigation(buttons);
    MainMenu::FixLayoutGroupHeight(buttons, *layoutGroup);
    layoutGroup->cellSize.y = std::min(layoutGroup->cellSize.y, kHighestPauseRow);
    if (shouldAnimateLogo) logoAnimator->SetTrigger("t_show");
    shouldAnimateLogo = false;
}

// Shows the buttons that mean something in this run.
void PauseMenuPanel::OfferButtons() const {
    OfferChangesOfPlayers();
    const bool isHost = TorvexMultiplayer::IsHost();
    const bool isEasy = GameData::FindInstance()->gameMode == GameData::GameMode::Easy;
    easyModeButton->Object().SetActive(isEasy && isHost && Menu().ScreenOf(MainMenu::Panel::EasyModeAdjustement));
    restartButton->interactable = isHost;
}

// On this device a second player may join or leave during a run. Online there is a list of the players instead.
void PauseMenuPanel::OfferChangesOfPlayers() const {
    const SessionData& session = *SessionData::FindInstance();
    const bool isOnline = IsPlayedOnline();
    const bool isModeForOne = GameData::FindInstance()->gameMode == GameData::GameMode::TimeShift;
    const bool mayJoinOrSwap = session.IsCoOp() || !isModeForOne; // two may always change their devices
    const bool canFirstGoOnAlone = IsInPlay(session.player);      // not after he has fallen
    coopButton->Object().SetActive(!isOnline && mayJoinOrSwap);
    aloneButton->Object().SetActive(session.isLocalCoOp() && canFirstGoOnAlone);
    playersButton->Object().SetActive(isOnline && Menu().ScreenOf(MainMenu::Panel::Players));
}

// Where the run can't be stored, the menu says why.
void PauseMenuPanel::OfferToSave() const {
    const bool canSave = GameData::CanSaveAndQuit();
    saveAndQuitButton->interactable = canSave;
    whyNotSaved->Object().SetActive(!canSave);
    whyNotSaved->localizedKey =
        TorvexMultiplayer::IsHost() ? "MainMenu.PauseMenu.NotSavedHere" : "MainMenu.PauseMenu.SavedByHost";
    whyNotSaved->UpdateText();
}

// The button for a second player also changes the devices of two.
void PauseMenuPanel::Opened() {
    Menu().ShowHowToSelect();
    HighlightFirstButton();
    coopLabel->localizedKey =
        SessionData::FindInstance()->IsCoOp() ? "AddPlayerPanel.Change" : "MainMenu.MainPanel.Coop";
    coopLabel->UpdateText();
}

void PauseMenuPanel::HighlightFirstButton() {
    GameplayTools::HighlightFirstButton(Object());
}

// The pause ends with the button that began it, or with Cancel.
void PauseMenuPanel::Update() {
    if (DevicePopup::IsMenuCovered()) return;
    KeepPressesFromHeroes(); // also the one that closes this menu now
    const bool isQuestionInFront = UIRoot::Get()->ConfirmPanel()->IsActiveAndEnabled();
    buttonsCanvasGroup->blocksPointer = !isQuestionInFront;
    const bool isPauseOver = GameMaster::GetButtonDown("Pause") || MainMenu::WasCancelPressed();
    if (!isPauseOver) return;
    PrefabReference::GetInstance()->soundTriggerMenuEscape->Play(Object());
    Continue();
}

void PauseMenuPanel::Continue() {
    Menu().Close();
}

// A window opens that doesn't wait until this player is back.
void PauseMenuPanel::GiveWay() {
    if (Menu().Object().IsActive()) UIRoot::Get()->PauseMenuPanel()->Continue();
}

// Asks whether the second local player shall leave.
void PauseMenuPanel::PlayAloneButton() {
    const auto sendAway = [this] {
        GameMaster::SetCoopActive(false, {}, /*online=*/false);
        UIRoot::Get()->ConfirmPanel()->Object().SetActive(false);
        Continue();
    };
    UIRoot::Get()->ConfirmPanel()->Ask(MainMenu::Panel::Pause, Object(), sendAway, "MainMenu.PlayAlone.Text");
}

// Asks whether the run shall begin anew.
void PauseMenuPanel::OnButtonClickResetSession() {
    const auto reset = [this] { ResetSession(); };
    UIRoot::Get()->ConfirmPanel()->Ask(MainMenu::Panel::Pause, Object(), reset, "MainMenu.ConfirmPanel.Restart");
}

// Begins the run anew, behind a black page.
void PauseMenuPanel::ResetSession() {
    const auto reset = [panel = Ref<PauseMenuPanel>(this)] { panel->ResetAction(); };
    UIRoot::Get()->StartRoutine(GameplayTools::FadeOutAndInvokeMethod(reset, kBlackPage));
}

// The player gives this run up, and begins a new one. A friend's device does the same.
void PauseMenuPanel::ResetAction() {
    if (TorvexMultiplayer::IsHost()) RestartGameMessage::Send();
    GameplayTools::EndRun(GameplayTools::RunEnd::GivenUp);
    GameplayTools::RestartGameCutScene(GameplayTools::FindBookToBegin(), /*cleanSession=*/true);
    UIRoot::Get()->ConfirmPanel()->Object().SetActive(false);
    Continue();
}

void PauseMenuPanel::QuitButton() {
    UIRoot::Get()->LoseProgressPanel()->saveBeforeQuit = false;
    LeaveTo(MainMenu::Panel::LoseProgress);
}

void PauseMenuPanel::SaveAndQuitPanel() {
    UIRoot::Get()->QuitPanel()->saveBeforeQuit = true;
    LeaveTo(MainMenu::Panel::Quit);
}

void PauseMenuPanel::UINewsletterPanelButton() {
    OpenWebPage(newsletterAddress);
}

void PauseMenuPanel::OpenTwitterButton() {
    OpenWebPage(socialAddress);
}

void PauseMenuPanel::DiscordButton() {
    OpenWebPage(communityAddress);
    DeveloperTools::AnalyticsCustomEvent(DeveloperTools::AnalyticsEventType::discordvisited);
}

void PauseMenuPanel::LeaveTo(MainMenu::Panel where) {
    Menu().GoToPanel(where, MainMenu::Panel::Pause, Object());
}
