#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// The direction that an enemy faces. Flip mirrors the sprites, so `facingRight` must match how the enemy is placed in
// the room.
class FlippableObject : public Component {
public:
    bool facingRight = false;
    FIELDS(facingRight)
    Ref<SceneObject> playerCenterPoint; // of the hero it last turned to

    float GetDirectionSign() const { return facingRight ? 1 : -1; }
    void SetFacingRight(bool value) {
        if (facingRight != value) Flip();
    }
    void Flip();
    void FlipToPlayer(const Ref<PlatformerCharacter2D>& player);
    bool isFlippedToPlayer() const; // true when it faces the hero it last turned to

    void Start() override;

private:
    bool IsPlayerOnTheRight() const { return playerCenterPoint->Position().x > Position().x; }
};
