#pragma once
#include "core/profile/game_data.h"
#include "npcs/interactable_item.h"
#include "npcs/interactable_item_ui.h"
#include "npcs/windows/npc_header.h"

class Button;
class Label;
class LocalizedTextLabel;
class SpawnCollectiblesOnDestroy;

// The reward of a completed challenge. The hero carries it unseen, and opens the newest one with the use button.
class ChallengeReward : public InteractableItem {
public:
    bool unlocked = false, gold = false, gotUi = false, legandaryReward = false;
    bool ink = false; // it pays ink, and there is no choice
    int goldReward = 0, inkReward = 0, healthReward = 0;
    GameData::Challenge* challenge = nullptr;          // the profile's record; none for a secret room
    bool instaCollect = false;                         // the gold needn't be picked up
    Ref<SpawnCollectiblesOnDestroy> spawnCollectibles; // set when the payout begins
    bool alreadyDropped = false;
    bool isTaken = false; // the hero has chosen; the payout may last a moment longer

    // The reward of a secret room is chosen there and drops when the heroes are back.
    CLASS_ENUM(SecretRewardToDropType, Gold, Health, Ink)
    Ref<Package> secretPackage;
    bool secretEnd = false; // the choice is made
    SecretRewardToDropType secretRewardToDropType = SecretRewardToDropType::Gold;

    bool IsPaid() const { return alreadyDropped; }
    bool WasChosenInSecretRoom() const { return secretEnd; }

    void OpenReward(const std::string& amounts = "");
    // Gold and health to choose from. Without a text they are rolled, which only the host does. Its client gets the
    // text.
    void SetAmounts(const std::string& amounts);
    std::string Amounts() const;
    int GetActiveRewardIdx() const; // in the run's list of outcomes, or -1
    void Drop(SecretRewardToDropType type);
    void DropOutsideSecret(); // what was chosen in a secret room
    void DropGold(bool instantCollect);
    void DropHealth();
    void DropInk();
    Routine PackageReward(); // opens a box as soon as the reward's own window is closed

    void ChooseUI() override;
    void PassTo(const Hero& hero) override;
    void BringInkHome(); // the run is over, and ink that was won stays
    void Start() override {}
    void Started() override {}
    void Update() override;
    void Disabled() override;

private:
    void OpenWhenAsked();
    void RemoveFromOutcomes() const;
    void Finish();
    void CloseSecretPackage() const;
    Ref<Package> CreatePausingBox() const;
    SpawnCollectiblesOnDestroy& BeginDrop();
    Ref<class Collectible> DropHeart(SpawnCollectiblesOnDestroy& drops, int health) const;
};

// Offers gold, health or a box; or it hands over ink.
class ChallengeRewardUI : public InteractableItemUI {
public:
    CLASS_ENUM(Reward, Mixed, Ink, Secret)

    std::vector<NpcHeader> npcHeaders;
    Ref<Label> goldValueText, healthValueText, inkValueText, challengeDescription, chooseRewardText;
    Ref<LocalizedTextLabel> titleText;
    Ref<Button> healthButton;
    Ref<SceneObject> mixedRewardBox, inkRewardBox;
    FIELDS(npcHeaders, goldValueText, healthValueText, inkValueText, challengeDescription, chooseRewardText, titleText,
           healthButton, mixedRewardBox, inkRewardBox)
    OPERATIONS(DropGold, DropHealth, DropInk, PackageReward)

    Ref<ChallengeReward> challengeReward;
    Reward reward = Reward::Mixed;
    std::vector<Ref<Button>> rewardsbuttons;

    void DropGold() { Choose(ChallengeReward::SecretRewardToDropType::Gold, kGoldAction); }
    void DropHealth() { Choose(ChallengeReward::SecretRewardToDropType::Health, kHealthAction); }
    void DropInk() { Choose(ChallengeReward::SecretRewardToDropType::Ink, kInkAction); }
    void PackageReward();

    void RemoteActionTaken(int actionIndex, const std::string& json) override;
    void DoDefaultTestAction() override { reward == Reward::Ink ? DropInk() : DropGold(); }
    void Created() override;
    void Enabled() override;
    void Update() override;

private:
    void ShowAmounts() const;
    void ShowOrigin() const;
    void ShowGiver(NPCType giver, const std::string& titleKey, const std::string& task) const;
    void RefreshButtons() const;
    bool IsOnOffer(int action) const;
    void CloseWithChoice(int action);
    void Choose(ChallengeReward::SecretRewardToDropType type, int action);
};
