#pragma once
#include "common/types/powers.h"
#include "core/profile/skills.h"
#include "hero/figure/hero_looks.h"

class MeleeWeapon;
class SoundTrigger;
class SuperPower;
class SuperPowerShield;

struct TransformListWrapper {
    std::vector<Ref<SceneObject>> list;
    FIELDS(list)
};

// What a hero carries: guns, a melee weapon, grenades, super powers, teleports and ink. The Reset and Default functions
// equip the starting gear that the player has chosen.
class HeroLoadout : public HeroLooks {
public:
    // Guns. Each list begins with the one that everybody has.
    std::vector<Ref<SceneObject>> defaultFirearm, unlockedFirearms;
    // Where a gun is attached, indexed by how it is held. The first list has an entry for each of the two figures.
    std::vector<TransformListWrapper> firearmParentTransforms;
    std::vector<Vec3> defaultFirearmLocalPositions;
    Ref<SceneObject> chosenFirearmParentTransform;
    void WearChosenGear(); // all that follows on the loadout page
    void UnlockWeapons();  // makes the weapons unlocked in the profile selectable, grenades too
    void ResetDefaultWeapon();
    void ChangeWeaponTo(const Ref<SceneObject>& weapon); // destroys the gun in hand

    // The melee weapon.
    std::vector<Ref<SceneObject>> defaultMeleeWeapons;
    Ref<MeleeWeapon> meleeWeapon;
    bool tutorialBlockMelee = false;
    Ref<SoundEventEmitter> soundMeleeLight, soundMeleeMedium, soundMeleeHeavy, soundMeleeFryingPan,
        soundMeleeFryingPanImpact;
    void SetDefaultMeleeWeapon();
    void ChangeMeleeWeaponTo(const Ref<SceneObject>& weapon); // destroys the previous melee weapon

    // Grenades.
    std::vector<Ref<SceneObject>> defaultGrenades, unlockedGranades;
    Ref<SoundTrigger> soundGrenadeThrow, soundNewGrenade;
    void ResetGrenade();
    void ChangeGrenades(const Ref<SceneObject>& pattern);
    void StartWithGranades(); // fills the grenades to the maximum
    OPERATIONS(StartWithGranades)

    // Super powers.
    std::vector<Ref<SuperPower>> superPowers; // the chosen one, then the grenades
    Powers power = Powers::None, power2 = Powers::Granades;
    std::vector<Ref<SceneObject>> basicSuperPowersPrefabs; // indexed by Powers
    Ref<SuperPowerShield> superPowerShield;
    bool isBeingRestored = false; // from a record, until his next frame is over: powers take the counts that follow
    int onSaveAvailableUsages = 0, onSaveCharges = 0, onSaveGrenades = 0; // the powers' counts in a saved run
    bool onSaveSuperGrenade = false;
    Ref<SoundTrigger> soundNewCharge, soundCantUse;
    void ResetSuperPower();
    void SetSuperPowers();                 // both slots, from power and power2
    void SetSuperPower(Powers kind);       // replaces the chosen power
    void changeSuperPower(Powers& choice); // advances `choice` to the next selectable power

    // Ink, and teleports by map.
    int teleportUsagesCounter = 0;                         // left on this page
    bool hasBeenTargetOfCollecitbleAutoCollection = false; // the next automatic drop goes to the other hero
    Ref<SceneObject> teleportParticleSystem;
    void SetTeleportUsagesCounter();
    void ConsumeInk(int inkAmount, bool isGolden);
    void ResetRecentlyConsumedInk();
    static ProfileSkills::PlayerParameter&
    GetPlayerParameter(ProfileSkills::PlayerParameterType parameterType); // an upgrade

    // What is kept over a restart.
    bool saveItem = false, saveInventoryOnly = false;
    std::vector<Ref<InventoryItem>> savedInventoryItems;
    void RestoreSavedWeapon();
    void RestoreGrenades();

    FIELDS(defaultFirearm, defaultGrenades, soundMeleeLight, soundMeleeMedium, soundMeleeHeavy, soundMeleeFryingPan,
           soundMeleeFryingPanImpact, teleportParticleSystem, soundGrenadeThrow, soundNewCharge, soundNewGrenade,
           soundCantUse, unlockedFirearms, unlockedGranades, defaultMeleeWeapons, basicSuperPowersPrefabs,
           firearmParentTransforms, defaultFirearmLocalPositions, superPowerShield)

protected:
    void KeepWeapons(); // for RestoreSavedWeapon and RestoreGrenades
    void UpdateRecentlyConsumedInk();

private:
    // Steps of equipping.
    Ref<SceneObject> CreateChosenGun();
    Ref<SceneObject> ChosenOf(const std::vector<Ref<SceneObject>>& offered, ProfileLooks::PlayerCustomizableType slot);
    static int ScaledToBook(int damage);
    Ref<SceneObject> CreateChosenMeleeWeapon();
    void TakeMeleePartsOfFigure();
    const std::vector<Ref<SceneObject>>& OfferedGrenades() const;
    void UnlockGrenades();
    void AddPower(Powers kind);
    void AddGrenades();
    Ref<SuperPower> CreateSuperpower(Powers kind); // only the component, without its item

    Ref<SceneObject> defaultWeapon;      // the gun that this run began with
    Ref<SceneObject> defaultMeleeWeapon; // a template
    Ref<SceneObject> savedWeapon, savedGrenades;

    void ShowWaitingInk() const;
    void FadeInkNumber();
    int recentlyConsumedInk = 0;
    float timeSinceLastInkConsumed = 0;
    Ref<SceneObject> recentlyConsumedInkInfo;
    Ref<Animator> recentlyConsumedInkAnimator;
};
