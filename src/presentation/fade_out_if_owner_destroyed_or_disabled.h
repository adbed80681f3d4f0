#pragma once
#include "engine/objects/component.h"

class SpriteRenderer;

// On a light or another picture that follows somebody: it fades when that one is gone, and goes back to its pool.
class FadeOutIfOwnerDestroyedOrDisabled : public Component {
public:
    Ref<SceneObject> owner; // whoever takes the picture from the pool sets it each time
    float fadeTime = 0;
    Ref<SpriteRenderer> spriteRenderer;
    Color initialColor{0, 0, 0, 0};
    AUTHORED(owner, spriteRenderer)

    void Update() override;

private:
    void End();
};
