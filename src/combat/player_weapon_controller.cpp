#include "combat/player_weapon_controller.h"

#include "combat/firearm.h"
#include "common/prefab_reference.h"
#include "core/game_options.h"
#include "engine/animation/animator.h"
#include "engine/input/input.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"
#include "hero/arm_rotation.h"
#include "hero/crosshair.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "presentation/sound_trigger.h"
#include "ui/action_popups.h"
#include "world/world.h"

namespace {
constexpr float kCameraAhead = 10;

void ShowAccelerating(Firearm& gun, bool isAccelerating) {
    gun.isAccelerating = isAccelerating;
    const Ref<ParticleSystem>& glow = gun.acceleratingParticleSystem;
    if (!glow || glow->IsPlaying() == isAccelerating) return;
    if (isAccelerating) {
        glow->Play();
    } else {
        glow->Stop();
        glow->Clear();
    }
}

// Where the other one was.
void PutIntoHand(SceneObject& gun, const SceneObject& before) {
    gun.SetParent(before.Parent(), false);
    gun.SetLocalPosition(before.LocalPosition());
    gun.SetLocalRotation(before.LocalRotation());
    gun.SetLocalScale({1, 1, 1});
}
}

void PlayerWeaponController::LevelStart() {
    hero_ = GetComponent<PlatformerCharacter2D>();
    SetEnabled(World::IsInRoom());
    for (const Ref<Firearm>& gun : firearms) gun->InstantReloadStart();
}

void PlayerWeaponController::SwapWeapon() {
    if (firearmsInBackpack.empty()) return;
    for (const Ref<Firearm>& gun : firearms) gun->Object().SetActive(false);
    const Ref<Firearm> next = firearmsInBackpack[0];
    firearmsInBackpack = firearms;
    AssignNewWeapon(next, next->slot);
    next->Object().SetActive(true);
    hero_->inventory->RecalculateModifiers();
}

void PlayerWeaponController::AssignNewWeapon(const Ref<Firearm>& newWeapon, int slot) {
    hero_ = GetComponent<PlatformerCharacter2D>();
    if (const Ref<PlayerActionPopup> hints = GetComponentInChildren<PlayerActionPopup>(true))
        hints->showingChangeWeaponTipTimer = 0; // each gun may be mentioned anew
    newWeapon->slot = chosenSlot = slot;
    newWeapon->player = hero_;
    if (!firearms.empty() && firearms[0] && !(firearms[0] == newWeapon))
        PutIntoHand(newWeapon->Object(), firearms[0]->Object());
    firearms = {newWeapon};
    for (auto [points, name] : {std::pair{&firePoints, "FirePoint"}, std::pair{&firePoints_02, "FirePoint_02"},
                                std::pair{&spreadPoints, "SpreadPoint"}}) {
        points->clear();
        if (const Ref<SceneObject> point = newWeapon->Object().FindChild(name)) points->push_back(point);
    }
    if (!newWeapon->soundReload) newWeapon->soundReload = soundReload;
    if (const Ref<PrefabReference> registry = PrefabReference::GetInstance())
        for (const PrefabReference::WeaponSounds& sounds : registry->weaponSoundList) {
            if (sounds.weaponType != newWeapon->weaponType) continue;
            if (sounds.reloadSoundTrigger) newWeapon->soundReload = sounds.reloadSoundTrigger;
            if (sounds.shotSoundTrigger && !newWeapon->keepOriginalShootSound)
                newWeapon->shootSound = sounds.shotSoundTrigger;
        }
}

void PlayerWeaponController::zeroSpread() {
    for (const Ref<Firearm>& gun : firearms) gun->actualSpread = 0;
}

void PlayerWeaponController::fullAmmo() {
    if (firearms.empty()) return;
    firearms[0]->isReloading = false;
    firearms[0]->actualClipSize = firearms[0]->gunClipSize;
    ShowClip();
}

void PlayerWeaponController::ShowClip() {
    if (!crosshair || !hero_ || firearms.empty()) return;
    const Firearm& gun = *firearms[0];
    const int size = gun.GetFinalClipSize(hero_);
    crosshair->UpdateAmmoBar(size > 0 ? gun.actualClipSize : 1, std::max(1, size), gun.isReloading);
}

void PlayerWeaponController::Update() {
    if (!hero_) hero_ = GetComponent<PlatformerCharacter2D>();
    crosshair = hero_->crosshair;
    LookAhead();
    timeSinceLastMeleeAttack += Time::Delta();
    const bool wantsToFire = WantsToFire();
    if (firearms.empty()) {
        timeSinceWasInCombat = hero_->isInControl && wantsToFire ? 0 : timeSinceWasInCombat + Time::Delta();
        timeSinceWasShooting += Time::Delta();
        return;
    }
    ShowClip();
    if (!hero_->isInControl) {
        isShooting = false;
        timeSinceWasInCombat += Time::Delta();
        timeSinceWasShooting += Time::Delta();
        return;
    }
    Firearm& gun = *firearms[0];
    if (crosshair) crosshair->reloadingGraphic(gun.isReloading);
    if (gun.isReloading) ContinueReload(gun);
    if (hero_->headAnimator && !isAttackingMelee) hero_->headAnimator->SetBool("Shooting", false);
    if (teleportBlockshooting > 0) teleportBlockshooting -= Time::Delta();
    if (wantsToFire && MayFire())
        PullTrigger(gun);
    else
        LetGo(gun);
    if (!wantsToFire) {
        blockshooting = false;
        teleportBlockshooting = -1;
    }
    ReadReload(gun);
    UpdateSpread();
    const bool isAimingByStick = hero_->usesPad && crosshair && !(crosshair->rawAimInput == Vec2());
    if (isShooting || gun.isReloading || isAimingByStick) {
        timeSinceWasInCombat = timeSinceWasShooting = 0;
    } else {
        timeSinceWasInCombat += Time::Delta();
        timeSinceWasShooting += Time::Delta();
    }
}

void PlayerWeaponController::LookAhead() {
    if (!crosshair || !cameraPoint) return;
    const Vec2 way = crosshair->Position() - hero_->playerCenter->Position();
    cameraPoint->SetLocalPosition(way.Unit() * kCameraAhead);
}

void PlayerWeaponController::ContinueReload(Firearm& gun) {
    const float progress = gun.Reload(true);
    if (gun.isReloading && crosshair)
        crosshair->updateReloading(progress);
    else
        ShowClip();
}

// For a friend's device it goes into the hero's input record, or comes from there.
bool PlayerWeaponController::WantsToFire() const {
    if (!hero_->isLocalPlayer) return hero_->userControl && hero_->userControl->playerInput.shoot;
    const bool firesByItself =
        hero_->usesPad && crosshair && crosshair->autoFireFire && GameOptions::FindInstance()->autoFireEnabled;
    const bool wantsTo = hero_->controller->IsHeld("Fire1") || firesByItself;
    if (wantsTo && hero_->userControl) hero_->userControl->playerInput.shoot = true;
    return wantsTo;
}

bool PlayerWeaponController::MayFire() const {
    return !blockshooting && teleportBlockshooting <= 0 && !tutorialBlockShooting;
}

void PlayerWeaponController::PullTrigger(Firearm& gun) {
    if (!wasInCombatRecently()) { // the arm comes up first
        timeSinceWasInCombat = 0;
        hero_->FlipIfNeeded();
        for (const Ref<ArmRotation>& arm : GetComponentsInChildren<ArmRotation>())
            if (arm->IsEnabled()) arm->LateUpdate();
        isShooting = true;
        return;
    }
    isShooting = true;
    SpinUpAndShoot(gun);
    if (gun.rapidfire) return;
    blockshooting = true;
    for (const Ref<Firearm>& one : firearms) one->actualSpread += one->SpreadUp;
}

void PlayerWeaponController::SpinUpAndShoot(Firearm& gun) {
    gun.actualAccelerationTime -= Time::Delta();
    if (gun.actualAccelerationTime > 0) {
        ShowAccelerating(gun, true);
        return;
    }
    const bool charges = gun.weaponType == WeaponType::ChargeGun;
    gun.alternativeShoot = charges && gun.alternativeChargedAmmo;
    Shoot();
    gun.actualAccelerationTime = charges ? gun.accelerationTime : 0;
    ShowAccelerating(gun, false);
}

void PlayerWeaponController::LetGo(Firearm& gun) {
    for (const Ref<Firearm>& one : firearms)
        if (!one->burst) one->shoot = false; // a series goes on to its end
    const bool wasCharging = gun.weaponType == WeaponType::ChargeGun && gun.isAccelerating && isShooting;
    SlowDown(gun);
    if (wasCharging) { // what there is goes out as a plain shot
        gun.alternativeShoot = false;
        Shoot();
        gun.actualAccelerationTime = gun.accelerationTime;
        ShowAccelerating(gun, false);
    }
    isShooting = false;
}

void PlayerWeaponController::SlowDown(Firearm& gun) {
    gun.actualAccelerationTime += gun.acceleratingStopTimeModifier * Time::Delta();
    if (gun.actualAccelerationTime < gun.accelerationTime) return;
    gun.actualAccelerationTime = gun.accelerationTime;
    ShowAccelerating(gun, false);
}

void PlayerWeaponController::Shoot() {
    const Ref<Firearm> gun = firearms.at(0);
    if (gun->isReloading) return;
    if (gun->actualClipSize < 1 && gun->gunClipSize > 0) {
        isShooting = false;
        if (soundEmptyClip) soundEmptyClip->Play(Object(), true);
        return;
    }
    if (hero_->headAnimator) hero_->headAnimator->SetBool("Shooting", true);
    for (size_t i = 0; i < firearms.size(); ++i) {
        const float spread = firearms[i]->actualSpread;
        const Vec2 astray{Random(-spread, spread), Random(-spread, spread)};
        spreadPoints.at(i)->SetPosition(firePoints_02.at(i)->Position() + Vec3(astray));
        firearms[i]->shootingDirection = spreadPoints[i]->Position() - firePoints.at(i)->Position();
        firearms[i]->shoot = true;
    }
    hero_->doWeaponKnockback = true;
}

void PlayerWeaponController::ReadReload(Firearm& gun) {
    bool& shared = hero_->userControl->playerInput.reload;
    if (hero_->isLocalPlayer && hero_->controller->IsHeld("Reload")) shared = true;
    const bool wantsTo = hero_->isLocalPlayer ? hero_->controller->IsHeld("Reload") : shared;
    if (!wantsTo || gun.actualClipSize == gun.GetFinalClipSize(hero_)) return;
    if (!std::exchange(gun.isReloading, true)) gun.PlayReloadSound();
}

void PlayerWeaponController::UpdateSpread() {
    for (const Ref<Firearm>& gun : firearms) {
        const float change = isShooting && !gun->isReloading ? gun->SpreadUp : -gun->SpreadDown;
        gun->actualSpread = std::clamp(gun->actualSpread + change * Time::Delta(), 0.f, gun->MaxSpread);
    }
    if (crosshair) crosshair->setSpread(firearms[0]->actualSpread);
}

void PlayerWeaponController::LateUpdate() {
    for (const Ref<Firearm>& gun : firearms)
        if (gun->didFireLastFrame && gun->firearmAnimator) gun->firearmAnimator->SetTrigger("Shoot");
}

COMPONENT(PlayerWeaponController)
