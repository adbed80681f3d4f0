#pragma once
#include "core/game_data.h"
#include "npcs/interactable_item.h"

// The reward of a completed challenge. The hero carries it until it is opened.
// TODO: opening the reward.
class ChallengeReward : public InteractableItem {
public:
    bool unlocked = false, gold = false, gotUi = false, legandaryReward = false;
    bool ink = false;
    int goldReward = 0, inkReward = 0;
    GameData::Challenge* challenge = nullptr; // the profile's record
    bool instaCollect = false;                // the gold needn't be picked up

    void OpenReward();
};
