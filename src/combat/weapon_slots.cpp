// A hero's weapon slots, and how guns are put into the hands.
#include "combat/beams/laser_sight.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/explosion.h"
#include "common/layers.h"
#include "common/parts/lifetimes.h"
#include "common/prefab_reference.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/render/light2d.h"
#include "engine/render/sprite_renderer.h"
#include "hero/crosshair.h"
#include "hero/figure/animated_rotation.h"
#include "hero/figure/arm_rotation.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "npcs/item_info.h"
#include "presentation/lights/lit_sprites.h"
#include "ui/popups/action_popups.h"
#include "world/world.h"

namespace {
using enum ItemGroup;

struct Grip {
    float turn;       // degrees of the gun in the place where it hangs
    const char* pose; // the state in which the figure aims it
};
constexpr Grip kGrips[] = {
    {55, "Player06_ArmRotation"}, {0, "TwoHanded_ArmRotation"}, {55, "Pair_ArmRotation"}, {2.265f, ""}};
constexpr ItemGroup kCharging[] = {Firearm_Miniguns,    Firearm_Lasers,       Firearm_Railguns,  Firearm_StormGuns,
                                   Firearm_TeslaLasers, Firearm_ProtonLasers, Firearm_ChargeGuns};
constexpr int kFarHand = -14;      // places in the order of drawing, from the near one
constexpr size_t kBeltGrenade = 2; // of one of the figures

// The second gun of a pair is made when the pair is taken in the hands, and goes with it.
void DestroyTwins(const std::vector<Ref<Firearm>>& guns) {
    for (const Ref<Firearm>& gun : guns) {
        const bool isTwin = gun && gun->handHolding == Firearm::kSecondOfPair;
        if (isTwin) DestroyNow(Ref<SceneObject>(gun->Object()));
    }
}

bool IsCharging(const Firearm& gun) {
    const Ref<ItemInfo> info = gun.GetComponent<ItemInfo>();
    return info && std::ranges::count(kCharging, info->itemGroup) > 0;
}

void LightLikeHero(const SceneObject& gun) {
    const bool isLit = GameOptions::dynamicLightsQualityValue == 1;
    const Asset<Material> litMaterial = PrefabReference::GetInstance()->SpritesDefaultWithLightingPlayersCopy;
    gun.VisitBelow<SpriteRenderer>([&](SpriteRenderer& picture) { SetLit(picture, isLit, litMaterial); });
}
}

Ref<Firearm> GunInHand(const PlatformerCharacter2D& hero) {
    const Ref<PlayerWeaponController>& hands = hero.playerWeaponController;
    return hands && !hands->firearms.empty() ? hands->firearms[0] : nullptr;
}

// Returns the gun that an offered one would replace: that in the chosen slot, or else the one in hand.
Ref<Firearm> GunInChosenSlot(const PlatformerCharacter2D& hero) {
    const PlayerWeaponController& hands = *hero.playerWeaponController;
    const std::vector<Ref<Firearm>> guns = hands.GetFirearms();
    const auto chosen = std::ranges::find(guns, hands.chosenSlot, &Firearm::slot);
    return chosen == guns.end() ? GunInHand(hero) : *chosen;
}

Ref<DamageEnemyOnContact> BladeOf(const PlatformerCharacter2D& hero) {
    return hero.playerWeaponController ? hero.playerWeaponController->meleeWeaponCollider : nullptr;
}

// Called when the hero gets his first gear, or when his hands are needed before. Finds the parts of his figure.
void PlayerWeaponController::Initialize() {
    owner = GetComponent<PlatformerCharacter2D>();
    crosshair = owner->crosshair;
    if (owner->genderRootTransform) grenadeThrowPoint = owner->genderRootTransform->FindChild("Grenade_ThrowPoint");
    const bool hasGrenades = changeableGrenades.size() > kBeltGrenade;
    if (!startGrenadeSprite && hasGrenades) startGrenadeSprite = changeableGrenades[kBeltGrenade]->sprite;
    EmptyBackpack();            // he begins with one gun
    teleportBlockshooting = -1; // seconds: he may fire at once
}

void PlayerWeaponController::EmptyBackpack() {
    const std::vector<Ref<Firearm>> oldGuns = firearmsInBackpack;
    firearmsInBackpack.clear();
    for (const Ref<Firearm>& gun : oldGuns)
        if (gun) DestroyNow(Ref<SceneObject>(gun->Object()));
}

// The hero comes into a room with full clips, and fights nowhere else.
void PlayerWeaponController::LevelStart() {
    if (!owner) Initialize();
    SetEnabled(World::IsInRoom());
    queuedMeleeAttack = false;
    for (const Ref<Firearm>& gun : GetFirearms()) gun->InstantReloadStart();
}

// Puts a gun into the hero's hands. Whoever calls this puts the one that was there away, or destroys it.
void PlayerWeaponController::AssignNewWeapon(Ref<Firearm> newWeapon, int slot) {
    if (!newWeapon) return LogError("newWeapon is null");
    if (!owner) Initialize();
    chosenSlot = slot;
    newWeapon->slot = slot;
    newWeapon->worldPickUpIndex = World::FindInstance() ? World::FindInstance()->worldIndex : 0;
    EmptyHands();
    TakeInHands(newWeapon);
    if (const Ref<PlayerActionPopup> hints = GetComponentInChildren<PlayerActionPopup>(kInactiveToo))
        hints->showingChangeWeaponTipTimer = 0; // each gun may be mentioned anew
}

// The hero's hands must be empty. For a pair he gets a copy of the gun in his other hand.
void PlayerWeaponController::TakeInHands(const Ref<Firearm>& gun) {
    hasChargingWeapon = IsCharging(*gun);
    TakePose(gun->handHolding);
    GiveSounds(*gun);
    Mount(gun);
    MountSight(gun);
    if (gun->handHolding == Firearm::kPair) AddTwin(gun); // with all that the gun has got by now
    AimFrom(firePoints[0]);
}

// Arms and crosshair aim from the muzzle of the gun in hand.
void PlayerWeaponController::AimFrom(const Ref<SceneObject>& muzzle) const {
    for (const Ref<ArmRotation>& arm : GetComponentsInChildren<ArmRotation>(kInactiveToo)) arm->firePoint = muzzle;
    if (crosshair) crosshair->firePoint = muzzle;
}

// Forgets the gun in hand. It stays with whoever called, but the copy in the other hand goes.
void PlayerWeaponController::EmptyHands() {
    const std::vector<Ref<Firearm>> oldGuns = firearms;
    firearms.clear();
    DestroyTwins(oldGuns);
    firePoints.clear();
    firePoints_02.clear();
    spreadPoints.clear();
    lastFirearmShoot = 0;
}

// Lets the hero's figure hold and aim such a gun.
void PlayerWeaponController::TakePose(int handHolding) const {
    ShowArmsFor(handHolding);
    EndReloadPose(); // of the gun before, with all arms that are there now
    const char* pose = kGrips[std::clamp<int>(handHolding, Firearm::kOneHand, Firearm::kPair) - Firearm::kOneHand].pose;
    for (const Ref<AnimatedRotation>& arms : GetComponentsInChildren<AnimatedRotation>(kInactiveToo))
        arms->rotationStateName = pose;
}

// The hero's figure has other arms for a gun in one hand, in both hands, and for a pair.
void PlayerWeaponController::ShowArmsFor(int handHolding) const {
    const bool holdsInOneHand = handHolding == Firearm::kOneHand;
    const bool holdsPair = handHolding == Firearm::kPair;
    const Ref<SceneObject>& armsForPair = owner->doubleWeaponUpperBodyGroup;
    SetShown(owner->arm1UpperBodyGroup, holdsInOneHand);
    SetShown(owner->doubleHandWeaponUpperBodyGroup, handHolding == Firearm::kTwoHands);
    SetShown(armsForPair, holdsPair);
    owner->doubleWeaponRightHandAnimator = holdsPair && armsForPair ? armsForPair->GetComponent<Animator>() : nullptr;
    // Only a free hand can hold his blade. Else he carries it on his back.
    for (const Ref<SceneObject>& blade : owner->meleeWeaponsOnBack) SetShown(blade, !holdsInOneHand);
}

// Hangs a gun into its hand, and lists it. In the lists of its points it has the same index.
void PlayerWeaponController::Mount(const Ref<Firearm>& gun) {
    gun->player = owner;
    HangInHand(*gun);
    SceneObject& object = gun->Object();
    GameplayTools::SetChildrenLayers(object, object.layer);
    LightLikeHero(object);

    firearms.push_back(gun);
    firePoints.push_back(object.FindChild("FirePoint"));       // the muzzle
    firePoints_02.push_back(object.FindChild("FirePoint_02")); // straight ahead of it
    spreadPoints.push_back(object.FindChild("SpreadPoint"));   // where the next shot goes
    if (!firePoints.back()) return Log("No FirePoint");
    if (!gun->GunGlow) gun->GunGlow = Instantiate(PrefabReference::GetInstance()->PlayerGunLight2D, firePoints.back());
}

// Where a gun hangs depends on the hero's figure and on the hands that hold it.
void PlayerWeaponController::HangInHand(Firearm& gun) const {
    const size_t grip = size_t(gun.handHolding - Firearm::kOneHand);  // from 0, as in the hero's lists
    const size_t figure = size_t(owner->GetMPAdjustedChosenGender()); // 0 for the man, 1 for the woman
    owner->chosenFirearmParentTransform = owner->firearmParentTransforms.at(figure).list.at(grip);
    SceneObject& object = gun.Object();
    object.SetParent(owner->chosenFirearmParentTransform, /*keepWorldPlacement=*/false);
    object.SetLocalPosition(owner->defaultFirearmLocalPositions.at(grip));
    object.SetLocalScale({1, 1, 1});
    SetWeaponRotation(object, gun.handHolding);
}

// Turns a gun as it lies in the hand. `handHolding` is one of Firearm::Holding; with any other number nothing happens.
void PlayerWeaponController::SetWeaponRotation(const Ref<SceneObject>& weaponTransform, int handHolding) {
    const bool hasGrip = handHolding >= Firearm::kOneHand && handHolding <= Firearm::kSecondOfPair;
    if (!hasGrip) return;
    const Grip& grip = kGrips[handHolding - Firearm::kOneHand];
    weaponTransform->SetLocalRotation(Rotation(grip.turn));
}

// Guns of a kind share their sounds, but a gun may keep a shot of its own.
void PlayerWeaponController::GiveSounds(Firearm& gun) const {
    if (!gun.soundReload) gun.soundReload = soundReload;
    const Ref<PrefabReference> registry = PrefabReference::GetInstance();
    if (!registry) return;
    for (const PrefabReference::WeaponSounds& sounds : registry->weaponSoundList) {
        if (sounds.weaponType != gun.weaponType) continue;
        if (sounds.reloadSoundTrigger) gun.soundReload = sounds.reloadSoundTrigger;
        if (sounds.shotSoundTrigger && !gun.keepOriginalShootSound) gun.shootSound = sounds.shotSoundTrigger;
    }
}

// Some guns have a laser sight. Its line and the dot at its end take the hero's colour.
void PlayerWeaponController::MountSight(const Ref<Firearm>& gun) const {
    const Ref<LaserSight> sight = gun->GetComponentInChildren<LaserSight>(kInactiveToo);
    if (laserSightEnd) laserSightEnd->SetActive(bool(sight));
    if (sight) sight->AssignPlayer(owner, gun);
}

// A pair is one gun in the inventory; the other hand holds a copy of it. This makes that copy.
void PlayerWeaponController::AddTwin(const Ref<Firearm>& gun) {
    const Ref<Firearm> twin = Instantiate(gun, gun->Object().Parent());
    twin->handHolding = Firearm::kSecondOfPair;
    // A copy begins without what a super power has given the gun.
    twin->overchargingModifier = gun->overchargingModifier;
    twin->overchargingCritcal = gun->overchargingCritcal;
    twin->afterEffect = gun->afterEffect;
    twin->Object().VisitBelow<SpriteRenderer>([](SpriteRenderer& picture) { picture.order += kFarHand; });
    const Ref<LaserSight> sight = twin->GetComponentInChildren<LaserSight>(kInactiveToo);
    if (sight) sight->Object().SetActive(false); // one is enough
    Mount(twin);
}

void PlayerWeaponController::SwapWeapon() {
    const bool hasGunInBackpack = !firearmsInBackpack.empty() && firearmsInBackpack[0];
    if (hasGunInBackpack) TakeFromBackpack();
    GetComponent<Inventory>()->RecalculateModifiers();
}

// Swaps the gun in hand for the one in the backpack. That may be a pair, whose copy is made anew in hand.
void PlayerWeaponController::TakeFromBackpack() {
    const Ref<Firearm> next = firearmsInBackpack[0];
    DestroyTwins(firearmsInBackpack);
    PutGunsAway(); // into the place of those in the backpack
    AssignNewWeapon(next, next->slot);
    for (const Ref<Firearm>& gun : firearms) gun->Object().SetActive(true);
}

// Puts what the hero has in his hands into the backpack. What was in there is forgotten.
void PlayerWeaponController::PutGunsAway() {
    firearmsInBackpack = firearms;
    firearms.clear();
    std::erase(firearmsInBackpack, nullptr);
    for (const Ref<Firearm>& gun : firearmsInBackpack) {
        gun->Object().SetActive(false);
        gun->actualAccelerationTime = gun->accelerationTime; // it has to spin up or charge anew
        gun->isAccelerating = false;
    }
}

// Returns the gun in hand first, and then the one in the backpack. A pair counts as one gun.
std::vector<Ref<Firearm>> PlayerWeaponController::GetFirearms() const {
    std::vector<Ref<Firearm>> guns;
    if (!firearms.empty() && firearms[0]) guns.push_back(firearms[0]);
    if (!firearmsInBackpack.empty() && firearmsInBackpack[0]) guns.push_back(firearmsInBackpack[0]);
    return guns;
}

Ref<Firearm> PlayerWeaponController::GetFirearm(int slot) const {
    Ref<Firearm> found;
    for (const Ref<Firearm>& gun : GetFirearms())
        if (gun->slot == slot) found = gun;
    return found;
}

// The grenades on the hero's belt look like those that he throws.
void PlayerWeaponController::AssignNewGrenade(const Ref<Explosion>& newGrenade) {
    if (!newGrenade->playerGrenadeGraphic) return;
    for (const Ref<SpriteRenderer>& grenade : changeableGrenades) grenade->sprite = newGrenade->playerGrenadeGraphic;
}

void PlayerWeaponController::ResetGrenade() {
    if (!startGrenadeSprite) return;
    for (const Ref<SpriteRenderer>& grenade : changeableGrenades) grenade->sprite = startGrenadeSprite;
}
