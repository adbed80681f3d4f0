#include "combat/projectiles/spawn_object_on_collision.h"

#include "combat/beams/damage_nearby_enemies.h"
#include "combat/damage/traits.h"
#include "combat/damageable_object_enemy.h"
#include "combat/projectiles/destroyable_boss_ammo.h"
#include "enemies/flying_object.h"
#include "enemies/spawning/spawn_counted_on_scene.h"
#include "engine/physics/body.h"
#include "engine/scenes/scene.h"
#include "hazards/traps/w03_laser_explosion.h"
#include "hero/powers/target_enemies.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kWaspDazed = 0.7f; // seconds
constexpr size_t kMostFans = 3;    // of lasers at a time: more would leave a hero nowhere to stand

bool IsFanOfLasersTooMany(const SceneObject& original) {
    const bool isFanOfLasers = bool(original.GetComponent<W03LaserExplosion>());
    return isFanOfLasers && FindAllIn<W03LaserExplosion>(Scenes::Active()).size() >= kMostFans;
}

// While a shooting wasp lives, its nest sends no second one.
void CountIfShooter(const DamageableObjectEnemy& wasp) {
    const Ref<SpawnCountedOnScene> counted = wasp.GetComponent<SpawnCountedOnScene>();
    const bool isShooter = HasTrait(wasp.damageInfo.source, Trait::ShootingMinion);
    if (counted && isShooter) counted->isShooter = true;
}

// Sends a boss's wasp after the heroes, which is dazed at first. Anything else is left as it is.
void SetOnHeroesIfWasp(SceneObject& spawned) {
    const Ref<FlyingObject> flyer = spawned.GetComponent<FlyingObject>();
    const Ref<DamageableObjectEnemy> wasp = spawned.GetComponent<DamageableObjectEnemy>();
    const bool isWasp = flyer && wasp && DamageInfo::IsW01Wasp(wasp->damageInfo.source);
    if (!isWasp) return;
    wasp->isSpawn = true; // killing it earns nothing
    wasp->StartRoutine(wasp->StunAfterFrame(/*value=*/true, kWaspDazed));
    flyer->isFollowingPlayer = true;                       // at once
    flyer->alwaysGoToPlayer = true;                        // also when it doesn't see him
    DestroyableBossAmmo::Mark(spawned, /*isBosses=*/true); // it dies with its boss
    CountIfShooter(*wasp);
}
}

// A projectile tells of its contacts; anything else feels them itself.
void SpawnObjectOnCollision::TriggerEntered(const Ref<Collider>& other) {
    const bool isProjectile = bool(GetComponent<Ammo>());
    if (isProjectile || Object().IsDoomed()) return;
    const Ref<Body> body = GetComponent<Body>();
    OnAmmoContact(other, body ? body->velocity : Vec2());
}

// Called when the projectile has met something. If it is made for that, the object appears there.
void SpawnObjectOnCollision::OnAmmoContact(const Ref<Collider>& other, Vec2 velocity) {
    if (!spawnedObjectPrefab || !SpawnsAt(other->Object().tag)) return;
    if (!IsFanOfLasersTooMany(*spawnedObjectPrefab)) SpawnAt(*other, velocity);
    EndProjectile();
}

// Lets the object appear. Wasps, turrets, lightning and lasers need some more before they begin.
void SpawnObjectOnCollision::SpawnAt(const Collider& other, Vec2 velocity) {
    spawnedGameObject = Spawn();
    SetOnHeroesIfWasp(*spawnedGameObject);
    TellWhoseItIs(*spawnedGameObject, other);
    SpreadLasersFromWall(*spawnedGameObject, other, velocity);
    if (soundTriggerOnCollision) soundTriggerOnCollision->Play(spawnedGameObject);
}

bool SpawnObjectOnCollision::SpawnsAt(const std::string& tag) const {
    if (tag == "Collision") return spawnOnWallCollision;
    if (tag == "Enemy") return spawnOnEnemyCollision;
    return tag == "PlayerTrigger" && spawnOnPlayerColision;
}

// Makes the object here. With `isSpawnedBefore` the prefab is no template, but an object that waits in the room.
Ref<SceneObject> SpawnObjectOnCollision::Spawn() const {
    if (!isSpawnedBefore) return Instantiate(spawnedObjectPrefab, Position());
    spawnedObjectPrefab->SetPosition(Position());
    spawnedObjectPrefab->SetWorldRotation(Rotation(0));
    spawnedObjectPrefab->SetActive(true);
    return spawnedObjectPrefab;
}

// A turret or lightning belongs to the hero whose shot it came from, and lightning knows where it begins.
void SpawnObjectOnCollision::TellWhoseItIs(const SceneObject& spawned, const Collider& other) const {
    const Ref<Ammo> shot = GetComponent<Ammo>();
    const Ref<PlatformerCharacter2D> owner = shot && shot->sourcePlayer ? shot->sourcePlayer : sourcePlayer;
    if (const Ref<TargetEnemies> turret = spawned.GetComponent<TargetEnemies>()) turret->sourcePlayer = owner;
    if (const Ref<DamageNearbyEnemies> lightning = spawned.GetComponent<DamageNearbyEnemies>()) {
        lightning->sourcePlayer = owner;
        if (shot) lightning->damageInfo = shot->damageInfo;
        lightning->originalTargetEnemy = other.GetComponent<DamageableObjectEnemy>();
    }
}

// A fan of lasers, if it is one, opens away from the wall at which it begins. It asks for that angle in its next
// Update.
void SpawnObjectOnCollision::SpreadLasersFromWall(SceneObject& spawned, const Collider& wall, Vec2 velocity) const {
    const Ref<W03LaserExplosion> lasers = spawned.GetComponent<W03LaserExplosion>();
    if (!lasers) return;
    const Vec2 awayFromWall = Ammo::NormalOf(wall, Position(), velocity.Unit());
    lasers->wallBasicAngle = awayFromWall.Angle();
    spawned.SetLocalRotation(Rotation(-90)); // lasers are drawn upward, but their angles count from the right
}

// What has hit ends here if its template says so. With neither `disableOnCollision` nor `autoDestroy` it flies on.
void SpawnObjectOnCollision::EndProjectile() {
    if (autoDestroy) LeaveTrailsBehind();
    if (disableOnCollision)
        Object().SetActive(false); // its pool uses it again
    else if (autoDestroy)
        Destroy(Object());
}

void SpawnObjectOnCollision::LeaveTrailsBehind() const {
    for (const Ref<IDetachOnDestroy>& trail : GetComponentsInChildren<IDetachOnDestroy>()) trail->OnDestroyCustom();
}
COMPONENT(SpawnObjectOnCollision)
