#pragma once
#include "core/game_data.h"

// Runs one challenge on the hero that took it.
// TODO: the timer, the progress and the success of each kind of challenge.
class ChallengeComponent : public Component {
public:
    GameData::Challenge* chosenChallenge = nullptr; // the profile's record
    float actualTime = 0;                           // seconds left

    static bool CheckIfChallengeActiveAndUnlocked(); // true when challenges count in this room

    virtual void ChallengeFailed() { Remove(); }
    void Remove(); // removes it from the hero's list and destroys it
};

// A marked enemy has to die by a melee weapon, in time.
class ContractKillChallengeComponent : public ChallengeComponent {
public:
    bool extendedTime = false; // other melee kills add time
};
