#pragma once
#include "core/profile/game_data.h"

class ChallengeProgresUi;
class DamageableObjectEnemy;
class PlatformerCharacter2D;
struct Level;

// Says that a hero has a challenge, until it is won or lost. A giver adds it by ChallengeLife::Begin and fills in its
// fields in the same frame.
class ChallengeComponent : public Component {
public:
    float inkPenaltyPercent = 0;  // what failing a challenge of Death costs
    bool isPageChallenge = false; // it fails when the page is turned
    int startingWorldSubIdx = 0;
    bool legandaryReward = false; // the reward's box is golden
    bool dropReward = false;      // success gives a reward to choose
    int goldReward = 300;
    int challengedPlayerIdx = 0; // the hero who took it
    int count = 0;               // towards the record's required value
    FIELDS(inkPenaltyPercent, isPageChallenge, startingWorldSubIdx, legandaryReward, dropReward, goldReward,
           challengedPlayerIdx, count)

    GameData::Challenge* chosenChallenge = nullptr; // the profile's record
    Ref<ChallengeProgresUi> inGameProgresUi;        // none when all slots of the HUD are taken
    Ref<PlatformerCharacter2D> platformerCharacter2D;
    bool toBeRemoved = false; // it has failed; a friend's device waits for the host to say so
    bool overwrittenFromSave = false;
    int startingWorldIdx = 0; // a stored run goes on in the same book

    static bool CheckIfChallengeActiveAndUnlocked(); // true when challenges count in this room

    bool HasFailed() const { return toBeRemoved; }
    virtual void ChallengeFailed(); // challenge_life.cpp says what follows
    void Remove();                  // removes it from the hero's list and destroys it

    void Start() override;
    void Update() override;

private:
    bool HasPageTurned() const;
};

// Fails when the record's `challengeTime` is over.
class TimedChallengeComponent : public ChallengeComponent {
public:
    float initialTime = 0, actualTime = 0; // seconds at the start, and seconds left
    bool isNotTimed = false;
    FIELDS(initialTime, actualTime, isNotTimed)

    void Start() override;
    void Update() override;

protected:
    virtual void ShowProgress(ChallengeProgresUi& slot) const;

private:
    void ShowTimeLeft() const;
};

// The time is all the progress that it shows.
class PageTimedChallengeComponent : public TimedChallengeComponent {
    void ShowProgress(ChallengeProgresUi& slot) const override;
};

// A marked enemy has to die by a melee weapon, in time. The host chooses it.
class ContractKillChallengeComponent : public TimedChallengeComponent {
public:
    using Enemy = Ref<DamageableObjectEnemy>;

    bool extendedTime = false; // other melee kills add time
    bool gotTarget = false;
    FIELDS(extendedTime, gotTarget)
    NEEDS("templates: NinjaMarker")

    std::shared_ptr<Level> chosenTargetLevel;
    Enemy targetEnemy;

    virtual void ChooseEnemyOnEnterLevel() {}            // on the first visit of each room
    virtual bool CanStillBeMet() const { return false; } // after a target was shot: here it was the only one
    void MarkTargetEnemy(const Enemy& enemy);            // one that is marked already stays as it is
    void ChooseAndMarkTargetEnemy();
    static Enemy ChoosePreferedEnemy(const std::vector<Enemy>& enemies); // may find none

    void Update() override;
    void Destroyed() override;

private:
    void MarkRemadeTargets();
    bool LacksTarget() const;
};

// A contract without a time limit, on enemies all over the page.
class ContractManyEnemiesChallengeComponent : public ContractKillChallengeComponent {
public:
    int enemiesToKill = 0;
    int enemiesLeftToKill = 0;  // still to be marked
    int actualEnemyChance = 50; // percent that a room gets targets of any kind
    FIELDS(enemiesToKill, enemiesLeftToKill, actualEnemyChance)

    float areaExplored = 0; // 0 to 1 of the page

    void ChooseEnemyOnEnterLevel() override;
    bool CanStillBeMet() const override;
    void Start() override;

private:
    int MissingTargets() const; // besides those who are marked; below 0 when there are more than it takes
    bool LacksTargets() const { return enemiesLeftToKill > 0; }
    void MarkTargetsOf(const Level& newRoom);
    void RaiseChanceWhenBehind();
    void MarkCommonEnemies();
    void MarkFurtherEnemies(int most);
};

// True for a room that may hold the target of a contract.
bool SuitsContract(const Level& room);
bool HasPossibleTarget(const Level& room); // among the enemies that it has now
