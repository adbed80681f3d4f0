#include "common/texts.h"
#include "core/game_master.h"
#include "core/run/end_world_panel.h"
#include "devtools/developer_tools.h"
#include "engine/engine.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "engine/web_page.h"
#include "progression/tutorial_ui.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/main_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"
#include "world/world.h"

// Thanks the player in front of the title: for completing the game, or before the program ends.
class ThankYouForPlayingPanel : public Component {
public:
    Ref<Text> buttonText, thanksMsgText;
    bool isOnQuit = false;
    // The pages on which a player can share the news. A button without an address is hidden.
    std::string twitterAddress, facebookAddress;
    Ref<SceneObject> twitterButton, facebookButton;
    FIELDS(buttonText, thanksMsgText, isOnQuit, twitterAddress, facebookAddress, twitterButton, facebookButton)

    void GoBackToMenu() {
        if (isOnQuit) return Engine::Quit();
        Object().SetActive(false);
        Menu().GoToMainMenu(true);
    }
    void TwitterPostButton() { Share(twitterAddress, Analytics::twittervisited); }
    void FacebookPostButton() { Share(facebookAddress, Analytics::facebookvisited); }
    OPERATIONS(GoBackToMenu, TwitterPostButton, FacebookPostButton)

    void Enabled() override {
        UIRoot& screens = *UIRoot::Get();
        screens.MainPanel()->Object().SetActive(false);
        const int mode = int(GameData::FindInstance()->gameMode);
        buttonText->text = LocalizedText(isOnQuit ? "MainMenu.MainPanel.Quit" : "ThankYouForPlayingPanel.ButtonTxt");
        thanksMsgText->text = LocalizedText(isOnQuit ? "ThankYouForPlayingPanel.ThanksMsg01"
                                                     : Join("ThankYouForPlayingPanel.ThanksMsgMode", mode));
        twitterButton->SetActive(!twitterAddress.empty());
        facebookButton->SetActive(!facebookAddress.empty());
        screens.GameOverPanel()->notEnoughInkForLevelUp = false;
        screens.GameOverPanel()->InstantlyCalculateAllSkillPoints();
        if (!isOnQuit) RecordCompletion(mode);
        GameMaster::gm->UnPause();

        UIButtons& prompts = *screens.UIButtons();
        prompts.DeactivateAllButtons();
        prompts.SetSideButton(prompts.RightButtons.at(0), "Confirm", 1, 4);
        prompts.RightButtons[0]->GetComponent<Button>()->clicked.Add(*this, [this] { GoBackToMenu(); });
    }

    void Update() override {
        UIRoot::Get()->MainPanel()->Object().SetActive(false);
        GameMaster::gm->inputEventSystem->SetActive(true);
        isAnswered_ = MainMenu::WasCancelPressed() || GameMaster::GetButtonDown("Submit");
    }

    // The title comes back only now, so that it doesn't see the same press.
    void LateUpdate() override {
        if (std::exchange(isAnswered_, false)) GoBackToMenu();
    }

private:
    using Analytics = DeveloperTools::AnalyticsEventType;

    static void RecordCompletion(int mode) {
        if (const auto& room = World::FindInstance()->currentLevel; !room || !room->isEditorStartingLevel) {
            GameMaster::ReportSession("GameCompleted");
            DeveloperTools::AnalyticsCustomEvent(Analytics::gamecompleted);
        }
        GameData& data = *GameData::FindInstance();
        if (data.highestDifficultyCompleted >= mode) return;
        data.contextualTutorialsStatus[Index(TutorialUI::ContextualTutorialStep::ChangeDifficultyVisited)] = false;
        data.highestDifficultyCompleted = mode;
    }

    static void Share(const std::string& address, Analytics event) {
        OpenWebPage(address);
        DeveloperTools::AnalyticsCustomEvent(event);
    }

    bool isAnswered_ = false;
};
COMPONENT(ThankYouForPlayingPanel)

// Where content switches `allowQuitting` off, the first wish to quit leads to the thanks, whose button then quits.
class QuitGameSplashScreen : public Component {
public:
    bool allowQuitting = true;
    bool testQuit = false; // acts once like a wish to quit
    FIELDS(allowQuitting, testQuit)

    bool QuitRequested() override {
        isThankingDue_ = !std::exchange(allowQuitting, true);
        return !isThankingDue_;
    }

    // The scene changes here, and not while the engine is still asking its components.
    void Update() override {
        if (std::exchange(testQuit, false)) QuitRequested();
        if (!std::exchange(isThankingDue_, false)) return;
        UIRoot::Get()->GetComponentInChildren<ThankYouForPlayingPanel>(true)->isOnQuit = true;
        EndWorldPanel::ShowThankYouForPLaying();
    }

private:
    bool isThankingDue_ = false;
};
COMPONENT(QuitGameSplashScreen)
