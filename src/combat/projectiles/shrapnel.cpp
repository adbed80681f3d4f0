#include "combat/projectiles/shrapnel.h"

#include "combat/gameplay_tools.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/destroyable_boss_ammo.h"
#include "combat/projectiles/explosion.h"
#include "engine/physics/body.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"

namespace {
// Colours a piece of shrapnel and its light.
void Tint(const SceneObject& piece, Color color) {
    const Ref<SceneObject> light = piece.FindChild("Light");
    const Ref<SpriteRenderer> own = piece.GetComponentInChildren<SpriteRenderer>();
    const Ref<SpriteRenderer> lights = light ? light->GetComponentInChildren<SpriteRenderer>() : nullptr;
    if (own) own->color = color;
    if (lights) lights->color = color;
}
}

// Throws all pieces at once, from where something has exploded.
void ShrapnelFan::Throw(const SceneObject& from) const {
    if (!shrapnelGameObject) return;
    const std::vector<Ref<Body>> pieces = GameplayTools::CreateProjectiles(
        shrapnelGameObject, from.Position(), amountOfProjectiles, shrapnelAngleStart, shrapnelAngleEnd,
        float(minShrapnelSpeed), float(maxShrapnelSpeed), randomizationAngle);
    for (const Ref<Body>& body : pieces) {
        SceneObject& piece = body->Object();
        piece.SetLocalScale(piece.LocalScale() * shapnelScaleModifier);
        const bool isTinted = shrapnelColor.a > 0;
        if (isTinted) Tint(piece, shrapnelColor);
        PrepareShot(*piece.GetComponent<Ammo>());
        DestroyableBossAmmo::Mark(piece, DestroyableBossAmmo::IsOn(from));
    }
}

// A piece hits like a small grenade, and ends at the first thing that it meets.
void ShrapnelFan::PrepareShot(Ammo& shot) const {
    shot.sourcePlayer = owner;
    shot.hitDamage = Round(strength * float(shot.hitDamage));
    shot.damageInfo.weaponType = WeaponType::Grenade;
    shot.damageInfo.elementalType = element;
    shot.maxNumCollisions = 1;
    if (mayBeCritical) return;
    shot.canCritical = false;
    shot.isCritical = false;
}

// Makes this spawner throw the explosion's shrapnel, series after series, all in the same directions. Unlike what the
// explosion throws itself, it may hit critically.
void SpawnMultipleShrapnelsInTime::GetShrapnelParameters(const Explosion& explosion) {
    fan = explosion.Shrapnel();
    fan.randomizationAngle = 0;
    fan.mayBeCritical = true;
    numberOfShrapnelSeries = explosion.numberOfShrapnelSeries;
    timeBetweenSpawns = explosion.timeBetweenSpawns;
}

// Begins the series with the first fan.
void SpawnMultipleShrapnelsInTime::SpawnShrapnelsInTime() {
    lifeTime = 0;
    invokedSeries = 0;
    CreateShrapnelBullets();
}

// Throws the next fan, and counts it.
void SpawnMultipleShrapnelsInTime::CreateShrapnelBullets() {
    ++invokedSeries;
    fan.Throw(Object());
}

// Throws all fans that have fallen due since the last frame. After the last one the spawner disappears.
void SpawnMultipleShrapnelsInTime::Update() {
    lifeTime += Time::Delta();
    while (invokedSeries < numberOfShrapnelSeries && lifeTime >= timeBetweenSpawns * float(invokedSeries))
        CreateShrapnelBullets(); // counts itself in `invokedSeries`
    const bool wasLastFan = invokedSeries >= numberOfShrapnelSeries;
    if (wasLastFan) Destroy(Object());
}

// The series doesn't go on when the heroes come back into the room.
void SpawnMultipleShrapnelsInTime::Disabled() {
    numberOfShrapnelSeries = 0;
}
COMPONENT(SpawnMultipleShrapnelsInTime)
