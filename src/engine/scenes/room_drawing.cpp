#include "engine/scenes/room_drawing.h"

#include "engine/log.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <optional>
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
    int gap = -1;                // the number of the opening that it belongs to
    bool keep = false;           // stays as it is
    bool startsHillside = false; // the edge that starts here is one
    bool isOutside = false;      // at the far end of an opening
};

// Returns the lines without blanks at their ends.
std::vector<std::string> SplitLines(std::string_view text) {
    std::vector<std::string> lines;
    for (size_t from = 0; from < text.size();) {
        const size_t end = std::min(text.find('\n', from), text.size());
        std::string line(text.substr(from, end - from));
        while (!line.empty() && (line.back() == ' ' || line.back() == '\r')) line.pop_back();
        lines.push_back(std::move(line));
        from = end + 1;
    }
    return lines;
}

void RemoveEmptyLinesAround(std::vector<std::string>& lines) {
    while (!lines.empty() && lines.front().empty()) lines.erase(lines.begin());
    while (!lines.empty() && lines.back().empty()) lines.pop_back();
}

void RemoveIndent(std::vector<std::string>& lines) {
    size_t indent = std::string::npos;
    for (const std::string& line : lines) indent = std::min(indent, line.find_first_not_of(' '));
    for (std::string& line : lines) line.erase(0, indent);
}

// Makes all lines as long as the first one, which is the room's upper edge.
void FillUpLines(std::vector<std::string>& lines) {
    const size_t width = lines[0].size();
    for (size_t y = 0; y < lines.size(); ++y)
        if (lines[y].size() > width)
            throw RoomDrawing::Fault(
                int(y), Join("this line is ", lines[y].size(), " characters wide, the first one only ", width));
    for (std::string& line : lines) line.resize(width, ' ');
}

// Reads a drawing, without empty lines above and below it and blanks beside it.
Grid Read(std::string_view text) {
    std::vector<std::string> lines = SplitLines(text);
    RemoveEmptyLinesAround(lines);
    if (lines.empty()) throw RoomDrawing::Fault(0, "the drawing is empty");
    RemoveIndent(lines);
    FillUpLines(lines);
    const int width = int(lines[0].size()), height = int(lines.size());
    return {std::move(lines), width, height};
}

// Returns a character by its place along an edge and its depth from there.
Point FromEdge(const Grid& grid, Side side, int along, int depth) {
    if (side == Side::Left) return {depth, along};
    if (side == Side::Right) return {grid.width - 1 - depth, along};
    return {along, side == Side::Up ? depth : grid.height - 1 - depth};
}

// Returns how thick the wall is at a place of the edge.
int Thickness(const Grid& grid, Side side, int along) {
    int depth = 0;
    while (depth < kThickest && grid.Rock(FromEdge(grid, side, along, depth))) ++depth;
    return depth;
}

// Throws when there is rock in a gap. The edge itself is free there, so this begins one character further in, and looks
// at that one also when the wall is thinner.
void ExpectWayThrough(const Grid& grid, const Gap& gap) {
    const int end = std::max(gap.depth, 2);
    for (int along = gap.from; along < gap.to; ++along)
        for (int depth = 1; depth < end; ++depth) {
            const Point at = FromEdge(grid, gap.side, along, depth);
            if (!grid.Rock(at)) continue;
            // At the sides a line that ends too early makes such a hole.
            if (IsUpright(gap.side))
                throw RoomDrawing::Fault(
                    at.y, "the edge has a hole that leads nowhere: is this line as long as the first one?");
            throw RoomDrawing::Fault(at.y, Join("rock in column ", at.x + 1, " shuts an opening: leave its way free"));
        }
}

void ExpectSolidCorners(const Grid& grid) {
    const int right = grid.width - 1, bottom = grid.height - 1;
    for (auto [x, y] : {Point{0, 0}, Point{right, 0}, Point{0, bottom}, Point{right, bottom}})
        if (!grid.Rock(x, y)) throw RoomDrawing::Fault(y, "the corners of a room must be rock: put a '#' there");
}

// Returns a corner between characters by its place along an edge and its depth from there.
Point CornerFromEdge(const Grid& grid, Side side, int along, int depth) {
    if (side == Side::Left) return {depth, along};
    if (side == Side::Right) return {grid.width - depth, along};
    return {along, side == Side::Up ? depth : grid.height - depth};
}

// Describes the gap between two places along an edge, in a wall of this depth.
Gap MakeGap(const Grid& grid, Side side, int from, int to, int depth) {
    const Point start = CornerFromEdge(grid, side, from, depth), end = CornerFromEdge(grid, side, to, depth);
    // The outline runs clockwise: forward along the upper and the right edge, and back along the others.
    const bool runsForward = side == Side::Up || side == Side::Right;
    return {side, from, to, depth, runsForward ? start : end, runsForward ? end : start};
}

// Finds the openings in the room's edge.
std::vector<Gap> FindGaps(const Grid& grid) {
    ExpectSolidCorners(grid); // so every gap ends before its edge does
    std::vector<Gap> gaps;
    for (Side side : {Side::Left, Side::Right, Side::Up, Side::Down}) {
        const int length = IsUpright(side) ? grid.height : grid.width;
        const auto isOpen = [&](int along) { return !grid.Rock(FromEdge(grid, side, along, 0)); };
        for (int from = 0; from < length; ++from) {
            if (!isOpen(from)) continue;
            int to = from;
            while (isOpen(to)) ++to;
            // The wall in it is as thick as the thinner one of those beside it.
            const int depth = std::min(Thickness(grid, side, from - 1), Thickness(grid, side, to));
            gaps.push_back(MakeGap(grid, side, from, to, depth));
            ExpectWayThrough(grid, gaps.back());
            from = to;
        }
    }
    return gaps;
}

// Fills a gap with rock, as thick as the wall beside it.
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
    std::vector<bool> isHillside; // the edge that starts at each corner
    double area = 0;              // twice as large as the loop's, and negative around rock
    bool IsAroundAir() const { return area > 0; }
};

struct Edge {
    Point to;
    bool isHillside;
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

// Returns whether a way turns right at its middle point. Lines count downward, so the product is above 0 there.
bool TurnsRight(Point before, Point at, Point after) {
    const Point in = at - before, out = after - at;
    return in.x * out.y - in.y * out.x > 0;
}

// An outline has come from `before` to `at`: takes the edge on which it goes on. There are two where two rocks touch at
// a corner. These hold together, so the outline turns right, around the same piece of air.
Edge TakeNextEdge(Edges& edges, Point before, Point at) {
    std::vector<Edge>& ways = edges.at(at);
    auto next = std::ranges::find_if(ways, [&](const Edge& way) { return TurnsRight(before, at, way.to); });
    if (next == ways.end()) next = ways.begin(); // the only one, or any at the start, where `before` is `at`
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
        loop.isHillside.push_back(edge.isHillside);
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

// A point of a loop, as the outline passes it.
struct Passage {
    Point point;
    bool isAtGap;
    bool isCornerOfRoom; // also when all openings are walled up
    bool startsHillside;
};

// Looks at a point of a loop together with its neighbours.
Passage PassageAt(const Loop& loop, size_t i, const std::vector<Gap>& gaps) {
    const size_t count = loop.corners.size(), previous = (i + count - 1) % count, next = (i + 1) % count;
    const Point before = loop.corners[previous], point = loop.corners[i], after = loop.corners[next];
    const bool goesStraightOn =
        (before.x == point.x && point.x == after.x) || (before.y == point.y && point.y == after.y);
    const bool isEndOfHillside = loop.isHillside[previous] != loop.isHillside[i]; // or its beginning
    const bool isAtGap =
        std::ranges::any_of(gaps, [&](const Gap& gap) { return gap.first == point || gap.second == point; });
    return {.point = point,
            .isAtGap = isAtGap,
            .isCornerOfRoom = !goesStraightOn || (isEndOfHillside && !isAtGap),
            .startsHillside = loop.isHillside[i]};
}

// Brings the outline back from the openings that end at this point, and leads it out through those that begin here.
// Each gets a corner that goes when it is walled up, unless the room has one here anyway.
void PassOpenings(const Grid& grid, const Passage& passage, const std::vector<Gap>& gaps,
                  std::vector<Corner>& corners) {
    const Vec2 place = grid.Place(passage.point);
    const bool needsCorner = !passage.isCornerOfRoom;
    for (int number = 0; number < int(gaps.size()); ++number)
        if (needsCorner && gaps[size_t(number)].second == passage.point)
            corners.push_back({.at = place, .gap = number, .keep = true, .startsHillside = passage.startsHillside});
    for (int number = 0; number < int(gaps.size()); ++number) {
        const Gap& gap = gaps[size_t(number)];
        if (gap.first != passage.point) continue;
        if (needsCorner) corners.push_back({.at = place, .gap = number, .keep = true});
        AddCornersOutside(grid, gap, number, corners);
    }
}

// Returns the loop's corners without those on straight lines, but with those of the openings.
std::vector<Corner> Corners(const Grid& grid, const Loop& loop, const std::vector<Gap>& gaps) {
    std::vector<Corner> corners;
    for (size_t i = 0; i < loop.corners.size(); ++i) {
        const Passage passage = PassageAt(loop, i, gaps);
        if (passage.isCornerOfRoom)
            corners.push_back(
                {.at = grid.Place(passage.point), .keep = passage.isAtGap, .startsHillside = passage.startsHillside});
        if (passage.isAtGap) PassOpenings(grid, passage, gaps, corners);
    }
    return corners;
}

// Returns a number from 0 to 1, always the same for the same place.
float Chance(Vec2 at) {
    float value = std::sin(at.x * 12.9898f + at.y * 78.233f) * 43758.547f;
    return value - std::floor(value);
}

enum class CornerLook { Sharp, Cut, LeftOut };

// Air is on the right of a line that is being inked. So a floor runs to the left, and to the right a ceiling or the
// underside of an island.
bool IsFloor(Vec2 way) {
    return way.x * (1 / way.Length()) < -0.9f;
}
bool IsCeiling(Vec2 way) {
    return way.x * (1 / way.Length()) > 0.9f;
}

// Decides how a corner is inked.
CornerLook LookOf(const Corner& before, const Corner& corner, const Corner& after) {
    const Vec2 in = corner.at - before.at, out = after.at - corner.at;
    const float turn = in.Cross(out); // below 0 in the room's corners, above 0 around rock that juts out
    const bool isStraight = turn == 0;
    if (corner.keep || isStraight) return CornerLook::Sharp;
    const bool isBetweenSteps = before.startsHillside && corner.startsHillside; // of a hillside, which melt
    if (isBetweenSteps) return CornerLook::LeftOut;

    const bool isCornerOfFloor = turn < 0 && (IsFloor(in) || IsFloor(out));
    const bool isBesideHillside = before.startsHillside || corner.startsHillside;
    if (isCornerOfFloor && !isBesideHillside) return CornerLook::Sharp; // heroes stand there
    return CornerLook::Cut;
}

// Cuts a corner off, unevenly as by hand.
void CutCorner(const Corner& before, const Corner& corner, const Corner& after, std::vector<Corner>& line) {
    const Vec2 in = corner.at - before.at, out = after.at - corner.at;
    const float inLength = in.Length(), outLength = out.Length();
    const float size = kCorner + kCorner * Chance(corner.at);
    const Vec2 toStart = in * (-1 / inLength) * std::min(size, inLength / 3); // a third leaves room for the next cut
    const Vec2 toEnd = out * (1 / outLength) * std::min(size * 0.8f, outLength / 3);
    line.push_back({corner.at + toStart});
    line.push_back({corner.at + (toStart + toEnd) * 0.3f}); // so that the cut is round
    line.push_back({corner.at + toEnd});
}

void InkCorner(const Corner& before, const Corner& corner, const Corner& after, std::vector<Corner>& line) {
    switch (LookOf(before, corner, after)) {
    case CornerLook::Sharp: return line.push_back(corner);
    case CornerLook::Cut: return CutCorner(before, corner, after, line);
    case CornerLook::LeftOut: return;
    }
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

// Adds what makes the edge between two corners uneven, if anything does.
void InkEdge(const Corner& corner, const Corner& after, std::vector<Corner>& line) {
    // A bump in the ceiling of an opening would be left over when the opening is walled up.
    const bool isOfOpening = corner.isOutside || after.isOutside;
    const Vec2 way = after.at - corner.at;
    if (corner.startsHillside)
        InkStep(corner.at, after.at, line);
    else if (!isOfOpening && way.Length() > kLongEdge && IsCeiling(way))
        InkCeiling(corner.at, after.at, line);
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
        InkEdge(corner, after, line);
    }
    return line;
}

std::vector<Vec2> PlacesOf(const std::vector<Corner>& line) {
    std::vector<Vec2> places;
    for (const Corner& corner : line) places.push_back(corner.at);
    return places;
}

// Returns which corners of a line belong to an opening.
std::vector<int> CornersOfOpening(int number, const std::vector<Corner>& line) {
    std::vector<int> found;
    for (int i = 0; i < int(line.size()); ++i)
        if (line[size_t(i)].gap == number) found.push_back(i);
    return found;
}

// Returns the rock that is seen behind the front: it reaches one character further in from the walls and from above.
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

// Returns the first character behind a strip of floor or spikes.
Point FindEnd(const Grid& grid, const StripKind& kind, Point start) {
    Point end = start;
    while (grid.At(end) == kind.mark) end = end + kind.along;
    return end;
}

void ExpectRockBehindSpikes(const Grid& grid, const StripKind& spikes, Point start, Point end) {
    for (Point at = start; at != end; at = at + spikes.along)
        if (!grid.Rock(at + spikes.rock))
            throw RoomDrawing::Fault(at.y, Join("the spikes '", spikes.mark, "' need rock behind them"));
}

// Reads the strip that begins with this character.
RoomDrawing::Strip ReadStrip(const Grid& grid, const StripKind& kind, Point start) {
    const Point end = FindEnd(grid, kind, start);
    const bool isFloor = kind.mark == '=';
    if (!isFloor) ExpectRockBehindSpikes(grid, kind, start, end);
    RoomDrawing::Strip strip{grid.Place(start + kind.edge), grid.Place(end + kind.edge)};
    if (kind.isTurned) std::swap(strip.from, strip.to);
    return strip;
}

// Adds the floors and spikes of a drawing to a room or to a piece of one.
template <class Ground> void ReadStrips(const Grid& grid, Ground& ground) {
    for (const StripKind& kind : kStrips) {
        const bool isFloor = kind.mark == '=';
        std::vector<RoomDrawing::Strip>& strips = isFloor ? ground.floors : ground.spikes;
        for (int y = 0; y < grid.height; ++y)
            for (int x = 0; x < grid.width; ++x) {
                const Point start{x, y};
                const bool beginsHere = grid.At(start) == kind.mark && grid.At(start - kind.along) != kind.mark;
                if (beginsHere) strips.push_back(ReadStrip(grid, kind, start));
            }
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

// Returns the inked outline of rock that has air all around.
std::vector<Vec2> Island(const Grid& grid, const Loop& loop) {
    std::vector<Vec2> island = PlacesOf(Ink(Corners(grid, loop, {})));
    std::ranges::reverse(island); // to run clockwise
    return island;
}

// A grid of the same size, with sign(x, y) in each place.
template <class Sign> Grid Redrawn(Grid grid, const Sign& sign) {
    for (int y = 0; y < grid.height; ++y)
        for (int x = 0; x < grid.width; ++x) grid.rows[size_t(y)][size_t(x)] = sign(x, y);
    return grid;
}

bool IsBeside(const Grid& grid, int x, int y, char letter) {
    return grid.At(x - 1, y) == letter || grid.At(x + 1, y) == letter || grid.At(x, y - 1) == letter ||
           grid.At(x, y + 1) == letter;
}

// Draws the outlines of a piece of rock, whose places have the letter. They reach one character into the room's own
// rock, so that no gap is seen between the two. `rock` is the sign for the kind of rock, '#' or '~'.
std::vector<std::vector<Vec2>> DrawBlocks(const Grid& grid, char letter, char rock) {
    const Grid pieceAlone = Redrawn(grid, [&](int x, int y) {
        const bool isOnEdge = x == 0 || y == 0 || x + 1 == grid.width || y + 1 == grid.height;
        const bool isOverlap = grid.Rock(x, y) && IsBeside(grid, x, y, letter);
        const bool isPiece = grid.At(x, y) == letter || isOverlap;
        return isPiece && !isOnEdge ? rock : ' ';
    });
    std::vector<std::vector<Vec2>> blocks;
    for (const Loop& loop : Trace(pieceAlone))
        if (!loop.IsAroundAir()) blocks.push_back(Island(pieceAlone, loop));
    return blocks;
}

// Returns how high the lowest column of a piece reaches. The columns stand in line `y`.
float LowestTop(const Grid& grid, char letter, int from, int to, int y) {
    float lowest = grid.Place({from, 0}).y;
    for (int x = from; x < to; ++x) {
        int top = y;
        while (grid.At(x, top - 1) == letter) --top;
        lowest = std::min(lowest, grid.Place({x, top}).y);
    }
    return lowest;
}

// A piece of rock stands on the ground in line `y`, from one column to before another. There the ground's own edge, and
// what grows on it, would be seen within the rock. Returns the rectangle that covers these. It leaves the piece its own
// edge above and its outline at the sides.
std::vector<Vec2> Joint(const Grid& grid, char letter, int from, int to, int y) {
    const float ground = grid.Place({from, y + 1}).y;
    const float ownEdge = LowestTop(grid, letter, from, to, y) - kEdgeDepth;
    const float low = ground - kEdgeDepth, high = std::min(ground + kGrowthHeight, ownEdge);

    // Where the room's rock goes on beside the piece, that has no outline.
    const float leftOutline = grid.Rock(from - 1, y) ? 0 : kOutline, rightOutline = grid.Rock(to, y) ? 0 : kOutline;
    const float left = grid.Place({from, y}).x + leftOutline, right = grid.Place({to, y}).x - rightOutline;
    return {{left, low}, {left, high}, {right, high}, {right, low}};
}

// Returns a joint for each place where a piece of rock stands on the room's own.
std::vector<std::vector<Vec2>> ReadJoints(const Grid& grid, char letter) {
    const auto standsOnRock = [&](int x, int y) { return grid.At(x, y) == letter && grid.Rock(x, y + 1); };
    std::vector<std::vector<Vec2>> joints;
    for (int y = 0; y < grid.height; ++y)
        for (int from = 0; from < grid.width; ++from) {
            if (!standsOnRock(from, y)) continue;
            int to = from;
            while (standsOnRock(to, y)) ++to;
            joints.push_back(Joint(grid, letter, from, to, y));
            from = to;
        }
    return joints;
}

// Returns a drawing of one piece alone, with all rock on which its spikes may stand: the room's own, and other pieces.
Grid DrawWithRock(const Grid& grid, char letter, char sign, const std::map<char, char>& signs) {
    return Redrawn(grid, [&](int x, int y) {
        const char drawn = grid.At(x, y);
        if (drawn == letter) return sign;
        const auto otherPiece = signs.find(drawn);
        const bool isOtherRock = otherPiece != signs.end() && otherPiece->second == '#';
        return isOtherRock || grid.Rock(x, y) ? '#' : ' ';
    });
}

// Reads the ground that a letter stands for: rock, floors or spikes, as its sign says. `signs` has those of all such
// letters.
RoomDrawing::Piece ReadPiece(const Grid& grid, char letter, char sign, const std::map<char, char>& signs) {
    RoomDrawing::Piece piece;
    const bool isRock = sign == '#' || sign == '~';
    if (isRock) {
        piece.islands = DrawBlocks(grid, letter, sign);
        piece.joints = ReadJoints(grid, letter);
    } else {
        ReadStrips(DrawWithRock(grid, letter, sign, signs), piece);
    }
    return piece;
}

bool LiesIn(const RoomDrawing::Strip& floor, const Gap& gap, const Grid& grid) {
    const Vec2 right = grid.Place(gap.first), left = grid.Place(gap.second);
    return gap.side == Side::Down && floor.from.x >= left.x && floor.to.x <= right.x && floor.from.y <= left.y;
}

// Returns how high a slope is at this x, or nothing when it lies beside that.
std::optional<float> HeightAt(float x, Vec2 from, Vec2 to) {
    const float part = (x - from.x) / (to.x - from.x);
    if (part < 0 || part > 1) return {};
    return from.y + part * (to.y - from.y);
}

// A smoothed slope may rise above the place at which an object was drawn. Then the object is lifted onto it, or it
// would begin inside the rock and fall out of the room. `floorsRun` says to which side the outline's floors run.
void LiftOntoSlope(Vec2& place, const std::vector<Vec2>& outline, Side floorsRun) {
    for (size_t i = 0; i < outline.size(); ++i) {
        const Vec2 from = outline[i], to = outline[(i + 1) % outline.size()];
        const bool isFloor = floorsRun == Side::Right ? from.x < to.x : to.x < from.x;
        const std::optional<float> height = isFloor ? HeightAt(place.x, from, to) : std::nullopt;
        // A floor that is higher by a whole character is that of the storey above.
        const bool isInRock = height && *height > place.y && *height < place.y + RoomDrawing::kRow;
        if (isInRock) place.y = *height;
    }
}

// Letters and other signs stand for objects, unless they are ground or air.
std::vector<RoomDrawing::Mark> ReadMarks(const Grid& grid, const std::map<char, char>& ground) {
    std::vector<RoomDrawing::Mark> marks;
    for (int y = 0; y < grid.height; ++y)
        for (int x = 0; x < grid.width; ++x) {
            const char sign = grid.At(x, y);
            const bool isGroundOrAir = std::strchr("#~=^v<> .", sign) || ground.contains(sign);
            if (isGroundOrAir) continue;
            const Vec2 feet = grid.Place(float(x) + 0.5f, float(y) + 1);
            marks.push_back({sign, feet, y});
        }
    return marks;
}

// Returns the middle of a gap, on the very edge of the room.
Vec2 MiddleOf(const Gap& gap, const Grid& grid) {
    const float middle = float(gap.from + gap.to) / 2;
    switch (gap.side) {
    case Side::Left: return grid.Place(0, middle);
    case Side::Right: return grid.Place(float(grid.width), middle);
    case Side::Up: return grid.Place(middle, 0);
    case Side::Down: break;
    }
    return grid.Place(middle, float(grid.height));
}

// Makes an opening out of a gap. The floors in it belong to it, and its vertices are known only once the outline is.
void AddOpening(const Grid& grid, const Gap& gap, RoomDrawing& room) {
    const int number = int(room.openings.size());
    for (RoomDrawing::Strip& floor : room.floors)
        if (LiesIn(floor, gap, grid)) floor.opening = number;
    room.openings.push_back({gap.side, MiddleOf(gap, grid), {}, {}});
}

// Draws the outline around the room's air, and the islands of rock in it.
void DrawFront(const Grid& grid, const std::vector<Gap>& gaps, RoomDrawing& room) {
    std::vector<Corner> outline;
    for (const Loop& loop : Trace(grid)) {
        if (!loop.IsAroundAir())
            room.islands.push_back(Island(grid, loop));
        else if (outline.empty())
            outline = Ink(Corners(grid, loop, gaps));
        else
            throw RoomDrawing::Fault(loop.corners.front().y,
                                     "nobody gets into this hollow: open a way or fill it with '#'");
    }
    if (outline.empty()) throw RoomDrawing::Fault(0, "the drawing has no room in it: leave some air");
    room.walls = PlacesOf(outline);
    for (int i = 0; i < int(gaps.size()); ++i) room.openings[size_t(i)].vertices = CornersOfOpening(i, outline);
}

// Returns a gap as the rock behind the front has it, which Thicker draws: one character further in from the walls and
// from above, but not from below. A wide opening is narrower there.
Gap BehindFront(const Grid& grid, const Gap& gap) {
    const bool isWide = gap.to - gap.from > 2;
    const int inset = isWide ? 1 : 0;
    const int to = IsUpright(gap.side) ? gap.to : gap.to - inset; // at the sides it ends at its floor, which stays
    const int depth = gap.side == Side::Down ? gap.depth : gap.depth + 1;
    return MakeGap(grid, gap.side, gap.from + inset, to, depth);
}

// Returns the gaps as the rock behind the front has them. Those that don't lead into the outlined air stay in the list,
// because openings are known by their number, but the outline passes none of them.
std::vector<Gap> GapsBehindFront(const Grid& grid, std::vector<Gap> gaps, const Loop& outline) {
    const auto isOnOutline = [&](Point corner) { return std::ranges::count(outline.corners, corner) > 0; };
    for (Gap& gap : gaps) {
        gap = BehindFront(grid, gap);
        const bool leadsIn = isOnOutline(gap.first) && isOnOutline(gap.second);
        if (!leadsIn) gap.first = gap.second = kNowhere;
    }
    return gaps;
}

// Draws the rock that is seen behind the front. Where the room is narrow, that may cut its air in pieces: only the
// largest one is outlined.
void DrawBack(const Grid& front, const std::vector<Gap>& gaps, RoomDrawing& room) {
    const Grid grid = Thicker(front);
    const std::vector<Loop> loops = Trace(grid);
    const auto largest = std::ranges::max_element(loops, {}, &Loop::area); // areas of rock are below 0
    const bool isAirLeft = largest != loops.end() && largest->IsAroundAir();
    if (!isAirLeft) return;
    const std::vector<Corner> line = Ink(Corners(grid, *largest, GapsBehindFront(grid, gaps, *largest)));
    room.back = PlacesOf(line);
    for (int i = 0; i < int(gaps.size()); ++i) room.openings[size_t(i)].backVertices = CornersOfOpening(i, line);
}

// Draws the room's outlines with their openings: traced around the closed room, and led out through each opening.
void DrawOutlines(const Grid& grid, RoomDrawing& room) {
    const std::vector<Gap> gaps = FindGaps(grid);
    Grid closed = grid;
    for (const Gap& gap : gaps) {
        AddOpening(grid, gap, room);
        Close(closed, gap);
    }
    DrawFront(closed, gaps, room);
    DrawBack(closed, gaps, room);
}

// Lifts the objects that stand on hillsides onto the slopes that these have become.
void LiftMarksOntoSlopes(RoomDrawing& room) {
    // Both outlines run clockwise: the room's along its floor to the left, an island's along its top to the right.
    for (RoomDrawing::Mark& mark : room.marks) {
        LiftOntoSlope(mark.position, room.walls, Side::Left);
        for (const std::vector<Vec2>& island : room.islands) LiftOntoSlope(mark.position, island, Side::Right);
    }
}
}

// Reads a room. `ground` has the letters that stand for pieces of rock, floor or spikes, each with the sign for that.
RoomDrawing::RoomDrawing(std::string_view text, const std::map<char, char>& ground, bool isMirrored) {
    Grid grid = Read(text);
    if (isMirrored) Mirror(grid);
    size = {float(grid.width) * kColumn, float(grid.height) * kRow};
    ReadStrips(grid, *this);
    for (const auto& [letter, sign] : ground)
        pieces[letter] = ReadPiece(grid, letter, isMirrored ? Mirrored(sign) : sign, ground);
    marks = ReadMarks(grid, ground);
    DrawOutlines(grid, *this);
    LiftMarksOntoSlopes(*this);
}
