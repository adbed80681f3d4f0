#pragma once
#include "engine/objects/component.h"

// The tutorial: its steps for a new player, and the hints shown when something is new.
// TODO: the steps and hints; only their names exist.
class TutorialUI : public Component {
public:
    CLASS_ENUM(LinearTutorialStep, Initial, Map, NumSteps)
    // The names are in save files.
    CLASS_ENUM(ContextualTutorialStep, Package, Shop, HandbookTab1, HandbookTab2, HandbookTab3, HandbookTab4,
               HandbookTab5, HandbookTab6, HandbookTab7, HandbookTab8, FastTravel, OpenHandbook, ComicPlayGame,
               ChangeDifficultyPopup, ChangeDifficultyVisited, WeaponChanged, BluePrintUnlock)
};
