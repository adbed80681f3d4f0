#pragma once
#include "engine/objects/component.h"

class ComboSystem;
class PackageGeneral;
class WaveSystemSpawnPoint;

// The General's arena: it sends small waves while the challenger's ComboSystem counts. The host draws the enemies, and
// the challenger's device decides the outcome. Its object is active only during an attempt.
class ComboChallengeWaveSystem : public Component {
public:
    std::vector<Ref<WaveSystemSpawnPoint>> waveSystemSpawnPointsList;
    int minEnemiesPerWave = 2;
    int maxEnemiesPerWave = 4; // excluded
    FIELDS(waveSystemSpawnPointsList, minEnemiesPerWave, maxEnemiesPerWave)

    // The General sets these three.
    int numberOfEnemies = 0; // still to be sent
    Ref<PackageGeneral> startingPackageGeneral;
    Ref<ComboSystem> comboSystem;

    bool challengeActive = false;
    Ref<SceneObject> lastActivatedEnemySpawn; // without one there is no reward

    void OnChallengeCompleted();
    void OnChallengeFailed();
    bool CheckEnabledWavePoints() const; // true when no point is busy

    void Start() override;
    void Enabled() override;
    void Update() override;

private:
    bool IsNextWaveDue() const;
    void SendWave();
    void SendEnemy(int pointNumber, float delay);
    void Judge();
    void EndAttempt();
    void FadeOutAfterFailure();
    void GoOnAfterFailure();
    void ClearRoom() const;

    bool wasComboChallengeActive = false; // in the last frame
};
