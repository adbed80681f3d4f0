#include "combat/projectiles/shrapnel.h"

#include "combat/gameplay_tools.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/destroyable_boss_ammo.h"
#include "combat/projectiles/explosion.h"
#include "engine/physics/body.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"

void ShrapnelFan::Throw(const SceneObject& from) const {
    if (!shrapnelGameObject) return;
    for (const Ref<Body>& body : GameplayTools::CreateProjectiles(
             shrapnelGameObject, from.Position(), amountOfProjectiles, shrapnelAngleStart, shrapnelAngleEnd,
             float(minShrapnelSpeed), float(maxShrapnelSpeed), randomizationAngle)) {
        SceneObject& piece = body->Object();
        piece.SetLocalScale(piece.LocalScale() * shapnelScaleModifier);
        for (const Ref<SceneObject>& part : {Ref<SceneObject>(piece), piece.FindChild("Light")})
            if (const auto picture = part ? part->GetComponentInChildren<SpriteRenderer>() : nullptr;
                picture && shrapnelColor.a > 0)
                picture->color = shrapnelColor;
        const Ref<Ammo> shot = piece.GetComponent<Ammo>();
        shot->sourcePlayer = owner;
        shot->hitDamage = Round(strength * float(shot->hitDamage));
        shot->damageInfo.weaponType = WeaponType::Grenade;
        shot->damageInfo.elementalType = element;
        shot->maxNumCollisions = 1;
        if (!mayBeCritical) shot->canCritical = shot->isCritical = false;
        DestroyableBossAmmo::Mark(piece, DestroyableBossAmmo::IsOn(from));
    }
}

void SpawnMultipleShrapnelsInTime::GetShrapnelParameters(const Explosion& explosion) {
    fan = explosion.Shrapnel();
    fan.randomizationAngle = 0;
    fan.mayBeCritical = true;
    numberOfShrapnelSeries = explosion.numberOfShrapnelSeries;
    timeBetweenSpawns = explosion.timeBetweenSpawns;
}

void SpawnMultipleShrapnelsInTime::SpawnShrapnelsInTime() {
    lifeTime = 0;
    invokedSeries = 0;
    CreateShrapnelBullets();
}

void SpawnMultipleShrapnelsInTime::CreateShrapnelBullets() {
    ++invokedSeries;
    fan.Throw(Object());
}

void SpawnMultipleShrapnelsInTime::Update() {
    lifeTime += Time::Delta();
    while (invokedSeries < numberOfShrapnelSeries && lifeTime >= timeBetweenSpawns * float(invokedSeries))
        CreateShrapnelBullets();
    if (invokedSeries >= numberOfShrapnelSeries) Destroy(Object());
}

// The series doesn't go on when the heroes come back into the room.
void SpawnMultipleShrapnelsInTime::Disabled() {
    numberOfShrapnelSeries = 0;
}
COMPONENT(SpawnMultipleShrapnelsInTime)
