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

// Called when the author lets a set of waves begin, with `trapEnemies` in all. Nothing is left of the last set.
void MrScrivoWavePointsSpawner::Enabled() {
    numberOfEnemies = trapEnemies; // that are still to come
    alreadyKilledEnemies = 0;
    trapActive = true;       // it sends waves
    canSpawnNext = true;     // the first one hasn't been sent yet
    isBeingDisabled = false; // which begins when all are dead
}
COMPONENT(MrScrivoWavePointsSpawner)
