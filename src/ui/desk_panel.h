#pragma once
#include "engine/objects/component.h"

// The desk with the comic books, where a run begins.
class DeskPanel : public Component {
public:
    bool upgradeIngoreModeCheck = false; // opened to go on with a run
    bool isPuppetActual = false;         // the heroes on it look as they do now

    void DestoryPuppets() {}
};
