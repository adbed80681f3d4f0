#pragma once
#include "engine/objects/component.h"

class DamageableObjectEnemy;
class HealthBar;
class WaveSystemSpawnPoint;

// Sends waves of enemies from its spawn points until enough of them are dead.
// TODO: locking the room and turning it into a sketch; so far the waves simply start with the room.
class SketchLevelTrap : public Component {
public:
    std::vector<Ref<WaveSystemSpawnPoint>> waveSystemSpawnPoints; // empty means all spawn points of the room
    int trapEnemies = 20;
    int minEnemiesPerWave = 2, maxEnemiesPerWave = 4;
    int minEnemiesRequiredOnLevel = 2; // with fewer, the next wave comes
    FIELDS(waveSystemSpawnPoints, trapEnemies, minEnemiesPerWave, maxEnemiesPerWave, minEnemiesRequiredOnLevel)

    bool trapActive = false;
    int numberOfEnemies = 0; // still to be sent
    int alreadyKilledEnemies = 0;
    std::vector<Ref<DamageableObjectEnemy>> enemiesOnLevel;
    Ref<HealthBar> healthBar; // shows how many are left

    bool CheckEnabledWavePoints(int enemiesRequiredOnLevel) const; // true when at most that many points are busy
    static void EnablePoint(const std::vector<Ref<WaveSystemSpawnPoint>>& points, int nmbToBeEnabled, float time,
                            int enemyIdx);
    void EndTrap();

    void Start() override;
    void Update() override;
    void Disabled() override { ShowBar(false); }

private:
    void PreInstantiateEnemies();
    void SendWave();
    void ShowBar(bool isShown);
};
