#include "engine/render/light2d.h"

COMPONENT(Light2D)

namespace {
constexpr int kSize = 64;

// White in the middle, nothing at the rim.
Texture& Glow() {
    static Ref<Texture> glow;
    if (!glow) {
        std::vector<uint8_t> pixels;
        for (int y = 0; y < kSize; ++y)
            for (int x = 0; x < kSize; ++x) {
                Vec2 fromMiddle{float(x) + 0.5f - kSize / 2, float(y) + 0.5f - kSize / 2};
                float light = std::max(0.f, 1 - fromMiddle.Length() / (kSize / 2 - 1));
                pixels.insert(pixels.end(), 4, uint8_t(Round(light * light * (3 - 2 * light) * 255)));
            }
        glow = Texture::Make(kSize, kSize, pixels);
    }
    return *glow;
}
}

void Light2D::Draw(Painter& painter) {
    static const Material* const additive = Material::Find("Sprites-Additive");
    Vec3 at = Object().Position();
    painter.Use(&Glow(), additive);
    painter.Quad({at.x - radius, at.y - radius, radius * 2, radius * 2}, color, {0, 0, 1, 1}, at.z);
}
