// How the game-over page shows ink becoming hero levels. The profile has bought them already; the page pours the ink
// that was there before onto the bar, and each full bar shows one more level.
#include "common/current.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/log.h"
#include "engine/time.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/hud/in_game_ui.h"
#include "ui/panels/game_over_panel.h"

namespace {
constexpr int kLeastInkPerSpeedStep = 100, kMostLevelsPerSecond = 5; // much ink drains faster
constexpr float kLevelUpVolume = 0.6f;
}

bool GameOverPanel::canPlayAgain() const {
    return hadSkillPoints || !willGetSkillPoint || !GameData::FindInstance()->IsPersistentUpgradesMode();
}

void GameOverPanel::InitializeInkCalculations() {
    GameData& data = *GameData::FindInstance();
    actualInkValue = data.ink();
    inkProgressIndicator = initialInk = std::min(data.sessionData->sessionStartInk, data.ink());
    willGetSkillPoint = data.CheckLevelUp();
    hadSkillPoints = CappedSum(data.heroStats[StatsNames::UsedSkillPoints], data.actualSkillPointCounter()) > 1;
    levelsToShow = data.InstantlyCalculateAllSkillPoints();
    ShowInk();
}

void GameOverPanel::SkipPouring() {
    levelsToShow = 0;
    actualInkValue = inkProgressIndicator = GameData::FindInstance()->ink();
    ShowInk();
}

void GameOverPanel::StopPouring() {
    PlayLevelUpSound(false);
    if (const Ref<InGameUI> hud = Hud()) hud->pouringInk.reset();
}

void GameOverPanel::UpdateLevelUpProgress(bool playSounds) {
    const int price = PriceOfShownLevel();
    const bool buysLevel = levelsToShow > 0;
    buysLevel ? DrainInk(price) : FillBar();
    ShowInk();
    if (playSounds) PlayLevelUpSound(buysLevel || inkProgressIndicator < actualInkValue);
    if (buysLevel && Round(inkProgressIndicator) >= price) ShowLevelUp(price, playSounds);
}

void GameOverPanel::DrainInk(int price) {
    const int levelsPerSecond =
        std::clamp(int(actualInkValue) / std::max(kLeastInkPerSpeedStep, 2 * price), 1, kMostLevelsPerSecond);
    const double amount = std::max(1., double(Time::UnscaledDelta()) * price * levelsPerSecond);
    const double moved = std::min(amount, actualInkValue);
    actualInkValue -= moved;
    inkProgressIndicator += moved;
}

// The ink that has bought no level stays where it is; the bar only rises to show it.
void GameOverPanel::FillBar() {
    const int amount = std::max(1, Round(Time::UnscaledDelta() * actualInkValue));
    inkProgressIndicator = std::min(inkProgressIndicator + amount, actualInkValue);
}

void GameOverPanel::ShowLevelUp(int price, bool playSounds) {
    actualInkValue += std::exchange(inkProgressIndicator, 0) - price - std::exchange(initialInk, 0);
    --levelsToShow;
    if (playSounds) {
        PlayLevelUpSound(false);
        SoundTrigger::PlayUISound("event:/UserInterface/Interface_Ingame/InGame_GameOverScoreBar_End", kLevelUpVolume);
    }
    if (Object().IsActive())
        for (const Ref<Text>& label : {heroLevelText, skillPointsText})
            label->GetComponentInParent<Animator>(kInactiveToo)->SetTrigger("Action");
}

int GameOverPanel::PriceOfShownLevel() const {
    const GameData& data = *GameData::FindInstance();
    return std::max(1, data.PriceOfHeroLevel(data.playerHeroLevel() - levelsToShow));
}

void GameOverPanel::ShowInk() {
    const GameData& data = *GameData::FindInstance();
    const int price = PriceOfShownLevel();
    heroLevelValue->text = std::to_string(data.playerHeroLevel() - levelsToShow);
    skillPointsValue->text = std::to_string(data.actualSkillPointCounter() - levelsToShow);
    inkValueText->text = Join(Round(inkProgressIndicator), "/", price);
    heroLevelProgressBar->fillAmount = float(inkProgressIndicator / price);
    if (const Ref<InGameUI> hud = Hud()) hud->pouringInk = Round(actualInkValue);
}

void GameOverPanel::PlayLevelUpSound(bool isPouring) {
    const Ref<SoundEventEmitter> pouring = GetComponent<SoundEventEmitter>();
    if (!pouring || pouring->IsPlaying() == isPouring) return;
    if (isPouring)
        pouring->Play();
    else
        pouring->Stop(true);
}
