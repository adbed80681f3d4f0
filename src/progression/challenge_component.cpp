#include "progression/challenge_component.h"

#include "common/current.h"
#include "common/types/damage_info.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "engine/time.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "progression/challenge_reward.h"
#include "ui/hud/challenge_views.h"
#include "ui/hud/in_game_ui.h"
#include "world/world.h"

bool ChallengeComponent::CheckIfChallengeActiveAndUnlocked() {
    const World& world = *World::FindInstance();
    const std::shared_ptr<Level>& room = world.currentLevel;
    return room && !room->isSecretLevel && !room->isStoryLevel && !room->HasBoss() &&
           !(room->isSketchTrapLevel && world.isSketchbook) && room->hasNPC != NPCType::ChaosPackageMonster;
}

void ChallengeComponent::Start() {
    if (!overwrittenFromSave) {
        HeroStats::CleanStatValue(chosenChallenge->relatedStat);
        startingWorldSubIdx = World::FindInstance()->worldSubIndex;
    }
    if (const Ref<InGameUI> hud = Hud()) inGameProgresUi = hud->StartChallengeUI(*chosenChallenge);
    platformerCharacter2D = GetComponent<PlatformerCharacter2D>();
    platformerCharacter2D->challengeComponents.push_back(*this);
    challengedPlayerIdx = platformerCharacter2D->playerIndex;
}

void ChallengeComponent::Update() {
    if (chosenChallenge->isCompleted) {
        toBeRemoved = true;
        if (chosenChallenge->packageReward)
            GameplayTools::GenerateChallengeRewardPackage(platformerCharacter2D, legandaryReward, chosenChallenge);
        if (dropReward && !reward)
            reward = GameplayTools::GenerateChallengeReward(platformerCharacter2D, legandaryReward, goldReward,
                                                            chosenChallenge);
    } else if (isPageChallenge && startingWorldSubIdx < World::FindInstance()->worldSubIndex) {
        ChallengeFailed();
    }
    if (toBeRemoved) Remove();
}

void ChallengeComponent::ChallengeFailed() {
    if (std::exchange(toBeRemoved, true)) return;
    const Ref<PlatformerCharacter2D> hero = GetComponent<PlatformerCharacter2D>();
    if (TorvexMultiplayer::IsHost()) HeroStatsChallengeMessage::Send(false, *chosenChallenge);
    GameplayTools::RecordFailure(*chosenChallenge, hero);
    if (chosenChallenge->npcType != NPCType::Death) return;
    int& ink = GameData::FindInstance()->ink();
    ink -= int(inkPenaltyPercent * float(ink) / 100);
    DamageInfo cause;
    cause.source = DamageSource::Death;
    hero->PlatformerCharacterKillPlayer(cause);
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
    if (inGameProgresUi) inGameProgresUi->externalProgressSource = true;
}

void TimedChallengeComponent::Update() {
    ChallengeComponent::Update();
    if (isNotTimed || toBeRemoved) return;
    if (CheckIfChallengeActiveAndUnlocked()) actualTime -= Time::Delta();
    if (inGameProgresUi) ShowProgress(*inGameProgresUi);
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

void HeroStatsChallengeMessage::Process() {
    const GameData::Challenge& record = GameData::FindInstance()->challenges.at(size_t(challengeIdx));
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        if (success) HeroStats::CompleteChallenge(challengeIdx, hero);
        for (const Ref<ChallengeComponent>& running : std::vector(hero->challengeComponents))
            if (!success && running && running->chosenChallenge == &record) running->ChallengeFailed();
    }
}
