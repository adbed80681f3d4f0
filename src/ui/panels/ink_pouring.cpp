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
constexpr int kLeastInkPerSpeedStep = 100, kMostLevelsPerSecond = 5;
constexpr float kLevelUpVolume = 0.6f;
}

// A new player who gets a skill point has to look at the skills first.
bool GameOverPanel::canPlayAgain() const {
    const bool hasSkills = GameData::FindInstance()->IsPersistentUpgradesMode();
    const bool mustSeeSkills = hasSkills && isNewToSkills && willGetSkillPoint;
    return !mustSeeSkills;
}

// The profile turns all ink into levels at once. The page only begins to show here how they come.
void GameOverPanel::InitializeInkCalculations() {
    NoteInkBeforeLevels();
    NoteWhetherNewToSkills();
    levelsToShow = GameData::FindInstance()->InstantlyCalculateAllSkillPoints();
    ShowInk();
}

// All ink is in the counter at first. The bar shows what was there when the run began, which is counted twice until the
// first level is paid.
void GameOverPanel::NoteInkBeforeLevels() {
    const GameData& data = *GameData::FindInstance();
    actualInkValue = data.ink();
    initialInk = std::min(data.sessionData->sessionStartInk, data.ink());
    inkProgressIndicator = initialInk;
}

// Called before the ink becomes levels, which bring skill points. Afterwards canPlayAgain knows whom to send to the
// skills.
void GameOverPanel::NoteWhetherNewToSkills() {
    const GameData& data = *GameData::FindInstance();
    willGetSkillPoint = data.CheckLevelUp();
    const int pointsSoFar = CappedSum(data.heroStats[StatsNames::UsedSkillPoints], data.actualSkillPointCounter());
    isNewToSkills = pointsSoFar <= 1;
}

// Shows at once how the pouring ends: all levels are there, and the bar holds the ink that they have left.
void GameOverPanel::SkipPouring() {
    levelsToShow = 0;
    actualInkValue = GameData::FindInstance()->ink();
    inkProgressIndicator = actualInkValue;
    ShowInk();
}

void GameOverPanel::StopPouring() {
    PlayLevelUpSound(false);
    if (const Ref<InGameUI> hud = Hud()) hud->pouringInk.reset();
}

// One frame of pouring ink from the counter onto the bar: first for the levels that it has bought, and then the rest.
void GameOverPanel::UpdateLevelUpProgress(bool playSounds) {
    if (levelsToShow > 0)
        PourTowardsLevel(playSounds);
    else
        PourRest(playSounds);
}

// Each full bar shows one more level.
void GameOverPanel::PourTowardsLevel(bool playSounds) {
    const int price = PriceOfShownLevel();
    DrainInk(price);
    ShowInk();
    if (playSounds) PlayLevelUpSound(true);
    const bool isBarFull = Round(inkProgressIndicator) >= price;
    if (isBarFull) ShowLevelUp(price, playSounds);
}

// Nothing more can be bought, so the bar only fills up with the ink that is left.
void GameOverPanel::PourRest(bool playSounds) {
    FillBar();
    ShowInk();
    const bool isStillPouring = inkProgressIndicator < actualInkValue;
    if (playSounds) PlayLevelUpSound(isStillPouring);
}

// Moves ink from the counter to the bar. Much ink flows faster.
void GameOverPanel::DrainInk(int price) {
    const int inkPerSpeedStep = std::max(kLeastInkPerSpeedStep, 2 * price);
    const int levelsPerSecond = std::clamp(int(actualInkValue) / inkPerSpeedStep, 1, kMostLevelsPerSecond);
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

// The full bar becomes a level, and begins anew with the next one.
void GameOverPanel::ShowLevelUp(int price, bool playSounds) {
    PayForLevel(price);
    --levelsToShow;
    if (playSounds) {
        PlayLevelUpSound(false);
        SoundTrigger::PlayUISound("event:/UserInterface/Interface_Ingame/InGame_GameOverScoreBar_End", kLevelUpVolume);
    }
    const bool isPageOpen = Object().IsActive(); // another page may show the pouring instead
    if (isPageOpen) HighlightNewLevel();
}

void GameOverPanel::HighlightNewLevel() const {
    for (const Ref<Text>& label : {heroLevelText, skillPointsText})
        label->GetComponentInParent<Animator>(kInactiveToo)->SetTrigger("Action");
}

// The bar pays, and what it has too much flows back into the counter. The first time, the counter also loses the ink
// that was on the bar from the beginning, because it still holds that, too.
void GameOverPanel::PayForLevel(int price) {
    const double flowsBack = inkProgressIndicator - price;
    const int countedTwice = initialInk;
    actualInkValue += flowsBack - countedTwice;
    inkProgressIndicator = 0;
    initialInk = 0;
}

int GameOverPanel::PriceOfShownLevel() const {
    const GameData& data = *GameData::FindInstance();
    return std::max(1, data.PriceOfHeroLevel(data.playerHeroLevel() - levelsToShow));
}

// Writes level, skill points and ink as far as the pouring has come. The profile is ahead by the levels that are still
// to be shown, and each of them brings a skill point.
void GameOverPanel::ShowInk() {
    const GameData& data = *GameData::FindInstance();
    const int price = PriceOfShownLevel();
    heroLevelValue->text = std::to_string(data.playerHeroLevel() - levelsToShow);
    skillPointsValue->text = std::to_string(data.actualSkillPointCounter() - levelsToShow);
    inkValueText->text = Join(Round(inkProgressIndicator), "/", price);
    heroLevelProgressBar->fillAmount = float(inkProgressIndicator / price);
    if (const Ref<InGameUI> hud = Hud()) hud->pouringInk = Round(actualInkValue);
}

// Starts or ends the sound that goes on while ink is pouring.
void GameOverPanel::PlayLevelUpSound(bool isPouring) {
    const Ref<SoundEventEmitter> sound = GetComponent<SoundEventEmitter>();
    if (!sound || sound->IsPlaying() == isPouring) return;
    if (isPouring)
        sound->Play();
    else
        sound->Stop(true);
}
