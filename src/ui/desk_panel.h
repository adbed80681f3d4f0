#pragma once
#include "engine/objects/component.h"

// The desk with the comic books, where a run begins.
// TODO: the screen; only the fields and empty functions that others use exist.
class DeskPanel : public Component {
public:
    bool upgradeIngoreModeCheck = false; // opened to go on with a run
    bool isPuppetActual = false;         // the puppets match the heroes' current looks

    void DestoryPuppets() {}
};
