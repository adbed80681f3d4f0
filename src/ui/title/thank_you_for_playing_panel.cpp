#include "ui/title/thank_you_for_playing_panel.h"

#include "core/game_master.h"
#include "core/run/end_world_panel.h"
#include "devtools/developer_tools.h"
#include "engine/engine.h"
#include "engine/log.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "engine/web_page.h"
#include "ui/panels/main_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

namespace {
using Analytics = DeveloperTools::AnalyticsEventType;

constexpr Prompt kThanked{"Confirm", 1, 4};

void Share(const std::string& address, Analytics event) {
    OpenWebPage(address);
    DeveloperTools::AnalyticsCustomEvent(event);
}
}

// Leads to the title, or ends the program if the player wanted that.
void ThankYouForPlayingPanel::GoBackToMenu() {
    if (isOnQuit) return Engine::Quit();
    Object().SetActive(false);
    Menu().GoToMainMenu(/*disableCoop=*/true);
}

void ThankYouForPlayingPanel::TwitterPostButton() {
    Share(twitterAddress, Analytics::twittervisited);
}

void ThankYouForPlayingPanel::FacebookPostButton() {
    Share(facebookAddress, Analytics::facebookvisited);
}

// Thanks the player who ends the game, or who has completed a mode.
void ThankYouForPlayingPanel::Enabled() {
    UIRoot& screens = *UIRoot::Get();
    screens.MainPanel()->Object().SetActive(false);
    buttonText->text = LocalizedText(isOnQuit ? "MainMenu.MainPanel.Quit" : "ThankYouForPlayingPanel.ButtonTxt");
    const std::string thanks =
        isOnQuit ? "ThankYouForPlayingPanel.ThanksMsg01" : Join("ThankYouForPlayingPanel.ThanksMsgMode", completedMode);
    thanksMsgText->text = LocalizedText(thanks);
    twitterButton->SetActive(!twitterAddress.empty());
    facebookButton->SetActive(!facebookAddress.empty());

    UIButtons& prompts = *screens.UIButtons();
    prompts.DeactivateAllButtons();
    prompts.Offer(prompts.RightButtons.at(0), kThanked, *this, [this] { GoBackToMenu(); });
}

// Waits for an answer. The title, which would react to the same buttons, stays hidden until GoBackToMenu opens it.
void ThankYouForPlayingPanel::Update() {
    UIRoot::Get()->MainPanel()->Object().SetActive(false);
    GameMaster::gm->inputEventSystem->SetActive(true); // GameMaster switches it off during play, and so all buttons
    isAnswered_ = MainMenu::WasCancelPressed() || GameMaster::GetButtonDown("Submit"); // LateUpdate acts on it
}

// The title comes back only now, so that it doesn't see the same press.
void ThankYouForPlayingPanel::LateUpdate() {
    if (!isAnswered_) return;
    isAnswered_ = false;
    GoBackToMenu();
}
COMPONENT(ThankYouForPlayingPanel)

// Where content switches `allowQuitting` off, the first wish to quit leads to the thanks, whose button then quits.
class QuitGameSplashScreen : public Component {
public:
    bool allowQuitting = true;
    bool testQuit = false; // acts once like a wish to quit
    FIELDS(allowQuitting, testQuit)

    // Returns whether the program may end.
    bool QuitRequested() override {
        isThankingDue_ = !allowQuitting;
        allowQuitting = true;
        return !isThankingDue_;
    }

    // The scene changes here, and not while the engine is still asking its components.
    void Update() override {
        if (testQuit) QuitRequested();
        testQuit = false;
        if (!isThankingDue_) return;
        isThankingDue_ = false;
        UIRoot::Get()->GetComponentInChildren<ThankYouForPlayingPanel>(kInactiveToo)->isOnQuit = true;
        EndWorldPanel::ShowThankYouForPLaying();
    }

private:
    bool isThankingDue_ = false;
};
COMPONENT(QuitGameSplashScreen)
