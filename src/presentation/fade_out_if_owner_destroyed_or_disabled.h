#pragma once
#include "engine/objects/component.h"

class SpriteRenderer;

// Fades out a pooled light or sprite when its owner is destroyed or disabled, and returns it to the pool.
class FadeOutIfOwnerDestroyedOrDisabled : public Component {
public:
    Ref<SceneObject> owner; // set it each time the object is taken from the pool
    float fadeTime = 0;
    Ref<SpriteRenderer> spriteRenderer;
    Color initialColor{0, 0, 0, 0};
    AUTHORED(owner, spriteRenderer)

    void BelongTo(const Ref<SceneObject>& newOwner);

    void Update() override;

private:
    void End();
};
