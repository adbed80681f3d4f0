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
constexpr float kBetweenSeriesShots = 0.1f; // seconds
constexpr float kFanRestored = 10;          // a resting fan loses what so many shots a second have added
constexpr float kSecondsPerBeat = 0.5f;
constexpr float kFirePerBeat = 0.29f;                    // seconds of fire that a shot on the beat is worth
constexpr int kBullets = 20, kShells = 30, kSparks = 10; // made ahead
constexpr float kAtOnce = -1;                            // seconds: a reload that is over as soon as it begins
constexpr float kReloaded = 1;                           // the progress at the end of a reload

using enum ItemGroup;
constexpr ItemGroup kGoodAtRange[] = {Firearm_Pistols,   Firearm_Snipers,     Firearm_Bazookas,   Firearm_Revolvers,
                                      Firearm_Rifles,    Firearm_ImpulseGuns, Firearm_Lasers,     Firearm_Railguns,
                                      Firearm_SfRockets, Firearm_StormGuns,   Firearm_TeslaLasers};
constexpr ItemGroup kPoorAtRange[] = {Firearm_Shotguns,  Firearm_Miniguns,  Firearm_Flamethrowers, Firearm_AcidGuns,
                                      Firearm_SawGuns,   Firearm_ShardGuns, Firearm_PlasmaGuns,    Firearm_HyperGuns,
                                      Firearm_SwarmGuns, Firearm_WaveGuns,  Firearm_ChargeGuns,    Firearm_SoulGuns,
                                      Firearm_ToxicGuns};
constexpr int kStrongAtRange = 1, kMediumAtRange = 0, kWeakAtRange = -1; // as panels rate guns

int StrengthAtRangeOf(ItemGroup kind) {
    if (std::ranges::count(kGoodAtRange, kind)) return kStrongAtRange;
    if (std::ranges::count(kPoorAtRange, kind)) return kWeakAtRange;
    return kMediumAtRange;
}

// Returns the sprites that light up when the hero fires.
std::vector<Ref<SpriteRenderer>> FireLightsOf(const PlatformerCharacter2D& hero) {
    std::vector<Ref<SpriteRenderer>> lights;
    for (const Ref<LightReciever>& light : hero.GetComponentsInChildren<LightReciever>(kInactiveToo))
        if (const Ref<SpriteRenderer> picture = light->GetComponent<SpriteRenderer>()) lights.push_back(picture);
    return lights;
}
}

// Keeps the gun's own colours, before an element gives it others.
void Firearm::SaveColors() {
    if (hasSavedColors) return;
    hasSavedColors = true;
    savedGunLightColor = gunLightColor;
    savedGunGlowColor = gunGlowColor;
}

void Firearm::Created() {
    SaveColors();
    actualClipSize = gunClipSize; // the shots that are left
    actualReloadTime = reloadTime;
    actualAccelerationTime = accelerationTime;
}

// The gun also remembers the damage that its template has: what a charged shot does grows as much as the gun's damage.
void Firearm::SetDamage(int tDamage) {
    if (plainDamage == 0) plainDamage = damage;
    damage = tDamage;
}

// A gun that was put away while it fired doesn't go on with that.
void Firearm::Enabled() {
    shoot = false;
    didFireLastFrame = false;
    isReloadShown_ = false;
    bulletInSerie = 1;
    if (instantiatedParticlesOnShoot) {
        instantiatedParticlesOnShoot->Stop();
        instantiatedParticlesOnShoot->Clear();
    }
}

// Makes the gun ready for its holder, with a full clip.
void Firearm::Start() {
    if (!firearmAnimator) firearmAnimator = GetComponentInChildren<Animator>();
    FindHolder(); // first: his items make the clip larger, and his figure lights up with the shots
    actualClipSize = GetFinalClipSize(player);
    AddElementalToColorableList();
    ColorElementalSprites();
    PreparePools();
    HideGunFireLight();
    FadeGlow();
}

// Finds out who holds the gun, and what goes with that. A turret has given its gun the hero in `player` already.
void Firearm::FindHolder() {
    const Ref<PlatformerCharacter2D> heroAbove = GetComponentInParent<PlatformerCharacter2D>(kInactiveToo);
    fireLights.clear();
    if (isPlayerWeapon && heroAbove) fireLights = FireLightsOf(*heroAbove);
    const bool needsHero = isPlayerWeapon && !player;
    if (needsHero) player = OrFirstHero(heroAbove);
    FindDamageSource(heroAbove);
}

// Decides in whose name the gun's shots hurt: its holder's, or that of the boss in whose room it stands.
void Firearm::FindDamageSource(const Ref<PlatformerCharacter2D>& heroAbove) {
    const Ref<DamageableObjectEnemy> enemyAbove = GetComponentInParent<DamageableObjectEnemy>(kInactiveToo);
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isOfBoss = !player && room && room->HasBoss(); // a hero's turret keeps the source that it was given
    if (enemyAbove)
        damageSource = enemyAbove->damageInfo.source;
    else if (heroAbove)
        damageSource = DamageSource::Player;
    else if (isOfBoss)
        damageSource = room->chosenBoss;
}

// Makes projectiles and effects ahead, so that none is made during a fight.
void Firearm::PreparePools() {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!pool) return;
    if (ammo) {
        // An enemy's shots fly on when the heroes come back into the room.
        ammoListIdx = pool->CreatePrefabsPoolIfNeeded(ammo->Object(), kBullets, /*disableOnExit=*/true,
                                                      /*enableBackOnLevelEnter=*/!isPlayerWeapon);
        Effects::Prepare(ammo->fxAmmoHit, kSparks);
        Effects::Prepare(ammo->Trap);
    }
    if (alternativeChargedAmmo)
        pool->CreatePrefabsPoolIfNeeded(alternativeChargedAmmo->Object(), /*prefabsCount=*/1, /*disableOnExit=*/true,
                                        /*enableBackOnLevelEnter=*/true);
    if (hasAmmoShell) Effects::Prepare(ammoShell, kShells);
}

// Makes this gun the same one as another from its template, which was rolled and used.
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

// An enemy takes aim, and fires a moment later.
void Firearm::InitShoot() {
    shoot = true;
    shootCountdown = shootDelay;
    if (firearmAnimator) firearmAnimator->SetTrigger("InitShoot");
}

void Firearm::Update() {
    CountDownToShot();
    FireIfAsked();
    GunFireLightFade(); // on the hero
    ColorElementalSprites();
    FadeGlow();                     // at the muzzle
    timeSinceShot += Time::Delta(); // after FadeGlow, so that a shot is seen at its brightest
}

// Fires if a shot was asked for and the gun is ready for it.
void Firearm::FireIfAsked() {
    didFireLastFrame = false;
    const bool hasToFire = shoot && shootCountdown < 0 && !Time::IsPaused();
    if (timeDependentRate) AdjustRate(hasToFire); // first, because the next shot may be due earlier then
    if (!hasToFire)
        Rest();
    else if (fireRate > 0)
        FireAllDue();
    else
        FireAtRequest(); // it has no rate of its own
}

// A request for a shot may have to wait (`shootCountdown`), and so may the gun after its last shot (`timeToFire`).
void Firearm::CountDownToShot() {
    const float delta = Time::Delta();
    shootCountdown -= delta;
    shootSoundTimer -= delta;
    if (timeToFire < 0) timeToFire = 0; // a gun that has rested doesn't make up for that with more shots
    timeToFire -= delta * Haste();
}

// Some guns fire more shots a second, the longer they fire. While they rest they lose that again.
void Firearm::AdjustRate(bool isFiring) {
    fireRate = std::min(finalFireRate, startFireRate + rateGain_);
    if (fireRate > 0) timeToFire = std::min(timeToFire, 1 / fireRate); // the next shot needn't wait for the old rate
    const float change = Time::Delta() * fireRateTimeMultiplier;
    rateGain_ = isFiring ? rateGain_ + change : std::max(0.f, rateGain_ - change);
}

// Returns how fast the gun fires compared with its own rate. Harder modes speed up all but those in a hero's hands.
float Firearm::Haste() const {
    const float danger = isPlayerWeapon ? 1 : GameMaster::EnemiesGlobalDangerFactor;
    return player ? danger * HasteByHero() : danger;
}

// A hero's powers and items help all his guns. Only those in his hands keep his pace when he slows down the world, and
// fire faster with his combo.
float Firearm::HasteByHero() const {
    const Inventory& items = *player->inventory;
    float byPowers = overchargingModifier;
    float itemPercent = items[Modifier::FireRate];
    const bool isInHand = isPlayerWeapon;
    if (isInHand) {
        const float combo = player->comboSystem ? float(player->comboSystem->actualCombo) : 0;
        byPowers *= player->bulletTimeModifier;
        itemPercent += combo * items[Modifier::ComboBonusFireRate];
    }
    return byPowers + 0.01f * itemPercent;
}

// Fires whenever the gun is asked to, with pauses only in an enemy's series.
void Firearm::FireAtRequest() {
    const bool isPausingInSeries = burst && !isPlayerWeapon && timeToFire > 0;
    if (!isPausingInSeries) FireOnce();
}

// Fires by the gun's own rate. After a long frame several shots are due at once, and one request is enough for them.
void Firearm::FireAllDue() {
    while (timeToFire <= 0) {
        timeToFire += 1 / fireRate;
        FireOnce();
        const bool hasToCharge = weaponType == WeaponType::ChargeGun;
        if (HasEmptiedClip() || hasToCharge) return;
    }
}

// An enemy fires on with an empty clip.
bool Firearm::HasEmptiedClip() const {
    return isPlayerWeapon && isReloading;
}

// Fires one shot. A series asks for its next shot by itself; any other shot has met the request.
void Firearm::FireOnce() {
    didFireLastFrame = true; // despite its name: in this frame
    if (burst)
        PrepareShotOfSeries();
    else
        shoot = false;

    if (isPlayerWeapon) LetHeroFeelShot();
    CreateBullets(); // and takes the shot from the clip
    ShowFlash();
    if (HasEmptiedClip()) EndSeries(); // which doesn't go on after a reload
}

void Firearm::LetHeroFeelShot() {
    PlayerImpactEffect();
    ApplyShake();
    Rumble();
}

// Called right before each shot of a series. Aims it, and sets the gun to what comes next: another shot, or a pause.
void Firearm::PrepareShotOfSeries() {
    if (isPlayerWeapon) player->playerWeaponController->FollowAim(*this); // which has moved since the request
    const bool isLastShot = bulletInSerie >= maxBulletsInSeries;
    if (isLastShot) {
        EndSeries(); // this shot is still fired, but asks for no other
        timeToFire += timeBetweenBursts;
    } else {
        ++bulletInSerie;
        timeToFire = isPlayerWeapon ? kBetweenSeriesShots : timeBetweenBursts; // an enemy's pauses are all as long
        shootCountdown = kBetweenSeriesShots; // at least so long, however fast powers and items make the gun
    }
}

// The gun waits for another request, which begins a new series.
void Firearm::EndSeries() {
    shoot = false;
    bulletInSerie = 1;
}

// While the gun doesn't fire, its fan goes back to its own width, and some guns load themselves.
void Firearm::Rest() {
    RestoreFan();
    if (ammoValueAutoFillPerSecond > 0 && !isReloading) RefillClip();
}

// Each shot has made the fan wider, or narrower when `angleShootingModifier` is negative. Either goes back bit by bit.
void Firearm::RestoreFan() {
    const float change = kFanRestored * Time::Delta() * std::abs(angleShootingModifier);
    if (widening_ > 0)
        widening_ = std::max(0.f, widening_ - change);
    else
        widening_ = std::min(0.f, widening_ + change);
}

// Only whole shots go into the clip; the rest is kept for the next frame.
void Firearm::RefillClip() {
    autoFill_ += Time::Delta() * float(ammoValueAutoFillPerSecond);
    const int wholeShots = int(autoFill_);
    autoFill_ -= float(wholeShots);
    const bool isFull = actualClipSize >= gunClipSize; // or fuller, because items can make the clip larger
    if (!isFull) actualClipSize = std::min(actualClipSize + wholeShots, gunClipSize);
}

// What each shot brings besides projectiles: a wider fan next time, sound, light, shells, and a shot less in the clip.
void Firearm::FinishShot() {
    timeSinceShot = 0;
    widening_ += angleShootingModifier;
    GunFireSound();
    GunFireLightActive();
    if (hasAmmoShell) AmmoShellInstantiate();
    const bool hasOwnClip = handHolding != kSecondOfPair; // of a pair the first gun's clip counts for both
    if (hasOwnClip) TakeShotFromClip();
}

// With the last shot the gun begins to reload. One without a clip has to be loaded for each shot.
void Firearm::TakeShotFromClip() {
    const bool isLoadedForEachShot = gunClipSize == 0;
    if (!isLoadedForEachShot) --actualClipSize;
    if (isLoadedForEachShot || actualClipSize <= 0) StartReloading();
}

void Firearm::StartReloading() {
    if (isReloading) return;
    isReloading = true;
    PlayReloadSound();
}

// A revolver is filled shot by shot, and all are there at the end.
float Firearm::ReloadTimeFor(int shots) const {
    const bool isFilledShotByShot = weaponType == WeaponType::Revolver;
    return isFilledShotByShot ? reloadTime * float(std::max(1, shots)) : reloadTime;
}

// Returns how fast the hero reloads; 1 is usual. Items add to what shields and powers give; the skill multiplies all.
float Firearm::ReloadSpeed() const {
    const float skill = SkillFactor(Skill::ReloadSpeed);
    const float percentPerShield = float(SkillLevel(Skill::ComboReloadSpeed) * 5) / 3; // 5 a level for three shields
    const float byShields = 1 + percentPerShield * float(player->comboShieldCounter) / 100;
    const Ref<BulletTime> slowMotion = player->GetComponent<BulletTime>();
    const float haste = slowMotion && slowMotion->isActive ? slowMotion->reloadspeedModifier : 1;
    const float items = 0.01f * ItemValue(player, Modifier::ReloadSpeed);
    return skill * (byShields * overchargingModifier * haste + items);
}

// Reloads for one frame, and returns how much is done, from 0 to 1. With `animate` the hero is seen to reload.
float Firearm::Reload(bool animate) {
    if (!player) return kReloaded; // an enemy's gun never reloads
    const bool hasJustBegun = !hasReloadTime_;
    if (hasJustBegun) SetReloadTime(RollReloadTime());
    const float speed = ReloadSpeed();
    if (animate && !isReloadShown_ && actualReloadTime > 0) ShowReloading(speed);
    actualReloadTime -= speed * Time::Delta();
    if (actualReloadTime > 0) return ReloadProgress();
    FinishReload();
    return kReloaded;
}

// Hits may give back shots meanwhile. Then more time may be left than the missing ones take, and this returns 0.
float Firearm::ReloadProgress() const {
    const float wholeTime = ReloadTimeFor(gunClipSize - actualClipSize);
    return std::max(0.f, 1 - actualReloadTime / wholeTime);
}

// Returns how long a reload takes. With an item it may be over at once.
float Firearm::RollReloadTime() const {
    const bool isInstant = Rolls(ItemValue(player, Modifier::InstantReload));
    return isInstant ? kAtOnce : ReloadTimeFor(gunClipSize - actualClipSize);
}

// Begins a reload that takes so many seconds at the usual speed.
void Firearm::SetReloadTime(float seconds) {
    hasReloadTime_ = true;
    actualReloadTime = seconds;
}

// Fills the clip, and takes the hero's hands off it.
void Firearm::FinishReload() {
    if (isReloadShown_) {
        isReloadShown_ = false;
        player->playerWeaponController->EndReloadPose();
    }
    isReloading = false;
    hasReloadTime_ = false; // the next reload gets its own
    actualReloadTime = reloadTime;
    actualClipSize = std::max(actualClipSize, GetFinalClipSize(player)); // hits may have given back more
}

// Fills a hero's clip at once. Like Reload it returns how much of that is done, which is all.
float Firearm::InstantReloadStart() {
    if (!player) return kReloaded; // an enemy's gun never reloads
    SetReloadTime(kAtOnce);
    return Reload(/*animate=*/false); // finds no time left, and so fills the clip in its first frame
}

// Items make clips larger, and a clip of one shot by twice as much.
int Firearm::GetFinalClipSize(const Ref<PlatformerCharacter2D>& hero) const {
    const float itemPercent = ItemValue(hero, Modifier::GunClipSize) * (gunClipSize <= 1 ? 2.f : 1.f);
    return gunClipSize + Round(itemPercent * 0.01f * float(gunClipSize));
}

// Returns how fast the hero reloads, as panels rate it: by what he has learnt and wears, not by combo and powers.
float Firearm::ReloadSpeedOnPaper(const PlatformerCharacter2D& hero) const {
    const Inventory& items = *hero.inventory;
    const float itemPercent = items[Modifier::InstantReload] + items[Modifier::ReloadSpeed];
    const float speed = std::max(0.01f, SkillFactor(Skill::ReloadSpeed) + itemPercent / 100);
    const bool isFilledShotByShot = weaponType == WeaponType::Revolver;
    return isFilledShotByShot ? speed / float(std::max(1, gunClipSize)) : speed;
}

// Returns the average over a whole clip and the `pause` after it, in seconds.
float Firearm::ShotsPerSecond(float pause) const {
    const float rate = timeDependentRate ? finalFireRate : fireRate;
    const float firing = rate > 0 ? float(gunClipSize - 1) / rate : 0;
    const float seconds = pause + firing;
    return seconds > 0 ? float(gunClipSize) / seconds : 0;
}

// Returns what panels show: the gun's own damage, without bonuses, with `pause` seconds between two clips.
int Firearm::DamagePerSecond(float pause) const {
    const Ref<FollowUpDamage> followUp = GetComponent<FollowUpDamage>(); // of blasts, poison and the like
    const float damageOfShot = float(damage * numberOfBullets) * (1 + (followUp ? followUp->share : 0));
    float damageOfGun = damageOfShot * ShotsPerSecond(pause);
    if (FiresOnBeat()) damageOfGun *= kFirePerBeat / kSecondsPerBeat; // one shot a beat
    const int guns = handHolding == kPair ? 2 : 1;
    return int(damageOfGun) * guns;
}

// Returns the seconds between two clips, as panels count them.
float Firearm::PauseOnPaper(const PlatformerCharacter2D& hero) const {
    return (reloadTime + std::max(0.f, accelerationTime)) / ReloadSpeedOnPaper(hero);
}

int Firearm::GetDPS(const Ref<PlatformerCharacter2D>& hero) const {
    return DamagePerSecond(PauseOnPaper(*hero));
}

bool Firearm::FiresOnBeat() const {
    return isPlayerWeapon && IsRhythmGame();
}

// In the rhythm mode every gun fires only once a beat. Each shot is then worth a moment of its usual fire.
float Firearm::WorthOfShot(const Ref<PlatformerCharacter2D>& hero) const {
    if (!hero || !FiresOnBeat()) return 1;
    return kFirePerBeat * ShotsPerSecond(PauseOnPaper(*hero));
}

int Firearm::DamageOfShot(const Ref<PlatformerCharacter2D>& hero) const {
    return Round(WorthOfShot(hero) * float(damage));
}

// Returns how strong the gun is at range: kStrongAtRange, kMediumAtRange or kWeakAtRange.
int Firearm::GetEfficiency() const {
    constexpr int kLeftToKind = 0, kMediumByTemplate = 10;
    if (efficiency == kMediumByTemplate) return kMediumAtRange;
    if (efficiency != kLeftToKind) return efficiency;
    const Ref<ItemInfo> info = GetComponent<ItemInfo>();
    return info ? StrengthAtRangeOf(info->itemGroup) : kMediumAtRange;
}
COMPONENT(Firearm)
