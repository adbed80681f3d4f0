#pragma once
#include "combat/projectiles/ammo.h"

// Spawns an object, such as a turret, a plant or a wasp, where its own object touches a wall, a hero or an enemy.
class SpawnObjectOnCollision : public Component, public IOnAmmoContact {
public:
    Ref<SceneObject> spawnedObjectPrefab;
    bool isSpawnedBefore = false; // `spawnedObjectPrefab` is a live object, which is moved and activated
    bool spawnOnWallCollision = true, spawnOnPlayerColision = false, spawnOnEnemyCollision = false;
    bool autoDestroy = false, disableOnCollision = false; // the projectile is destroyed there; or only deactivated
    Ref<SoundTrigger> soundTriggerOnCollision;
    FIELDS(spawnedObjectPrefab, isSpawnedBefore, spawnOnWallCollision, spawnOnPlayerColision, spawnOnEnemyCollision,
           autoDestroy, disableOnCollision, soundTriggerOnCollision)

    Ref<SceneObject> spawnedGameObject;      // the object spawned last
    Ref<PlatformerCharacter2D> sourcePlayer; // the spawned object's owner, unless the projectile has one

    void OnAmmoContact(const Ref<Collider>& other, Vec2 velocity) override;
    void TriggerEntered(const Ref<Collider>& other) override;

private:
    bool SpawnsAt(const std::string& tag) const;
    void SpawnAt(const Collider& other, Vec2 velocity);
    Ref<SceneObject> Spawn() const;
    void TellWhoseItIs(const SceneObject& spawned, const Collider& other) const;
    void SpreadLasersFromWall(SceneObject& spawned, const Collider& wall, Vec2 velocity) const;
    void EndProjectile();
    void LeaveTrailsBehind() const;
};
