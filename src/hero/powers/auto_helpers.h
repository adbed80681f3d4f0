#pragma once
#include "hero/powers/super_power.h"

// The two powers that deploy a self-aiming gun (see TargetEnemies). The power ends once the gun is thrown, and the gun
// stays for the power's duration. A hero has one such gun at a time.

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
    void CatchPack(); // whoever leaves the room while it flies has it in hand again

private:
    bool IsPackFlying() const { return autoTurretPack && autoTurretPack->IsActive(); }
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

// For a hero who has been put somewhere else: nothing that follows it is seen crossing the room.
void BringAlong(PlatformerCharacter2D& hero);
