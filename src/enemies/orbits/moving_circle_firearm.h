#pragma once
#include "combat/firearm.h"

class CircularMovement;

// An enemy's gun whose projectiles first circle around the fire point. InitalizeOrbitalBullets forms the ring, and
// after InitShoot the gun launches until the ring is empty. `ammo` needs a CircularMovement and brings its own damage.
class MovingCircleFirearm : public Firearm {
public:
    float radius = 0;
    bool overrideShootingDirection = false;      // aims each projectile from its own place, not from the gun
    bool sequentialLaunch = false;               // launches from the last to the first instead of at random
    bool sequentialEnableBulletsGraphic = false; // the projectiles appear one by one before any is launched
    float timeBetweenEnabling = 0.2f;            // seconds
    bool launchAllAtOnce = false;
    FIELDS(radius, overrideShootingDirection, sequentialLaunch, sequentialEnableBulletsGraphic, timeBetweenEnabling,
           launchAllAtOnce)

    std::vector<Ref<SceneObject>> projectilesOnOrbit;
    Vec3 targetPosition;                                       // the owner keeps it on its target
    bool goingToEnableBullets = false;                         // some projectiles are still hidden
    float actualShootDelay = 0, actualTimeBetweenEnabling = 0; // seconds left

    void InitalizeOrbitalBullets(bool moveLeft); // adds nothing to a ring that exists
    void StopCircling();
    void DropRing(); // gives the waiting projectiles back to the pool
    void InitShoot() override { shoot = true; }
    void SetProjectilesDamageInfo() override;

    void Start() override;
    void Update() override;

private:
    void PutOnOrbit(int number, bool moveLeft);
    void MakeReady(SceneObject& projectile);
    void HideUntilItsTurn(SceneObject& projectile);
    void LetCircle(CircularMovement& movement, int number, bool moveLeft) const;
    void ForgetLostProjectiles();
    void RevealInTurn();
    void LaunchWhenReady();
    void LaunchAll();
    void LaunchOne();
    Vec2 DirectionOf(const SceneObject& projectile) const;
    void Launch(SceneObject& projectile, Vec2 direction);
    void PutBelowPool(SceneObject& projectile) const;
};
