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

// Only the harder modes keep their ink, levels and points. The modes of a single comic have no levels.
void ForgetInkAndLevels(GameData& data) {
    using enum GameData::GameMode;
    for (const auto mode : {Easy, Normal, TimeShift, RhythmBased}) *data.inkByMode[Index(mode)] = 0;
    for (const auto mode : {Easy, Normal}) {
        *data.playerHeroLevelByMode[Index(mode)] = 0;
        *data.actualSkillPointCounterByMode[Index(mode)] = 0;
    }
}

void ForgetStatistics(HeroStats& stats) {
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

// Called when the player asks in the options to begin anew. What he has reached is forgotten first, because that
// decides which mode and which looks he may keep. The harder modes stay open if he has opened them.
void GameData::ResetProgress() {
    ForgetSkills(*this);
    for (Challenge& challenge : challenges) {
        challenge.isCompleted = false;
        challenge.isUnlocked = false;
    }
    ForgetStatistics(heroStats);
    contextualTutorialsStatus.fill(false);
    ForgetInkAndLevels(*this);
    for (const Ref<PlatformerCharacter2D>& hero : sessionData->players)
        if (hero) TakeGearAway(*hero);
    ResetBlueprints();
    lastStoryVariantIdx = StoryVariant::Tutorial;
    InitalizeStoryFragments();
    CleanJsons();   // the stored run
    lastWills = {}; // what fallen heroes have left to the next ones

    ReplaceClosedChoices(*this);
    if (Hud()) Hud()->ResetHighestComboShown();
}
