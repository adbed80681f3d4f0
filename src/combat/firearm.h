#pragma once
#include "common/types/damage_callbacks.h"
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

class Ammo;
class Animator;
class Body;
class Light2D;
class ParticleSystem;
class PlatformerCharacter2D;
class SoundTrigger;
class SpriteRenderer;

// A gun, of a hero or of an enemy. Whoever holds it asks for a shot; the gun fires when it is ready, from its own
// Update. When that is stands in firearm.cpp, what leaves it in firearm_shots.cpp, what is seen and heard of it in
// firearm_effects.cpp.
class Firearm : public Component, public IDisableOnFreeze, public IDisableOnStun {
public:
    enum Holding { kOneHand = 1, kTwoHands, kPair, kSecondOfPair };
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
    bool isRandomDirectionShooter = false; // throws as the RandomDirectionShooter above it says
    bool isSpawningPhysicalObject = false; // what it throws leaves upright,
    float physicalObjectRotation = 0;      // turning by so many degrees a second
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
    int handHolding = kOneHand;
    int playerShootingImpactType = 1; // how a shot goes through the hero: 1 a kick, 2 a blow, 3 a rattle
    float playerRecoil = 0;           // how strongly a shot pushes the hero back
    float cameraShake = 0.1f, cameraShakeDuration = -1, guiShake = 0;
    Ref<Animator> firearmAnimator;
    Ref<SoundTrigger> shootSound, soundReload;
    float shootSoundCooldown = 0;
    bool keepOriginalShootSound = false, shootSoundAttachedToAmmo = false;
    Ref<ParticleSystem> fxShoot;                    // a flash that the enemy who holds it plays
    Ref<ParticleSystem> particleOnShoot;            // a template
    bool colorableFlash = false;                    // it takes gunLightColor
    Ref<ParticleSystem> acceleratingParticleSystem; // while it spins up or charges
    Ref<SceneObject> ammoShell, shellPoint;
    bool hasAmmoShell = false;
    int shellCount = 1;
    Color gunLightColor{0, 0, 0, 0}, gunGlowColor; // of its flash and shots, and of the light that they give
    GunLightColorPolicy gunLightColorPolicy = GunLightColorPolicy::Default;
    std::vector<Ref<SpriteRenderer>> colorableNonLightElementalSpriteRenderers; // and "Gun_Elemental"
    float gunGlowFadeSpeed = 4, fadeTimeModifer = 0; // of its glow, and of what the shot lights on its hero
    Ref<Light2D> GunGlow;
    int slot = 1;       // of the hero's two
    int efficiency = 0; // for who compares guns: 10 stands for 0, and 0 for what is usual of its kind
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

    // A copy of a gun that is in use takes these along.
    Color savedGunLightColor{0, 0, 0, 0}, savedGunGlowColor; // as it was made
    bool hasSavedColors = false;
    Ref<ParticleSystem> instantiatedParticlesOnShoot;
    AUTHORED(savedGunLightColor, savedGunGlowColor, hasSavedColors, instantiatedParticlesOnShoot)

    Ref<PlatformerCharacter2D> player; // who holds it, unless an enemy does
    bool isElite = false;              // its shots show it
    bool shoot = false;                // the request
    float shootCountdown = 0;          // seconds until the request counts
    Vec2 shootingDirection;
    std::vector<Ref<Body>> projectilesList; // of the last shot
    int actualClipSize = 0;
    float actualReloadTime = 0; // seconds left
    bool isReloading = false, didFireLastFrame = false;
    float actualAccelerationTime = -1; // seconds until it has spun up or is charged
    bool isAccelerating = false, alternativeShoot = false;
    float timeToFire = 0, actualSpread = 0, timeSinceShot = 999;
    int bulletInSerie = 1;          // the one that comes next
    float overchargingModifier = 1; // of a super power, like the next two
    int overchargingCritcal = 0;
    bool afterEffect = false;
    int ammoListIdx = -1;
    Ref<SceneObject> currentlyPlayedSoundGameObject; // while it sounds

    virtual void InitShoot();           // for enemies: a shot after shootDelay
    virtual float Reload(bool animate); // goes on with it for one frame; returns how far it is
    float InstantReloadStart();
    void StartReloading(); // with its sound, unless it has begun
    virtual void SetDamage(int tDamage) { damage = tDamage; }
    virtual int GetDPS(const Ref<PlatformerCharacter2D>& hero) const;
    int GetDamage() const { return damage; }
    float GetRecoil() const { return playerRecoil; }
    int GetFinalClipSize(const Ref<PlatformerCharacter2D>& hero) const;
    int GetEfficiency() const;
    void ChangeSpeed(int speedModification) { maxSpeed = speedModification; }
    void ChangeReloadTime(float newReloadTime) { reloadTime = newReloadTime; }
    void ChangeClipSize(int newClipSize) { gunClipSize = newClipSize; }
    void CopyUniqueValues(const Firearm& firearm); // what was rolled for that one
    void PlayReloadSound();
    void GunFireSound();
    void GunContinuousFiringSound();
    void SetAmmoElite(Body& projectile) const;

    void Created() override;
    void Enabled() override;
    void Start() override;
    void Update() override;

protected:
    // One shot. Flash, shake and the hero's recoil follow by themselves; a gun without projectiles ends with
    // FinishShot.
    virtual void CreateBullets();
    virtual void SetProjectilesDamageInfo(); // whose they are
    void FinishShot();                       // sound, light and shells, a wider fan and one less in the clip
    struct AngleRange {
        float min, max; // degrees from the right, counter-clockwise
    };
    AngleRange CalculateMultipleBulletsAngleRange(Vec2 direction) const;              // of the next fan
    Color ShotColor() const { return gunLightColor.a > 0 ? gunLightColor : Color(); } // white leaves them as drawn
    void ColorProjectiles(const std::vector<Ref<Body>>& projectiles) const;
    float ReloadSpeedOnPaper(const PlatformerCharacter2D& hero) const; // for GetDPS
    int DamagePerSecond(float pause) const;                            // with so many seconds between two clips

    // For guns with a Start and an Update of their own.
    void FindHolder(); // player, damageSource, fireLights
    void AddElementalToColorableList();
    void ColorElementalSprites() const;
    void GunFireLightActive() const;
    void GunFireLightFade() const;
    void HideGunFireLight() const;
    void FadeGlow(float strength = 1) const;
    void PlayerImpactEffect() const;
    void ApplyShake() const;
    void AmmoShellInstantiate() const;

    std::vector<Ref<SpriteRenderer>> fireLights; // on the hero
    float shootSoundTimer = 0;

private:
    void PreparePools();

    // The steps of a frame.
    float Rate() const; // how much faster than its own it works now
    void Fire();
    bool ContinueSeries();
    void Rest();

    // The steps of a shot.
    const Ref<Ammo>& Loaded() const { return alternativeShoot ? alternativeChargedAmmo : ammo; }
    float Arc() const;
    void PlaceBullets();
    void CreateFan(AngleRange range, int slowest, int fastest, bool ignoreGravity);
    Vec2 CalculateSingleBulletVelocity(Vec2 direction, float speed) const;
    Body& CreateBulletInstance(Rotation rotation, Vec2 velocity, Vec2 position);
    void Arm(Ammo& shot) const;
    void FixShootingIntoWall() const;
    void SpareWallBehind() const;
    void HitAt(const Ref<Collider>& thing, Vec2 place) const;
    void ShowFlash();
    void Rumble() const;

    // The steps of reloading.
    float ReloadSpeed() const;
    float FullReloadTime() const;
    void ShowReloading(float speed) const;

    float rateRamp_ = 0, widening_ = 0, autoFill_ = 0;
    bool hasBegunReload_ = false, showsReload_ = false;
};
