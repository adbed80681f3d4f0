#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// Which way an enemy faces. The pictures are mirrored, so this must be how it stands in the room at first.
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
    bool isFlippedToPlayer() const; // only then can it aim at that hero

    void Start() override;

private:
    bool IsPlayerOnTheRight() const { return playerCenterPoint->Position().x > Position().x; }
};
