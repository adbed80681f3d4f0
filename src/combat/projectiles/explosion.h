#pragma once
#include "common/types/damage_callbacks.h"
#include "common/types/damage_info.h"
#include "common/types/modifier.h"
#include "engine/objects/component.h"
#include "engine/physics/layers.h"
#include "engine/render/sprite.h"

class Body;
class PlatformerCharacter2D;
class SoundTrigger;
struct ShrapnelFan;

// Returns 1 at the centre of a blast, falling to 0 at its edge and beyond.
float BlastCloseness(float distance, float radius);
// Returns the share of the damage at that closeness: all of it in about the inner half, a fifth at the edge.
float BlastShare(float closeness);

// Makes its object explode when it ends: a grenade, a rocket, a barrel, some enemies. The caller that takes it from the
// pool then sets the owner and the damage. The visual effects are in content/effects/blasts.yaml.
class Explosion : public Component, public IOnDestroy {
public:
    float radius = 0;
    float alwaysEffectiveRadius = 0.5f; // the part of the radius in which walls shield nobody
    bool ignoreWalls = false;
    LayerMask collisionLayerMask;                         // the layers that are searched for targets
    int damage = 0;                                       // in the middle; heroes take a quarter
    DamageInfo damageInfo;                                // without a source, the projectile's is used
    bool doExplode = false;                               // off for a grenade that is only shown
    bool destroyOnStart = false, destroyOnEnable = false; // explodes at once: on its first use, on each reuse
    bool enemyUponDeathExplosion = false;                 // the exploding enemy counts toward the multi-kill
    bool lifedrain = false;
    Asset<Sprite> uiImage, playerGrenadeGraphic; // a grenade's icon on the HUD, and its sprite in the hand

    // Effects. The objects are templates.
    Ref<SceneObject> createdParticle, burningParticles, freezingParticles, poisonParticles, clusterParticle;
    Ref<SoundTrigger> explosionSound;
    int explosionDebrisCount = 2, maxDebrisWallRaycastCount = 4; // from each wall; up, right, down, left, then down
    float cameraShake = -1, cameraShakeDuration = -1;            // -1 means the default

    bool incendiary = false, freezing = false, poisoning = false;
    float burningDuration = 0, freezingDuration = 0, poisonDuration = 0; // seconds
    int burningDamage = 0, poisonDamage = 0;

    // Fragments that are thrown away from the nearest surface.
    bool cluster = false;
    Ref<SceneObject> fragment;
    bool randomAmountOfFragmemts = false; // false: always the maximum
    int minAmountOfFragments = 0, maxAmountOFFramgents = 0;
    bool alwaysSpawnFromGround = false; // always upward
    bool changeClusterGravity = true;   // fragments fly in an arc
    int minClusterSpeed = 5, maxClusterSpeed = 10;

    // One fan of shrapnel, or several in a row.
    bool shrapnel = false, multipleShrapnels = false;
    Ref<SceneObject> shrapnelGameObject, multipleSharpnelSpawnerPrefab;
    int amountOfProjectiles = 0;
    float shapnelScaleModifier = 0.5f;
    Color shrapnelColor{0, 0, 0, 0};                                              // transparent means no tint
    float shrapnelAngleStart = 0, shrapnelAngleEnd = 360, randomizationAngle = 0; // degrees
    int minShrapnelSpeed = 30, maxShrapnelSpeed = 30;
    int numberOfShrapnelSeries = 1;
    float timeBetweenSpawns = 0.3f;
    FIELDS(radius, alwaysEffectiveRadius, ignoreWalls, collisionLayerMask, damage, damageInfo, doExplode,
           destroyOnStart, destroyOnEnable, enemyUponDeathExplosion, lifedrain, uiImage, playerGrenadeGraphic,
           createdParticle, burningParticles, freezingParticles, poisonParticles, clusterParticle, explosionSound,
           explosionDebrisCount, maxDebrisWallRaycastCount, cameraShake, cameraShakeDuration, incendiary, freezing,
           poisoning, burningDuration, freezingDuration, poisonDuration, burningDamage, poisonDamage, cluster, fragment,
           randomAmountOfFragmemts, minAmountOfFragments, maxAmountOFFramgents, alwaysSpawnFromGround,
           changeClusterGravity, minClusterSpeed, maxClusterSpeed, shrapnel, multipleShrapnels, shrapnelGameObject,
           multipleSharpnelSpawnerPrefab, amountOfProjectiles, shapnelScaleModifier, shrapnelColor, shrapnelAngleStart,
           shrapnelAngleEnd, randomizationAngle, minShrapnelSpeed, maxShrapnelSpeed, numberOfShrapnelSeries,
           timeBetweenSpawns)

    // The state of the current explosion.
    Ref<PlatformerCharacter2D> sourcePlatformerCharacter2D;
    Ref<DamageableObjectEnemy> directlyHitEnemy;   // takes damage as if it stood at the centre
    bool isCritical = false, doubleDamage = false; // both apply to `directlyHitEnemy`
    bool superGrenade = false;                     // twice as strong and as wide
    Ref<SceneObject> particleSuperGrenade;         // a super grenade's trail
    std::vector<Ref<Component>> hitObjects;        // enemies and heroes in its reach
    int killedEnemies = 0;
    float shrapnelStrength = 1; // a gun that was found in a later comic book throws stronger pieces
    Vec2 explosionNormal;       // the direction in which the fragments flew

    int GetDamage() const; // with the owner's items, or the first hero's without an owner
    void SetDamage(int value) { damage = value; }
    void CopyUniqueValues(const Explosion& other); // copies the values that a saved grenade keeps
    ShrapnelFan Shrapnel() const;
    void CreateShrapnelBullets() const;
    void CreateWallDebris(const Ref<SceneObject>& debris, int count, int rays) const;

    void OnDestroyCustom() override;
    void Created() override;
    void Enabled() override;
    void Start() override;
    void Update() override;
    void Disabled() override;

private:
    struct Authored { // the template's values that a use may change
        int damage;
        float radius;
        bool doExplode, incendiary, freezing, poisoning;
        DamageInfo damageInfo;
    };

    float Item(Modifier modifier) const; // the owner's value of that modifier
    bool IsHeros() const { return damageInfo.source == DamageSource::Player; }
    float Reach() const;
    ElementalType Element() const; // the element whose effect is shown
    bool IsUsedAgain() const;
    void GoOff();
    void ExplodeUnlessSpent();
    void Explode();
    void PrepareBlast();
    void Reset();

    // The steps that deal damage, in explosion_harm.cpp.
    void TakeElementsFromItems();
    void TakeElementOfPotion();
    void ExplosionEffect();
    void FindTargets();
    void AddTarget(const Collider& body);
    bool Reaches(const PlatformerCharacter2D& hero) const;
    bool IsShielded(const Component& target, Vec2 aim) const;
    void ApplyElements(DamageableObjectEnemy& enemy) const;
    bool TakesHold(float percent, Modifier potion) const;
    float DamageAt(float closeness) const;
    float DamageToHeroAt(float closeness) const;
    void HurtIfReached(const Ref<DamageableObjectEnemy>& enemy) const;
    void HurtIfReached(PlatformerCharacter2D& hero) const;
    void Hurt(const Ref<DamageableObjectEnemy>& enemy) const;
    void Hurt(PlatformerCharacter2D& hero) const;
    void RewardOwner();
    void DropHealthFrom(const DamageableObjectEnemy& enemy) const;
    void RewardMultiKill() const;
    void RewardForEachKill(PlatformerCharacter2D& hero) const;
    void DropForKill(size_t kill, PlatformerCharacter2D& hero) const;

    // The steps that show effects and throw fragments.
    void LightUpSurroundings() const;
    void ShakeSurroundings() const;
    void ShakeHeroes() const;
    void ShowBlast() const;
    Ref<SceneObject> ChooseEffect() const;
    void ThrowPieces();
    void ThrowFragments();
    std::vector<Ref<Body>> FanOfFragments(Vec2 way) const;
    void LeaveShrapnelSpawner() const;

    Authored authored_{};
    bool wasEnabled_ = false, isDue_ = false, hasGoneOff_ = false;
};
