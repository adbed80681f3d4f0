#pragma once
#include "engine/objects/component.h"

// Which way an enemy faces. The pictures are mirrored, so this must be how it stands in the room at first.
class FlippableObject : public Component {
public:
    bool facingRight = false;
    FIELDS(facingRight)

    float GetDirectionSign() const { return facingRight ? 1 : -1; }
    void SetFacingRight(bool value) {
        if (facingRight != value) Flip();
    }
    void Flip();
};
