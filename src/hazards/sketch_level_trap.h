#pragma once
#include "engine/objects/component.h"
#include "world/room_closing.h"

class DamageableObjectEnemy;
class HealthBar;
class InteractableItem;
class LevelEntrance;
class WaveSystemSpawnPoint;
struct PreInstantiateEnemiesWavePointMessage;

// Turns a room into a pencil sketch, closes it, and sends waves of enemies until enough of them are dead.
//
// It sets itself up when it starts and switches its object off; switching that on again springs the trap. The trap of a
// challenge room springs at once and hides the room's package until the end. Online, the host draws all waves.
class SketchLevelTrap : public Component, public BlockadeOwner {
public:
    Ref<SceneObject> sketchTrapSpawnPointPrefab;
    std::vector<Ref<WaveSystemSpawnPoint>> waveSystemSpawnPoints; // a challenge room without any takes all of its scene
    int trapEnemies = 20;
    int minEnemiesPerWave = 2, maxEnemiesPerWave = 4;
    int minEnemiesRequiredOnLevel = 2; // with fewer, the next wave comes
    bool challengeRoom = false;
    FIELDS(sketchTrapSpawnPointPrefab, waveSystemSpawnPoints, trapEnemies, minEnemiesPerWave, maxEnemiesPerWave,
           minEnemiesRequiredOnLevel, challengeRoom)

    bool wasStartCalled = false, initialized = false, areEnemiesInstantiated = false;
    // The host's choice, which may come before the set-up.
    std::vector<int> enemiesDamageSources, wavePointsIndex, enemiesIDs;
    std::vector<Vec2> wavePointsPositions;
    bool trapActive = false;
    bool canSpawnNext = false; // until the host has sent the first wave; so a client's trap never ends by itself
    bool isBeingDisabled = false;
    int numberOfEnemies = 0; // still to be sent
    int alreadyKilledEnemies = 0;
    std::vector<Ref<DamageableObjectEnemy>> enemiesOnLevel;
    Ref<InteractableItem> challengePackage; // the reward
    Ref<HealthBar> healthBar;               // shows how many are left

    void NoteEnemiesOfHost(const PreInstantiateEnemiesWavePointMessage& waves);
    void TakeEnemiesOfHost();
    bool CheckEnabledWavePoints(int enemiesRequiredOnLevel) const; // true when at most that many points are busy
    static void EnablePoint(const std::vector<Ref<WaveSystemSpawnPoint>>& points, int nmbToBeEnabled, float time,
                            int enemyIdx);
    bool IsWon() const { return alreadyKilledEnemies >= trapEnemies; }
    void EndTrap();
    static void RemoveBlood();
    // Returns where enemies can come in the current room, at least 2 units apart. A mark without such a place near it
    // is left out.
    static std::vector<Vec2> FindPlacesNear(const std::vector<Vec3>& marks);

    void Start() override;
    void Enabled() override;
    void Update() override;
    void Disabled() override; // also when the run ends inside

private:
    // The set-up: sketch_level_trap_setup.cpp
    void DoStart();
    Routine SetUpChallenge();
    void SetUpSleepingTrap();
    void CreatePointsAndEnemies();
    bool HasPoints() const { return !waveSystemSpawnPoints.empty(); }
    void CreatePoints();
    void CreatePoint(Vec2 place);
    static bool IsForBlueprint();
    Ref<InteractableItem> FindOrMakeBlueprint() const;
    void HideBlueprint() const;
    void PreInstantiateEnemies();
    void MakeEnemies();
    bool AreEnemiesInPencil() const;
    void Spring();
    void StartChallenge();
    static void DisableActiveEnemies();

    // The fight and its end.
    void RunFight();
    void CountOnlyWavesAsThreat();
    bool HasSentFirstWave() const { return !canSpawnNext; }
    bool HasMoreToSend() const { return numberOfEnemies > 0; }
    bool AreFewLeft() const { return CheckEnabledWavePoints(minEnemiesRequiredOnLevel - 1); }
    bool IsNobodyLeft() const { return CheckEnabledWavePoints(0); }
    void SendWave();
    int DrawWaveSize() const;
    static void DestroyEnemyOutsideEntrance(DamageableObjectEnemy& enemy, const LevelEntrance& levelEntrance);
    void KillEscapedEnemies() const;
    void ShowBar();
    Routine DisableAfterTime(float time);
    void DisableSketchTrap();
    void LeaveBlockadesToBlueprint();
    void OpenRoom();
    void ShowReward() const;

    bool wasThreatLevelReset = false;
    std::vector<Ref<LevelEntrance>> enterances;
};
