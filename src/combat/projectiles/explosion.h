#pragma once
#include "common/types/damage_callbacks.h"
#include "common/types/damage_info.h"
#include "common/types/modifier.h"
#include "engine/objects/component.h"
#include "engine/physics/layers.h"
#include "engine/render/sprite.h"

class PlatformerCharacter2D;
class SoundTrigger;
struct ShrapnelFan;

// How near to the middle of a blast something is: 1 there, 0 at its edge and beyond.
float BlastCloseness(float distance, float radius);
// The part of the damage that arrives there: all of it in the inner half or so, a fifth at the edge.
float BlastShare(float closeness);

// Makes its object's end a blast: that of a grenade, a rocket, a barrel, some enemies. Whoever takes one from the pool
// writes on it afterwards whose it is and what it does; content/effects/blasts.yaml has what it shows.
class Explosion : public Component, public IOnDestroy {
public:
    float radius = 0;
    float alwaysEffectiveRadius = 0.5f; // the part of the radius in which walls shield nobody
    bool ignoreWalls = false;
    LayerMask collisionLayerMask;                         // where it looks for whom to hurt
    int damage = 0;                                       // in the middle; heroes take a quarter
    DamageInfo damageInfo;                                // without a source: that of the projectile that carries it
    bool doExplode = false;                               // off for a grenade that is only shown
    bool destroyOnStart = false, destroyOnEnable = false; // goes off by itself: in its first life, in each later one
    bool enemyUponDeathExplosion = false;                 // who blows up counts among the killed
    bool lifedrain = false;
    Asset<Sprite> uiImage, playerGrenadeGraphic; // of a grenade: on the HUD, in the hand

    // What is seen and felt. The objects are templates.
    Ref<SceneObject> createdParticle, burningParticles, freezingParticles, poisonParticles, clusterParticle;
    Ref<SoundTrigger> explosionSound;
    int explosionDebrisCount = 2, maxDebrisWallRaycastCount = 4; // from each wall; up, right, down, left, then down
    float cameraShake = -1, cameraShakeDuration = -1;            // -1: as usual

    bool incendiary = false, freezing = false, poisoning = false;
    float burningDuration = 0, freezingDuration = 0, poisonDuration = 0; // seconds
    int burningDamage = 0, poisonDamage = 0;

    // Fragments that are thrown away from the nearest surface.
    bool cluster = false;
    Ref<SceneObject> fragment;
    bool randomAmountOfFragmemts = false; // else the most
    int minAmountOfFragments = 0, maxAmountOFFramgents = 0;
    bool alwaysSpawnFromGround = false; // always upward
    bool changeClusterGravity = true;   // they are lobbed
    int minClusterSpeed = 5, maxClusterSpeed = 10;

    // A fan of shrapnel, or one after the other.
    bool shrapnel = false, multipleShrapnels = false;
    Ref<SceneObject> shrapnelGameObject, multipleSharpnelSpawnerPrefab;
    int amountOfProjectiles = 0;
    float shapnelScaleModifier = 0.5f;
    Color shrapnelColor{0, 0, 0, 0};                                              // none: as it is drawn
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

    // Of this blast.
    Ref<PlatformerCharacter2D> sourcePlatformerCharacter2D;
    Ref<DamageableObjectEnemy> directlyHitEnemy;   // by the rocket: it counts as standing in the middle
    bool isCritical = false, doubleDamage = false; // for whoever does
    bool superGrenade = false;                     // twice as strong and as wide
    Ref<SceneObject> particleSuperGrenade;         // its trail
    std::vector<Ref<Component>> hitObjects;        // enemies and heroes in its reach
    int killedEnemies = 0;
    Vec2 explosionNormal; // the way its fragments went

    int GetDamage() const; // with the items of its hero, or of the first one
    void SetDamage(int value) { damage = value; }
    void CopyUniqueValues(const Explosion& other); // what a stored grenade keeps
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
    struct Authored { // what a use may change
        int damage;
        float radius;
        bool doExplode, incendiary, freezing, poisoning;
        DamageInfo damageInfo;
    };

    float Item(Modifier modifier) const; // of its hero
    bool IsHeros() const { return damageInfo.source == DamageSource::Player; }
    float Reach() const;
    ElementalType Element() const; // the one that shows
    void GoOff();

    // The steps of a blast, in explosion_harm.cpp: whom it hurts.
    void TakeElementsFromItems();
    void ExplosionEffect();
    void FindTargets();
    bool IsShielded(const Component& target, Vec2 aim) const;
    void ApplyElements(DamageableObjectEnemy& enemy) const;
    float DamageAt(float closeness) const;
    void Hurt(const Ref<DamageableObjectEnemy>& enemy) const;
    void Hurt(PlatformerCharacter2D& hero) const;
    void CountKills();
    void DrainLife(const DamageableObjectEnemy& enemy) const;
    void RewardMultiKill() const;

    // What it shows and throws.
    void Flash() const;
    void Shake() const;
    void ShowBlast() const;
    void ThrowFragments();
    void LeaveShrapnelSpawner() const;

    Authored authored_{};
    bool wasEnabled_ = false, isDue_ = false, hasGoneOff_ = false;
};
