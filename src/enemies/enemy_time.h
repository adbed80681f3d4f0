#pragma once
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "engine/time.h"

// Returns how fast enemies and traps move, shoot and wait. Their clock runs slower than the heroes', whose pace is 1.
inline float EnemyPace() {
    return GameMaster::EnemiesGlobalDangerFactor;
}

// Returns this frame's length on the clock of enemies and traps.
inline float EnemyDelta() {
    return Time::Delta() * EnemyPace();
}

// Each busy enemy counts itself in every frame, and gets its number. Those whose work takes long take turns by that.
inline int CountBusyEnemy() {
    ++GameData::ObjectCounter;
    return GameData::ObjectCounter;
}
