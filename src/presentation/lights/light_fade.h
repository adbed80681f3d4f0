#pragma once
#include "engine/objects/component.h"

// Dims the Light2D beside it and then switches the object off: the flash of a blow. Each use begins bright.
class LightFade : public Component {
public:
    float fadeTime = 0.3f; // seconds
    FIELDS(fadeTime)

    float timeSinceHit = 0;

    void Enabled() override { timeSinceHit = 0; }
    void Update() override;
};
