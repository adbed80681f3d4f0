#include "ui/panels/quit_panel.h"

#include "coop/lobby/lobbies_list_panel.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/run/run_life_cycle.h"
#include "engine/animation/animator.h"
#include "engine/engine.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "ui/gameplay_tools.h"
#include "ui/panels/main_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

COMPONENT(QuitPanel)
COMPONENT(LoseProgressPanel)

namespace {
using Panel = MainMenu::Panel;

// The title's first button goes on with the stored run.
void ShowContinueButton() {
    UIRoot::Get()->MainPanel()->buttons.at(0)->Object().SetActive(GameData::canContinueLastGame);
}
}

void QuitPanel::Enabled() {
    disableBack = false;
    UIButtons& prompts = *Menu().buttons;
    prompts.DeactivateButton(prompts.LeftButtons.at(1));
    prompts.DeactivateButton(prompts.RightButtons.at(1));
    Menu().ShowHowToGoBack(*this, [this] { NoButton(); });

    const bool isFromTitle = Menu().formerPanel == Panel::Main;
    ShowQuestion(isFromTitle);
    HighlightFirstButton();
    mainLogo->SetActive(isFromTitle);
    pauseLogo->SetActive(!isFromTitle);
}

void QuitPanel::ShowQuestion(bool isFromTitle) const {
    titleText->text = LocalizedText("LoseProgressPanel.Title");
    questionText->text = LocalizedText(isFromTitle ? "MainMenu.Quit.Text" : "MainMenu.Quit.ToMenu");
}

void QuitPanel::Update() {
    if (MainMenu::WasCancelPressed()) NoButton();
}

void QuitPanel::YesButton() {
    if (Menu().formerPanel == Panel::Main) return Engine::Quit();
    if (saveBeforeQuit)
        GameData::FindInstance()->Store(true, false);
    else
        GameData::canContinueLastGame = false;
    QuitToMenu();
}

void QuitPanel::NoButton() {
    if (!disableBack) Menu().Back(Object());
}

void QuitPanel::QuitToMenu() {
    disableBack = true;
    UIRoot::Get()->StartRoutine(GameplayTools::FadeOutAndInvokeMethod(
        [panel = Ref<QuitPanel>(this)] { panel->QuitToMenuAction(); }, {0, 0, 0, 1}));
}

void QuitPanel::QuitToMenuAction() {
    GameplayTools::QuitGameAndGotoMenu(false, !saveBeforeQuit);
    Object().SetActive(false);
}

void QuitPanel::HighlightFirstButton() {
    const Button& answer = *FirstAnswer();
    if (Ref<EventSystem> events = EventSystem::Current()) events->Select(answer.Object());
    if (Ref<Animator> animator = answer.GetComponent<Animator>()) animator->SetTrigger("Highlighted");
}

void LoseProgressPanel::ShowQuestion(bool isFromTitle) const {
    const bool isGuest = !isFromTitle && TorvexMultiplayer::HasJoined();
    questionText->text = LocalizedText(isGuest ? "LoseProgressPanel.LeaveFriend" : "LoseProgressPanel.Question");
}

// A friend who is about to join may press a button before he has read anything.
Ref<Button> LoseProgressPanel::FirstAnswer() const {
    const bool isForTwo = GameMaster::gm->multiplayerMode == GameMaster::MultiplayerMode::LocalCoop;
    return Menu().formerPanel == Panel::Main && isForTwo ? noButton : yesButton;
}

void LoseProgressPanel::YesButton() {
    GameData::canContinueLastGame = false;
    if (Menu().formerPanel == Panel::Pause) return QuitToMenu();
    GameData::FindInstance()->continuingLastGame = false;
    GameplayTools::GiveUpStoredRun();
    using Mode = GameMaster::MultiplayerMode;
    const Mode mode = GameMaster::gm->multiplayerMode;
    if (mode == Mode::Singleplayer)
        UIRoot::Get()->MainPanel()->PlayButton();
    else
        Menu().StartRoutine(Menu().GuiFadeGotoPanelAnimation(
            mode == Mode::LocalCoop ? Panel::AddPlayer : Panel::LobbiesList, Panel::Main, Object()));
    Object().SetActive(false);
    ShowContinueButton();
}

void LoseProgressPanel::NoButton() {
    QuitPanel::NoButton();
    if (Menu().formerPanel != Panel::Pause) ShowContinueButton();
    LobbiesListPanel::connectToLobby = 0;
    LobbiesListPanel::sessionHandle.clear();
}
