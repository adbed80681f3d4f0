// The projectiles of one shot: their direction, speed and damage.
#include "combat/combo_system.h"
#include "combat/damage/kinds.h"
#include "combat/firearm.h"
#include "combat/gameplay_tools.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/explosion.h"
#include "combat/projectiles/sinusoid_velocity_modifier.h"
#include "common/odds.h"
#include "core/game_master.h"
#include "enemies/shooters/random_direction_shooter.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kMuzzle = 0.18f;                        // its radius
constexpr float kLob = 0.66f;                           // of its speed goes along the aim, and as much upward
constexpr float kTumble = 540;                          // degrees a second, of what is lobbed
constexpr float kWallBehind = 0.8f, kClearOfIt = 0.08f; // units, and the seconds that a shot needs
constexpr int kAfterEffectChance = 10;                  // percent a level
}

// All is written on a projectile before it can hit anything.
void Firearm::CreateBullets() {
    projectilesList.clear();
    if (Loaded() && firePoint) PlaceBullets();
    SetProjectilesDamageInfo();
    for (const Ref<Body>& projectile : projectilesList) {
        Arm(*projectile->GetComponent<Ammo>());
        SetAmmoElite(*projectile);
        if (const Ref<SinusoidVelocityModifier> wave = projectile->GetComponent<SinusoidVelocityModifier>())
            wave->Initialize();
    }
    if (isPlayerWeapon || IsHelper(weaponType)) ColorProjectiles(projectilesList);
    if (!fireThroughWalls && !projectilesList.empty()) FixShootingIntoWall();
    FinishShot();
}

void Firearm::PlaceBullets() {
    const float haste = isPlayerWeapon ? player->bulletTimeModifier : 1;
    const int slowest = alternativeShoot ? alternativeSpeed : int(haste * float(minSpeed));
    const int fastest = alternativeShoot ? alternativeSpeed : int(haste * float(maxSpeed));
    const Vec2 muzzle = firePoint->Position(), way = shootingDirection.Unit();
    const Rotation along(way.Angle());
    const auto velocity = [&] { return CalculateSingleBulletVelocity(way, float(Random(slowest, fastest))); };
    const Ref<RandomDirectionShooter> thrower =
        isRandomDirectionShooter ? GetComponentInParent<RandomDirectionShooter>(kInactiveToo) : nullptr;

    if (!isAiming) {
        const float turn = Random(-angleSpread, angleSpread);
        CreateFan({turn, turn + (fullAngle ? 360 : Arc())}, slowest, fastest, false);
    } else if (mulitpleFirePoints) {
        const Vec2 side = CommonTools::Perpendicular(way) * distanceBetween;
        for (int i = 0; i < numberOfBullets; ++i)
            CreateBulletInstance(along, velocity(), muzzle + side * float(i - numberOfBullets / 2));
    } else if (isSpawningPhysicalObject && (numberOfBullets == 1 || thrower)) {
        CreateBulletInstance(Rotation(0), velocity(), muzzle).angularVelocity += std::max(0.f, physicalObjectRotation);
    } else if (numberOfBullets == 1) {
        CreateBulletInstance(along, thrower ? thrower->toShootVelocity : velocity(), muzzle);
    } else if (thrower) {
        const float speed = thrower->toShootVelocity.Length(), astray = float(fastest - slowest) / 2;
        CreateFan(CalculateMultipleBulletsAngleRange(thrower->toShootVelocity), int(speed - astray),
                  int(speed + astray), true);
    } else {
        CreateFan(CalculateMultipleBulletsAngleRange(way), slowest, fastest, true);
    }
}

float Firearm::Arc() const {
    return angle > 0 ? std::max(0.f, angle + widening_) : angle;
}

Firearm::AngleRange Firearm::CalculateMultipleBulletsAngleRange(Vec2 direction) const {
    const float astray = fullAngle ? 0 : Random(0.f, angleSpread);
    const float half = Arc() / 2 + astray + (isPlayerWeapon ? actualSpread * actualSpread : 0);
    return {direction.Angle() - half, direction.Angle() + half};
}

void Firearm::CreateFan(AngleRange range, int slowest, int fastest, bool ignoreGravity) {
    const int count = randomNumberOfBullets ? Random(numberOfBullets, maxNumberOfBullets + 1) : numberOfBullets;
    projectilesList = GameplayTools::CreateProjectiles(Loaded()->Object(), firePoint->Position(), count, range.min,
                                                       range.max, float(slowest), float(fastest), 0, ammoListIdx,
                                                       ignoreGravity, std::move(projectilesList));
}

Vec2 Firearm::CalculateSingleBulletVelocity(Vec2 direction, float speed) const {
    const bool isLobbed = isRandomDirectionShooter && Loaded()->GetComponent<Body>()->gravityScale > 0;
    return (isLobbed ? (direction + Vec2{0, 1}) * kLob : direction) * speed;
}

// A more dangerous enemy's shot takes the same way in less time.
Body& Firearm::CreateBulletInstance(Rotation rotation, Vec2 velocity, Vec2 position) {
    const Ref<Body> body =
        GameplayTools::InstantiateOrRestoreAmmoObject(Loaded()->Object(), position, rotation, ammoListIdx)
            ->GetComponent<Body>();
    const float danger = isPlayerWeapon ? 1 : GameMaster::EnemiesGlobalDangerFactor;
    body->velocity = velocity * danger;
    body->gravityScale *= danger * danger;
    if (isRandomDirectionShooter && !isSpawningPhysicalObject) body->angularVelocity += kTumble;
    projectilesList.push_back(body);
    return *body;
}

// Writes the damage on the copy that flies, never on its template: another gun may shoot the same.
void Firearm::SetProjectilesDamageInfo() {
    for (const Ref<Body>& projectile : projectilesList) {
        const Ref<Ammo> shot = projectile->GetComponent<Ammo>();
        shot->damageInfo = {.source = damageSource, .weaponType = weaponType};
        shot->sourcePlayer = player;
        if (const Ref<Explosion> blast = shot->GetComponent<Explosion>()) blast->damageInfo = shot->damageInfo;
    }
}

int Firearm::AfterEffectChance() const {
    return afterEffect ? kAfterEffectChance * SkillLevel(Skill::SuperPowerAfterEffect) : 0;
}

void Firearm::Arm(Ammo& shot) const {
    shot.pushForceModifier = enemyPushKnockbackModifier;
    const float growth = plainDamage > 0 ? float(damage) / float(plainDamage) : 1;
    shot.hitDamage = alternativeShoot ? Round(growth * float(alternativeDamage)) : damage;
    const float stronger = (1 + 0.01f * ItemValue(player, Modifier::BulletDamage)) * WorthOfShot(player);
    if (const Ref<Explosion> blast = shot.GetComponent<Explosion>(); blast && damageSource == DamageSource::Player) {
        blast->SetDamage(Round(stronger * float(damage)));
        blast->shrapnelStrength = stronger * growth;
    }
    if (isPlayerWeapon) {
        const float combo = player->comboSystem ? float(player->comboSystem->actualCombo) : 0;
        const int bonus = Round(0.01f * ItemValue(player, Modifier::ComboBonusDmg) * float(damage) * combo);
        shot.hitDamage = Round(stronger * float(shot.hitDamage + bonus));
    }
    if (player) shot.SetPiercing(isPiercing || shot.isPiercing);
    shot.afterEffectCriticalChance = AfterEffectChance();
    shot.RollCritical();
    if (overchargingCritcal > 0 && Rolls(overchargingCritcal)) shot.isCritical = true;
}

// Heroes and enemies run through each other, and lean on walls: whatever is nearer than the muzzle is hit, too.
void Firearm::FixShootingIntoWall() const {
    if (isPlayerWeapon && handHolding == kSecondOfPair) SpareWallBehind();
    const Vec2 muzzle = firePoint->Position(), way = muzzle - Vec2(Position());
    const bool isEnemys = projectilesList[0]->Object().layer == Layers::Find("EnemyAmmo");
    if (isPlayerWeapon || isEnemys) {
        std::array<RayHit, 16> hits;
        const LayerMask targets = isEnemys ? LayerMask{"Player"} : LayerMask{"Default", "Enemy", "Barrel"};
        const int count = Physics::RayAll(Position(), way, way.Length(), targets, hits);
        for (const RayHit& hit : std::span(hits).first(size_t(count))) HitAt(hit.collider, hit.point);
    }
    if (Ref<Collider> wall; Physics::InCircle(muzzle, kMuzzle, kWalls, {&wall, 1})) HitAt(wall, muzzle);
}

// The shot of a hand that is right before the wall at the hero's back must not graze it.
void Firearm::SpareWallBehind() const {
    const Vec2 back{player->facingRight ? -1.f : 1.f, 0};
    const RayHit wall = Physics::Ray(Object().Parent()->Position(), back, kWallBehind, kWalls);
    if (!wall || wall.distance == 0) return; // 0: the hand is in a wall ahead
    const Ref<Ammo> shot = projectilesList[0]->GetComponent<Ammo>();
    shot->GetComponentInChildren<Collider>()->SetEnabled(false);
    shot->StartRoutine(shot->EnableColliderAfter(kClearOfIt));
}

void Firearm::HitAt(const Ref<Collider>& thing, Vec2 place) const {
    for (const Ref<Body>& projectile : projectilesList) {
        const Ref<Ammo> shot = projectile->GetComponent<Ammo>();
        if (shot->isBeingDestroyed || !thing) continue;
        const Vec3 muzzle = shot->Position();
        shot->SetPosition(place);
        shot->TriggerEntered(thing);
        if (!shot->isBeingDestroyed) shot->SetPosition(muzzle);
    }
}
