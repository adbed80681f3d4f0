#pragma once
#include "core/game_data.h"
#include "hero/powers.h"

class HealthBar;
class Image;
class RichText;
class Text;

// What is on the screen during play. Whoever changes something that it shows tells it, or writes it into the lists; it
// looks for itself at ink, time and buttons.
class InGameUI : public Component {
public:
    // Of each hero, by playerIndex.
    std::vector<Ref<HealthBar>> healthBars;
    std::vector<Ref<SceneObject>> armorShield;
    std::vector<Ref<Text>> armorCountText; // on these
    std::vector<Ref<SceneObject>> playerMarkerObjects;
    std::vector<Ref<Text>> grenadesCount, superPowerCount, superPowerChargesCounter;
    std::vector<Ref<Image>> grenadeIcon, grenadesCooldown, superPowerTypeIcon, superPowerCooldown;
    std::vector<Ref<RichText>> grenadeHintText, superPowerHintText; // the buttons
    std::vector<Ref<SceneObject>> grenadeAdd, superPowerAdd, superPowerGuiPopUp;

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

    bool wasLocalCoop = false;                    // two heroes, when it was last laid out
    std::vector<Ref<SceneObject>> sketchAdd1List; // pencil strokes, for rooms that are drawn in pencil
    FIELDS(healthBars, armorShield, playerMarkerObjects, grenadesCount, superPowerCount, superPowerChargesCounter,
           grenadeIcon, grenadesCooldown, superPowerTypeIcon, superPowerCooldown, grenadeHintText, superPowerHintText,
           grenadeAdd, superPowerAdd, superPowerGuiPopUp, scoreText, goldenInkText, chaosEssence, chaosEssenceText,
           timeText, enemiesInRoomText, potionInterfaceObjects, npcChallengesInteraceObjects, bossHealthBar,
           doubleBossHealthBar, multiKillUi, bossVictoryGui, challengeCompleteGui, openNextPageCutscene,
           endWorldCutscene, itemUseCutscene, shake, showFPS, fpsText)

    void SuperPowerGui(Powers power, const Asset<Sprite>& icon, int playerIndex);
    // From now on the widgets of these names in other objects, one for each hero, tell what is left: on a touch screen
    // those on the buttons.
    void AssignAndroidSuperpowerIcons(const std::vector<Ref<SceneObject>>& icons);
    void AssignAndroidGrenadesIcons(const std::vector<Ref<SceneObject>>& icons);
    void GuiShake(float intensity);
    void ActiveMultiKillUi(int killedEnemies);
    void RefreshMultiKillUi(int killedEnemies);
    void ForceHideChallangeCompleteGui() {}
    void StartChallengeUI(GameData::Challenge&) {}
    // What is shown of the profile, at once and without counting up.
    void ResetHighestComboShown() {}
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
    void ChangeUILayout(bool coop);
    void ShowCenter(bool visible) const;
    void CountInk();
    void CountMultiKill(int killedEnemies);
    void ShowButtons() const;
    void ShowFrameRate();
    void ShowPencilStrokes() const;
};
