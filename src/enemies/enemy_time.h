#pragma once
#include "core/game_master.h"
#include "engine/time.h"

// Returns this frame's length for enemies and traps, whose clocks run faster at a higher difficulty.
inline float EnemyDelta() {
    return Time::Delta() * GameMaster::EnemiesGlobalDangerFactor;
}
