#pragma once
#include "core/game_data.h"

class HealthBar;
class Text;

// What is on the screen during play.
class InGameUI : public Component {
public:
    std::vector<Ref<HealthBar>> healthBars;
    Ref<Text> scoreText, enemiesInRoomText;
    bool showSessionTime = false;
    Ref<SceneObject> openNextPageCutscene; // the page that is turned
    FIELDS(healthBars, scoreText, enemiesInRoomText, openNextPageCutscene)

    void ForceHideChallangeCompleteGui() {}
    void StartChallengeUI(GameData::Challenge&) {}
};
