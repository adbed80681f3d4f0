#pragma once
#include "combat/projectiles/ammo.h"

// Leaves something where its projectile, or whatever else it sits on, touches a wall, a hero or an enemy: a turret, a
// seed's plant, a wasp.
class SpawnObjectOnCollision : public Component, public IOnAmmoContact {
public:
    Ref<SceneObject> spawnedObjectPrefab;
    bool isSpawnedBefore = false; // that is no template: it is moved there and switched on
    bool spawnOnWallCollision = true, spawnOnPlayerColision = false, spawnOnEnemyCollision = false;
    bool autoDestroy = false, disableOnCollision = false; // the projectile ends there; it is only switched off
    Ref<SoundTrigger> soundTriggerOnCollision;
    FIELDS(spawnedObjectPrefab, isSpawnedBefore, spawnOnWallCollision, spawnOnPlayerColision, spawnOnEnemyCollision,
           autoDestroy, disableOnCollision, soundTriggerOnCollision)

    Ref<SceneObject> spawnedGameObject;      // the last one
    Ref<PlatformerCharacter2D> sourcePlayer; // for whom it works, unless the projectile has a hero

    void OnAmmoContact(const Ref<Collider>& other, Vec2 velocity) override;
    void TriggerEntered(const Ref<Collider>& other) override;

private:
    void ReleaseWasp() const;
    void HandOver(const Collider& other) const;
    void TurnFromWall(Vec2 velocity) const;
    void EndProjectile();
};
