#pragma once
#include "engine/objects/component.h"

class SpriteRenderer;

// The flash of an explosion, from the pool: it leaps up, and shrinks while it fades.
class ExplosionLight : public Component {
public:
    float timeToFade = 0.7f; // seconds
    Ref<SpriteRenderer> spriteRenderer;
    float radius = 10; // of the explosion
    FIELDS(timeToFade, spriteRenderer, radius)

    Color lightColor, defaultLightColor; // the second is that of its picture

    void Explode(); // restarts the flash

    void Created() override;
    void Enabled() override { lightColor = defaultLightColor; }
    void Update() override;

private:
    void SetSizeAndColor();

    float lifeTime = 0;
};
