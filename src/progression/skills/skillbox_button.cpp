#include "progression/skills/skillbox_button.h"

#include "common/colors.h"
#include "coop/messages/hero_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/start/build_version.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"
#include "progression/skills/skill_selection.h"
#include "progression/skills/skill_texts.h"
#include "progression/skills/upgrade_hero_ui.h"
#include "ui/hud/challenge_views.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

namespace {
constexpr float kUnlocksAfter = 1; // seconds on the page, so that the player sees it happen
constexpr Color kAffordable{0.2f, 0.7f, 0.15f}, kTooDear{1, 0.25f, 0.25f}, kMastered{1, 150 / 255.f, 0};
constexpr Color kAffordablePrice{0.45f, 1, 0.4f}; // much brighter than red, for who can't tell red from green
constexpr Color kPlainBorder{0.08f, 0.05f, 0.12f}, kGreyIcon{0.3f, 0.28f, 0.36f, 0.5f};

GameData& Profile() {
    return *GameData::FindInstance();
}

bool IsHardMode() {
    return Profile().gameMode == GameData::GameMode::Hard;
}

// The visitors of a trade show share one profile, so that build counts only the skills bought since its start.
bool CountsAsBought(Skill skill) {
    return !Profile().BuildVersion()->isExpoBuild || std::ranges::count(Profile().ParametersUpgradedThisSession, skill);
}

void PlaySkillSound(std::string_view name) {
    SoundTrigger::PlayUISound(Join("event:/UserInterface/Interface_Menu/Menu_UpgradeHero_Tab_", name), 1);
}

void JoltSkillPoints() {
    if (const Ref<Animator> counter = Menu().skillPointsDisplay->GetComponent<Animator>()) counter->SetTrigger("Use");
}

enum class Deal { Buying, Selling };

// The skill decides how much health the heroes can have. With a new level they also get its health at once.
void ApplyHealthSkill(Deal deal) {
    const int healthOfLevel = int(Profile().GetPlayerParameter(Skill::HealthPoints).percentIncreasePerUpgrade);
    SessionData& session = *SessionData::FindInstance();
    for (const Ref<PlatformerCharacter2D>& hero : session.activePlayers) {
        session.ModifyHP(hero, /*additionalHp=*/0); // which only computes anew how much he can have
        if (deal == Deal::Buying) session.AddHP(hero, healthOfLevel);
    }
}

// Health and fast travel are stored on the heroes. The other skills are looked up whenever they are needed.
void ApplyToHeroes(Skill skill, Deal deal) {
    if (skill == Skill::HealthPoints) ApplyHealthSkill(deal);
    if (skill == Skill::Teleport) SessionData::FindInstance()->player->SetTeleportUsagesCounter();
}

// Pays for the skill's next level, and gives it to the heroes.
void BuyLevel(Skill skill) {
    GameData::PlayerParameter& bought = Profile().GetPlayerParameter(skill);
    SpendSkillPoints(bought.GetCurrentUpgradeCost()); // before the level rises, because the next one has another price
    ++bought.value;
    ApplyToHeroes(skill, Deal::Buying);
    std::vector<Skill>& upgraded = Profile().ParametersUpgradedThisSession;
    if (!std::ranges::count(upgraded, skill)) upgraded.push_back(skill);
}

// A skill may need a challenge that is won, and a level of another skill.
bool IsMet(const SkillboxButton::UnlockRequirement& needed) {
    const bool needsChallenge = needed.requiredChallenge != GameData::ChallengeType::None;
    if (needsChallenge && !Profile().challenges.at(Index(needed.requiredChallenge)).isCompleted) return false;
    return SkillLevel(needed.requiredParameter) >= needed.requiredValue && CountsAsBought(needed.requiredParameter);
}

// Boxes that open together share one sound.
void PlayOpeningSound() {
    static int framePlayedSkillsUnlockBranch = -1;
    if (framePlayedSkillsUnlockBranch == GameData::UpdateCounter) return;
    framePlayedSkillsUnlockBranch = GameData::UpdateCounter;
    PlaySkillSound("SkillsUnlockBranch");
}
}

static void CountAsSpent(int points, HeroStats& stats) {
    const bool hasRunBegun = !stats.statsValues.empty(); // until the first one begins, a run has no statistics
    if (!hasRunBegun) return;
    int& pointsSpent = stats[StatsNames::UsedSkillPoints];
    pointsSpent = CappedSum(pointsSpent, points);
}

// A refund is negative.
void SpendSkillPoints(int points) {
    int& pointsLeft = Profile().actualSkillPointCounter();
    pointsLeft = CappedSum(pointsLeft, -points);
    CountAsSpent(points, Profile().heroStats);
    CountAsSpent(points, SessionData::FindInstance()->heroStats);
}

void SkillCard::Clear() {
    described = nullptr;
    for (const Ref<Text>& text : {skillName, description, currentInfoText, nextInfoText, costInfoText})
        if (text) text->text.clear();
    picture->Object().SetActive(false);
    skillValueInfo->SetActive(false);
}

void SkillCard::OfferToBuy() {
    UIButtons& prompts = *Menu().buttons;
    prompts.Offer(prompts.RightButtons.at(0), Prompt::Confirm.Saying("Upgrade"), *this, [this] {
        if (described) described->UpgradeParameterAction();
    });
}
COMPONENT(SkillCard)

GameData::PlayerParameter& SkillboxButton::specificParameter() const {
    return Profile().GetPlayerParameter(buttonParameter);
}

// The hard mode offers skills in any order, so only the strict requirements bind there.
bool SkillboxButton::CheckRequirement(bool strictOnly) const {
    return std::ranges::all_of(requirements, [strictOnly](const UnlockRequirement& needed) {
        const bool binds = needed.isStrict || !strictOnly;
        return !binds || IsMet(needed);
    });
}

bool SkillboxButton::CheckIfLevelAllowsToUpgrade(int herolevel) const {
    if (!Profile().IsPersistentUpgradesMode()) return true; // the hero's level doesn't matter there
    const size_t level = size_t(specificParameter().value);
    const bool isForAnyHero = level >= requiredHeroLevelForUpgrade.size();
    return isForAnyHero || herolevel >= requiredHeroLevelForUpgrade[level];
}

bool SkillboxButton::IsGateOpen() const {
    return CheckIfLevelAllowsToUpgrade(Profile().playerHeroLevel());
}

bool SkillboxButton::IsAvailable() const {
    return IsHardMode() ? IsOfferOfHardMode() : CheckRequirement(/*strictOnly=*/false);
}

bool SkillboxButton::IsMastered() const {
    return IsAvailable() && specificParameter().CheckMaxValue();
}

bool SkillboxButton::MayBeUpgraded() const {
    return IsAvailable() && IsGateOpen() && !specificParameter().CheckMaxValue();
}

// What was won instead of bought isn't for sale.
bool SkillboxButton::MayBeSold() const {
    return specificParameter().GetSkillPointsUsedToUpgradeValue() > 0 && !IsHardMode();
}

// The player wants the skill's next level, and gets it or hears why not.
void SkillboxButton::UpgradeParameterAction() {
    if (!IsInteractable()) return;
    if (Profile().actualSkillPointCounter() < specificParameter().GetCurrentUpgradeCost()) {
        JoltSkillPoints();
        PlaySkillSound("SkillsNoPoints");
    } else if (!MayBeUpgraded()) {
        PlaySkillSound("SkillsMaxed");
    } else {
        Buy();
    }
}

void SkillboxButton::Buy() {
    ShowPurchase();
    BuyLevel(buttonParameter);
    UpgradeHeroUI& tree = *UIRoot::Get()->UpgradeHeroUI();
    tree.playerUpgradedHero = true; // so the handbook names a new edition next time
    if (IsOfferOfHardMode())
        CloseOffers();
    else
        tree.SetSkillTreeEffects();
}

void SkillboxButton::ShowPurchase() const {
    JoltSkillPoints();
    animator->SetTrigger("Buy");
    PlaySkillSound("SkillpointAdd");
}

// In the hard mode a skill was chosen among three. Both heroes play with what the host has chosen.
void SkillboxButton::CloseOffers() const {
    if (TorvexMultiplayer::IsHost()) IncredibleUpgradeParameterMessage::Send(int(buttonParameter));
    GetComponentInParent<SkillSelection>()->SkillSelected();
}

// Sells the skill's last level.
void SkillboxButton::DowngradeParameter() {
    if (!MayBeSold()) return;
    UpgradeHeroUI& tree = *UIRoot::Get()->UpgradeHeroUI();
    tree.SellLevel(buttonParameter);
    ApplyToHeroes(buttonParameter, Deal::Selling);
    tree.playerUpgradedHero = true;
    tree.SetSkillTreeEffects();
    PlaySkillSound("SkillpointSubtract");
}

// Shows what can be done with the skill now. Any purchase may have changed that.
void SkillboxButton::RefreshButton() {
    icon->color = IsAvailable() ? Color() : kGreyIcon;
    grayBackground->SetActive(!IsAvailable());
    maximumBackground->SetActive(IsMastered());
    if (IsMastered())
        ShowThatMastered();
    else
        ShowPrice();
    ShowLevel();
    const bool isDescribed = card && card->described == this;
    if (isDescribed) ShowDesription();
    FlashWhenUnlocked();
}

// Where the price would stand.
void SkillboxButton::ShowThatMastered() const {
    progessText->Object().Parent()->SetActive(true);
    progessText->text = "MAX";
    progessText->color = borderImage->color = kMastered;
}

// The colours of price and border say whether the player can afford the next level. In the hard mode, where he chooses
// among three offers, boxes show no price.
void SkillboxButton::ShowPrice() const {
    const bool isForSale = MayBeUpgraded() && !IsHardMode();
    progessText->Object().Parent()->SetActive(isForSale);
    const int price = specificParameter().GetCurrentUpgradeCost();
    const bool isAffordable = Profile().actualSkillPointCounter() >= price;
    progessText->text = Join(price);
    progessText->color = isAffordable ? kAffordablePrice : kTooDear;
    if (isForSale)
        borderImage->color = isAffordable ? kAffordable : kTooDear;
    else
        borderImage->color = kPlainBorder;
}

// A bar shows how much of the skill is bought, unless it has only one level or is complete. A skill that the player
// can't begin yet has no bar either.
void SkillboxButton::ShowLevel() const {
    const GameData::PlayerParameter& skill = specificParameter();
    const bool hasFurtherLevels = skill.maxValue > 1 && !IsMastered();
    const bool isBegun = skill.value > 0;
    const bool isWithinReach = IsAvailable() && (IsGateOpen() || isBegun);
    progressBar->Object().Parent()->SetActive(hasFurtherLevels && isWithinReach);
    progressBar->fillAmount = CountsAsBought(buttonParameter) ? float(skill.value) / float(skill.maxValue) : 0;
}

// The box flashes when what it needs has been won or bought since its last refresh.
void SkillboxButton::FlashWhenUnlocked() {
    const bool wasLocked = wasRequirementLockedLastFrame;
    wasRequirementLockedLastFrame = !IsAvailable();
    const bool hasJustOpened = wasLocked && IsAvailable();
    if (!hasJustOpened || !Object().IsActive()) return;
    animator->SetTrigger("CanBuy");
    PlayOpeningSound();
}

// Draws the lines that divide the bar into levels. Their number changes with the mode: in the hard one a skill has
// fewer.
void SkillboxButton::RefreshProgressBar() const {
    SceneObject& bar = progressBar->Object();
    const int levels = specificParameter().maxValue;
    const bool areLinesRight = ssize(bar.Children()) == levels - 1;
    if (areLinesRight) return;
    for (const Ref<SceneObject>& line : std::vector(bar.Children())) DestroyNow(line);
    for (int level = 1; level < levels; ++level) {
        UiRect& line = *Instantiate(progresBarLinePrefab, Ref<SceneObject>(bar))->GetComponent<UiRect>();
        const Vec2 anchor{0.5f, float(level) / float(levels)};
        line.SetAnchors(anchor, anchor);
    }
}

// Explains the skill on the page's card.
void SkillboxButton::ShowDesription() {
    const GameData::PlayerParameter& skill = specificParameter();
    const std::string key = "PlayerParameter." + skill.name;
    const SkillEffects effects = DescribeEffects(skill, buttonParameter);
    card->described = *this;
    card->picture->Object().SetActive(true);
    card->picture->sprite = icon->sprite;
    card->skillName->text = Join(LocalizedText(key), " - ", skill.value, "/", skill.maxValue);
    card->description->text = LocalizedText(key + ".Description");
    card->skillValueInfo->SetActive(true);
    card->currentInfoText->text = effects.current;
    card->nextInfoText->text = effects.next;
    if (card->costInfoText) ShowWhatItTakes();
}

// Says on the card what the next level takes: a challenge that has to be won, another skill that has to be bought, or
// only points.
void SkillboxButton::ShowWhatItTakes() const {
    const Ref<ChallengeLockButton> lock = GetComponentInChildren<ChallengeLockButton>();
    const bool isChallengeMissing = lock && !lock->Challenge().isCompleted;
    if (isChallengeMissing) return lock->ChallengeDescription(*card); // which fills the whole card
    const UnlockRequirement* missing = FindMissingSkill();
    if (missing)
        ShowMissingSkill(missing->requiredParameter);
    else
        ShowCost();
}

// No points buy a skill before those on which it builds. The card has room for one of them, the last that is missing.
auto SkillboxButton::FindMissingSkill() const -> const UnlockRequirement* {
    if (IsHardMode()) return nullptr; // it offers skills in any order
    const UnlockRequirement* missing = nullptr;
    for (const UnlockRequirement& needed : requirements)
        if (SkillLevel(needed.requiredParameter) < needed.requiredValue) missing = &needed;
    return missing;
}

void SkillboxButton::ShowMissingSkill(Skill missing) const {
    const std::string& name = Profile().GetPlayerParameter(missing).name;
    card->costInfoText->text =
        Join(LocalizedText("PlayerParameter.Needs"), ": ", LocalizedText("PlayerParameter." + name));
    card->costInfoText->color = kTooDear;
}

void SkillboxButton::ShowCost() const {
    const GameData::PlayerParameter& skill = specificParameter();
    const int price = skill.GetCurrentUpgradeCost();
    const bool isAffordable = Profile().actualSkillPointCounter() >= price;
    card->costInfoText->text = skill.CheckMaxValue() ? "" : Join(LocalizedText("PlayerParameter.Cost"), ": ", price);
    card->costInfoText->color = isAffordable ? CommonTools::uiDarkGreen : kTooDear;
}

// The skill's page is opened. On the player's first visit a lock is simply there or not. Later it may spring open
// before his eyes (see HasYetToSpringOpen).
void SkillboxButton::Enabled() {
    const bool isFirstVisit = !hadBeenSeenLockedLastTime.has_value();
    if (isFirstVisit) hadBeenSeenLockedLastTime = !IsGateOpen();
    timeActive = 0;
    RefreshProgressBar();
    RefreshButton();
}

// Lets the player deal in the skill. A locked one stays selectable once it has a level, so that this can be sold.
void SkillboxButton::Update() {
    UpdateLock();
    const bool mayBeDealtIn = UpgradeHeroUI::SellsSkills() && (!IsLocked() || MayBeSold());
    interactable = IsOfferOfHardMode() || mayBeDealtIn;
    Selectable::Update(); // reacts to that
    if (IsInteractable() && AsksToSell()) DowngradeParameter();
}

// A lock that may open does so before the player's eyes, a moment after he has opened the page.
void SkillboxButton::UpdateLock() {
    timeActive += Time::UnscaledDelta();
    if (HasYetToSpringOpen() && timeActive > kUnlocksAfter) SpringOpen();
    lockedImage->SetActive(IsLocked());
}

// The hero has reached the level that the skill needs, but the player has only seen it locked.
bool SkillboxButton::HasYetToSpringOpen() const {
    return IsGateOpen() && *hadBeenSeenLockedLastTime;
}

void SkillboxButton::SpringOpen() {
    hadBeenSeenLockedLastTime = false;
    animator->SetTrigger("Unlock");
}

bool SkillboxButton::IsLocked() const {
    return !IsHardMode() && (!IsGateOpen() || HasYetToSpringOpen());
}

bool SkillboxButton::AsksToSell() const {
    constexpr int kRightButton = 1;
    const bool isDescribed = card && card->described == this;
    return (isUnderPointer && Input::WasMousePressed(kRightButton)) ||
           (isDescribed && GameMaster::GetButtonDown("MenuAdditionalAction"));
}

void SkillboxButton::Disabled() {
    if (GameData::FindInstance()) hadBeenSeenLockedLastTime = !IsGateOpen();
    isUnderPointer = false;
}

void SkillboxButton::Selected() {
    Selectable::Selected();
    if (card->described && card->described != this)
        SoundTrigger::PlayUISound("event:/UserInterface/Interface_Menu/Menu_Select", 1);
    ShowDesription();
}

void SkillboxButton::PointerDown(const Pointer& pointer) {
    wasDescribed = card->described == this;
    Selectable::PointerDown(pointer);
}

void SkillboxButton::PointerEntered(const Pointer& pointer) {
    Selectable::PointerEntered(pointer);
    isUnderPointer = true;
}

void SkillboxButton::PointerLeft(const Pointer& pointer) {
    Selectable::PointerLeft(pointer);
    isUnderPointer = false;
}

void SkillboxButton::Clicked(const Pointer&) {
    if (wasDescribed && !IsOfferOfHardMode()) UpgradeParameterAction();
}
COMPONENT(SkillboxButton)
