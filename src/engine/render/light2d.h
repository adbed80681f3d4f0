#pragma once
#include "engine/render/painter.h"

// A round light that fades toward its rim. Put it on a layer that only the light camera draws: lit materials take the
// picture of that camera as "_LightTexture".
class Light2D final : public Drawable {
public:
    float radius = 5;
    Color color; // alpha is the strength
    FIELDS(radius, color)

    void Draw(Painter& painter) override;
};
