// The screens that tell the story, or ask about it.
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/input/input_player.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/music_manager.h"
#include "progression/story_tablet.h"
#include "ui/cutscene_tools.h"
#include "ui/gameplay_tools.h"
#include "ui/panels/desk_panel.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "ui/widgets/ui_buttons.h"
#include "world/world.h"

// The last pages, after the final fight. They lead to the summary of the run.
class UIEndgameOutro : public Component {
public:
    Ref<Animator> animator;
    Ref<StoryTablet> tablet;
    FIELDS(animator, tablet)
    OPERATIONS(Submit)
    NEEDS("animator states: Outro_03 Outro_05 Desc_Idle Outro_06", "animator parameters: Continue")

    void Enabled() override {
        GameOptions::FindInstance()->blockInput = true;
        SessionData::CutsceneTakeoverControl(false);
        GameplayTools::InGameUI(false);
    }

    void Submit() {
        // Clearing the flag at once means that a prompt and a button press in the same frame set
        // the trigger only once. Update works the flag out anew each frame.
        if (!canContinue) return;
        canContinue = false;
        animator->SetTrigger("Continue");
    }

    // Three of the pictures wait until a player goes on. The summary follows the last one.
    void Update() override {
        // Repeated each frame, because the tablet shows the player's current story whenever it is
        // enabled. This step stands for the last fragment.
        tablet->EnableStoryFragment(int(GameData::StoryVariant::EpilogueMainBoss));
        canContinue = IsWellInto("Outro_03") || IsWellInto("Outro_05") || IsWellInto("Desc_Idle");
        if (canContinue)
            Cutscene::OfferToContinue(*this, [this] { Submit(); });
        else
            Cutscene::HidePrompts();
        // Comes after canContinue has been renewed, so a press while a picture is still moving in
        // is dropped by Submit.
        if (WasAskedToGoOn()) Submit();
        if (IsWellInto("Outro_06")) ShowSummary();
    }

private:
    // A state that has just begun doesn't count: at a StateTime of 0.5 this is false, at 0.7 true.
    // So the press that leaves one picture can't skip the next at once.
    bool IsWellInto(AnimatorName state) const { return animator->IsIn(state) && animator->StateTime() > 0.6f; }

    static bool WasAskedToGoOn() {
        if (Input::WasPointerPressed()) return true; // anywhere, as there is no pointer to aim with
        // Only heroes played on this device are asked, so a partner's press elsewhere doesn't turn
        // this page.
        return std::ranges::any_of(SessionData::FindInstance()->activePlayers, [](const auto& hero) {
            return hero->isLocalPlayer && hero->controller->WasPressed("Submit");
        });
    }

    void ShowSummary() const {
        UIRoot::Get()->endGameGameoverPanel->Object().SetActive(true);
        Object().SetActive(false);
    }

    bool canContinue = false;
};
COMPONENT(UIEndgameOutro)

// A comic page that pauses the game until it has been read.
class StoryPanel : public Component {
public:
    OPERATIONS(Continue)

    void Enabled() override {
        GameMaster::gm->Pause(Object());
        GameMaster::gm->musicManager->isMrScrivo = true;
        GameOptions::FindInstance()->blockInput = true;
        // Both are set back on each showing, as the same panel can be enabled again.
        waitForIdleAnim = true;
        timeIsShown = 0;
    }

    void Disabled() override {
        // The world and the options may be gone by now, so each is checked before use. Outside the
        // tutorial the music flag stays as Enabled has set it.
        if (World::instance && World::instance->isTutorial) GameMaster::gm->musicManager->isMrScrivo = false;
        if (const Ref<GameOptions> options = GameOptions::FindInstance()) options->blockInput = false;
    }

    // The page can be left once it has appeared.
    void Update() override {
        // Counts unscaled time, since the panel has paused the game and scaled time could stand
        // still.
        timeIsShown += Time::UnscaledDelta();
        if (waitForIdleAnim) {
            GameOptions::FindInstance()->blockInput = true;
            SessionData::CutsceneTakeoverControl(false);
            // Returning here keeps a press during the intro from closing the page unread.
            if (!HasAppeared()) return;
            EnableButton();
            waitForIdleAnim = false;
        }
        // With automateLoading HasAppeared is true as well, so the page closes in its first
        // Update.
        if (GameMaster::GetButtonDown("Submit") || DeveloperTools::automateLoading) Continue();
    }

    void EnableButton() {
        Cutscene::OfferToContinue(*this, [this] { Continue(); });
        GameMaster::SetCursorVisible(true, false);
    }

    void Continue() {
        GameplayTools::InGameUI(true);
        Object().SetActive(false);
        Cutscene::HidePrompts();
        GameMaster::SetCursorVisible(false, false);
        SessionData::CutsceneTakeoverControl(true);
    }

private:
    static constexpr float kLongestIntro = 5; // seconds

    // The time limit lets the player out when there is no animator, or when it never gets to
    // Intro01: after 5.1 seconds the page counts as there in any case.
    bool HasAppeared() const {
        const Ref<Animator> animator = GetComponentInChildren<Animator>();
        return (animator && animator->IsIn("Intro01") && animator->StateTime() > 0.7f) || timeIsShown > kLongestIntro ||
               DeveloperTools::automateLoading;
    }

    bool waitForIdleAnim = false;
    float timeIsShown = 0; // real seconds
};
COMPONENT(StoryPanel)

// Asks above the desk whether the story should be read from the first comic on.
class StoryInfoPanel : public Component {
public:
    // The first one is highlighted on opening, and at(0) throws if the list is empty.
    std::vector<Ref<Button>> yesNoButtons;
    FIELDS(yesNoButtons)
    OPERATIONS(ButtonYes, ButtonNo, Close)

    void Enabled() override {
        EventSystem::SelectNothing();
        // The desk behind must not react to the same presses as this panel. Close gives it its
        // input back.
        GiveDeskInput(false);
        UIButtons& prompts = *UIRoot::Get()->UIButtons();
        prompts.DeactivateAllButtons();
        UIRoot::Get()->MainMenu()->ShowHowToGoBack(*this, [this] { Close(); });
        prompts.SetSideButton(prompts.RightButtons.at(0), Prompt::Confirm);
        prompts.DisableButtonComponent(prompts.RightButtons.at(0));
        StartRoutine(GameplayTools::HighlightButtonNextFrame(yesNoButtons.at(0)->Object()));
    }

    void Update() override {
        // Returns at once, so that a closed panel doesn't select its default button again.
        if (GameMaster::GetButtonDown("Cancel")) return Close();
        UIRoot::ActivateDefaultButtonIfNeeded(yesNoButtons.at(0)->Object());
    }

    void Close() {
        Object().SetActive(false);
        GiveDeskInput(true);
    }

    // The desk needs its input back before it opens a comic, and the selection must be moved to
    // the first comic before that, because opening takes whichever is selected.
    void ButtonYes() {
        Close();
        UIRoot::Get()->DeskPanel()->SetComicToFirst();
        UIRoot::Get()->DeskPanel()->OpenCurrentlySelectedComic();
    }

    // Leaves the selection alone, so the comic already chosen on the desk opens.
    void ButtonNo() {
        Close();
        UIRoot::Get()->DeskPanel()->OpenCurrentlySelectedComic();
    }

private:
    static void GiveDeskInput(bool hasInput) {
        DeskPanel& desk = *UIRoot::Get()->DeskPanel();
        desk.isOnTop = hasInput;
        desk.SetEnabled(hasInput);
    }
};
COMPONENT(StoryInfoPanel)
