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

COMPONENT(QuitPanel)
COMPONENT(LoseProgressPanel)

namespace {
using Panel = MainMenu::Panel;

// The title's first button is there while a stored run can be continued.
void UpdateContinueButton() {
    UIRoot::Get()->MainPanel()->buttons.at(0)->Object().SetActive(GameData::canContinueLastGame);
}
}

// Asks whether to leave: the program, if the title was open before, or else the run.
void QuitPanel::Enabled() {
    disableBack = false;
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

// Ends the program from the title, or else the run. `saveBeforeQuit` means that the player will go on with it later.
void QuitPanel::YesButton() {
    const bool isFromTitle = Menu().formerPanel == Panel::Main;
    if (isFromTitle) return Engine::Quit();
    if (saveBeforeQuit)
        GameData::FindInstance()->Store(/*storeWithCurrentRunData=*/true, /*onLoadLevelSave=*/false);
    else
        GameData::canContinueLastGame = false; // QuitToMenuAction gives the run up
    QuitToMenu();
}

void QuitPanel::NoButton() {
    if (!disableBack) Menu().Back(Object());
}

// The fade runs on the root of the interface, because this panel hides itself meanwhile.
void QuitPanel::QuitToMenu() {
    disableBack = true;
    const auto quit = [panel = Ref<QuitPanel>(this)] { panel->QuitToMenuAction(); };
    UIRoot::Get()->StartRoutine(GameplayTools::FadeOutAndInvokeMethod(quit, kBlackPage));
}

// Ends the run and opens the title. Called while the screen is black.
void QuitPanel::QuitToMenuAction() {
    const bool isRunGivenUp = !saveBeforeQuit; // else YesButton has stored it
    GameplayTools::QuitGameAndGotoMenu(/*destroyEverything=*/false, isRunGivenUp);
    Object().SetActive(false);
}

// Selects an answer, so that the keys and the pad have one to begin with.
void QuitPanel::HighlightFirstButton() {
    const Button& answer = *FirstAnswer();
    if (const Ref<EventSystem> events = EventSystem::Current()) events->Select(answer.Object());
    if (const Ref<Animator> animator = answer.GetComponent<Animator>()) animator->SetTrigger("Highlighted");
}

void LoseProgressPanel::ShowQuestion(bool isFromTitle) const {
    const bool leavesFriend = !isFromTitle && TorvexMultiplayer::HasJoined();
    questionText->text = LocalizedText(leavesFriend ? "LoseProgressPanel.LeaveFriend" : "LoseProgressPanel.Question");
}

// A friend who is about to join may press a button before he has read anything.
Ref<Button> LoseProgressPanel::FirstAnswer() const {
    const bool isForTwo = GameMaster::gm->multiplayerMode == GameMaster::MultiplayerMode::LocalCoop;
    return Menu().formerPanel == Panel::Main && isForTwo ? noButton : yesButton;
}

// The player agrees to lose the run that he plays, or the stored one.
void LoseProgressPanel::YesButton() {
    GameData::canContinueLastGame = false; // as long as a run can be continued, the title asks this question again
    const bool isFromRun = Menu().formerPanel == Panel::Pause;
    if (isFromRun)
        QuitToMenu();
    else
        ReplaceStoredRun();
}

// On the title the stored run is given up, and a new one begins.
void LoseProgressPanel::ReplaceStoredRun() {
    GameData::FindInstance()->continuingLastGame = false;
    GameplayTools::GiveUpStoredRun();
    GoOnToNewRun();
    Object().SetActive(false);
    UpdateContinueButton();
}

// Goes on as the title would have without the question. It has noted in `multiplayerMode` what the player wanted.
void LoseProgressPanel::GoOnToNewRun() {
    using Mode = GameMaster::MultiplayerMode;
    const Mode chosenMode = GameMaster::gm->multiplayerMode;
    if (chosenMode == Mode::Singleplayer) return UIRoot::Get()->MainPanel()->PlayButton(); // which asks no more
    const Panel whereFriendJoins = chosenMode == Mode::LocalCoop ? Panel::AddPlayer : Panel::LobbiesList;
    Menu().StartRoutine(Menu().GuiFadeGotoPanelAnimation(whereFriendJoins, Panel::Main, Object()));
}

// The run stays, and the menu goes back to the screen that asked. If a friend's invitation had led to the question, it
// is refused with it, or the title would follow it and ask once more.
void LoseProgressPanel::NoButton() {
    const bool isFromRun = Menu().formerPanel == Panel::Pause; // asked now, because going back may change it
    QuitPanel::NoButton();
    if (!isFromRun) UpdateContinueButton();
    LobbiesListPanel::connectToLobby = 0;
    LobbiesListPanel::sessionHandle.clear();
}
