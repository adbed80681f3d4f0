#pragma once
#include "engine/objects/component.h"

// Tells how thoroughly a page was cleared.
// TODO: its four rows, and the challenges that a cleared page completes.
class PageStatsBox : public Component {
public:
    bool areStatsSetUp = false; // the values for the next showing were given

    // Portals opened and on the map, enemies killed and met, cells explored and on the page, the best combo.
    void ManuallyOverrideDisplayedValues(int, int, int, int, int, int, int) { areStatsSetUp = true; }
};
