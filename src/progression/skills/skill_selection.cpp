#include "progression/skills/skill_selection.h"

#include "core/run/session_data.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/render/kept_picture.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/reading_time.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "progression/skills/upgrade_hero_ui.h"
#include "ui/cutscene_tools.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "ui/widgets/ui_buttons.h"

namespace {
constexpr float kFadeSpeed = 3;      // a second
constexpr float kReadingTime = 1.2f; // seconds, for each offer

// The game-over page shows ink becoming hero levels. That also works while it is closed.
GameOverPanel& Conversion() {
    return *UIRoot::Get()->GameOverPanel();
}

// A point counts once its level has been shown.
int SkillPointsLeft() {
    return GameData::FindInstance()->actualSkillPointCounter() - Conversion().levelsToShow;
}
}

bool SkillSelection::IsOpen() {
    return bool(UIRoot::Get()->GetComponentInChildren<SkillSelection>());
}

void SkillSelection::Enabled() {
    SessionData::FindInstance()->player->ResetRecentlyConsumedInk();
    Conversion().InitializeInkCalculations();
    GetComponent<CanvasGroup>()->alpha = 1;
    card->Clear();
    UpdateChosenSkills();
    Cutscene::HidePrompts();
}

void SkillSelection::Update() {
    ShowInk();
    if (SkillPointsLeft() > 0 && createdSkillButtons.empty()) GenerateSkillButtons();
    Object().FindChild("SkillGroup")->SetActive(!createdSkillButtons.empty());
    if (!createdSkillButtons.empty()) return OfferToBuy();
    if (Conversion().levelsToShow > 0) return;

    // Fades away when the points are spent, or no skill is left to buy.
    float& opacity = GetComponent<CanvasGroup>()->alpha;
    opacity -= kFadeSpeed * Time::UnscaledDelta();
    if (opacity <= 0) Object().SetActive(false);
}

void SkillSelection::ShowInk() const {
    GameOverPanel& conversion = Conversion();
    conversion.UpdateLevelUpProgress(true);
    levelBar->fillAmount = conversion.heroLevelProgressBar->fillAmount;
    inkText->text = conversion.inkValueText->text;
    skillPointsText->text = Join(SkillPointsLeft());
}

void SkillSelection::GenerateSkillButtons() {
    std::vector<Ref<SkillboxButton>> candidates = UIRoot::Get()->UpgradeHeroUI()->Boxes();
    std::erase_if(candidates, [](const Ref<SkillboxButton>& box) {
        return box->Object().Parent()->name == "04_LoadoutSkills" || box->specificParameter().CheckMaxValue() ||
               !box->CheckRequirement(true);
    });
    Object().FindChild("SkillGroup")->SetActive(true);
    for (const Ref<SceneObject>& place : places) {
        if (candidates.empty()) break;
        const auto drawn = candidates.begin() + Random(0, int(candidates.size()));
        const Ref<SceneObject> copy = Instantiate((*drawn)->Object(), place);
        candidates.erase(drawn);
        copy->SetLocalPosition({});
        copy->FindChild("Link")->SetActive(false);
        SkillboxButton& offer = *copy->GetComponent<SkillboxButton>();
        offer.isInstantiated = offer.interactable = true;
        offer.card = card;
        offer.RefreshButton();
        createdSkillButtons.push_back(offer);
    }
    if (createdSkillButtons.empty()) return;
    createdSkillButtons.front()->Select();
    Renderer::SkipFirstPicture();
    GetComponent<ReadingTime>()->Begin(kReadingTime);
}

void SkillSelection::OfferToBuy() {
    if (EventSystem::IsNothingSelected()) (card->described ? card->described : createdSkillButtons.front())->Select();
    UIButtons& prompts = *Menu().buttons;
    const Ref<SceneObject>& prompt = prompts.RightButtons.at(0);
    if (prompt->IsActive()) return;
    prompts.Object().SetActive(true);
    prompts.Offer(prompt, Prompt::Confirm.Saying("Upgrade"), *this, [this] {
        if (card->described) card->described->UpgradeParameterAction();
    });
}

void SkillSelection::SkillSelected() {
    DestroySkillButtons();
    UpdateChosenSkills();
    if (SkillPointsLeft() > 0) GenerateSkillButtons();
}

void SkillSelection::DestroySkillButtons() {
    card->Clear();
    for (const Ref<SkillboxButton>& offer : std::exchange(createdSkillButtons, {})) {
        offer->Object().SetActive(false);
        Destroy(offer->Object());
    }
}

void SkillSelection::UpdateChosenSkills() const {
    size_t shown = 0;
    for (const Ref<SkillboxButton>& box : UIRoot::Get()->UpgradeHeroUI()->Boxes())
        if (box->specificParameter().value > 0 && shown < chosenSkills.size())
            chosenSkills[shown++]->sprite = box->icon->sprite;
    for (size_t i = 0; i < chosenSkills.size(); ++i) chosenSkills[i]->Object().SetActive(i < shown);
}

void SkillSelection::Disabled() {
    DestroySkillButtons();
    Cutscene::HidePrompts();
    if (UIRoot::Get() && UIRoot::Get()->GameOverPanel()) Conversion().StopPouring(); // the bar may still be filling
}
COMPONENT(SkillSelection)
