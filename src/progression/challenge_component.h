#pragma once
#include "core/game_data.h"

struct Level;

// Runs one challenge on the hero that took it.
// TODO: the timer, the progress and the success of each kind of challenge.
class ChallengeComponent : public Component {
public:
    GameData::Challenge* chosenChallenge = nullptr; // the profile's record
    float actualTime = 0;                           // seconds left
    bool overwrittenFromSave = false;
    FIELDS(actualTime)

    static bool CheckIfChallengeActiveAndUnlocked(); // true when challenges count in this room

    virtual void ChallengeFailed() { Remove(); }
    void Remove(); // removes it from the hero's list and destroys it
};

// A marked enemy has to die by a melee weapon, in time.
class ContractKillChallengeComponent : public ChallengeComponent {
public:
    bool extendedTime = false; // other melee kills add time
    FIELDS(extendedTime)
    std::shared_ptr<Level> chosenTargetLevel;

    virtual void ChooseEnemyOnEnterLevel() {} // TODO: marks the target when the heroes enter its room
};
