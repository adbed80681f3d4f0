#pragma once
#include "combat/damage_info.h"
#include "engine/objects/component.h"

class Ammo;
class Animator;
class Body;
class Light2D;
class ParticleSystem;
class PlatformerCharacter2D;
class SoundTrigger;

// A gun, of a hero or of an enemy. Whoever holds it asks for a shot; the gun fires when it is ready, from its own
// Update.
class Firearm : public Component {
public:
    // What the hero's items make of the colour of its light: their element's or a plain one, the element's or its own,
    // always its own.
    CLASS_ENUM(GunLightColorPolicy, Default, Custom, CustomWithoutElementals)

    // Its shots.
    bool isPlayerWeapon = false;
    WeaponType weaponType = WeaponType::NotSet;
    DamageSource damageSource = DamageSource::NotSet; // found by who holds it
    Ref<Ammo> ammo;                                   // the template of what it shoots
    int damage = 0;                                   // of one projectile
    float enemyPushKnockbackModifier = 1;
    bool hasExplodingAmmo = false, keepCustomAmmo = false, isPiercing = false;
    int minSpeed = 0, maxSpeed = 0, predictionSpeedOverride = 0; // who aims may count on another one
    int numberOfBullets = 1, maxNumberOfBullets = 0;             // between the two if randomNumberOfBullets
    bool randomNumberOfBullets = false;
    float angle = 0, angleSpread = 0, angleShootingModifier = 0; // degrees of a fan, by chance, and more with each shot
    bool isAiming = true, fullAngle = true;                      // not all around; a full circle when it doesn't aim
    bool mulitpleFirePoints = false;                             // side by side
    float distanceBetween = 0;
    bool fireThroughWalls = false;
    Ref<Ammo> alternativeChargedAmmo; // of a gun that charges: what it shoots when it is full
    int alternativeDamage = 0, alternativeSpeed = 0;
    Ref<SceneObject> firePoint;

    // How often.
    float fireRate = 0;    // a second; 0: once for each request
    bool rapidfire = true; // false: once for each press
    bool timeDependentRate = false;
    float startFireRate = 0, finalFireRate = 0, fireRateTimeMultiplier = 0;
    bool burst = false;
    int maxBulletsInSeries = 3;
    float timeBetweenBursts = 0.3f, shootDelay = 0.1f;
    int gunClipSize = 50;                                             // 0: never empty
    int ammoValueAutoFillPerSecond = 0;                               // while it rests
    float reloadTime = 2;                                             // seconds; of a revolver for each shot
    float accelerationTime = -1, acceleratingStopTimeModifier = 0.8f; // seconds before the first shot
    float MaxSpread = 0.2f, SpreadUp = 0.003f, SpreadDown = 0.01f;

    // How it feels.
    int handHolding = 1; // one hand, two hands, a pair, the second of a pair
    int playerShootingImpactType = 1;
    float playerRecoil = 0; // how strongly a shot pushes the hero back
    float cameraShake = 0.1f, cameraShakeDuration = -1, guiShake = 0;
    Ref<Animator> firearmAnimator;
    Ref<SoundTrigger> shootSound, soundReload;
    float shootSoundCooldown = 0;
    bool keepOriginalShootSound = false;
    Ref<ParticleSystem> particleOnShoot;            // a template
    Ref<ParticleSystem> acceleratingParticleSystem; // while it spins up or charges
    Ref<SceneObject> ammoShell, shellPoint;
    bool hasAmmoShell = false;
    int shellCount = 1;
    Color gunLightColor{0, 0, 0, 0}, gunGlowColor; // of its flash and shots, and of the light that they give
    GunLightColorPolicy gunLightColorPolicy = GunLightColorPolicy::Default;
    float gunGlowFadeSpeed = 4;
    Ref<Light2D> GunGlow;
    int slot = 1;       // of the hero's two
    int efficiency = 0; // for who compares guns: 10 stands for 0, and 0 for what is usual of its kind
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
           gunGlowFadeSpeed, GunGlow, slot, efficiency)

    Ref<PlatformerCharacter2D> player; // who holds it, unless an enemy does
    bool shoot = false;                // the request
    Vec2 shootingDirection;
    std::vector<Ref<Body>> projectilesList; // of the last shot
    int actualClipSize = 0;
    float actualReloadTime = 0; // seconds left
    bool isReloading = false, didFireLastFrame = false;
    float actualAccelerationTime = -1; // seconds until it has spun up or is charged
    bool isAccelerating = false, alternativeShoot = false;
    float timeToFire = 0, actualSpread = 0, timeSinceShot = 999;
    float overchargingModifier = 1; // of a super power, like the next two
    int overchargingCritcal = 0;
    bool afterEffect = false;
    int ammoListIdx = -1;
    Color savedGunLightColor{0, 0, 0, 0}, savedGunGlowColor; // as it was made
    Ref<SceneObject> currentlyPlayedSoundGameObject;         // while it sounds

    virtual void InitShoot();           // for enemies: a shot after shootDelay
    virtual float Reload(bool animate); // goes on with it for one frame; returns how far it is
    float InstantReloadStart();
    virtual void SetDamage(int tDamage) { damage = tDamage; }
    virtual int GetDPS(const Ref<PlatformerCharacter2D>& hero) const;
    int GetDamage() const { return damage; }
    float GetRecoil() const { return playerRecoil; }
    int GetFinalClipSize(const Ref<PlatformerCharacter2D>& hero) const;
    int GetEfficiency() const;
    void PlayReloadSound();

    void Created() override;
    void Enabled() override { shoot = false; }
    void Start() override;
    void Update() override;

protected:
    virtual void CreateBullets(); // one shot

private:
    void FindHolder();
    void PreparePools();

    // The steps of a frame.
    float Rate() const; // how much faster than its own it works now
    void Fire();
    bool ContinueSeries();
    void Rest();
    void FadeGlow();

    // The steps of a shot.
    void PlaceBullets();
    void AddBullet(Vec2 direction, Vec2 place);
    void Stamp(Body& projectile);
    int DamageNow() const;
    const Ref<Ammo>& Loaded() const { return alternativeShoot ? alternativeChargedAmmo : ammo; }
    void HitWhatIsNear();
    void HitAt(const Ref<Collider>& thing, Vec2 place) const;
    void ThrowShells() const;
    void ShowShot();
    float ReloadSpeed() const;
    float FullReloadTime() const;

    float shootCountdown_ = 0, soundPause_ = 0, rateRamp_ = 0, widening_ = 0, autoFill_ = 0;
    int shotsInSeries_ = 1;
    Ref<ParticleSystem> flash_;
};
