#include "engine/physics/flying_agent.h"
#include "engine/physics/physics.h"
#include "engine/physics/shape.h"

#include <algorithm>

namespace {
constexpr float kCell = 0.5f; // finer than any gap that a flyer fits through
constexpr float kSight = 6;   // units: farther than the way out of any slot
constexpr float kStraight = 10, kDiagonal = 14;
constexpr int kFree = -1; // a cell that has no region yet

Ref<FlightMap> current;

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
    return isInside ? int(at.y) * width_ + int(at.x) : -1;
}

Vec2 FlightMap::CenterOf(int cell) const {
    return corner_ + Vec2{float(cell % width_) + 0.5f, float(cell / width_) + 0.5f} * kCell;
}

int FlightMap::NearestFree(Vec2 point, int region, bool inSight) const {
    int middleX = std::clamp(int((point.x - corner_.x) / kCell), 0, std::max(width_ - 1, 0));
    int middleY = std::clamp(int((point.y - corner_.y) / kCell), 0, std::max(height_ - 1, 0));
    int nearest = -1;
    float least = inSight ? kSight : std::numeric_limits<float>::max();
    // Searches ring by ring around the point, until no farther ring can hold a nearer cell.
    for (int ring = 0; ring < std::max(width_, height_) && float(ring - 1) * kCell < least; ++ring)
        for (int y = std::max(middleY - ring, 0); y <= std::min(middleY + ring, height_ - 1); ++y) {
            bool isFullRow = std::abs(y - middleY) == ring;
            for (int x = middleX - ring; x <= middleX + ring; x += isFullRow || ring == 0 ? 1 : 2 * ring) {
                if (x < 0 || x >= width_) continue;
                int cell = y * width_ + x, its = regions_[size_t(cell)];
                if (its == 0 || (region != 0 && its != region)) continue;
                const Vec2 way = CenterOf(cell) - point;
                const float distance = way.Length();
                if (distance >= least || (inSight && Physics::Ray(point, way, distance, kWalls))) continue;
                least = distance, nearest = cell;
            }
        }
    return nearest;
}

Vec2 FlightMap::NearestReachable(Vec2 from, Vec2 target) const {
    int start = CellAt(from), end = CellAt(target);
    if (start < 0 || regions_[size_t(start)] == 0) start = NearestFree(from, 0); // pressed against a wall
    if (start < 0) return target;
    int region = regions_[size_t(start)];
    if (end >= 0 && regions_[size_t(end)] == region) return target;
    return CenterOf(NearestFree(target, region));
}

// Beside a thin wall the nearest free cell of all may lie behind it.
Vec2 FlightMap::WayOut(Vec2 from) const {
    int cell = NearestFree(from, 0, true);
    if (cell < 0) cell = NearestFree(from, 0);
    return cell < 0 ? from : CenterOf(cell);
}

// Goes through every cell that the line touches: when a line is clear, each piece of it is.
bool FlightMap::IsClear(Vec2 from, Vec2 to) const {
    const int start = CellAt(from), end = CellAt(to);
    if (start < 0 || end < 0) return false;
    const Vec2 at = (from - corner_) / kCell, way = (to - from) / kCell;
    int columns = std::abs(end % width_ - start % width_), rows = std::abs(end / width_ - start / width_);
    // Which part of the line lies before the next column or row.
    const auto untilNext = [](float place, float length) {
        const float inCell = place - std::floor(place);
        return (length > 0 ? 1 - inCell : inCell) / std::abs(length);
    };
    float column = untilNext(at.x, way.x), row = untilNext(at.y, way.y);
    for (int cell = start;;) {
        if (regions_[size_t(cell)] == 0) return false;
        if (columns + rows == 0) return true;
        if (rows == 0 || (columns > 0 && column < row))
            --columns, cell += way.x > 0 ? 1 : -1, column += 1 / std::abs(way.x);
        else
            --rows, cell += way.y > 0 ? width_ : -width_, row += 1 / std::abs(way.y);
    }
}

bool FlightMap::FindWay(Vec2 from, Vec2 target, std::vector<Vec2>& corners) const {
    corners.clear();
    if (regions_.empty() || IsClear(from, target)) {
        corners.push_back(target);
        return true;
    }
    int start = CellAt(from), end = CellAt(target);
    if (start < 0 || regions_[size_t(start)] == 0) start = NearestFree(from, 0);
    if (start < 0 || end < 0 || regions_[size_t(end)] != regions_[size_t(start)]) return false;

    const std::vector<int>& next = Search(start, end);
    // Pulls the way tight: from each corner it leads straight to the farthest cell that can be seen.
    Vec2 corner = start == CellAt(from) ? from : CenterOf(start);
    for (int cell = next[size_t(start)]; cell >= 0 && cell != end; cell = next[size_t(cell)]) {
        int behind = next[size_t(cell)];
        if (IsClear(corner, behind == end ? target : CenterOf(behind))) continue;
        corner = CenterOf(cell);
        corners.push_back(corner);
    }
    corners.push_back(target);
    return true;
}

// The usual search with an estimate, from the end back, so that the way comes out in flying order: the result has for
// each cell on it the one that follows, and -1 for cells that lead nowhere.
const std::vector<int>& FlightMap::Search(int start, int end) const {
    struct Node {
        float guess;
        int cell;
        bool operator<(const Node& other) const { return guess > other.guess; }
    };
    static std::vector<float> costs; // kept for their memory
    static std::vector<int> next;
    static std::vector<Node> open;
    costs.assign(regions_.size(), std::numeric_limits<float>::max());
    next.assign(regions_.size(), -1);
    open.clear();
    auto estimate = [&](int cell) {
        auto x = float(std::abs(cell % width_ - start % width_)), y = float(std::abs(cell / width_ - start / width_));
        return kStraight * std::max(x, y) + (kDiagonal - kStraight) * std::min(x, y);
    };
    costs[size_t(end)] = 0;
    open.push_back({estimate(end), end});
    while (!open.empty() && open.front().cell != start) {
        std::pop_heap(open.begin(), open.end());
        auto [guess, cell] = open.back();
        open.pop_back();
        if (guess > costs[size_t(cell)] + estimate(cell)) continue; // a shorter way to it was found meanwhile
        for (int y = -1; y <= 1; ++y)
            for (int x = -1; x <= 1; ++x) {
                int column = cell % width_ + x, row = cell / width_ + y;
                if (column < 0 || row < 0 || column >= width_ || row >= height_) continue;
                int neighbour = row * width_ + column;
                if (regions_[size_t(neighbour)] == 0 || regions_[size_t(cell + x)] == 0 ||
                    regions_[size_t(neighbour - x)] == 0)
                    continue; // no cutting of corners
                float cost = costs[size_t(cell)] + (x != 0 && y != 0 ? kDiagonal : kStraight);
                if (cost >= costs[size_t(neighbour)]) continue;
                costs[size_t(neighbour)] = cost;
                next[size_t(neighbour)] = cell;
                open.push_back({cost + estimate(neighbour), neighbour});
                std::push_heap(open.begin(), open.end());
            }
    }
    return next;
}

COMPONENT(FlightMap)
