#pragma once
#include "engine/objects/component.h"

class AchievementsPanel : public Component {
public:
    void Setup() {}
};
