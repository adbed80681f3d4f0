// All progress is forgotten when the player asks for it in the options. The next store writes it down.
#include "common/current.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "hero/platformer_character_2d.h"
#include "ui/hud/in_game_ui.h"
#include "ui/modes/change_difficulty_panel.h"

namespace {
void TakeGearAway(PlatformerCharacter2D& hero) {
    const auto keepFirst = [](auto& unlocked) { unlocked.resize(std::min<size_t>(1, unlocked.size())); };
    keepFirst(hero.unlockedFirearms); // the one that everybody has
    keepFirst(hero.unlockedGranades);
    using enum GameData::PlayerCustomizableType;
    for (const auto choice : {Weapon, Grenade, SuperPower, Melee}) hero.playerCustomizables[Index(choice)].value = 0;
}

// The easier modes and those of a single comic share ink, and partly levels. All of it is where the easy mode has its.
void ForgetSharedInkAndLevels(GameData& data) {
    constexpr size_t kEasy = Index(GameData::GameMode::Easy);
    *data.playerHeroLevelByMode[kEasy] = 0;
    *data.actualSkillPointCounterByMode[kEasy] = 0;
    *data.inkByMode[kEasy] = 0;
}

void ForgetStatistics(HeroStats& stats) {
    std::ranges::fill(stats.statsValues, 0);
    std::ranges::fill(stats.winCount, 0);
    std::ranges::fill(stats.lossCount, 0);
    stats.timePlayed = 0;
}
}

// First everything is forgotten, and then what the player has chosen is corrected where he no longer has a right to it.
void GameData::ResetProgress() {
    for (PlayerParameter& skill : defaultPlayerParameters) skill.value = 0;
    ShareWeapons(); // the other modes lose them, too
    for (Challenge& challenge : challenges) challenge.isCompleted = challenge.isUnlocked = false;
    ForgetStatistics(heroStats);
    contextualTutorialsStatus.fill(false);
    ForgetSharedInkAndLevels(*this);
    for (const Ref<PlatformerCharacter2D>& hero : sessionData->players)
        if (hero) TakeGearAway(*hero);
    ResetBlueprints();
    lastStoryVariantIdx = StoryVariant::Tutorial;
    InitalizeStoryFragments();
    CleanJsons(); // the stored run
    lastWills = {};

    if (!IsModeUnlocked(gameMode)) gameMode = GameMode::Normal;
    ChangeDifficultyPanel::SetCustomHeadAccordingToGameMode();
    TakeOffWhatIsNotEarned(); // also of the look that a mode's own hero had hidden
    if (Hud()) Hud()->ResetHighestComboShown();
}
