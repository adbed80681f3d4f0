#include "npcs/challenges/package_challenge.h"

#include "common/current.h"
#include "engine/ui/selectable.h"
#include "hero/platformer_character_2d.h"
#include "progression/challenge_life.h"
#include "ui/hud/challenge_views.h"
#include "world/props/level_settings.h"
#include "world/world.h"

// The room says which challenge is offered.
void PackageChallenge::Start() {
    InteractableItem::Start();
    if (!levelSettings) return;
    chosenChallengeType = levelSettings->challenge;
    chosenChallenge = &GameData::FindInstance()->challenges.at(Index(chosenChallengeType));
    AskForOwnValue();
}

// This giver may ask for more or less than usual. He writes that into the profile's record of the challenge, from which
// the windows and the challenge itself read it.
void PackageChallenge::AskForOwnValue() const {
    const RelatedChallenge* offer = GetRelatedChallenge();
    const bool hasOwnValue = offer && offer->customChallengeValue != 0;
    if (hasOwnValue) chosenChallenge->requiredValue = offer->customChallengeValue;
}

const PackageChallenge::RelatedChallenge* PackageChallenge::GetRelatedChallenge() const {
    const auto found = std::ranges::find(relatedChallenges, chosenChallengeType, &RelatedChallenge::challenge);
    return found == relatedChallenges.end() ? nullptr : &*found;
}

// Offers another challenge, and asks for so much. The world remembers it, so that the next page offers another one.
void PackageChallenge::SetChosenChallenge(GameData::ChallengeType challenge, int requiredValue) {
    chosenChallengeType = challenge;
    World::FindInstance()->lastChosenPageChallengeType = challenge;
    chosenChallenge = &GameData::FindInstance()->challenges.at(Index(challenge));
    chosenChallenge->requiredValue = requiredValue;
}

// Called when a hero has accepted. His progress is shown from now on.
void PackageChallenge::StartChallenge() {
    if (started) return;
    started = true;
    ChallengeLife::Begin(*chosenChallenge, *player);
    inGameProgresUi = Hud()->StartChallengeUI(*chosenChallenge);
}
COMPONENT(PackageChallenge)

void ChallengeUI::Created() {
    contextButtons = buttonsParentTransform->GetComponentsInChildren<Button>();
}

void ChallengeUI::Update() {
    for (const Ref<Button>& button : contextButtons) button->interactable = IsOurs();
    InteractableItemUI::Update();
}
COMPONENT(ChallengeUI)
