#include "world/reach/clearance.h"

#include "world/reach/hero_measures.h"

namespace {
constexpr float kEndless = 1e6f;                       // units
constexpr int kSlicesBeside = 4;                       // of rock, on each side of the hero's middle
constexpr float kHalfHero = hero_measures::kWidth / 2; // units
constexpr float kOnFloor = 0.02f;                      // units: feet so little below a floor are on it
constexpr float kCornerStand = 1.3f; // units: on the steepest slope the hero's corner holds its middle so high
}

// Works out for each column at which heights a hero fits, what he stands on there, and where spikes hurt him.
Clearance::Clearance(const RoomShape& shape) {
    if (shape.walls.empty()) return;
    const auto [leftmost, rightmost] = std::ranges::minmax(shape.walls, {}, &Vec2::x);
    left_ = leftmost.x; // ColumnAt counts from there
    columns_.resize(ColumnAt(rightmost.x) + 1);

    AddRockAround(shape.walls);
    for (const std::vector<Vec2>& rock : shape.rocks) AddRockBetween(FindCrossings(rock));
    for (int column = 0; column < Columns(); ++column) FindGaps(column); // between all of that rock, so it comes first
    for (const RoomShape::Floor& floor : shape.floors) AddFloor(floor);
    for (const Box& spikes : shape.spikes) AddSpikes(spikes);
}

// Adds the rock outside of the room's walls. From below, it begins at an endless depth and ends at the first crossing
// with the walls, where the room's air begins. It begins again at the next crossing, and goes on to an endless height.
void Clearance::AddRockAround(const std::vector<Vec2>& walls) {
    HeightsBySlice crossings = FindCrossings(walls);
    for (std::vector<float>& heights : crossings) heights.insert(heights.end(), {-kEndless, kEndless});
    AddRockBetween(std::move(crossings)); // which sorts them
}

// A slice lies between the middles of two columns, and has the number of the left one.
float Clearance::MiddleOfSlice(int slice) const {
    return Middle(slice) + kColumn / 2;
}

// Returns the first slice whose middle lies right of `x`.
int Clearance::SliceBeyond(float x) const {
    const int nearestColumn = ColumnAt(x); // `x` is at most half a slice from its middle
    return std::clamp(nearestColumn, 0, Columns());
}

// Returns, for each slice of the room, the heights at which the outline passes through its middle. A slice lies between
// the middles of two columns, and has the number of the left one.
Clearance::HeightsBySlice Clearance::FindCrossings(const std::vector<Vec2>& outline) const {
    HeightsBySlice crossings(columns_.size());
    for (size_t i = 0; i < outline.size(); ++i) {
        Vec2 left = outline[i], right = outline[(i + 1) % outline.size()];
        if (left.x > right.x) std::swap(left, right);
        const int first = SliceBeyond(left.x), end = SliceBeyond(right.x);
        for (int slice = first; slice < end; ++slice) {
            const float part = (MiddleOfSlice(slice) - left.x) / (right.x - left.x);
            crossings[slice].push_back(Lerp(left.y, right.y, part));
        }
    }
    return crossings;
}

// Adds the rock that the crossings enclose in each slice. From below, it begins at one crossing and ends at the next.
void Clearance::AddRockBetween(HeightsBySlice crossings) {
    for (int slice = 0; slice < Columns(); ++slice) {
        std::vector<float>& heights = crossings[slice];
        std::ranges::sort(heights);
        for (size_t i = 0; i + 1 < heights.size(); i += 2) columns_[slice].rock.push_back({heights[i], heights[i + 1]});
    }
}

// Finds the heights at which the hero's feet can be in the middle of that column: all slices of rock that he covers
// there must be free, from his feet up to his head.
void Clearance::FindGaps(int column) {
    const int first = column - kSlicesBeside, end = column + kSlicesBeside;
    const bool isWithinRoom = first >= 0 && end <= Columns();
    if (!isWithinRoom) return;
    std::vector<Span> barred; // heights at which his feet would put some part of him into rock
    for (int slice = first; slice < end; ++slice)
        for (const Span& rock : columns_[slice].rock) barred.push_back({rock.low - hero_measures::kHeight, rock.high});
    std::ranges::sort(barred, {}, &Span::low);

    // What lies between two barred heights is a gap. The last one ends at the rock above the room, which is endless.
    float barredUpTo = -kEndless;
    for (const Span& span : barred) {
        if (span.low > barredUpTo) columns_[column].gaps.push_back({barredUpTo, span.low});
        barredUpTo = std::max(barredUpTo, span.high);
    }
}

// Notes the floor in each column in which some part of the hero can stand on it.
void Clearance::AddFloor(const RoomShape::Floor& floor) {
    for (int column = 0; column < Columns(); ++column) {
        const float x = Middle(column);
        const bool isUnderHero = x > floor.left - kHalfHero && x < floor.right + kHalfHero;
        const bool isUnderMiddle = x >= floor.left && x <= floor.right;
        if (isUnderHero) columns_[column].floors.push_back(floor.y);
        if (isUnderMiddle) columns_[column].middleFloors.push_back(floor.y);
    }
}

// Notes in each column the heights at which feet are too near to these spikes, with a column to spare.
void Clearance::AddSpikes(const Box& spikes) {
    for (int column = 0; column < Columns(); ++column) {
        const float x = Middle(column);
        const bool isNear = x > spikes.min.x - kHalfHero - kColumn && x < spikes.max.x + kHalfHero + kColumn;
        if (isNear) columns_[column].spikes.push_back({spikes.min.y - hero_measures::kHeight, spikes.max.y});
    }
}

// Returns the free heights around `y`; null when the hero doesn't fit there.
const Clearance::Span* Clearance::GapAt(int column, float y) const {
    if (column < 0 || column >= Columns()) return nullptr;
    for (const Span& gap : columns_[column].gaps)
        if (y >= gap.low - kOnFloor && y <= gap.high) return &gap;
    return nullptr;
}

// Returns the height at which feet come to rest that fall from `y` in this gap: on a floor, or on rock.
float Clearance::SupportBelow(int column, const Span& gap, float y) const {
    float support = gap.low;
    for (float floor : columns_[column].floors)
        if (floor > support && floor <= y + kOnFloor) support = floor;
    return support;
}

// Asks whether a hero whose feet are there touches spikes.
bool Clearance::Hurts(int column, float y) const {
    for (const Span& spikes : columns_[column].spikes)
        if (y > spikes.low && y < spikes.high) return true;
    return false;
}

// Asks about the point itself, whether or not a hero fits there.
bool Clearance::IsRock(int column, float y) const {
    if (column < 0 || column >= Columns()) return true;
    return std::ranges::any_of(columns_[column].rock, [&](const Span& rock) { return y > rock.low && y < rock.high; });
}

// Asks whether a hero whose feet are on rock at that height has rock under its middle, too. On a slope only a corner of
// the hero touches the ground, so the rock begins a little below its middle.
bool Clearance::IsMiddleOverRock(int column, float feet) const {
    const int sliceOnLeft = column - 1, sliceOnRight = column; // of the hero's middle
    const float inRock = feet - kCornerStand;
    return IsRock(sliceOnLeft, inRock) || IsRock(sliceOnRight, inRock);
}

// Returns the heights at which the hero stands with its middle over ground, and not on an edge with its toes.
std::vector<float> Clearance::Footholds(int column) const {
    std::vector<float> heights;
    for (const Span& gap : columns_[column].gaps)
        if (IsMiddleOverRock(column, /*feet=*/gap.low)) heights.push_back(gap.low);
    for (float floor : columns_[column].middleFloors) {
        const bool isNew = std::ranges::none_of(heights, [&](float y) { return std::abs(y - floor) < kOnFloor; });
        if (isNew && GapAt(column, floor)) heights.push_back(floor);
    }
    return heights;
}

// Asks whether the line between the two points is free of rock, by looking at points along it.
bool Clearance::IsInSight(Vec2 from, Vec2 to) const {
    const int steps = int((to - from).Length() / (2 * kColumn));
    for (int step = 1; step < steps; ++step) {
        const Vec2 point = Lerp(from, to, float(step) / float(steps));
        if (IsRock(ColumnAt(point.x), point.y)) return false;
    }
    return true;
}
