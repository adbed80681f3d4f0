/*
 * Stores a hero's head scale and applies it to the parent of the head's animator.
 */
#include "ui/customize_hero_ui.h"

#include "core/session_data.h"
#include "engine/animation/animator.h"
#include "hero/platformer_character_2d.h"

void CustomizeHeroUI::SetPlayerHeadScale(int playerIndex, float value) {
    const Ref<SessionData> session = SessionData::FindInstance();
    // The cast turns -1 into a huge number, so one comparison rejects negative indices too.
    if (!session || size_t(playerIndex) >= session->players.size()) return;
    PlatformerCharacter2D& hero = *session->players[size_t(playerIndex)];
    hero.headScale = value;
    if (hero.headAnimator) hero.headAnimator->Object().Parent()->SetLocalScale({value, value, 0});
}

COMPONENT(CustomizeHeroUI)
COMPONENT(YourOwnHeadBtn)
