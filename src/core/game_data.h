/*
 * Holds the progress that the player keeps between runs, and hands out the part that belongs to
 * the mode in use. Ink, hero level, skill points and parameter lists stand in arrays with one slot
 * for each mode, as shared pointers: modes with joint progress hold the same pointer, so a write
 * in one shows in the other. Callers get the object from FindInstance; accessors such as ink then
 * take the slot from ModeSlot and return a reference to the stored value itself. The constructor
 * creates the number cells but not the parameter lists by mode, which must be in place before
 * playerParameters is called.
 */
#pragma once
#include "combat/damage_source.h"
#include "engine/objects/component.h"
#include "engine/render/sprite.h"
#include "npcs/item_info.h"
#include "progression/hero_stats.h"
#include "world/npc_type.h"

class BuildVersion;
class PlatformerCharacter2D;
class SessionData;

// Everything that outlives a run: ink, hero level and skills of every game mode, statistics, challenges, achievements,
// blueprints, looks, tutorial and story progress.
class GameData : public Component {
public:
    // Not chosen by the player: the last one is the slot of a device that is the client of an online session.
    CLASS_ENUM(GameMode, Easy, Normal, Hard, Harder, TimeShift, RhythmBased, OnlineMultiplayerClient, NumModes)
    CLASS_ENUM(Presence, NotSet = -1, Menu, World1, World2, World3, World4)
    CLASS_ENUM(BossRandomizationMode, Unknown, FullRandomization)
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

    // One bought level acts on every mode that shares the list.
    struct PlayerParameter {
        std::string name;
        // GetModifier and CheckMaxValue read this anew at each call, so a change acts at once.
        // Nothing here keeps it within maxValue: whoever raises it has to ask CheckMaxValue first.
        int value = 0; // levels bought
        int baseUpgradeCost = 0;
        float percentIncreasePerUpgrade = 0;
        int maxValue = 0;
        int CostPercentIncreastePerUpgrade = 2;
        int startValue = 0;
        int firstLevelSkillPointCost = 1, costUpgradeValue = 1, costUpgradeFrequency = 1;
        TypeOfSkillUpgrade typeOfSkillUpgrade = TypeOfSkillUpgrade::Percent;
        FIELDS(name, value, baseUpgradeCost, percentIncreasePerUpgrade, maxValue, CostPercentIncreastePerUpgrade,
               startValue, firstLevelSkillPointCost, costUpgradeValue, costUpgradeFrequency, typeOfSkillUpgrade)

        int GetUpgradeCost(int fromLevel) const; // skill points for the level that follows
        // With 3 levels bought this asks for the price of the fourth. The maximum isn't looked at
        // here.
        int GetCurrentUpgradeCost() const { return GetUpgradeCost(value); }
        int GetSkillPointsUsedToUpgradeValue() const;
        // Pass 0 for the factor as it is now, 1 for a preview of the next level. The growth is
        // linear, not compound: at 10 percent with 3 levels bought, 0 gives 0.1 * 3 + 1 = 1.3, and
        // 1 gives 1.4.
        float GetModifier(int getForNextLevel) const {
            return percentIncreasePerUpgrade / 100 * float(value + getForNextLevel) + 1;
        }
        // True when no further level may be bought, also if the value lies above the maximum. A
        // record left at its defaults, 0 of 0, counts as full.
        bool CheckMaxValue() const { return value >= maxValue; }
    };
    using ParameterList = std::vector<PlayerParameter>;

    struct Challenge {
        std::string name;
        // CanBeCompleted needs the first without the second, so a new record can't be completed
        // until it is unlocked, and a completed one can't be completed again.
        bool isUnlocked = false, isCompleted = false;
        int requiredValue = 0;
        bool isSessionBased = false, hadBeenCompletedThisSession = false;
        StatsNames relatedStat = StatsNames::None;
        DamageSource relatedEnemy = DamageSource::NotSet;
        Asset<Sprite> image;
        // This enum has no entry for "none", unlike those of the stat, the enemy and the NPC.
        // ReloadSpeed may therefore be just the default, and doesn't prove that the challenge has
        // to do with reloading.
        PlayerParameterType relatedParameterType = PlayerParameterType::ReloadSpeed;
        NPCType npcType = NPCType::None;
        float challengeTime = 0; // seconds
        bool packageReward = false;
        // Both are left out of FIELDS, so whatever goes by that list passes them over.
        bool uiActive = false, isCompletedLocally = false;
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

    struct BlueprintCollectionStatus {
        // A new record counts as unlocked, though its item has never been seen. The two states are
        // independent: SetStatus changes this one only, so the discovery status has to be updated
        // separately.
        BlueprintStatus blueprintStatus = BlueprintStatus::isUnlocked;
        Asset<Sprite> connectedSprite;
        ItemInfo::ItemGroup itemGroup = ItemInfo::ItemGroup::Other;
        int worldAssigment = 0; // 0: available from the start
        ItemDiscoverStatus itemDiscoverdStatus = ItemDiscoverStatus::neverSeen;
        // Left out of FIELDS, so a record rebuilt from that list has 0 here until the group is
        // counted again.
        int itemGroupCount = 0; // counted at creation
        FIELDS(blueprintStatus, connectedSprite, itemGroup, worldAssigment, itemDiscoverdStatus)

        void SetStatus(BlueprintStatus status) { blueprintStatus = status; }
    };

    struct StoryFragmentPlacement {
        // The defaults name a real place, the beginning of 0/0, so they can't serve as a mark for
        // "not placed".
        int worldIndex = 0, worldSubIndex = 0;
        PlaceOnPage placeOnPage = PlaceOnPage::Beginning;
        bool visited = false;
        FIELDS(worldIndex, worldSubIndex, placeOnPage, visited)
    };

    // One chosen look or colour. The peer's choice is kept beside one's own.
    struct Choice {
        // PlayerCustomizable and PlayerCustomColors are two names for this one type. The compiler
        // won't notice when a colour is passed where a look is meant.
        std::string name;
        int value = 0, numElements = 0;
        // Not in FIELDS, in contrast to one's own value; it starts at 0 in each new record.
        int remoteValue = 0;
        FIELDS(name, value, numElements)

        int GetMPAdjustedValue(int playerIndex) const;
    };
    using PlayerCustomizable = Choice;
    using PlayerCustomColors = Choice;

    struct ColorList {
        std::vector<Color> colors;
        FIELDS(colors)
    };

    // NumModes stands last, so its number is the count: Easy is 0, OnlineMultiplayerClient is 6,
    // and this is 7. A new mode belongs before NumModes; the arrays then grow by themselves, and
    // the constructor gives it the common ink but a hero level of its own.
    static constexpr size_t kModes = Index(GameMode::NumModes);
    using Cell = std::shared_ptr<int>; // several modes may hold the same one

    HeroStats heroStats;
    GameMode gameMode = GameMode::Easy, gameModeSetBeforeJoiningOnlineSession = GameMode::Easy;
    int highestDifficultyCompleted = -1;
    // 3 is 1 + 2, the bits of Easy (0) and Normal (1), which are thus set from the start. Hard (2)
    // would add 4 and make it 7. Moving a mode within the enum would change the meaning of stored
    // bits.
    int WasModeShownFlag = 3; // bit 1 << mode
    std::vector<int> heroLevelCostList;
    // The constructor fills slot 0 first, because other slots copy its pointer. TimeShift, slot 4,
    // holds the ink cell of Easy, so 50 ink earned there can be spent in Easy; Hard, slot 2, has
    // its own. Always write through the pointer: putting a new one into a slot would cut that mode
    // off from those it shares with.
    std::array<Cell, kModes> inkByMode, playerHeroLevelByMode, actualSkillPointCounterByMode;
    // Without the braces these numbers would start undefined, not at 0.
    std::array<int, kModes> singleComicModesCompletionStatuses{}; // a bit for each completed book
    std::shared_ptr<ParameterList> defaultPlayerParameters = std::make_shared<ParameterList>();
    // These pointers start as null, while the default list above exists from the start and is
    // merely empty.
    std::array<std::shared_ptr<ParameterList>, kModes> playerParametersByMode;
    std::vector<PlayerParameterType> ParametersUpgradedThisSession;
    std::vector<Challenge> challenges;
    std::vector<Achievement> achievements;
    std::vector<BlueprintCollectionStatus> blueprintsStatusList;
    std::vector<std::string> everSeenItems, collectedItemsIndexList;
    bool collectItemsInfo = true;
    std::vector<PlayerCustomizable> playerCustomizables;
    std::vector<PlayerCustomColors> playerCustomColors;
    std::vector<ColorList> colorsLists;
    int standardHeadCount = 0;
    bool localHeadEverLoaded = false, hasYourOwnHeads = false;
    bool wasTutorialCompleted = false, wasTutorialInCurrentSession = false, singleTutorialLevelGenerated = false;
    int currentTutorialStep = 0;
    // This kind of vector packs its flags into bits, so an element can't be bound to a bool&.
    std::vector<bool> contextualTutorialsStatus;
    int introductionItemsQueue = 0;
    // Tutorial is -1, so the first real story, W01FirstPageIntroStory, is 0. Check for -1 before
    // using this as an index.
    StoryVariant lastStoryVariantIdx = StoryVariant::Tutorial;
    std::vector<StoryFragmentPlacement> storyFragmentsList;
    int lastSeenTipIndex = 0, onApplicationQuitScreenCounter = 0;
    bool difficultyPanelShown = false;
    StatsSharingFlag statsSharingFlag = StatsSharingFlag::NotSet;
    int lastPlayedBuild = 0;
    // A double, because a long sum swallows small steps: in a float, steps of 1/60 would vanish
    // from 524288 on, where neighbouring values lie 0.0625 apart.
    double totalGameTime = 0;
    int inkGainedWhileCoopClient = 0;
    BossRandomizationMode bossRandomizationMode = BossRandomizationMode::Unknown;
    TrapRemovalMode trapRemovalMode = TrapRemovalMode::Unknown;
    std::array<int, 3> secretLevelsLastVisitedInWorldsIndex{};
    std::vector<SecretType> lastSecretTypes;
    bool cheatedDarkRooms = false, cheatedComboOnPage = false;
    Ref<SessionData> sessionData;
    // GameMaster::ForceQuitToMainMenu clears this before it leaves the run, since a client may
    // have been about to read its host's next page.
    bool continuingLastGame = false;
    // Belongs to the program, not to the object: a newly created GameData doesn't reset it, while
    // the flag above starts anew.
    static inline bool canContinueLastGame = false;
    std::string jsonSavedWorld, jsonSavedPlayer1, jsonSavedPlayer2, jsonSavedSession, jsonSavedGameData,
        jsonSavedChallengesList, jsonSavedPackagesList;
    bool isDeveloperPlaying = false, resetValues = false, hasFocus = true, wasStartCalled = false;
    static inline int UpdateCounter = 0, ObjectCounter = 0;

    // Searches only while no object is remembered, and finds inactive ones too. If there is none,
    // the result is empty and the next call searches again.
    static Ref<GameData> FindInstance();
    // The slot of the mode in use: that of the game mode, or the last one on an online client.
    int& ink() const { return *inkByMode.at(ModeSlot()); }
    // The reference belongs to the slot in use at the time of the call. Don't keep it across a
    // change of mode, or later writes go to the old mode's cell.
    int& playerHeroLevel() const { return *playerHeroLevelByMode.at(ModeSlot()); }
    int& actualSkillPointCounter() const { return *actualSkillPointCounterByMode.at(ModeSlot()); }
    ParameterList& playerParameters() const { return *playerParametersByMode.at(ModeSlot()); }
    // The enum's number is the position in the list: HealthPoints, 1, gets the second record. So
    // the records must stand in the order of the enum, and a list that is too short makes at()
    // throw.
    PlayerParameter& GetPlayerParameter(PlayerParameterType type) const { return playerParameters().at(Index(type)); }
    // The result must be below kModes. NumModes itself, 7, would make at() throw in the accessors
    // above.
    size_t ModeSlot() const;
    // The method has the name of the class, so the return type needs the leading colons to mean
    // the class.
    Ref<::BuildVersion> BuildVersion();
};
