#pragma once
#include "engine/render/view.h"

#include <cstdint>
#include <span>
#include <vector>

// Knows which parts of a picture will be hidden behind solid rock, so that nobody paints there first. It divides the
// picture into squares. In a turned view nothing counts as hidden.
class HiddenParts {
public:
    void Begin(const View& view);
    struct Area {
        Vec2 min, max;
    };
    // Hides all that is drawn before `place`, wherever the call says of a part of the area that it is solid.
    template <class Call> void Add(uint32_t place, const Area& area, float depth, Call isSolid) {
        if (view_.rotation != 0) return;
        LookAt(depth);
        const Squares squares = SquaresOf(area);
        for (int row = squares.low; row <= squares.high; ++row)
            for (int column = squares.left; column <= squares.right; ++column) {
                const Vec2 min = CornerOf(column, row);
                if (isSolid(Rect{min.x, min.y, step_.x, step_.y})) hiddenUntil_[IndexOf(column, row)] = place;
            }
        isEmpty_ = false;
    }

    bool IsHidden(uint32_t place, const Area& area, float depth);
    // Returns what can be seen of an area, in strips. They last until the next call.
    std::span<const Area> Seen(uint32_t place, const Area& area, float depth);

private:
    struct Squares {
        int left, low, right, high; // the last ones included
    };
    void LookAt(float depth);
    void AddSeenStrips(uint32_t place, const Area& area, const Squares& squares, int row);
    Area StripOf(const Area& area, const Squares& all, const Squares& run) const;
    void AddStrip(const Area& strip);
    bool IsSquareHidden(uint32_t place, int column, int row) const {
        return hiddenUntil_[IndexOf(column, row)] > place;
    }
    Vec2 CornerOf(int column, int row) const { return corner_ + step_ * Vec2(float(column), float(row)); }
    Squares SquaresOf(const Area& area) const;
    size_t IndexOf(int column, int row) const { return size_t(row) * size_t(columns_) + size_t(column); }

    View view_;
    int columns_ = 0, rows_ = 0;
    std::vector<uint32_t> hiddenUntil_; // a place for each square
    bool isEmpty_ = true;
    float depth_ = 0;
    Vec2 corner_, step_; // where the squares lie at that depth
    std::vector<Area> strips_;
};
