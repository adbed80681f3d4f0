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
    const World& world = *World::FindInstance();
    // A stored challenge keeps the page on which it began. The book is always this one.
    const bool isStored = overwrittenFromSave;
    if (!isStored) startingWorldSubIdx = world.worldSubIndex;
    startingWorldIdx = world.worldIndex;
    platformerCharacter2D = GetComponent<PlatformerCharacter2D>();
    platformerCharacter2D->challengeComponents.push_back(*this);
    challengedPlayerIdx = platformerCharacter2D->playerIndex;
}

// Shows the challenge on the HUD. One that was only for a page is lost when the page is turned.
void ChallengeComponent::Update() {
    // While other challenges take all places of the HUD, this one waits for a free one. Then it gets the same each
    // time.
    if (const Ref<InGameUI> hud = Hud()) inGameProgresUi = hud->StartChallengeUI(*chosenChallenge);
    const World& world = *World::FindInstance();
    const bool hasPageTurned = startingWorldSubIdx != world.worldSubIndex || startingWorldIdx != world.worldIndex;
    if (isPageChallenge && hasPageTurned) ChallengeFailed();
}

void ChallengeComponent::ChallengeFailed() {
    const bool hasFailedBefore = toBeRemoved;
    if (hasFailedBefore) return;
    toBeRemoved = true;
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

// Counts the time down, shows it, and loses the challenge when it is over. Some challenges of this class have no time
// limit.
void TimedChallengeComponent::Update() {
    ChallengeComponent::Update();
    const bool isLost = toBeRemoved; // just now with the page, or earlier and the host has yet to say so
    const bool hasTimeLimit = !isNotTimed;
    if (isLost || !hasTimeLimit) return;
    if (CheckIfChallengeActiveAndUnlocked()) actualTime -= Time::Delta();
    if (inGameProgresUi) {
        inGameProgresUi->externalProgressSource = true; // or it would write the count over the time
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
