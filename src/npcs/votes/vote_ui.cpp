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

// Called when the window opens. The audience votes once the host's player starts that.
void VoteUI::Enabled() {
    InteractableItemUI::Enabled();
    voteActive = false;
    gotResult = false;
    votingTimerText->text = std::to_string(GameOptions::FindInstance()->communityVotingDuration);
    EnableVotingProgressObjects(false);
    if (TorvexMultiplayer::IsHost()) ShowConfirmPrompt(*this, "StartVote", [this] { StartCommunityVoting(); });
}

void VoteUI::EnableVotingProgressObjects(bool active) const {
    votingTimer->SetActive(active);
    tutorial->SetActive(active && TorvexMultiplayer::IsHost());
}

// Starts the vote on both devices. There is only one for each window.
void VoteUI::StartCommunityVoting() {
    const bool hadVote = voteActive || gotResult;
    if (hadVote || IsClosing() || TorvexMultiplayer::IsClient()) return;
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

// Called in each frame. Until there is a vote, either player at the host's device can start it.
void VoteUI::Update() {
    if (voteActive) return RunVote();
    if (gotResult || IsClosing()) return;
    InteractableItemUI::Update();
    const bool isStartPressed = Input::Player(0).WasPressed("Submit") || Input::Player(1).WasPressed("Submit");
    if (isStartPressed) StartCommunityVoting();
}

// Called in each frame of the vote. The host ends it when the time is up, and the client waits for the host's word.
void VoteUI::RunVote() {
    for (int option = 0; option < kOptions; ++option)
        if (Input::WasPressed(kVoteKeys[option])) CountVote(option);
    clientTimer = std::max(0.f, clientTimer - Time::UnscaledDelta());
    votingTimerText->text = std::to_string(int(std::ceil(clientTimer)));
    const bool isTimeUp = clientTimer <= 0;
    if (isTimeUp && TorvexMultiplayer::IsHost()) FinishVote(MostVoted());
}

// Of equal options, the first wins. So it does when nobody has voted.
int VoteUI::MostVoted() const {
    return int(std::ranges::max_element(votes_) - votes_.begin());
}

// Lets the window carry out what was chosen. The host tells the client, which does the same.
void VoteUI::FinishVote(int option) {
    if (IsClosing() || gotResult) return;
    gotResult = true;
    voteActive = false;
    EnableVotingProgressObjects(false);
    buttons->DeactivateAllButtons();
    if (TorvexMultiplayer::IsHost())
        InteractableItemUIActionMessage::Send(kVoteResultAction, std::to_string(option + 1)); // as "1" to "3"
    ApplyVote(option);
}

// Called when somebody else has counted the votes: the host for its client, or a streaming service, which also names
// its event. The result is "1" to "3".
void VoteUI::OnVotingGiveChosenItem(std::string_view /*eventname*/, std::string_view result) {
    const bool hasNobodyVoted = result.empty();
    FinishVote(hasNobodyVoted ? 0 : GetVotingIntResultFromString(result));
}

// The client follows the host's vote: the time runs here, too, but the host says when it is over and what has won.
void VoteUI::RemoteActionTaken(int actionIndex, const std::string& json) {
    InteractableItemUI::RemoteActionTaken(actionIndex, json);
    if (TorvexMultiplayer::IsHost()) return;
    if (actionIndex == kVoteStartAction) {
        const int seconds = ParseIndex(json, kLongestVote).value_or(0);
        BeginVote(seconds);
    }
    if (actionIndex == kVoteResultAction) {
        constexpr std::string_view kNoEvent; // only a streaming service names one
        OnVotingGiveChosenItem(kNoEvent, json);
    }
}
COMPONENT(VoteUI)
