#pragma once
#include "engine/input/keys.h"
#include "engine/objects/component.h"

// Switches for developers, read all over the game. All are off until a developer's panel turns them on, and they
// outlive scenes.
class DeveloperTools : public Component {
public:
    CLASS_ENUM(AnalyticsEventType, playerquit, gameover, pagecompleted, comiccompleted, gamecompleted, discordvisited,
               twittervisited, changenotesvisited, facebookvisited, tutorialfinished, itempickup, itemabsord,
               npcgoldspend)

    static inline Ref<DeveloperTools> instance;
    static inline bool isPlayerImmortal = false, immortalEnemies = false;
    static inline bool unlockContent = false;           // unlocks blueprints and the doors of the last bosses
    static inline bool automateLoading = false;         // the game continues without input
    static inline bool hidePlatformDependantUI = false; // hides all button prompts
    static inline bool lowInk = false, disableUI = false, showPlayedSounds = false;
    static inline bool disableNonEventSounds = false; // unfinished sounds are heard
    static inline int displayedFPS = 0;
    static inline std::string debugText, persistentDebugText;
    static inline std::map<Key, std::string> registeredKeys;

    // Analytics events are never sent anywhere.
    static void AnalyticsCustomEvent(AnalyticsEventType eventType, const std::vector<std::string>& customValues = {});
    static void EnableSketchSetting(bool withEnemies, bool forceActive); // switches the room between pencil and ink
    // Cheats, in developer_actions.cpp. None of them stores the profile.
    static void DeveloperUpscaleWeapon(); // ten times the damage, each time
    static void UnlockContent();
    static void DeveloperTogglePlayerImmortal() { isPlayerImmortal = !isPlayerImmortal; }
    static void DeveloperGoToNextWorld(); // the next page
    static void KillAllEnemies();
    static void IncreaseCombo(); // by one, or by five with the left shift key
    static void RandomizeEquipment();
    static void InitializeDevOnlineMultiplayerSession(bool clearLevels);
    static void ProcessRemoteAction(int actionID); // the peer's cheat; only a developer build obeys
    void ToggleTrapDifficulty();
    Routine LevelColorsCoroutineNextFrame();
    bool isMaximumTrapDifficultySet = false;

    // The soak run, in soak_run.cpp. It carries the hero through every page of every book, again and again, and clears
    // the first room of each and one more. The self-playing run walks instead, see self_play/.
    void AutomatedLoading();         // one step
    float activationCooldown = 1.5f; // seconds until its next move
    int levelsCheckedThisWorld = 0;  // rooms picked on this page
    int totalWorldsChecked = 0;      // pages
    bool enemiesKilled = false, interactableItemUsed = false;

    // Measuring, in developer_statistics.cpp.
    using MemoryRow = std::vector<int64_t>;
    void GenerateMemoryUsageStatistics(); // adds a row, and thins out the older ones
    void UpdatePlayedSounds();            // into debugText
    std::vector<MemoryRow> memoryUsage, usageValuesPool;
    int usageIndex = 0;        // rows taken
    int compactingOffset = 50; // how many rows the next thinning looks at
    // The most that was seen, and in which row.
    int64_t highestMemoryUsed = 0, highestMemoryIndex = 0;
    int highestpoolObjectsCount = 0, highestpoolObjectsIndex = 0;
    int highestTotalSceneNodesCount = 0, highestTotalSceneNodesIndex = 0;
    float soundListenerZPosition = 20;
    OPERATIONS(ToggleTrapDifficulty, GenerateMemoryUsageStatistics, UpdatePlayedSounds)

    static void registerKey(Key keyCode, const std::string& name); // keeps the first name given for a key
    static void TogglePlatformDependantUI() { hidePlatformDependantUI = !hidePlatformDependantUI; }

    // These take apart the texts of a saved run. ExtractValueFromTags returns "17" for "ID17/ID", ignoring the tag's
    // case; a missing tag is logged and gives "".
    static std::string ExtractValueFromTags(std::string_view origin, std::string_view tag);
    static std::vector<std::string> JsonGetListValues(std::string_view listJson); // "a;;b; ;" gives two values
    // Returns "30" for the key "hp" in "hpMax:30;". The last item that begins with the key counts.
    static std::string GetValueString(std::string_view json, std::string_view key);

    void Created() override;
    void Update() override;
    void Destroyed() override;

private:
    // Steps of the soak run.
    void KillEnemiesWhenDue(float secondsInRoom, bool isBossPage);
    void OpenItemOfBossPage();
    void MoveOnWhenDue();
    void FinishPage();
    void VisitRandomRoom();

    void CompactMemoryUsage();
};
