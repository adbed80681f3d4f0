#include "engine/physics/flying_agent.h"
#include "engine/physics/physics.h"
#include "engine/physics/shape.h"
#include "engine/scratch.h"

#include <algorithm>

namespace {
constexpr float kCell = 0.5f; // finer than any gap that a flyer fits through
constexpr float kSight = 6;   // units: farther than the way out of any slot
constexpr float kAnyDistance = std::numeric_limits<float>::max();
constexpr float kStraight = 10, kDiagonal = 14; // the costs of a step
constexpr int kNoRegionYet = -1;

Ref<FlightMap> current;

// How a line through cells that are 1 wide gets on along one axis.
struct LineAxis {
    int cellsLeft;       // that it has still to enter
    int step;            // to the next cell, in the map's list
    float partToNext;    // of the whole line, from its start to the next cell
    float partInOneCell; // of the whole line

    LineAxis(float start, float length, int cells, int stepForward)
        : cellsLeft(cells), step(length > 0 ? stepForward : -stepForward), partInOneCell(1 / std::abs(length)) {
        const float inFirstCell = start - std::floor(start);
        const float untilNext = length > 0 ? 1 - inFirstCell : inFirstCell;
        partToNext = untilNext / std::abs(length); // means nothing for a line that stays in its cell, and isn't used
    }
    void EnterNextCell() {
        --cellsLeft;
        partToNext += partInOneCell;
    }
};

// Calls `visit(x, y)` for all places on a square ring around the middle, row by row. Ring 0 is the middle itself.
template <class Visit> void VisitRing(int middleX, int middleY, int ring, const Visit& visit) {
    const int left = middleX - ring, right = middleX + ring;
    for (int y = middleY - ring; y <= middleY + ring; ++y) {
        const bool isTopOrBottom = std::abs(y - middleY) == ring;
        if (isTopOrBottom) {
            for (int x = left; x <= right; ++x) visit(x, y);
        } else {
            visit(left, y);
            visit(right, y);
        }
    }
}

// What a search for a way remembers. One is kept, so that the next search needs no new memory.
struct WaySearch {
    struct Candidate {
        float wholeCost; // of a way through this cell, as estimated
        int cell;
        bool operator<(const Candidate& other) const { return wholeCost > other.wholeCost; } // the cheapest is on top
    };
    std::vector<float> costs;    // by cell: of the shortest way known from there to the end
    std::vector<int> nextCells;  // by cell: the one that follows on that way
    std::vector<Candidate> open; // a heap of cells from which the search goes on

    // Notes the shortest way that is known from a cell to the end. It goes on in the cell `next`.
    void SetWay(int cell, int next, float costToEnd, float estimateToStart) {
        costs[size_t(cell)] = costToEnd;
        nextCells[size_t(cell)] = next;
        open.push_back({costToEnd + estimateToStart, cell});
        std::push_heap(open.begin(), open.end());
    }
    Candidate TakeCheapest() {
        std::pop_heap(open.begin(), open.end());
        const Candidate cheapest = open.back();
        open.pop_back();
        return cheapest;
    }
};

Shape ShapeOf(const std::vector<Vec2>& points, Shape::Kind kind) {
    Shape shape;
    shape.kind = kind;
    shape.points = points;
    shape.Finish();
    return shape;
}
}

// Divides the room into cells and finds out which of them hang together, and which lie in rock or too near to it.
void FlightMap::Generate() {
    regions_.clear();
    width_ = height_ = 0;
    if (outline.size() < 3) return;
    std::vector<Shape> walls{ShapeOf(outline, Shape::Outside)};
    for (const std::vector<Vec2>& obstacle : obstacles)
        if (obstacle.size() >= 3) walls.push_back(ShapeOf(obstacle, Shape::Area));

    LayCells(walls[0].Bounds());
    for (const Shape& wall : walls)
        for (size_t edge = 0; edge < wall.EdgeCount(); ++edge) BlockNear(wall.EdgeStart(edge), wall.EdgeEnd(edge));
    NumberRegions(walls);
}

void FlightMap::LayCells(const Box& area) {
    corner_ = area.min;
    width_ = int((area.max.x - area.min.x) / kCell) + 1;
    height_ = int((area.max.y - area.min.y) / kCell) + 1;
    regions_.assign(size_t(width_) * size_t(height_), kNoRegionYet);
}

// Blocks the cells that lie too near to this edge of a wall. To go from edge to edge is far cheaper than to ask every
// cell for its nearest one.
void FlightMap::BlockNear(Vec2 a, Vec2 b) {
    const float margin = std::max(clearance, kCell); // at least a cell, so that the band has no gap
    const int reach = int(margin / kCell) + 1;
    const Vec2 low = (Box::Of(a, b).min - corner_) / kCell, high = (Box::Of(a, b).max - corner_) / kCell;
    const int left = std::max(int(low.x) - reach, 0), right = std::min(int(high.x) + reach, width_ - 1);
    const int bottom = std::max(int(low.y) - reach, 0), top = std::min(int(high.y) + reach, height_ - 1);
    for (int y = bottom; y <= top; ++y)
        for (int x = left; x <= right; ++x) {
            const int cell = y * width_ + x;
            const Vec2 center = CenterOf(cell);
            const bool isTooNear = (NearestOnEdge(center, a, b) - center).Length() < margin;
            if (isTooNear) regions_[size_t(cell)] = kBlocked;
        }
}

// Gives each connected part of the cells beside the blocked ones a number, or blocks it if it lies in the rock.
void FlightMap::NumberRegions(const std::vector<Shape>& walls) {
    int regionCount = 0;
    for (int cell = 0; cell < int(regions_.size()); ++cell) {
        if (regions_[size_t(cell)] != kNoRegionYet) continue;
        // The cells along all edges are blocked by now. So no part reaches across an edge, and one cell speaks for all.
        const Vec2 center = CenterOf(cell);
        const bool isRock = std::ranges::any_of(walls, [&](const Shape& wall) { return wall.Contains(center); });
        if (!isRock) ++regionCount;
        FillRegion(cell, isRock ? kBlocked : regionCount);
    }
}

// Gives a cell this region, and so all that hang together with it and have none yet.
void FlightMap::FillRegion(int start, int region) {
    regions_[size_t(start)] = region;
    std::vector<int> open{start};
    while (!open.empty()) {
        const int x = open.back() % width_, y = open.back() / width_;
        open.pop_back();
        for (auto [nextX, nextY] : {std::pair(x - 1, y), {x + 1, y}, {x, y - 1}, {x, y + 1}}) {
            if (nextX < 0 || nextY < 0 || nextX >= width_ || nextY >= height_) continue;
            const int next = nextY * width_ + nextX;
            if (regions_[size_t(next)] != kNoRegionYet) continue;
            regions_[size_t(next)] = region;
            open.push_back(next);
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

// Returns the nearest cell with `accept(cell)`, or kNoCell when none is within that distance. Looks at the cells in
// growing rings around the point.
template <class Accept> int FlightMap::NearestCell(Vec2 point, float within, const Accept& accept) const {
    const int middleX = std::clamp(int((point.x - corner_.x) / kCell), 0, std::max(width_ - 1, 0));
    const int middleY = std::clamp(int((point.y - corner_.y) / kCell), 0, std::max(height_ - 1, 0));
    int nearest = kNoCell;
    float leastDistance = within;
    for (int ring = 0; ring < std::max(width_, height_); ++ring) {
        const bool mayHoldNearer = float(ring - 1) * kCell < leastDistance;
        if (!mayHoldNearer) break; // and no farther ring does
        VisitRing(middleX, middleY, ring, [&](int x, int y) {
            const bool isOnMap = x >= 0 && y >= 0 && x < width_ && y < height_;
            if (!isOnMap) return;
            const int cell = y * width_ + x;
            const float distance = (CenterOf(cell) - point).Length();
            if (distance >= leastDistance || !accept(cell)) return;
            leastDistance = distance;
            nearest = cell;
        });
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

// Returns the target itself when a flyer can get there, or else the middle of the nearest cell to which he can.
Vec2 FlightMap::NearestReachable(Vec2 from, Vec2 target) const {
    const int start = StartFrom(from), end = CellAt(target);
    if (start == kNoCell) return target; // there is no free cell at all
    const int region = regions_[size_t(start)];
    const auto isReachable = [&](int cell) { return regions_[size_t(cell)] == region; };
    if (end != kNoCell && isReachable(end)) return target;
    return CenterOf(NearestCell(target, kAnyDistance, isReachable));
}

// Returns where a flyer gets away from a wall: the nearest free cell in sight. Beside a thin wall the nearest one of
// all may lie behind it, so that one counts only when none is in sight.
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
    LineAxis columns(at.x, way.x, std::abs(end % width_ - start % width_), 1);
    LineAxis rows(at.y, way.y, std::abs(end / width_ - start / width_), width_);
    int cell = start;
    while (IsFree(cell)) {
        const bool isAtEnd = columns.cellsLeft == 0 && rows.cellsLeft == 0;
        if (isAtEnd) return true;
        // The line goes on into the next column or the next row, whichever it comes to first.
        const bool isColumnFirst =
            rows.cellsLeft == 0 || (columns.cellsLeft > 0 && columns.partToNext < rows.partToNext);
        LineAxis& entered = isColumnFirst ? columns : rows;
        cell += entered.step;
        entered.EnterNextCell();
    }
    return false;
}

// Fills in the corners of the shortest way, the target last. Returns false when there is none.
bool FlightMap::FindWay(Vec2 from, Vec2 target, std::vector<Vec2>& corners) const {
    corners.clear();
    const bool hasMap = !regions_.empty(); // without an outline of the room there is none, and no wall to fly around
    if (!hasMap || IsClear(from, target)) {
        corners.push_back(target);
        return true;
    }
    const int start = StartFrom(from), end = CellAt(target);
    const bool isReachable = start != kNoCell && end != kNoCell && regions_[size_t(end)] == regions_[size_t(start)];
    if (!isReachable) return false;

    Scratch<Vec2> points;
    AddCellsBetween(start, end, points);
    points.push_back(target);
    const bool isAtWall = start != CellAt(from); // there no line is clear, so the way begins in the nearest free cell
    PullTight(isAtWall ? CenterOf(start) : from, points, corners);
    return true;
}

// Adds the middles of the cells on the shortest way between two.
void FlightMap::AddCellsBetween(int start, int end, std::vector<Vec2>& points) const {
    const std::vector<int>& nextCells = FindNextCells(start, end);
    for (int cell = nextCells[size_t(start)]; cell != kNoCell && cell != end; cell = nextCells[size_t(cell)])
        points.push_back(CenterOf(cell));
}

// Adds the corners of a way, and its end. A point is a corner only if the next one can't be seen from the last corner.
void FlightMap::PullTight(Vec2 start, const std::vector<Vec2>& way, std::vector<Vec2>& corners) const {
    Vec2 lastCorner = start;
    for (size_t i = 0; i + 1 < way.size(); ++i) {
        if (IsClear(lastCorner, way[i + 1])) continue;
        lastCorner = way[i];
        corners.push_back(lastCorner);
    }
    corners.push_back(way.back());
}

// Calls `visit(neighbour, costOfStep)` for each cell to which a flyer gets from this one in one step.
template <class Visit> void FlightMap::VisitNeighbours(int cell, const Visit& visit) const {
    for (int up = -1; up <= 1; ++up)
        for (int right = -1; right <= 1; ++right) {
            const bool isDiagonal = right != 0 && up != 0;
            if (MayStep(cell, right, up)) visit(cell + up * width_ + right, isDiagonal ? kDiagonal : kStraight);
        }
}

// Finds the shortest way (with A*). The result has for each cell on it the one that follows, and is valid until the
// next call. The search runs from the end back to the start, so that the way comes out in flying order.
const std::vector<int>& FlightMap::FindNextCells(int start, int end) const {
    static WaySearch search;
    search.costs.assign(regions_.size(), kAnyDistance);
    search.nextCells.assign(regions_.size(), kNoCell);
    search.open.clear();
    search.SetWay(end, kNoCell, 0, EstimateCost(end, start));
    while (!search.open.empty() && search.open.front().cell != start) {
        const auto [wholeCost, cell] = search.TakeCheapest();
        const float costToEnd = search.costs[size_t(cell)];
        const bool isOutdated = wholeCost > costToEnd + EstimateCost(cell, start);
        if (isOutdated) continue; // a shorter way to it was found meanwhile
        VisitNeighbours(cell, [&](int neighbour, float costOfStep) {
            const float cost = costToEnd + costOfStep;
            const bool isShorter = cost < search.costs[size_t(neighbour)];
            if (isShorter) search.SetWay(neighbour, cell, cost, EstimateCost(neighbour, start));
        });
    }
    return search.nextCells;
}

// Returns what the way between two cells costs when no wall is between: diagonally, and then straight.
float FlightMap::EstimateCost(int from, int to) const {
    const auto columns = float(std::abs(from % width_ - to % width_));
    const auto rows = float(std::abs(from / width_ - to / width_));
    return kStraight * std::max(columns, rows) + (kDiagonal - kStraight) * std::min(columns, rows);
}

// A diagonal step must not cut the corner of a wall, so the cells on both sides of it have to be free as well.
bool FlightMap::MayStep(int cell, int right, int up) const {
    const int column = cell % width_ + right, row = cell / width_ + up;
    const bool isOnMap = column >= 0 && row >= 0 && column < width_ && row < height_;
    return isOnMap && IsFree(cell + up * width_ + right) && IsFree(cell + right) && IsFree(cell + up * width_);
}

COMPONENT(FlightMap)
