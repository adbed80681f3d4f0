#pragma once
#include "common/geometry.h"
#include "common/types/damage_info.h"

class Body;
class FlippableObject;
class Firearm;
class PlatformerCharacter2D;
class SpawnCollectiblesOnDestroy;

// Helpers shared by weapons, enemies and bosses.
namespace GameplayTools {
// Shoots a fan of pooled projectiles and returns their bodies. The arc is in degrees, counter-clockwise from the right.
// The first and last projectile fly along its ends; over a full circle all are evenly spaced. Projectiles with gravity
// are thrown slightly upward unless `ignoreGravity` is set. `bodies` is an old list, whose memory is used again.
std::vector<Ref<Body>> CreateProjectiles(const Ref<SceneObject>& createdProjectile, Vec2 position, int numProjectiles,
                                         float rangeStart, float rangeEnd, float minSpeed, float maxSpeed,
                                         float angleRandomization, int& instantiatedProjectilesListIdx,
                                         bool ignoreGravity = false, std::vector<Ref<Body>> bodies = {});
std::vector<Ref<Body>> CreateProjectiles(const Ref<SceneObject>& createdProjectile, Vec2 position, int numProjectiles,
                                         float rangeStart, float rangeEnd, float minSpeed, float maxSpeed,
                                         float angleRandomization = 0, bool ignoreGravity = false);
// Takes one projectile from the pool, ready to fly.
Ref<SceneObject> InstantiateOrRestoreAmmoObject(const Ref<SceneObject>& ammoPrefab, Vec3 position, Rotation rotation,
                                                int& listIdx);

// Records that one shot, blast or melee attack killed two or more enemies. This may extend the hero's combo time.
void CountMultiKill(int killedEnemies, const Ref<PlatformerCharacter2D>& hero);
// Drops, at `spawnCollectibles`, what the hero's items grant for a multi-kill.
void MultiKillSpawnCollectibles(const Ref<SpawnCollectiblesOnDestroy>& spawnCollectibles, int killedEnemies,
                                const DamageInfo& damageInfo, const Ref<PlatformerCharacter2D>& player);
// Adds one to the `killedEnemies` of an attack that goes on, and does both from the second on.
void CountKillOfAttack(int& killedEnemies, const Ref<SpawnCollectiblesOnDestroy>& victim, const DamageInfo& damageInfo,
                       const Ref<PlatformerCharacter2D>& player);

// Predicts where a thrown or jumping object lands. Returns no hit when it does not land within ten seconds, or when
// `toPlayer` is false and it would come near the hero.
RayHit PredictCollisionOnDirection(Vec2 initialPosition, Vec2 velocity, float gravityScale,
                                   LayerMask collisionLayerMask, bool toPlayer);
// The same prediction with longer steps, for bullets.
RayHit PredictCollisionOnDirection(Vec2 initialPosition, Vec2 velocity, float gravityScale,
                                   LayerMask collisionLayerMask);

// Returns true when there is NO wall within `distance`. Two `directions` are right and left. `outflagDirection`
// receives the side of the wall that was found.
bool CheckWallCollision(Vec2 position, float distance, Direction& outflagDirection, int directions = 2);
bool CheckWallCollision(Vec2 position, float distance, int directions = 2);
void FlipFromWallAtStart(const Ref<SceneObject>& transform, const Ref<FlippableObject>& flippableObject,
                         int toWallDistance);

// Returns true when the hero is within `range`, which the hero's camouflage shortens.
bool CheckPlayerInRange(const Ref<SceneObject>& transform, int range, const Ref<PlatformerCharacter2D>& player);
// Returns true when `position` is beyond one of the room's entrances or within `minimumDistance` of one. With a
// negative distance it must be at least that far beyond.
bool CheckIfPositionIsOutsideOfEnterance(Vec2 position, float minimumDistance);

// Points a beam's y axis at the target. It ends at the first obstacle, or at `transformForCollisionCheck` if given.
void RotateAndScaleToTarget(const Ref<SceneObject>& transform, Vec2 targetPosition, float range, LayerMask layer,
                            const Ref<SceneObject>& transformForCollisionCheck = {});

// Hits all given enemies. `damageInfo` then says whether critically. The firearm's damage counts without a custom one.
void DamageEnemies(const Ref<PlatformerCharacter2D>& player, DamageInfo& damageInfo,
                   const Ref<SceneObject>& damageSourceTransform, const Ref<Firearm>& originFirearm,
                   const std::vector<Ref<DamageableObjectEnemy>>& targetDamageableObjects,
                   const std::vector<Vec3>& hitPointPositions = {}, int customDamage = 0);

// These roll whether a hit also burns, freezes or poisons. With `potionActive` a potion decides that instead:
// its element comes with every hit.
bool CheckIfIgnite(const PlatformerCharacter2D& hero, float healthPercent, bool potionActive);
bool CheckIfFreeze(const PlatformerCharacter2D& hero, float healthPercent, bool potionActive);
bool CheckIfPoison(const PlatformerCharacter2D& hero, float healthPercent, bool potionActive);

// These startle harmless creatures and plants. `action` is one of the two constants.
constexpr int kByNoise = 1, kByTouch = 2;
void NeutralReaction(const Ref<SceneObject>& responsiveNeutral, int action);
void NeutralsInAreaReaction(Vec2 originPosition, float range, int action);
}
