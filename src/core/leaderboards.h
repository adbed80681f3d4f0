#pragma once
#include "engine/data/fields.h"

// The leaderboards. This build has no online service, so the reported scores are only kept here.
struct Leaderboards {
    CLASS_ENUM(Board, TotalEnemiesKilled, TotalInkCollected, BestEnemiesKilled, BestInkCollected, BestCombo, NumBoards)
    static inline std::array<int, Index(Board::NumBoards)> reported{};

    static void Report(Board board, int score) { reported[Index(board)] = score; }
};
