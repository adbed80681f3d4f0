#include "progression/challenge_component.h"

#include "common/current.h"
#include "engine/time.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "progression/challenge_life.h"
#include "ui/hud/challenge_views.h"
#include "ui/hud/in_game_ui.h"
#include "world/world.h"

// Says whether the current room is an ordinary one. In all others the challenges rest: their time stands still, and no
// kill adds to it.
bool ChallengeComponent::CheckIfChallengeActiveAndUnlocked() {
    const World& world = *World::FindInstance();
    const std::shared_ptr<Level>& room = world.currentLevel;
    if (!room) return false;
    const bool isSketchTrap = room->isSketchTrapLevel && world.isSketchbook;
    return !room->isSecretLevel && !room->isStoryLevel && !room->HasBoss() && !isSketchTrap &&
           room->hasNPC != NPCType::ChaosPackageMonster;
}

void ChallengeComponent::Start() {
    const World& world = *World::FindInstance();
    if (!overwrittenFromSave) startingWorldSubIdx = world.worldSubIndex;
    startingWorldIdx = world.worldIndex;
    platformerCharacter2D = GetComponent<PlatformerCharacter2D>();
    platformerCharacter2D->challengeComponents.push_back(*this);
    challengedPlayerIdx = platformerCharacter2D->playerIndex;
}

void ChallengeComponent::Update() {
    if (const Ref<InGameUI> hud = Hud()) inGameProgresUi = hud->StartChallengeUI(*chosenChallenge); // once one is free
    const World& world = *World::FindInstance();
    const bool hasPageTurned = startingWorldSubIdx != world.worldSubIndex || startingWorldIdx != world.worldIndex;
    if (isPageChallenge && hasPageTurned) ChallengeFailed();
}

void ChallengeComponent::ChallengeFailed() {
    if (toBeRemoved) return; // it has failed before
    toBeRemoved = true;
    ChallengeLife::Lose(*this);
}

void ChallengeComponent::Remove() {
    if (Ref<PlatformerCharacter2D> hero = GetComponent<PlatformerCharacter2D>())
        std::erase(hero->challengeComponents, Ref<ChallengeComponent>(this));
    DestroyComponent(*this);
}
COMPONENT(ChallengeComponent)

void TimedChallengeComponent::Start() {
    ChallengeComponent::Start();
    if (!overwrittenFromSave) initialTime = actualTime = chosenChallenge->challengeTime;
}

void TimedChallengeComponent::Update() {
    ChallengeComponent::Update();
    if (isNotTimed || toBeRemoved) return;
    if (CheckIfChallengeActiveAndUnlocked()) actualTime -= Time::Delta();
    if (inGameProgresUi) {
        inGameProgresUi->externalProgressSource = true;
        ShowProgress(*inGameProgresUi);
    }
    if (actualTime <= 0) ChallengeFailed();
}

void TimedChallengeComponent::ShowProgress(ChallengeProgresUi& slot) const {
    slot.ShowCount(*chosenChallenge);
    slot.alternativeProgressText->Object().SetActive(true);
    slot.ShowTime(*slot.alternativeProgressText, actualTime, initialTime);
}
COMPONENT(TimedChallengeComponent)

void PageTimedChallengeComponent::ShowProgress(ChallengeProgresUi& slot) const {
    slot.ShowTime(*slot.progressText, actualTime, initialTime);
}
COMPONENT(PageTimedChallengeComponent)
