#pragma once
#include "core/game_data.h"
#include "npcs/interactable_item.h"
#include "npcs/interactable_item_ui.h"

class Button;
class Label;

// The reward of a completed challenge. The hero carries it until it is opened.
// TODO: opening the reward.
class ChallengeReward : public InteractableItem {
public:
    bool unlocked = false, gold = false, gotUi = false, legandaryReward = false;
    bool ink = false;
    int goldReward = 0, inkReward = 0;
    GameData::Challenge* challenge = nullptr; // the profile's record
    bool instaCollect = false;                // the gold needn't be picked up

    // The reward of a secret room is chosen there and drops when the heroes are back.
    CLASS_ENUM(SecretRewardToDropType, Gold, Health, Ink)
    Ref<Package> secretPackage;
    bool secretEnd = false; // the choice is made
    SecretRewardToDropType secretRewardToDropType = SecretRewardToDropType::Gold;
    int healthReward = 0;

    void OpenReward();

    void Start() override {}
    void Started() override {}
    void Update() override;
};

// Gold or health.
// TODO: the rewards of challenges; so far it serves secret rooms.
class ChallengeRewardUI : public InteractableItemUI {
public:
    static constexpr int kGoldAction = 19, kHealthAction = 20;

    Ref<Label> goldValueText, healthValueText;
    Ref<Button> goldButton, healthButton;
    FIELDS(goldValueText, healthValueText, goldButton, healthButton)
    OPERATIONS(DropGold, DropHealth)

    Ref<ChallengeReward> challengeReward;

    void DropGold() { Choose(ChallengeReward::SecretRewardToDropType::Gold, kGoldAction); }
    void DropHealth() { Choose(ChallengeReward::SecretRewardToDropType::Health, kHealthAction); }

    void RemoteActionTaken(int actionIndex, const std::string& json) override;
    void DoDefaultTestAction() override { DropGold(); }
    void Enabled() override;
    void Update() override;

private:
    void Choose(ChallengeReward::SecretRewardToDropType type, int action);
};
