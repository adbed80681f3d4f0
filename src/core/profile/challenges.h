#pragma once
#include "common/types/damage_source.h"
#include "common/types/npc_type.h"
#include "core/profile/hero_stats.h"
#include "core/profile/skills.h"
#include "engine/render/sprite.h"

// The profile's challenges and achievements. Each list is indexed by its enum, and the i-th record is named after the
// i-th member.
struct ProfileChallenges {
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

    // The records never move while the profile exists, so that a running challenge may point at its own.
    struct Challenge {
        std::string name;
        bool isUnlocked = false, isCompleted = false;
        int requiredValue = 0;
        bool isSessionBased = false, hadBeenCompletedThisSession = false;
        StatsNames relatedStat = StatsNames::None;
        DamageSource relatedEnemy = DamageSource::NotSet;
        Asset<Sprite> image;
        ProfileSkills::PlayerParameterType relatedParameterType = ProfileSkills::PlayerParameterType::ReloadSpeed;
        NPCType npcType = NPCType::None;
        float challengeTime = 0; // seconds
        bool packageReward = false;
        bool uiActive = false;           // its progress shows on the HUD
        bool isCompletedLocally = false; // was won before, and is open once more
        FIELDS(name, isUnlocked, isCompleted, requiredValue, isSessionBased, hadBeenCompletedThisSession, relatedStat,
               relatedEnemy, image, relatedParameterType, npcType, challengeTime, packageReward)

        bool CanBeCompleted() const { return isUnlocked && !isCompleted; }
        void SetEarlierWinAside(); // a challenge that counts as won can't be won once more
        void RestoreEarlierWin();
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

    std::array<Challenge, Index(ChallengeType::NumChallenges)> challenges;
    std::array<Achievement, Index(AchievementName::NumAchievements)> achievements;

    void EndChallengesOfRun();
    bool AreWeaponChallengeActive() const;
    bool AreAllWeaponChallengeComplete() const;
    bool IsWeaponChallenge(const Challenge* challenge) const; // compares by address
    bool AreAllBasicGeneralChallengeComplete() const;
    bool AreGeneralChallengeChallengeActive() const;
    bool IsMeleeWeaponChallenge(const Challenge* challenge) const;
    bool IsOfLentWeapon(const Challenge& challenge) const; // either of the two: who wins it may begin with the weapon
    bool AreMeleeChallengeActive() const;
    bool AreAllMeleeChallengeComplete() const;
    Achievement* GetAchievementWithXBOId(int id);
    void MeetAchievement(AchievementName name, int count); // does nothing while `count` is below its required value
};
