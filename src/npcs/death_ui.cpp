/*
 * Stores the hero and the blow before activating the window, then draws a random challenge only
 * for a local hero.
 */
#include "npcs/death_ui.h"

#include "engine/random.h"
#include "hero/platformer_character_2d.h"

void DeathUI::Open(const Ref<PlatformerCharacter2D>& hero, const DamageInfo& info) {
    player = hero;
    lastDamageInfo = info;
    Object().SetActive(true);
    if (hero->isLocalPlayer) ChooseChallenge(Random(0, int(relatedChallenges.size())));
}
COMPONENT(DeathUI)
