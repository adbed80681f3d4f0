#include "engine/render/solid_ground.h"

namespace {
constexpr float kCell = 0.5f; // units
}

SolidGround::SolidGround(std::span<const Vec2> outline, bool isOutside, float margin) {
    Vec2 min = outline[0], max = outline[0];
    for (Vec2 at : outline) {
        min = {std::min(min.x, at.x), std::min(min.y, at.y)};
        max = {std::max(max.x, at.x), std::max(max.y, at.y)};
    }
    const float around = isOutside ? margin : 0;
    corner_ = min - Vec2(around, around);
    columns_ = int((max.x - min.x + 2 * around) / kCell);
    rows_ = int((max.y - min.y + 2 * around) / kCell);
    const size_t width = size_t(columns_) + 1;
    const auto cell = [&](float distance, int count) {
        return size_t(std::clamp(distance / kCell, 0.f, float(count)));
    };

    // A cell that no edge touches is as solid as its middle. A point lies inside when it has an odd number of edges on
    // its left.
    std::vector<bool> isTouched(width * (size_t(rows_) + 1));
    std::vector<int> crossings(isTouched.size());
    for (size_t i = 0; i < outline.size(); ++i) {
        const Vec2 from = outline[i] - corner_, to = outline[(i + 1) % outline.size()] - corner_;
        const int pieces = int((to - from).Length() / kCell) + 1;
        for (int piece = 0; piece < pieces; ++piece) {
            const Vec2 a = Lerp(from, to, float(piece) / float(pieces)),
                       b = Lerp(from, to, float(piece + 1) / float(pieces));
            for (size_t row = cell(std::min(a.y, b.y), rows_); row <= cell(std::max(a.y, b.y), rows_); ++row)
                for (size_t column = cell(std::min(a.x, b.x), columns_); column <= cell(std::max(a.x, b.x), columns_);
                     ++column)
                    isTouched[row * width + column] = true;
        }
        for (int row = 0; row < rows_; ++row) {
            const float middle = (float(row) + 0.5f) * kCell;
            if ((from.y < middle) == (to.y < middle)) continue;
            const float x = from.x + (to.x - from.x) * (middle - from.y) / (to.y - from.y);
            ++crossings[size_t(row) * width + cell(x + kCell / 2, columns_)];
        }
    }
    solid_.resize(isTouched.size());
    for (size_t row = 0; row < size_t(rows_); ++row) {
        int passed = 0, solid = 0;
        for (size_t column = 0; column < size_t(columns_); ++column) {
            passed += crossings[row * width + column];
            solid += (passed % 2 == 1) != isOutside && !isTouched[row * width + column];
            solid_[(row + 1) * width + column + 1] = solid_[row * width + column + 1] + solid;
        }
    }
}

bool SolidGround::Holds(const Rect& area) const {
    const Vec2 min = area.Min() - corner_, max = area.Max() - corner_;
    const float left = std::floor(min.x / kCell), low = std::floor(min.y / kCell);
    const float right = std::ceil(max.x / kCell), high = std::ceil(max.y / kCell);
    if (left < 0 || low < 0 || right > float(columns_) || high > float(rows_)) return false;
    const auto count = [&](float column, float row) {
        return solid_[size_t(row) * (size_t(columns_) + 1) + size_t(column)];
    };
    return float(count(right, high) - count(left, high) - count(right, low) + count(left, low)) ==
           (right - left) * (high - low);
}

HiddenParts::Area SolidGround::Extent() const {
    return {corner_, corner_ + Vec2(float(columns_), float(rows_)) * kCell};
}
