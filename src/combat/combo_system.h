#pragma once
#include "combat/damage_info.h"
#include "engine/objects/component.h"

// The combo counter of one hero.
class ComboSystem : public Component {
public:
    int actualCombo = 0;
    int enemyDeathCounter = 0; // since the items were last cleared
    float actualTime = 0;      // seconds until it runs out
    bool comboChallengeActive = false, isPaused = false;
    static void RefreshCombos();           // of all heroes, as a hit does
    static void RefreshShieldIcons(int) {} // on the HUD, of the hero with that index
    void ResetCombo();                     // with the shields that it earned
    void AddHit(const DamageInfo& info);   // a kill
    FIELDS(actualCombo, actualTime, comboChallengeActive, isPaused)

    void Update() override;
};
