#pragma once
#include "core/profile/blueprints.h"
#include "core/profile/challenges.h"
#include "core/profile/looks.h"
#include "core/profile/skills.h"
#include "engine/objects/component.h"

class BuildVersion;
class PlatformerCharacter2D;
class SessionData;
class StorageData;

// The profile, which is everything that outlives a run. Skills, challenges, blueprints and looks have headers of their
// own; the rest, with the story and the save file, is here. Its initial values are in content/profile/.
class GameData : public Component,
                 public ProfileSkills,
                 public ProfileChallenges,
                 public ProfileBlueprints,
                 public ProfileLooks {
public:
    CLASS_ENUM(Presence, NotSet = -1, Menu, World1, World2, World3, World4)
    CLASS_ENUM(BossRandomizationMode, Unknown, FullRandomization, AlwaysUndefeatedMinibosses,
               AlwaysUndefeatedMainbosses, AlwaysUndefeatedAllBosses)
    CLASS_ENUM(TrapRemovalMode, Unknown, Remove0, Remove75, Remove75Evenly, Remove87, Remove87Evenly, Remove100, Legacy)
    CLASS_ENUM(StatsSharingFlag, NotSet, SharingWithName, SharingAnonymous, NotSharing) // nothing is ever sent
    CLASS_ENUM(PlaceOnPage, Beginning, Middle, End)
    CLASS_ENUM(StoryVariant, Tutorial = -1, W01FirstPageIntroStory, W01FirstPageEndStory, W01ThirdPageEndStory,
               W02FirstPageIntroStory, W02ThirdPageEndStory, W03FirstPageIntroStory, W03ThirdPageEndStory,
               EpilogueEntered, EpilogueMainBossFightLost, EpilogueKilledVampire, EpilogueKilledDemon,
               EpilogueKilledViking, EpilogueAllLetterCollected, EpilogueBossSecondTime, EpilogueMainBoss)
    CLASS_ENUM(SecretType, Traps, Enemies)

    struct StoryFragmentPlacement {
        int worldIndex = 0, worldSubIndex = 0;
        PlaceOnPage placeOnPage = PlaceOnPage::Beginning;
        bool visited = false;
        FIELDS(worldIndex, worldSubIndex, placeOnPage, visited)
    };

    GameData();
    static inline Ref<GameData> instance;
    static Ref<GameData> FindInstance();
    Ref<::BuildVersion> BuildVersion();

    // Records.
    HeroStats heroStats;
    double totalGameTime = 0; // seconds of active play
    int inkGainedWhileCoopClient = 0;
    void UpdateAchievements();
    // Called at the end of a run to update the records. The Best functions return true for a new record.
    void GetSessionStats();
    bool BestEnemiesKilled();
    bool BestInkCollected();
    bool BestCombo(bool overrideValue); // false only compares
    bool BestDPS();

    // Game modes, and what follows from skills.
    int highestDifficultyCompleted = -1;
    int WasModeShownFlag = 3;                         // bit 1 << mode
    ByMode<int> singleComicModesCompletionStatuses{}; // a bit for each completed book
    bool IsModeUnlocked(GameMode mode) const;
    bool IsPersistentUpgradesMode();
    void ReturnPointsFromRemovedSkill(PlayerParameterType playerParameter);
    int CalculateBaseCriticalChance(const Ref<PlatformerCharacter2D>& player); // percent
    float CalculateBaseCriticalDamage(const Ref<PlatformerCharacter2D>& player);
    int GetCarriedGranades(const Ref<PlatformerCharacter2D>& player);
    void SetMaxHPInHeroStats();
    bool collectItemsInfo = true;
    bool CollectItemsInfo(); // whether the names of collected items are still recorded

    // The story and the tutorial.
    static constexpr size_t kContextualTutorials = 17;
    StoryVariant lastStoryVariantIdx = StoryVariant::Tutorial;
    std::vector<StoryFragmentPlacement> storyFragmentsList;
    bool wasTutorialCompleted = false, wasTutorialInCurrentSession = false, singleTutorialLevelGenerated = false;
    bool isTutorialAskedFor = false; // once more, with the next new run
    int currentTutorialStep = 0;
    std::array<bool, kContextualTutorials> contextualTutorialsStatus{}; // hints already shown
    int introductionItemsQueue = 0, lastSeenTipIndex = 0;
    StoryVariant GetCurrentStoryVariantIdx() const; // an online client gets the host's
    // Never goes back; what lies before the step counts as told. A client notes its host's.
    void ReachStory(StoryVariant step);
    int GetCurrentDeathsInEpilogue() const;
    bool CanStartFromComicBook(int index) const; // books count from 0
    bool HasCompletedComicBook(int index) const;
    int GetTutorialStoredValue() const { return currentTutorialStep == 2 ? 2 : 0; }

    // What the generator of pages takes into account.
    BossRandomizationMode bossRandomizationMode = BossRandomizationMode::Unknown;
    TrapRemovalMode trapRemovalMode = TrapRemovalMode::Unknown;
    std::array<int, 3> secretLevelsLastVisitedInWorldsIndex{};
    std::vector<SecretType> lastSecretTypes; // at most two
    bool cheatedDarkRooms = false, cheatedComboOnPage = false;
    static SecretType GetSecretType(int secretIndex) {
        return secretIndex > 3 ? SecretType::Enemies : SecretType::Traps;
    }
    bool CheckLastSecretTypes(SecretType type) const;

    // The program.
    Ref<SessionData> sessionData;
    bool difficultyPanelShown = false;
    int onApplicationQuitScreenCounter = 0, lastPlayedBuild = 0;
    StatsSharingFlag statsSharingFlag = StatsSharingFlag::NotSet;
    bool isDeveloperPlaying = false, resetValues = false, hasFocus = true, wasStartCalled = false;
    static inline int UpdateCounter = 0, ObjectCounter = 0;
    // These detect input, because only active time counts as play time.
    Vec2 previousMousePosition;
    float activityCooldown = 0;
    double expoCurrentPlayTime = 0;
    static constexpr std::array<const char*, 5> presenceKeys{"RichPresence.Menu", "RichPresence.World1",
                                                             "RichPresence.World2", "RichPresence.World3",
                                                             "RichPresence.World4"};
    static int GetDefaultAimAssistValue() { return 4; } // the strongest aim assist
    static void DestroyEverythingAndLoadMainMenu();     // resets the program to its initial state

    // The save file. Storing without the run's data removes a saved run from the file.
    void Store(bool storeWithCurrentRunData, bool onLoadLevelSave);
    void StoreKeepingRun(); // the run stays in the file as it was stored last, and goes on undisturbed
    void StoreToPlayerPrefs();
    void LoadFromStorageModule();
    static void AfterSaveLoaded();

    // What each hero's last will leaves to his next run. It stays here until that run is stored.
    std::array<std::string, 2> lastWills;
    int knownLooks = -1; // as many were earned when the player last opened the handbook; -1 in a new profile

    // A suspended run: seven texts, kept here and in the save file.
    bool continuingLastGame = false;
    static inline bool canContinueLastGame = false;
    std::string jsonSavedWorld, jsonSavedPlayer1, jsonSavedPlayer2, jsonSavedSession, jsonSavedGameData,
        jsonSavedChallengesList, jsonSavedPackagesList;
    void StoreSaveAndQuit(StorageData& storageData, bool skipPlayer2); // writes them anew from the running game
    void StoreSaveAndQuitJsons(StorageData& storageData) const;        // as they are
    void LoadSaveAndQuit(StorageData& storageData);
    static void CheckCanContinueLastGame();
    static void CleanJsons();                      // clears the saved run; the next Store removes it from the file
    void CheckStoredRun();                         // throws when one of the texts can't be played
    bool AcceptStoredRun();                        // a refused run stays stored, and the player is told
    static bool CanSaveAndQuit();                  // false in a boss fight, a closed room, the story or the tutorial
    static std::string ToJson(GameData& gameData); // writes the profile's part of the run
    void OverrideValuesFromSave(const std::string& jsonGameData); // applies that part

    FIELDS(gameMode, lastStoryVariantIdx, heroStats, blueprintsStatusList, challenges, achievements,
           forSavePlayerHardParameters, currentlySelectedModePlayerParameters)
    AUTHORED(heroLevelCostList, defaultPlayerParameters, playerCustomizables, playerCustomColors, colorsLists,
             contextualTutorialsStatus, storyFragmentsList, sessionData)

    void Created() override;
    void Start() override;
    void Update() override;
    void FocusChanged(bool isFocused) override;
    void Destroyed() override;

private:
    void StoreProfile(StorageData file);
    void FillAsForNewPlayer();
    void BeginNewProfile();
    void TakeUpProfile(StorageData& file);
    void CheckInitializeGameCompleted();
    void InitalizeStoryFragments();
    void ResetProgress();
    void CountActiveTime();
    void LeaveWhenVisitorsAreGone();

    Ref<::BuildVersion> buildVersion_;
};
