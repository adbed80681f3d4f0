// The screens off the title that only show a text and a button or two.
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/run/stored_run.h"
#include "engine/time.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "ui/panels/main_menu.h"
#include "ui/panels/main_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"

namespace {
// Cancel and the Back prompt lead back, and a pad always has a button selected, if there is one.
class SmallScreen : public Component, public MenuScreen {
public:
    void Back() { Menu().Back(Object()); }
    OPERATIONS(Back)

    void Opened() override {
        Menu().ShowHowToGoBack(*this, [this] { Back(); });
        firstButton_ = GetComponentInChildren<Button>();
        if (firstButton_) firstButton_->Select();
    }
    void Update() override {
        if (firstButton_) UIRoot::ActivateDefaultButtonIfNeeded(firstButton_->Object());
        if (MainMenu::WasCancelPressed()) Back();
    }

private:
    Ref<Button> firstButton_;
};
COMPONENT(SmallScreen)

class CreditsPanel : public SmallScreen {
public:
    void Enabled() override { Menu().HideScore(); }
};
COMPONENT(CreditsPanel)

// Asks two players whether they go on with their stored run or begin a new one.
class CoopLoseProgressPanel : public SmallScreen {
public:
    void ResetProgressAndAddPlayerMenu() {
        GameMaster::gm->multiplayerMode = GameMaster::MultiplayerMode::LocalCoop;
        Menu().GoToPanel(MainMenu::Panel::LoseProgress, MainMenu::Panel::CoopLoadSave, Object());
    }
    void ContinueButton() {
        GameData& data = *GameData::FindInstance();
        if (GameData::canContinueLastGame && StoredRun::Look().isForTwo && data.AcceptStoredRun())
            MainPanel::ContinueSavedGame(Object());
    }
    OPERATIONS(ResetProgressAndAddPlayerMenu, ContinueButton)

    // After No to the next question the way back would lead here again.
    void Enabled() override { Menu().SetFormerPanel(MainMenu::Panel::Main); }
};
COMPONENT(CoopLoseProgressPanel)

// Says what to expect of online play, once after each start of the game.
class OnlineCoopBetaPopUp : public SmallScreen {
public:
    void PlayCoOp() { Menu().GoToPanel(MainMenu::Panel::LobbiesList, MainMenu::Panel::Main, Object()); }
    OPERATIONS(PlayCoOp)

    void Enabled() override { isSkipped_ = std::exchange(wasShown_, true); }
    void Update() override {
        if (std::exchange(isSkipped_, false)) return PlayCoOp();
        SmallScreen::Update();
    }

private:
    bool wasShown_ = false, isSkipped_ = false;
};
COMPONENT(OnlineCoopBetaPopUp)

// Takes an e-mail address and checks its form. The address goes nowhere: there is no service to send it to.
class UINewsletterPanel : public SmallScreen {
public:
    Ref<SceneObject> welcomeText;
    Ref<LocalizedTextLabel> commentText;
    Ref<Text> emailText;
    FIELDS(welcomeText, commentText, emailText)

    void OnClickSubmit() {
        if (submitted_) return Back();
        submit_ = true;
    }
    OPERATIONS(OnClickSubmit)

    void Enabled() override {
        Input::SetTyping(true);
        submit_ = submitted_ = false;
        email_.clear();
        welcomeText->SetActive(true);
        commentText->Object().SetActive(false);
    }
    void Disabled() override { Input::SetTyping(false); }

    void Update() override {
        constexpr Color kTyping{0, 0, 0, 1}, kSubmitted{0.8f, 0.8f, 0.8f, 1};
        if (!submitted_)
            for (const char typed : Input::TypedText()) Type(typed);
        if (std::exchange(submit_, false)) Submit();
        flashingTime_ = std::fmod(flashingTime_ + Time::UnscaledDelta(), 1.f);
        emailText->text = EscapeTags(email_) + (flashingTime_ < 0.5f && !submitted_ ? "|" : "");
        emailText->color = submitted_ ? kSubmitted : kTyping;
        SmallScreen::Update();
    }

private:
    void Type(char typed) {
        if (typed == '\n' || typed == '\r')
            submit_ = true;
        else if (typed != '\b')
            email_ += typed;
        else
            while (!email_.empty()) { // a letter may be several bytes long
                const bool isLettersFirstByte = (email_.back() & 0xc0) != 0x80;
                email_.pop_back();
                if (isLettersFirstByte) break;
            }
    }

    void Submit() {
        submitted_ = email_.find('@') != email_.npos && email_.find('.') != email_.npos;
        commentText->localizedKey = submitted_ ? "UINewsletterPanel.NotSent" : "UINewsletterPanel.Invalid";
        commentText->Object().SetActive(true);
        commentText->UpdateText();
    }

    std::string email_;
    bool submit_ = false, submitted_ = false;
    float flashingTime_ = 0; // seconds into the caret's blink
};
COMPONENT(UINewsletterPanel)
}
