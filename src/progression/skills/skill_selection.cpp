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
constexpr float kFadeSpeed = 3;                                       // a second
constexpr float kReadingTime = 1.2f;                                  // seconds, for each offer
constexpr std::string_view kGroupOfFirstWeapons = "04_LoadoutSkills"; // in the handbook

// It can turn ink into hero levels also while it is closed.
GameOverPanel& GameOverPage() {
    return *UIRoot::Get()->GameOverPanel();
}

// A point counts once its level has been shown.
int SkillPointsLeft() {
    return GameData::FindInstance()->actualSkillPointCounter() - GameOverPage().levelsToShow;
}

// The hard mode offers skills in any order, except the weapons with which a run begins. Only the strict requirements
// bind there.
bool MayBeOffered(const SkillboxButton& box) {
    const bool isFirstWeapon = box.Object().Parent()->name == kGroupOfFirstWeapons;
    const bool isComplete = box.specificParameter().CheckMaxValue();
    return !isFirstWeapon && !isComplete && box.CheckRequirement(/*strictOnly=*/true);
}
}

bool SkillSelection::IsOpen() {
    return bool(UIRoot::Get()->GetComponentInChildren<SkillSelection>());
}

// A page of the run is done, and its ink becomes skill points. That happens at once, and is shown little by little.
void SkillSelection::Enabled() {
    SessionData::FindInstance()->player->ResetRecentlyConsumedInk(); // first, because it pays the ink of his last combo
    GameOverPage().InitializeInkCalculations();
    GetComponent<CanvasGroup>()->alpha = 1;
    card->Clear();
    UpdateChosenSkills();
    Cutscene::HidePrompts();
}

// The run's ink is poured into the bar, and each point that comes of it buys one of three skills. When no point and no
// skill is left, the page fades away.
void SkillSelection::Update() {
    GameOverPage().UpdateLevelUpProgress(/*playSounds=*/true); // pours a little, though that page is closed
    ShowPouredInk();
    if (SkillPointsLeft() > 0 && createdSkillButtons.empty()) GenerateSkillButtons();
    const bool hasOffers = !createdSkillButtons.empty();
    Object().FindChild("SkillGroup")->SetActive(hasOffers);
    const bool isStillPouring = GameOverPage().levelsToShow > 0;
    if (hasOffers) {
        KeepSomethingSelected();
        OfferToBuy();
    } else if (!isStillPouring) {
        FadeAway();
    }
}

void SkillSelection::FadeAway() {
    float& opacity = GetComponent<CanvasGroup>()->alpha;
    opacity -= kFadeSpeed * Time::UnscaledDelta();
    if (opacity <= 0) Object().SetActive(false);
}

// Shows how far the ink has been poured. The page at the end of a run does that, so this one copies its bar.
void SkillSelection::ShowPouredInk() const {
    const GameOverPanel& pouringPage = GameOverPage();
    levelBar->fillAmount = pouringPage.heroLevelProgressBar->fillAmount;
    inkText->text = pouringPage.inkValueText->text;
    skillPointsText->text = Join(SkillPointsLeft());
}

// Offers new skills for the next point, if there are any that can still be bought.
void SkillSelection::GenerateSkillButtons() {
    Object().FindChild("SkillGroup")->SetActive(true);
    DrawOffers();
    if (createdSkillButtons.empty()) return;
    createdSkillButtons.front()->Select();
    Renderer::SkipFirstPicture(); // the offers are only right once they have been updated
    GetComponent<ReadingTime>()->Begin(kReadingTime);
}

// Draws a different skill for each place, as long as there are any.
void SkillSelection::DrawOffers() {
    std::vector<Ref<SkillboxButton>> candidates = UIRoot::Get()->UpgradeHeroUI()->Boxes();
    std::erase_if(candidates, [](const Ref<SkillboxButton>& box) { return !MayBeOffered(*box); });
    for (const Ref<SceneObject>& place : places) {
        if (candidates.empty()) break;
        const auto drawn = candidates.begin() + Random(0, int(candidates.size()));
        createdSkillButtons.push_back(CreateOffer(**drawn, place));
        candidates.erase(drawn);
    }
}

// An offer is a copy of the skill's box in the handbook, without the line that links it to the next one there.
Ref<SkillboxButton> SkillSelection::CreateOffer(const SkillboxButton& box, const Ref<SceneObject>& place) const {
    const Ref<SceneObject> copy = Instantiate(Ref<SceneObject>(box.Object()), place);
    copy->SetLocalPosition({});
    copy->FindChild("Link")->SetActive(false);
    const Ref<SkillboxButton> offer = copy->GetComponent<SkillboxButton>();
    offer->isInstantiated = offer->interactable = true;
    offer->card = card;
    offer->RefreshButton();
    return offer;
}

// After a click beside the offers, the one that the card describes is selected again.
void SkillSelection::KeepSomethingSelected() const {
    if (!EventSystem::IsNothingSelected()) return;
    const Ref<SkillboxButton> offer = card->described ? card->described : createdSkillButtons.front();
    offer->Select();
}

// Shows a prompt that says which key buys the selected skill.
void SkillSelection::OfferToBuy() {
    UIButtons& prompts = *Menu().buttons;
    const bool isShown = prompts.RightButtons.at(0)->IsActive();
    if (isShown) return;
    prompts.Object().SetActive(true);
    card->OfferToBuy();
}

// The player has bought one of the offered skills. For the next point there are new offers.
void SkillSelection::SkillSelected() {
    DestroySkillButtons();
    UpdateChosenSkills();
    if (SkillPointsLeft() > 0) GenerateSkillButtons();
}

void SkillSelection::DestroySkillButtons() {
    card->Clear();
    const std::vector<Ref<SkillboxButton>> offers = std::move(createdSkillButtons);
    createdSkillButtons.clear();
    for (const Ref<SkillboxButton>& offer : offers) {
        offer->Object().SetActive(false);
        Destroy(offer->Object());
    }
}

// Shows the pictures of the skills that the hero has, as many as there are places.
void SkillSelection::UpdateChosenSkills() const {
    size_t shown = 0;
    for (const Ref<SkillboxButton>& box : UIRoot::Get()->UpgradeHeroUI()->Boxes()) {
        const bool isChosen = box->specificParameter().value > 0;
        if (!isChosen || shown == chosenSkills.size()) continue;
        chosenSkills[shown]->sprite = box->icon->sprite;
        ++shown;
    }
    for (size_t i = 0; i < chosenSkills.size(); ++i) chosenSkills[i]->Object().SetActive(i < shown);
}

void SkillSelection::Disabled() {
    DestroySkillButtons();
    Cutscene::HidePrompts();
    if (UIRoot::Get() && UIRoot::Get()->GameOverPanel()) GameOverPage().StopPouring(); // the bar may still be filling
}
COMPONENT(SkillSelection)
