#pragma once
#include "core/game_data.h"

// Runs one challenge on the hero that took it.
class ChallengeComponent : public Component {
public:
    GameData::Challenge* chosenChallenge = nullptr; // the profile's record

    virtual void ChallengeFailed() { Remove(); }
    void Remove(); // from the hero's list, and altogether
};
