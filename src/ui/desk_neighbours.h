#pragma once
#include "engine/objects/component.h"

// The panels that open above the desk. The desk leaves out those that no content has yet.
// TODO: the panels themselves, each in a file of its own; only what the desk uses exists.

// Tells which main bosses open the next comic book.
class UIKilledBossesComicUnlocked : public Component {
public:
    int world = 0;
    int killedBoss = -1; // the main boss that has just died for the first time, if any
};
