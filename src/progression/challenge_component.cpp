#include "progression/challenge_component.h"

#include "hero/platformer_character_2d.h"

void ChallengeComponent::Remove() {
    if (Ref<PlatformerCharacter2D> hero = GetComponent<PlatformerCharacter2D>())
        std::erase(hero->challengeComponents, Ref<ChallengeComponent>(this));
    DestroyComponent(*this);
}
COMPONENT(ChallengeComponent)
