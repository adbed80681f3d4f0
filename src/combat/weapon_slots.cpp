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
constexpr int kFarHand = -14; // places in the order of drawing, from the near one

void DestroyTwins(const std::vector<Ref<Firearm>>& guns) {
    for (const Ref<Firearm>& gun : guns)
        if (gun && gun->handHolding == Firearm::kSecondOfPair) DestroyNow(Ref<SceneObject>(gun->Object()));
}
}

Ref<Firearm> GunInHand(const PlatformerCharacter2D& hero) {
    const Ref<PlayerWeaponController>& hands = hero.playerWeaponController;
    return hands && !hands->firearms.empty() ? hands->firearms[0] : nullptr;
}

Ref<Firearm> GunInChosenSlot(const PlatformerCharacter2D& hero) {
    const PlayerWeaponController& hands = *hero.playerWeaponController;
    const std::vector<Ref<Firearm>> guns = hands.GetFirearms();
    const auto chosen = std::ranges::find(guns, hands.chosenSlot, &Firearm::slot);
    return chosen == guns.end() ? GunInHand(hero) : *chosen;
}

Ref<DamageEnemyOnContact> BladeOf(const PlatformerCharacter2D& hero) {
    return hero.playerWeaponController ? hero.playerWeaponController->meleeWeaponCollider : nullptr;
}

void PlayerWeaponController::Initialize() {
    owner = GetComponent<PlatformerCharacter2D>();
    crosshair = owner->crosshair;
    if (owner->genderRootTransform) grenadeThrowPoint = owner->genderRootTransform->FindChild("Grenade_ThrowPoint");
    if (!startGrenadeSprite && changeableGrenades.size() > 2) startGrenadeSprite = changeableGrenades[2]->sprite;
    for (const Ref<Firearm>& gun : std::exchange(firearmsInBackpack, {}))
        if (gun) DestroyNow(Ref<SceneObject>(gun->Object()));
    teleportBlockshooting = -1;
}

void PlayerWeaponController::LevelStart() {
    if (!owner) Initialize();
    SetEnabled(World::IsInRoom());
    queuedMeleeAttack = false;
    for (const Ref<Firearm>& gun : GetFirearms()) gun->InstantReloadStart();
}

void PlayerWeaponController::AssignNewWeapon(Ref<Firearm> newWeapon, int slot) {
    if (!newWeapon) return LogError("newWeapon is null");
    if (!owner) Initialize();
    if (const Ref<PlayerActionPopup> hints = GetComponentInChildren<PlayerActionPopup>(kInactiveToo))
        hints->showingChangeWeaponTipTimer = 0; // each gun may be mentioned anew
    newWeapon->slot = chosenSlot = slot;
    newWeapon->worldPickUpIndex = World::FindInstance() ? World::FindInstance()->worldIndex : 0;
    const Ref<ItemInfo> info = newWeapon->GetComponent<ItemInfo>();
    hasChargingWeapon = info && std::ranges::count(kCharging, info->itemGroup) > 0;

    DestroyTwins(std::exchange(firearms, {}));
    for (auto* points : {&firePoints, &firePoints_02, &spreadPoints}) points->clear();
    lastFirearmShoot = 0;
    TakePose(newWeapon->handHolding);
    GiveSounds(*newWeapon);
    Mount(newWeapon);
    MountSight(newWeapon);
    if (newWeapon->handHolding == Firearm::kPair) AddTwin(newWeapon);

    for (const Ref<ArmRotation>& arm : GetComponentsInChildren<ArmRotation>(kInactiveToo))
        arm->firePoint = firePoints[0];
    if (crosshair) crosshair->firePoint = firePoints[0];
}

void PlayerWeaponController::TakePose(int handHolding) const {
    SetShown(owner->arm1UpperBodyGroup, handHolding == Firearm::kOneHand);
    SetShown(owner->doubleHandWeaponUpperBodyGroup, handHolding == Firearm::kTwoHands);
    const Ref<SceneObject> secondHand = owner->doubleWeaponUpperBodyGroup;
    SetShown(secondHand, handHolding == Firearm::kPair);
    owner->doubleWeaponRightHandAnimator =
        secondHand && secondHand->IsActiveSelf() ? secondHand->GetComponent<Animator>() : nullptr;
    for (const Ref<SceneObject>& weapon : owner->meleeWeaponsOnBack) SetShown(weapon, handHolding != Firearm::kOneHand);
    EndReloadPose();
    for (const Ref<AnimatedRotation>& arms : GetComponentsInChildren<AnimatedRotation>(kInactiveToo))
        arms->rotationStateName = kGrips[std::clamp(handHolding, 1, 3) - 1].pose;
}

void PlayerWeaponController::Mount(const Ref<Firearm>& gun) {
    const size_t grip = size_t(gun->handHolding - 1);
    SceneObject& object = gun->Object();
    gun->player = owner;
    owner->chosenFirearmParentTransform =
        owner->firearmParentTransforms.at(size_t(owner->GetMPAdjustedChosenGender())).list.at(grip);
    object.SetParent(owner->chosenFirearmParentTransform, false);
    object.SetLocalPosition(owner->defaultFirearmLocalPositions.at(grip));
    object.SetLocalScale({1, 1, 1});
    SetWeaponRotation(object, gun->handHolding);
    GameplayTools::SetChildrenLayers(object, object.layer);
    object.VisitBelow<SpriteRenderer>([](SpriteRenderer& picture) {
        SetLit(picture, GameOptions::dynamicLightsQualityValue == 1,
               PrefabReference::GetInstance()->SpritesDefaultWithLightingPlayersCopy);
    });

    firearms.push_back(gun);
    firePoints.push_back(object.FindChild("FirePoint"));
    firePoints_02.push_back(object.FindChild("FirePoint_02"));
    spreadPoints.push_back(object.FindChild("SpreadPoint"));
    if (!firePoints.back()) return Log("No FirePoint");
    if (!gun->GunGlow) gun->GunGlow = Instantiate(PrefabReference::GetInstance()->PlayerGunLight2D, firePoints.back());
}

void PlayerWeaponController::SetWeaponRotation(const Ref<SceneObject>& weaponTransform, int handHolding) {
    if (const size_t grip = size_t(handHolding - 1); grip < std::size(kGrips))
        weaponTransform->SetLocalRotation(Rotation(kGrips[grip].turn));
}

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

// Each of two heroes has a mark of its own.
void PlayerWeaponController::MountSight(const Ref<Firearm>& gun) const {
    const Ref<LaserSight> sight = gun->GetComponentInChildren<LaserSight>(kInactiveToo);
    if (laserSightEnd) laserSightEnd->SetActive(bool(sight));
    if (sight) sight->AssignPlayer(owner, gun);
}

void PlayerWeaponController::AddTwin(const Ref<Firearm>& gun) {
    const Ref<Firearm> twin = Instantiate(gun, gun->Object().Parent());
    twin->handHolding = Firearm::kSecondOfPair;
    twin->overchargingModifier = gun->overchargingModifier;
    twin->overchargingCritcal = gun->overchargingCritcal;
    twin->afterEffect = gun->afterEffect;
    twin->Object().VisitBelow<SpriteRenderer>([](SpriteRenderer& picture) { picture.order += kFarHand; });
    if (const Ref<LaserSight> sight = twin->GetComponentInChildren<LaserSight>(kInactiveToo))
        sight->Object().SetActive(false);
    Mount(twin);
}

void PlayerWeaponController::SwapWeapon() {
    if (const Ref<Firearm> next = firearmsInBackpack.empty() ? nullptr : firearmsInBackpack[0]) {
        DestroyTwins(firearmsInBackpack);
        firearmsInBackpack = std::exchange(firearms, {});
        std::erase(firearmsInBackpack, nullptr);
        for (const Ref<Firearm>& gun : firearmsInBackpack) {
            gun->Object().SetActive(false);
            gun->actualAccelerationTime = gun->accelerationTime;
            gun->isAccelerating = false;
        }
        AssignNewWeapon(next, next->slot);
        for (const Ref<Firearm>& gun : firearms) gun->Object().SetActive(true);
    }
    GetComponent<Inventory>()->RecalculateModifiers();
}

std::vector<Ref<Firearm>> PlayerWeaponController::GetFirearms() const {
    std::vector<Ref<Firearm>> guns;
    for (const auto* place : {&firearms, &firearmsInBackpack})
        if (!place->empty() && place->front()) guns.push_back(place->front());
    return guns;
}

Ref<Firearm> PlayerWeaponController::GetFirearm(int slot) const {
    Ref<Firearm> found;
    for (const Ref<Firearm>& gun : GetFirearms())
        if (gun->slot == slot) found = gun;
    return found;
}

void PlayerWeaponController::AssignNewGrenade(const Ref<Explosion>& newGrenade) {
    if (!newGrenade->playerGrenadeGraphic) return;
    for (const Ref<SpriteRenderer>& grenade : changeableGrenades) grenade->sprite = newGrenade->playerGrenadeGraphic;
}

void PlayerWeaponController::ResetGrenade() {
    if (!startGrenadeSprite) return;
    for (const Ref<SpriteRenderer>& grenade : changeableGrenades) grenade->sprite = startGrenadeSprite;
}
