#pragma once
#include "engine/objects/component.h"

// The combo counter of one hero.
class ComboSystem : public Component {
public:
    int actualCombo = 0;
    int enemyDeathCounter = 0; // since the items were last cleared
    float actualTime = 0; // seconds until it runs out
    bool comboChallengeActive = false, isPaused = false;
    FIELDS(actualCombo, actualTime, comboChallengeActive, isPaused)
};
