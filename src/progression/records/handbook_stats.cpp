// The handbook's Stats page: its tabs, and the tab with the totals of all runs.
#include "combat/combo_system.h"
#include "core/run/session_data.h"
#include "engine/log.h"
#include "engine/ui/event_system.h"
#include "engine/ui/text.h"
#include "engine/ui/toggle.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "progression/records/stat_lines.h"
#include "ui/looks/hero_picture.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/shown_number.h"

namespace {
constexpr double kPlainInkTime = 6; // seconds that dropped ink lasts without the skill
constexpr float kHiddenTabWidth = 105;
}

// Writes one row for each line, and makes the rows that are still missing.
void StatLines::Show(std::initializer_list<Line> lines) const {
    while (Object().Children().size() < lines.size()) Instantiate(linePrefab, Object());
    // Read after the loop above, so that the rows it has just made are included. Lines and rows
    // are matched by position. Both tables on this page pass a fixed number of lines, so later
    // calls find their rows and just rewrite the texts.
    const std::vector<Ref<SceneObject>> rows = Object().Children();
    auto row = rows.begin();
    for (const Line& line : lines) {
        (*row)->FindChild("Name")->GetComponent<Label>()->text = LocalizedText(Join("HeroStats.", line.key)) + ":";
        (*row)->FindChild("Value")->GetComponent<Label>()->text = line.value;
        ++row;
    }
}
COMPONENT(StatLines)

std::string PlayTimeText(double seconds) {
    // Pads to at least two digits. A longer number stays whole, so 100 hours are written with
    // three digits.
    const auto twoDigits = [](int64_t number) { return Join(number < 10 ? "0" : "", number); };
    const auto whole = int64_t(seconds);
    // Fractions of a second were cut off above, and hours don't wrap into days. 90184.7 seconds
    // become 90184: 25 whole hours, 1503 minutes of which 3 are left over, and 4 seconds, so
    // "25:03:04".
    return Join(twoDigits(whole / 3600), ':', twoDigits(whole / 60 % 60), ':', twoDigits(whole % 60));
}

class HandbookStats : public Component {
public:
    Ref<StatLines> globalStats, heroStats;
    FIELDS(globalStats, heroStats)

    void Enabled() override {
        // Both tables are filled anew whenever the page is enabled, so they show the state at that
        // moment and don't follow changes while it stays open.
        DisplayGlobalStats();
        DisplayHeroStats();
    }

private:
    // Other modes than the story's have no level that stays.
    void DisplayGlobalStats() const {
        const GameData& profile = *GameData::FindInstance();
        const HeroStats& table = profile.heroStats;
        globalStats->Show({{"EnemiesKilled", Join(table.GetEnemiesKilles())},
                           {"InkCollected", Join(table.GetInkCollected())},
                           {"MaxCombo", Join(table.GetMaxComboAnyDifficulty())},
                           {"Deaths", Join(table.GetDeaths())},
                           {"PortalsOpened", Join(table.GetPortalsOpened())},
                           {"GranadesUsed", Join(table.GetGranadesUsed())},
                           {"PagesCompleted", Join(table.GetPagesCompleted())},
                           {"HeroLevel", Join(*profile.playerHeroLevelByMode[0])},
                           {"GlobalTime", PlayTimeText(table.timePlayed)}});
    }

    // Mixes the profile's table with the hero of the current session and his skills, so it needs a
    // session that has a player.
    void DisplayHeroStats() const {
        const HeroStats& table = GameData::FindInstance()->heroStats;
        const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
        const float comboTime = hero->comboSystem->baseComboTime * SkillFactor(Skill::ComboTime);
        GetComponentInChildren<HeroPicture>()->Show(hero);
        // Rounds to four decimals, which removes the noise of floating-point products: 6.60000014
        // becomes 66000 after scaling and then 6.6.
        const double inkTime = std::nearbyint(SkillFactor(Skill::InkLifeTime) * kPlainInkTime * 1e4) / 1e4;
        heroStats->Show({{"HealthPoints", Join(table.GetHealth())},
                         {"CriticalChance", Join(table.GetBaseCritical(hero), " %")},
                         {"CriticalDamage", ShownPercent(table.GetCritcalDamage(hero)) + " %"},
                         {"Grenades", Join(table.GetMaxCarriedGrenades(hero))},
                         {"ReloadSpeed", ShownPercent(SkillFactor(Skill::ReloadSpeed) * 100) + "%"},
                         {"ComboTime", ShownNumber(comboTime) + "s"},
                         {"InkTime", ShownNumber(inkTime) + "s"}});
    }
};
COMPONENT(HandbookStats)

// Switches between pages by tabs. The first tab and its page are never shown.
class StatsContentPages : public Component {
public:
    // Tabs and pages belong together by index: the tab at 2 opens the page at 2.
    std::vector<Ref<Toggle>> tabs;
    std::vector<Ref<SceneObject>> contentPages;
    FIELDS(tabs, contentPages)

    // Opens the page of a tab that was switched on.
    void tabToggleFunction(int tab) {
        tab = std::max(tab, 1);
        const bool wasSwitchedOn = tabs.at(size_t(tab))->IsOn(); // a tab also calls this when it is switched off
        // Without this, the tab that is switched off could open its own page again over the one
        // just chosen.
        if (!wasSwitchedOn) return;
        chosenTab = tab;
        for (size_t i = 0; i < contentPages.size(); ++i) contentPages[i]->SetActive(int(i) == tab);
    }
    void ChangePage(bool goPrevious) {
        // The range starts at 1 to leave out the hidden tab. With five tabs, going on from 4 gives
        // 5 and wraps to 1, and going back from 1 gives 0 and wraps to 4.
        const int first = 1, last = int(tabs.size()) - 1;
        int target = chosenTab + (goPrevious ? -1 : 1);
        if (target < first)
            target = last;
        else if (target > last)
            target = first;
        // `chosenTab` isn't changed here. That is left to tabToggleFunction, which runs when the
        // tab is switched on, so the number and the open page change together.
        Toggle& tab = *tabs.at(size_t(target));
        tab.Select(); // before its page opens, which may select something of its own
        tab.SetOn(true);
    }
    OPERATIONS(tabToggleFunction, ChangePage)

    void Start() override {
        // Hiding the first tab leaves a gap, which the loop closes by moving the tabs to the left.
        // The shift is relative to where they stand, so a second run would move them again.
        tabs.at(0)->Object().SetActive(false);
        for (const Ref<Toggle>& tab : tabs)
            tab->Object().SetLocalPosition(tab->Object().LocalPosition() - Vec3(kHiddenTabWidth, 0, 0));
        // The tab has to be on before the call below, which returns early for a tab that is off.
        // The direct call opens the page even if the tab was on already and reports no change.
        tabs.at(1)->SetOn(true);
        tabToggleFunction(1);
    }

    void Update() override {
        // Gives the selection back to the open page's tab when it is lost, so that keys and
        // gamepads have a place to start from.
        if (EventSystem::IsNothingSelected()) tabs[size_t(chosenTab)]->Select();
    }

private:
    // Starts at the same tab that Start opens, and stays at 1 or above, since tabToggleFunction
    // raises a lower number.
    int chosenTab = 1;
};
COMPONENT(StatsContentPages)
