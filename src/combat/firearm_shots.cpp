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
constexpr float kMuzzle = 0.18f;                               // its radius
constexpr float kLob = 0.66f;                                  // of its speed goes along the aim, and as much upward
constexpr float kTumble = 540;                                 // degrees a second, of what is lobbed
constexpr float kWallBehind = 0.8f, kClearOfWallAfter = 0.08f; // units, and the seconds that a shot needs
constexpr int kAfterEffectChance = 10;                         // percent a level

// Lets a shot hit what is nearer than the muzzle. If it pierces that, it flies on from the muzzle.
void HitBeforeMuzzle(const Ref<Ammo>& shot, const Ref<Collider>& thing, Vec2 place) {
    const Vec3 muzzle = shot->Position();
    shot->SetPosition(place); // where the hit is seen
    shot->TriggerEntered(thing);
    if (!shot->isBeingDestroyed) shot->SetPosition(muzzle);
}
}

// Fires one shot, with all that it brings. Each step here works on the projectiles that the first has put in a list.
void Firearm::CreateBullets() {
    projectilesList.clear();
    const bool hasProjectiles = Loaded() && firePoint;
    if (hasProjectiles) PlaceBullets();
    SetProjectilesDamageInfo();
    ArmProjectiles(); // after that, because the items of who fired them count
    if (!fireThroughWalls && !projectilesList.empty()) FixShootingIntoWall(); // they may hit at once
    FinishShot();
}

// Gives the projectiles of a shot their damage and their looks.
void Firearm::ArmProjectiles() {
    for (const Ref<Body>& projectile : projectilesList) {
        Arm(*projectile->GetComponent<Ammo>());
        SetAmmoElite(*projectile);
        const Ref<SinusoidVelocityModifier> wave = projectile->GetComponent<SinusoidVelocityModifier>();
        if (wave) wave->Initialize();
    }
    if (isPlayerWeapon || IsHelper(weaponType)) ColorProjectiles(projectilesList);
}

// Makes a shot's projectiles, in the way in which this gun shoots.
void Firearm::PlaceBullets() {
    const Vec2 aim = shootingDirection.Unit();
    if (!isAiming)
        ShootAllAround();
    else if (mulitpleFirePoints)
        ShootSideBySide(aim);
    else if (isRandomDirectionShooter)
        ShootLikeThrower(aim);
    else
        ShootAhead(aim);
}

// Some enemies throw in a curve. What they throw leaves with the velocity that the enemy has found to hit a hero.
void Firearm::ShootLikeThrower(Vec2 aim) {
    const Ref<RandomDirectionShooter> thrower = GetComponentInParent<RandomDirectionShooter>(kInactiveToo);
    if (!thrower)
        ShootAhead(aim);
    else if (isSpawningPhysicalObject)
        ShootSpinning(aim);
    else
        Throw(thrower->toShootVelocity);
}

// Fires a fan, or a single projectile, along the aim.
void Firearm::ShootAhead(Vec2 aim) {
    if (numberOfBullets != 1)
        CreateFan(CalculateMultipleBulletsAngleRange(aim), SpeedsOfShot());
    else if (isSpawningPhysicalObject)
        ShootSpinning(aim);
    else
        CreateBulletInstance(Rotation(aim.Angle()), RollVelocity(aim), firePoint->Position());
}

Firearm::SpeedRange Firearm::SpeedsOfShot() const {
    if (alternativeShoot) return {alternativeSpeed, alternativeSpeed};
    const float haste = isPlayerWeapon ? player->bulletTimeModifier : 1;
    return {int(haste * float(minSpeed)), int(haste * float(maxSpeed))};
}

// No two shots are equally fast.
Vec2 Firearm::RollVelocity(Vec2 aim) const {
    const SpeedRange speeds = SpeedsOfShot();
    return CalculateSingleBulletVelocity(aim, float(Random(speeds.min, speeds.max)));
}

void Firearm::ShootAllAround() {
    const float turn = Random(-angleSpread, angleSpread);
    CreateFan({turn, turn + (fullAngle ? 360 : ArcOfFan())}, SpeedsOfShot());
}

void Firearm::ShootSideBySide(Vec2 aim) {
    const Vec2 muzzle = firePoint->Position();
    const Vec2 gap = CommonTools::Perpendicular(aim) * distanceBetween;
    for (int i = 0; i < numberOfBullets; ++i) {
        const int fromMiddle = i - numberOfBullets / 2;
        CreateBulletInstance(Rotation(aim.Angle()), RollVelocity(aim), muzzle + gap * float(fromMiddle));
    }
}

// Fires one thing that isn't drawn like a shot: it leaves upright, and spins.
void Firearm::ShootSpinning(Vec2 aim) {
    Body& thing = CreateBulletInstance(Rotation(0), RollVelocity(aim), firePoint->Position());
    thing.angularVelocity += std::max(0.f, physicalObjectRotation);
}

// Throws one projectile with the `velocity` that hits a hero, or a fan of them, whose speeds differ as the gun's do.
void Firearm::Throw(Vec2 velocity) {
    if (numberOfBullets == 1) {
        CreateBulletInstance(Rotation(shootingDirection.Unit().Angle()), velocity, firePoint->Position());
        return;
    }
    const SpeedRange usual = SpeedsOfShot();
    const float speed = velocity.Length();
    const float mostDifference = float(usual.max - usual.min) / 2;
    CreateFan(CalculateMultipleBulletsAngleRange(velocity), {int(speed - mostDifference), int(speed + mostDifference)});
}

// Returns the angle between the outermost shots. Each shot may widen or narrow the next fan.
float Firearm::ArcOfFan() const {
    return angle > 0 ? std::max(0.f, angle + widening_) : angle;
}

// Rolls the directions of a fan's outermost shots. It opens by chance, and by how unsteady the hero's gun is.
Firearm::AngleRange Firearm::CalculateMultipleBulletsAngleRange(Vec2 direction) const {
    const float byChance = fullAngle ? 0 : Random(0.f, angleSpread);
    const float byUnsteadiness = isPlayerWeapon ? actualSpread * actualSpread : 0; // firing without a pause brings that
    const float half = ArcOfFan() / 2 + byChance + byUnsteadiness;
    return {direction.Angle() - half, direction.Angle() + half};
}

// Fires several projectiles, evenly spread over `range`. Unless the gun aims, those that can fall are also tossed up.
void Firearm::CreateFan(AngleRange range, SpeedRange speeds) {
    const int count = randomNumberOfBullets ? Random(numberOfBullets, maxNumberOfBullets + 1) : numberOfBullets;
    projectilesList = GameplayTools::CreateProjectiles(
        Loaded()->Object(), firePoint->Position(), count, range.min, range.max, float(speeds.min), float(speeds.max),
        /*angleRandomization=*/0, ammoListIdx, /*ignoreGravity=*/isAiming, /*bodies=*/std::move(projectilesList));
}

// What is thrown and falls leaves at an angle upward.
Vec2 Firearm::CalculateSingleBulletVelocity(Vec2 direction, float speed) const {
    const bool isLobbed = isRandomDirectionShooter && Loaded()->GetComponent<Body>()->gravityScale > 0;
    if (isLobbed) return (direction + Vec2{0, 1}) * kLob * speed;
    return direction * speed;
}

// Takes a projectile from the pool and sends it off. In harder modes an enemy's flies the same way in less time.
Body& Firearm::CreateBulletInstance(Rotation rotation, Vec2 velocity, Vec2 position) {
    const Ref<SceneObject> shot =
        GameplayTools::InstantiateOrRestoreAmmoObject(Loaded()->Object(), position, rotation, ammoListIdx);
    const Ref<Body> body = shot->GetComponent<Body>();
    const float danger = isPlayerWeapon ? 1 : GameMaster::EnemiesGlobalDangerFactor;
    body->velocity = velocity * danger;
    body->gravityScale *= danger * danger; // each shot from the pool begins with its template's
    const bool tumbles = isRandomDirectionShooter && !isSpawningPhysicalObject;
    if (tumbles) body->angularVelocity += kTumble;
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

// For a while after a super power, a skill makes more hits critical.
int Firearm::AfterEffectChance() const {
    if (!afterEffect) return 0;
    return kAfterEffectChance * SkillLevel(Skill::SuperPowerAfterEffect);
}

// Writes on a projectile how hard it hits. Who fired it must be written there already.
void Firearm::Arm(Ammo& shot) const {
    shot.pushForceModifier = enemyPushKnockbackModifier;
    shot.hitDamage = DamageOfProjectile();
    const Ref<Explosion> blast = shot.GetComponent<Explosion>();
    if (blast && damageSource == DamageSource::Player) ArmBlast(*blast);
    if (player) shot.SetPiercing(isPiercing || shot.isPiercing); // by the gun or its template; items may add that, too
    RollCritical(shot);
}

void Firearm::ArmBlast(Explosion& blast) const {
    blast.SetDamage(Round(StrengthByHero() * float(damage)));
    blast.shrapnelStrength = StrengthByHero() * GrowthSinceTemplate();
}

// A super power gives each shot a second chance to be critical, and for a while after it the first one is better.
void Firearm::RollCritical(Ammo& shot) const {
    shot.afterEffectCriticalChance = AfterEffectChance();
    shot.RollCritical();
    const bool isCriticalBySuperPower = overchargingCritcal > 0 && Rolls(overchargingCritcal);
    if (isCriticalBySuperPower) shot.isCritical = true;
}

// A fully charged shot has damage of its own.
int Firearm::DamageOfProjectile() const {
    const int plain = alternativeShoot ? Round(GrowthSinceTemplate() * float(alternativeDamage)) : damage;
    if (!isPlayerWeapon) return plain;
    return Round(StrengthByHero() * float(plain + DamageForCombo()));
}

// Returns by how much the hero's items strengthen his shots. In the rhythm mode the gun's rate of fire counts, too.
float Firearm::StrengthByHero() const {
    return (1 + 0.01f * ItemValue(player, Modifier::BulletDamage)) * WorthOfShot(player);
}

// Returns how much stronger this gun is than its template. All that it fires grows with its damage.
float Firearm::GrowthSinceTemplate() const {
    return plainDamage > 0 ? float(damage) / float(plainDamage) : 1;
}

// With an item each kill of the hero's combo adds to the damage.
int Firearm::DamageForCombo() const {
    const float combo = player->comboSystem ? float(player->comboSystem->actualCombo) : 0;
    return Round(0.01f * ItemValue(player, Modifier::ComboBonusDmg) * float(damage) * combo);
}

// A shot begins at the muzzle. But enemies, heroes and walls may be nearer than that, and are hit here.
void Firearm::FixShootingIntoWall() const {
    const bool isInFarHand = isPlayerWeapon && handHolding == kSecondOfPair;
    if (isInFarHand) SpareWallBehind(); // while the shot is still there: it may end with the first hit
    const Vec2 muzzle = firePoint->Position();
    HitAlongBarrel(muzzle);
    HitWallAt(muzzle);
}

void Firearm::HitWallAt(Vec2 muzzle) const {
    std::array<Ref<Collider>, 1> wall; // one is enough
    Physics::InCircle(muzzle, kMuzzle, kWalls, wall);
    if (wall[0]) HitAt(wall[0], muzzle);
}

// Hits what is between the gun and its muzzle: heroes, if the shot can hurt them, or whatever a hero's gun can hit.
void Firearm::HitAlongBarrel(Vec2 muzzle) const {
    const bool hurtsHeroes = projectilesList[0]->Object().layer == Layers::Find("EnemyAmmo");
    if (!hurtsHeroes && !isPlayerWeapon) return;
    const LayerMask targets = hurtsHeroes ? LayerMask{"Player"} : kWalls | LayerMask{"Enemy", "Barrel"};
    const Vec2 barrel = muzzle - Vec2(Position());
    std::array<RayHit, 16> hits;
    const int count = Physics::RayAll(Position(), barrel, barrel.Length(), targets, hits);
    for (const RayHit& hit : std::span(hits).first(size_t(count))) HitAt(hit.collider, hit.point);
}

// With a wall at the hero's back, a shot from his far hand would graze it. So it hits nothing until it is past that.
void Firearm::SpareWallBehind() const {
    const Vec2 hand = Object().Parent()->Position();
    const Vec2 back{player->facingRight ? -1.f : 1.f, 0};
    const RayHit wall = Physics::Ray(hand, back, kWallBehind, kWalls);
    const bool isHandInWall = wall && wall.distance == 0; // then it is the one ahead, which the shot has to hit
    if (!wall || isHandInWall) return;
    const Ref<Ammo> shot = projectilesList[0]->GetComponent<Ammo>();
    shot->GetComponentInChildren<Collider>()->SetEnabled(false);
    shot->StartRoutine(shot->EnableColliderAfter(kClearOfWallAfter));
}

// Lets all projectiles of this shot hit a thing that is nearer than the muzzle.
void Firearm::HitAt(const Ref<Collider>& thing, Vec2 place) const {
    for (const Ref<Body>& projectile : projectilesList) {
        if (!thing) return; // one of the others has destroyed it
        const Ref<Ammo> shot = projectile->GetComponent<Ammo>();
        if (!shot->isBeingDestroyed) HitBeforeMuzzle(shot, thing, place);
    }
}
