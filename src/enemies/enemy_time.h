#pragma once
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "engine/time.h"

// Returns this frame's length on the clock of enemies and traps, which runs slower than the heroes'.
inline float EnemyDelta() {
    return Time::Delta() * GameMaster::EnemiesGlobalDangerFactor;
}

// Counts the enemies that are busy in this frame. Those whose work takes long do it in turns, by their number.
inline int CountBusyEnemy() {
    return ++GameData::ObjectCounter;
}
