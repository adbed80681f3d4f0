#pragma once
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

class Ammo;
class Explosion;
class PlatformerCharacter2D;

// The shrapnel that an explosion throws. Each piece counts as a grenade, so it applies its element to what it hits.
struct ShrapnelFan {
    Ref<SceneObject> shrapnelGameObject; // a template
    int amountOfProjectiles = 0;
    float shapnelScaleModifier = 0.5f;
    Color shrapnelColor;
    float shrapnelAngleStart = 0, shrapnelAngleEnd = 360, randomizationAngle = 0;
    int minShrapnelSpeed = 30, maxShrapnelSpeed = 30;
    ElementalType element = ElementalType::None;
    Ref<PlatformerCharacter2D> owner;
    bool mayBeCritical = false;
    float strength = 1; // multiplies the damage that the pieces have by themselves

    void Throw(const SceneObject& from) const;

private:
    void PrepareShot(Ammo& shot) const;
};

// Stays where an explosion was, throws its shrapnel several times, and then disappears.
class SpawnMultipleShrapnelsInTime : public Component {
public:
    void GetShrapnelParameters(const Explosion& explosion);
    void SpawnShrapnelsInTime(); // throws the first fan at once
    void CreateShrapnelBullets();

    void Update() override;
    void Disabled() override;

private:
    ShrapnelFan fan;
    int numberOfShrapnelSeries = 0, invokedSeries = 0;
    float timeBetweenSpawns = 0, lifeTime = 0; // seconds
};
