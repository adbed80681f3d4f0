#pragma once
#include "engine/render/hidden_parts.h"

#include <span>
#include <vector>

// Tells at once whether an area lies wholly inside the rock of an outline, or around it.
class SolidGround {
public:
    SolidGround() = default;
    SolidGround(std::span<const Vec2> outline, bool isOutside, float margin);

    bool Holds(const Rect& area) const;
    HiddenParts::Area Extent() const;

private:
    Vec2 corner_;
    int columns_ = 0, rows_ = 0;
    std::vector<int> solid_; // for each corner of the cells: how many solid ones lie to the left of it and below
};
