#pragma once
#include "engine/objects/component.h"

// TODO: the screen that lists the achievements.
class AchievementsPanel : public Component {
public:
    void Setup() {}
};
