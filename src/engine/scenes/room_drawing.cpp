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
constexpr float kLongEdge = 4; // longer ones aren't drawn with one stroke
// Units of rock that a floor's edge covers, that what grows on it is high, and that an outline is wide.
constexpr float kEdgeDepth = 1, kGrowthHeight = 1.6f, kOutline = 0.15f;

using Side = RoomDrawing::Side;

bool IsUpright(Side edge) {
    return edge == Side::Left || edge == Side::Right;
}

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
    // The inner corners of that wall. The outline, which runs clockwise, comes to `first` and goes on from `second`.
    Point first, second;
};
constexpr Point kNowhere{-1, -1}; // no outline passes there

// A corner of an outline while it is drawn.
struct Corner {
    Vec2 at = {};
    int gap = -1;           // the number of the opening that it belongs to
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
    for (int along = gap.from; along < gap.to; ++along)
        for (int depth = 1; depth < std::max(gap.depth, 2); ++depth)
            if (const Point at = FromEdge(grid, gap.side, along, depth); grid.Rock(at))
                throw RoomDrawing::Fault(at.y,
                                         Join("the edge has a hole that leads nowhere",
                                              IsUpright(gap.side) ? ": is this line as long as the first one?" : ""));
}

void ExpectSolidCorners(const Grid& grid) {
    const int right = grid.width - 1, bottom = grid.height - 1;
    for (auto [x, y] : {Point{0, 0}, Point{right, 0}, Point{0, bottom}, Point{right, bottom}})
        if (!grid.Rock(x, y)) throw RoomDrawing::Fault(y, "the corners of a room must be rock: put a '#' there");
}

// Describes the gap between two places along an edge. Its wall is as thick as the thinner one of those beside it.
Gap MakeGap(const Grid& grid, Side side, int from, int to) {
    const int depth = std::min(Thickness(grid, side, from - 1), Thickness(grid, side, to));
    const int right = grid.width - depth, bottom = grid.height - depth;
    if (side == Side::Left) return {side, from, to, depth, {depth, to}, {depth, from}};
    if (side == Side::Right) return {side, from, to, depth, {right, from}, {right, to}};
    if (side == Side::Up) return {side, from, to, depth, {from, depth}, {to, depth}};
    return {side, from, to, depth, {to, bottom}, {from, bottom}};
}

std::vector<Gap> FindGaps(const Grid& grid) {
    ExpectSolidCorners(grid); // so every gap ends before its edge does
    std::vector<Gap> gaps;
    for (Side side : {Side::Left, Side::Right, Side::Up, Side::Down}) {
        const int length = IsUpright(side) ? grid.height : grid.width;
        const auto isOpen = [&](int along) { return !grid.Rock(FromEdge(grid, side, along, 0)); };
        for (int along = 0; along < length; ++along) {
            const int from = along;
            while (isOpen(along)) ++along;
            if (along == from) continue;
            gaps.push_back(MakeGap(grid, side, from, along));
            ExpectWayThrough(grid, gaps.back());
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

// Edges between air and rock, linked to a loop. Air is on the right: around the room they run clockwise.
struct Loop {
    std::vector<Point> corners;
    std::vector<bool> soft; // for the edge that starts at each corner
    double area = 0;        // twice as large as the loop's, and negative around rock
    bool IsAroundAir() const { return area > 0; }
};

struct Edge {
    Point to;
    bool soft;
};
using Edges = std::map<Point, std::vector<Edge>>; // by the point at which they start

// Returns the edges around each character of air, where rock is beside it.
Edges FindEdges(const Grid& grid) {
    Edges edges;
    const auto addIfRock = [&](Point rock, Point from, Point to) {
        if (grid.Rock(rock)) edges[from].push_back({to, grid.At(rock) == '~'});
    };
    for (int y = 0; y < grid.height; ++y)
        for (int x = 0; x < grid.width; ++x) {
            if (grid.Rock(x, y)) continue;
            const Point topLeft{x, y}, topRight{x + 1, y}, bottomLeft{x, y + 1}, bottomRight{x + 1, y + 1};
            addIfRock({x, y - 1}, topLeft, topRight);
            addIfRock({x + 1, y}, topRight, bottomRight);
            addIfRock({x, y + 1}, bottomRight, bottomLeft);
            addIfRock({x - 1, y}, bottomLeft, topLeft);
        }
    return edges;
}

// An outline has come from `before` to `at`: takes the edge on which it goes on. There are two where two rocks touch at
// a corner. These hold together, so the outline turns right, around the same piece of air.
Edge TakeNextEdge(Edges& edges, Point before, Point at) {
    std::vector<Edge>& ways = edges.at(at);
    const auto turnsRight = [&](const Edge& way) {
        const Point in = at - before, out = way.to - at;
        return in.x * out.y - in.y * out.x > 0;
    };
    auto next = std::ranges::find_if(ways, turnsRight);
    if (next == ways.end()) next = ways.begin();
    const Edge edge = *next;
    ways.erase(next);
    if (ways.empty()) edges.erase(at);
    return edge;
}

// Takes the edges of one loop, until it is back where it started.
Loop TakeLoop(Edges& edges) {
    Loop loop;
    const Point start = edges.begin()->first;
    Point before = start, at = start;
    do {
        const Edge edge = TakeNextEdge(edges, before, at);
        loop.corners.push_back(at);
        loop.soft.push_back(edge.soft);
        loop.area += at.x * edge.to.y - edge.to.x * at.y;
        before = at;
        at = edge.to;
    } while (at != start);
    return loop;
}

// Returns the outlines of all air and rock in the drawing.
std::vector<Loop> Trace(const Grid& grid) {
    Edges edges = FindEdges(grid);
    std::vector<Loop> loops;
    while (!edges.empty()) loops.push_back(TakeLoop(edges));
    return loops;
}

// Returns the place outside of the room that is straight behind a corner of an opening.
Vec2 OutsideOf(const Grid& grid, Side side, Point corner) {
    Vec2 place = grid.Place(corner);
    if (side == Side::Left) place.x = grid.Place(0, 0).x - kCorridor;
    if (side == Side::Right) place.x = grid.Place(float(grid.width), 0).x + kCorridor;
    if (side == Side::Up) place.y = grid.Place(0, 0).y + kCorridor;
    if (side == Side::Down) place.y = grid.Place(0, float(grid.height)).y - kCorridor;
    return place;
}

// Leads the outline out through an opening and along its far end.
void AddCornersOutside(const Grid& grid, const Gap& gap, int number, std::vector<Corner>& corners) {
    for (Point end : {gap.first, gap.second})
        corners.push_back({.at = OutsideOf(grid, gap.side, end), .gap = number, .keep = true, .isOutside = true});
}

// Returns the loop's corners without those on straight lines, but with those of the openings.
std::vector<Corner> Corners(const Grid& grid, const Loop& loop, const std::vector<Gap>& gaps) {
    std::vector<Corner> corners;
    const size_t count = loop.corners.size();
    for (size_t i = 0; i < count; ++i) {
        const size_t previous = (i + count - 1) % count;
        const Point before = loop.corners[previous], point = loop.corners[i], after = loop.corners[(i + 1) % count];
        const bool isStraight =
            (before.x == point.x && point.x == after.x) || (before.y == point.y && point.y == after.y);
        const bool isSoft = loop.soft[i], isEndOfHillside = loop.soft[previous] != isSoft;
        const bool isAtGap =
            std::ranges::any_of(gaps, [&](const Gap& gap) { return gap.first == point || gap.second == point; });
        const Vec2 at = grid.Place(point);

        // In this order: the outline comes back from an opening, passes its own corner, and leaves through an opening.
        for (int gap = 0; gap < int(gaps.size()); ++gap) {
            const bool comesBack = gaps[size_t(gap)].second == point;
            if (comesBack && isStraight) corners.push_back({.at = at, .gap = gap, .keep = true, .soft = isSoft});
        }
        // A corner of the room belongs to no opening, so that it stays when the opening beside it is walled up.
        const bool isOwnCorner = !isStraight || (isEndOfHillside && !isAtGap);
        if (isOwnCorner) corners.push_back({.at = at, .keep = isAtGap, .soft = isSoft});
        for (int gap = 0; gap < int(gaps.size()); ++gap) {
            const bool leaves = gaps[size_t(gap)].first == point;
            if (leaves && isStraight) corners.push_back({.at = at, .gap = gap, .keep = true});
            if (leaves) AddCornersOutside(grid, gaps[size_t(gap)], gap, corners);
        }
    }
    return corners;
}

// Returns a number from 0 to 1, always the same for the same place.
float Chance(Vec2 at) {
    float value = std::sin(at.x * 12.9898f + at.y * 78.233f) * 43758.547f;
    return value - std::floor(value);
}

// Cuts a corner off, unevenly as by hand, unless it has to stay sharp. Between the steps of a hillside it is left out.
void InkCorner(const Corner& before, const Corner& corner, const Corner& after, std::vector<Corner>& line) {
    const Vec2 in = corner.at - before.at, out = after.at - corner.at;
    const float inLength = in.Length(), outLength = out.Length();
    const Vec2 back = in * (-1 / inLength), on = out * (1 / outLength);
    const bool isStraight = in.Cross(out) == 0;
    const bool isBetweenSteps = before.soft && corner.soft, isBesideHillside = before.soft || corner.soft;
    // Heroes stand in the corners of a floor.
    const bool meetsFloor = in.Cross(out) < 0 && (back.x > 0.9f || on.x < -0.9f);
    if (corner.keep || isStraight || (meetsFloor && !isBesideHillside)) {
        line.push_back(corner);
        return;
    }
    if (isBetweenSteps) return;
    const float size = kCorner + kCorner * Chance(corner.at);
    const Vec2 toStart = back * std::min(size, inLength / 3), toEnd = on * std::min(size * 0.8f, outLength / 3);
    line.push_back({corner.at + toStart});
    line.push_back({corner.at + (toStart + toEnd) * 0.3f}); // so that the cut is round
    line.push_back({corner.at + toEnd});
}

// Draws a step of a hillside by its middle alone, so that the steps melt. Long ones keep their level.
void InkStep(Vec2 from, Vec2 to, std::vector<Corner>& line) {
    const Vec2 way = to - from;
    const float length = way.Length();
    if (length > kLongEdge) {
        const Vec2 inset = way * (1 / length) * 1.5f;
        line.push_back({from + inset});
        line.push_back({to - inset});
    } else {
        line.push_back({from + way * 0.5f});
    }
}

// Draws a ceiling with a bump about every three units.
void InkCeiling(Vec2 from, Vec2 to, std::vector<Corner>& line) {
    const Vec2 way = to - from;
    const int pieces = int(way.Length() / 3);
    for (int piece = 1; piece < pieces; ++piece) {
        const Vec2 at = from + way * (float(piece) / float(pieces));
        line.push_back({at + Vec2(Chance(at) - 0.5f, Chance(at * 1.7f) * kUneven)});
    }
}

// Air is on the right of the line, so what runs to the right is a ceiling or the underside of an island.
bool IsLongCeiling(Vec2 from, Vec2 to) {
    const Vec2 way = to - from;
    const float length = way.Length();
    return length > kLongEdge && way.x * (1 / length) > 0.9f;
}

// Turns the corners into a line drawn by hand: corners are cut, ceilings uneven, steps of hillsides melt. Floors and
// walls stay level and upright, because heroes run and slide on them.
std::vector<Corner> Ink(const std::vector<Corner>& corners) {
    std::vector<Corner> line;
    const size_t count = corners.size();
    for (size_t i = 0; i < count; ++i) {
        const Corner &before = corners[(i + count - 1) % count], &corner = corners[i],
                     &after = corners[(i + 1) % count];
        InkCorner(before, corner, after, line);
        // A bump in the ceiling of an opening would be left over when the opening is walled up.
        const bool isOfOpening = corner.isOutside || after.isOutside;
        if (corner.soft)
            InkStep(corner.at, after.at, line);
        else if (!isOfOpening && IsLongCeiling(corner.at, after.at))
            InkCeiling(corner.at, after.at, line);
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

// Adds the floors and spikes of a drawing to a room or to a piece of one.
template <class Ground> void ReadStrips(const Grid& grid, Ground& ground) {
    for (const StripKind& kind : kStrips)
        for (int y = 0; y < grid.height; ++y)
            for (int x = 0; x < grid.width; ++x) {
                const Point start{x, y};
                const bool beginsHere = grid.At(start) == kind.mark && grid.At(start - kind.along) != kind.mark;
                if (!beginsHere) continue;
                const Point end = FindEnd(grid, kind, start);
                RoomDrawing::Strip strip{grid.Place(start + kind.edge), grid.Place(end + kind.edge)};
                if (kind.isTurned) std::swap(strip.from, strip.to);
                const bool isFloor = kind.mark == '=';
                (isFloor ? ground.floors : ground.spikes).push_back(strip);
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

// Returns the outlines of a piece of rock, whose places have the letter. They reach one character into the room's own
// rock, so that no gap is seen between the two. `rock` is the sign for the kind of rock, '#' or '~'.
std::vector<std::vector<Vec2>> ReadBlocks(const Grid& grid, char letter, char rock) {
    const Grid alone = Redrawn(grid, [&](int x, int y) {
        const bool isBesidePiece = grid.At(x - 1, y) == letter || grid.At(x + 1, y) == letter ||
                                   grid.At(x, y - 1) == letter || grid.At(x, y + 1) == letter;
        const bool isOnEdge = x == 0 || y == 0 || x + 1 == grid.width || y + 1 == grid.height;
        const bool isPiece = grid.At(x, y) == letter || (isBesidePiece && grid.Rock(x, y));
        return isPiece && !isOnEdge ? rock : ' ';
    });
    std::vector<std::vector<Vec2>> blocks;
    for (const Loop& loop : Trace(alone))
        if (!loop.IsAroundAir()) blocks.push_back(Island(alone, loop));
    return blocks;
}

// Returns a rectangle over the ground's edge where a piece of rock stands on it, from one column of a line to before
// another. It hides the seam, and leaves the piece its own edge above and its outline at the sides.
std::vector<Vec2> Joint(const Grid& grid, char letter, int from, int to, int y) {
    int lowestTop = 0; // the line in which the piece's lowest column ends
    for (int x = from; x < to; ++x) {
        int top = y;
        while (grid.At(x, top - 1) == letter) --top;
        lowestTop = std::max(lowestTop, top);
    }
    const float ground = grid.Place({from, y + 1}).y, roof = grid.Place({from, lowestTop}).y;
    const float low = ground - kEdgeDepth, high = std::min(ground + kGrowthHeight, roof - kEdgeDepth);
    const bool hasRockOnLeft = grid.Rock(from - 1, y), hasRockOnRight = grid.Rock(to, y); // and no outline there
    const float left = grid.Place({from, y}).x + (hasRockOnLeft ? 0 : kOutline);
    const float right = grid.Place({to, y}).x - (hasRockOnRight ? 0 : kOutline);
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

// Reads the ground that a letter stands for: rock, floors or spikes, as its sign says. `signs` has those of all such
// letters.
RoomDrawing::Piece ReadPiece(const Grid& grid, char letter, char sign, const std::map<char, char>& signs) {
    RoomDrawing::Piece piece;
    const bool isRock = sign == '#' || sign == '~';
    if (isRock) {
        piece.islands = ReadBlocks(grid, letter, sign);
        piece.joints = ReadJoints(grid, letter);
        return piece;
    }
    // Spikes may stand on the room's rock, and on other pieces of rock.
    const Grid alone = Redrawn(grid, [&](int x, int y) {
        if (grid.At(x, y) == letter) return sign;
        const auto other = signs.find(grid.At(x, y));
        const bool isOtherRock = other != signs.end() && other->second == '#';
        return isOtherRock || grid.Rock(x, y) ? '#' : ' ';
    });
    ReadStrips(alone, piece);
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
        if (loop.IsAroundAir() && !room.walls.empty())
            throw RoomDrawing::Fault(loop.corners.front().y,
                                     "nobody gets into this hollow: open a way or fill it with '#'");
        if (loop.IsAroundAir())
            room.walls = Take(Ink(Corners(grid, loop, gaps)), room.openings, &RoomDrawing::Opening::vertices);
        else
            room.islands.push_back(Island(grid, loop));
    }
    if (room.walls.empty()) throw RoomDrawing::Fault(0, "the drawing has no room in it: leave some air");
}

// Moves a gap's corners to where the rock behind the front has them: one character further in from the walls and from
// above, as Thicker draws it. A wide opening is narrower there.
void MoveBehind(Gap& gap) {
    const bool isWide = gap.to - gap.from > 2;
    const int inset = isWide ? 1 : 0;
    switch (gap.side) {
    case Side::Left:
        gap.first = gap.first + Point{1, 0};
        gap.second = gap.second + Point{1, inset};
        break;
    case Side::Right:
        gap.first = gap.first + Point{-1, inset};
        gap.second = gap.second + Point{-1, 0};
        break;
    case Side::Up:
        gap.first = gap.first + Point{inset, 1};
        gap.second = gap.second + Point{-inset, 1};
        break;
    case Side::Down:
        gap.first = gap.first + Point{-inset, 0};
        gap.second = gap.second + Point{inset, 0};
        break;
    }
}

// Draws the rock that is seen behind the front. It may cut the room in two where that is narrow: the widest part
// counts.
void DrawBack(const Grid& front, std::vector<Gap> gaps, RoomDrawing& room) {
    const Grid grid = Thicker(front);
    const std::vector<Loop> loops = Trace(grid);
    const auto widest = std::ranges::max_element(loops, {}, &Loop::area);
    if (widest == loops.end() || !widest->IsAroundAir()) return;
    const auto isOnOutline = [&](Point corner) { return std::ranges::count(widest->corners, corner) > 0; };
    for (Gap& gap : gaps) {
        MoveBehind(gap);
        const bool leadsToWidest = isOnOutline(gap.first) && isOnOutline(gap.second);
        if (!leadsToWidest) gap.first = gap.second = kNowhere; // so the rock behind has no such opening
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

    // The outline is traced around the closed room, and then led out through each opening.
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
