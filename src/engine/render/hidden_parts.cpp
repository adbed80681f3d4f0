#include "engine/render/hidden_parts.h"

#include <limits>

namespace {
constexpr int kSquare = 32;      // pixels: smaller ones cost more corners than they save
constexpr int kWorthCutting = 4; // squares: what covers fewer is drawn as a whole
}

void HiddenParts::Begin(const View& view) {
    view_ = view;
    columns_ = (view.width + kSquare - 1) / kSquare;
    rows_ = (view.height + kSquare - 1) / kSquare;
    hiddenUntil_.assign(size_t(columns_) * size_t(rows_), 0);
    isEmpty_ = true;
    depth_ = std::numeric_limits<float>::quiet_NaN(); // equals no depth, so LookAt begins anew
}

// Works out where the squares lie in the world at this depth.
void HiddenParts::LookAt(float depth) {
    if (depth == depth_) return;
    depth_ = depth;
    const Rect seen = view_.Visible(depth);
    corner_ = seen.Min();
    step_ = {seen.width * kSquare / float(view_.width), seen.height * kSquare / float(view_.height)};
}

// Returns the squares that an area touches, at the depth that was looked at last.
HiddenParts::Squares HiddenParts::SquaresOf(const Area& area) const {
    const auto square = [](float distance, float step, int count) {
        return int(std::clamp(distance / step, 0.f, float(count - 1)));
    };
    const Vec2 min = area.min - corner_, max = area.max - corner_;
    return {square(min.x, step_.x, columns_), square(min.y, step_.y, rows_), square(max.x, step_.x, columns_),
            square(max.y, step_.y, rows_)};
}

// Returns whether rock will cover all squares that the area touches. `place` is its place in the order of drawing.
bool HiddenParts::IsHidden(uint32_t place, const Area& area, float depth) {
    if (isEmpty_) return false;
    LookAt(depth);
    const Squares squares = SquaresOf(area);
    for (int row = squares.low; row <= squares.high; ++row)
        for (int column = squares.left; column <= squares.right; ++column)
            if (!IsSquareHidden(place, column, row)) return false;
    return true;
}

// Cuts an area into strips that leave out what is hidden. A small one stays whole. The strips last until the next call.
std::span<const HiddenParts::Area> HiddenParts::Seen(uint32_t place, const Area& area, float depth) {
    strips_.clear();
    if (IsHidden(place, area, depth)) return strips_;
    LookAt(depth); // which SquaresOf needs
    const Squares squares = SquaresOf(area);
    const int count = (squares.right - squares.left + 1) * (squares.high - squares.low + 1);
    const bool staysWhole = isEmpty_ || count < kWorthCutting;
    if (staysWhole)
        strips_.push_back(area);
    else
        for (int row = squares.low; row <= squares.high; ++row) AddSeenStrips(place, area, squares, row);
    return strips_;
}

// Adds a strip for each run of squares in this row that can be seen.
void HiddenParts::AddSeenStrips(uint32_t place, const Area& area, const Squares& squares, int row) {
    int first = squares.left;
    while (first <= squares.right) {
        int end = first;
        while (end <= squares.right && !IsSquareHidden(place, end, row)) ++end;
        if (end > first) AddStrip(StripOf(area, squares, {first, row, end - 1, row}));
        first = end + 1; // because the square at the end is hidden
    }
}

// Returns what a run of squares in one row covers of the area, whose own edges stay exact: a neighbour begins there.
HiddenParts::Area HiddenParts::StripOf(const Area& area, const Squares& all, const Squares& run) const {
    Area strip{CornerOf(run.left, run.low), CornerOf(run.right + 1, run.high + 1)};
    if (run.left == all.left) strip.min.x = area.min.x;
    if (run.right == all.right) strip.max.x = area.max.x;
    if (run.low == all.low) strip.min.y = area.min.y;
    if (run.high == all.high) strip.max.y = area.max.y;
    return strip;
}

// Makes the strip below higher instead, if it is as wide.
void HiddenParts::AddStrip(const Area& strip) {
    for (Area& below : strips_)
        if (below.max.y == strip.min.y && below.min.x == strip.min.x && below.max.x == strip.max.x) {
            below.max.y = strip.max.y;
            return;
        }
    strips_.push_back(strip);
}
