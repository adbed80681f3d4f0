#include "npcs/votes/vote_ui.h"

#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/settings/game_options.h"
#include "engine/input/input.h"
#include "engine/time.h"
#include "engine/ui/text.h"
#include "npcs/windows/confirm_prompt.h"
#include "ui/widgets/ui_buttons.h"

namespace {
constexpr int kLongestVote = 600; // seconds
constexpr Key kVoteKeys[] = {Key::Digit1, Key::Digit2, Key::Digit3};
}

void VoteUI::Enabled() {
    InteractableItemUI::Enabled();
    voteActive = gotResult = false;
    votingTimerText->text = std::to_string(GameOptions::FindInstance()->communityVotingDuration);
    EnableVotingProgressObjects(false);
    if (TorvexMultiplayer::IsHost()) ShowConfirmPrompt(*this, "StartVote", [this] { StartCommunityVoting(); });
}

void VoteUI::EnableVotingProgressObjects(bool active) const {
    votingTimer->SetActive(active);
    tutorial->SetActive(active && TorvexMultiplayer::IsHost());
}

void VoteUI::StartCommunityVoting() {
    if (voteActive || gotResult || IsClosing() || TorvexMultiplayer::IsClient()) return;
    const int seconds = GameOptions::FindInstance()->communityVotingDuration;
    InteractableItemUIActionMessage::Send(kVoteStartAction, std::to_string(seconds));
    BeginVote(seconds);
}

void VoteUI::BeginVote(int seconds) {
    clientTimer = float(seconds);
    voteActive = true;
    votes_ = {};
    EnableVotingProgressObjects(true);
    buttons->DeactivateAllButtons();
}

void VoteUI::CountVote(int option) {
    if (voteActive) ++votes_.at(size_t(option));
}

void VoteUI::Update() {
    if (voteActive) return RunVote();
    if (gotResult || IsClosing()) return;
    InteractableItemUI::Update();
    if (Input::Player(0).WasPressed("Submit") || Input::Player(1).WasPressed("Submit")) StartCommunityVoting();
}

void VoteUI::RunVote() {
    for (int option = 0; option < kOptions; ++option)
        if (Input::WasPressed(kVoteKeys[option])) CountVote(option);
    clientTimer = std::max(0.f, clientTimer - Time::UnscaledDelta());
    votingTimerText->text = std::to_string(int(std::ceil(clientTimer)));
    if (clientTimer > 0 || TorvexMultiplayer::IsClient()) return;
    const auto winner = std::ranges::max_element(votes_);
    OnVotingGiveChosenItem({}, *winner > 0 ? std::to_string(winner - votes_.begin() + 1) : "");
}

// Ends the vote, and lets the window carry out what was chosen. The client is told, so that it does the same.
void VoteUI::OnVotingGiveChosenItem(std::string_view /*eventname*/, std::string_view result) {
    if (IsClosing() || gotResult) return;
    gotResult = true;
    voteActive = false;
    EnableVotingProgressObjects(false);
    buttons->DeactivateAllButtons();

    const bool hasNobodyVoted = result.empty();
    const int option = hasNobodyVoted ? 0 : GetVotingIntResultFromString(result);
    if (TorvexMultiplayer::IsHost()) {
        const std::string hostsResult = std::to_string(option + 1); // counted from 1, like `result`
        InteractableItemUIActionMessage::Send(kVoteResultAction, hostsResult);
    }
    ApplyVote(option);
}

void VoteUI::RemoteActionTaken(int actionIndex, const std::string& json) {
    InteractableItemUI::RemoteActionTaken(actionIndex, json);
    if (TorvexMultiplayer::IsHost()) return;
    if (actionIndex == kVoteStartAction) BeginVote(ParseIndex(json, kLongestVote).value_or(0));
    if (actionIndex == kVoteResultAction) OnVotingGiveChosenItem({}, json);
}
COMPONENT(VoteUI)
