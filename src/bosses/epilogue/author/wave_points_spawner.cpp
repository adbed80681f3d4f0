#include "bosses/epilogue/author/wave_points_spawner.h"

#include "coop/torvex_multiplayer.h"
#include "enemies/spawning/wave_system_spawn_point.h"

void MrScrivoWavePointsSpawner::Spawn() {
    constexpr int kEnemies = 30;
    initialized = true;
    // The host's choice may have come already. If it comes later, its message makes the enemies.
    if (TorvexMultiplayer::IsClient()) return TakeEnemiesOfHost();
    numberOfEnemies = kEnemies;
    WaveSystemSpawnPoint::FillQueues(waveSystemSpawnPoints, kEnemies);
}

void MrScrivoWavePointsSpawner::Enabled() {
    trapActive = canSpawnNext = true;
    isBeingDisabled = false;
    numberOfEnemies = trapEnemies;
    alreadyKilledEnemies = 0; // the bar counts each set from full
}
COMPONENT(MrScrivoWavePointsSpawner)
