#pragma once

// Puts a page together, and knows it as long as it is played.
class WorldGenerator {
public:
    bool IsPlayerInADeadEnd() const { return isInADeadEnd; } // every room around has been visited
    bool isInADeadEnd = false;
};
