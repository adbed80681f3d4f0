#include "combat/firearm.h"

#include "combat/ammo.h"
#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/explosion.h"
#include "common/combat_tools.h"
#include "common/lifetimes.h"
#include "common/object_pool.h"
#include "core/game_master.h"
#include "core/time_manager.h"
#include "engine/animation/animator.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "engine/render/light2d.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "presentation/camera_shake.h"
#include "presentation/particle_system_auto_destroy.h"
#include "presentation/sound_trigger.h"
#include "ui/in_game_ui.h"
#include "world/world.h"

namespace {
constexpr float kBetweenSeriesShots = 0.1f;
constexpr float kShake = 1.2f, kShakeTime = 0.32f;
constexpr float kMuzzle = 0.18f; // its radius
constexpr float kShellForce = 0.005f;
constexpr int kBullets = 20, kShells = 30, kSparks = 10;

void Prepare(const Ref<SceneObject>& thing, int count, int& slot) {
    if (const Ref<ObjectPool> pool = ObjectPool::Get(); pool && thing)
        slot = pool->CreatePrefabsPoolIfNeeded(thing, count, true, false);
}
float Upgrade(GameData::PlayerParameterType type) {
    return GameData::FindInstance()->GetPlayerParameter(type).GetModifier(0);
}
}

void Firearm::Created() {
    savedGunLightColor = gunLightColor;
    savedGunGlowColor = gunGlowColor;
    actualClipSize = gunClipSize;
    actualReloadTime = reloadTime;
    actualAccelerationTime = accelerationTime;
}

void Firearm::Start() {
    if (!firearmAnimator) firearmAnimator = GetComponentInChildren<Animator>();
    FindHolder();
    PreparePools();
    FadeGlow();
}

void Firearm::FindHolder() {
    const Ref<PlatformerCharacter2D> hero = GetComponentInParent<PlatformerCharacter2D>(true);
    if (isPlayerWeapon && !player) player = hero ? hero : SessionData::FindInstance()->player;
    const Ref<World> world = World::FindInstance();
    if (const Ref<DamageableObjectEnemy> enemy = GetComponentInParent<DamageableObjectEnemy>(true))
        damageSource = enemy->damageInfo.source;
    else if (hero)
        damageSource = DamageSource::Player;
    else if (world && world->currentLevel && world->currentLevel->HasBoss())
        damageSource = world->currentLevel->chosenBoss;
}

void Firearm::PreparePools() {
    int slotOfOthers = -1;
    if (ammo) {
        Prepare(ammo->Object(), kBullets, ammoListIdx);
        if (ammo->fxAmmoHit) Prepare(ammo->fxAmmoHit->Object(), kSparks, slotOfOthers);
    }
    if (hasAmmoShell) Prepare(ammoShell, kShells, slotOfOthers);
}

void Firearm::InitShoot() {
    shoot = true;
    shootCountdown_ = shootDelay;
    if (firearmAnimator) firearmAnimator->SetTrigger("InitShoot");
}

void Firearm::Update() {
    const float delta = Time::Delta();
    shootCountdown_ -= delta;
    soundPause_ -= delta;
    timeToFire = std::max(0.f, timeToFire) - delta * Rate();
    didFireLastFrame = false;
    if (timeDependentRate) {
        fireRate = std::min(finalFireRate, startFireRate + rateRamp_);
        if (fireRate > 0) timeToFire = std::min(timeToFire, 1 / fireRate);
    }
    if (delta > 0 && shoot && shootCountdown_ < 0)
        Fire();
    else
        Rest();
    timeSinceShot += delta;
    FadeGlow();
}

float Firearm::Rate() const {
    if (!isPlayerWeapon) return player ? overchargingModifier : GameMaster::EnemiesGlobalDangerFactor;
    const Inventory& items = *player->inventory;
    const float combo = player->comboSystem ? float(player->comboSystem->actualCombo) : 0;
    return overchargingModifier * player->bulletTimeModifier +
           0.01f * (items[Modifier::FireRate] + combo * items[Modifier::ComboBonusFireRate]);
}

// After a long frame all that fell due in it.
void Firearm::Fire() {
    rateRamp_ += Time::Delta() * fireRateTimeMultiplier;
    while (fireRate <= 0 || timeToFire <= 0) {
        if (fireRate > 0) timeToFire += 1 / fireRate;
        if (burst && !ContinueSeries()) break;
        if (!burst) shoot = false;
        didFireLastFrame = true;
        CreateBullets();
        ShowShot();
        if (fireRate <= 0) break;
    }
}

// False when an enemy's gun has to wait.
bool Firearm::ContinueSeries() {
    if (!isPlayerWeapon && timeToFire > 0) return false;
    if (shotsInSeries_ < maxBulletsInSeries) {
        ++shotsInSeries_;
        shootCountdown_ = kBetweenSeriesShots;
        timeToFire = isPlayerWeapon ? kBetweenSeriesShots : timeBetweenBursts;
        return true;
    }
    shotsInSeries_ = 1;
    timeToFire += timeBetweenBursts;
    shoot = false;
    return true;
}

void Firearm::Rest() {
    const float delta = Time::Delta();
    rateRamp_ = std::max(0.f, rateRamp_ - delta * fireRateTimeMultiplier);
    const float back = 10 * delta * std::abs(angleShootingModifier);
    widening_ = widening_ > 0 ? std::max(0.f, widening_ - back) : std::min(0.f, widening_ + back);
    if (isReloading || ammoValueAutoFillPerSecond <= 0) return;
    autoFill_ += delta * float(ammoValueAutoFillPerSecond);
    const int whole = int(autoFill_);
    actualClipSize = std::max(actualClipSize, std::min(actualClipSize + whole, gunClipSize));
    autoFill_ -= float(whole);
}

// A clip of one or two shots makes a longer flash.
void Firearm::FadeGlow() {
    if (!GunGlow) return;
    const float speed = gunClipSize == 1 ? 0.6f : gunClipSize == 2 ? 0.8f : 1;
    GunGlow->color = gunGlowColor.WithAlpha(std::clamp(1 - speed * timeSinceShot * gunGlowFadeSpeed, 0.f, 1.f));
}

void Firearm::CreateBullets() {
    projectilesList.clear();
    if (Loaded() && firePoint) PlaceBullets();
    for (const Ref<Body>& projectile : projectilesList) Stamp(*projectile);
    if (!fireThroughWalls && firePoint) HitWhatIsNear();
    widening_ += angleShootingModifier;
    timeSinceShot = 0;
    if (gunClipSize > 0 && --actualClipSize > 0) return;
    if (!std::exchange(isReloading, true)) PlayReloadSound();
}

void Firearm::PlaceBullets() {
    const Vec2 muzzle = firePoint->Position(), way = shootingDirection.Unit();
    const int count = randomNumberOfBullets ? Random(numberOfBullets, maxNumberOfBullets + 1) : numberOfBullets;
    const float arc = angle > 0 ? std::max(0.f, angle + widening_) : angle;
    if (!isAiming) {
        const float turn = Random(-angleSpread, angleSpread);
        projectilesList =
            GameplayTools::CreateProjectiles(ammo->Object(), muzzle, count, turn, turn + (fullAngle ? 360 : arc),
                                             float(minSpeed), float(maxSpeed), 0, ammoListIdx);
    } else if (mulitpleFirePoints) {
        const Vec2 side = Vec2{-way.y, way.x} * distanceBetween;
        for (int i = 0; i < numberOfBullets; ++i) AddBullet(way, muzzle + side * float(i - numberOfBullets / 2));
    } else if (numberOfBullets == 1) {
        AddBullet(way, muzzle);
    } else {
        const float astray = fullAngle ? 0 : Random(0.f, angleSpread);
        const float half = arc / 2 + astray + (isPlayerWeapon ? actualSpread * actualSpread : 0);
        projectilesList =
            GameplayTools::CreateProjectiles(ammo->Object(), muzzle, count, way.Angle() - half, way.Angle() + half,
                                             float(minSpeed), float(maxSpeed), 0, ammoListIdx, true);
    }
}

void Firearm::AddBullet(Vec2 direction, Vec2 place) {
    const Ref<SceneObject> bullet =
        GameplayTools::InstantiateOrRestoreAmmoObject(ammo->Object(), place, Rotation(direction.Angle()), ammoListIdx);
    const Ref<Body> body = bullet->GetComponent<Body>();
    const float factor = isPlayerWeapon ? player->bulletTimeModifier : GameMaster::EnemiesGlobalDangerFactor;
    const int speed = alternativeShoot ? alternativeSpeed : Random(minSpeed, maxSpeed);
    body->velocity = direction * float(speed) * factor;
    if (!isPlayerWeapon) body->gravityScale *= factor * factor;
    projectilesList.push_back(body);
}

// The copy that flies, never its template: another gun may shoot the same.
void Firearm::Stamp(Body& projectile) {
    const Ref<Ammo> shot = projectile.GetComponent<Ammo>();
    shot->sourcePlayer = player;
    shot->pushForceModifier = enemyPushKnockbackModifier;
    shot->hitDamage = DamageNow();
    shot->damageInfo = {.source = damageSource, .weaponType = weaponType};
    shot->SetPiercing(isPiercing);
    if (afterEffect)
        shot->afterEffectCriticalChance =
            10 *
            GameData::FindInstance()->GetPlayerParameter(GameData::PlayerParameterType::SuperPowerAfterEffect).value;
    shot->RollCritical();
    if (Random(0, 100) < overchargingCritcal) shot->isCritical = true;
    if (const Ref<Explosion> blast = shot->GetComponent<Explosion>(); blast && damageSource == DamageSource::Player)
        blast->SetDamage(shot->hitDamage);
    if (const Ref<SpriteRenderer> picture = shot->GetComponentInChildren<SpriteRenderer>(); picture && isPlayerWeapon)
        picture->color = gunLightColor.a > 0 ? gunLightColor : Color();
}

int Firearm::DamageNow() const {
    if (alternativeShoot) return alternativeDamage;
    if (!isPlayerWeapon) return damage;
    const Inventory& items = *player->inventory;
    const float combo = player->comboSystem ? float(player->comboSystem->actualCombo) : 0;
    const int raised = damage + Round(0.01f * items[Modifier::ComboBonusDmg] * float(damage) * combo);
    return Round((1 + 0.01f * items[Modifier::BulletDamage]) * float(raised));
}

// Heroes run through enemies, and lean on walls: whatever is nearer than the muzzle is hit, too.
void Firearm::HitWhatIsNear() {
    const Vec2 muzzle = firePoint->Position(), way = muzzle - Vec2(Position());
    if (isPlayerWeapon)
        for (const RayHit& hit : Physics::RayAll(Position(), way, way.Length(), LayerMask{"Default", "Enemy"}))
            HitAt(hit.collider, hit.point);
    const auto walls = Physics::InCircle(muzzle, kMuzzle, kWalls);
    if (!walls.empty()) HitAt(walls[0], muzzle);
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

void Firearm::ShowShot() {
    if (shootSound && soundPause_ <= 0) {
        soundPause_ = shootSoundCooldown;
        shootSound->Play(Object());
    }
    if (hasAmmoShell) ThrowShells();
    if (particleOnShoot && firePoint) {
        if (!flash_) {
            flash_ = Instantiate(particleOnShoot, firePoint);
            if (const Ref<ParticleSystemAutoDestroy> end = flash_->GetComponent<ParticleSystemAutoDestroy>())
                end->SetEnabled(false);
        }
        flash_->Stop();
        flash_->Play();
    }
    if (!isPlayerWeapon) return;
    for (const Ref<Animator>& figure : {player->anim, player->upperBodyAnimator}) {
        if (!figure) continue;
        figure->SetInt("ShootType", playerShootingImpactType);
        figure->SetTrigger("Shoot");
    }
    if (!player->isLocalPlayer) return;
    if (player->cameraShake)
        player->cameraShake->DoShake(cameraShake * kShake, cameraShakeDuration < 0 ? kShakeTime : cameraShakeDuration);
    if (GameMaster::gm && GameMaster::gm->inGameUi && guiShake > 0) GameMaster::gm->inGameUi->GuiShake(guiShake);
    const float often = gunClipSize < 4 ? float(gunClipSize) : fireRate;
    if (player->vibrationsManager)
        player->vibrationsManager->Vibrate(0.4f * std::clamp(1 / std::max(0.1f, often), 0.25f, 1.f));
}

void Firearm::ThrowShells() const {
    if (!ammoShell || !shellPoint) return;
    for (int i = 0; i < shellCount; ++i) {
        const Ref<SceneObject> shell =
            ObjectPool::Get()->GetFromPoolRepositioned(ammoShell, shellPoint->Position(), shellPoint->WorldRotation());
        if (!shell) return;
        const Ref<Body> body = shell->GetComponent<Body>();
        const float force = float(Random(2000, 3000)) * kShellForce * TimeManager::LegacyForceMultiplier;
        const Vec2 way = shellPoint->World().ToWorld({Random(0.1f, 0.3f), 1}) - shellPoint->Position();
        body->velocity = way * (force / body->mass);
        body->AddTorque(float(Random(-100, 100)));
    }
}

void Firearm::PlayReloadSound() {
    if (soundReload) soundReload->Play(Object(), true);
}

// A revolver is filled shot by shot, and all are there at the end.
float Firearm::FullReloadTime() const {
    return reloadTime * (weaponType == WeaponType::Revolver ? float(std::max(1, gunClipSize - actualClipSize)) : 1);
}

float Firearm::ReloadSpeed() const {
    const Ref<GameData> data = GameData::FindInstance();
    const float upgrade = Upgrade(GameData::PlayerParameterType::ReloadSpeed);
    const int level = data->GetPlayerParameter(GameData::PlayerParameterType::ComboReloadSpeed).value;
    const float combo = 1 + float(level * 5) / 3 * float(player->comboShieldCounter) / 100;
    return combo * upgrade * overchargingModifier +
           (afterEffect ? 0.01f * (*player->inventory)[Modifier::ReloadSpeed] * upgrade : 0);
}

float Firearm::Reload(bool animate) {
    if (!player) return 1;
    const bool isFirstFrame = actualReloadTime == reloadTime;
    if (isFirstFrame) {
        actualReloadTime = FullReloadTime();
        if ((*player->inventory)[Modifier::InstantReload] > float(Random(0, 100))) actualReloadTime = -1;
        if (animate && actualReloadTime > 0)
            for (const Ref<Animator>& figure : {player->upperBodyAnimator, firearmAnimator}) {
                if (!figure) continue;
                figure->SetFloat("ReloadSpeedModifier", ReloadSpeed() * 1.1f / actualReloadTime);
                figure->SetTrigger("Reload");
            }
    }
    actualReloadTime -= ReloadSpeed() * Time::Delta();
    const float progress = 1 - std::max(0.f, actualReloadTime) / std::max(0.001f, FullReloadTime());
    if (actualReloadTime > 0) return progress;
    isReloading = false;
    actualReloadTime = reloadTime;
    actualClipSize = GetFinalClipSize(player);
    return 1;
}

float Firearm::InstantReloadStart() {
    actualReloadTime = -1;
    return Reload(false);
}

int Firearm::GetFinalClipSize(const Ref<PlatformerCharacter2D>& hero) const {
    const float more = (*hero->inventory)[Modifier::GunClipSize] * (gunClipSize <= 1 ? 2.f : 1.f);
    return gunClipSize + Round(more * 0.01f * float(gunClipSize));
}

int Firearm::GetDPS(const Ref<PlatformerCharacter2D>& hero) const {
    const Inventory& items = *hero->inventory;
    const float shots = weaponType == WeaponType::Revolver ? float(gunClipSize) : 1;
    const float speed = Upgrade(GameData::PlayerParameterType::ReloadSpeed) * shots +
                        items[Modifier::InstantReload] / 100 + items[Modifier::ReloadSpeed] / 100;
    const float reload = (reloadTime + std::max(0.f, accelerationTime)) / std::max(0.01f, speed);
    const float round = reload + (fireRate > 0 ? float(gunClipSize - 1) / fireRate : 0);
    if (round <= 0) return 0;
    return int(float(damage * numberOfBullets * gunClipSize) / round) * (handHolding == 3 ? 2 : 1);
}

int Firearm::GetEfficiency() const {
    using enum ItemInfo::ItemGroup;
    static constexpr ItemInfo::ItemGroup kGood[] = {Firearm_Pistols,   Firearm_Snipers,    Firearm_Bazookas,
                                                    Firearm_Revolvers, Firearm_Rifles,     Firearm_ImpulseGuns,
                                                    Firearm_Lasers,    Firearm_Railguns,   Firearm_SfRockets,
                                                    Firearm_StormGuns, Firearm_TeslaLasers};
    static constexpr ItemInfo::ItemGroup kPoor[] = {
        Firearm_Shotguns,   Firearm_Miniguns,   Firearm_Flamethrowers, Firearm_AcidGuns,  Firearm_SawGuns,
        Firearm_ShardGuns,  Firearm_PlasmaGuns, Firearm_HyperGuns,     Firearm_SwarmGuns, Firearm_WaveGuns,
        Firearm_ChargeGuns, Firearm_SoulGuns,   Firearm_ToxicGuns};
    if (efficiency != 0) return efficiency == 10 ? 0 : efficiency;
    const Ref<ItemInfo> info = GetComponent<ItemInfo>();
    if (!info) return 0;
    return std::ranges::count(kGood, info->itemGroup) ? 1 : std::ranges::count(kPoor, info->itemGroup) ? -1 : 0;
}
COMPONENT(Firearm)
