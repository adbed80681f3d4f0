#include "progression/challenge_component.h"

#include "hero/platformer_character_2d.h"
#include "world/world.h"

bool ChallengeComponent::CheckIfChallengeActiveAndUnlocked() {
    const World& world = *World::FindInstance();
    const std::shared_ptr<Level>& room = world.currentLevel;
    return room && !room->isSecretLevel && !room->isStoryLevel && !room->HasBoss() &&
           !(room->isSketchTrapLevel && world.isSketchbook) && room->hasNPC != NPCType::ChaosPackageMonster;
}

void ChallengeComponent::Remove() {
    if (Ref<PlatformerCharacter2D> hero = GetComponent<PlatformerCharacter2D>())
        std::erase(hero->challengeComponents, Ref<ChallengeComponent>(this));
    DestroyComponent(*this);
}
COMPONENT(ChallengeComponent)
COMPONENT(ContractKillChallengeComponent)
