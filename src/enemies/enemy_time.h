#pragma once
#include "core/game_master.h"
#include "engine/time.h"

// The seconds of this frame for enemies and traps, whose clocks go faster in a harder run.
inline float EnemyDelta() {
    return Time::Delta() * GameMaster::EnemiesGlobalDangerFactor;
}
