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

namespace {
constexpr float kUnlocksAfter = 1; // seconds on the page, so that the player sees it happen
constexpr Color kAffordable{0.2f, 0.7f, 0.15f}, kTooDear{1, 0.25f, 0.25f}, kMastered{1, 150 / 255.f, 0};
constexpr Color kAffordablePrice{0.45f, 1, 0.4f}; // much brighter than red, for who can't tell red from green
constexpr Color kPlainBorder{0.08f, 0.05f, 0.12f}, kGreyIcon{0.3f, 0.28f, 0.36f, 0.5f};

GameData& Profile() {
    return *GameData::FindInstance();
}

bool IsHard() {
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

// Health and fast travel are stored on the heroes. The other skills are looked up whenever they are needed.
void ApplyToHeroes(Skill skill, bool isBought) {
    SessionData& session = *SessionData::FindInstance();
    if (skill == Skill::Teleport) session.player->SetTeleportUsagesCounter();
    if (skill != Skill::HealthPoints) return;
    for (const Ref<PlatformerCharacter2D>& hero : session.activePlayers) {
        session.ModifyHP(hero, 0);
        if (isBought) session.AddHP(hero, int(Profile().GetPlayerParameter(skill).percentIncreasePerUpgrade));
    }
}
}

void SpendSkillPoints(int points) {
    Profile().actualSkillPointCounter() = CappedSum(Profile().actualSkillPointCounter(), -points);
    for (HeroStats* stats : {&Profile().heroStats, &SessionData::FindInstance()->heroStats})
        if (!stats->statsValues.empty())
            (*stats)[StatsNames::UsedSkillPoints] = CappedSum((*stats)[StatsNames::UsedSkillPoints], points);
}

void SkillCard::Clear() {
    described = nullptr;
    for (const Ref<Text>& text : {skillName, description, currentInfoText, nextInfoText, costInfoText})
        if (text) text->text.clear();
    picture->Object().SetActive(false);
    skillValueInfo->SetActive(false);
}
COMPONENT(SkillCard)

GameData::PlayerParameter& SkillboxButton::specificParameter() const {
    return Profile().GetPlayerParameter(buttonParameter);
}

bool SkillboxButton::CheckRequirement(bool strictOnly) const {
    return std::ranges::all_of(requirements, [strictOnly](const UnlockRequirement& needed) {
        if (strictOnly && !needed.isStrict) return true;
        const bool isEarned = needed.requiredChallenge == GameData::ChallengeType::None ||
                              Profile().challenges.at(Index(needed.requiredChallenge)).isCompleted;
        return isEarned && SkillLevel(needed.requiredParameter) >= needed.requiredValue &&
               CountsAsBought(needed.requiredParameter);
    });
}

bool SkillboxButton::CheckIfLevelAllowsToUpgrade(int herolevel) const {
    const size_t level = size_t(specificParameter().value);
    return !Profile().IsPersistentUpgradesMode() || level >= requiredHeroLevelForUpgrade.size() ||
           herolevel >= requiredHeroLevelForUpgrade[level];
}

bool SkillboxButton::IsGateOpen() const {
    return CheckIfLevelAllowsToUpgrade(Profile().playerHeroLevel());
}

bool SkillboxButton::IsAvailable() const {
    return IsHard() ? isInstantiated : CheckRequirement(false);
}

bool SkillboxButton::MayBeUpgraded() const {
    return IsAvailable() && IsGateOpen() && !specificParameter().CheckMaxValue();
}

// What was won instead of bought isn't for sale.
bool SkillboxButton::MayBeSold() const {
    return specificParameter().GetSkillPointsUsedToUpgradeValue() > 0 && !IsHard();
}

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
    JoltSkillPoints();
    animator->SetTrigger("Buy");
    PlaySkillSound("SkillpointAdd");
    SpendSkillPoints(specificParameter().GetCurrentUpgradeCost());
    ++specificParameter().value;
    ApplyToHeroes(buttonParameter, true);
    if (!std::ranges::count(Profile().ParametersUpgradedThisSession, buttonParameter))
        Profile().ParametersUpgradedThisSession.push_back(buttonParameter);

    UpgradeHeroUI& tree = *UIRoot::Get()->UpgradeHeroUI();
    tree.playerUpgradedHero = true;
    if (!isInstantiated) return tree.SetSkillTreeEffects();
    if (TorvexMultiplayer::IsHost()) IncredibleUpgradeParameterMessage::Send(int(buttonParameter));
    GetComponentInParent<SkillSelection>()->SkillSelected();
}

void SkillboxButton::DowngradeParameter() {
    if (!MayBeSold()) return;
    UpgradeHeroUI& tree = *UIRoot::Get()->UpgradeHeroUI();
    tree.SellLevel(buttonParameter);
    ApplyToHeroes(buttonParameter, false);
    tree.playerUpgradedHero = true;
    tree.SetSkillTreeEffects();
    PlaySkillSound("SkillpointSubtract");
}

void SkillboxButton::RefreshButton() {
    const GameData::PlayerParameter& skill = specificParameter();
    const bool isAvailable = IsAvailable(), isMastered = isAvailable && skill.CheckMaxValue();
    const bool isForSale = MayBeUpgraded() && !IsHard();
    const bool isAffordable = Profile().actualSkillPointCounter() >= skill.GetCurrentUpgradeCost();

    icon->color = isAvailable ? Color() : kGreyIcon;
    grayBackground->SetActive(!isAvailable);
    maximumBackground->SetActive(isMastered);
    borderImage->color = isMastered ? kMastered : !isForSale ? kPlainBorder : isAffordable ? kAffordable : kTooDear;
    progessText->Object().Parent()->SetActive(isMastered || isForSale);
    progessText->text = isMastered ? "MAX" : Join(skill.GetCurrentUpgradeCost());
    progessText->color = isMastered ? kMastered : isAffordable ? kAffordablePrice : kTooDear;
    progressBar->Object().Parent()->SetActive(isAvailable && !isMastered && skill.maxValue > 1 &&
                                              (IsGateOpen() || skill.value > 0));
    progressBar->fillAmount = CountsAsBought(buttonParameter) ? float(skill.value) / float(skill.maxValue) : 0;
    if (card && card->described == this) ShowDesription();

    // Boxes that open together share one sound.
    static int framePlayedSkillsUnlockBranch = -1;
    if (!std::exchange(wasRequirementLockedLastFrame, !isAvailable) || !isAvailable || !Object().IsActive()) return;
    animator->SetTrigger("CanBuy");
    if (std::exchange(framePlayedSkillsUnlockBranch, GameData::UpdateCounter) != GameData::UpdateCounter)
        PlaySkillSound("SkillsUnlockBranch");
}

// A skill has fewer levels in the hard mode.
void SkillboxButton::RefreshProgressBar() const {
    SceneObject& bar = progressBar->Object();
    const int levels = specificParameter().maxValue;
    if (ssize(bar.Children()) == levels - 1) return;
    for (const Ref<SceneObject>& line : std::vector(bar.Children())) DestroyNow(line);
    for (int level = 1; level < levels; ++level) {
        UiRect& line = *Instantiate(progresBarLinePrefab, Ref<SceneObject>(bar))->GetComponent<UiRect>();
        const Vec2 anchor{0.5f, float(level) / float(levels)};
        line.SetAnchors(anchor, anchor);
    }
}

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
    if (!card->costInfoText) return;
    const int price = skill.GetCurrentUpgradeCost();
    card->costInfoText->text = skill.CheckMaxValue() ? "" : Join(LocalizedText("PlayerParameter.Cost"), ": ", price);
    card->costInfoText->color = Profile().actualSkillPointCounter() < price ? kTooDear : CommonTools::uiDarkGreen;
    if (!IsAvailable() && !IsHard()) ShowWhatIsNeeded();
    if (const auto lock = GetComponentInChildren<ChallengeLockButton>(); lock && !lock->Challenge().isCompleted)
        lock->ChallengeDescription(*card);
}

// No points buy a skill before the one on which it builds.
void SkillboxButton::ShowWhatIsNeeded() const {
    for (const UnlockRequirement& needed : requirements) {
        if (SkillLevel(needed.requiredParameter) >= needed.requiredValue) continue;
        const std::string& name = Profile().GetPlayerParameter(needed.requiredParameter).name;
        card->costInfoText->text =
            Join(LocalizedText("PlayerParameter.Needs"), ": ", LocalizedText("PlayerParameter." + name));
        card->costInfoText->color = kTooDear;
    }
}

void SkillboxButton::Enabled() {
    if (!hadBeenSeenLockedLastTime) hadBeenSeenLockedLastTime = !IsGateOpen();
    timeActive = 0;
    RefreshProgressBar();
    RefreshButton();
}

// A box whose next level needs a higher hero stays selectable once it has a level, so that it can be sold.
void SkillboxButton::Update() {
    timeActive += Time::UnscaledDelta();
    const bool isOpen = IsGateOpen();
    if (isOpen && *hadBeenSeenLockedLastTime && timeActive > kUnlocksAfter) {
        hadBeenSeenLockedLastTime = false;
        animator->SetTrigger("Unlock");
    }
    const bool isLocked = (!isOpen || *hadBeenSeenLockedLastTime) && !IsHard();
    lockedImage->SetActive(isLocked);
    interactable = isInstantiated || (UpgradeHeroUI::SellsSkills() && (!isLocked || MayBeSold()));
    Selectable::Update();

    const bool isChosen = card && card->described == this;
    if (IsInteractable() && ((isUnderPointer && Input::WasMousePressed(1)) ||
                             (isChosen && GameMaster::GetButtonDown("MenuAdditionalAction"))))
        DowngradeParameter();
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
    if (wasDescribed && !isInstantiated) UpgradeParameterAction();
}
COMPONENT(SkillboxButton)
