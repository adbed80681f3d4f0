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
constexpr int kForgivenHiders = 2;

bool AreDiagnosticsOn() {
    return BuildVersion::runsInEditor || GameData::FindInstance()->BuildVersion()->isDevBuild;
}

// Tells developers that more enemies were killed than met. A cheat explains that, and anything else is a fault.
void ReportTooManyKills(int killed, int met, int unseen) {
    if (!AreDiagnosticsOn()) return;
    if (GameData::FindInstance()->cheatedComboOnPage)
        LogWarning("Enemies killed value is bigger then 100. Cheated combo on page");
    else
        LogError("Something went wrong. Enemies killed value is bigger then 100. Enemies killed = ", killed,
                 "Enemies met = ", met, " not explored area added: ", unseen, ". VALUE CLAMPED TO 100");
}

// One or two invisible enemies are easily overlooked, so they may be left on a page that was searched completely.
bool AreForgiven(int enemiesLeft, int unexploredRooms) {
    const int hiders = SessionData::FindInstance()->heroStats[StatsNames::OnPageInvisibleEnemiesAlive];
    return unexploredRooms == 0 && enemiesLeft == hiders && hiders <= kForgivenHiders;
}

// Nobody has met the enemies of rooms that no hero has entered, so their number is a guess.
int GuessEnemiesIn(int unexploredRooms) {
    return Random(2, 5) * unexploredRooms;
}

// Completes the challenges to clear a page in time, or without a hit, as far as they have been kept until now.
void CompletePageChallenges() {
    using enum GameData::ChallengeType;
    for (const GameData::ChallengeType type : {PageClearLimitedTime, PageClearWithoutHit})
        if (GameData::FindInstance()->challenges[Index(type)].CanBeCompleted())
            HeroStats::CompleteChallenge(int(type), {});
}
}

// Something out of nothing counts as more than everything.
int PageStatsBox::CalculateStatPercent(int actual, int maximum) {
    if (maximum == 0) return actual > 0 ? std::numeric_limits<int>::max() : 0;
    return int(std::floor(float(actual) / float(maximum) * 100));
}

// Whoever shows the box may have filled its rows just before. Else they tell of the page that is over.
void PageStatsBox::Enabled() {
    WriteHeadings();
    const bool areRowsFilled = areStatsSetUp;
    if (!areRowsFilled) FillFromRun(SessionData::FindInstance()->heroStats);
    areStatsSetUp = false; // the next time there will be another page to tell of
    OfferSkills();
}

void PageStatsBox::WriteHeadings() const {
    windowTitle->text = LocalizedText("PageStats.Title");
    for (size_t row = 0; row < std::size(kSummaryNames); ++row)
        statsNames.at(row)->text = LocalizedText(kSummaryNames[row]);
}

// In the hard mode the host chooses skills here, between two pages.
void PageStatsBox::OfferSkills() const {
    const bool isHardMode = GameData::FindInstance()->gameMode == GameData::GameMode::Hard;
    const bool choosesSkills = isHardMode && TorvexMultiplayer::IsHost();
    GetComponentInChildren<SkillSelection>(kInactiveToo)->Object().SetActive(choosesSkills);
}

// Fills all rows for the page that is over. Portals are also counted in the profile, so the caller says which count.
void PageStatsBox::FillFromRun(const HeroStats& statsWithPortals) {
    using enum StatsNames;
    const World& world = *World::FindInstance();
    world.worldMap->UpdateObjectMarkers(); // first, because it counts a boss who fell since the map was last open
    const HeroStats& run = SessionData::FindInstance()->heroStats;
    ManuallyOverrideDisplayedValues(/*portalsOpened=*/statsWithPortals[IntrestPointsDiscovered],
                                    /*allPortals=*/statsWithPortals[IntrestPointsPlacedOnMap],
                                    /*enemiesKilled=*/run[OnPageEnemiesKilled],
                                    /*enemiesMet=*/run[OnPageEnemiesMet],
                                    /*levelsExplored=*/run[OnPageAreaVisited],
                                    /*allLevels=*/world.loadedWorldArea,
                                    /*combo=*/run[OnPageMaxCombo]);
}

// Completes the challenges about the page that is over, if they are won. For that all its enemies must be dead, which
// is only found out by filling the rows.
void PageStatsBox::JudgePage() {
    FillFromRun(GameData::FindInstance()->heroStats);
    areStatsSetUp = false; // nobody has seen these rows, and they are filled anew when the box opens
}

// Fills all rows with these figures. A host's client is told what they say.
void PageStatsBox::ManuallyOverrideDisplayedValues(int portalsOpened, int allPortals, int enemiesKilled, int enemiesMet,
                                                   int levelsExplored, int allLevels, int combo) {
    Log("enemies killed ", enemiesKilled, " enemies met ", enemiesMet, " levelsExplored ", levelsExplored,
        " allLevels ", allLevels);
    areStatsSetUp = true;
    ShowPortals(portalsOpened, allPortals);
    const int killPercent = ShowKills(enemiesKilled, enemiesMet, allLevels - levelsExplored);
    ShowExplored(levelsExplored, allLevels);
    ShowCombo(combo);
    if (TorvexMultiplayer::IsHost()) FinishPageAsHost(killPercent);
}

// A page without a living enemy completes its challenges. The client is told what the rows say.
void PageStatsBox::FinishPageAsHost(int killPercent) {
    if (killPercent == 100) CompletePageChallenges();
    PageStatsBoxMessage::Send(*this);
}

void PageStatsBox::ShowPortals(int opened, int all) const {
    if (opened > all)
        LogError("Something went wrong. Portals opened value (", opened, ") is bigger then all portals (", all, ")");
    ShowRow(kPortalsRow, Join(std::min(opened, all), "/", all), opened >= all);
}

// Shows how many percent of the page's enemies were killed, and returns that. Each call guesses unmet enemies anew.
int PageStatsBox::ShowKills(int killed, int met, int unexploredRooms) const {
    const int counted = AreForgiven(met - killed, unexploredRooms) ? met : killed;
    const int unseen = GuessEnemiesIn(unexploredRooms);
    const int all = met + unseen;
    const int percent = CalculateStatPercent(counted, all);
    if (percent > 100) ReportTooManyKills(counted, met, unseen);
    const int shownPercent = std::min(percent, 100);
    const bool isComplete = counted == all || percent > 100;
    ShowRow(kKillsRow, Join(shownPercent, "%"), isComplete);
    return shownPercent;
}

// Shows how much of the page the heroes have seen, in percent.
void PageStatsBox::ShowExplored(int explored, int all) const {
    const int percent = CalculateStatPercent(explored, all);
    if (percent > 100 && AreDiagnosticsOn())
        LogError("Something went wrong. Levels Explored Percent Value is bigger then 100. levels Explored = ", explored,
                 " All Levels = ", all, " -- (should be 24). VALUE CLAMPED TO 100");
    ShowRow(kExploredRow, Join(std::min(percent, 100), "%"), explored >= all);
}

// Shows the page's best combo, with a mark if it is the best ever. The record is only stored when the run is over.
void PageStatsBox::ShowCombo(int combo) const {
    ShowRow(kComboRow, Join(combo), /*isComplete=*/false);
    const bool isBestOfRun = combo >= SessionData::FindInstance()->heroStats.GetMaxCombo(); // and of no earlier page
    const bool isNewRecord = isBestOfRun && GameData::FindInstance()->BestCombo(/*overrideValue=*/false);
    bestCombo->SetActive(isNewRecord);
}

void PageStatsBox::ShowRow(size_t row, std::string value, bool isComplete) const {
    statsValues.at(row)->text = std::move(value);
    statsValues.at(row)->color = isComplete ? kCompleteValue : kOpenValue;
}
