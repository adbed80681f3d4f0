#include "progression/challenge_component.h"

#include "common/current.h"
#include "engine/time.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "progression/challenge_life.h"
#include "ui/hud/challenge_views.h"
#include "ui/hud/in_game_ui.h"
#include "world/world.h"

namespace {
// A boss, a monster out of a box, or a trap that was sprung.
bool HasFightOfItsOwn(const Level& room) {
    const bool isInTrap = room.isSketchTrapLevel && World::FindInstance()->isSketchbook;
    return room.HasBoss() || room.hasNPC == NPCType::ChaosPackageMonster || isInTrap;
}
}

// Says whether challenges of any kind count in the heroes' room. In special rooms they rest: their time stands still,
// and no kill adds to them.
bool ChallengeComponent::CheckIfChallengeActiveAndUnlocked() {
    const std::shared_ptr<Level>& room = World::FindInstance()->currentLevel;
    if (!room) return false;
    const bool isOutsidePage = room->isSecretLevel || room->isStoryLevel;
    return !isOutsidePage && !HasFightOfItsOwn(*room);
}

// The hero has taken the challenge, or a stored run goes on in which he had it.
void ChallengeComponent::Start() {
    const int page = World::FindInstance()->worldSubIndex, book = World::FindInstance()->worldIndex;
    const bool isStored = overwrittenFromSave; // then it knows on which page he has taken it
    if (!isStored) startingWorldSubIdx = page;
    startingWorldIdx = book; // no stored run goes on in another one
    platformerCharacter2D = GetComponent<PlatformerCharacter2D>();
    platformerCharacter2D->challengeComponents.push_back(*this);
    challengedPlayerIdx = platformerCharacter2D->playerIndex;
}

// Keeps the challenge on the HUD, or waits for a free place there. A challenge for one page is lost when that turns.
void ChallengeComponent::Update() {
    const Ref<InGameUI> hud = Hud();
    if (hud) inGameProgresUi = hud->StartChallengeUI(*chosenChallenge); // the place that it has, or a free one, or none
    if (isPageChallenge && HasPageTurned()) ChallengeFailed();
}

// Says whether the heroes have left the page on which the challenge was taken.
bool ChallengeComponent::HasPageTurned() const {
    const World& world = *World::FindInstance();
    return startingWorldSubIdx != world.worldSubIndex || startingWorldIdx != world.worldIndex;
}

void ChallengeComponent::ChallengeFailed() {
    if (HasFailed()) return;
    toBeRemoved = true;         // from now on it counts as failed
    ChallengeLife::Lose(*this); // which removes it; a client has to wait for the host's word
}

void ChallengeComponent::Remove() {
    if (Ref<PlatformerCharacter2D> hero = GetComponent<PlatformerCharacter2D>())
        std::erase(hero->challengeComponents, Ref<ChallengeComponent>(this));
    DestroyComponent(*this);
}
COMPONENT(ChallengeComponent)

void TimedChallengeComponent::Start() {
    ChallengeComponent::Start();
    const bool isStored = overwrittenFromSave; // with the time that was left
    if (isStored) return;
    initialTime = chosenChallenge->challengeTime;
    actualTime = initialTime;
}

// Counts the time down, and loses the challenge when it is over. Contracts on many enemies have no time limit.
void TimedChallengeComponent::Update() {
    ChallengeComponent::Update(); // it may fail here, because the page has turned
    const bool hasTimeLimit = !isNotTimed;
    if (HasFailed() || !hasTimeLimit) return;
    const bool doesTimeCount = CheckIfChallengeActiveAndUnlocked(); // not in special rooms
    if (doesTimeCount) actualTime -= Time::Delta();
    ShowTimeLeft();
    if (actualTime <= 0) ChallengeFailed();
}

// Writes the time into the challenge's place on the HUD, if it has one.
void TimedChallengeComponent::ShowTimeLeft() const {
    if (!inGameProgresUi) return;
    inGameProgresUi->externalProgressSource = true; // or the place would write the count over the time
    ShowProgress(*inGameProgresUi);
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
