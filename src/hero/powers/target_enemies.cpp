#include "hero/powers/target_enemies.h"

#include "combat/damageable_object_enemy.h"
#include "combat/elements.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/ammo.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/auto_helpers.h"
#include "npcs/inventory.h"
#include "presentation/sound/sound_trigger.h"
#include "world/variants/choose_color.h"

namespace {
constexpr float kMargin = 1;                   // units of a line of sight whose ends may lie in a wall
constexpr float kBodyDown = -30, kBodyUp = 45; // degrees
constexpr float kGunDown = -30, kGunUp = 15;   // degrees from the body's line
constexpr float kWarning = 2;                  // seconds before the end

bool IsInSight(Vec2 from, const Collider& thing) {
    const Vec2 way = thing.Center() - from, ahead = way.Unit();
    const float length = way.Length() - kMargin;
    if (length <= 0) return true;
    const RayHit wall = Physics::Ray(from, ahead, length, kWalls);
    const bool beginsInWall = wall && wall.distance == 0;
    if (!beginsInWall) return !wall;
    return length <= kMargin || !Physics::Ray(from + ahead * kMargin, ahead, length - kMargin, kWalls);
}

// Returns how many degrees the way points above the level, whichever side it leads to.
float Elevation(Vec2 way) {
    return Vec2{std::abs(way.x), way.y}.Angle();
}
}

void TargetEnemies::Start() {
    if (lifeTime > 0) return; // the drone's power has done it
    firearm = GetComponentInChildren<Firearm>(kInactiveToo);
    firearm->player = sourcePlayer;
    if (anim) anim->SetTrigger("Show");
    if (showParticleSystem) Instantiate(showParticleSystem, Position());
    if (!sourcePlayer) return;
    Arm();
    ColorGunlight();
}

void TargetEnemies::Arm() {
    const Ref<AutoTurretPower> turret = sourcePlayer->GetComponent<AutoTurretPower>();
    const Ref<AutoDronePower> drone = sourcePlayer->GetComponent<AutoDronePower>();
    if (turret && firearm->weaponType == WeaponType::Turret) {
        firearm->damage = turret->turretDamage;
        lifeTime = turret->Duration();
    } else if (drone && firearm->weaponType == WeaponType::Drone) {
        firearm->damage = drone->droneDamage;
        lifeTime = drone->Duration();
    }
}

void TargetEnemies::ColorGunlight() const {
    const ElementColor element = ShownElement(*sourcePlayer->inventory, kElementHelpers);
    firearm->gunLightColor = sourcePlayer->playerWeaponController->ammoModifierColors.at(element);
    for (const Ref<ChooseColor>& lamp : GetComponentsInChildren<ChooseColor>())
        lamp->SetColorSaveAlpha(firearm->gunLightColor);
}

void TargetEnemies::Update() {
    if (Time::IsPaused()) return;
    timeToFireNow = std::max(0.f, timeToFireNow) - Time::Delta();
    lifeTime -= Time::Delta();
    LookAround();
    ChooseTarget(EnemiesInRange());
    if (!target)
        Rest();
    else if (TurnToTarget() && timeToFireNow < 0)
        Shoot();
    if (anim) anim->SetBool("Warning", lifeTime < kWarning);
    const bool isLeftAlone = sourcePlayer && !sourcePlayer->Object().IsActive(); // its hero has left the game
    if (lifeTime < 0 || isLeftAlone) DestroyAutoShooter(firearm->weaponType == WeaponType::Turret, true);
}

void TargetEnemies::LookAround() {
    near = std::span(found).first(size_t(Physics::InCircle(Position(), sight, whatToHit, found)));
}

const TargetEnemies::Enemies& TargetEnemies::EnemiesInRange() {
    seenEnemies.clear();
    for (const Ref<Collider>& thing : near) {
        const Ref<DamageableObjectEnemy> enemy = thing->GetComponentInParent<DamageableObjectEnemy>();
        if (!enemy || enemy->isDead || enemy->isInvulnerable || DamageInfo::IsPassiveObject(enemy->damageInfo.source) ||
            std::ranges::count(seenEnemies, enemy))
            continue;
        if (IsInSight(firearm->Position(), *thing)) seenEnemies.push_back(enemy); // the muzzle may poke through a wall
    }
    return seenEnemies;
}

Ref<Collider> TargetEnemies::closestEnemy(const Enemies& enemies) const {
    Ref<Collider> closest;
    float least = std::numeric_limits<float>::infinity();
    for (const Ref<DamageableObjectEnemy>& enemy : enemies) {
        const Ref<Collider> body = enemy->GetComponentInChildren<Collider>();
        const float distance = (body->Center() - firearm->firePoint->Position()).Length();
        if (distance >= least) continue;
        least = distance;
        closest = body;
    }
    return closest;
}

Ref<Collider> TargetEnemies::FindDestroyableEnemyAmmo() const {
    for (const Ref<Collider>& thing : near)
        if (const Ref<Ammo> shot = thing->GetComponent<Ammo>();
            shot && shot->isDestroyable && IsInSight(firearm->Position(), *thing))
            return thing;
    return {};
}

// The power stays with one enemy as long as it can, but shots that can be shot down come first.
void TargetEnemies::ChooseTarget(const Enemies& enemies) {
    if (target && !std::ranges::count(enemies, target->GetComponentInParent<DamageableObjectEnemy>())) target = nullptr;
    if (enemies.empty()) return;
    if (const Ref<Collider> shot = FindDestroyableEnemyAmmo()) target = shot;
    if (!target) target = closestEnemy(enemies);
}

void TargetEnemies::Rest() {
    const float most = Time::Delta() * float(rotationSpeed) / 2;
    SceneObject& gun = firearm->Object();
    gun.SetLocalRotation(gun.LocalRotation().Toward(Rotation(0), most));
    if (!isFlipable) return;
    if (sourcePlayer) FlipToTarget(sourcePlayer->Position());
    RotateToTarget(0, most);
}

bool TargetEnemies::TurnToTarget() {
    const float most = Time::Delta() * float(rotationSpeed);
    SceneObject& gun = firearm->Object();
    const Vec2 center = target->Center();
    Rotation targetRotation((center - gun.Position()).Angle());
    if (isFlipable) {
        FlipToTarget(center);
        RotateToTarget(std::clamp(Elevation(center - Position()), kBodyDown, kBodyUp), most);
        targetRotation = Rotation(std::clamp(Elevation(center - gun.Position()) - tilt, kGunDown, kGunUp));
    }
    gun.SetLocalRotation(gun.LocalRotation().Toward(targetRotation, most));
    return gun.LocalRotation() == targetRotation;
}

void TargetEnemies::FlipToTarget(Vec2 place) {
    const Vec3 scale = Object().LocalScale();
    if ((place.x - Position().x) * scale.x < 0) Object().SetLocalScale({-scale.x, scale.y, scale.z});
}

void TargetEnemies::RotateToTarget(float degrees, float most) {
    tilt = Toward(tilt, degrees, most);
    Object().SetLocalRotation(Rotation(Object().LocalScale().x > 0 ? tilt : -tilt));
}

void TargetEnemies::Shoot() {
    timeToFireNow += timeToFire;
    firearm->shootingDirection = (target->Center() - firearm->firePoint->Position()).Unit();
    if (anim) anim->SetTrigger("Shoot");
    firearm->InitShoot();
}

void TargetEnemies::DestroyAutoShooter(bool doDestroy, bool withEffects) {
    if (withEffects) {
        for (const Ref<IOnDestroy>& listener : Object().GetComponents<IOnDestroy>()) listener->OnDestroyCustom();
        if (destroyParticleSystem) Instantiate(destroyParticleSystem, Position());
        if (soundDestroy) soundDestroy->Play(Object());
    }
    lifeTime = tilt = 0;
    target = nullptr;
    Object().SetActive(false);
    if (doDestroy) Destroy(Object());
}
COMPONENT(TargetEnemies)
