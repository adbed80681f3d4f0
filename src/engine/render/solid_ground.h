#pragma once
#include "engine/render/hidden_parts.h"

#include <span>
#include <vector>

// Tells at once whether an area lies wholly inside the rock of an outline, or around it.
class SolidGround {
public:
    SolidGround() = default;
    // With `isOutside` the rock lies around the outline, as far as `margin` says.
    SolidGround(std::span<const Vec2> outline, bool isOutside, float margin);

    bool IsAllSolid(const Rect& area) const;
    HiddenParts::Area Extent() const;

private:
    void LayCells(std::span<const Vec2> outline, float margin);
    std::vector<bool> FindCellsInside(std::span<const Vec2> outline) const;
    void LeaveOutTouchedCells(std::span<const Vec2> outline, std::vector<bool>& isSolid) const;
    void CountSolidCells(const std::vector<bool>& isSolid);
    size_t IndexOf(size_t column, size_t row) const { return row * (size_t(columns_) + 1) + column; }

    Vec2 corner_; // of the lowest cell on the left
    int columns_ = 0, rows_ = 0;
    std::vector<int> solidBefore_; // for each corner of the cells: how many solid ones lie to the left of it and below
};
