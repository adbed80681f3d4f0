#pragma once
#include "engine/objects/component.h"

// The comic page that is shown before a book's main boss.
// TODO: the page itself. Until there is one, an ordinary page turn leads to the boss.
class MainBossUI : public Component {
public:
    bool isGoingToNextWorld = false; // it has the boss's page loaded once it is shown
};
