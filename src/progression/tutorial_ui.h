#pragma once
#include "engine/objects/component.h"

// Shows a new player the way, step by step, and gives a hint where something is new.
class TutorialUI : public Component {
public:
    CLASS_ENUM(LinearTutorialStep, Initial, Map, NumSteps)
    // The names are in save files.
    CLASS_ENUM(ContextualTutorialStep, Package, Shop, HandbookTab1, HandbookTab2, HandbookTab3, HandbookTab4,
               HandbookTab5, HandbookTab6, HandbookTab7, HandbookTab8, FastTravel, OpenHandbook, ComicPlayGame,
               ChangeDifficultyPopup, ChangeDifficultyVisited, WeaponChanged, BluePrintUnlock)
};
