#include "world/reach/clearance.h"

#include "world/reach/hero_measures.h"

namespace {
constexpr float kEndless = 1e6f;                       // units
constexpr int kSlicesBeside = 4;                       // of rock, on each side of the hero's middle
constexpr float kHalfHero = hero_measures::kWidth / 2; // units
constexpr float kOnFloor = 0.02f;                      // units: feet so little below a floor are on it
constexpr float kCornerStand = 1.3f; // units: on the steepest slope the hero's corner holds its middle so high
}

Clearance::Clearance(const RoomShape& shape) {
    if (shape.walls.empty()) return;
    const auto [left, right] = std::ranges::minmax(shape.walls, {}, &Vec2::x);
    left_ = left.x;
    columns_.resize(size_t(ColumnAt(right.x) + 1));
    AddRock(shape.walls, true);
    for (const std::vector<Vec2>& rock : shape.rocks) AddRock(rock, false);

    for (int index = 0; index < Columns(); ++index) {
        Column& column = columns_[size_t(index)];
        const float x = Middle(index);
        FindGaps(index);
        for (const RoomShape::Floor& floor : shape.floors) {
            if (x > floor.left - kHalfHero && x < floor.right + kHalfHero) column.floors.push_back(floor.y);
            if (x >= floor.left && x <= floor.right) column.middleFloors.push_back(floor.y);
        }
        for (const Box& spikes : shape.spikes)
            if (x > spikes.min.x - kHalfHero - kColumn && x < spikes.max.x + kHalfHero + kColumn)
                column.spikes.push_back({spikes.min.y - hero_measures::kHeight, spikes.max.y});
    }
}

void Clearance::AddRock(const std::vector<Vec2>& outline, bool isAround) {
    std::vector<std::vector<float>> crossings(columns_.size());
    for (size_t i = 0; i < outline.size(); ++i) {
        Vec2 a = outline[i], b = outline[(i + 1) % outline.size()];
        if (a.x > b.x) std::swap(a, b);
        // A slice is measured in its middle, so it belongs to an edge that begins left of that and ends right of it.
        for (int slice = std::max(0, ColumnAt(a.x)); slice < std::min(Columns(), ColumnAt(b.x)); ++slice)
            crossings[size_t(slice)].push_back(Lerp(a.y, b.y, (Middle(slice) + kColumn / 2 - a.x) / (b.x - a.x)));
    }
    for (size_t slice = 0; slice < columns_.size(); ++slice) {
        std::vector<float>& heights = crossings[slice];
        if (isAround) heights.insert(heights.end(), {-kEndless, kEndless});
        std::ranges::sort(heights);
        for (size_t i = 0; i + 1 < heights.size(); i += 2) columns_[slice].rock.push_back({heights[i], heights[i + 1]});
    }
}

void Clearance::FindGaps(int column) {
    if (column < kSlicesBeside || column + kSlicesBeside > Columns()) return;
    std::vector<Span> barred;
    for (int slice = column - kSlicesBeside; slice < column + kSlicesBeside; ++slice)
        for (const Span& rock : columns_[size_t(slice)].rock)
            barred.push_back({rock.low - hero_measures::kHeight, rock.high});
    std::ranges::sort(barred, {}, &Span::low);
    float top = -kEndless;
    for (const Span& span : barred) {
        if (span.low > top) columns_[size_t(column)].gaps.push_back({top, span.low});
        top = std::max(top, span.high);
    }
}

const Clearance::Span* Clearance::GapAt(int column, float y) const {
    if (column < 0 || column >= Columns()) return nullptr;
    for (const Span& gap : columns_[size_t(column)].gaps)
        if (y >= gap.low - kOnFloor && y <= gap.high) return &gap;
    return nullptr;
}

float Clearance::SupportBelow(int column, const Span& gap, float y) const {
    float support = gap.low;
    for (float floor : columns_[size_t(column)].floors)
        if (floor > support && floor <= y + kOnFloor) support = floor;
    return support;
}

bool Clearance::Hurts(int column, float y) const {
    for (const Span& spikes : columns_[size_t(column)].spikes)
        if (y > spikes.low && y < spikes.high) return true;
    return false;
}

bool Clearance::IsRock(int column, float y) const {
    if (column < 0 || column >= Columns()) return true;
    return std::ranges::any_of(columns_[size_t(column)].rock,
                               [&](const Span& rock) { return y > rock.low && y < rock.high; });
}

std::vector<float> Clearance::Footholds(int column) const {
    std::vector<float> heights;
    for (const Span& gap : columns_[size_t(column)].gaps) {
        const auto isGround = [&](float depth) {
            return IsRock(column - 1, gap.low - depth) || IsRock(column, gap.low - depth);
        };
        if (isGround(kCornerStand)) heights.push_back(gap.low);
    }
    for (float floor : columns_[size_t(column)].middleFloors) {
        const bool isNew = std::ranges::none_of(heights, [&](float y) { return std::abs(y - floor) < kOnFloor; });
        if (isNew && GapAt(column, floor)) heights.push_back(floor);
    }
    return heights;
}

bool Clearance::IsInSight(Vec2 from, Vec2 to) const {
    const int steps = int((to - from).Length() / (2 * kColumn));
    for (int step = 1; step < steps; ++step) {
        const Vec2 point = Lerp(from, to, float(step) / float(steps));
        if (IsRock(ColumnAt(point.x), point.y)) return false;
    }
    return true;
}
