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
constexpr int kLeastInkForEach = 100, kMostLevelsPerSecond = 5;
constexpr float kLevelUpVolume = 0.6f;
}

// A new player who gets a skill point has to look at the skills first.
bool GameOverPanel::canPlayAgain() const {
    const bool hasSkills = GameData::FindInstance()->IsPersistentUpgradesMode();
    const bool mustSeeSkills = hasSkills && isNewToSkills && willGetSkillPoint;
    return !mustSeeSkills;
}

// Has the profile spend its ink on levels, and returns how many it has bought. Before that the page notes what ink
// there was, because it shows from now on how that becomes these levels.
int GameOverPanel::InitializeInkCalculations() {
    NoteInkBeforeLevels();
    NoteWhetherNewToSkills();
    const int levelsBought = GameData::FindInstance()->InstantlyCalculateAllSkillPoints();
    levelsToShow = levelsBought;
    ShowProgress();
    return levelsBought;
}

// The page begins with the picture that the player knows: the HUD's counter shows all his ink, and the bar shows what
// he had when the run began. That part is seen twice, until PayForLevel takes it off the counter.
void GameOverPanel::NoteInkBeforeLevels() {
    const GameData& data = *GameData::FindInstance();
    const int inkOnCounter = data.ink();
    const int inkOnBar = std::min(data.sessionData->sessionStartInk, inkOnCounter); // there may be less by now
    actualInkValue = inkOnCounter;
    inkProgressIndicator = inkOnBar;
    initialInk = inkOnBar; // the part that is seen twice
}

// Called before the ink becomes levels, each of which brings a skill point. Later canPlayAgain asks for both answers.
void GameOverPanel::NoteWhetherNewToSkills() {
    constexpr int kMostPointsOfNewPlayer = 1;
    const GameData& data = *GameData::FindInstance();
    const int pointsUntilNow = CappedSum(data.heroStats[StatsNames::UsedSkillPoints], data.actualSkillPointCounter());
    isNewToSkills = pointsUntilNow <= kMostPointsOfNewPlayer;
    willGetSkillPoint = data.CheckLevelUp();
}

// Shows at once how the pouring ends: all levels are there, and the bar holds the ink that they have left.
void GameOverPanel::SkipPouring() {
    levelsToShow = 0;
    actualInkValue = GameData::FindInstance()->ink();
    inkProgressIndicator = actualInkValue;
    ShowProgress();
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

// One frame on the way to the next level. Once the bar holds the level's price, it becomes that level.
void GameOverPanel::PourTowardsLevel(bool playSounds) {
    const int price = PriceOfShownLevel();
    DrainInk(price);
    ShowProgress();
    if (playSounds) PlayLevelUpSound(/*isPouring=*/true);
    const bool isBarFull = Round(inkProgressIndicator) >= price;
    if (isBarFull) TurnFullBarIntoLevel(price, playSounds);
}

// One frame after the last level: the bar rises until it shows the ink that is left, which stays in the counter.
void GameOverPanel::PourRest(bool playSounds) {
    FillBar();
    ShowProgress();
    const bool isStillRising = inkProgressIndicator < actualInkValue;
    if (playSounds) PlayLevelUpSound(/*isPouring=*/isStillRising);
}

// The bar becomes one level a second, and up to five while there is ink for many.
int GameOverPanel::LevelsPerSecond(int price) const {
    const int inkForEach = std::max(kLeastInkForEach, 2 * price);
    return std::clamp(int(actualInkValue) / inkForEach, 1, kMostLevelsPerSecond);
}

// Moves one frame's ink from the counter to the bar.
void GameOverPanel::DrainInk(int price) {
    const double amount = std::max(1., double(Time::UnscaledDelta()) * price * LevelsPerSecond(price));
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
void GameOverPanel::TurnFullBarIntoLevel(int price, bool playSounds) {
    PayForLevel(price);
    --levelsToShow;
    if (playSounds) {
        PlayLevelUpSound(/*isPouring=*/false);
        SoundTrigger::PlayUISound("event:/UserInterface/Interface_Ingame/InGame_GameOverScoreBar_End", kLevelUpVolume);
    }
    const bool isPageOpen = Object().IsActive(); // between two pages of a run, SkillSelection shows the pouring instead
    if (isPageOpen) AnimateNewLevel();
}

// The words beside the level and the skill points move, because both have risen.
void GameOverPanel::AnimateNewLevel() {
    for (const Ref<Text>& label : {heroLevelText, skillPointsText})
        label->GetComponentInParent<Animator>(kInactiveToo)->SetTrigger("Action");
}

// The bar pays for the level, and what it has left goes back to the counter. `initialInk` has been there all the time,
// although the bar had it, too, so the first payment takes it off the counter.
void GameOverPanel::PayForLevel(int price) {
    const double leftOnBar = inkProgressIndicator - price;
    inkProgressIndicator = 0;
    actualInkValue += leftOnBar - initialInk;
    initialInk = 0; // from now on no ink is seen twice
}

int GameOverPanel::PriceOfShownLevel() const {
    const GameData& data = *GameData::FindInstance();
    return std::max(1, data.PriceOfHeroLevel(data.playerHeroLevel() - levelsToShow));
}

// Writes how far the pouring has come. The profile is ahead by the levels to be shown, and a skill point for each.
void GameOverPanel::ShowProgress() {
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
