#pragma once
#include "engine/objects/component.h"

// The window before a boss fight, which shows the rewards of the harder challenge.
// TODO: the window; only the rewards that others read exist.
class BossUI : public Component {
public:
    float challengeBonusInk = 1; // the factor on the boss's ink
    int challengeHealtBubblesCount = 0;
    FIELDS(challengeBonusInk, challengeHealtBubblesCount)
};
