#pragma once
#include "engine/render/painter.h"

class SpriteRenderer final : public Drawable {
public:
    Asset<Sprite> sprite;
    Color color;
    Asset<Material> material; // shared; none is "Sprites-Default"
    Vec2 size;                // repeats the picture over this area, in world units; (0, 0): once, in its own size
    FIELDS(sprite, color, material, size)

    // The material's name, "Sprites-Default" when none is set.
    const std::string& MaterialName() const;
    // This renderer's own copy, made on first use: what is set there changes nobody else.
    const Material& OwnMaterial();
    Rect Bounds() const; // in the world

    void Draw(Painter& painter) override;
};
