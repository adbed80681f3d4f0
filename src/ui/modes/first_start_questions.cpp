// What a new profile is asked, once.
#include "core/profile/game_data.h"
#include "core/run/run_life_cycle.h"
#include "core/settings/game_options.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "hero/bonuses.h"
#include "ui/panels/desk_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "ui/widgets/ui_buttons.h"

namespace {
// A question that can't be cancelled: one of its answers is always selected.
class FirstStartQuestion : public Component {
public:
    Ref<Button> usualAnswer;
    FIELDS(usualAnswer)

    void Enabled() override {
        UIButtons& prompts = *Menu().buttons;
        prompts.DeactivateAllButtons();
        prompts.SetSideButton(prompts.RightButtons.at(0), Prompt::Confirm);
        prompts.DisableButtonComponent(prompts.RightButtons.at(0));
        FirstAnswer()->Select();
    }
    void Update() override {
        if (EventSystem::IsNothingSelected()) FirstAnswer()->Select();
    }

protected:
    virtual Ref<Button> FirstAnswer() const { return usualAnswer; }
};
COMPONENT(FirstStartQuestion)

class ChangeDifficultyOnStartPanel : public FirstStartQuestion {
public:
    Ref<SceneObject> nextQuestion;
    FIELDS(nextQuestion)
    OPERATIONS(OnClickSetDifficulty)

    void OnClickSetDifficulty(int index) {
        const GameData::GameMode mode = GameData::GameMode(index);
        GameData::FindInstance()->gameMode = mode;
        if (mode == GameData::GameMode::Normal) SetUsualAimAssist();
        Object().SetActive(false);
        nextQuestion->SetActive(true);
    }

private:
    // Unless the player has already chosen one in the options.
    static void SetUsualAimAssist() {
        GameOptions::AimAssistMode& assist = GameOptions::FindInstance()->aimAssistMode;
        const bool isUnchosen = assist == GameOptions::AimAssistMode::High; // as a new profile begins
        if (isUnchosen) assist = GameOptions::AimAssistMode(GameData::GetDefaultAimAssistValue());
    }
};
COMPONENT(ChangeDifficultyOnStartPanel)

class ChooseGoreOnStartPanel : public FirstStartQuestion {
public:
    Ref<Button> bloodlessAnswer;
    FIELDS(bloodlessAnswer)
    OPERATIONS(OnClickSetGore)

    void OnClickSetGore(int index) {
        GameOptions::SetNoBloodMode(index == 1);
        Object().SetActive(false);
        UIRoot::Get()->DeskPanel()->ShowChosenMode();
        GameData& data = *GameData::FindInstance();
        data.difficultyPanelShown = true; // only now, for whoever closes the game in between is asked both again
        GameplayTools::StoreProfileWithoutRun();
    }

protected:
    Ref<Button> FirstAnswer() const override { // as the player may have chosen in the options
        return GameOptions::noBloodModeUserSetting ? bloodlessAnswer : usualAnswer;
    }
};
COMPONENT(ChooseGoreOnStartPanel)

// A preview build offers a hero who is strong enough to see much of the game.
class PlayerSaveInfoPopUP : public FirstStartQuestion {
public:
    OPERATIONS(StartWithUpgradedCharacter, StartWithCleanCharacter)

    void StartWithUpgradedCharacter() {
        constexpr std::pair<Skill, int> kLeast[] = {
            {Skill::HealthPoints, 7}, {Skill::PotionsDrinker, 1}, {Skill::GranadesDropFromEnemies, 1}};
        GameData& data = *GameData::FindInstance();
        for (const auto& [skill, level] : kLeast)
            data.GetPlayerParameter(skill).value = std::max(SkillLevel(skill), level);
        data.CheckInitializeHeroLevel();
        GoToTitle();
    }

    void StartWithCleanCharacter() { GoToTitle(); }

private:
    void GoToTitle() {
        Object().SetActive(false);
        Menu().GoToMainMenu(/*disableCoop=*/true);
    }
};
COMPONENT(PlayerSaveInfoPopUP)
}
