#include "engine/physics/flying_agent.h"
#include "engine/physics/physics.h"
#include "engine/physics/shape.h"

#include <algorithm>

namespace {
constexpr float kCell = 0.5f; // finer than any gap that a flyer fits through
constexpr float kSight = 6;   // units: farther than the way out of any slot
constexpr float kAnyDistance = std::numeric_limits<float>::max();
constexpr float kStraight = 10, kDiagonal = 14;
constexpr int kFree = -1; // a cell that has no region yet

Ref<FlightMap> current;

// Goes along one axis of a line through cells that are 1 wide. Returns which part of the line lies in the first cell.
float PartInFirstCell(float start, float length) {
    const float inCell = start - std::floor(start);
    const float untilNext = length > 0 ? 1 - inCell : inCell;
    return untilNext / std::abs(length);
}

Shape ShapeOf(const std::vector<Vec2>& points, Shape::Kind kind) {
    Shape shape;
    shape.kind = kind;
    shape.points = points;
    shape.Finish();
    return shape;
}
}

void FlightMap::Generate() {
    regions_.clear();
    width_ = height_ = 0;
    if (outline.size() < 3) return;
    std::vector<Shape> walls{ShapeOf(outline, Shape::Outside)};
    for (const std::vector<Vec2>& obstacle : obstacles)
        if (obstacle.size() >= 3) walls.push_back(ShapeOf(obstacle, Shape::Area));
    Box box = walls[0].Bounds();
    corner_ = box.min;
    width_ = int((box.max.x - box.min.x) / kCell) + 1;
    height_ = int((box.max.y - box.min.y) / kCell) + 1;
    regions_.assign(size_t(width_) * size_t(height_), kFree);
    for (const Shape& wall : walls)
        for (size_t edge = 0; edge < wall.EdgeCount(); ++edge) BlockNear(wall.EdgeStart(edge), wall.EdgeEnd(edge));

    int regions = 0;
    for (size_t start = 0; start < regions_.size(); ++start) {
        if (regions_[start] != kFree) continue;
        // No region reaches across an edge, so one cell tells whether all of it lies in the rock.
        const Vec2 center = CenterOf(int(start));
        const bool isRock = std::ranges::any_of(walls, [&](const Shape& wall) { return wall.Contains(center); });
        regions_[start] = isRock ? 0 : ++regions;
        Spread(int(start));
    }
}

// Walking along the edges is far cheaper than asking every cell for its nearest one.
void FlightMap::BlockNear(Vec2 a, Vec2 b) {
    const float margin = std::max(clearance, kCell); // at least a cell, so that the band has no gap
    const int reach = int(margin / kCell) + 1;
    const Vec2 from = (Box::Of(a, b).min - corner_) / kCell, to = (Box::Of(a, b).max - corner_) / kCell;
    for (int y = std::max(int(from.y) - reach, 0); y <= std::min(int(to.y) + reach, height_ - 1); ++y)
        for (int x = std::max(int(from.x) - reach, 0); x <= std::min(int(to.x) + reach, width_ - 1); ++x) {
            const Vec2 center = CenterOf(y * width_ + x);
            if ((NearestOnEdge(center, a, b) - center).Length() < margin) regions_[size_t(y * width_ + x)] = 0;
        }
}

// Gives the region of a cell to all free ones that hang together with it.
void FlightMap::Spread(int start) {
    std::vector<int> open{start};
    while (!open.empty()) {
        const int cell = open.back(), x = cell % width_, y = cell / width_;
        open.pop_back();
        for (auto [nextX, nextY] : {std::pair(x - 1, y), {x + 1, y}, {x, y - 1}, {x, y + 1}}) {
            if (nextX < 0 || nextY < 0 || nextX >= width_ || nextY >= height_) continue;
            int& region = regions_[size_t(nextY * width_ + nextX)];
            if (region != kFree) continue;
            region = regions_[size_t(start)];
            open.push_back(nextY * width_ + nextX);
        }
    }
}

void FlightMap::MakeCurrent() {
    current = *this;
}
Ref<FlightMap> FlightMap::Current() {
    return current;
}

int FlightMap::CellAt(Vec2 point) const {
    Vec2 at = (point - corner_) / kCell;
    bool isInside = at.x >= 0 && at.y >= 0 && at.x < float(width_) && at.y < float(height_);
    return isInside ? int(at.y) * width_ + int(at.x) : kNoCell;
}

Vec2 FlightMap::CenterOf(int cell) const {
    return corner_ + Vec2{float(cell % width_) + 0.5f, float(cell / width_) + 0.5f} * kCell;
}

// Returns the nearest cell with `accept(cell)`, or kNoCell when none is within that distance.
template <class Accept> int FlightMap::NearestCell(Vec2 point, float within, const Accept& accept) const {
    const int middleX = std::clamp(int((point.x - corner_.x) / kCell), 0, std::max(width_ - 1, 0));
    const int middleY = std::clamp(int((point.y - corner_.y) / kCell), 0, std::max(height_ - 1, 0));
    int nearest = kNoCell;
    float least = within;
    // Searches ring by ring around the point, until no farther ring can hold a nearer cell.
    for (int ring = 0; ring < std::max(width_, height_) && float(ring - 1) * kCell < least; ++ring)
        for (int y = std::max(middleY - ring, 0); y <= std::min(middleY + ring, height_ - 1); ++y) {
            const bool isTopOrBottom = std::abs(y - middleY) == ring;
            const int step = isTopOrBottom ? 1 : 2 * ring; // rows between have only their two ends on the ring
            for (int x = middleX - ring; x <= middleX + ring; x += step) {
                if (x < 0 || x >= width_) continue;
                const int cell = y * width_ + x;
                const float distance = (CenterOf(cell) - point).Length();
                if (distance >= least || !accept(cell)) continue;
                least = distance;
                nearest = cell;
            }
        }
    return nearest;
}

int FlightMap::NearestFree(Vec2 point) const {
    return NearestCell(point, kAnyDistance, [&](int cell) { return IsFree(cell); });
}

// Returns the cell in which a flight from this point begins. A flyer that is pressed against a wall is in none that is
// free, and begins in the nearest one.
int FlightMap::StartFrom(Vec2 point) const {
    const int cell = CellAt(point);
    return cell != kNoCell && IsFree(cell) ? cell : NearestFree(point);
}

Vec2 FlightMap::NearestReachable(Vec2 from, Vec2 target) const {
    const int start = StartFrom(from), end = CellAt(target);
    if (start == kNoCell) return target;
    const int region = regions_[size_t(start)];
    const auto isReachable = [&](int cell) { return regions_[size_t(cell)] == region; };
    if (end != kNoCell && isReachable(end)) return target;
    return CenterOf(NearestCell(target, kAnyDistance, isReachable));
}

// Beside a thin wall the nearest free cell of all may lie behind it. So one in sight is better.
Vec2 FlightMap::WayOut(Vec2 from) const {
    int cell = NearestCell(from, kSight, [&](int candidate) {
        const Vec2 way = CenterOf(candidate) - from;
        return IsFree(candidate) && !Physics::Ray(from, way, way.Length(), kWalls);
    });
    if (cell == kNoCell) cell = NearestFree(from);
    return cell == kNoCell ? from : CenterOf(cell);
}

// Goes through every cell that the line touches: when a line is clear, each piece of it is.
bool FlightMap::IsClear(Vec2 from, Vec2 to) const {
    const int start = CellAt(from), end = CellAt(to);
    if (start == kNoCell || end == kNoCell) return false;
    const Vec2 at = (from - corner_) / kCell, way = (to - from) / kCell;
    int columnsLeft = std::abs(end % width_ - start % width_), rowsLeft = std::abs(end / width_ - start / width_);
    // Which part of the line lies before the next column, and before the next row.
    float nextColumn = PartInFirstCell(at.x, way.x), nextRow = PartInFirstCell(at.y, way.y);
    int cell = start;
    while (IsFree(cell)) {
        if (columnsLeft == 0 && rowsLeft == 0) return true;
        const bool entersColumn = rowsLeft == 0 || (columnsLeft > 0 && nextColumn < nextRow);
        if (entersColumn) {
            cell += way.x > 0 ? 1 : -1;
            --columnsLeft;
            nextColumn += 1 / std::abs(way.x);
        } else {
            cell += way.y > 0 ? width_ : -width_;
            --rowsLeft;
            nextRow += 1 / std::abs(way.y);
        }
    }
    return false;
}

bool FlightMap::FindWay(Vec2 from, Vec2 target, std::vector<Vec2>& corners) const {
    corners.clear();
    const bool hasMap = !regions_.empty();
    if (!hasMap || IsClear(from, target)) {
        corners.push_back(target);
        return true;
    }
    const int start = StartFrom(from), end = CellAt(target);
    if (start == kNoCell || end == kNoCell || regions_[size_t(end)] != regions_[size_t(start)]) return false;

    // Pulls the way tight: a cell is a corner only when the one after it can't be seen from the last corner.
    const std::vector<int>& nextCells = FindNextCells(start, end);
    Vec2 corner = start == CellAt(from) ? from : CenterOf(start);
    for (int cell = nextCells[size_t(start)]; cell != kNoCell && cell != end; cell = nextCells[size_t(cell)]) {
        const int next = nextCells[size_t(cell)];
        const bool isNextSeen = IsClear(corner, next == end ? target : CenterOf(next));
        if (isNextSeen) continue;
        corner = CenterOf(cell);
        corners.push_back(corner);
    }
    corners.push_back(target);
    return true;
}

// Finds the shortest way from cell to cell. The result has for each cell on it the one that follows, and is valid until
// the next call. It is the usual search with an estimate (A*), from the end back, so that the way comes out in flying
// order.
const std::vector<int>& FlightMap::FindNextCells(int start, int end) const {
    struct Candidate {
        float wholeCost; // of a way through this cell, as estimated
        int cell;
        bool operator<(const Candidate& other) const { return wholeCost > other.wholeCost; } // the cheapest is on top
    };
    static std::vector<float> costs; // from each cell to the end; these lists are kept for their memory
    static std::vector<int> nextCells;
    static std::vector<Candidate> open;
    costs.assign(regions_.size(), std::numeric_limits<float>::max());
    nextCells.assign(regions_.size(), kNoCell);
    open.clear();
    const auto estimateFromStart = [&](int cell) {
        const auto columns = float(std::abs(cell % width_ - start % width_));
        const auto rows = float(std::abs(cell / width_ - start / width_));
        return kStraight * std::max(columns, rows) + (kDiagonal - kStraight) * std::min(columns, rows);
    };

    costs[size_t(end)] = 0;
    open.push_back({estimateFromStart(end), end});
    while (!open.empty() && open.front().cell != start) {
        std::pop_heap(open.begin(), open.end());
        const auto [wholeCost, cell] = open.back();
        open.pop_back();
        const bool isOutdated = wholeCost > costs[size_t(cell)] + estimateFromStart(cell);
        if (isOutdated) continue; // a shorter way to it was found meanwhile
        for (int up = -1; up <= 1; ++up)
            for (int right = -1; right <= 1; ++right) {
                if (!MayStep(cell, right, up)) continue;
                const int neighbour = cell + up * width_ + right;
                const bool isDiagonal = right != 0 && up != 0;
                const float cost = costs[size_t(cell)] + (isDiagonal ? kDiagonal : kStraight);
                if (cost >= costs[size_t(neighbour)]) continue;
                costs[size_t(neighbour)] = cost;
                nextCells[size_t(neighbour)] = cell;
                open.push_back({cost + estimateFromStart(neighbour), neighbour});
                std::push_heap(open.begin(), open.end());
            }
    }
    return nextCells;
}

// A diagonal step must not cut the corner of a wall, so the cells on both sides of it have to be free as well.
bool FlightMap::MayStep(int cell, int right, int up) const {
    const int column = cell % width_ + right, row = cell / width_ + up;
    const bool isOnMap = column >= 0 && row >= 0 && column < width_ && row < height_;
    return isOnMap && IsFree(cell + up * width_ + right) && IsFree(cell + right) && IsFree(cell + up * width_);
}

COMPONENT(FlightMap)
