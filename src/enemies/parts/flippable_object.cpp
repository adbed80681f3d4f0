/*
 * Turns an enemy round by negating its x scale, and judges its facing against one remembered hero.
 */
#include "enemies/parts/flippable_object.h"

#include "engine/scenes/scene.h"
#include "hero/platformer_character_2d.h"

void FlippableObject::Start() {
    if (Ref<SceneObject> hero = FindWithTag("Player")) playerCenterPoint = hero->FindChild("Player_CenterPoint");
}

void FlippableObject::Flip() {
    facingRight = !facingRight;
    Vec3 scale = Object().LocalScale();
    Object().SetLocalScale({-scale.x, scale.y, scale.z});
}

void FlippableObject::FlipToPlayer(const Ref<PlatformerCharacter2D>& player) {
    // Must come first, as IsPlayerOnTheRight compares with this point.
    playerCenterPoint = player->playerCenter;
    SetFacingRight(IsPlayerOnTheRight());
}

bool FlippableObject::isFlippedToPlayer() const {
    // The null test guards IsPlayerOnTheRight, so without a point the answer is false.
    return playerCenterPoint && facingRight == IsPlayerOnTheRight();
}
COMPONENT(FlippableObject)
