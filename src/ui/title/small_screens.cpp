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

    void Enabled() override {
        isSkipped_ = wasRead_;
        wasRead_ = true;
    }
    void Update() override {
        if (!isSkipped_) return SmallScreen::Update();
        isSkipped_ = false;
        PlayCoOp();
    }

private:
    bool wasRead_ = false;
    bool isSkipped_ = false; // this time the screen only leads on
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
        if (isAccepted_)
            Back();
        else
            isSubmitted_ = true;
    }
    OPERATIONS(OnClickSubmit)

    void Enabled() override {
        Input::SetTyping(true);
        isSubmitted_ = false;
        isAccepted_ = false;
        email_.clear();
        welcomeText->SetActive(true);
        commentText->Object().SetActive(false);
    }
    void Disabled() override { Input::SetTyping(false); }

    void Update() override {
        if (!isAccepted_)
            for (const char typed : Input::TypedText()) Type(typed);
        if (isSubmitted_) CheckAddress();
        isSubmitted_ = false;
        ShowAddress();
        SmallScreen::Update();
    }

private:
    void Type(char typed) {
        if (typed == '\n' || typed == '\r')
            isSubmitted_ = true;
        else if (typed == '\b')
            EraseLastLetter();
        else
            email_ += typed;
    }

    // A letter may be several bytes long. All but its first one begin with the bits 10.
    void EraseLastLetter() {
        bool isLetterErased = false;
        while (!isLetterErased && !email_.empty()) {
            isLetterErased = (email_.back() & 0xc0) != 0x80;
            email_.pop_back();
        }
    }

    void CheckAddress() {
        isAccepted_ = email_.find('@') != email_.npos && email_.find('.') != email_.npos;
        commentText->localizedKey = isAccepted_ ? "UINewsletterPanel.NotSent" : "UINewsletterPanel.Invalid";
        commentText->Object().SetActive(true);
        commentText->UpdateText();
    }

    // While an address can be typed, a caret blinks behind it.
    void ShowAddress() {
        constexpr Color kTyping{0, 0, 0, 1}, kAccepted{0.8f, 0.8f, 0.8f, 1};
        blinkingTime_ = std::fmod(blinkingTime_ + Time::UnscaledDelta(), 1.f);
        const bool showsCaret = !isAccepted_ && blinkingTime_ < 0.5f;
        emailText->text = EscapeTags(email_) + (showsCaret ? "|" : "");
        emailText->color = isAccepted_ ? kAccepted : kTyping;
    }

    std::string email_;
    bool isSubmitted_ = false; // since the last frame
    bool isAccepted_ = false;  // it has the form of an address
    float blinkingTime_ = 0;   // seconds
};
COMPONENT(UINewsletterPanel)
}
