#pragma once
#include "common/types/damage_callbacks.h"
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

class Ammo;
class Animator;
class Body;
class Explosion;
class Light2D;
class ParticleSystem;
class PlatformerCharacter2D;
class SoundTrigger;
class SpriteRenderer;

// A hero's or an enemy's gun. The holder requests a shot, and the gun fires from its own Update when it is ready. The
// timing is in firearm.cpp, the projectiles in firearm_shots.cpp, light and sound in firearm_effects.cpp.
class Firearm : public Component, public IDisableOnFreeze, public IDisableOnStun {
public:
    enum Holding { kOneHand = 1, kTwoHands, kPair, kSecondOfPair };
    // The colour of the gun's light. Default: the hero's element, or else a plain colour. Custom: the element, or else
    // the gun's own colour. CustomWithoutElementals: always the gun's own.
    CLASS_ENUM(GunLightColorPolicy, Default, Custom, CustomWithoutElementals)

    // Projectiles.
    bool isPlayerWeapon = false;
    WeaponType weaponType = WeaponType::NotSet;
    DamageSource damageSource = DamageSource::NotSet; // taken from the holder
    Ref<Ammo> ammo;                                   // the projectile's template
    int damage = 0;                                   // of one projectile
    float enemyPushKnockbackModifier = 1;
    bool hasExplodingAmmo = false, keepCustomAmmo = false, isPiercing = false;
    int minSpeed = 0, maxSpeed = 0, predictionSpeedOverride = 0; // the last is the speed that aiming assumes
    int numberOfBullets = 1, maxNumberOfBullets = 0;             // between the two if randomNumberOfBullets
    bool randomNumberOfBullets = false;
    float angle = 0, angleSpread = 0, angleShootingModifier = 0; // degrees: fan, random spread, growth per shot
    bool isAiming = true, fullAngle = true;                      // without aiming, `fullAngle` fires in a full circle
    bool mulitpleFirePoints = false;                             // projectiles leave side by side
    float distanceBetween = 0;
    bool isRandomDirectionShooter = false; // takes its velocity from a parent RandomDirectionShooter
    bool isSpawningPhysicalObject = false; // projectiles leave upright and spin
    float physicalObjectRotation = 0;      // that spin, in degrees a second
    bool fireThroughWalls = false;
    Ref<Ammo> alternativeChargedAmmo; // the projectile of a fully charged shot, or the first in an enemy's series
    int alternativeDamage = 0, alternativeSpeed = 0;
    Ref<SceneObject> firePoint;

    // Rate of fire and clip.
    float fireRate = 0;    // shots a second; 0: one for each request
    bool rapidfire = true; // false: once for each press
    bool timeDependentRate = false;
    float startFireRate = 0, finalFireRate = 0, fireRateTimeMultiplier = 0;
    bool burst = false; // one request fires a series of `maxBulletsInSeries` shots
    int maxBulletsInSeries = 3;
    float timeBetweenBursts = 0.3f;     // the pause after a series, and with an enemy also after each shot in it
    float shootDelay = 0.1f;            // from an enemy's request to the shot
    int gunClipSize = 50;               // 0: never empty
    int ammoValueAutoFillPerSecond = 0; // refilled while the gun is not firing
    float reloadTime = 2;               // seconds; per bullet for a revolver
    float accelerationTime = -1, acceleratingStopTimeModifier = 0.8f; // seconds before the first shot
    float MaxSpread = 0.2f, SpreadUp = 0.003f, SpreadDown = 0.01f;

    // Recoil, animation, sound and light.
    int handHolding = kOneHand;
    int playerShootingImpactType = 1; // the hero's reaction: 1 a kick, 2 a blow, 3 a rattle
    float playerRecoil = 0;           // how strongly a shot pushes the hero back
    float cameraShake = 0.1f, cameraShakeDuration = -1, guiShake = 0;
    Ref<Animator> firearmAnimator;
    Ref<SoundTrigger> shootSound, soundReload;
    float shootSoundCooldown = 0;
    bool keepOriginalShootSound = false, shootSoundAttachedToAmmo = false;
    Ref<ParticleSystem> fxShoot;                    // a muzzle flash, played by the enemy that holds the gun
    Ref<ParticleSystem> particleOnShoot;            // a template
    bool colorableFlash = false;                    // the muzzle flash takes `gunLightColor`
    Ref<ParticleSystem> acceleratingParticleSystem; // while it spins up or charges
    Ref<SceneObject> ammoShell, shellPoint;
    bool hasAmmoShell = false;
    int shellCount = 1;
    Color gunLightColor{0, 0, 0, 0}, gunGlowColor; // of its flash and shots, and of the light that they give
    GunLightColorPolicy gunLightColorPolicy = GunLightColorPolicy::Default;
    std::vector<Ref<SpriteRenderer>> colorableNonLightElementalSpriteRenderers; // "Gun_Elemental" is added to them
    float gunGlowFadeSpeed = 4, fadeTimeModifer = 0; // for the glow, and for the light on the hero
    Ref<Light2D> GunGlow;
    int slot = 1; // the hero's weapon slot, 1 or 2
    // Its damage at range, as panels rate it: -1 is low, 10 medium and 1 high; 0 is what guns of its kind usually have.
    int efficiency = 0;
    bool isQuestWeapon = false;
    int worldPickUpIndex = 0; // the comic book in which the hero took it
    FIELDS(isPlayerWeapon, weaponType, damageSource, ammo, damage, enemyPushKnockbackModifier, hasExplodingAmmo,
           keepCustomAmmo, isPiercing, minSpeed, maxSpeed, predictionSpeedOverride, numberOfBullets, maxNumberOfBullets,
           randomNumberOfBullets, angle, angleSpread, angleShootingModifier, isAiming, fullAngle, mulitpleFirePoints,
           distanceBetween, fireThroughWalls, firePoint, fireRate, rapidfire, timeDependentRate, startFireRate,
           finalFireRate, fireRateTimeMultiplier, burst, maxBulletsInSeries, timeBetweenBursts, shootDelay, gunClipSize,
           ammoValueAutoFillPerSecond, reloadTime, accelerationTime, acceleratingStopTimeModifier,
           acceleratingParticleSystem, alternativeChargedAmmo, alternativeDamage, alternativeSpeed, MaxSpread, SpreadUp,
           SpreadDown, handHolding, playerShootingImpactType, playerRecoil, cameraShake, cameraShakeDuration, guiShake,
           firearmAnimator, shootSound, soundReload, shootSoundCooldown, keepOriginalShootSound, particleOnShoot,
           ammoShell, shellPoint, hasAmmoShell, shellCount, gunLightColor, gunGlowColor, gunLightColorPolicy,
           gunGlowFadeSpeed, GunGlow, slot, efficiency, isRandomDirectionShooter, isSpawningPhysicalObject,
           physicalObjectRotation, shootSoundAttachedToAmmo, fxShoot, colorableFlash,
           colorableNonLightElementalSpriteRenderers, fadeTimeModifer, isQuestWeapon, worldPickUpIndex)

    // These are copied too when a gun in use is instantiated.
    Color savedGunLightColor{0, 0, 0, 0}, savedGunGlowColor; // the colours before any element
    bool hasSavedColors = false;
    int plainDamage = 0; // as its template has it
    Ref<ParticleSystem> instantiatedParticlesOnShoot;
    AUTHORED(savedGunLightColor, savedGunGlowColor, hasSavedColors, plainDamage, instantiatedParticlesOnShoot)
    NEEDS("firearmAnimator parameters: InitShoot? Shoot? Accelerating? Reload? Reloading? ReloadHigh?",
          "parameters: ReloadType? ReloadSpeedModifier? ShootType?")

    Ref<PlatformerCharacter2D> player; // the holder; empty for an enemy's gun
    bool isElite = false;              // its projectiles get the elite look
    bool shoot = false;                // a shot has been requested
    float shootCountdown = 0;          // seconds until the request counts
    Vec2 shootingDirection;
    std::vector<Ref<Body>> projectilesList; // of the last shot
    int actualClipSize = 0;
    float actualReloadTime = 0; // seconds left
    bool isReloading = false, didFireLastFrame = false;
    float actualAccelerationTime = -1; // seconds until it has spun up or is charged
    bool isAccelerating = false, alternativeShoot = false;
    float timeToFire = 0, actualSpread = 0, timeSinceShot = 999;
    int bulletInSerie = 1;          // the number of the next bullet in a burst
    float overchargingModifier = 1; // this and the next two are set by a super power
    int overchargingCritcal = 0;
    bool afterEffect = false;
    int ammoListIdx = -1;
    Ref<SceneObject> currentlyPlayedSoundGameObject; // the emitter of the playing sound

    virtual void InitShoot();           // for enemies: requests a shot after `shootDelay`
    virtual float Reload(bool animate); // advances the reload by one frame and returns its progress
    float InstantReloadStart();
    void StartReloading();                                // plays the reload sound; does nothing during a reload
    bool IsInSeries() const { return bulletInSerie > 1; } // true until its last shot
    virtual void SetDamage(int tDamage);
    float ReloadTimeFor(int shots) const; // a revolver is filled shot by shot
    virtual int GetDPS(const Ref<PlatformerCharacter2D>& hero) const;
    int GetDamage() const { return damage; }
    // In the rhythm mode every gun fires once a beat. WorthOfShot returns the factor for the damage of such a shot.
    bool FiresOnBeat() const;
    float WorthOfShot(const Ref<PlatformerCharacter2D>& hero) const;
    int DamageOfShot(const Ref<PlatformerCharacter2D>& hero) const; // with that factor, without his items
    int AfterEffectChance() const; // percent of critical hits, for a while after a super power
    float GetRecoil() const { return playerRecoil; }
    int GetFinalClipSize(const Ref<PlatformerCharacter2D>& hero) const;
    int GetEfficiency() const;
    void ChangeSpeed(int speedModification) { maxSpeed = speedModification; }
    void ChangeReloadTime(float newReloadTime) { reloadTime = newReloadTime; }
    void ChangeClipSize(int newClipSize) { gunClipSize = newClipSize; }
    void CopyUniqueValues(const Firearm& firearm); // copies the randomly rolled values
    void SaveColors();                             // before anybody gives it others
    void PlayReloadSound();
    void GunFireSound();
    void GunContinuousFiringSound(); // for a gun that sounds on while it fires; no gun of the game does
    void SetAmmoElite(Body& projectile) const;
    Vec2 CalculateSingleBulletVelocity(Vec2 direction, float speed) const;

    void Created() override;
    void Enabled() override;
    void Start() override;
    void Update() override;
    void PreparePools(); // a step of Start that may be done ahead, while the page loads

protected:
    // Fires one shot. Flash, shake and recoil follow automatically. An override that makes no projectiles must end with
    // FinishShot.
    virtual void CreateBullets();
    virtual void SetProjectilesDamageInfo(); // marks the projectiles with their owner
    void FinishShot(); // plays sound, light and shells, widens the spread and takes one from the clip
    struct AngleRange {
        float min, max; // degrees from the right, counter-clockwise
    };
    AngleRange CalculateMultipleBulletsAngleRange(Vec2 direction) const;              // of the next fan
    Color ShotColor() const { return gunLightColor.a > 0 ? gunLightColor : Color(); } // white means no tint
    void ColorProjectiles(const std::vector<Ref<Body>>& projectiles) const;
    float ReloadSpeedOnPaper(const PlatformerCharacter2D& hero) const; // for GetDPS
    float PauseOnPaper(const PlatformerCharacter2D& hero) const;       // seconds between two clips
    float ShotsPerSecond(float pause) const;
    int DamagePerSecond(float pause) const;

    // For guns with a Start and an Update of their own.
    void FindHolder(); // sets `player`, `damageSource` and `fireLights`
    void AddElementalToColorableList();
    void ColorElementalSprites() const;
    void GunFireLightActive() const;
    void GunFireLightFade() const;
    void HideGunFireLight() const;
    void FadeGlow(float strength = 1) const;
    void PlayerImpactEffect() const;
    void ApplyShake() const;
    void AmmoShellInstantiate() const;

    std::vector<Ref<SpriteRenderer>> fireLights; // the hero's sprites that light up with a shot
    float shootSoundTimer = 0;

private:
    // The steps of a frame.
    void CountDownToShot();
    void FireIfAsked();
    float Haste() const;
    float HasteByHero() const;
    void AdjustRate(bool isFiring);
    void FireAtRequest();
    void FireAllDue();
    void FireOnce();
    void LetHeroFeelShot();
    bool HasEmptiedClip() const;
    void PrepareShotOfSeries();
    void EndSeries();
    void Rest();
    void RestoreFan();
    void RefillClip();

    // The steps of a shot.
    const Ref<Ammo>& Loaded() const { return alternativeShoot ? alternativeChargedAmmo : ammo; }
    struct SpeedRange {
        int min, max; // units a second
    };
    SpeedRange SpeedsOfShot() const;
    Vec2 RollVelocity(Vec2 aim) const;
    float ArcOfFan() const;
    void PlaceBullets();
    void ArmProjectiles();
    void ShootLikeThrower(Vec2 aim);
    void ShootAhead(Vec2 aim);
    void ShootAllAround();
    void ShootSideBySide(Vec2 aim);
    void ShootSpinning(Vec2 aim);
    void Throw(Vec2 velocity);
    void TakeShotFromClip();
    void CreateFan(AngleRange range, SpeedRange speeds);
    Body& CreateBulletInstance(Rotation rotation, Vec2 velocity, Vec2 position);
    void Arm(Ammo& shot) const;
    void ArmBlast(Explosion& blast) const;
    void RollCritical(Ammo& shot) const;
    int DamageOfProjectile() const;
    float StrengthByHero() const;
    float GrowthSinceTemplate() const;
    int DamageForCombo() const;
    void FixShootingIntoWall() const;
    void SpareWallBehind() const;
    void HitAlongBarrel(Vec2 muzzle) const;
    void HitWallAt(Vec2 muzzle) const;
    void HitAt(const Ref<Collider>& thing, Vec2 place) const;
    void ShowFlash();
    void Rumble() const;

    // The steps of reloading.
    float RollReloadTime() const;
    void SetReloadTime(float seconds);
    float ReloadSpeed() const;
    float ReloadProgress() const;
    void ShowReloading(float speed);
    void FinishReload();

    void FindDamageSource(const Ref<PlatformerCharacter2D>& heroAbove);

    float rateGain_ = 0; // shots a second that a gun fires more because it has fired for a while
    float widening_ = 0, autoFill_ = 0;
    bool hasReloadTime_ = false, isReloadShown_ = false;
};
