#pragma once
#include "npcs/interactable_item_ui.h"

class Label;

// Base of the windows in which an audience chooses one of three things. The vote runs on the host. No streaming service
// is asked: the keys 1 to 3 and CountVote stand in for it. Back works only until the vote has begun.
class VoteUI : public InteractableItemUI {
public:
    static constexpr int kOptions = 3;
    Ref<Label> votingTimerText, instructionsText;
    Ref<SceneObject> votingTimer, tutorial; // shown during the vote, the second on the host only
    FIELDS(votingTimerText, instructionsText, votingTimer, tutorial)
    OPERATIONS(StartCommunityVoting, CountVote)

    bool voteActive = false;
    bool gotResult = false;
    float clientTimer = 0; // real seconds left, on either device

    void StartCommunityVoting();
    void CountVote(int option); // from 0
    void EnableVotingProgressObjects(bool active) const;
    // `result` is "1" to "3". An empty one stands for the first option, any other for one by chance.
    void OnVotingGiveChosenItem(std::string_view eventname, std::string_view result);

    void RemoteActionTaken(int actionIndex, const std::string& json) override;
    void UpdateSwapButton(int) override {}
    void Enabled() override;
    void Update() override;

protected:
    virtual void ApplyVote(int /*option*/) {} // from 0, the same on both devices

private:
    void BeginVote(int seconds);
    void RunVote();
    int MostVoted() const;
    void FinishVote(int option);

    std::array<int, kOptions> votes_{};
};
