#include "npcs/death/death_ui.h"

#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "progression/challenge_life.h"
#include "ui/hud/challenge_views.h"
#include "world/level.h"

// Draws the bargain that Death offers. In a fight with a boss it isn't one that a single hit would end.
int DeathUI::DrawChallenge() const {
    const Level& room = *CurrentRoom();
    const bool hasBoss = room.HasBoss() || room.hasNPC == NPCType::ChaosPackageMonster;
    std::vector<int> fair;
    for (size_t i = 0; i < relatedChallenges.size(); ++i) {
        const GameData::Challenge& challenge =
            GameData::FindInstance()->challenges[Index(relatedChallenges[i].challenge)];
        const bool isHopeless = hasBoss && ChallengeLife::IsLostByHit(challenge);
        if (!isHopeless) fair.push_back(int(i));
    }
    return RandomOf(fair);
}

// Called on both devices when a hero is about to die. Death offers him his life for a challenge, which the device of
// his player draws. The other one shows the last bargain until it is told.
void DeathUI::Open(const Ref<PlatformerCharacter2D>& hero, const DamageInfo& info) {
    lastDamageInfo = info;
    started = false;
    rejectButton->interactable = false;
    ShowFor(hero);
    const int lastBargain = chosenIdx;
    ChooseChallenge(hero->isLocalPlayer ? DrawChallenge() : lastBargain);
    TellPeerOfChoice();
    RefreshDisplayedChallenge();
}

// Decides which bargain Death offers. How much it asks for is written into the profile's record of the challenge, which
// the challenge itself reads later. A bargain that says 0 asks for as much as the record does.
void DeathUI::ChooseChallenge(int relatedChallengeIndex) {
    chosenIdx = relatedChallengeIndex;
    chosenRelatedChallenge = relatedChallenges.at(size_t(relatedChallengeIndex));
    chosenChallenge = &GameData::FindInstance()->challenges.at(Index(chosenRelatedChallenge.challenge));
    const int wantedValue = chosenRelatedChallenge.customChallengeValue;
    if (wantedValue != 0) chosenChallenge->requiredValue = wantedValue;
}

void DeathUI::TellPeerOfChoice() const {
    if (!IsFriendOnline() || !IsOurs()) return;
    Log("Send   value   : ", chosenIdx);
    TellPeer(kChoiceAction, std::to_string(chosenIdx));
}

void DeathUI::ReceiveChoice(const std::string& json) {
    if (!Object().IsActive()) displayedPlayerIndex = TorvexMultiplayer::IsHost() ? 1 : 0; // the peer's hero
    ReceiveAction(kChoiceAction, json);
}

void DeathUI::RefreshDisplayedChallenge() {
    challengeText->text = ChallengeTask(*chosenChallenge);
    penaltyText->text = ChallengeText(*chosenChallenge, ".Penalty", std::to_string(chosenChallenge->requiredValue));
}

void DeathUI::Update() {
    DeathWindow::Update();
    rejectButton->interactable = acceptButton->interactable;
}

// Called when the dying hero's player agrees to the bargain.
void DeathUI::StartChallenge() {
    if (IsClosing() || !IsOurs()) return;
    DoResurrectWithChallenge();
    TellPeer(kAcceptAction);
    ExitUI();
}

// The hero has agreed: he lives again with all his health, and his challenge begins.
void DeathUI::DoResurrectWithChallenge() {
    started = true;
    constexpr int kHealthPoints = 0; // only count without full health
    player->ResurrectPlayer(kHealthPoints, /*fullHp=*/true, /*withBlessings=*/true);
    Ref<ChallengeComponent> running;
    if (chosenRelatedChallenge.challenge == GameData::ChallengeType::DeathChallengeMinuteKills)
        running = ChallengeLife::Begin<TimedChallengeComponent>(*chosenChallenge, *player);
    else
        running = ChallengeLife::Begin(*chosenChallenge, *player);
    running->inkPenaltyPercent = chosenRelatedChallenge.inkPenaltyPercent;
}

void DeathUI::BackButton() {
    if (IsOurs()) ExitUI();
}

// Closes the window when the hero has made Death's bargain, or has refused it. Whoever refuses still has no health, and
// dies of the hit for which the window has opened.
void DeathUI::ExitUI() {
    if (IsClosing()) return;
    InteractableItemUI::ExitUI();
    const bool wasBargainMade = started;
    if (!wasBargainMade) player->CheckIfIsDead(lastDamageInfo);
}

// Does what the other device says about the dying hero: which challenge was drawn for him, and that he has agreed.
void DeathUI::RemoteActionTaken(int actionIndex, const std::string& json) {
    InteractableItemUI::RemoteActionTaken(actionIndex, json);
    if (actionIndex == kAcceptAction && !IsClosing()) {
        DoResurrectWithChallenge();
        ExitUI();
    }
    if (actionIndex == kChoiceAction) {
        const std::optional<int> drawn = ParseIndex(json, int(relatedChallenges.size()));
        if (!drawn) return;
        ChooseChallenge(*drawn);
        RefreshDisplayedChallenge();
    }
}

void DeathUI::DoDefaultTestAction() {
    LogWarning("Death's window has no test action");
}
COMPONENT(DeathUI)
