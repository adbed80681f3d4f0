#include "enemies/orbits/moving_circle_firearm.h"

#include "combat/gameplay_tools.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/explosion.h"
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "enemies/enemy_time.h"
#include "enemies/orbits/circular_movement.h"
#include "engine/animation/animator.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr int kRingsKept = 4;           // in the pool
constexpr float kNeverExpires = 1.0e8f; // seconds

// The pictures of a projectile are its children. One without any can't be hidden, and stays as it is.
void SetRevealed(SceneObject& projectile, bool isRevealed) {
    if (projectile.ChildCount() == 0) return;
    projectile.GetComponent<Collider>()->SetEnabled(isRevealed);
    const Ref<SceneObject> eliteMark = projectile.GetComponent<Ammo>()->eliteAmmoParticle; // is shown for elites only
    projectile.EachChild([&](SceneObject& child) {
        if (eliteMark.Get() != &child) child.SetActive(isRevealed);
    });
}

bool IsUnrevealed(const Ref<SceneObject>& projectile) {
    return projectile->ChildCount() > 0 && !projectile->Child(0)->IsActiveSelf();
}
}

void MovingCircleFirearm::Start() {
    FindHolder();
    ammoListIdx = ObjectPool::Get()->CreatePrefabsPoolIfNeeded(ammo->Object(), numberOfBullets * kRingsKept);
    Effects::Prepare(particleOnShoot, 1);
}

// Called before each attack. The gun gets a new ring of projectiles once nothing is left of the last one.
void MovingCircleFirearm::InitalizeOrbitalBullets(bool moveLeft) {
    ForgetLostProjectiles();
    const bool isUsedUp = projectilesOnOrbit.empty();
    if (isUsedUp) {
        for (int i = 0; i < numberOfBullets; ++i) PutOnOrbit(i, moveLeft);
    }
    SetProjectilesDamageInfo();
}

// Takes a projectile from the pool, and lets it circle at its place in the ring.
void MovingCircleFirearm::PutOnOrbit(int number, bool moveLeft) {
    const Ref<SceneObject> projectile =
        GameplayTools::InstantiateOrRestoreAmmoObject(ammo->Object(), Position(), Rotation(0), ammoListIdx);
    const Ref<CircularMovement> movement = projectile->GetComponent<CircularMovement>();
    if (!movement) return;
    LetCircle(*movement, number, moveLeft);
    if (sequentialEnableBulletsGraphic)
        HideUntilItsTurn(*projectile);
    else
        SetRevealed(*projectile, true);
    MakeReady(*projectile);
    projectilesOnOrbit.push_back(projectile);
}

// The projectile may have flown before, for another enemy.
void MovingCircleFirearm::MakeReady(SceneObject& projectile) {
    projectile.GetComponent<Ammo>()->lifetime = kNeverExpires;
    Body& body = *projectile.GetComponent<Body>();
    body.velocity = {};
    SetAmmoElite(body); // marks the shots of an elite
}

// RevealInTurn shows the hidden projectiles one after the other. Until all have appeared, the gun launches nothing:
// `goingToEnableBullets` is on.
void MovingCircleFirearm::HideUntilItsTurn(SceneObject& projectile) {
    SetRevealed(projectile, false);
    const bool canBeHidden = projectile.ChildCount() > 0; // its pictures
    if (canBeHidden) goingToEnableBullets = true;
}

void MovingCircleFirearm::LetCircle(CircularMovement& movement, int number, bool moveLeft) const {
    const int degreesApart = 360 / numberOfBullets;
    movement.SetEnabled(true);
    movement.center = firePoint;
    movement.startAngle = float(number * degreesApart);
    movement.radius = radius;
    movement.isLookAt = true;
    movement.moveLeft = moveLeft;
    movement.InitialPosition(); // reads all of these
}

void MovingCircleFirearm::SetProjectilesDamageInfo() {
    DamageInfo info;
    info.source = damageSource;
    info.weaponType = weaponType;
    for (const Ref<SceneObject>& projectile : projectilesOnOrbit) {
        projectile->GetComponent<Ammo>()->damageInfo = info;
        if (const Ref<Explosion> explosion = projectile->GetComponent<Explosion>()) explosion->damageInfo = info;
    }
}

// A projectile that has hit something is back in the pool, and may already circle around another gun.
void MovingCircleFirearm::ForgetLostProjectiles() {
    const auto isLost = [&](const Ref<SceneObject>& projectile) {
        const bool isGone = !projectile || !projectile->IsActiveSelf();
        return isGone || projectile->GetComponent<CircularMovement>()->center != firePoint;
    };
    std::erase_if(projectilesOnOrbit, isLost);
}

void MovingCircleFirearm::StopCircling() {
    ForgetLostProjectiles();
    for (const Ref<SceneObject>& projectile : projectilesOnOrbit)
        projectile->GetComponent<CircularMovement>()->SetEnabled(false);
}

// Gives up the ring: its projectiles vanish, and can be used again.
void MovingCircleFirearm::DropRing() {
    ForgetLostProjectiles();
    for (const Ref<SceneObject>& projectile : projectilesOnOrbit) {
        if (projectile->IsDoomed()) continue;
        PutBelowPool(*projectile);
        projectile->SetActive(false);
    }
    projectilesOnOrbit.clear();
}

// The gun launches nothing before all projectiles of its ring have appeared.
void MovingCircleFirearm::Update() {
    ForgetLostProjectiles();
    shootSoundTimer -= Time::Delta();
    if (goingToEnableBullets) RevealInTurn();
    const bool isRingComplete = !goingToEnableBullets;
    if (isRingComplete) LaunchWhenReady();
}

// One projectile after the other appears, in random order, until the ring is complete.
void MovingCircleFirearm::RevealInTurn() {
    actualTimeBetweenEnabling -= EnemyDelta();
    if (actualTimeBetweenEnabling > 0) return;
    actualTimeBetweenEnabling = timeBetweenEnabling;

    std::vector<Ref<SceneObject>> hidden;
    std::ranges::copy_if(projectilesOnOrbit, std::back_inserter(hidden), IsUnrevealed);
    if (hidden.empty())
        goingToEnableBullets = false;
    else
        SetRevealed(*RandomOf(hidden), true);
}

// Once its owner has switched `shoot` on, the gun launches its projectiles until the ring is empty.
void MovingCircleFirearm::LaunchWhenReady() {
    actualShootDelay -= EnemyDelta();
    const bool isReady = shoot && actualShootDelay < 0 && !projectilesOnOrbit.empty();
    if (isReady) {
        if (launchAllAtOnce)
            LaunchAll();
        else
            LaunchOne();
    }
    if (projectilesOnOrbit.empty()) shoot = false;
}

void MovingCircleFirearm::LaunchAll() {
    for (const Ref<SceneObject>& projectile : projectilesOnOrbit) Launch(*projectile, DirectionOf(*projectile));
    projectilesOnOrbit.clear();
}

// Returns the way of a projectile when all of a ring fly at once.
Vec2 MovingCircleFirearm::DirectionOf(const SceneObject& projectile) const {
    if (overrideShootingDirection) return targetPosition - projectile.Position(); // each from its own place
    if (isAiming) return targetPosition - Position();                             // side by side
    return shootingDirection;                                                     // the gun's own
}

// Launches a random projectile or, with `sequentialLaunch`, the last. The settings of DirectionOf are for whole rings.
void MovingCircleFirearm::LaunchOne() {
    const int count = int(projectilesOnOrbit.size());
    const int chosen = sequentialLaunch ? count - 1 : Random(0, count);
    SceneObject& projectile = *projectilesOnOrbit[size_t(chosen)];
    if (firearmAnimator) firearmAnimator->SetTrigger("InitShoot");
    Effects::Show(particleOnShoot, projectile.Position());
    GunFireSound();
    Launch(projectile, targetPosition - projectile.Position());
    projectilesOnOrbit.erase(projectilesOnOrbit.begin() + chosen);
    actualShootDelay = shootDelay;
}

// The projectile leaves the ring and flies off.
void MovingCircleFirearm::Launch(SceneObject& projectile, Vec2 direction) {
    projectile.GetComponent<CircularMovement>()->SetEnabled(false);
    PutBelowPool(projectile);
    shootingDirection = direction.Unit(); // of the last shot, as with any gun

    const float speed = float(minSpeed) * EnemyPace(); // the same for all of its shots
    projectile.GetComponent<Body>()->velocity = shootingDirection * speed;
    projectile.SetWorldRotation(Rotation(direction.Angle()));
}

// Projectiles from the pool are kept below its container, also while they fly.
void MovingCircleFirearm::PutBelowPool(SceneObject& projectile) const {
    const Ref<ObjectPool> pools = ObjectPool::Get();
    if (!pools) return; // the game is ending
    const auto ownPool = pools->defaultPoolGroup.find(ammoListIdx);
    if (ownPool == pools->defaultPoolGroup.end()) return;
    const auto& container = ownPool->second->container;
    if (projectile.Parent() != container) projectile.SetParent(container);
}
COMPONENT(MovingCircleFirearm)
