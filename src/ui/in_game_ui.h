#pragma once
#include "engine/objects/component.h"

class HealthBar;
class Text;

// What is on the screen during play.
class InGameUI : public Component {
public:
    std::vector<Ref<HealthBar>> healthBars;
    Ref<Text> scoreText, enemiesInRoomText;
    bool showSessionTime = false;
    FIELDS(healthBars, scoreText, enemiesInRoomText)
};
