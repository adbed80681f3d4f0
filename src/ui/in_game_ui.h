#pragma once
#include "core/game_data.h"

class HealthBar;
class Text;

// What is on the screen during play.
class InGameUI : public Component {
public:
    std::vector<Ref<HealthBar>> healthBars;
    std::vector<Ref<SceneObject>> armorShield; // by hero
    std::vector<Ref<Text>> armorCountText;
    Ref<Text> scoreText, enemiesInRoomText;
    bool showSessionTime = false;
    Ref<SceneObject> openNextPageCutscene; // the page that is turned
    bool multiKillUiActive = false;        // how many enemies died at once
    float multiKillUiActiveTime = 0;       // seconds for which it still shows
    FIELDS(healthBars, armorShield, scoreText, enemiesInRoomText, openNextPageCutscene)

    void ActiveMultiKillUi(int killedEnemies);
    void RefreshMultiKillUi(int killedEnemies);
    void ForceHideChallangeCompleteGui() {}
    void StartChallengeUI(GameData::Challenge&) {}
    // What is shown of the profile, at once and without counting up.
    void ResetHighestComboShown() {}
    void CopyInkAmount() {}
    void ResetInGameUI() {} // for a new run
    void GuiShake(float intensity);
};
