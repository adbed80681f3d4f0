#pragma once
#include "engine/data/fields.h"

// The lists of the best players. This build sends nothing to any service: what would be reported is kept here.
struct Leaderboards {
    CLASS_ENUM(Board, TotalEnemiesKilled, TotalInkCollected, BestEnemiesKilled, BestInkCollected, BestCombo, NumBoards)
    static inline std::array<int, Index(Board::NumBoards)> reported{};

    static void Report(Board board, int score) { reported[Index(board)] = score; }
};
