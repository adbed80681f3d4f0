#pragma once
#include "engine/physics/collider.h"

class Animator;
class DamageableObjectEnemy;
class Firearm;
class ParticleSystem;
class PlatformerCharacter2D;
class SoundTrigger;

// Controls a hero's turret or drone: turns its gun to the nearest enemy in sight and fires until its time is up. Figure
// and gun are drawn facing right.
class TargetEnemies : public Component {
public:
    Ref<Animator> anim; // Show and Shoot are triggers; Warning is on shortly before the end
    // true: the body flips and tilts, and the gun turns a little; false: the gun turns all around.
    bool isFlipable = false;
    Ref<ParticleSystem> showParticleSystem, destroyParticleSystem; // templates
    Ref<SoundTrigger> soundDestroy;
    float timeToFire = 0.25f; // seconds between two shots
    LayerMask whatToHit;
    float sight = 15;
    int rotationSpeed = 200; // degrees a second
    FIELDS(anim, isFlipable, showParticleSystem, destroyParticleSystem, soundDestroy, timeToFire, whatToHit, sight,
           rotationSpeed)

    Ref<PlatformerCharacter2D> sourcePlayer;
    Ref<Firearm> firearm;
    float lifeTime = 0; // seconds left
    Ref<Collider> target;

    static constexpr bool kForGood = true, kToBeUsedAgain = false, kWithEffects = true;
    void FightFor(const Ref<PlatformerCharacter2D>& hero); // for a thing that is thrown again and again
    void DestroyAutoShooter(bool doDestroy, bool withEffects);

    void Start() override;
    void Update() override;

private:
    using Enemies = std::vector<Ref<DamageableObjectEnemy>>;
    using Things = std::span<const Ref<Collider>>;

    bool HasTurningBody() const { return isFlipable; }
    void Prepare();
    void ShowStart() const;
    void Arm();
    void ColorGunlight() const;

    Things FindThingsNear();
    const Enemies& EnemiesInRange(Things near);
    Ref<Collider> closestEnemy(const Enemies& enemies) const;
    Ref<Collider> FindDestroyableEnemyAmmo(Things near) const;
    void ChooseTarget(const Enemies& enemies, Things near);
    bool IsAimedAtOneOf(const Enemies& enemies) const;

    void LetTimePass();
    void EndInTime();
    void Attack();
    void Rest();
    bool TurnToTarget();
    void TurnBodyToTarget(float mostDegrees);
    Rotation AngleOfGunToTarget() const;
    void FlipToTarget(Vec2 place);
    void RotateToTarget(float degrees, float mostDegrees);
    void Shoot();
    void End();
    void ShowEnd() const;

    float timeToFireNow = 0;
    float tilt = 0; // degrees of the body, nose up
    std::array<Ref<Collider>, 256> found;
    Enemies seenEnemies;
};
