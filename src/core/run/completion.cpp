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

bool SessionData::IsWon() const {
    if (isLastBossBeaten || !GameData::FindInstance()->IsSingleComicMode()) return isLastBossBeaten;
    const int book = World::FindInstance()->worldIndex + 1;
    return std::ranges::any_of(AllBosses(), [&](DamageSource boss) {
        return DamageInfo::IsWorldMainBoss(book, boss) && heroStats.winCount.at(Index(boss)) > 0;
    });
}

namespace {
using Mode = GameData::GameMode;

constexpr int kAllBooksCompleted = 0b111;

void RecordCompletion(GameData& data) {
    using Name = GameData::AchievementName;
    const auto meetIf = [&](Name name, bool isMet) { data.achievements[Index(name)].conditionMet |= isMet; };
    const Mode mode = data.gameMode;
    auto& books = data.singleComicModesCompletionStatuses;
    if (mode <= Mode::Harder) {
        GameMaster::ReportSession("GameCompleted");
        DeveloperTools::AnalyticsCustomEvent(DeveloperTools::AnalyticsEventType::gamecompleted);
        if (data.highestDifficultyCompleted < int(mode)) {
            TutorialUI::SetFollowed(TutorialUI::Hint::ChangeDifficultyVisited, false);
            data.highestDifficultyCompleted = int(mode);
        }
        meetIf(Name::GameCompleted, true);
        meetIf(Name::GameCompletedNormal, mode >= Mode::Normal);
        meetIf(Name::GameCompletedHard, mode >= Mode::Hard);
        meetIf(Name::GameCompletedHarder, mode == Mode::Harder);
        meetIf(Name::GameCompletedOneCombo,
               mode >= Mode::Normal && data.achievements[Index(Name::GameCompletedOneCombo)].canReceive);
    } else {
        books[Index(mode)] |= 1 << World::FindInstance()->worldIndex;
    }
    meetIf(Name::GameCompletedAllModes, data.highestDifficultyCompleted > int(Mode::Hard) &&
                                            books[Index(Mode::TimeShift)] == kAllBooksCompleted &&
                                            books[Index(Mode::RhythmBased)] == kAllBooksCompleted);
}
}

void GameplayTools::CompleteGame() {
    SessionData::FindInstance()->isCompleted = true;
    GameData& data = *GameData::FindInstance();
    RecordCompletion(data);
    data.UpdateAchievements(); // before the run is cleared away
    if (TorvexMultiplayer::IsClient()) return;
    WriteLastWills(); // a run that is won is over, too
    GameData::CleanJsons();
}

void GameplayTools::CompleteGameIfWon() {
    const SessionData& session = *SessionData::FindInstance();
    if (session.IsWon() && !session.isCompleted) CompleteGame();
}
