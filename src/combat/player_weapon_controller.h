#pragma once
#include "engine/objects/component.h"

class Ammo;
class Animator;
class Crosshair;
class DamageableObjectEnemy;
class DamageEnemyOnContact;
class Firearm;
class PlatformerCharacter2D;
class SoundTrigger;

// What one hero shoots and strikes with. It asks the gun in hand for shots as long as the player wants them.
class PlayerWeaponController : public Component {
public:
    std::vector<Ref<Firearm>> firearms, firearmsInBackpack; // the first of each is the gun; a second its twin
    int chosenSlot = 0;                                     // 1 or 2: where the gun in hand belongs
    bool hasChargingWeapon = false;
    Ref<Crosshair> crosshair;
    Ref<SceneObject> cameraPoint; // 10 units toward the aim: the camera looks there
    // Of the guns in hand: where shots leave, the middle of what they are aimed at, and where the next one goes.
    std::vector<Ref<SceneObject>> firePoints, firePoints_02, spreadPoints;
    Ref<SoundTrigger> soundReload, soundEmptyClip;
    bool isInControl = true, isShooting = false;
    float timeSinceWasInCombat = 999, timeSinceWasShooting = 999;
    Ref<DamageEnemyOnContact> meleeWeaponCollider;
    bool isAttackingMelee = false;
    float timeSinceLastMeleeAttack = 0;
    bool blockshooting = false;       // until the trigger is let go
    float teleportBlockshooting = -1; // seconds
    bool tutorialBlockShooting = false;
    std::vector<Ref<Ammo>> ammoPrefabsList;                      // plain, ricocheting, piercing
    std::vector<Color> ammoModifierColors, ammoModifier2DColors; // without an element, ice, fire, poison
    FIELDS(cameraPoint, firePoints, soundReload, soundEmptyClip, ammoPrefabsList, ammoModifierColors,
           ammoModifier2DColors)

    bool wasInCombatRecently() const { return timeSinceWasInCombat <= 1; }
    void LevelStart();                                             // off outside of rooms
    void SwapWeapon();                                             // with the one in the backpack, if there is one
    void AssignNewWeapon(const Ref<Firearm>& newWeapon, int slot); // into the hand
    void Shoot();                                                  // asks the guns in hand for a shot
    void zeroSpread();
    void fullAmmo();
    void ResetGrenade() {}

    void Update() override;
    void LateUpdate() override;

private:
    // The steps of a frame.
    void LookAhead();
    void ContinueReload(Firearm& gun);
    bool WantsToFire() const;
    bool MayFire() const;
    void PullTrigger(Firearm& gun);
    void SpinUpAndShoot(Firearm& gun);
    void LetGo(Firearm& gun);
    void SlowDown(Firearm& gun);
    void ReadReload(Firearm& gun);
    void UpdateSpread();
    void ShowClip();

    Ref<PlatformerCharacter2D> hero_;
};
