#pragma once
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

class Firearm;
class ParticleSystem;
class PlatformerCharacter2D;
class SpriteRenderer;

// A pooled bolt that belongs to a DamageNearbyEnemies. Its sprite is four units long and points up.
class LightningLine : public Component {
public:
    Ref<SceneObject> graphics;
    std::vector<Ref<SpriteRenderer>> colorableSprites; // these take the colour of the hero's element
    std::vector<Ref<ParticleSystem>> particles;
    FIELDS(graphics, colorableSprites, particles)

    Ref<PlatformerCharacter2D> sourcePlayer;
    float range = 0; // the bolt ends when its target is farther away

    void ReturnToPool();

    void Created() override;
    void Enabled() override;

private:
    std::vector<Color> spriteColors_, particleColors_; // of the template
};

// A bolt that follows one enemy and strikes it, once or repeatedly.
class DamageLineToNearbyEnemy : public LightningLine {
public:
    float damageTime = 0;                      // seconds until the next strike
    Ref<SceneObject> additionalStartParticles; // a template, shown on an enemy that is struck once
    FIELDS(damageTime, additionalStartParticles)

    Ref<DamageableObjectEnemy> enemy;
    int damage = 0; // below 1 means the damage of the hero's gun
    DamageInfo damageInfo;
    bool damageOnce = false;

    static bool Reaches(Vec2 from, const DamageableObjectEnemy& target, float range); // false for a dead target
    void RotateAndScaleToEnemy();
    static void ColorSprites(Ref<PlatformerCharacter2D> sourcePlayer, const Ref<Firearm>& originFirearm,
                             const std::vector<Ref<SpriteRenderer>>& colorableSprites,
                             const std::vector<Ref<ParticleSystem>>& particles);

    void Created() override;
    void Enabled() override;
    void Update() override;

private:
    void Strike();
    void HurtEnemy();

    std::vector<Ref<DamageableObjectEnemy>> struckEnemy;
    float firstWait = 0;
    int strikes = 0;
    bool alreadyDamaged = false;
};

// A harmless bolt that flickers over a wall.
class LineToWall : public LightningLine {
public:
    Vec3 targetPoint;
    Ref<Collider> targetCollider;

    void RotateAndScaleToPoint();

    void Update() override;
};
