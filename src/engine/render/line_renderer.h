#pragma once
#include "engine/render/painter.h"

// A band through some points.
class LineRenderer final : public Drawable {
public:
    std::vector<Vec3> points;
    bool inWorld = true; // false: the points move with the object
    float startWidth = 0.1f, endWidth = 0.1f;
    float widthMultiplier = 1;
    Color startColor, endColor;
    Asset<Sprite> sprite; // stretched from the first point to the last; none: plain colour
    Asset<Material> material;
    FIELDS(points, inWorld, startWidth, endWidth, widthMultiplier, startColor, endColor, sprite, material)

    void Draw(Painter& painter) override;
};
