#pragma once
#include "engine/objects/component.h"
#include "engine/render/renderer.h"

class Canvas;

// The player's settings. It also opens the pause menu, detects gamepads, and applies UI scale, frame rate and no-blood
// mode.
class GameOptions : public Component {
public:
    CLASS_ENUM(AimAssistMode, High, Medium, Low, Disabled, Full)
    CLASS_ENUM(VibrationsLevel, High, Low, Disabled)
    CLASS_ENUM(StreamBonusFrequencyValue, High, Medium, Low)
    CLASS_ENUM(GraphicQualityElementsNames, Background, DynamicLights, Foregrounds, EnviroParticles, Distortion,
               NumElements)
    static constexpr size_t kGraphicElements = Index(GraphicQualityElementsNames::NumElements);

    bool toogleHitNumber = true;
    AimAssistMode aimAssistMode = AimAssistMode::High;
    VibrationsLevel vibrationsLevel = VibrationsLevel::High;
    bool autoFireEnabled = true, leftStickJumpEnabled = false, leftStickMapEnabled = true, autoJumpDownEnabled = true;
    bool wallAssistEnabled = true;
    // Why the other device has paused the game.
    bool isRemotePause = false, isLoadingPause = false, isAwaitingForContinuePause = false;
    int crosshairType = 0;
    float sizeOfCrosshair = 0.5f;
    Color chosenCrosshairColor;
    bool isUsingPad = false; // the last input came from a gamepad
    std::vector<int> graphicQualities{0, 1, 1, 1, 1}, autoAdjustmentStatuses{1, 1, 1, 1, 1};
    float userSoundModifier = 0.7f;
    int FPSLimitSetting = 1;
    int resolutionWidth = 0, resolutionHeight = 0;
    bool fullScreenState = false;
    bool wasPadInput = false;
    bool showRuntimeCounter = false;
    bool blockInput = false; // no pause menu, and the heroes stand still
    float cameraShakeModifier = 1;
    int uiScalingModifier = 10;
    bool steamOverlayPause = false;
    int targetFrameRateValue = 2;
    StreamBonusFrequencyValue streamBonusFrequencyValue = StreamBonusFrequencyValue::Medium;
    int communityVotingDuration = 10; // seconds
    int previousResolutionWidth = 0, previousResolutionHeight = 0;
    static inline float renderingScaling = 0.5f;
    static inline int dynamicLightsQualityValue = 0;
    // The effective value, and the player's choice.
    static inline bool noBloodMode = false, noBloodModeUserSetting = false;
    static inline bool keepMusicWhileMinimized = false;
    static inline float aspectRatioModifier = 0; // how much wider than 16:9 the screen is, at least 1

    static inline Ref<GameOptions> instance;
    static Ref<GameOptions> FindInstance();

    bool canOpenPauseMenu() const;
    void PauseGame(bool hasFriendPaused, bool isFriendLoading, bool hasFriendToContinue);
    void OnlinePauseIfNeeded();
    void OpenStatsPanel();
    void CheckUsedController();
    static void UpdateCanvasScalers();
    static void UpdateCanvasScaler(Canvas& canvasScaler);
    static void UpdateDynamicLightsQualityValue();

    void SetCrosshairType(); // shows the chosen crosshair on every active hero
    void SetCrosshairType(int type, float size, float colorR, float colorG, float colorB); // `type` counts from 1
    int GetCrosshairTypeAsNumber() const;                                                  // from 1
    Color GetCrosshairColor() const;
    bool GetHitNumberToogle() const { return toogleHitNumber; }
    bool GetGamepadAutofire() const { return autoFireEnabled; }
    bool GetGamepadLeftStickJump() const { return leftStickJumpEnabled; }
    bool GetAutoJumpDown() const { return autoJumpDownEnabled; }
    bool GetWallAssist() const { return wallAssistEnabled; }

    static void SetNoBloodMode(bool value);
    void SetTargetFrameRate(int value);
    void PauseSounds(bool) {} // does nothing: sounds continue during a pause

    void Created() override;
    void Start() override;
    void Update() override;
    void Disabled() override;
    void Destroyed() override;
    void FocusChanged(bool hasFocus) override;

private:
    void UpdatePauses();
    void WatchPeersWindow();
    void PauseForWhoIsAway();
    void EndPausesOfPeer();
    void OpenCheatsIfAsked();
    void StyleCrosshairs(int type) const;

    float peersWindowTime_ = 0; // seconds that it has been open
    bool isPauseOwed_ = false;  // the player has gone to another window, and the game still goes on
};
