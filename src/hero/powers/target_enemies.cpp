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

// Returns whether no wall stands between them. Either end may be a little inside one: a muzzle pokes through it, or an
// enemy leans against it.
bool IsInSight(Vec2 from, const Collider& thing) {
    const Vec2 way = thing.Center() - from, ahead = way.Unit();
    const float toThing = way.Length() - kMargin; // a ray without length hits nothing
    const RayHit wall = Physics::Ray(from, ahead, toThing, kWalls);
    const bool beginsInWall = wall && wall.distance == 0;
    if (!beginsInWall) return !wall;
    const Vec2 behindWall = from + ahead * kMargin;
    return !Physics::Ray(behindWall, ahead, toThing - kMargin, kWalls);
}

bool CanBeHurt(const DamageableObjectEnemy& enemy) {
    return !enemy.isDead && !enemy.isInvulnerable && !DamageInfo::IsPassiveObject(enemy.damageInfo.source);
}

// Returns how many degrees the way points above the level, whichever side it leads to.
float Elevation(Vec2 way) {
    return Vec2{std::abs(way.x), way.y}.Angle();
}
}

// The engine calls Start only for the first throw, so it is called here for each.
void TargetEnemies::FightFor(const Ref<PlatformerCharacter2D>& hero) {
    sourcePlayer = hero;
    Start();
}

// Prepares a turret or drone that was just thrown. The engine calls this once, and FightFor for each throw of a drone.
void TargetEnemies::Start() {
    const bool isPrepared = lifeTime > 0; // by FightFor, before the engine's call
    if (!isPrepared) Prepare();
}

void TargetEnemies::Prepare() {
    firearm = GetComponentInChildren<Firearm>(kInactiveToo);
    firearm->player = sourcePlayer;
    ShowStart();
    if (!sourcePlayer) return; // without a hero it has no time, and ends in the next frame
    Arm();
    ColorGunlight();
}

void TargetEnemies::ShowStart() const {
    if (anim) anim->SetTrigger("Show");
    if (showParticleSystem) Instantiate(showParticleSystem, Position());
}

// Takes damage and lifeTime from the power that has made it.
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

// The gun shines in the colour of the hero's element.
void TargetEnemies::ColorGunlight() const {
    const ElementColor element = ShownElement(*sourcePlayer->inventory, kElementHelpers);
    firearm->gunLightColor = sourcePlayer->playerWeaponController->ammoModifierColors.at(element);
    for (const Ref<ChooseColor>& lamp : GetComponentsInChildren<ChooseColor>())
        lamp->SetColorSaveAlpha(firearm->gunLightColor);
}

// Fights for its hero in every frame, until it ends.
void TargetEnemies::Update() {
    if (Time::IsPaused()) return;
    LetTimePass();
    const Things near = FindThingsNear();
    ChooseTarget(EnemiesInRange(near), near);
    if (target)
        Attack();
    else
        Rest();
    EndInTime();
}

void TargetEnemies::LetTimePass() {
    lifeTime -= Time::Delta();
    // A shot that comes late by a part of this frame doesn't delay the next one. Longer waits are not made up for.
    timeToFireNow = std::max(0.f, timeToFireNow) - Time::Delta();
}

// Warns shortly before the time is up. Turret and drone end then, or when their hero has left the game.
void TargetEnemies::EndInTime() {
    if (anim) anim->SetBool("Warning", lifeTime < kWarning);
    const bool isLeftAlone = sourcePlayer && !sourcePlayer->Object().IsActive();
    if (lifeTime < 0 || isLeftAlone) End();
}

// Turns the gun to the target, and shoots once it points there.
void TargetEnemies::Attack() {
    const bool isOnTarget = TurnToTarget();
    const bool isLoaded = timeToFireNow < 0;
    if (isOnTarget && isLoaded) Shoot();
}

// Removes a turret. A drone is only switched off, because its power launches it again.
void TargetEnemies::End() {
    const bool isUsedUp = firearm->weaponType == WeaponType::Turret;
    DestroyAutoShooter(isUsedUp, kWithEffects);
}

// Returns all things around, which stay in `found` until the next frame.
TargetEnemies::Things TargetEnemies::FindThingsNear() {
    const int count = Physics::InCircle(Position(), sight, whatToHit, found);
    return std::span(found).first(size_t(count));
}

// Returns each enemy near whom a shot could hurt. The list is good until the next call.
const TargetEnemies::Enemies& TargetEnemies::EnemiesInRange(Things near) {
    seenEnemies.clear();
    for (const Ref<Collider>& thing : near) {
        const Ref<DamageableObjectEnemy> enemy = thing->GetComponentInParent<DamageableObjectEnemy>();
        if (!enemy || !CanBeHurt(*enemy)) continue;
        const bool isListed = std::ranges::count(seenEnemies, enemy) > 0; // by another of his colliders
        if (isListed) continue;
        if (IsInSight(firearm->Position(), *thing)) seenEnemies.push_back(enemy); // the muzzle may poke through a wall
    }
    return seenEnemies;
}

// Returns the body of the enemy nearest to the muzzle.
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

// Returns a shot of the enemies that can be shot down, if there is one in sight.
Ref<Collider> TargetEnemies::FindDestroyableEnemyAmmo(Things near) const {
    for (const Ref<Collider>& thing : near) {
        const Ref<Ammo> shot = thing->GetComponent<Ammo>();
        if (shot && shot->isDestroyable && IsInSight(firearm->Position(), *thing)) return thing;
    }
    return {};
}

// The gun stays with one enemy as long as it sees him, and then takes the nearest. While enemies are in sight, their
// shots come first, if it can stop them.
void TargetEnemies::ChooseTarget(const Enemies& enemies, Things near) {
    const Ref<Collider> shot = enemies.empty() ? nullptr : FindDestroyableEnemyAmmo(near);
    if (shot)
        target = shot;
    else if (!IsAimedAtOneOf(enemies))
        target = closestEnemy(enemies);
}

bool TargetEnemies::IsAimedAtOneOf(const Enemies& enemies) const {
    const Ref<DamageableObjectEnemy> enemy = target ? target->GetComponentInParent<DamageableObjectEnemy>() : nullptr;
    return std::ranges::count(enemies, enemy) > 0;
}

// Turns the gun level, and the body toward the hero, half as fast as toward a target.
void TargetEnemies::Rest() {
    const float mostDegrees = Time::Delta() * float(rotationSpeed) / 2;
    SceneObject& gun = firearm->Object();
    gun.SetLocalRotation(gun.LocalRotation().Toward(Rotation(0), mostDegrees));
    if (!HasTurningBody()) return;
    if (sourcePlayer) FlipToTarget(sourcePlayer->Position());
    RotateToTarget(0, mostDegrees);
}

// Turns the gun toward the target, and the body too if it can turn. Returns whether the gun points there now, or as far
// toward it as it can.
bool TargetEnemies::TurnToTarget() {
    const float mostDegrees = Time::Delta() * float(rotationSpeed); // for each of them
    if (HasTurningBody()) TurnBodyToTarget(mostDegrees);            // first, because it takes the gun along
    const Rotation wanted = AngleOfGunToTarget();
    SceneObject& gun = firearm->Object();
    gun.SetLocalRotation(gun.LocalRotation().Toward(wanted, mostDegrees));
    return gun.LocalRotation() == wanted;
}

// Lets the body look to the side of the target, and tilts it toward him as far as it can.
void TargetEnemies::TurnBodyToTarget(float mostDegrees) {
    const Vec2 center = target->Center();
    FlipToTarget(center);
    RotateToTarget(std::clamp(Elevation(center - Position()), kBodyDown, kBodyUp), mostDegrees);
}

// Returns how the gun must be turned on its body to point at the target. On a body that turns, the gun itself turns
// only a little.
Rotation TargetEnemies::AngleOfGunToTarget() const {
    const Vec2 way = target->Center() - Vec2(firearm->Position());
    if (!HasTurningBody()) return Rotation(way.Angle());
    const float fromBody = Elevation(way) - tilt;
    return Rotation(std::clamp(fromBody, kGunDown, kGunUp));
}

void TargetEnemies::FlipToTarget(Vec2 place) {
    const Vec3 scale = Object().LocalScale();
    const bool looksAway = (place.x - Position().x) * scale.x < 0;
    if (looksAway) Object().SetLocalScale({-scale.x, scale.y, scale.z});
}

// Tilts the body toward this angle, by `mostDegrees` at once. A mirrored one turns the other way round.
void TargetEnemies::RotateToTarget(float degrees, float mostDegrees) {
    tilt = Toward(tilt, degrees, mostDegrees);
    Object().SetLocalRotation(Rotation(Object().LocalScale().x > 0 ? tilt : -tilt));
}

void TargetEnemies::Shoot() {
    timeToFireNow += timeToFire;
    firearm->shootingDirection = (target->Center() - firearm->firePoint->Position()).Unit();
    if (anim) anim->SetTrigger("Shoot");
    firearm->InitShoot();
}

// Ends turret or drone, whichever this is. Without `doDestroy` it is only switched off, to be used again.
void TargetEnemies::DestroyAutoShooter(bool doDestroy, bool withEffects) {
    if (withEffects) ShowEnd();
    lifeTime = 0; // so that Start prepares it anew
    tilt = 0;
    target = nullptr;
    Object().SetActive(false);
    if (doDestroy) Destroy(Object());
}

void TargetEnemies::ShowEnd() const {
    for (const Ref<IOnDestroy>& effect : Object().GetComponents<IOnDestroy>()) effect->OnDestroyCustom();
    if (destroyParticleSystem) Instantiate(destroyParticleSystem, Position());
    if (soundDestroy) soundDestroy->Play(Object());
}
COMPONENT(TargetEnemies)
