#include "bosses/epilogue/author/wave_points_spawner.h"

#include "coop/torvex_multiplayer.h"
#include "enemies/spawning/wave_system_spawn_point.h"

// Makes the enemies of all waves ahead, or takes the host's. They wait until Enabled lets a set of waves begin.
void MrScrivoWavePointsSpawner::Spawn() {
    constexpr int kEnemies = 30; // of all sets together
    initialized = true;
    if (TorvexMultiplayer::IsClient()) return TakeEnemiesOfHost(); // none yet if the host's message comes later
    numberOfEnemies = kEnemies;
    WaveSystemSpawnPoint::FillQueues(waveSystemSpawnPoints, kEnemies);
}

// Called when the author lets a set of waves begin. The base class sends them, until `trapEnemies` have been killed.
void MrScrivoWavePointsSpawner::Enabled() {
    alreadyKilledEnemies = 0;
    numberOfEnemies = trapEnemies; // that are still to come
    isBeingDisabled = false;       // as it was after the last set
    canSpawnNext = true;           // the first wave
    trapActive = true;
}
COMPONENT(MrScrivoWavePointsSpawner)
