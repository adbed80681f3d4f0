#include "progression/skills/upgrade_hero_ui.h"

#include "coop/torvex_multiplayer.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "engine/log.h"
#include "engine/ui/event_system.h"
#include "engine/ui/text.h"
#include "hero/bonuses.h"
#include "ui/hud/challenge_views.h"
#include "ui/panels/main_menu.h"
#include "ui/widgets/ui_buttons.h"

namespace {
constexpr Prompt kSellPrompt = Prompt::ResetDefaults.Saying("Downgrade"); // on the same button as that
constexpr Color kLevelReached{33 / 255.f, 154 / 255.f, 0}, kLevelAhead{154 / 255.f, 0, 6 / 255.f};

// Returns whether the box's skill needs a higher level of the given one than the hero has.
bool NeedsMoreOf(Skill skill, const SkillboxButton& box) {
    const int level = GameData::FindInstance()->GetPlayerParameter(skill).value;
    return std::ranges::any_of(box.requirements, [&](const SkillboxButton::UnlockRequirement& needed) {
        return needed.requiredParameter == skill && needed.requiredValue > level;
    });
}
}

bool UpgradeHeroUI::SellsSkills() {
    return GameData::FindInstance()->IsPersistentUpgradesMode() && TorvexMultiplayer::IsHost();
}

// The boxes are gathered on first use, because the hard mode needs them before the page was ever shown.
const std::vector<Ref<SkillboxButton>>& UpgradeHeroUI::Boxes() {
    if (!buttons.empty()) return buttons;
    buttons = GetComponentsInChildren<SkillboxButton>(kInactiveToo);
    for (const Ref<SkillboxButton>& box : buttons) box->card = card;
    return buttons;
}

bool UpgradeHeroUI::HasSkillToBuy() {
    const int points = GameData::FindInstance()->actualSkillPointCounter();
    return std::ranges::any_of(Boxes(), [points](const Ref<SkillboxButton>& box) {
        return box->MayBeUpgraded() && box->specificParameter().GetCurrentUpgradeCost() <= points;
    });
}

// Brings the page up to date, which shows what the hero's level and his skill points allow.
void UpgradeHeroUI::SetSkillTreeEffects() {
    ShowHeroLevel();
    for (const Ref<SkillboxButton>& box : Boxes()) box->RefreshButton();
    for (const Ref<ChallengeLockButton>& lock : GetComponentsInChildren<ChallengeLockButton>(kInactiveToo))
        lock->RefreshChallengeLock();
}

// The skills stand in columns, and each column needs a certain level.
void UpgradeHeroUI::ShowHeroLevel() const {
    const int heroLevel = GameData::FindInstance()->playerHeroLevel();
    heroLevelText->text = Join(heroLevel);
    for (const LevelThreshold& column : levelThreshold) {
        column.text->text = Join(column.level);
        column.text->color = heroLevel >= column.level ? kLevelReached : kLevelAhead;
        column.arrow->SetActive(heroLevel >= column.level);
    }
}

// Takes one level of the skill back, and refunds it. Skills that needed that level are sold, too.
void UpgradeHeroUI::SellLevel(Skill skill) {
    GameData::PlayerParameter& sold = GameData::FindInstance()->GetPlayerParameter(skill);
    --sold.value;
    const int priceOfLostLevel = sold.GetCurrentUpgradeCost(); // it is the next one to buy again
    SpendSkillPoints(-priceOfLostLevel);
    for (const Ref<SkillboxButton>& box : Boxes())
        if (NeedsMoreOf(skill, *box)) SellAllLevels(*box);
}

// Sells them one by one, and with each the skills that needed it.
void UpgradeHeroUI::SellAllLevels(const SkillboxButton& box) {
    while (box.specificParameter().value > 0) SellLevel(box.buttonParameter);
}

void UpgradeHeroUI::Start() {
    GameplayTools::StoreProfileWithoutRun();
}

void UpgradeHeroUI::Enabled() {
    card->Clear();
    SetSkillTreeEffects();
    lockedOverlay->SetActive(!SellsSkills());
    card->Object().SetActive(SellsSkills());
    shownPrompts.reset();
    // A button of the desk may still be selected, and would take the keys from the boxes.
    EventSystem::SelectNothing();
}

// Something is always selected, also after a click beside the boxes or on a tab.
void UpgradeHeroUI::Update() {
    Menu().DisplayScore();
    if (!SellsSkills()) return;
    if (EventSystem::IsNothingSelected()) (card->described ? card->described : firstSkillButton)->Select();
    ShowPrompts();
}

// Offers to buy or sell the described skill, as far as that is possible. Whoever has a pad may always try to buy, and
// hears why he can't.
void UpgradeHeroUI::ShowPrompts() {
    const InputKind device = UIButtons::DeviceInUse();
    const bool buys = card->described && (device == InputKind::Pad || card->described->MayBeUpgraded());
    const bool sells = card->described && card->described->MayBeSold();
    const std::tuple wanted(buys, sells, device);
    if (shownPrompts == wanted) return;
    shownPrompts = wanted;

    Menu().buttons->DeactivateRightButtons();
    if (buys) card->OfferToBuy();
    if (sells) OfferToSell();
}

void UpgradeHeroUI::OfferToSell() {
    UIButtons& prompts = *Menu().buttons;
    prompts.Offer(prompts.RightButtons.at(1), kSellPrompt, *this, [this] {
        if (card->described) card->described->DowngradeParameter();
    });
}

void UpgradeHeroUI::Disabled() {
    if (!GameData::FindInstance() || !SessionData::FindInstance()) return; // the program ends
    // The handbook's cover names a new edition after each visit that has changed the hero.
    if (playerUpgradedHero) HeroStats::IncrementStat(StatsNames::HandbookVersion, 1);
    playerUpgradedHero = false;
    Menu().buttons->DeactivateRightButtons();
    EventSystem::SelectNothing();
}
COMPONENT(UpgradeHeroUI)
