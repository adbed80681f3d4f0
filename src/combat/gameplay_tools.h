#pragma once
#include "common/geometry.h"
#include "common/types/damage_info.h"

class Body;
class FlippableObject;
class Firearm;
class PlatformerCharacter2D;
class SpawnCollectiblesOnDestroy;

// What weapons, enemies and bosses do alike. The rest of GameplayTools is in ui/gameplay_tools.h.
namespace GameplayTools {
// Shoots a fan of pooled projectiles over an arc, in degrees from the right, counter-clockwise: the first and the last
// fly along its ends, and over a full circle all are equally far apart. Those with gravity are thrown up a little,
// unless `ignoreGravity` says that they fly straight. Returns their bodies.
std::vector<Ref<Body>> CreateProjectiles(const Ref<SceneObject>& createdProjectile, Vec2 position, int numProjectiles,
                                         float rangeStart, float rangeEnd, float minSpeed, float maxSpeed,
                                         float angleRandomization, int& instantiatedProjectilesListIdx,
                                         bool ignoreGravity = false);
std::vector<Ref<Body>> CreateProjectiles(const Ref<SceneObject>& createdProjectile, Vec2 position, int numProjectiles,
                                         float rangeStart, float rangeEnd, float minSpeed, float maxSpeed,
                                         float angleRandomization = 0);
// One projectile from the pool, ready to fly.
Ref<SceneObject> InstantiateOrRestoreAmmoObject(const Ref<SceneObject>& ammoPrefab, Vec3 position, Rotation rotation,
                                                int& listIdx);

// What the hero's items grant for killing several enemies at once, dropped where `spawnCollectibles` is.
void MultiKillSpawnCollectibles(const Ref<SpawnCollectiblesOnDestroy>& spawnCollectibles, int killedEnemies,
                                const DamageInfo& damageInfo, const Ref<PlatformerCharacter2D>& player);

// Where something that is thrown or jumps will land; no hit when it won't within ten seconds. Enemies that don't jump
// to the hero say so, and get no hit when they would come near.
RayHit PredictCollisionOnDirection(Vec2 initialPosition, Vec2 velocity, float gravityScale,
                                   LayerMask collisionLayerMask, bool toPlayer);
// The same with longer steps, for bullets.
RayHit PredictCollisionOnDirection(Vec2 initialPosition, Vec2 velocity, float gravityScale,
                                   LayerMask collisionLayerMask);

// True when no wall is as near as that, to the right, to the left or in more directions. The flag says on which side.
bool CheckWallCollision(Vec2 position, float distance, Direction& outflagDirection, int directions = 2);
bool CheckWallCollision(Vec2 position, float distance, int directions = 2);
void FlipFromWallAtStart(const Ref<SceneObject>& transform, const Ref<FlippableObject>& flippableObject,
                         int toWallDistance);

// An enemy's reach, which camouflage shortens.
bool CheckPlayerInRange(const Ref<SceneObject>& transform, int range, const Ref<PlatformerCharacter2D>& player);
// Beyond one of the room's entrances or nearer to it than that; with a negative distance only so far beyond one.
bool CheckIfPositionIsOutsideOfEnterance(Vec2 position, float minimumDistance);

// Points a beam's y axis at the target and makes it as long as the way to the first obstacle, or to one certain thing.
void RotateAndScaleToTarget(const Ref<SceneObject>& transform, Vec2 targetPosition, float range, LayerMask layer,
                            const Ref<SceneObject>& transformForCollisionCheck = {});
// What has a collider keeps its layer; so do foregrounds and lights.
void SetChildrenLayers(const Ref<SceneObject>& gameObject, int layer);

// Hits all of these enemies at once: one roll decides whether it is critical for all of them. `customDamage` below 1
// means the firearm's. Hit points may be missing.
void DamageEnemies(const Ref<PlatformerCharacter2D>& player, DamageInfo& damageInfo,
                   const Ref<SceneObject>& damageSourceTransform, const Ref<Firearm>& originFirearm,
                   const std::vector<Ref<DamageableObjectEnemy>>& targetDamageableObjects,
                   const std::vector<Vec3>& hitPointPositions = {}, int customDamage = 0);

// Whether a hit also burns, freezes or poisons. A potion in effect decides alone, and does so on every hit; asked one
// after the other, the three share its flag, which at first says whether any potion is in effect.
bool CheckIfIgnite(const PlatformerCharacter2D& hero, float healthPercent, bool& potionActive);
bool CheckIfFreeze(const PlatformerCharacter2D& hero, float healthPercent, bool& potionActive);
bool CheckIfPoison(const PlatformerCharacter2D& hero, float healthPercent, bool& potionActive);

// Harmless creatures and plants are startled, with one of these actions.
constexpr int kByNoise = 1, kByTouch = 2;
void NeutralReaction(const Ref<SceneObject>& responsiveNeutral, int action);
void NeutralsInAreaReaction(Vec2 originPosition, float range, int action);
}
