#pragma once
#include "common/types/powers.h"
#include "core/game_data.h"

class HealthBar;
class Image;
class RichText;
class Text;

// What is on the screen during play. Whoever changes something that it shows tells it, or writes it into the lists; it
// looks for itself at ink, time, combos and buttons. Beside in_game_ui.cpp, hud_combo.cpp has the combos and
// hud_layout.cpp what changes for two heroes and for a touch screen.
class InGameUI : public Component {
public:
    // Of each hero, by playerIndex.
    std::vector<Ref<HealthBar>> healthBars;
    std::vector<Ref<SceneObject>> armorShield;
    std::vector<Ref<Text>> armorCountText; // on these
    std::vector<Ref<SceneObject>> playerMarkerObjects;
    // These change while the game runs, when a finger takes over from the keys: look them up each time. The parent of
    // a count and its pictures has the animator of the slot.
    std::vector<Ref<Text>> grenadesCount, superPowerCount, superPowerChargesCounter;
    std::vector<Ref<Image>> grenadeIcon, grenadesCooldown, superPowerTypeIcon, superPowerCooldown;
    std::vector<Ref<RichText>> grenadeHintText, superPowerHintText; // the buttons
    std::vector<Ref<SceneObject>> grenadeAdd, superPowerAdd, superPowerGuiPopUp;

    // The combo of each hero: the counter, the badge for a record, and what is said when it breaks.
    struct Icons {
        std::vector<Ref<SceneObject>> list;
        FIELDS(list)
    };
    std::vector<Ref<SceneObject>> comboGui, comboBest, comboBreak;
    std::vector<Icons> comboShieldsList;
    std::vector<Ref<Text>> comboMultiplierText;
    // Found in these.
    std::vector<Ref<Text>> comboText, comboBreakCount, comboBreakComment;
    std::vector<Ref<Image>> comboBar;
    std::vector<Ref<SceneObject>> xTextTransform, comboSketchAdd1, comboSketchAdd2, comboSketchAdd3;
    std::vector<float> comboMultiplayerTextValueSet;   // the multiplier that was last written
    std::array<bool, 2> comboRecordActive{true, true}; // the badge is up; so at first, to spare the first combo one
    std::array<bool, 2> comboBreakActive{true, true};  // its end has been told
    int highestComboShown = 0;                         // of both heroes

    // What the heroes share. The amounts follow the real ones, so that a gain is seen to count up; the whole numbers
    // are those that were last written.
    Ref<Text> scoreText; // the ink; the panel around it is its parent, and stands in a group of its own
    float setInkAmount = 0;
    int setInkAmountIntValue = -1;
    Ref<Text> goldenInkText;
    float setGoldenInkAmount = 0;
    int setGoldenInkAmountIntValue = -1;
    Ref<SceneObject> chaosEssence;
    Ref<Text> chaosEssenceText;
    float setChaosEssenceAmount = 0, chaosEssenceTimeVisible = 0; // seconds left
    int setChaosEssenceAmountIntValue = 0;
    Ref<Text> timeText, enemiesInRoomText;
    bool showSessionTime = false;

    // The middle of the screen.
    std::vector<Ref<SceneObject>> potionInterfaceObjects, npcChallengesInteraceObjects;
    Ref<SceneObject> bossHealthBar, doubleBossHealthBar; // with one bar, and with two
    Ref<SceneObject> multiKillUi;                        // how many enemies died at once
    bool multiKillUiActive = false;
    float multiKillUiActiveTime = 0; // seconds left
    Ref<SceneObject> bossVictoryGui, challengeCompleteGui;
    Ref<SceneObject> openNextPageCutscene, endWorldCutscene, itemUseCutscene; // these fill the screen

    // For developers.
    bool shake = false, showFPS = false;
    Ref<Text> fpsText;
    float fps = 0;

    float coopGuiScaleDown = 0.8f;
    bool wasLocalCoop = false;                    // two heroes, when it was last laid out
    std::vector<Ref<SceneObject>> sketchAdd1List; // pencil strokes, for rooms that are drawn in pencil
    FIELDS(healthBars, armorShield, playerMarkerObjects, grenadesCount, superPowerCount, superPowerChargesCounter,
           grenadeIcon, grenadesCooldown, superPowerTypeIcon, superPowerCooldown, grenadeHintText, superPowerHintText,
           grenadeAdd, superPowerAdd, superPowerGuiPopUp, scoreText, goldenInkText, chaosEssence, chaosEssenceText,
           timeText, enemiesInRoomText, potionInterfaceObjects, npcChallengesInteraceObjects, bossHealthBar,
           doubleBossHealthBar, multiKillUi, bossVictoryGui, challengeCompleteGui, openNextPageCutscene,
           endWorldCutscene, itemUseCutscene, shake, showFPS, fpsText, comboGui, comboBest, comboBreak,
           comboShieldsList, comboMultiplierText, coopGuiScaleDown)

    void ShowComboGui(int playerIndex);
    void PunchComboGui(int playerIndex) const; // for one more kill
    void HideComboGui(int playerIndex);        // before the count is gone: it is shown once more, with a grade
    void ShowComboShields(int playerIndex, int count) const;

    void SuperPowerGui(Powers power, const Asset<Sprite>& icon, int playerIndex);
    // From now on the widgets of these names in other objects, one for each hero, tell what is left: on a touch screen
    // those on the buttons.
    void AssignAndroidSuperpowerIcons(const std::vector<Ref<SceneObject>>& icons);
    void AssignAndroidGrenadesIcons(const std::vector<Ref<SceneObject>>& icons);
    void SetScoreUiLook(bool coop) const; // the ink stands between the bars of two heroes
    void GuiShake(float intensity);
    void ActiveMultiKillUi(int killedEnemies);
    void RefreshMultiKillUi(int killedEnemies);
    Routine DelayedVictoryUI(float delay, Ref<SceneObject> boss); // his drops grow at once, the banner waits
    void ForceHideChallangeCompleteGui() {}
    void StartChallengeUI(GameData::Challenge&) {}
    // What is shown of the profile, at once and without counting up.
    void ResetHighestComboShown();
    void CopyInkAmount();
    void ResetInGameUI(); // for a new run

    // While somebody talks to the heroes.
    void HideGuiElementsInScreenCenter() { ShowCenter(false); }
    void ShowGuiElementsInScreenCenter() { ShowCenter(true); }

    // Pictures that stop the game and hide the rest. One that isn't there changes nothing.
    void NextPageCutscene() { EnableObjectWithUIAnimation(openNextPageCutscene, true); }
    void UseItem() { EnableObjectWithUIAnimation(itemUseCutscene, true); }
    static void EnableObjectWithUIAnimation(const Ref<SceneObject>& picture, bool pause);

    static std::string CalculateTime(); // of the run: "01:05:09"

    void Created() override;
    void Start() override;
    void Update() override;

private:
    void ReasignComboGui();
    void DrawCombo(size_t hero);
    void ChangeUILayout(bool coop);
    void ShowCenter(bool visible) const;
    void CountInk();
    void CountMultiKill(int killedEnemies);
    void ShowButtons() const;
    void ShowFrameRate();
    void ShowPencilStrokes() const;

    std::vector<Ref<SceneObject>> grenadeWidgets_, powerWidgets_; // the HUD's own, wherever the counters are now
};
