#pragma once
#include "engine/objects/component.h"

// Shown before a boss fight, with what a challenge would bring.
class BossUI : public Component {
public:
    float challengeBonusInk = 1; // how many times the ink
    int challengeHealtBubblesCount = 0;
    FIELDS(challengeBonusInk, challengeHealtBubblesCount)
};
