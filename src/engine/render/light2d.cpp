#include "engine/render/light2d.h"

COMPONENT(Light2D)

namespace {
constexpr int kSize = 64;

// White in the middle, nothing at the rim.
std::vector<uint8_t> PaintGlow() {
    std::vector<uint8_t> pixels;
    constexpr float kMiddle = kSize / 2;
    for (int y = 0; y < kSize; ++y)
        for (int x = 0; x < kSize; ++x) {
            const Vec2 fromMiddle{float(x) + 0.5f - kMiddle, float(y) + 0.5f - kMiddle};
            const float closeness = std::max(0.f, 1 - fromMiddle.Length() / (kMiddle - 1));
            const float light = closeness * closeness * (3 - 2 * closeness); // fades without an edge at both ends
            pixels.insert(pixels.end(), 4, uint8_t(Round(light * 255)));
        }
    return pixels;
}

Texture& Glow() {
    static Ref<Texture> glow;
    if (!glow) glow = Texture::Make(kSize, kSize, PaintGlow()); // also after the renderer was started again
    return *glow;
}
}

void Light2D::Draw(Painter& painter) {
    static const Material* const additive = Material::Find("Sprites-Additive");
    Vec3 at = Object().Position();
    painter.Use(&Glow(), additive);
    painter.Quad({at.x - radius, at.y - radius, radius * 2, radius * 2}, color, {0, 0, 1, 1}, at.z);
}
