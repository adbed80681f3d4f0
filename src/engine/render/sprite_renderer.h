#pragma once
#include "engine/render/painter.h"

class SpriteRenderer final : public Drawable {
public:
    Asset<Sprite> sprite;
    Color color;
    Asset<Material> material; // shared; none is "Sprites-Default"
    Color materialColor;      // multiplied with the material's own, for this renderer alone
    Vec2 size;                // repeats the picture over this area, in world units; (0, 0): once, in its own size
    FIELDS(sprite, color, material, materialColor, size)

    // The material's name, "Sprites-Default" when none is set.
    const std::string& MaterialName() const;
    Rect Bounds() const; // in the world

    void Draw(Painter& painter) override;
};
