#include "ui/panels/page_stats_box.h"

#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/ui/text.h"
#include "progression/skills/skill_selection.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"
#include "world/world_map.h"

COMPONENT(PageStatsBox)

namespace {
enum SummaryRow : size_t { kPortalsRow, kKillsRow, kExploredRow, kComboRow };
constexpr const char* kSummaryNames[] = {"HeroStats.PortalsOpened", "HeroStats.EnemiesKilled",
                                         "HeroStats.LevelsExplored", "HeroStats.MaxCombo"};
constexpr Color kCompleteValue{0, 126 / 255.f, 0, 1}, kOpenValue{0, 0, 0, 1};
constexpr int kForgivenHiders = 2; // invisible enemies that may be left on a page that counts as cleared

bool AreDiagnosticsOn() {
    return BuildVersion::runsInEditor || GameData::FindInstance()->BuildVersion()->isDevBuild;
}

void CompletePageChallenges() {
    for (const auto type :
         {GameData::ChallengeType::PageClearLimitedTime, GameData::ChallengeType::PageClearWithoutHit})
        if (GameData::FindInstance()->challenges[Index(type)].CanBeCompleted())
            HeroStats::CompleteChallenge(int(type), {});
}
}

int PageStatsBox::CalculateStatPercent(int actual, int maximum) {
    if (maximum == 0) return actual > 0 ? std::numeric_limits<int>::max() : 0;
    return int(std::floor(float(actual) / float(maximum) * 100));
}

void PageStatsBox::Enabled() {
    windowTitle->text = LocalizedText("PageStats.Title");
    for (size_t row = 0; row < std::size(kSummaryNames); ++row)
        statsNames.at(row)->text = LocalizedText(kSummaryNames[row]);
    if (!areStatsSetUp) FillFromRun(SessionData::FindInstance()->heroStats);
    areStatsSetUp = false;

    const bool choosesSkills =
        TorvexMultiplayer::IsHost() && GameData::FindInstance()->gameMode == GameData::GameMode::Hard;
    GetComponentInChildren<SkillSelection>(kInactiveToo)->Object().SetActive(choosesSkills);
}

void PageStatsBox::FillFromRun(const HeroStats& portals) {
    using enum StatsNames;
    const HeroStats& run = SessionData::FindInstance()->heroStats;
    World::FindInstance()->worldMap->UpdateObjectMarkers(); // counts a boss who fell since the map was last open
    ManuallyOverrideDisplayedValues(portals[IntrestPointsDiscovered], portals[IntrestPointsPlacedOnMap],
                                    run[OnPageEnemiesKilled], run[OnPageEnemiesMet], run[OnPageAreaVisited],
                                    World::FindInstance()->loadedWorldArea, run[OnPageMaxCombo]);
}

void PageStatsBox::ManuallyOverrideDisplayedValues(int portalsOpened, int allPortals, int enemiesKilled, int enemiesMet,
                                                   int levelsExplored, int allLevels, int combo) {
    Log("enemies killed ", enemiesKilled, " enemies met ", enemiesMet, " levelsExplored ", levelsExplored,
        " allLevels ", allLevels);
    areStatsSetUp = true;
    if (portalsOpened > allPortals) {
        LogError("Something went wrong. Portals opened value (", portalsOpened, ") is bigger then all portals (",
                 allPortals, ")");
        portalsOpened = allPortals;
    }
    ShowRow(kPortalsRow, Join(portalsOpened, "/", allPortals), portalsOpened == allPortals);
    const int killPercent = ShowKills(enemiesKilled, enemiesMet, allLevels - levelsExplored);
    ShowExplored(levelsExplored, allLevels);
    ShowRow(kComboRow, Join(combo), false);
    const bool isBestOfRun = combo >= SessionData::FindInstance()->heroStats.GetMaxCombo();
    bestCombo->SetActive(isBestOfRun && GameData::FindInstance()->BestCombo(false));

    if (TorvexMultiplayer::IsClient()) return;
    if (killPercent == 100) CompletePageChallenges();
    PageStatsBoxMessage::Send(*this);
}

// Nobody has counted the enemies of rooms that were never entered, so their number is guessed.
int PageStatsBox::ShowKills(int killed, int met, int unexplored) const {
    const int hiders = SessionData::FindInstance()->heroStats[StatsNames::OnPageInvisibleEnemiesAlive];
    if (unexplored == 0 && met - killed == hiders && hiders <= kForgivenHiders) killed = met;
    const int unseen = Random(2, 5) * unexplored;
    const int percent = CalculateStatPercent(killed, met + unseen);
    if (percent > 100 && AreDiagnosticsOn()) {
        if (GameData::FindInstance()->cheatedComboOnPage)
            LogWarning("Enemies killed value is bigger then 100. Cheated combo on page");
        else
            LogError("Something went wrong. Enemies killed value is bigger then 100. Enemies killed = ", killed,
                     "Enemies met = ", met, " not explored area added: ", unseen, ". VALUE CLAMPED TO 100");
    }
    ShowRow(kKillsRow, Join(std::min(percent, 100), "%"), killed == met + unseen || percent > 100);
    return std::min(percent, 100);
}

void PageStatsBox::ShowExplored(int explored, int all) const {
    const int percent = CalculateStatPercent(explored, all);
    if (percent > 100 && AreDiagnosticsOn())
        LogError("Something went wrong. Levels Explored Percent Value is bigger then 100. levels Explored = ", explored,
                 " All Levels = ", all, " -- (should be 24). VALUE CLAMPED TO 100");
    ShowRow(kExploredRow, Join(std::min(percent, 100), "%"), explored >= all);
}

void PageStatsBox::ShowRow(size_t row, std::string value, bool isComplete) const {
    statsValues.at(row)->text = std::move(value);
    statsValues.at(row)->color = isComplete ? kCompleteValue : kOpenValue;
}
