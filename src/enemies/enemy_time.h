#pragma once
#include "core/game_master.h"
#include "engine/time.h"

// Returns this frame's length on the clock of enemies and traps, which runs slower than the heroes'.
inline float EnemyDelta() {
    return Time::Delta() * GameMaster::EnemiesGlobalDangerFactor;
}
