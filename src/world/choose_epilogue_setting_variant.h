#pragma once
#include "world/level.h"

// Furnishes the epilogue for whoever is fought there.
class ChooseEpilogueSettingVariant : public Component {
public:
    bool forceSetting = false; // the next choice is forcedSetting
    Level::EpilogueSetting forcedSetting = Level::EpilogueSetting::Vampire;
};
