#pragma once
#include "core/game_data.h"

// Runs one challenge on the hero that took it.
class ChallengeComponent : public Component {
public:
    GameData::Challenge* chosenChallenge = nullptr; // the profile's record
    float actualTime = 0;                           // seconds left

    static bool CheckIfChallengeActiveAndUnlocked(); // challenges count in this room

    virtual void ChallengeFailed() { Remove(); }
    void Remove(); // from the hero's list, and altogether
};

// A marked enemy has to die by a melee weapon, in time.
class ContractKillChallengeComponent : public ChallengeComponent {
public:
    bool extendedTime = false; // melee kills on the way add some
};
