#pragma once
#include "combat/firearm.h"
#include "engine/physics/physics.h"

// A gun whose shots hit instantly: a ray finds the target, and a line is drawn to where the ray ended.
class PlayerHitScanWeapon : public Firearm {
public:
    // Templates. The line is drawn one unit long, downward.
    Ref<SceneObject> shotLine;
    Ref<ParticleSystem> fxAmmoHit, particlesOnDamageEnemy; // shown at the ray's end, and at each enemy
    Ref<SceneObject> chainLightning;                       // a DamageNearbyEnemies, spawned at each enemy hit
    int lineParticlesCountPerDistanceUnit = 5;             // of a rail gun
    bool warningLineDuringAcceleration = false;
    Ref<Animator> warningLine; // seen while Visible is set; drawn one unit long, upward
    Ref<ParticleSystem> warningParticleSystem;
    FIELDS(shotLine, fxAmmoHit, particlesOnDamageEnemy, chainLightning, lineParticlesCountPerDistanceUnit,
           warningLineDuringAcceleration, warningLine, warningParticleSystem)

    void RaycastDirection(Vec2 direction); // one ray of a shot
    int GetDPS(const Ref<PlatformerCharacter2D>& hero) const override;

    void Start() override;
    void Update() override;

protected:
    void CreateBullets() override;

private:
    // The steps of a ray.
    std::span<const RayHit> CastRay(Vec2 hand, Vec2 way, float length);
    RayHit FindTargets(std::span<const RayHit> hits);
    RayHit PierceUpToWall(std::span<const RayHit> hits);
    void StopAt(const RayHit& hit);
    void AddTarget(const Ref<DamageableObjectEnemy>& enemy, Vec2 point);
    void HurtTargets();
    void DrawLine(Vec2 way, float length) const;
    void SpreadSparks(const Ref<SceneObject>& line, float length) const;
    void ShowEnd(Vec2 way, const RayHit& end) const;
    void ChipWall(Vec2 way, const RayHit& end, const SceneObject& splash) const;

    void SetColors(ParticleSystem& colorableFx) const;
    void UpdateWarningLine();
    void ShowSparksOfCharging(bool isCharging) const;

    std::array<RayHit, 10> raycastHitResults;
    std::vector<Ref<DamageableObjectEnemy>> hitEnemies;
    std::vector<Vec3> hitPointPosition;
};
