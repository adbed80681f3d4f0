#pragma once
#include "core/game_data.h"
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

// The hub of the running game, there from the first menu to the end of the program: what state the game is in, pause,
// frame rate, the difficulty of the run, and the way to the other managers.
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

    // How hard this run is. The easy values are what these become in Easy mode.
    static inline float EnemiesGlobalDangerFactor = 0.75f;
    float enemiesGlobalHealth = 1, enemiesGlobalDamage = 1, enemiesHealingValue = 1;
    float globalTimeSpeedValue = 0; // how much slower the game runs: 0 is full speed
    float easyEnemiesGlobalHealth = 0.7f, easyDamageReduction = 0.7f, easyHealingValue = 2,
          easyGlobalGameSpeedValue = 0;
    float worldDamageScaling = 2, coopBossHealthModifier = 2;

    Ref<SceneObject> controlRemapper;
    Ref<Component> moveBackgroundAccordingToLevelHeight;
    Asset<Material> flashedMaterial; // of whoever was just hit
    std::vector<Ref<FlyingAgent>> flyingAgentsOnLevel;
    static inline bool useAudioMiddleware = false;
    Ref<InputPlayer> controllerPlayer; // who joined on the press-start screen
    float buttonOnSelectTimer = 0;     // selecting a button makes a sound only below 0
    Ref<RhythmBasedTime> rhythmBasedTime;
    int currentPlayerIndex = 0;
    GameState gameState = GameState::Unknown; // changed by SetGameState alone
    MultiplayerMode multiplayerMode = MultiplayerMode::Singleplayer;
    std::vector<Ref<Controller>> knownJoysticks;
    Ref<SceneObject> pathFindingTemplate;
    std::vector<Asset<Sprite>> priceIconSprites;
    Ref<SceneObject> inputEventSystem; // of the menus: off during play
    Asset<Sprite> priceIconSpriteJapan;
    std::vector<Ref<AdditionalScrivoBackground>> additionalScrivoBackground; // they add themselves
    static inline int whiteFadePoolIdx = -1;
    static inline std::string PersistentDataPath;
    static constexpr const char* SaveDataPath = "/Saves/TQSaveGame.sav";
    Ref<AndroidInput> androidInput; // the controls on a touch screen
    std::shared_ptr<OnlineRequestsModule> onlineRequests;
    std::map<int, float> joystickVibrationValues; // how strongly a joystick rumbles now, by its id
    // What the design's builds differ in. Keys, mouse and pads work whatever these say.
    static constexpr bool IsXboxOne = false, IsWindows = false, IsLinux = false, IsOSX = false, IsStandalone = false,
                          IsDRMFree = false, IsGOG = false, IsPS4 = false, IsSwitch = false,
                          IsTouchScreenPlatform = true;
    static inline bool IsSafeArea90Required = false;
    FIELDS(ambientPlayer, controllerManager, easyEnemiesGlobalHealth, easyDamageReduction, easyHealingValue,
           easyGlobalGameSpeedValue, worldDamageScaling, controlRemapper, moveBackgroundAccordingToLevelHeight,
           flashedMaterial, pathFindingTemplate, priceIconSprites, inputEventSystem, priceIconSpriteJapan, androidInput)

    void SetGameState(GameState targetGameState); // a friend who plays online is told
    GameState GetGameState() const { return gameState; }
    bool isGamePlay() const; // neither in the menu nor paused

    // A pair, not a counter: a second Pause forgets how fast the game ran, and UnPause then goes back to full speed.
    void Pause(const Ref<SceneObject>& object = {});
    void UnPause();

    void LevelStart();
    void DeactivateUI();
    void StopPlayingPlayerShootingSound();
    void ForceQuitToMainMenu(); // when an online session was lost
    void UpdatePlayerHealthBarValue(const Ref<PlatformerCharacter2D>& player);

    float worldScaledDamage() const;
    float playerWorldScaledDamage() const;
    float worldMimicHealthScaleModifier() const;

    // Menus obey whoever touched a device last.
    static Ref<InputPlayer> GetMainController();
    static bool HasSetMainController() { return bool(GetMainController()); }
    static bool GetButton(ActionKey action);
    static bool GetButtonDown(ActionKey action);
    static bool GetButtonUp(ActionKey action);
    static float GetAxis(ActionKey action);
    static float GetAxisPrev(ActionKey action);
    static float GetAxisRaw(ActionKey action);

    static float getExpSoundVolume(float volume); // what is heard at a slider's value: ears count in factors
    static void SetSoundVolume(float volume);
    // Screens may ask, but the device in the player's hands decides: see ControllerManager.
    static void SetCursorVisible(bool, bool = false) {}
    void RandomizeName();

    // This build tells no service what somebody plays.
    static void SetPresence(GameData::Presence) {}
    static void ReportSession(std::string_view) {}
    static void ReportEvent(std::string_view, const std::vector<std::string>&, const std::vector<std::string>&) {}

    static int FPSMultiplierFromSetting(int setting);
    void ApplyTargetFPS();

    // The first room, when the game starts without a menu.
    std::string ChooseInitialLevel();
    void LoadInitialLevel();

    // From a hero's death to the screen that ends the run.
    void KillPlayer(const Ref<PlatformerCharacter2D>& player);
    static void GoToGameOverScreen(const Ref<PlatformerCharacter2D>& player); // who died last
    Routine ShowGameOverScreen();
    void AnimateDead(const Ref<PlatformerCharacter2D>& player);
    static void DestroyFirearmsInBackpack(const Ref<PlatformerCharacter2D>& player);
    void GetDataFromCheckpoint();

    // Who plays with what. On a client the player's own hero is the second one.
    static void AssignAllControllersToPlayer(int targetPlayerIndex);
    static void AssignPlayer2Controller(const Ref<Controller>& controller);
    // Brings the second hero into the run, or sends it away. Without a controller nobody plays it from here.
    static void SetCoopActive(bool active, const Ref<Controller>& player2Controller, bool online);
    void FadeOutVibrations();
    void ClearVibrations();

    void Created() override;
    void Start() override;
    void Update() override;
    void Destroyed() override;

private:
    void initializePlatformModules();
    void RefreshKnownJoysticks();
};
