#pragma once
#include "engine/objects/component.h"

class Text;

// Tells how thoroughly a page was cleared: portals, enemies, rooms, and the best combo.
class PageStatsBox : public Component {
public:
    Ref<Text> windowTitle;
    std::vector<Ref<Text>> statsNames, statsValues;
    Ref<SceneObject> bestCombo; // the mark of a new record
    bool areStatsSetUp = false; // the values for the next showing were given
    FIELDS(windowTitle, statsNames, statsValues, bestCombo)

    // Fills the rows, also while the box is hidden. A page without a living enemy completes the page challenges.
    void ManuallyOverrideDisplayedValues(int portalsOpened, int allPortals, int enemiesKilled, int enemiesMet,
                                         int levelsExplored, int allLevels, int combo);
    void FillFromRun(const class HeroStats& statsWithPortals);
    void JudgePage();
    static int CalculateStatPercent(int actual, int maximum); // rounded down

    void Enabled() override;

private:
    void WriteHeadings() const;
    void OfferSkills() const;
    void FinishPageAsHost(int killPercent);
    void ShowRow(size_t row, std::string value, bool isComplete) const;
    void ShowPortals(int opened, int all) const;
    int ShowKills(int killed, int met, int unexploredRooms) const; // returns the percentage
    void ShowExplored(int explored, int all) const;
    void ShowCombo(int combo) const;
};
