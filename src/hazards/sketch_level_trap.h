#pragma once
#include "engine/objects/component.h"

class DamageableObjectEnemy;
class HealthBar;
class WaveSystemSpawnPoint;

// Sends waves of enemies out of the points below it until enough of them are dead. So far it begins with its room, and
// neither shuts the room nor turns it into a sketch.
class SketchLevelTrap : public Component {
public:
    std::vector<Ref<WaveSystemSpawnPoint>> waveSystemSpawnPoints; // without any, all of its room
    int trapEnemies = 20;
    int minEnemiesPerWave = 2, maxEnemiesPerWave = 4;
    int minEnemiesRequiredOnLevel = 2; // with fewer, the next wave comes
    FIELDS(waveSystemSpawnPoints, trapEnemies, minEnemiesPerWave, maxEnemiesPerWave, minEnemiesRequiredOnLevel)

    bool trapActive = false;
    int numberOfEnemies = 0; // still to be sent
    int alreadyKilledEnemies = 0;
    std::vector<Ref<DamageableObjectEnemy>> enemiesOnLevel;
    Ref<HealthBar> healthBar; // shows how many are left

    bool CheckEnabledWavePoints(int enemiesRequiredOnLevel) const; // no more than so many are busy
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
