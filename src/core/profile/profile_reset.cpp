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

void ForgetSkills(GameData& data) {
    for (GameData::PlayerParameter& skill : data.defaultPlayerParameters) skill.value = 0;
    data.ShareWeapons(); // the other modes lose the weapons that were unlocked, too
}

// Most other modes have the same ink and levels as the easy one. The harder modes have their own, and keep them.
void ForgetInkAndLevelsOfEasyMode(GameData& data) {
    constexpr size_t kEasy = Index(GameData::GameMode::Easy);
    *data.inkByMode[kEasy] = 0;
    *data.playerHeroLevelByMode[kEasy] = 0;
    *data.actualSkillPointCounterByMode[kEasy] = 0;
}

void ForgetChallenges(GameData& data) {
    for (GameData::Challenge& challenge : data.challenges) {
        challenge.isCompleted = false;
        challenge.isUnlocked = false;
    }
}

void ForgetStatistics(HeroStats& stats) {
    // One of these counts the kills until a potion drops. That needs no new value, because only the run's is asked.
    std::ranges::fill(stats.statsValues, 0);
    std::ranges::fill(stats.winCount, 0);
    std::ranges::fill(stats.lossCount, 0);
    stats.timePlayed = 0;
}

// Called once everything is forgotten. A mode or a look that isn't open any more gives way to the usual one.
void ReplaceClosedChoices(GameData& data) {
    if (!data.IsModeUnlocked(data.gameMode)) data.gameMode = GameData::GameMode::Normal;
    // A mode may have a hero of its own. Without it the player's own look is back, which may not be earned any more.
    ChangeDifficultyPanel::SetCustomHeadAccordingToGameMode();
    data.TakeOffWhatIsNotEarned();
}
}

// Called when the player asks in the options to begin anew. He keeps his achievements, and the harder modes stay open.
void GameData::ResetProgress() {
    ForgetSkills(*this);
    ForgetChallenges(*this);
    ForgetStatistics(heroStats);
    contextualTutorialsStatus.fill(false);
    ForgetInkAndLevelsOfEasyMode(*this);
    for (const Ref<PlatformerCharacter2D>& hero : sessionData->players)
        if (hero) TakeGearAway(*hero);
    ResetBlueprints();
    lastStoryVariantIdx = StoryVariant::Tutorial;
    InitalizeStoryFragments();
    CleanJsons();   // the stored run
    lastWills = {}; // what fallen heroes have left to the next ones

    ReplaceClosedChoices(*this); // what he has reached decides which these are
    if (Hud()) Hud()->ResetHighestComboShown();
}
