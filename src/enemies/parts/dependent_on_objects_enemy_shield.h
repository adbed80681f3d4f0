#pragma once
#include "engine/objects/component.h"

class Animator;
class DamageableObjectEnemy;
class RenderLineToPoint;

// A shield that holds as long as one of its generators lives. Until then its enemy cannot be hurt, pushed or stomped.
// The generators are drones that it spawns, objects that a boss hands it, or a ShieldEnemiesInRange in the room.
class DependentOnObjectsEnemyShield : public Component {
public:
    // The shield's animator has the bool Visible and the states Idle and Hidden.
    Ref<SceneObject> shieldPrefab; // is used when `shieldObject` is empty
    Ref<SceneObject> shieldObject, shieldCenterPoint;
    float shieldScale = 1; // also widens the generators' circle

    bool spawnObjects = false;      // it spawns its own generators at the start
    bool basedOnRange = false;      // its generators are ShieldEnemiesInRange
    bool isBossShield = false;      // the boss sets the generators up
    float spawnedObjectAngle = 360; // degrees over which spawned generators are spread
    std::vector<Ref<SceneObject>> objectsGeneratingShieldPrefabsToSpawn;
    int maxObjectsToSpawnCount = 1;
    std::vector<Ref<SceneObject>> activeObjectsGeneratingShield;
    Ref<SceneObject> linePrefab; // leads to a generator in the room; optional
    FIELDS(shieldPrefab, shieldScale, shieldObject, shieldCenterPoint, spawnObjects, basedOnRange, spawnedObjectAngle,
           objectsGeneratingShieldPrefabsToSpawn, maxObjectsToSpawnCount, activeObjectsGeneratingShield, isBossShield,
           linePrefab)
    NEEDS("templates: W03_ShieldDroneConnectionLine TriggerW03ShieldInitialize TriggerW03ShieldExplosion")

    bool wasShieldActive = false; // it stood at the last update

    void SpawnObjects(int objectsToSpawn);
    static bool IsAlive(const Ref<SceneObject>& generator);

    void Start() override;
    void Update() override;
    virtual void ShieldDisable(); // when the fallen shield has faded away
    void Destroyed() override;

protected:
    void PrepareShield();

    Ref<DamageableObjectEnemy> damageableObjectEnemy;

private:
    void ChooseSourceOfPower();
    bool HasPower() const;
    void ShowAgainAfterReset();
    void StayInvulnerable();
    bool HasVanished() const;
    void Protect(bool hasJustRisen);
    void StayDown(bool hasJustFallen);
    void HideAtOnce();
    void LeadLineToGenerator();
    void StoreNumberOfDrones();
    void CreateLine();
    void Show();
    void Raise();
    void Fall();
    void PlayHiveSound(std::string_view trigger) const;

    Ref<Animator> shieldAnimator;
    Ref<RenderLineToPoint> lineObject;
    bool isLineActive = false;                     // a shield draws one line in its life
    bool canPlayerStomp = true, immovable = false; // the enemy's own values
};
