#include "engine/render/solid_ground.h"

#include <optional>

namespace {
constexpr float kCell = 0.5f; // units

// Returns the column or row that lies so far from the first cell's corner. What is farther away counts for the last.
size_t CellAt(float distance, int last) {
    return size_t(std::clamp(distance / kCell, 0.f, float(last)));
}

// Returns the x at which an edge crosses this height, if it does.
std::optional<float> FindCrossing(Vec2 from, Vec2 to, float height) {
    const bool isCrossing = (from.y < height) != (to.y < height);
    if (!isCrossing) return {};
    return from.x + (to.x - from.x) * (height - from.y) / (to.y - from.y);
}
}

SolidGround::SolidGround(std::span<const Vec2> outline, bool isOutside, float margin) {
    LayCells(outline, isOutside ? margin : 0);
    std::vector<bool> isSolid = FindCellsInside(outline);
    if (isOutside) isSolid.flip();
    LeaveOutTouchedCells(outline, isSolid);
    CountSolidCells(isSolid);
}

// Covers the outline, and a margin around it, with cells.
void SolidGround::LayCells(std::span<const Vec2> outline, float margin) {
    Vec2 min = outline[0], max = outline[0];
    for (Vec2 at : outline) {
        min = {std::min(min.x, at.x), std::min(min.y, at.y)};
        max = {std::max(max.x, at.x), std::max(max.y, at.y)};
    }
    corner_ = min - Vec2(margin, margin);
    columns_ = int((max.x - min.x + 2 * margin) / kCell);
    rows_ = int((max.y - min.y + 2 * margin) / kCell);
}

// Returns for each cell whether its middle lies inside the outline: then it has an odd number of edges on its left.
std::vector<bool> SolidGround::FindCellsInside(std::span<const Vec2> outline) const {
    const size_t cellCount = IndexOf(0, size_t(rows_) + 1); // with one more row and column, for what lies on the border
    std::vector<bool> isInside(cellCount);
    for (size_t i = 0; i < outline.size(); ++i) {
        const Vec2 from = outline[i] - corner_, to = outline[(i + 1) % outline.size()] - corner_;
        for (int row = 0; row < rows_; ++row) {
            const float middleOfRow = (float(row) + 0.5f) * kCell;
            const std::optional<float> crossing = FindCrossing(from, to, middleOfRow);
            if (!crossing) continue;
            const size_t firstOnRight = CellAt(*crossing + kCell / 2, columns_); // whose middle lies there
            for (size_t column = firstOnRight; column < size_t(columns_); ++column)
                isInside[IndexOf(column, size_t(row))].flip();
        }
    }
    return isInside;
}

// A cell that an edge passes through is rock only in part. The edges are followed in pieces no longer than a cell.
void SolidGround::LeaveOutTouchedCells(std::span<const Vec2> outline, std::vector<bool>& isSolid) const {
    for (size_t i = 0; i < outline.size(); ++i) {
        const Vec2 from = outline[i] - corner_, to = outline[(i + 1) % outline.size()] - corner_;
        const int pieces = int((to - from).Length() / kCell) + 1;
        for (int piece = 0; piece < pieces; ++piece) {
            const Vec2 start = Lerp(from, to, float(piece) / float(pieces));
            const Vec2 end = Lerp(from, to, float(piece + 1) / float(pieces));
            const size_t left = CellAt(std::min(start.x, end.x), columns_);
            const size_t right = CellAt(std::max(start.x, end.x), columns_);
            const size_t low = CellAt(std::min(start.y, end.y), rows_), high = CellAt(std::max(start.y, end.y), rows_);
            for (size_t row = low; row <= high; ++row)
                for (size_t column = left; column <= right; ++column) isSolid[IndexOf(column, row)] = false;
        }
    }
}

// Counts for each corner of a cell how many solid cells lie both to its left and below it. With four such numbers
// `IsAllSolid` knows how many there are in any area.
void SolidGround::CountSolidCells(const std::vector<bool>& isSolid) {
    solidBefore_.assign(isSolid.size(), 0);
    for (size_t row = 0; row < size_t(rows_); ++row) {
        int inThisRow = 0;
        for (size_t column = 0; column < size_t(columns_); ++column) {
            if (isSolid[IndexOf(column, row)]) ++inThisRow;
            solidBefore_[IndexOf(column + 1, row + 1)] = solidBefore_[IndexOf(column + 1, row)] + inThisRow;
        }
    }
}

// Returns whether all cells that the area touches are solid.
bool SolidGround::IsAllSolid(const Rect& area) const {
    const Vec2 min = area.Min() - corner_, max = area.Max() - corner_;
    const float left = std::floor(min.x / kCell), low = std::floor(min.y / kCell);
    const float right = std::ceil(max.x / kCell), high = std::ceil(max.y / kCell);
    const bool isCovered = left >= 0 && low >= 0 && right <= float(columns_) && high <= float(rows_);
    if (!isCovered) return false;

    const auto solidBefore = [&](float column, float row) {
        return solidBefore_[IndexOf(size_t(column), size_t(row))];
    };
    // What lies both to the left and below is taken off twice, so it is added again.
    const int solid =
        solidBefore(right, high) - solidBefore(left, high) - solidBefore(right, low) + solidBefore(left, low);
    const float all = (right - left) * (high - low);
    return float(solid) == all;
}

HiddenParts::Area SolidGround::Extent() const {
    return {corner_, corner_ + Vec2(float(columns_), float(rows_)) * kCell};
}
