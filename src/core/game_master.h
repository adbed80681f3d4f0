#pragma once
#include "core/profile/game_data.h"
#include "engine/input/input.h"
#include "engine/objects/component.h"
#include "engine/render/material.h"
#include "engine/render/sprite.h"

class AdditionalScrivoBackground;
class AmbientPlayer;
class AndroidInput;
class CameraController;
class ControllerManager;
class FlyingAgent;
class GuiCamera;
class InGameUI;
class MusicManager;
class OnlineRequestsModule;
class PlatformerCharacter2D;
class RhythmBasedTime;
class TimeManager;

// The hub of the running game, alive from the first menu to the end of the program. It owns the game state, pause,
// frame rate and difficulty, and holds the other managers.
class GameMaster : public Component {
public:
    CLASS_ENUM(GameState, Unknown, MainMenu, DeskPanel, Handbook, LoadingWorld, AwaitingForContinue, Gameplay, GameOver,
               BossFight, SpecialEvent)
    CLASS_ENUM(MultiplayerMode, Singleplayer, LocalCoop, OnlineCoop)

    static inline Ref<GameMaster> gm;
    Ref<AmbientPlayer> ambientPlayer;
    Ref<SceneObject> actualCheckpoint;
    Ref<MusicManager> musicManager;
    Ref<PlatformerCharacter2D> character; // the first hero
    static inline Ref<CameraController> mainCamera;
    Ref<TimeManager> timeManager;
    Ref<ControllerManager> controllerManager;
    static inline bool loadingAllLevels = true; // the rooms of a page are loaded before it is played
    Ref<SceneObject> spawnPoint, cameraPoint;   // of the checkpoint
    float fov = 0;
    Ref<GuiCamera> guiCamera;
    Ref<InGameUI> inGameUi;
    float tempTimeScale = 0; // what UnPause goes back to
    std::string playerName = "Player";

    static inline float EnemiesGlobalDangerFactor = 0.75f; // how lively enemies are: the same in every mode
    // The difficulty of the run. Easy mode replaces these with the "easy" values.
    float enemiesGlobalHealth = 1, enemiesGlobalDamage = 1, enemiesHealingValue = 1;
    float globalTimeSpeedValue = 0; // how much slower the game runs: 0 is full speed
    float easyEnemiesGlobalHealth = 0.7f, easyDamageReduction = 0.7f, easyHealingValue = 2,
          easyGlobalGameSpeedValue = 0;
    float worldDamageScaling = 2, coopBossHealthModifier = 1.5f;

    Ref<Component> moveBackgroundAccordingToLevelHeight;
    Asset<Material> flashedMaterial; // the material of the hit flash
    std::vector<Ref<FlyingAgent>> flyingAgentsOnLevel;
    static inline bool useAudioMiddleware = false;
    Ref<InputPlayer> controllerPlayer; // the player who pressed start
    float buttonOnSelectTimer = 0;     // selecting a button makes a sound only below 0
    Ref<RhythmBasedTime> rhythmBasedTime;
    int currentPlayerIndex = 0;
    GameState gameState = GameState::Unknown; // changed by SetGameState alone
    MultiplayerMode multiplayerMode = MultiplayerMode::Singleplayer;
    std::vector<Ref<Controller>> knownJoysticks;
    Ref<SceneObject> pathFindingTemplate;
    std::vector<Asset<Sprite>> priceIconSprites;
    Ref<SceneObject> inputEventSystem; // the menus' event system, inactive during play
    Asset<Sprite> priceIconSpriteJapan;
    std::vector<Ref<AdditionalScrivoBackground>> additionalScrivoBackground; // they add themselves
    static inline int whiteFadePoolIdx = -1;
    static inline std::string PersistentDataPath;
    static constexpr const char* SaveDataPath = "/Saves/TQSaveGame.sav";
    Ref<AndroidInput> androidInput; // the controls on a touch screen
    std::shared_ptr<OnlineRequestsModule> onlineRequests;
    std::map<int, float> joystickVibrationValues; // how strongly a joystick rumbles now, by its id
    // Platform flags. Nothing asks for them: keyboard, mouse, pads and touch work wherever they are there.
    static constexpr bool IsXboxOne = false, IsWindows = false, IsLinux = false, IsOSX = false, IsStandalone = false,
                          IsDRMFree = false, IsGOG = false, IsPS4 = false, IsSwitch = false,
                          IsTouchScreenPlatform = true;
    static inline bool IsSafeArea90Required = false;
    FIELDS(ambientPlayer, controllerManager, easyEnemiesGlobalHealth, easyDamageReduction, easyHealingValue,
           easyGlobalGameSpeedValue, worldDamageScaling, moveBackgroundAccordingToLevelHeight, flashedMaterial,
           pathFindingTemplate, priceIconSprites, inputEventSystem, priceIconSpriteJapan, androidInput)

    void SetGameState(GameState targetGameState); // also tells the other device
    GameState GetGameState() const { return gameState; }
    bool isGamePlay() const; // neither in the menu nor paused

    // The game stands still while anybody holds it. The holder is what the player sees, such as a window: once it is
    // hidden or gone it holds nothing.
    void Pause(const Ref<SceneObject>& holder);
    void UnPause(const Ref<SceneObject>& holder); // ends this holder's pause and nobody else's
    bool IsPausedBy(const SceneObject& holder) const;
    bool IsPausedByAny() const { return !pausedBy.empty(); }
    void EndPauses(); // with the run

    void LevelStart();
    void DeactivateUI();
    void StopPlayingPlayerShootingSound();
    void ForceQuitToMainMenu(); // when an online session was lost
    void UpdatePlayerHealthBarValue(const Ref<PlatformerCharacter2D>& player);

    float worldScaledDamage() const;
    float playerWorldScaledDamage() const;
    float worldMimicHealthScaleModifier() const;

    // The main controller, which controls the menus, is the player who used a device last.
    static Ref<InputPlayer> GetMainController();
    static bool HasSetMainController() { return bool(GetMainController()); }
    static bool GetButton(ActionKey action);
    static bool GetButtonDown(ActionKey action);
    static bool GetButtonUp(ActionKey action);
    static float GetAxis(ActionKey action);
    static float GetAxisPrev(ActionKey action);
    static float GetAxisRaw(ActionKey action);

    static float getExpSoundVolume(float volume); // converts a slider's value to an exponential volume
    static void SetSoundVolume(float volume);
    // Does nothing: ControllerManager shows the cursor according to the current device.
    static void SetCursorVisible(bool, bool = false) {}
    void RandomizeName();

    // These do nothing, because this build reports to no service.
    static void SetPresence(GameData::Presence) {}
    static void ReportSession(std::string_view) {}
    static void ReportEvent(std::string_view, const std::vector<std::string>&, const std::vector<std::string>&) {}

    // The frame limit by GameOptions::FPSLimitSetting. No screen offers it: players choose the targetFrameRateValue.
    static int FPSMultiplierFromSetting(int setting);
    void ApplyTargetFPS();

    // These choose and load the first room when the game starts without a menu.
    std::string ChooseInitialLevel();
    void LoadInitialLevel();

    // The steps from a hero's death to the game-over screen.
    void KillPlayer(const Ref<PlatformerCharacter2D>& player);
    static void GoToGameOverScreen(const Ref<PlatformerCharacter2D>& player); // `player` is the hero who died last
    Routine ShowGameOverScreen();
    void AnimateDead(const Ref<PlatformerCharacter2D>& player);
    static void DestroyFirearmsInBackpack(const Ref<PlatformerCharacter2D>& player);
    void GetDataFromCheckpoint();

    // These assign devices to heroes. On a client the local hero is the second one.
    static void AssignAllControllersToPlayer(int targetPlayerIndex);
    static void AssignPlayer2Controller(const Ref<Controller>& controller);
    // Adds or removes the second hero. `player2Controller` is empty when that hero is not played on this device.
    static void SetCoopActive(bool active, const Ref<Controller>& player2Controller, bool online);
    static bool HasDevice(const PlatformerCharacter2D& hero); // in his player's hands
    // Whose devices steer the hero's windows: those of the friend when his own are gone.
    static Ref<InputPlayer> HandsFor(const PlatformerCharacter2D& hero);
    void FadeOutVibrations();
    void ClearVibrations();

    void Created() override;
    void Start() override;
    void Update() override;
    void Destroyed() override;

private:
    void initializePlatformModules();
    void RefreshKnownJoysticks();
    void CountDownSoundLimits();
    void ResumePlayUnlessHeld();

    std::vector<Ref<SceneObject>> pausedBy;
};
