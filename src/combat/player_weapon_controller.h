#pragma once
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class Ammo;
class Crosshair;
class DamageableObjectEnemy;
class DamageEnemyOnContact;
class Explosion;
class Firearm;
class PlatformerCharacter2D;
class SoundTrigger;
class SpriteRenderer;

// Controls one hero's guns and melee attack. It requests shots from the gun in hand while the player fires. Equipping
// guns is in weapon_slots.cpp, melee in melee_strike.cpp.
class PlayerWeaponController : public Component {
public:
    std::vector<Ref<Firearm>> firearms, firearmsInBackpack; // one gun each, or two for a dual-wielded pair
    int chosenSlot = 0;                                     // the slot of the gun in hand, 1 or 2
    int fromSaveChosenSlotNumber = 0;
    bool hasChargingWeapon = false;
    Ref<Crosshair> crosshair;
    Ref<SceneObject> cameraPoint; // 10 units toward the aim: the camera looks there
    // For each gun in hand: the muzzle, the centre of its aim, and the point that the next shot flies toward.
    std::vector<Ref<SceneObject>> firePoints, firePoints_02, spreadPoints;
    Ref<SceneObject> laserSightEnd;
    Ref<SceneObject> reloadBar_01, reloadBar_02;                      // the reload bar's frame and its fill
    std::vector<Asset<Sprite>> possibleLaserSights, possibleLaserEnd; // for solo play, player 1 and player 2
    Ref<SceneObject> grenadeThrowPoint;
    std::vector<Ref<SpriteRenderer>> changeableGrenades; // on the belt
    Ref<SoundTrigger> soundReload, soundEmptyClip;
    bool isInControl = true, isShooting = false;
    float timeSinceWasInCombat = 999, timeSinceWasShooting = 999;
    Ref<DamageEnemyOnContact> meleeWeaponCollider;
    Ref<SceneObject> meleeTrace; // the swing's trail, which pivots about the attack's origin
    bool isAttackingMelee = false, queuedMeleeAttack = false;
    float timeSinceLastMeleeAttack = 0;
    float maxTimeOfDifferentMeleeAnim = 0.5f; // seconds within which a second attack swings back
    Ref<DamageableObjectEnemy> closestEnemyForMeleeAttack;
    static constexpr Vec3 kNoMeleeTarget{-500, -500};
    Vec3 positionOfLastMeleeTarget = kNoMeleeTarget;
    bool blockshooting = false;       // set until the trigger is released
    float teleportBlockshooting = -1; // seconds
    bool tutorialBlockShooting = false;
    bool blockWhenDoubleHandedWeapon = false; // one gun of a pair is put away during a melee attack
    int rhythmBasedBeatFired = 0;
    float rhythmMissedBeatPenalty = 0;                           // seconds
    std::vector<Ref<Ammo>> ammoPrefabsList;                      // plain, ricocheting, piercing
    std::vector<Color> ammoModifierColors, ammoModifier2DColors; // without an element, ice, fire, poison
    FIELDS(cameraPoint, reloadBar_01, reloadBar_02, laserSightEnd, possibleLaserSights, possibleLaserEnd,
           changeableGrenades, soundReload, soundEmptyClip, ammoPrefabsList, ammoModifierColors, ammoModifier2DColors)
    NEEDS("parameters: Melee? MeleeAnim? MeleeType? MeleeSpeedModifier? HandHoldingWeapon? Shooting?")

    // Then his arms are raised, so that he can fire at once.
    bool wasInCombatRecently() const { return timeSinceWasInCombat <= 1; }
    // Returns the seconds of rest after the first one.
    float timeSinceWasShootingRecently() const { return timeSinceWasShooting - 1; }
    void Initialize(); // call again when the hero's figure changes
    void LevelStart(); // disables the component outside rooms

    // Puts `newWeapon` into the hand. The caller disposes of the previous gun, as the hero's ChangeWeaponTo does.
    void AssignNewWeapon(Ref<Firearm> newWeapon, int slot);
    static void SetWeaponRotation(const Ref<SceneObject>& weaponTransform, int handHolding);
    void SwapWeapon();                             // with the one in the backpack, if there is one
    std::vector<Ref<Firearm>> GetFirearms() const; // without the second gun of a pair
    Ref<Firearm> GetFirearm(int slot) const;
    void AssignNewGrenade(const Ref<Explosion>& newGrenade); // shows that grenade's sprite
    void ResetGrenade();

    Vec2 AimThrow(); // returns the direction of whatever leaves the hand; a friend's device says where he throws
    void Shoot();    // asks the guns in hand for a shot
    void FollowAim(Firearm& gun) const; // points a running burst along the current aim
    void EndReloadPose() const;
    void PlayReloadSound() const;
    void zeroSpread();
    void fullAmmo();
    bool IsOnFreshBeat() const; // rhythm mode: true on a beat not yet used for an attack

    void MeleeAttack();                    // does nothing during an attack
    void FindClosestEnemyForMeleeAttack(); // also aims at that enemy
    Routine MiniPause(float time);         // freezes the game for `time` real seconds

    void Update() override;
    void LateUpdate() override;
    void Disabled() override;

private:
    // The steps of taking a gun, and of putting it away.
    void EmptyBackpack();
    void EmptyHands();
    void TakeInHands(const Ref<Firearm>& gun);
    void TakePose(int handHolding) const;
    void ShowArmsFor(int handHolding) const;
    void Mount(const Ref<Firearm>& gun);
    void HangInHand(Firearm& gun) const;
    void MountSight(const Ref<Firearm>& gun) const;
    void GiveSounds(Firearm& gun) const;
    void AddTwin(const Ref<Firearm>& gun);
    void AimFrom(const Ref<SceneObject>& muzzle) const;
    void TakeFromBackpack();
    void PutGunsAway();

    // The steps of a frame.
    void LookAhead();
    void FightAsWanted();
    bool ReadWishToFire();
    bool ReadAndRecordTrigger();
    bool FiresByItself() const;
    bool HoldsTrigger() const;
    void UseGun(Firearm& gun, bool wantsToFire);
    void RestHands();
    void UpdateBlocks(bool wantsToFire);
    void FireOrRest(Firearm& gun, bool wantsToFire);
    void FireOrRaiseArms(Firearm& gun);
    void RememberTrigger(bool wantsToFire);
    bool IsAimingWithStick() const;
    void ContinueReload(Firearm& gun);
    void ShowReload(float progress) const;
    bool MayFire(const Firearm& gun) const;
    void RaiseArms();
    void TurnArms(int steps) const;
    void PullTrigger(Firearm& gun);
    void ShootOnBeat(Firearm& gun);
    void UseUpBeat();
    bool IsNewShot() const;
    void SpinUpAndShoot(Firearm& gun);
    void ShootWhenReady(Firearm& gun);
    enum class Charge { Partial, Full };
    void ShootCharge(Firearm& gun, Charge charge);
    void WaitForNextPress();
    void RequestShots();
    void ShootInTurn();
    void AimAndRequestShot(size_t index);
    void RestOrShootCharge(Firearm& gun);
    void RestGuns();
    void StopRoar(Firearm& gun) const;
    void SlowDown(Firearm& gun);
    void ReloadIfWanted(Firearm& gun);
    bool ReadAndRecordReload();
    void UpdateSpread();
    void AskForKnockback() const;
    void ReactToShots();
    void CountTimeOfPeace(bool isFighting);
    void ShowClip();
    void ShowReloadBars(bool areShown) const;

    // The steps of a strike.
    using Enemies = std::vector<Ref<DamageableObjectEnemy>>;
    void StrikeIfWanted();
    void StrikeOnBeat();
    void StrikeOnPress();
    void FollowAimWhenTurning();
    void TurnAndStrike();
    bool ReadAndRecordMelee();
    bool IsPlayerAiming() const; // with the mouse or a stick
    bool IsPadAtRest() const;
    void ShowStrike();
    void SwingArm() const;
    int HandsInUse() const;
    void PutSecondGunAway();
    Ref<DamageableObjectEnemy> ChooseTarget() const;
    Enemies EnemiesAround() const;
    Enemies ChooseTargets(const Enemies& candidates, bool includesBehind) const;
    Enemies InFront(Enemies enemies) const;
    bool IsEnemyInFrontOfPlayer(const Ref<DamageableObjectEnemy>& enemy) const;
    Ref<DamageableObjectEnemy> ChooseClosestEnemyInFront(const Enemies& allAround, const Enemies& targets) const;
    Ref<DamageableObjectEnemy> GetClosestEnemy(const Enemies& enemies) const;
    float Facing() const;
    void TurnTo(const Ref<DamageableObjectEnemy>& enemy);
    void AimStrikeAt(const DamageableObjectEnemy& enemy);
    void AimStrike(Vec2 way);
    void MeleeTraceAndColliderRotation();
    void PointPartOfStrike(SceneObject& part, Vec2 size) const;
    void PointStrikeByAim();
    void FinishMeleeAttack();
    void ContinueStrike();
    void ReturnToPair();

    Vec2 meleeTraceScale{1, 1};
    float initialMeleeScale = 1, strikeDegreesUp = 0; // the attack's side, and its angle
    bool isWindingUp = false;

    Ref<PlatformerCharacter2D> owner;
    Asset<Sprite> startGrenadeSprite;
    size_t lastFirearmShoot = 0; // which gun of a pair fired last
    // In the last frame: the hero wanted to fire, and the player held the trigger for it.
    bool wasShootInput = false, wasJustFireInput = false;
    bool blockAutoFireUntilReleased = false;
    bool isClickWaiting = false; // it has only raised the arms, and fires in the next frame
};

// These return an empty reference when the hero has none.
Ref<Firearm> GunInHand(const PlatformerCharacter2D& hero);
Ref<Firearm> GunInChosenSlot(const PlatformerCharacter2D& hero);      // the one that an offered gun would replace
Ref<DamageEnemyOnContact> BladeOf(const PlatformerCharacter2D& hero); // the hit box of the hero's melee attack
