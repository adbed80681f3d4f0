// When the game, or a single comic, is completed, and what that changes in the profile.
#include "common/types/damage_info.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "devtools/developer_tools.h"
#include "progression/tutorial_ui.h"
#include "world/generator/boss_lists.h"
#include "world/world.h"

// Returns true when nothing is left to beat: whoever leaves now has completed the game. A single comic ends with its
// main boss, who is one of three.
bool SessionData::IsWon() const {
    if (isLastBossBeaten) return true;
    if (!GameData::FindInstance()->IsSingleComicMode()) return false;
    const int bookFromOne = World::FindInstance()->worldIndex + 1;
    const std::vector<int>& winsInRun = heroStats.winCount; // the profile counts those of all runs
    return std::ranges::any_of(AllBosses(), [&](DamageSource boss) {
        return DamageInfo::IsWorldMainBoss(bookFromOne, boss) && winsInRun.at(Index(boss)) > 0;
    });
}

namespace {
using Mode = GameData::GameMode;
using Feat = GameData::AchievementName;

constexpr int kAllBooksCompleted = 0b111; // a bit for each book

void MeetCondition(GameData& data, Feat feat) {
    data.achievements[Index(feat)].conditionMet = true;
}

// Completing a mode for the first time may open a harder one. So the hint that leads to it is shown again, as if the
// player had never followed it.
void NoteCompletedMode(GameData& data) {
    const int difficulty = int(data.gameMode); // the modes of the story are listed from easy to hard
    if (difficulty <= data.highestDifficultyCompleted) return;
    data.highestDifficultyCompleted = difficulty;
    TutorialUI::SetFollowed(TutorialUI::Hint::ChangeDifficultyVisited, /*wasFollowed=*/false);
}

// Whoever completes a mode has also earned what the easier ones bring.
void MeetAchievementsOfStory(GameData& data) {
    const Mode mode = data.gameMode;
    MeetCondition(data, Feat::GameCompleted);
    if (mode >= Mode::Normal) MeetCondition(data, Feat::GameCompletedNormal);
    if (mode >= Mode::Hard) MeetCondition(data, Feat::GameCompletedHard);
    if (mode >= Mode::Harder) MeetCondition(data, Feat::GameCompletedHarder);

    // The ComboSystem notes there whether the whole run has been a single combo.
    const bool hasComboNeverBroken = data.achievements[Index(Feat::GameCompletedOneCombo)].canReceive;
    if (hasComboNeverBroken && mode >= Mode::Normal) MeetCondition(data, Feat::GameCompletedOneCombo);
}

void RecordStoryCompleted(GameData& data) {
    GameMaster::ReportSession("GameCompleted");
    DeveloperTools::AnalyticsCustomEvent(DeveloperTools::AnalyticsEventType::gamecompleted);
    NoteCompletedMode(data);
    MeetAchievementsOfStory(data);
}

// In the other modes a run is a single comic. The profile has one number for each mode, with a bit for each comic.
void RecordComicCompleted(GameData& data) {
    const int bitOfComic = 1 << World::FindInstance()->worldIndex;
    data.singleComicModesCompletionStatuses[Index(data.gameMode)] |= bitOfComic;
}

bool AreAllModesCompleted(const GameData& data) {
    const auto& comics = data.singleComicModesCompletionStatuses;
    return data.highestDifficultyCompleted > int(Mode::Hard) && comics[Index(Mode::TimeShift)] == kAllBooksCompleted &&
           comics[Index(Mode::RhythmBased)] == kAllBooksCompleted;
}

void RecordVictory(GameData& data) {
    const bool isWholeStory = data.gameMode <= Mode::Harder; // the modes after that are for a single comic
    if (isWholeStory)
        RecordStoryCompleted(data);
    else
        RecordComicCompleted(data);
    if (AreAllModesCompleted(data)) MeetCondition(data, Feat::GameCompletedAllModes);
    data.UpdateAchievements(); // which awards those whose conditions are met now
}
}

// The heroes have won: the profile remembers it, and the run is over. So their last wills keep things for the next one,
// and nobody can continue this one. On a client that is up to its host.
void GameplayTools::CompleteGame() {
    SessionData::FindInstance()->isCompleted = true;
    RecordVictory(*GameData::FindInstance());
    if (TorvexMultiplayer::IsClient()) return;
    WriteLastWills();
    GameData::CleanJsons(); // forgets the stored run
}

// For players who are torn away between the last victory and the last page.
void GameplayTools::CompleteGameIfWon() {
    const SessionData& session = *SessionData::FindInstance();
    if (session.IsWon() && !session.isCompleted) CompleteGame();
}
