#pragma once
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "engine/time.h"

// Returns this frame's length on the clock of enemies and traps, which runs slower than the heroes'.
inline float EnemyDelta() {
    return Time::Delta() * GameMaster::EnemiesGlobalDangerFactor;
}

// Each busy enemy counts itself in every frame, and gets its number. Those whose work takes long take turns by that.
inline int CountBusyEnemy() {
    ++GameData::ObjectCounter;
    return GameData::ObjectCounter;
}
