#include "combat/firearm.h"

#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/ammo.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/odds.h"
#include "common/parts/effects.h"
#include "core/game_master.h"
#include "engine/animation/animator.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/bullet_time.h"
#include "npcs/inventory.h"
#include "npcs/item_info.h"
#include "presentation/lights/light_reciever.h"
#include "world/world.h"

// Stands beside a gun whose shots go on hurting after they hit, so that item panels can count that in.
class FollowUpDamage : public Component {
public:
    float share = 0; // what blasts, splinters, poison and lightning add on one enemy, as a part of the gun's damage
    FIELDS(share)
};
COMPONENT(FollowUpDamage)

namespace {
constexpr float kBetweenSeriesShots = 0.1f;              // seconds
constexpr float kNarrowing = 10;                         // a resting fan loses the widening of so many shots a second
constexpr float kBeat = 0.5f, kWorthOfBeat = 0.29f;      // seconds; the carbine fires once in the second
constexpr int kBullets = 20, kShells = 30, kSparks = 10; // made ahead
}

void Firearm::SaveColors() {
    if (std::exchange(hasSavedColors, true)) return;
    savedGunLightColor = gunLightColor;
    savedGunGlowColor = gunGlowColor;
}

void Firearm::Created() {
    SaveColors();
    actualClipSize = gunClipSize;
    actualReloadTime = reloadTime;
    actualAccelerationTime = accelerationTime;
}

// A gun that is given away may get its damage before it is created.
void Firearm::SetDamage(int tDamage) {
    if (plainDamage == 0) plainDamage = damage;
    damage = tDamage;
}

void Firearm::Enabled() {
    shoot = didFireLastFrame = showsReload_ = false;
    bulletInSerie = 1;
    if (!instantiatedParticlesOnShoot) return;
    instantiatedParticlesOnShoot->Stop();
    instantiatedParticlesOnShoot->Clear();
}

void Firearm::Start() {
    if (!firearmAnimator) firearmAnimator = GetComponentInChildren<Animator>();
    FindHolder();
    actualClipSize = GetFinalClipSize(player); // it may have been rolled since the gun was made
    AddElementalToColorableList();
    ColorElementalSprites();
    PreparePools();
    HideGunFireLight();
    FadeGlow();
}

void Firearm::FindHolder() {
    const Ref<PlatformerCharacter2D> hero = GetComponentInParent<PlatformerCharacter2D>(kInactiveToo);
    if (isPlayerWeapon && !player) player = OrFirstHero(hero);
    fireLights.clear();
    if (isPlayerWeapon && hero)
        for (const Ref<LightReciever>& light : hero->GetComponentsInChildren<LightReciever>(kInactiveToo))
            if (const Ref<SpriteRenderer> picture = light->GetComponent<SpriteRenderer>())
                fireLights.push_back(picture);
    const std::shared_ptr<Level> room = CurrentRoom();
    if (const Ref<DamageableObjectEnemy> enemy = GetComponentInParent<DamageableObjectEnemy>(kInactiveToo))
        damageSource = enemy->damageInfo.source;
    else if (hero)
        damageSource = DamageSource::Player;
    else if (!player && room && room->HasBoss())
        damageSource = room->chosenBoss;
}

// An enemy's shots wait in a room that the heroes leave; a hero's are gone.
void Firearm::PreparePools() {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!pool) return;
    if (ammo) {
        ammoListIdx = pool->CreatePrefabsPoolIfNeeded(ammo->Object(), kBullets, true, !isPlayerWeapon);
        Effects::Prepare(ammo->fxAmmoHit, kSparks);
        Effects::Prepare(ammo->Trap);
    }
    if (alternativeChargedAmmo) pool->CreatePrefabsPoolIfNeeded(alternativeChargedAmmo->Object(), 1, true, true);
    if (hasAmmoShell) Effects::Prepare(ammoShell, kShells);
}

void Firearm::CopyUniqueValues(const Firearm& firearm) {
    reloadTime = firearm.reloadTime;
    gunClipSize = firearm.gunClipSize;
    actualClipSize = firearm.actualClipSize;
    SetDamage(firearm.damage);
    fireRate = firearm.fireRate;
    maxSpeed = firearm.maxSpeed;
    slot = firearm.slot;
    isQuestWeapon = firearm.isQuestWeapon;
}

void Firearm::InitShoot() {
    shoot = true;
    shootCountdown = shootDelay;
    if (firearmAnimator) firearmAnimator->SetTrigger("InitShoot");
}

void Firearm::Update() {
    const float delta = Time::Delta();
    shootCountdown -= delta;
    shootSoundTimer -= delta;
    timeToFire = std::max(0.f, timeToFire) - delta * Rate();
    didFireLastFrame = false;
    if (timeDependentRate) {
        fireRate = std::min(finalFireRate, startFireRate + rateRamp_);
        if (fireRate > 0) timeToFire = std::min(timeToFire, 1 / fireRate);
    }
    if (delta > 0 && shoot && shootCountdown < 0)
        Fire();
    else
        Rest();
    GunFireLightFade();
    ColorElementalSprites();
    FadeGlow();
    timeSinceShot += delta;
}

float Firearm::Rate() const {
    const float danger = isPlayerWeapon ? 1 : GameMaster::EnemiesGlobalDangerFactor;
    if (!player) return danger;
    const Inventory& items = *player->inventory;
    const float combo = isPlayerWeapon && player->comboSystem ? float(player->comboSystem->actualCombo) : 0;
    const float own = overchargingModifier * (isPlayerWeapon ? player->bulletTimeModifier : 1);
    return danger * (own + 0.01f * (items[Modifier::FireRate] + combo * items[Modifier::ComboBonusFireRate]));
}

// After a long frame this fires all shots that fell due, as far as a hero's clip lasts. A charge gun fires only one,
// because each needs a charge of its own.
void Firearm::Fire() {
    rateRamp_ += Time::Delta() * fireRateTimeMultiplier;
    while (fireRate <= 0 || timeToFire <= 0) {
        if (fireRate > 0) timeToFire += 1 / fireRate;
        if (burst && !ContinueSeries()) break;
        if (!burst) shoot = false;
        didFireLastFrame = true;
        if (isPlayerWeapon) {
            PlayerImpactEffect();
            ApplyShake();
            Rumble();
        }
        CreateBullets();
        ShowFlash();
        if (isPlayerWeapon && isReloading) {
            shoot = false;
            bulletInSerie = 1;
            break;
        }
        if (fireRate <= 0 || weaponType == WeaponType::ChargeGun) break;
    }
}

// Returns false when an enemy's gun has to wait.
bool Firearm::ContinueSeries() {
    if (!isPlayerWeapon && timeToFire > 0) return false;
    if (isPlayerWeapon) player->playerWeaponController->FollowAim(*this);
    if (bulletInSerie < maxBulletsInSeries) {
        ++bulletInSerie;
        shootCountdown = kBetweenSeriesShots;
        timeToFire = isPlayerWeapon ? kBetweenSeriesShots : timeBetweenBursts;
        return true;
    }
    bulletInSerie = 1;
    timeToFire += timeBetweenBursts;
    shoot = false;
    return true;
}

void Firearm::Rest() {
    const float delta = Time::Delta();
    rateRamp_ = std::max(0.f, rateRamp_ - delta * fireRateTimeMultiplier);
    const float back = kNarrowing * delta * std::abs(angleShootingModifier);
    widening_ = widening_ > 0 ? std::max(0.f, widening_ - back) : std::min(0.f, widening_ + back);
    if (isReloading || ammoValueAutoFillPerSecond <= 0) return;
    autoFill_ += delta * float(ammoValueAutoFillPerSecond);
    const int whole = int(autoFill_);
    actualClipSize = std::max(actualClipSize, std::min(actualClipSize + whole, gunClipSize));
    autoFill_ -= float(whole);
}

void Firearm::FinishShot() {
    GunFireSound();
    GunFireLightActive();
    if (hasAmmoShell) AmmoShellInstantiate();
    widening_ += angleShootingModifier;
    timeSinceShot = 0;
    if (handHolding == kSecondOfPair) return; // the first one counts for both
    if (gunClipSize == 0 || --actualClipSize <= 0) StartReloading();
}

void Firearm::StartReloading() {
    if (!std::exchange(isReloading, true)) PlayReloadSound();
}

// A revolver is filled shot by shot, and all are there at the end.
float Firearm::ReloadTimeFor(int shots) const {
    return reloadTime * (weaponType == WeaponType::Revolver ? float(std::max(1, shots)) : 1);
}

float Firearm::ReloadSpeed() const {
    const float upgrade = SkillFactor(Skill::ReloadSpeed);
    const float combo =
        1 + float(SkillLevel(Skill::ComboReloadSpeed) * 5) / 3 * float(player->comboShieldCounter) / 100;
    const Ref<BulletTime> power = player->GetComponent<BulletTime>();
    const float haste = power && power->isActive ? power->reloadspeedModifier : 1;
    return upgrade * (combo * overchargingModifier * haste + 0.01f * ItemValue(player, Modifier::ReloadSpeed));
}

float Firearm::Reload(bool animate) {
    if (!player) return 1;
    if (!std::exchange(hasBegunReload_, true))
        actualReloadTime =
            Rolls(ItemValue(player, Modifier::InstantReload)) ? -1 : ReloadTimeFor(gunClipSize - actualClipSize);
    const float speed = ReloadSpeed();
    if (animate && actualReloadTime > 0 && !std::exchange(showsReload_, true)) ShowReloading(speed);
    actualReloadTime -= speed * Time::Delta();
    if (actualReloadTime > 0)
        return 1 - actualReloadTime / std::max(actualReloadTime, ReloadTimeFor(gunClipSize - actualClipSize));
    if (std::exchange(showsReload_, false)) player->playerWeaponController->EndReloadPose();
    isReloading = hasBegunReload_ = false;
    actualReloadTime = reloadTime;
    actualClipSize = std::max(actualClipSize, GetFinalClipSize(player)); // hits may have given back more
    return 1;
}

float Firearm::InstantReloadStart() {
    if (!player) return 1;
    hasBegunReload_ = true;
    actualReloadTime = -1;
    return Reload(false);
}

int Firearm::GetFinalClipSize(const Ref<PlatformerCharacter2D>& hero) const {
    const float more = ItemValue(hero, Modifier::GunClipSize) * (gunClipSize <= 1 ? 2.f : 1.f);
    return gunClipSize + Round(more * 0.01f * float(gunClipSize));
}

float Firearm::ReloadSpeedOnPaper(const PlatformerCharacter2D& hero) const {
    const Inventory& items = *hero.inventory;
    const float speed =
        SkillFactor(Skill::ReloadSpeed) + (items[Modifier::InstantReload] + items[Modifier::ReloadSpeed]) / 100;
    const int shots = weaponType == WeaponType::Revolver ? std::max(1, gunClipSize) : 1; // each takes reloadTime
    return std::max(0.01f, speed) / float(shots);
}

float Firearm::ShotsPerSecond(float pause) const {
    const float pace = timeDependentRate ? finalFireRate : fireRate;
    const float round = pause + (pace > 0 ? float(gunClipSize - 1) / pace : 0);
    return round > 0 ? float(gunClipSize) / round : 0;
}

int Firearm::DamagePerSecond(float pause) const {
    const Ref<FollowUpDamage> later = GetComponent<FollowUpDamage>();
    const float shot = float(damage * numberOfBullets) * (1 + (later ? later->share : 0));
    const float share = FiresOnBeat() ? kWorthOfBeat / kBeat : 1;
    return int(shot * ShotsPerSecond(pause) * share) * (handHolding == kPair ? 2 : 1);
}

float Firearm::PauseOnPaper(const PlatformerCharacter2D& hero) const {
    return (reloadTime + std::max(0.f, accelerationTime)) / ReloadSpeedOnPaper(hero);
}

int Firearm::GetDPS(const Ref<PlatformerCharacter2D>& hero) const {
    return DamagePerSecond(PauseOnPaper(*hero));
}

bool Firearm::FiresOnBeat() const {
    return isPlayerWeapon && GameData::FindInstance()->gameMode == GameData::GameMode::RhythmBased;
}

float Firearm::WorthOfShot(const Ref<PlatformerCharacter2D>& hero) const {
    return hero && FiresOnBeat() ? kWorthOfBeat * ShotsPerSecond(PauseOnPaper(*hero)) : 1;
}

int Firearm::DamageOfShot(const Ref<PlatformerCharacter2D>& hero) const {
    return Round(WorthOfShot(hero) * float(damage));
}

int Firearm::GetEfficiency() const {
    using enum ItemGroup;
    static constexpr ItemGroup kGood[] = {Firearm_Pistols,   Firearm_Snipers,     Firearm_Bazookas,   Firearm_Revolvers,
                                          Firearm_Rifles,    Firearm_ImpulseGuns, Firearm_Lasers,     Firearm_Railguns,
                                          Firearm_SfRockets, Firearm_StormGuns,   Firearm_TeslaLasers};
    static constexpr ItemGroup kPoor[] = {
        Firearm_Shotguns,   Firearm_Miniguns,   Firearm_Flamethrowers, Firearm_AcidGuns,  Firearm_SawGuns,
        Firearm_ShardGuns,  Firearm_PlasmaGuns, Firearm_HyperGuns,     Firearm_SwarmGuns, Firearm_WaveGuns,
        Firearm_ChargeGuns, Firearm_SoulGuns,   Firearm_ToxicGuns};
    if (efficiency != 0) return efficiency == 10 ? 0 : efficiency;
    const Ref<ItemInfo> info = GetComponent<ItemInfo>();
    if (!info) return 0;
    return std::ranges::count(kGood, info->itemGroup) ? 1 : std::ranges::count(kPoor, info->itemGroup) ? -1 : 0;
}
COMPONENT(Firearm)
