#include "bosses/epilogue/author/wave_points_spawner.h"

#include "coop/torvex_multiplayer.h"
#include "enemies/spawning/wave_system_spawn_point.h"

// Makes the enemies of all waves ahead. They wait at their points until Enabled lets a set of waves begin.
void MrScrivoWavePointsSpawner::Spawn() {
    constexpr int kEnemies = 30;
    initialized = true;
    if (TorvexMultiplayer::IsHost()) {
        numberOfEnemies = kEnemies; // of all sets; Enabled counts those of one
        WaveSystemSpawnPoint::FillQueues(waveSystemSpawnPoints, kEnemies);
    } else {
        TakeEnemiesOfHost(); // if they are known by now, or else when the host's message comes
    }
}

// A set of waves begins. The author has said in `trapEnemies` how many enemies come.
void MrScrivoWavePointsSpawner::Enabled() {
    numberOfEnemies = trapEnemies;
    alreadyKilledEnemies = 0; // the bar counts each set from full
    trapActive = true;
    canSpawnNext = true; // until the first wave has been sent
    isBeingDisabled = false;
}
COMPONENT(MrScrivoWavePointsSpawner)
