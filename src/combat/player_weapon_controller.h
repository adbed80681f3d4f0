#pragma once
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class Ammo;
class Animator;
class Crosshair;
class DamageableObjectEnemy;
class DamageEnemyOnContact;
class Explosion;
class Firearm;
class PlatformerCharacter2D;
class SoundTrigger;
class SpriteRenderer;

// What one hero shoots and strikes with. It asks the gun in hand for shots as long as the player wants them. How guns
// get into the hands stands in weapon_slots.cpp, the strike in melee_strike.cpp.
class PlayerWeaponController : public Component {
public:
    std::vector<Ref<Firearm>> firearms, firearmsInBackpack; // the first of each is the gun; a second its twin
    int chosenSlot = 0;                                     // 1 or 2: where the gun in hand belongs
    int fromSaveChosenSlotNumber = 0;
    bool hasChargingWeapon = false;
    Ref<Crosshair> crosshair;
    Ref<SceneObject> cameraPoint; // 10 units toward the aim: the camera looks there
    // Of the guns in hand: where shots leave, the middle of what they are aimed at, and where the next one goes.
    std::vector<Ref<SceneObject>> firePoints, firePoints_02, spreadPoints;
    Ref<SceneObject> laserSightEnd;
    Ref<SceneObject> reloadBar_01, reloadBar_02;                      // a frame, and in it what is left of a reload
    std::vector<Asset<Sprite>> possibleLaserSights, possibleLaserEnd; // alone, and as the first and second of two
    Ref<SceneObject> grenadeThrowPoint;
    std::vector<Ref<SpriteRenderer>> changeableGrenades; // on the belt
    Ref<SoundTrigger> soundReload, soundEmptyClip;
    bool isInControl = true, isShooting = false;
    float timeSinceWasInCombat = 999, timeSinceWasShooting = 999;
    Ref<DamageEnemyOnContact> meleeWeaponCollider;
    Ref<SceneObject> meleeTrace; // the stroke; it turns about where a strike is aimed from
    bool isAttackingMelee = false, queuedMeleeAttack = false;
    float timeSinceLastMeleeAttack = 0;
    float maxTimeOfDifferentMeleeAnim = 0.5f; // seconds: a strike that follows so soon swings back the other way
    Ref<DamageableObjectEnemy> closestEnemyForMeleeAttack;
    static constexpr Vec3 kNoMeleeTarget{-500, -500};
    Vec3 positionOfLastMeleeTarget = kNoMeleeTarget;
    bool blockshooting = false;       // until the trigger is let go
    float teleportBlockshooting = -1; // seconds
    bool tutorialBlockShooting = false;
    bool blockWhenDoubleHandedWeapon = false; // one of a pair is put away for a blow
    int rhythmBasedBeatFired = 0;
    float rhythmMissedBeatPenalty = 0;                           // seconds
    std::vector<Ref<Ammo>> ammoPrefabsList;                      // plain, ricocheting, piercing
    std::vector<Color> ammoModifierColors, ammoModifier2DColors; // without an element, ice, fire, poison
    FIELDS(cameraPoint, reloadBar_01, reloadBar_02, laserSightEnd, possibleLaserSights, possibleLaserEnd,
           changeableGrenades, soundReload, soundEmptyClip, ammoPrefabsList, ammoModifierColors, ammoModifier2DColors)

    bool wasInCombatRecently() const { return timeSinceWasInCombat <= 1; }
    float timeSinceWasShootingRecently() const { return timeSinceWasShooting - 1; }
    void Initialize(); // again when the hero has another figure
    void LevelStart(); // off outside of rooms

    // Into the hand. Whoever calls it sees to the gun that was there: the hero's ChangeWeaponTo does.
    void AssignNewWeapon(Ref<Firearm> newWeapon, int slot);
    static void SetWeaponRotation(const Ref<SceneObject>& weaponTransform, int handHolding);
    void SwapWeapon();                             // with the one in the backpack, if there is one
    std::vector<Ref<Firearm>> GetFirearms() const; // without twins
    Ref<Firearm> GetFirearm(int slot) const;
    void AssignNewGrenade(const Ref<Explosion>& newGrenade); // its picture
    void ResetGrenade();

    void Shoot();                       // asks the guns in hand for a shot
    void FollowAim(Firearm& gun) const; // a series goes where the gun points now
    void EndReloadPose() const;
    void PlayReloadSound() const;
    void zeroSpread();
    void fullAmmo();
    bool IsOnFreshBeat() const; // rhythm mode: on a beat that has had no shot or blow yet

    void MeleeAttack();                    // nothing while one is under way
    void FindClosestEnemyForMeleeAttack(); // and aims at it
    Routine MiniPause(float time);         // the game stands still for so many real seconds

    void Update() override;
    void LateUpdate() override;
    void Disabled() override;

private:
    // The steps of mounting a gun.
    void TakePose(int handHolding) const;
    void Mount(const Ref<Firearm>& gun);
    void MountSight(const Ref<Firearm>& gun) const;
    void GiveSounds(Firearm& gun) const;
    void AddTwin(const Ref<Firearm>& gun);

    // The steps of a frame.
    void LookAhead();
    void ContinueReload(Firearm& gun);
    bool WantsToFire() const;
    bool IsFreshPress() const;
    bool MayFire(const Firearm& gun) const;
    void RaiseArms();
    void ShootOnBeat(Firearm& gun);
    void SpinUpAndShoot(Firearm& gun);
    void ShootInTurn();
    void Aim(size_t index);
    void LetGo(Firearm& gun);
    void SlowDown(Firearm& gun);
    void ReadReload(Firearm& gun);
    void UpdateSpread();
    void PushHeroBack() const;
    void CountPeace(bool isFighting);
    void ShowClip();
    void ShowReloadBars(bool areShown) const;

    // The steps of a strike.
    using Enemies = std::vector<Ref<DamageableObjectEnemy>>;
    void ReadMelee();
    bool IsEnemyInFrontOfPlayer(const Ref<DamageableObjectEnemy>& damageableObjectEnemy) const;
    Ref<DamageableObjectEnemy> ChooseClosestEnemyInFront(const Enemies& enemiesInFront,
                                                         Enemies actualEnemiesInFrontList) const;
    Ref<DamageableObjectEnemy> GetClosestEnemy(const Enemies& enemiesInFront) const;
    float Facing() const;
    void AimStrike(Vec2 way);
    void MeleeTraceAndColliderRotation();
    void FinishMeleeAttack();

    Vec2 meleeTraceScale{1, 1};
    float initialMeleeScale = 1, strikeRise_ = 0; // to which side the strike goes, and how many degrees up
    bool isWindingUp_ = false;

    Ref<PlatformerCharacter2D> hero_;
    Asset<Sprite> startGrenadeSprite_;
    size_t lastFirearmShoot_ = 0; // of a pair
    bool wasShootInput_ = false, wasJustFireInput_ = false, blockAutoFireUntilReleased_ = false;
};

// A hero may have neither.
Ref<Firearm> GunInHand(const PlatformerCharacter2D& hero);
Ref<DamageEnemyOnContact> BladeOf(const PlatformerCharacter2D& hero); // it says how a strike looks and pushes
