#pragma once
#include "coop/messages/multiplayer_message.h"
#include "core/profile/game_data.h"

class InteractableItem;

// Messages about packages, shops, rewards, their windows, and challenges. Items are identified by their position.

// A window opens for one hero, and covers the view of the other one's player, too. So that hero is safe for a moment.
void ProtectOtherHero(int playerIndex);

struct InteractableItemUsedMessage : Message<InteractableItemUsedMessage> {
    int userPlayerIndex = 0;
    Vec2 interactableItemPosition;
    std::string jsonContent; // empty in a client's request
    bool isPackageChallengeReward = false, isFlawless = false;
    FIELDS(userPlayerIndex, interactableItemPosition, jsonContent, isPackageChallengeReward, isFlawless)
    static void Send(int playerIndex, InteractableItem& item);
    void Process() override;
};
struct InteractableItemContentsMessage : Message<InteractableItemContentsMessage> {
    std::string json;
    FIELDS(json)
    static void Send(const std::string& contents) { SendValues(contents); }
};
struct InteractableItemUIActionMessage : Message<InteractableItemUIActionMessage> {
    int actionIndex = 0; // each window gives it its own meaning
    std::string json;
    FIELDS(actionIndex, json)
    static void Send(int action, const std::string& argument) { SendValues(action, argument); }
    void Process() override;
};
struct UIControlPassedOnMessage : Message<UIControlPassedOnMessage> {
    void Process() override;
};
struct InteractableItemTrapStatusMessage : Message<InteractableItemTrapStatusMessage> {
    bool isSkullTrap = false, isMonsterTrap = false;
    Vec2 interactableItemPosition;
    FIELDS(isSkullTrap, isMonsterTrap, interactableItemPosition)
    static void Send(const InteractableItem& item);
    void Process() override;
};
struct EnableMonsterTrapMessage : Message<EnableMonsterTrapMessage> {
    int userPlayerIndex = 0;
    Vec2 interactableItemPosition;
    FIELDS(userPlayerIndex, interactableItemPosition)
    static void Send(int playerIndex, const InteractableItem& item);
    void Process() override;
};
struct EnableSkullTrapMessage : Message<EnableSkullTrapMessage> {
    int userPlayerIndex = 0, numberOfSkulls = 0;
    Vec2 interactableItemPosition;
    FIELDS(userPlayerIndex, numberOfSkulls, interactableItemPosition)
    static void Send(int playerIndex, const InteractableItem& item, int skullsNumber);
    void Process() override;
};
struct RewardOpenMessage : Message<RewardOpenMessage> {
    int playerIndex = 0, rewardOnListIdx = 0; // among the run's rewards, not counting outcomes that have none
    std::string amounts;                      // that the host has rolled for it
    FIELDS(playerIndex, rewardOnListIdx, amounts)
    static void Send(int userPlayerIndex, int rewardIndex, const std::string& amounts) {
        SendValues(userPlayerIndex, rewardIndex, amounts);
    }
    void Process() override;
};
struct ForceBlueprintCollectorMessage : Message<ForceBlueprintCollectorMessage> {
    void Process() override;
};

struct UIActionMessage : Message<UIActionMessage> {
    int actionIndex = 0;
    FIELDS(actionIndex)
    static void Send(int action) { SendValues(action); }
    void Process() override;
};
struct EventUISubmitMessage : Message<EventUISubmitMessage> {
    void Process() override;
};
struct PageStatsBoxMessage : Message<PageStatsBoxMessage> {
    std::string value1, value2, value3, value4;
    Vec3 color1, color2, color3, color4; // red, green, blue
    bool bestCombo = false;
    FIELDS(value1, value2, value3, value4, color1, color2, color3, color4, bestCombo)
    static void Send(const class PageStatsBox& pageStatsBox);
    void Process() override;
};

struct PlayerStatsMessage : Message<PlayerStatsMessage> { // how far the run's heroes are with a challenge
    int challengeIdx = 0, count = 0;
    FIELDS(challengeIdx, count)
    static void Send(const GameData::Challenge& challenge, int reached);
    void Process() override;
};
struct HeroStatsChallengeMessage : Message<HeroStatsChallengeMessage> { // a hero has won or lost his challenge
    bool success = false;
    int challengeIdx = 0, playerIndex = 0;
    FIELDS(success, challengeIdx, playerIndex)
    static void Send(bool wasMet, const GameData::Challenge& challenge, int player);
    void Process() override;
};
struct MarkNinjaContractTargetMessage : Message<MarkNinjaContractTargetMessage> {
    int objectID = 0;
    FIELDS(objectID)
    static void Send(const class DamageableObjectEnemy& enemy);
    void Process() override;
    int Awaits() const override { return objectID; }
};
struct ContractTimeMessage : Message<ContractTimeMessage> { // a kill has given the hero's contract more time
    int playerIndex = 0;
    float actualTime = 0; // seconds left
    FIELDS(playerIndex, actualTime)
    static void Send(int player, float secondsLeft) { SendValues(player, secondsLeft); }
    void Process() override;
};
struct SpeedChallengeNextMessage : Message<SpeedChallengeNextMessage> {
    void Process() override;
};
struct SpeedChallengeEndMessage : Message<SpeedChallengeEndMessage> {
    bool success = false;
    int attempts = 0;
    FIELDS(success, attempts)
    static void Send(bool wasMet, int numAttempts) { SendValues(wasMet, numAttempts); }
    void Process() override;
};
struct ComboChallengeMessage : Message<ComboChallengeMessage> {
    bool success = false;
    FIELDS(success)
    static void Send(bool wasMet) { SendValues(wasMet); }
    void Process() override;
};
struct StreamChallengeFinishMessage : Message<StreamChallengeFinishMessage> {
    void Process() override;
};
