#pragma once
#include "hero/powers/super_power.h"

// The two powers that put a gun into play which aims by itself: see TargetEnemies. They end as soon as it is thrown,
// and it stays for their duration. A hero has one at a time.

// Throws a pack, which unfolds into a turret where it lands.
class AutoTurretPower : public SuperPower {
public:
    float initialVelocity = 50;
    int turretDamage = 5;
    FIELDS(initialVelocity, turretDamage)

    Ref<SceneObject> autoTurretPack; // active while it flies

    AutoTurretPower() : SuperPower(Powers::AutoTurret, 5) {}
    void UsePower() override;
    void ApplyPower() override;
    void Destroyed() override;

private:
    void CreateAutoTurretPack();
    void Throw();
    Vec2 CalculateVelocity() const;
};

// Launches a drone, which follows the hero from room to room.
class AutoDronePower : public SuperPower {
public:
    int droneDamage = 0;
    FIELDS(droneDamage)

    Ref<SceneObject> drone; // active while it flies

    AutoDronePower() : SuperPower(Powers::AutoDrone, 15) {}
    void ApplyPower() override;
    void Destroyed() override;

private:
    void Throw();
    void RecallDrone() const;
};
