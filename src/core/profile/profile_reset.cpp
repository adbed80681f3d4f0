// All progress is forgotten when the player asks for it in the options. The next store writes it down.
#include "common/current.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "hero/platformer_character_2d.h"
#include "ui/hud/in_game_ui.h"
#include "ui/modes/change_difficulty_panel.h"

void GameData::ResetProgress() {
    for (PlayerParameter& skill : defaultPlayerParameters) skill.value = 0;
    ShareWeapons();
    for (Challenge& challenge : challenges) challenge.isCompleted = challenge.isUnlocked = false;
    for (std::vector<int>* list : {&heroStats.statsValues, &heroStats.winCount, &heroStats.lossCount})
        std::ranges::fill(*list, 0);
    heroStats.timePlayed = 0;
    contextualTutorialsStatus.fill(false);
    // Modes that share these start anew, too.
    *playerHeroLevelByMode[0] = *actualSkillPointCounterByMode[0] = *inkByMode[0] = 0;
    for (const Ref<PlatformerCharacter2D>& hero : sessionData->players) {
        if (!hero) continue;
        hero->unlockedFirearms.resize(std::min<size_t>(1, hero->unlockedFirearms.size())); // the one that everybody has
        hero->unlockedGranades.resize(std::min<size_t>(1, hero->unlockedGranades.size()));
        using enum PlayerCustomizableType;
        for (const auto choice : {Weapon, Grenade, SuperPower, Melee})
            hero->playerCustomizables[Index(choice)].value = 0;
    }
    ResetBlueprints();
    lastStoryVariantIdx = StoryVariant::Tutorial;
    InitalizeStoryFragments();
    CleanJsons();
    lastWills = {};
    if (!IsModeUnlocked(gameMode)) gameMode = GameMode::Normal;
    ChangeDifficultyPanel::SetCustomHeadAccordingToGameMode();
    TakeOffWhatIsNotEarned(); // also of the look that a mode's own hero had hidden
    if (Hud()) Hud()->ResetHighestComboShown();
    resetValues = false;
}
