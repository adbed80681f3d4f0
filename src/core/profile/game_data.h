#pragma once
#include "common/types/damage_source.h"
#include "common/types/item_types.h"
#include "common/types/npc_type.h"
#include "core/profile/hero_stats.h"
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

#include <set>

class BuildVersion;
class PlatformerCharacter2D;
class SessionData;
class StorageData;

// The profile, which is everything that outlives a run: ink, hero level and skills of every game mode, statistics,
// challenges, achievements, blueprints, looks, tutorial and story progress. Its initial values are in content/profile/.
class GameData : public Component {
public:
    // OnlineMultiplayerClient cannot be chosen: it is the slot used while this device is an online client.
    CLASS_ENUM(GameMode, Easy, Normal, Hard, Harder, TimeShift, RhythmBased, OnlineMultiplayerClient, NumModes)
    CLASS_ENUM(Presence, NotSet = -1, Menu, World1, World2, World3, World4)
    CLASS_ENUM(BossRandomizationMode, Unknown, FullRandomization, AlwaysUndefeatedMinibosses,
               AlwaysUndefeatedMainbosses, AlwaysUndefeatedAllBosses)
    CLASS_ENUM(TrapRemovalMode, Unknown, Remove0, Remove75, Remove75Evenly, Remove87, Remove87Evenly, Remove100, Legacy)
    CLASS_ENUM(StatsSharingFlag, NotSet, SharingWithName, SharingAnonymous, NotSharing) // nothing is ever sent
    CLASS_ENUM(TypeOfSkillUpgrade, Percent, Numerical, Text, None, Enable, Size, Level, JustNumber)
    CLASS_ENUM(PlayerParameterType, ReloadSpeed, HealthPoints, CriticalChance, InkPickupRange, CriticalDamage,
               ComboTime, InkLifeTime, HealthDropChance, SeeHidden, ComboCriticalChance, ComboReloadSpeed, ComboShield,
               Teleport, ComboShieldTime, StompComboTime, DetectBosses, UnlockSniperRifle, UnlockShotgun,
               UnlockIncendiaryGranade, GrenadesCapacity, GrenadesBonusInk, GrenadesComboTime, GranadesOnNextWorld,
               GranadesOnPackage, ComboGrenades, SuperGrenade, ArmorDurability, PotionsDrinker, ComboRegen,
               SuperPowerCooldown, SuperPowerBonusInk, SuperPowerAfterEffect, SuperPowerBonusHealth,
               GranadesDropFromEnemies, UnlockBazooka, MultiKillComboTime, SuperPowerUsages, ComboShieldInkRange,
               ComboShieldGrenadePower, ArmorRepairOnNewPage, SuperPowerShield, StompStunShockwave,
               EnemiesInRoomCounter, InstantMeleeKillFrozenEnemies, MeleeDamage, KickFrozenEnemies,
               SuperPowerRefreshCombo, BossHealthDrops, TemporaryInvulnerability, NumParameters)
    CLASS_ENUM(ChallengeType, None, KillSundews, KillBosses, SniperRifleKills, ShotgunKills, BazookaKills,
               SpeedChallenge, ComboChallenge, SpeedChallenge2, DeathChallengeMinuteKills, DeathChallengeWithoutHit,
               GeneralCombo, GeneralMeleeKills, MeleeWeaponChallenge1, MeleeWeaponChallenge2, MeleeWeaponChallenge3,
               ContractKill, PageClearLimitedTime, PageMeleeKills, PageStompKills, PageClearWithoutHit, PageCombo,
               ContractKillWithExtendingTime, ContractKillsManyEnemies, StreamChallenge, NumChallenges)
    CLASS_ENUM(AchievementName, KillBossWithCombo, KillBossInShortTime, FinishPageWithFullHp, AwesomeCombo, DealtDamage,
               KillNumberOfMiniBosses, PerformedMultiKills, MultiKillMaster, Pacifist, HappyPacifist, Inker, SessionInk,
               TLDR, Grenadier, KillAllMiniBosses, FlawlessVicories, FlawlessVicoriesInRow, PlumberStyle, Addicted,
               AirKiller, FullLoadad, BackFromDead, BarrelMultiKill, AwesomeCombo2, AwesomeCombo3, KillW01MainBoss01,
               KillW01MainBoss02, KillW01MainBoss03, KillW02MainBoss01, KillW02MainBoss02, KillW02MainBoss03,
               AwesomeCombo4, AwesomeCombo5, MeleeKiller01, MeleeKiller02, MeleeKiller03, KillW03MainBoss01,
               KillW03MainBoss02, KillW03MainBoss03, GameCompleted, GameCompletedNormal, GameCompletedHard,
               GameCompletedHarder, GameCompletedOneCombo, AwesomeCombo6, GameCompletedAllModes, UnlockAllItems,
               NumAchievements)
    CLASS_ENUM(BlueprintStatus, isUnlocked, isLocked, hasBlueprint, blueprintDelivered)
    CLASS_ENUM(ItemDiscoverStatus, neverSeen, itemDiscovered, blueprintDiscovered)
    CLASS_ENUM(PlaceOnPage, Beginning, Middle, End)
    CLASS_ENUM(StoryVariant, Tutorial = -1, W01FirstPageIntroStory, W01FirstPageEndStory, W01ThirdPageEndStory,
               W02FirstPageIntroStory, W02ThirdPageEndStory, W03FirstPageIntroStory, W03ThirdPageEndStory,
               EpilogueEntered, EpilogueMainBossFightLost, EpilogueKilledVampire, EpilogueKilledDemon,
               EpilogueKilledViking, EpilogueAllLetterCollected, EpilogueBossSecondTime, EpilogueMainBoss)
    CLASS_ENUM(SecretType, Traps, Enemies)
    CLASS_ENUM(PlayerCustomizableType, Hair, Beard, Warpaint, HeadAdd, Gender, Weapon, Grenade, SuperPower, Head, Melee,
               Body, NumElements)
    CLASS_ENUM(PlayerColorType, Skin, Hair, Warpaint, Lipstick, Makeup, SavedSkin, NumElements)

    // Fixed lists are indexed by their enums; the i-th record is named after the i-th member.
    template <class T, auto kCount> using ListBy = std::array<T, Index(kCount)>;

    struct PlayerParameter {
        std::string name;
        int value = 0; // levels bought
        int baseUpgradeCost = 0;
        float percentIncreasePerUpgrade = 0;
        int maxValue = 0;
        int CostPercentIncreastePerUpgrade = 2;
        int startValue = 0; // what the skill screen counts from
        int firstLevelSkillPointCost = 1, costUpgradeValue = 1, costUpgradeFrequency = 1;
        TypeOfSkillUpgrade typeOfSkillUpgrade = TypeOfSkillUpgrade::Percent;
        FIELDS(name, value, baseUpgradeCost, percentIncreasePerUpgrade, maxValue, CostPercentIncreastePerUpgrade,
               startValue, firstLevelSkillPointCost, costUpgradeValue, costUpgradeFrequency, typeOfSkillUpgrade)

        int GetUpgradeCost(int fromLevel) const; // the skill points that the next level costs
        int GetCurrentUpgradeCost() const { return GetUpgradeCost(value); }
        int GetSkillPointsUsedToUpgradeValue() const;
        // Returns the factor of the levels bought. Pass 1 to preview the next level.
        float GetModifier(int getForNextLevel) const {
            return percentIncreasePerUpgrade / 100 * float(value + getForNextLevel) + 1;
        }
        bool CheckMaxValue() const { return value >= maxValue; }
    };
    using ParameterList = ListBy<PlayerParameter, PlayerParameterType::NumParameters>;

    // The records never move while the profile exists, so that a running challenge may point at its own.
    struct Challenge {
        std::string name;
        bool isUnlocked = false, isCompleted = false;
        int requiredValue = 0;
        bool isSessionBased = false, hadBeenCompletedThisSession = false;
        StatsNames relatedStat = StatsNames::None;
        DamageSource relatedEnemy = DamageSource::NotSet;
        Asset<Sprite> image;
        PlayerParameterType relatedParameterType = PlayerParameterType::ReloadSpeed;
        NPCType npcType = NPCType::None;
        float challengeTime = 0; // seconds
        bool packageReward = false;
        bool uiActive = false;           // its progress shows on the HUD
        bool isCompletedLocally = false; // on this device, while another one hosts
        FIELDS(name, isUnlocked, isCompleted, requiredValue, isSessionBased, hadBeenCompletedThisSession, relatedStat,
               relatedEnemy, image, relatedParameterType, npcType, challengeTime, packageReward)

        bool CanBeCompleted() const { return isUnlocked && !isCompleted; }
    };

    struct Achievement {
        std::string name;
        bool canReceive = true, conditionMet = false, awarded = false, allowedOnEasy = false, isSessionBased = false;
        int requiredValue = 0;
        Asset<Sprite> icon;
        int idForPS4 = 0, idForXBO = 0;
        std::string nameForGooglePlayGames;
        StatsNames relatedStat = StatsNames::None;
        FIELDS(name, canReceive, conditionMet, awarded, allowedOnEasy, isSessionBased, requiredValue, icon, idForPS4,
               idForXBO, nameForGooglePlayGames, relatedStat)
    };

    // A group of items is locked, then bought as a blueprint, delivered, and unlocked.
    struct BlueprintCollectionStatus {
        BlueprintStatus blueprintStatus = BlueprintStatus::isUnlocked;
        Asset<Sprite> connectedSprite;
        ItemGroup itemGroup = ItemGroup::Other;
        int worldAssigment = 0; // the world whose NPCs unlock it; 0 is available from the start
        ItemDiscoverStatus itemDiscoverdStatus = ItemDiscoverStatus::neverSeen;
        int itemGroupCount = 0; // counted at creation
        FIELDS(blueprintStatus, connectedSprite, itemGroup, worldAssigment, itemDiscoverdStatus)

        void SetStatus(BlueprintStatus status) { blueprintStatus = status; }
    };

    struct StoryFragmentPlacement {
        int worldIndex = 0, worldSubIndex = 0;
        PlaceOnPage placeOnPage = PlaceOnPage::Beginning;
        bool visited = false;
        FIELDS(worldIndex, worldSubIndex, placeOnPage, visited)
    };

    // One chosen look or colour. `remoteValue` is the other device's choice.
    struct Choice {
        std::string name;
        int value = 0, numElements = 0;
        int remoteValue = 0;
        FIELDS(name, value, numElements)

        static bool IsOwn(int playerIndex); // that hero wears what was chosen on this device
        int GetMPAdjustedValue(int playerIndex) const { return IsOwn(playerIndex) ? value : remoteValue; }
    };
    using PlayerCustomizable = Choice;
    using PlayerCustomColors = Choice;
    using CustomizableList = ListBy<PlayerCustomizable, PlayerCustomizableType::NumElements>;
    using CustomColorList = ListBy<PlayerCustomColors, PlayerColorType::NumElements>;

    struct ColorList {
        std::vector<Color> colors;
        FIELDS(colors)
    };

    template <class T> using ByMode = ListBy<T, GameMode::NumModes>;
    using IntRef = std::shared_ptr<int>; // several modes may share one value
    static constexpr size_t kContextualTutorials = 17;

    GameData();

    HeroStats heroStats;
    GameMode gameMode = GameMode::Easy, gameModeSetBeforeJoiningOnlineSession = GameMode::Easy;
    int highestDifficultyCompleted = -1;
    int WasModeShownFlag = 3;           // bit 1 << mode
    std::vector<int> heroLevelCostList; // ink
    ByMode<IntRef> inkByMode, playerHeroLevelByMode, actualSkillPointCounterByMode;
    ByMode<int> singleComicModesCompletionStatuses{}; // a bit for each completed book
    ParameterList defaultPlayerParameters;            // also the live list of Easy and Normal
    ParameterList forSavePlayerHardParameters, currentlySelectedModePlayerParameters; // used when a run is saved
    std::vector<PlayerParameterType> ParametersUpgradedThisSession;
    ListBy<Challenge, ChallengeType::NumChallenges> challenges;
    ListBy<Achievement, AchievementName::NumAchievements> achievements;
    std::vector<BlueprintCollectionStatus> blueprintsStatusList;
    std::set<std::string, std::less<>> everSeenItems; // names of items that packages offered
    std::vector<std::string> collectedItemsIndexList;
    bool collectItemsInfo = true;
    CustomizableList playerCustomizables; // the first hero's choices
    CustomColorList playerCustomColors;
    std::vector<ColorList> colorsLists; // by PlayerColorType
    int standardHeadCount = 0;          // heads beyond these are made by players
    bool localHeadEverLoaded = false, hasYourOwnHeads = false;
    bool wasTutorialCompleted = false, wasTutorialInCurrentSession = false, singleTutorialLevelGenerated = false;
    int currentTutorialStep = 0;
    std::array<bool, kContextualTutorials> contextualTutorialsStatus{}; // hints already shown
    int introductionItemsQueue = 0;
    StoryVariant lastStoryVariantIdx = StoryVariant::Tutorial;
    std::vector<StoryFragmentPlacement> storyFragmentsList;
    int lastSeenTipIndex = 0, onApplicationQuitScreenCounter = 0;
    bool difficultyPanelShown = false;
    StatsSharingFlag statsSharingFlag = StatsSharingFlag::NotSet;
    int lastPlayedBuild = 0;
    double totalGameTime = 0; // seconds of active play
    int inkGainedWhileCoopClient = 0;
    BossRandomizationMode bossRandomizationMode = BossRandomizationMode::Unknown;
    TrapRemovalMode trapRemovalMode = TrapRemovalMode::Unknown;
    std::array<int, 3> secretLevelsLastVisitedInWorldsIndex{};
    std::vector<SecretType> lastSecretTypes; // at most two
    bool cheatedDarkRooms = false, cheatedComboOnPage = false;
    Ref<SessionData> sessionData;
    bool continuingLastGame = false;
    static inline bool canContinueLastGame = false;
    std::string jsonSavedWorld, jsonSavedPlayer1, jsonSavedPlayer2, jsonSavedSession, jsonSavedGameData,
        jsonSavedChallengesList, jsonSavedPackagesList;
    bool isDeveloperPlaying = false, resetValues = false, hasFocus = true, wasStartCalled = false;
    static inline int UpdateCounter = 0, ObjectCounter = 0;
    // These detect input, because only active time counts as play time.
    Vec2 previousMousePosition;
    float activityCooldown = 0;
    double expoCurrentPlayTime = 0;
    static constexpr std::array<const char*, 5> presenceKeys{"RichPresence.Menu", "RichPresence.World1",
                                                             "RichPresence.World2", "RichPresence.World3",
                                                             "RichPresence.World4"};
    FIELDS(gameMode, lastStoryVariantIdx, heroStats, blueprintsStatusList, challenges, achievements,
           forSavePlayerHardParameters, currentlySelectedModePlayerParameters)
    AUTHORED(heroLevelCostList, defaultPlayerParameters, playerCustomizables, playerCustomColors, colorsLists,
             contextualTutorialsStatus, storyFragmentsList, sessionData)

    static inline Ref<GameData> instance;
    static Ref<GameData> FindInstance();
    Ref<::BuildVersion> BuildVersion();

    void Created() override;
    void Start() override;
    void Update() override;
    void FocusChanged(bool isFocused) override;
    void Destroyed() override;

    void UpdateAchievements();
    // Called at the end of a run to update the records. The Best functions return true for a new record.
    void GetSessionStats();
    bool BestEnemiesKilled();
    bool BestInkCollected();
    bool BestCombo(bool overrideValue); // false compares without storing
    bool BestDPS();
    static void DestroyEverythingAndLoadMainMenu(); // resets the program to its initial state

    // Game modes. An online client uses the last slot of every list by mode, whatever its own mode is.
    size_t ModeSlot() const;
    int& ink() const { return *inkByMode.at(ModeSlot()); }
    int& playerHeroLevel() const { return *playerHeroLevelByMode.at(ModeSlot()); }
    int& actualSkillPointCounter() const { return *actualSkillPointCounterByMode.at(ModeSlot()); }
    bool IsPersistentUpgradesMode();
    bool IsSingleComicMode() const { return IsSingleComicMode(gameMode); }
    static bool IsSingleComicMode(GameMode mode) {
        return mode == GameMode::TimeShift || mode == GameMode::RhythmBased;
    }
    static bool IsModeAvailableInCoOp(GameMode mode) { return mode != GameMode::TimeShift; }
    bool IsModeUnlocked(GameMode mode) const;

    // Upgrades and what follows from them.
    ParameterList& playerParametersByMode(GameMode mode);
    ParameterList& playerParameters() { return playerParametersByMode(GameMode(ModeSlot())); }
    PlayerParameter& GetPlayerParameter(PlayerParameterType type) { return playerParameters().at(Index(type)); }
    void ReturnPointsFromRemovedSkill(PlayerParameterType playerParameter);
    int CalculateBaseCriticalChance(const Ref<PlatformerCharacter2D>& player); // percent
    float CalculateBaseCriticalDamage(const Ref<PlatformerCharacter2D>& player);
    int GetCarriedGranades(const Ref<PlatformerCharacter2D>& player);
    void SetMaxHPInHeroStats();
    int getCurrentLevelUpCost() const;
    bool CheckLevelUp() const { return ink() >= getCurrentLevelUpCost(); }
    int CalculateLevelsGain() const; // how many levels the current ink can buy

    void EndChallengesOfRun();
    bool AreWeaponChallengeActive() const;
    bool AreAllWeaponChallengeComplete() const;
    bool IsWeaponChallenge(const Challenge* challenge) const; // compares by address
    bool AreAllBasicGeneralChallengeComplete() const;
    bool AreGeneralChallengeChallengeActive() const;
    bool IsMeleeWeaponChallenge(const Challenge* challenge) const;
    bool AreMeleeChallengeActive() const;
    bool AreAllMeleeChallengeComplete() const;
    Achievement* GetAchievementWithXBOId(int id);

    static constexpr ItemGroup kCarriedAtFirst[] = {ItemGroup::Firearm_Smg, ItemGroup::Grenades_, ItemGroup::Other,
                                                    ItemGroup::Melee_Default};
    void ResetBlueprints(); // to the state of a new profile
    static void PickUpBlueprint(ItemGroup itemGroup);
    static void DeliverBlueprint(ItemGroup itemGroup);
    static void UnlockItemGroup(ItemGroup itemGroup);
    static bool HasBlueprint();
    static bool HasBlueprintDelivered();
    static BlueprintCollectionStatus* GetBlueprint(ItemGroup itemGroup); // the group's first record, or null
    static void DiscoverItemGroup(ItemGroup itemGroup);
    static bool HasSomethingToUnlock(int worldIndex);
    static bool HasEverythingUnlocked(int worldIndex);
    static float CalculateItemsUnlockedRatio();
    bool CollectItemsInfo(); // whether the names of collected items are still recorded
    bool CheckIfAllWeaponsHadBeenSeen() const;

    StoryVariant GetCurrentStoryVariantIdx() const; // an online client gets the host's
    int GetCurrentDeathsInEpilogue() const;
    bool CanStartFromComicBook(int index) const; // books count from 0
    bool HasCompletedComicBook(int index) const;
    static SecretType GetSecretType(int secretIndex) {
        return secretIndex > 3 ? SecretType::Enemies : SecretType::Traps;
    }
    bool CheckLastSecretTypes(SecretType type) const;
    int GetTutorialStoredValue() const { return currentTutorialStep == 2 ? 2 : 0; }

    // Repairs after a load.
    void CheckInitializeHeroLevel();
    void CheckInitializeGameCompleted();
    void InitalizeStoryFragments();
    static bool CheckChosenHeadAvailability(const Ref<PlatformerCharacter2D>& player);
    void FillYourOwnHeads();
    static int GetDefaultAimAssistValue() { return 4; } // the strongest aim assist

    // The save file. Storing without the run's data removes a saved run from the file.
    void Store(bool storeWithCurrentRunData, bool onLoadLevelSave);
    void StoreKeepingRun(); // the run stays in the file as it was stored last, and goes on undisturbed
    void StoreToPlayerPrefs();
    void LoadFromStorageModule();
    static void AfterSaveLoaded();

    // A suspended run: seven texts, kept here and in the save file.
    void StoreSaveAndQuit(StorageData& storageData, bool skipPlayer2); // writes them anew from the running game
    void StoreSaveAndQuitJsons(StorageData& storageData) const;        // as they are
    void LoadSaveAndQuit(StorageData& storageData);
    static void CheckCanContinueLastGame();
    static void CleanJsons();                      // clears the saved run; the next Store removes it from the file
    void CheckStoredRun();                         // throws when one of the texts can't be played
    bool AcceptStoredRun();                        // a run that fails this check is forgotten, and the player is told
    static bool CanSaveAndQuit();                  // false in a boss fight, a closed room, the story or the tutorial
    static std::string ToJson(GameData& gameData); // writes the profile's part of the run
    void OverrideValuesFromSave(const std::string& jsonGameData); // applies that part

private:
    void StoreProfile(StorageData file, bool keepsChallenges);
    void MakeParametersOfModes();
    void CountItemGroups();
    void ResetProgress();
    void CountActiveTime();
    void LeaveWhenVisitorsAreGone();

    ByMode<ParameterList> ownParameters_; // for the modes with skills of their own
    Ref<::BuildVersion> buildVersion_;
};
