#pragma once

// Puts a page together, and knows it as long as it is played.
struct WorldGenerator {
    bool IsPlayerInADeadEnd() const { return isInADeadEnd; } // every room around has been visited
    bool isInADeadEnd = false;
};
