#pragma once
#include "common/types/powers.h"
#include "core/run/session_data.h"

#include <optional>

class ChallengeProgresUi;
class HealthBar;
class Image;
class RichText;
class Text;

// The HUD. It polls ink, time, combos and buttons; everything else is pushed to it by the code that changes the value.
// hud_combo.cpp has the combos, hud_challenges.cpp the challenges, and hud_layout.cpp the layouts for two heroes and
// for a touch screen.
class InGameUI : public Component {
public:
    // Of each hero, by playerIndex.
    std::vector<Ref<HealthBar>> healthBars;
    std::vector<Ref<SceneObject>> armorShield;
    std::vector<Ref<Text>> armorCountText; // the numbers on those shields
    std::vector<Ref<SceneObject>> playerMarkerObjects;
    // These are replaced when the player switches to or from touch controls, so look them up each time. A slot's
    // animator is on the parent of its count and icons.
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
    // Children of the objects above.
    std::vector<Ref<Text>> comboText, comboBreakCount, comboBreakComment;
    std::vector<Ref<Image>> comboBar;
    std::vector<Ref<SceneObject>> xTextTransform, comboSketchAdd1, comboSketchAdd2, comboSketchAdd3;
    std::vector<float> comboMultiplayerTextValueSet;   // the multiplier that was last written
    std::array<bool, 2> comboRecordActive{true, true}; // the record badge is shown; starts true to skip the first combo
    std::array<bool, 2> comboBreakActive{true, true};  // the combo's break has been shown
    int highestComboShown = 0;                         // of both heroes

    // The shared counters. The float amounts count up toward the real values; the ints are the numbers last written.
    Ref<Text> scoreText; // the ink; the panel around it is its parent, and stands in a group of its own
    float setInkAmount = 0;
    int setInkAmountIntValue = -1;
    std::optional<int> pouringInk; // shown in place of the profile's ink, while a page shows how that becomes levels
    Ref<Text> goldenInkText;
    float setGoldenInkAmount = 0;
    int setGoldenInkAmountIntValue = -1;
    int pricesShown = 0; // in open windows
    Ref<SceneObject> chaosEssence;
    Ref<Text> chaosEssenceText;
    float setChaosEssenceAmount = 0, chaosEssenceTimeVisible = 0; // seconds left
    int setChaosEssenceAmountIntValue = 0;
    Ref<Text> timeText, enemiesInRoomText;
    bool showSessionTime = false; // the HUD is in view; whether the player wants the time is in GameOptions

    // The middle of the screen.
    std::vector<Ref<SceneObject>> potionInterfaceObjects, npcChallengesInteraceObjects;
    Ref<SceneObject> bossHealthBar, doubleBossHealthBar; // with one bar, and with two
    Ref<SceneObject> multiKillUi;                        // how many enemies died at once
    bool multiKillUiActive = false;
    float multiKillUiActiveTime = 0; // seconds left
    Ref<SceneObject> bossVictoryGui, challengeCompleteGui;
    Ref<SceneObject> openNextPageCutscene, endWorldCutscene, itemUseCutscene; // these fill the screen
    struct NPCIcon {
        NPCType npc = NPCType::None;
        Asset<Sprite> icon;
        FIELDS(npc, icon)
    };
    std::vector<NPCIcon> npcChallengeCompleteIconsList;
    std::optional<SessionData::CompletedChallenge> displayedLastFrameChallengeToBeRewarded; // on the banner now

    // For developers.
    bool shake = false, showFPS = false;
    Ref<Text> fpsText;

    float coopGuiScaleDown = 0.8f;
    bool wasLocalCoop = false;                    // the last layout was for two heroes
    std::vector<Ref<SceneObject>> sketchAdd1List; // pencil strokes, for rooms that are drawn in pencil
    FIELDS(healthBars, armorShield, playerMarkerObjects, grenadesCount, superPowerCount, superPowerChargesCounter,
           grenadeIcon, grenadesCooldown, superPowerTypeIcon, superPowerCooldown, grenadeHintText, superPowerHintText,
           grenadeAdd, superPowerAdd, superPowerGuiPopUp, scoreText, goldenInkText, chaosEssence, chaosEssenceText,
           timeText, enemiesInRoomText, potionInterfaceObjects, npcChallengesInteraceObjects, bossHealthBar,
           doubleBossHealthBar, multiKillUi, bossVictoryGui, challengeCompleteGui, openNextPageCutscene,
           endWorldCutscene, itemUseCutscene, shake, showFPS, fpsText, comboGui, comboBest, comboBreak,
           comboShieldsList, comboMultiplierText, coopGuiScaleDown, npcChallengeCompleteIconsList)

    void ShowComboGui(int playerIndex);
    void PunchComboGui(int playerIndex) const; // for one more kill
    void HideComboGui(int playerIndex);        // call before the count is reset: it is shown once more, with a grade
    void ShowComboShields(int playerIndex, int count) const;

    void SuperPowerGui(Powers power, const Asset<Sprite>& icon, int playerIndex);
    // These move the counters to the widgets of the same names below `icons`, one object for each hero. Touch controls
    // use this to show them on their buttons.
    void AssignAndroidSuperpowerIcons(const std::vector<Ref<SceneObject>>& icons);
    void AssignAndroidGrenadesIcons(const std::vector<Ref<SceneObject>>& icons);
    void SetScoreUiLook(bool coop) const; // the ink stands between the bars of two heroes
    void GuiShake(float intensity);
    void ActiveMultiKillUi(int killedEnemies);
    void RefreshMultiKillUi(int killedEnemies);
    Routine DelayedVictoryUI(float delay, Ref<SceneObject> boss); // raises the boss's drops at once; delays the banner
    Ref<ChallengeProgresUi> StartChallengeUI(GameData::Challenge& challenge); // none when all slots are taken
    void ForceHideChallangeCompleteGui() const;
    // These show the profile's values at once, without counting up.
    void ResetHighestComboShown();
    void CopyInkAmount();
    void ResetInGameUI(); // for a new run

    // These hide and show the middle of the HUD during a dialogue.
    void HideGuiElementsInScreenCenter() { ShowCenter(false); }
    void ShowGuiElementsInScreenCenter() { ShowCenter(true); }

    // These play a cutscene that pauses the game and hides the HUD. A missing cutscene does nothing.
    void NextPageCutscene() { EnableObjectWithUIAnimation(openNextPageCutscene); }
    void UseItem() { EnableObjectWithUIAnimation(itemUseCutscene); }
    static void EnableObjectWithUIAnimation(const Ref<SceneObject>& cutscene);

    static std::string CalculateTime(); // of the run: "01:05:09"

    void Created() override;
    void Start() override;
    void Update() override;

private:
    void Translate();
    void ReasignComboGui();
    void RewriteMultipliers();
    void TakeUpHealthBars();
    void ListPencilStrokes();

    void ChangeUILayout(bool coop);
    void MakeRoomForSecondHero(bool hasCome) const;
    void ShowSecondHero(bool isShown);
    void ShowInk();
    void ShowGold();
    void ShowChaosEssence();
    void ShowCombos();
    void DrawCombo(size_t hero);
    void WriteMultiplier(size_t hero, float multiplier);
    void AnnounceRecord(size_t hero);
    void HideRecord(size_t hero);
    void SumUpCombo(size_t hero);
    void ForgetCombos();
    void NoteHealthBars() const;
    void ShowMultiKills(int killedEnemies);
    void HideMultiKillInTime();
    void ShowGrenadesAndPowers() const;
    void HideFromTrailers() const;
    void ShowBadFrameRate() const;
    void ShowTime() const;
    void ShowPencilStrokes() const;
    void ShowPencilStrokesOfCombo(const PlatformerCharacter2D& hero) const;
    void ShowCenter(bool visible) const;

    Ref<ChallengeProgresUi> FindChallengeSlot(const GameData::Challenge& challenge) const;
    static void FillChallengeSlot(ChallengeProgresUi& slot, GameData::Challenge& challenge);
    void AnnounceChallenges();
    void CloseChallengeBannerWhenDone();
    void OpenChallengeBanner(const SessionData::CompletedChallenge& outcome);
    void CloseChallengeBanner();
    bool ChallengeRewardReceived() const;
    void WriteChallengeBanner(const SessionData::CompletedChallenge& outcome) const;

    float bannerTimeLeft_ = 0;                                    // seconds
    std::vector<Ref<SceneObject>> grenadeWidgets_, powerWidgets_; // the HUD's own, wherever the counters are now
};
