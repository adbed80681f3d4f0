#include "engine/scenes/room_drawing.h"

#include "engine/log.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <utility>

namespace {
constexpr float kCorridor = 6; // how far an opening goes on: heroes are held 3.2 beyond it, out of sight
constexpr int kThickest = 4;   // characters of wall that an opening leads through
constexpr float kCorner = 0.3f, kUneven = 0.35f;
// Units of rock that a floor's edge covers, that what grows on it is high, and that an outline is wide.
constexpr float kEdgeDepth = 1, kGrowthHeight = 1.6f, kOutline = 0.15f;

using Side = RoomDrawing::Side;

struct Point {
    int x, y; // characters or their corners, y down
    auto operator<=>(const Point&) const = default;
    Point operator+(Point other) const { return {x + other.x, y + other.y}; }
    Point operator-(Point other) const { return {x - other.x, y - other.y}; }
};

struct Grid {
    std::vector<std::string> rows;
    int width = 0, height = 0;

    char At(int x, int y) const {
        return x < 0 || y < 0 || x >= width || y >= height ? '#' : rows[size_t(y)][size_t(x)];
    }
    char At(Point at) const { return At(at.x, at.y); }
    bool Rock(int x, int y) const { return At(x, y) == '#' || At(x, y) == '~'; }
    bool Rock(Point at) const { return Rock(at.x, at.y); }
    Vec2 Place(float x, float y) const {
        return {(x - float(width) / 2) * RoomDrawing::kColumn, (float(height) / 2 - y) * RoomDrawing::kRow};
    }
    Vec2 Place(Point corner) const { return Place(float(corner.x), float(corner.y)); }
};

// A gap in the edge, with the wall that fills it when it is closed.
struct Gap {
    Side side;
    int from, to; // along the edge
    int depth;    // of the wall, in characters
    // The corners where the closed wall would be, in the direction of the outline.
    Point first, second;
};

// A corner of an outline while it is drawn.
struct Corner {
    Vec2 at;
    int gap = -1;           // it belongs to this opening
    bool keep = false;      // stays as it is
    bool soft = false;      // the edge that starts here is a hillside
    bool isOutside = false; // at the far end of an opening
};

Grid Read(std::string_view text) {
    Grid grid;
    for (size_t from = 0; from < text.size();) {
        size_t to = std::min(text.find('\n', from), text.size());
        std::string row(text.substr(from, to - from));
        while (!row.empty() && (row.back() == ' ' || row.back() == '\r')) row.pop_back();
        grid.rows.push_back(std::move(row));
        from = to + 1;
    }
    while (!grid.rows.empty() && grid.rows.front().empty()) grid.rows.erase(grid.rows.begin());
    while (!grid.rows.empty() && grid.rows.back().empty()) grid.rows.pop_back();
    if (grid.rows.empty()) throw RoomDrawing::Fault(0, "the drawing is empty");
    size_t indent = std::string::npos;
    for (const std::string& row : grid.rows) indent = std::min(indent, row.find_first_not_of(' '));
    for (std::string& row : grid.rows) row.erase(0, indent);
    grid.width = int(grid.rows[0].size());
    for (size_t y = 0; y < grid.rows.size(); ++y)
        if (int(grid.rows[y].size()) > grid.width)
            throw RoomDrawing::Fault(int(y), Join("this line is ", grid.rows[y].size(),
                                                  " characters wide, the first one only ", grid.width));
    grid.height = int(grid.rows.size());
    for (std::string& row : grid.rows) row.resize(size_t(grid.width), ' ');
    return grid;
}

// Returns a character by its place along an edge and its depth from there.
Point FromEdge(const Grid& grid, Side side, int along, int depth) {
    if (side == Side::Left) return {depth, along};
    if (side == Side::Right) return {grid.width - 1 - depth, along};
    return {along, side == Side::Up ? depth : grid.height - 1 - depth};
}

int Thickness(const Grid& grid, Side side, int along) {
    int depth = 0;
    for (Point at = FromEdge(grid, side, along, 0); depth < kThickest && grid.Rock(at);)
        at = FromEdge(grid, side, along, ++depth);
    return depth;
}

void ExpectWayThrough(const Grid& grid, const Gap& gap) {
    const bool isWall = gap.side == Side::Left || gap.side == Side::Right;
    for (int along = gap.from; along < gap.to; ++along)
        for (int depth = 1; depth < std::max(gap.depth, 2); ++depth)
            if (const Point at = FromEdge(grid, gap.side, along, depth); grid.Rock(at))
                throw RoomDrawing::Fault(at.y, Join("the edge has a hole that leads nowhere",
                                                    isWall ? ": is this line as long as the first one?" : ""));
}

std::vector<Gap> FindGaps(const Grid& grid) {
    std::vector<Gap> gaps;
    const int w = grid.width, h = grid.height;
    for (auto [x, y] : {Point{0, 0}, Point{w - 1, 0}, Point{0, h - 1}, Point{w - 1, h - 1}})
        if (!grid.Rock(x, y)) throw RoomDrawing::Fault(y, "the corners of a room must be rock: put a '#' there");
    for (Side side : {Side::Left, Side::Right, Side::Up, Side::Down}) {
        const bool isWall = side == Side::Left || side == Side::Right;
        auto open = [&](int i) { return Thickness(grid, side, i) == 0; };
        for (int i = 0, end = isWall ? h : w; i < end; ++i) {
            if (!open(i)) continue;
            int from = i;
            while (open(i)) ++i;
            const int depth = std::min(Thickness(grid, side, from - 1), Thickness(grid, side, i));
            Gap gap{side, from, i, depth, {}, {}};
            ExpectWayThrough(grid, gap);
            if (side == Side::Left) gap.first = {depth, i}, gap.second = {depth, from};
            if (side == Side::Right) gap.first = {w - depth, from}, gap.second = {w - depth, i};
            if (side == Side::Up) gap.first = {from, depth}, gap.second = {i, depth};
            if (side == Side::Down) gap.first = {i, h - depth}, gap.second = {from, h - depth};
            gaps.push_back(gap);
        }
    }
    return gaps;
}

void Close(Grid& grid, const Gap& gap) {
    for (int along = gap.from; along < gap.to; ++along)
        for (int depth = 0; depth < gap.depth; ++depth) {
            const Point at = FromEdge(grid, gap.side, along, depth);
            grid.rows[size_t(at.y)][size_t(at.x)] = '#';
        }
}

// All edges between air and rock, linked to loops. Air is on the right: around the room they run clockwise.
struct Loop {
    std::vector<Point> corners;
    std::vector<bool> soft; // for the edge that starts at each corner
    double area = 0;        // positive around air
};

std::vector<Loop> Trace(const Grid& grid) {
    struct Edge {
        Point to;
        bool soft;
    };
    std::map<Point, std::vector<Edge>> edges;
    auto add = [&](Point from, Point to, int rockX, int rockY) {
        if (grid.Rock(rockX, rockY)) edges[from].push_back({to, grid.At(rockX, rockY) == '~'});
    };
    for (int y = 0; y < grid.height; ++y)
        for (int x = 0; x < grid.width; ++x) {
            if (grid.Rock(x, y)) continue;
            add({x, y}, {x + 1, y}, x, y - 1);
            add({x + 1, y}, {x + 1, y + 1}, x + 1, y);
            add({x + 1, y + 1}, {x, y + 1}, x, y + 1);
            add({x, y + 1}, {x, y}, x - 1, y);
        }
    std::vector<Loop> loops;
    while (!edges.empty()) {
        Loop loop;
        const Point start = edges.begin()->first;
        Point at = start, before{};
        do {
            std::vector<Edge>& ways = edges.at(at);
            // Where two rocks touch at a corner they hold together: turn right, around the same piece of air.
            size_t way = 0;
            for (size_t i = 0; i < ways.size(); ++i) {
                const Point in = at - before, out = ways[i].to - at;
                if (in.x * out.y - in.y * out.x > 0) way = i;
            }
            Edge edge = ways[way];
            ways.erase(ways.begin() + long(way));
            if (ways.empty()) edges.erase(at);
            loop.corners.push_back(at);
            loop.soft.push_back(edge.soft);
            loop.area += at.x * edge.to.y - edge.to.x * at.y;
            before = std::exchange(at, edge.to);
        } while (at != start);
        loops.push_back(std::move(loop));
    }
    return loops;
}

// Returns the loop's corners without those on straight lines, but with those of the openings.
std::vector<Corner> Corners(const Grid& grid, const Loop& loop, const std::vector<Gap>& gaps) {
    std::vector<Corner> corners;
    const size_t count = loop.corners.size();
    for (size_t i = 0; i < count; ++i) {
        const Point a = loop.corners[(i + count - 1) % count], b = loop.corners[i], c = loop.corners[(i + 1) % count];
        const bool isStraight = (a.x == b.x && b.x == c.x) || (a.y == b.y && b.y == c.y);
        const bool isSoft = loop.soft[i], changes = loop.soft[(i + count - 1) % count] != isSoft;
        for (size_t g = 0; g < gaps.size(); ++g) {
            if (gaps[g].second != b) continue;
            // The outline comes from outside. On a corner of the room that corner stays, for when the opening closes.
            if (isStraight) corners.push_back({grid.Place(b), int(g), true, isSoft});
        }
        const bool meetsGap =
            std::any_of(gaps.begin(), gaps.end(), [&](const Gap& gap) { return gap.first == b || gap.second == b; });
        if (!isStraight || (changes && !meetsGap)) corners.push_back({grid.Place(b), -1, meetsGap, isSoft});
        for (size_t g = 0; g < gaps.size(); ++g) {
            const Gap& gap = gaps[g];
            if (gap.first != b) continue;
            if (isStraight) corners.push_back({grid.Place(b), int(g), true, false});
            constexpr Vec2 kOut[] = {{0, kCorridor}, {kCorridor, 0}, {0, -kCorridor}, {-kCorridor, 0}};
            const Vec2 half(float(grid.width) / 2 * RoomDrawing::kColumn, float(grid.height) / 2 * RoomDrawing::kRow);
            for (Point p : {gap.first, gap.second}) {
                Vec2 outside = grid.Place(p);
                if (gap.side == Side::Left || gap.side == Side::Right)
                    outside.x = std::copysign(half.x, kOut[int(gap.side)].x) + kOut[int(gap.side)].x;
                else
                    outside.y = std::copysign(half.y, kOut[int(gap.side)].y) + kOut[int(gap.side)].y;
                corners.push_back({outside, int(g), true, false, true});
            }
        }
    }
    return corners;
}

// Returns a number from 0 to 1, always the same for the same place.
float Chance(Vec2 at) {
    float value = std::sin(at.x * 12.9898f + at.y * 78.233f) * 43758.547f;
    return value - std::floor(value);
}

// Turns the corners into a line drawn by hand: corners are cut, ceilings uneven, steps of hillsides melt. Floors and
// walls stay level and upright, because heroes run and slide on them.
std::vector<Corner> Ink(const std::vector<Corner>& corners) {
    std::vector<Corner> line;
    const size_t count = corners.size();
    for (size_t i = 0; i < count; ++i) {
        const Corner& before = corners[(i + count - 1) % count];
        const Corner& corner = corners[i];
        const Corner& after = corners[(i + 1) % count];
        const Vec2 in = corner.at - before.at, out = after.at - corner.at;
        const float inLength = in.Length(), outLength = out.Length();
        const Vec2 back = in * (-1 / inLength), on = out * (1 / outLength);

        // Heroes stand in the corners of a floor, so these stay sharp.
        const bool meetsFloor = in.Cross(out) < 0 && (back.x > 0.9f || on.x < -0.9f);
        if (corner.keep || in.Cross(out) == 0 || (meetsFloor && !before.soft && !corner.soft)) {
            line.push_back(corner);
        } else if (!before.soft || !corner.soft) {
            const float cut = kCorner + kCorner * Chance(corner.at);
            const float inCut = std::min(cut, inLength / 3), outCut = std::min(cut * 0.8f, outLength / 3);
            line.push_back({corner.at + back * inCut});
            line.push_back({corner.at + (back * inCut + on * outCut) * 0.3f});
            line.push_back({corner.at + on * outCut});
        }
        if (corner.soft) {
            // The middle of each step; long ones keep their level.
            if (outLength > 4) line.push_back({corner.at + on * 1.5f});
            if (outLength > 4)
                line.push_back({after.at - on * 1.5f});
            else
                line.push_back({corner.at + out * 0.5f});
        } else if (on.x > 0.9f && outLength > 4 && !corner.isOutside && !after.isOutside) {
            // Air is on the right of the line, so what runs to the right is a ceiling or the underside of an island.
            // That of an opening stays straight: a bump in it would be left over when the opening is walled up.
            const int pieces = int(outLength / 3);
            for (int piece = 1; piece < pieces; ++piece) {
                Vec2 at = corner.at + out * (float(piece) / float(pieces));
                at = at + Vec2(Chance(at) - 0.5f, Chance(at * 1.7f) * kUneven);
                line.push_back({at});
            }
        }
    }
    return line;
}

std::vector<Vec2> Take(const std::vector<Corner>& line, std::vector<RoomDrawing::Opening>& openings,
                       std::vector<int> RoomDrawing::Opening::*list) {
    std::vector<Vec2> vertices;
    for (const Corner& corner : line) {
        if (corner.gap >= 0) (openings[size_t(corner.gap)].*list).push_back(int(vertices.size()));
        vertices.push_back(corner.at);
    }
    return vertices;
}

// Rock that is seen behind the front: it reaches one character further in from the walls and from above.
Grid Thicker(const Grid& grid) {
    Grid thicker = grid;
    for (int y = 0; y < grid.height; ++y)
        for (int x = 0; x < grid.width; ++x)
            for (auto [rockX, rockY] : {Point{x - 1, y}, Point{x + 1, y}, Point{x, y - 1}})
                if (!grid.Rock(x, y) && grid.Rock(rockX, rockY))
                    thicker.rows[size_t(y)][size_t(x)] = grid.At(rockX, rockY);
    return thicker;
}

// Floors and spikes: signs of a kind that stand in a line make one strip.
struct StripKind {
    char mark;
    Point along;   // to the next character
    Point rock;    // to the rock that spikes stand on
    Point edge;    // from a character's top left corner to the line on which the strip lies
    bool isTurned; // it runs against `along`, so that its free side is on the left
};
constexpr StripKind kStrips[] = {{'=', {1, 0}, {0, 0}, {0, 0}, false},
                                 {'^', {1, 0}, {0, 1}, {0, 1}, false},
                                 {'v', {1, 0}, {0, -1}, {0, 0}, true},
                                 {'<', {0, 1}, {1, 0}, {1, 0}, true},
                                 {'>', {0, 1}, {-1, 0}, {0, 0}, false}};

// Returns the first character behind the strip.
Point FindEnd(const Grid& grid, const StripKind& kind, Point at) {
    for (; grid.At(at) == kind.mark; at = at + kind.along)
        if (kind.mark != '=' && !grid.Rock(at + kind.rock))
            throw RoomDrawing::Fault(at.y, Join("the spikes '", kind.mark, "' need rock behind them"));
    return at;
}

template <class Ground> void ReadStrips(const Grid& grid, Ground& room) {
    for (const StripKind& kind : kStrips)
        for (int y = 0; y < grid.height; ++y)
            for (int x = 0; x < grid.width; ++x) {
                const Point start{x, y};
                if (grid.At(start) != kind.mark || grid.At(start - kind.along) == kind.mark) continue;
                RoomDrawing::Strip strip{grid.Place(start + kind.edge),
                                         grid.Place(FindEnd(grid, kind, start) + kind.edge)};
                if (kind.isTurned) std::swap(strip.from, strip.to);
                (kind.mark == '=' ? room.floors : room.spikes).push_back(strip);
            }
}

char Mirrored(char sign) {
    return sign == '<' ? '>' : sign == '>' ? '<' : sign;
}

void Mirror(Grid& grid) {
    for (std::string& row : grid.rows) {
        std::ranges::reverse(row);
        std::ranges::transform(row, row.begin(), Mirrored);
    }
}

std::vector<Vec2> Island(const Grid& grid, const Loop& loop) {
    std::vector<Vec2> island;
    for (const Corner& corner : Ink(Corners(grid, loop, {}))) island.push_back(corner.at);
    std::ranges::reverse(island);
    return island;
}

// A grid of the same size, with sign(x, y) in each place.
template <class Sign> Grid Redrawn(Grid grid, const Sign& sign) {
    for (int y = 0; y < grid.height; ++y)
        for (int x = 0; x < grid.width; ++x) grid.rows[size_t(y)][size_t(x)] = sign(x, y);
    return grid;
}

// Rock that reaches one character into the room's own rock, so that no gap is seen between the two.
std::vector<std::vector<Vec2>> ReadBlocks(const Grid& grid, char letter, char sign) {
    const Grid alone = Redrawn(grid, [&](int x, int y) {
        const bool touches = grid.At(x - 1, y) == letter || grid.At(x + 1, y) == letter ||
                             grid.At(x, y - 1) == letter || grid.At(x, y + 1) == letter;
        const bool isInside = x > 0 && y > 0 && x + 1 < grid.width && y + 1 < grid.height;
        return isInside && (grid.At(x, y) == letter || (touches && grid.Rock(x, y))) ? sign : ' ';
    });
    std::vector<std::vector<Vec2>> blocks;
    for (const Loop& loop : Trace(alone))
        if (loop.area < 0) blocks.push_back(Island(alone, loop));
    return blocks;
}

// Returns the patch over the ground's edge where a piece stands on it, from one column of a line to before another. The
// piece keeps its own edge above and its outline at the sides.
std::vector<Vec2> Joint(const Grid& grid, char letter, int from, int to, int y) {
    int top = 0; // the line of its lowest upper edge
    for (int x = from; x < to; ++x) {
        int highest = y;
        while (grid.At(x, highest - 1) == letter) --highest;
        top = std::max(top, highest);
    }
    const float ground = grid.Place({from, y + 1}).y, roof = grid.Place({from, top}).y;
    const float low = ground - kEdgeDepth, high = std::min(ground + kGrowthHeight, roof - kEdgeDepth);
    const float left = grid.Place({from, y}).x + (grid.Rock(from - 1, y) ? 0 : kOutline);
    const float right = grid.Place({to, y}).x - (grid.Rock(to, y) ? 0 : kOutline);
    return {{left, low}, {left, high}, {right, high}, {right, low}};
}

std::vector<std::vector<Vec2>> ReadJoints(const Grid& grid, char letter) {
    const auto standsOnRock = [&](int x, int y) { return grid.At(x, y) == letter && grid.Rock(x, y + 1); };
    std::vector<std::vector<Vec2>> joints;
    for (int y = 0; y < grid.height; ++y)
        for (int x = 0; x < grid.width; ++x) {
            const int from = x;
            while (standsOnRock(x, y)) ++x;
            if (x > from) joints.push_back(Joint(grid, letter, from, x, y));
        }
    return joints;
}

RoomDrawing::Piece ReadPiece(const Grid& grid, char letter, char sign, const std::map<char, char>& ground) {
    RoomDrawing::Piece piece;
    if (sign == '#' || sign == '~') return {ReadBlocks(grid, letter, sign), {}, {}, ReadJoints(grid, letter)};
    ReadStrips(Redrawn(grid,
                       [&](int x, int y) {
                           const auto other = ground.find(grid.At(x, y));
                           const bool isBlock = other != ground.end() && other->second == '#';
                           return grid.At(x, y) == letter ? sign : isBlock || grid.Rock(x, y) ? '#' : ' ';
                       }),
               piece);
    return piece;
}

bool LiesIn(const RoomDrawing::Strip& floor, const Gap& gap, const Grid& grid) {
    const Vec2 right = grid.Place(gap.first), left = grid.Place(gap.second);
    return gap.side == Side::Down && floor.from.x >= left.x && floor.to.x <= right.x && floor.from.y <= left.y;
}

// A melted slope rises into the character above its step. What stands there would begin inside the rock, and fall out
// of the room. `floorsRun` is 1 where the outline's floors run to the right, and -1 where they run to the left.
void LiftOntoSlope(Vec2& place, const std::vector<Vec2>& outline, float floorsRun) {
    for (size_t i = 0; i < outline.size(); ++i) {
        const Vec2 from = outline[i], way = outline[(i + 1) % outline.size()] - from;
        if (way.x * floorsRun <= 0) continue;
        const float along = (place.x - from.x) / way.x, ground = from.y + along * way.y;
        if (along >= 0 && along <= 1 && ground > place.y && ground < place.y + RoomDrawing::kRow) place.y = ground;
    }
}

// Letters and other signs stand for objects, unless they are ground.
std::vector<RoomDrawing::Mark> ReadMarks(const Grid& grid, const std::map<char, char>& ground) {
    std::vector<RoomDrawing::Mark> marks;
    for (int y = 0; y < grid.height; ++y)
        for (int x = 0; x < grid.width; ++x)
            if (!std::strchr("#~=^v<> .", grid.At(x, y)) && !ground.contains(grid.At(x, y)))
                marks.push_back({grid.At(x, y), grid.Place(float(x) + 0.5f, float(y) + 1), y});
    return marks;
}

void AddOpening(const Grid& grid, const Gap& gap, RoomDrawing& room) {
    for (RoomDrawing::Strip& floor : room.floors)
        if (LiesIn(floor, gap, grid)) floor.opening = int(room.openings.size());
    const float middle = float(gap.from + gap.to) / 2;
    const Vec2 place = gap.side == Side::Left    ? grid.Place(0, middle)
                       : gap.side == Side::Right ? grid.Place(float(grid.width), middle)
                       : gap.side == Side::Up    ? grid.Place(middle, 0)
                                                 : grid.Place(middle, float(grid.height));
    room.openings.push_back({gap.side, place, {}, {}});
}

void DrawFront(const Grid& grid, const std::vector<Gap>& gaps, RoomDrawing& room) {
    for (const Loop& loop : Trace(grid)) {
        if (loop.area > 0 && !room.walls.empty())
            throw RoomDrawing::Fault(loop.corners.front().y,
                                     "nobody gets into this hollow: open a way or fill it with '#'");
        if (loop.area > 0)
            room.walls = Take(Ink(Corners(grid, loop, gaps)), room.openings, &RoomDrawing::Opening::vertices);
        else
            room.islands.push_back(Island(grid, loop));
    }
    if (room.walls.empty()) throw RoomDrawing::Fault(0, "the drawing has no room in it: leave some air");
}

// Moves a gap's corners to where the rock behind the front has them. There a wide opening is narrower.
void MoveBehind(Gap& gap) {
    const int narrower = gap.to - gap.from > 2 ? 1 : 0;
    const std::pair<Point, Point> moves[] = {{{narrower, 1}, {-narrower, 1}}, // Up, and the others as in Side
                                             {{-1, narrower}, {-1, 0}},
                                             {{-narrower, 0}, {narrower, 0}},
                                             {{1, 0}, {1, narrower}}};
    const auto& [first, second] = moves[int(gap.side)];
    gap.first = gap.first + first;
    gap.second = gap.second + second;
}

// Narrow places may fall apart behind the front: the widest piece counts.
void DrawBack(const Grid& front, std::vector<Gap> gaps, RoomDrawing& room) {
    const Grid grid = Thicker(front);
    const std::vector<Loop> loops = Trace(grid);
    const auto widest = std::ranges::max_element(loops, {}, &Loop::area);
    if (widest == loops.end() || widest->area <= 0) return;
    const auto has = [&](Point corner) { return std::ranges::count(widest->corners, corner) > 0; };
    for (Gap& gap : gaps) {
        MoveBehind(gap);
        if (!has(gap.first) || !has(gap.second)) gap.first = gap.second = {-1, -1};
    }
    room.back = Take(Ink(Corners(grid, *widest, gaps)), room.openings, &RoomDrawing::Opening::backVertices);
}
}

RoomDrawing::RoomDrawing(std::string_view text, const std::map<char, char>& ground, bool isMirrored) {
    Grid grid = Read(text);
    if (isMirrored) Mirror(grid);
    size = {float(grid.width) * kColumn, float(grid.height) * kRow};
    ReadStrips(grid, *this);
    for (const auto& [letter, sign] : ground)
        pieces[letter] = ReadPiece(grid, letter, isMirrored ? Mirrored(sign) : sign, ground);
    marks = ReadMarks(grid, ground);

    const std::vector<Gap> gaps = FindGaps(grid);
    for (const Gap& gap : gaps) AddOpening(grid, gap, *this);
    for (const Gap& gap : gaps) Close(grid, gap);
    DrawFront(grid, gaps, *this);
    DrawBack(grid, gaps, *this);
    for (Mark& mark : marks) {
        LiftOntoSlope(mark.position, walls, -1);
        for (const std::vector<Vec2>& island : islands) LiftOntoSlope(mark.position, island, 1);
    }
}
