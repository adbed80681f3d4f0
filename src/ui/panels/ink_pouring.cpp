// How the game-over page turns ink into hero levels. While ink drains, ink + inkProgressIndicator - initialInk is what
// can be spent, so that every level costs exactly its price.
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/log.h"
#include "engine/time.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/panels/game_over_panel.h"

namespace {
using RunMode = GameData::GameMode;

constexpr int kLeastInkPerSpeedStep = 100, kMostLevelsPerSecond = 5; // much ink drains faster
constexpr int kMostBarSteps = 10001;
constexpr float kLevelUpVolume = 0.6f;

// The single-comic modes have no hero level: the easy mode's own ink is converted in them. The game mode comes back
// however the scope ends, because a wrong one would be saved.
class ModeWithLevels {
public:
    ModeWithLevels() : former_(GameData::FindInstance()->gameMode) {
        if (former_ >= RunMode::TimeShift) GameData::FindInstance()->gameMode = RunMode::Easy;
    }
    ~ModeWithLevels() { GameData::FindInstance()->gameMode = former_; }
    ModeWithLevels(const ModeWithLevels&) = delete;

private:
    RunMode former_;
};

int SpendableInk(const GameOverPanel& panel) {
    return GameData::FindInstance()->ink() + (panel.inkProgressIndicator - panel.initialInk);
}

const std::shared_ptr<int>& PurseInUse() {
    const GameData& data = *GameData::FindInstance();
    return data.inkByMode.at(data.ModeSlot());
}
}

bool GameOverPanel::willGetSkillPoint() {
    return GameData::FindInstance()->CheckLevelUp();
}

bool GameOverPanel::canPlayAgain() {
    GameData& data = *GameData::FindInstance();
    return data.heroStats[StatsNames::UsedSkillPoints] > 1 || !willGetSkillPoint() || !data.IsPersistentUpgradesMode();
}

void GameOverPanel::InitializeInkCalculations() {
    const GameData& data = *GameData::FindInstance();
    actualInkValue = data.ink();
    inkProgressIndicator = initialInk = data.sessionData->sessionStartInk;
    notEnoughInkForLevelUp = false;
    purse_ = PurseInUse();
}

void GameOverPanel::InstantlyCalculateAllSkillPoints() {
    const ModeWithLevels mode;
    // What an earlier conversion left on the bar would count as ink a second time.
    if (!notEnoughInkForLevelUp && purse_ != PurseInUse()) InitializeInkCalculations();
    const GameData& data = *GameData::FindInstance();
    while (!notEnoughInkForLevelUp) {
        const int cost = data.getCurrentLevelUpCost();
        if (cost < 1 || SpendableInk(*this) < cost) return UpdateLevelUpProgress(false);
        const bool isLastPrice = data.playerHeroLevel() >= ssize(data.heroLevelCostList);
        const int levels = isLastPrice ? SpendableInk(*this) / cost : 1;
        GainLevels(levels, levels * cost, false);
    }
}

void GameOverPanel::ConvertAtOnce() {
    const ModeWithLevels mode;
    InstantlyCalculateAllSkillPoints();
    for (int i = 0; i < kMostBarSteps && GameData::FindInstance()->ink() > inkProgressIndicator; ++i)
        UpdateLevelUpProgress(false);
}

void GameOverPanel::UpdateLevelUpProgress(bool playSounds) {
    const GameData& data = *GameData::FindInstance();
    const int cost = data.getCurrentLevelUpCost();
    ShowLevels();
    if (notEnoughInkForLevelUp || cost < 1 || SpendableInk(*this) < cost)
        FillBar(cost, playSounds);
    else
        DrainInk(cost, playSounds);
}

// The ink that buys no level stays in the profile; the bar only rises to show it.
void GameOverPanel::FillBar(int cost, bool playSounds) {
    notEnoughInkForLevelUp = true;
    purse_ = nullptr;
    const int ink = GameData::FindInstance()->ink();
    if (ink < inkProgressIndicator) return;
    const int amount = std::max(1, Round(Time::UnscaledDelta() * float(ink)));
    inkPerFrame = float(amount);
    inkProgressIndicator = std::min(CappedSum(inkProgressIndicator, amount), ink);
    ShowBar(inkProgressIndicator, cost);
    if (playSounds) PlayLevelUpSound(ink - inkProgressIndicator);
}

void GameOverPanel::DrainInk(int cost, bool playSounds) {
    int& ink = GameData::FindInstance()->ink();
    const int levelsPerSecond = std::clamp(ink / std::max(kLeastInkPerSpeedStep, 2 * cost), 1, kMostLevelsPerSecond);
    inkPerFrame = std::max(1.f, Time::UnscaledDelta() * float(cost * levelsPerSecond));
    actualInkValue = std::max(0.0, actualInkValue - double(inkPerFrame));
    const int moved = ink - Round(actualInkValue);
    ink -= moved;
    inkProgressIndicator += moved;
    if (playSounds) PlayLevelUpSound(moved);
    ShowBar(inkProgressIndicator, cost);
    if (inkProgressIndicator >= cost) GainLevels(1, cost, playSounds);
}

void GameOverPanel::GainLevels(int levels, int cost, bool playSounds) {
    const GameData& data = *GameData::FindInstance();
    const int change = std::exchange(inkProgressIndicator, 0) - cost - std::exchange(initialInk, 0);
    data.ink() += change;
    actualInkValue += change;
    HeroStats::IncrementStat(StatsNames::InkUsedForUpgrades, cost);
    data.playerHeroLevel() = CappedSum(data.playerHeroLevel(), levels);
    data.actualSkillPointCounter() = CappedSum(data.actualSkillPointCounter(), levels);
    if (playSounds) {
        PlayLevelUpSound(0);
        SoundTrigger::PlayUISound("event:/UserInterface/Interface_Ingame/InGame_GameOverScoreBar_End", kLevelUpVolume);
    }
    if (Object().IsActive())
        for (const Ref<Text>& label : {heroLevelText, skillPointsText})
            label->GetComponentInParent<Animator>(true)->SetTrigger("Action");
    inkPerFrame = 0;
}

void GameOverPanel::ShowLevels() {
    const GameData& data = *GameData::FindInstance();
    heroLevelValue->text = std::to_string(data.playerHeroLevel());
    skillPointsValue->text = std::to_string(data.actualSkillPointCounter());
}

void GameOverPanel::ShowBar(int ink, int cost) {
    inkValueText->text = Join(ink, "/", cost);
    heroLevelProgressBar->fillAmount = float(inkProgressIndicator) / float(std::max(1, cost));
}

void GameOverPanel::PlayLevelUpSound(int inkChange) {
    const Ref<SoundEventEmitter> pouring = GetComponent<SoundEventEmitter>();
    if (!pouring || pouring->IsPlaying() == (inkChange >= 1)) return;
    if (inkChange >= 1)
        pouring->Play();
    else
        pouring->Stop(true);
}
