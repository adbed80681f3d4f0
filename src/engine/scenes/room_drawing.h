#pragma once
#include "engine/math.h"

#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

// A room drawn in text, by content files and by tests:
//
//     #####################
//     #                   #
//     #       ===         #
//     #                       <- a gap in the edge is an opening to the next room
//     #  H           ~        <- letters stand where objects shall be
//     #######^^####~~~~####
//
// A character is one unit wide and one and a half high: a hero fills two by two, jumps over four, and a cell of a page
// is 35 by 18. The drawing's middle is the room's origin.
//     #        rock                            =        a floor that can be jumped through from below
//     ~        rock whose steps melt into      ^ v < >  spikes, pointing that way
//              a slope or a hill
struct RoomDrawing {
    static constexpr float kColumn = 1, kRow = 1.5f;
    enum class Side { Up, Right, Down, Left };

    struct Opening {
        Side side;
        Vec2 position; // on the room's edge, in the middle of the opening
        // The corners that make it, in `walls` and `back`. Without them there is a plain wall.
        std::vector<int> vertices, backVertices;
    };
    struct Strip {
        Vec2 from, to;    // the free side is on the left
        int opening = -1; // of a floor that lies in an opening, and is rock when that is walled up
    };
    struct Mark {
        char letter;
        Vec2 position; // the middle of the character's lower edge: things stand there
        int row;
    };
    // Ground that isn't always there.
    struct Piece {
        std::vector<std::vector<Vec2>> islands;
        std::vector<Strip> floors, spikes;
        std::vector<std::vector<Vec2>> joints; // patches over the edge of the room's own rock, where this stands on it
    };
    struct Fault : std::runtime_error {
        int row; // of the drawing, from 0
        Fault(int row_, const std::string& text) : runtime_error(text), row(row_) {}
    };

    Vec2 size;
    std::vector<Vec2> walls;                // the room's outline, clockwise: rock is all around it
    std::vector<Vec2> back;                 // the same a little further in, for the rock that is seen behind the front
    std::vector<std::vector<Vec2>> islands; // rock inside the room, clockwise
    std::vector<Strip> floors, spikes;
    std::vector<Opening> openings; // left, right, up, down; each from above and from the left
    std::vector<Mark> marks;       // line by line
    std::map<char, Piece> pieces;  // by their letter

    // `ground` names letters that stand for one of the signs above. They make pieces, not marks.
    explicit RoomDrawing(std::string_view text, const std::map<char, char>& ground = {}, bool isMirrored = false);
};
