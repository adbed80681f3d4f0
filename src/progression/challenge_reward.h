#pragma once
#include "core/game_data.h"
#include "npcs/interactable_item.h"

// What a completed challenge pays; the hero carries it until it is opened.
class ChallengeReward : public InteractableItem {
public:
    bool unlocked = false, gold = false, gotUi = false, legandaryReward = false;
    int goldReward = 0;
    GameData::Challenge* challenge = nullptr; // the profile's record
    bool instaCollect = false;                // the gold needn't be picked up
};
