#include "combat/player_weapon_controller.h"

#include "combat/firearm.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/input/input.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/scratch.h"
#include "engine/time.h"
#include "hero/crosshair.h"
#include "hero/figure/arm_rotation.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/rhythm_based_time.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kCameraAhead = 10;
constexpr float kPushTime = 0.1f;     // seconds for which each shot pushes the hero back
constexpr float kRevolverLag = 0.07f; // seconds: the second of two revolvers follows the first at once
constexpr float kNearBeat = 0.05f;    // of the clock's beatProximity
constexpr int kRhythmClip = 10;       // shots: it never runs empty
constexpr float kStickAtRest = 0.3f;
constexpr float kBarScale = 3;  // of a full reload bar
constexpr int kReloadLayer = 1; // of the upper body
constexpr int kAimsSettle = 6;  // steps in which raised arms find their aim

void ShowAccelerating(Firearm& gun, bool isAccelerating) {
    gun.isAccelerating = isAccelerating;
    if (gun.firearmAnimator) gun.firearmAnimator->SetBool("Accelerating", isAccelerating);
    const Ref<ParticleSystem>& glow = gun.acceleratingParticleSystem;
    if (!glow || glow->IsPlaying() == isAccelerating) return;
    if (isAccelerating) {
        glow->Play();
    } else {
        glow->Stop();
        glow->Clear();
    }
}
}

void PlayerWeaponController::zeroSpread() {
    for (const Ref<Firearm>& gun : firearms) gun->actualSpread = 0;
}

void PlayerWeaponController::fullAmmo() {
    if (firearms.empty()) return;
    firearms[0]->InstantReloadStart();
    ShowClip();
}

void PlayerWeaponController::ShowClip() {
    if (!crosshair || !owner || firearms.empty()) return;
    const Firearm& gun = *firearms[0];
    const int size = gun.GetFinalClipSize(owner);
    crosshair->UpdateAmmoBar(size > 0 ? gun.actualClipSize : 1, std::max(1, size), gun.isReloading);
}

void PlayerWeaponController::Update() {
    if (!owner) Initialize();
    crosshair = owner->crosshair;
    LookAhead();
    timeSinceLastMeleeAttack += Time::Delta();
    FinishMeleeAttack();
    if (owner->isInControl) ReadMelee();
    const bool wantsToFire = owner->isInControl && (std::exchange(isClickWaiting, false) || ReadTrigger());
    if (firearms.empty() || !owner->isInControl) {
        isShooting = false; // first: what was charged is not shot off
        if (!firearms.empty()) LetGo(*firearms[0]);
        ShowClip();
        ShowReloadBars(false);
        CountPeace(wantsToFire);
        return;
    }
    Firearm& gun = *firearms[0];
    if (crosshair) crosshair->reloadingGraphic(gun.isReloading);
    ContinueReload(gun);
    if (owner->headAnimator && !isAttackingMelee) owner->headAnimator->SetBool("Shooting", false);
    if (teleportBlockshooting > 0) teleportBlockshooting -= Time::Delta();
    rhythmMissedBeatPenalty -= Time::Delta();

    const bool fires = wantsToFire && MayFire(gun), comesOutOfPeace = fires && !wasInCombatRecently();
    if (!fires)
        LetGo(gun);
    else if (comesOutOfPeace)
        RaiseArms();
    else if (GameData::FindInstance()->gameMode == GameData::GameMode::RhythmBased)
        ShootOnBeat(gun);
    else
        SpinUpAndShoot(gun);

    const Vec2 stick = crosshair ? crosshair->rawAimInput : Vec2();
    if (stick.Length() < kStickAtRest) blockAutoFireUntilReleased = false;
    if (!wantsToFire) {
        blockshooting = false;
        teleportBlockshooting = -1;
    }
    ReadReload(gun);
    UpdateSpread();
    CountPeace(isShooting || comesOutOfPeace || gun.isReloading || (owner->usesPad && !(stick == Vec2())));
    wasShootInput = wantsToFire && !comesOutOfPeace;
    isClickWaiting = comesOutOfPeace; // he may have let go by the next frame
    wasJustFireInput = IsFreshPress();
}

Vec2 PlayerWeaponController::ThrowDirection() {
    Platformer2DUserControl::PlayerInput& input = owner->userControl->playerInput;
    Vec2& aim = input.aimDirection;
    input.isAimOfThrow = owner->isLocalPlayer; // the arms would aim on before it is sent
    timeSinceWasInCombat = 0;                  // a lowered arm would tell the friend another direction
    if (owner->isLocalPlayer) aim = crosshair->Position() - grenadeThrowPoint->Position();
    return aim = aim.Unit();
}

void PlayerWeaponController::CountPeace(bool isFighting) {
    timeSinceWasInCombat = isFighting ? 0 : timeSinceWasInCombat + Time::Delta();
    timeSinceWasShooting = isFighting ? 0 : timeSinceWasShooting + Time::Delta();
}

void PlayerWeaponController::LookAhead() {
    if (!crosshair || !cameraPoint) return;
    const Vec2 way = crosshair->Position() - owner->playerCenter->Position();
    cameraPoint->SetLocalPosition(way.Unit() * kCameraAhead);
}

// The crosshair shows how far it is. Who aims with a stick has none, and gets a bar over the head.
void PlayerWeaponController::ContinueReload(Firearm& gun) {
    const float progress = gun.isReloading ? gun.Reload(true) : 1;
    ShowReloadBars(gun.isReloading && owner->usesPad && owner->isLocalPlayer);
    if (!gun.isReloading) return ShowClip();
    if (reloadBar_02) reloadBar_02->SetLocalScale({(1 - progress) * kBarScale, kBarScale, kBarScale});
    if (crosshair) crosshair->updateReloading(progress);
}

void PlayerWeaponController::ShowReloadBars(bool areShown) const {
    for (const Ref<SceneObject>& bar : {reloadBar_01, reloadBar_02})
        if (bar) bar->SetActive(areShown);
}

void PlayerWeaponController::Disabled() {
    ShowReloadBars(false);
}

// Online, a local hero's trigger is written to its input record, and a remote hero's is read from it.
bool PlayerWeaponController::ReadTrigger() const {
    if (!owner->isLocalPlayer) return owner->userControl && owner->userControl->playerInput.shoot;
    const bool firesByItself = owner->usesPad && crosshair && crosshair->autoFireFire &&
                               (crosshair->UsesTouch() || GameOptions::FindInstance()->autoFireEnabled);
    const bool wantsTo = owner->controller->IsHeld("Fire1") || firesByItself;
    if (wantsTo && owner->userControl) owner->userControl->playerInput.shoot = true;
    return wantsTo;
}

// A touch screen has no trigger: there a thumb that comes down is the press, wherever it points.
bool PlayerWeaponController::IsFreshPress() const {
    if (!owner->isLocalPlayer) return false;
    if (owner->controller->IsHeld("Fire1")) return true;
    return crosshair && crosshair->UsesTouch() &&
           (crosshair->isRightTouchRegionPressed || crosshair->rawAimInput != Vec2());
}

bool PlayerWeaponController::MayFire(const Firearm& gun) const {
    const Ref<Animator> hands = owner->upperBodyAnimator;
    if (hands && (hands->IsIn("Reload_01", kReloadLayer) || hands->IsIn("Reload_02", kReloadLayer))) return false;
    if (gun.handHolding == Firearm::kPair && blockWhenDoubleHandedWeapon) return false;
    return !blockshooting && teleportBlockshooting <= 0 && !tutorialBlockShooting;
}

// The first shot waits a frame for this.
void PlayerWeaponController::RaiseArms() {
    timeSinceWasInCombat = 0;
    owner->FlipIfNeeded();
    TurnArms(kAimsSettle);
}

// Turns the arms to where the hero aims now.
void PlayerWeaponController::TurnArms(int steps) const {
    if (crosshair) crosshair->LateUpdate();
    Scratch<Ref<ArmRotation>> arms;
    Object().CollectBelow(arms, false);
    for (const Ref<ArmRotation>& arm : arms)
        for (int i = 0; i < steps && arm->IsEnabled(); ++i) arm->LateUpdate(); // each raises the muzzle, too
}

bool PlayerWeaponController::IsOnFreshBeat() const {
    const Ref<RhythmBasedTime> clock = GameMaster::gm->rhythmBasedTime;
    return clock && clock->currentBeat != rhythmBasedBeatFired && rhythmMissedBeatPenalty < 0 &&
           clock->beatProximity > kNearBeat;
}

void PlayerWeaponController::ShootOnBeat(Firearm& gun) {
    const bool isPressed = (!wasShootInput && !blockAutoFireUntilReleased) || (IsFreshPress() && !wasJustFireInput);
    if (!isPressed || !IsOnFreshBeat()) return;
    for (const Ref<Firearm>& one : firearms) one->timeToFire = 0; // only the beat holds a gun back
    Shoot();
    isShooting = blockAutoFireUntilReleased = true;
    gun.actualClipSize = kRhythmClip;
    rhythmBasedBeatFired = GameMaster::gm->rhythmBasedTime->currentBeat;
}

void PlayerWeaponController::SpinUpAndShoot(Firearm& gun) {
    gun.actualAccelerationTime -= Time::Delta();
    ShowAccelerating(gun, gun.actualAccelerationTime > 0);
    if (!gun.isAccelerating) {
        const bool charges = gun.weaponType == WeaponType::ChargeGun;
        gun.alternativeShoot = charges && gun.alternativeChargedAmmo;
        Shoot();
        gun.actualAccelerationTime = charges ? gun.accelerationTime : 0;
    }
    isShooting = true;
    if (gun.rapidfire) return;
    blockshooting = true;
    for (const Ref<Firearm>& one : firearms) one->actualSpread += one->SpreadUp;
}

void PlayerWeaponController::LetGo(Firearm& gun) {
    for (const Ref<Firearm>& one : firearms)
        if (one->bulletInSerie == 1) one->shoot = false; // a series that has begun goes on to its end
    const bool wasCharging = gun.weaponType == WeaponType::ChargeGun && gun.isAccelerating && isShooting;
    SlowDown(gun);
    if (wasCharging) { // what there is goes out as a plain shot
        gun.alternativeShoot = false;
        Shoot();
        gun.actualAccelerationTime = gun.accelerationTime;
        ShowAccelerating(gun, false);
    }
    isShooting = false;
    if (gun.weaponType != WeaponType::Minigun) return;
    if (const Ref<SceneObject> roar = std::exchange(gun.currentlyPlayedSoundGameObject, nullptr))
        roar->GetComponent<SoundEventEmitter>()->Stop();
}

void PlayerWeaponController::SlowDown(Firearm& gun) {
    gun.actualAccelerationTime += gun.acceleratingStopTimeModifier * Time::Delta();
    if (gun.actualAccelerationTime < gun.accelerationTime) return;
    gun.actualAccelerationTime = gun.accelerationTime;
    ShowAccelerating(gun, false);
}

void PlayerWeaponController::Shoot() {
    const Ref<Firearm> gun = firearms.at(0);
    if (gun->isReloading) {
        lastFirearmShoot = 1;
        return;
    }
    if (gun->actualClipSize < 1 && gun->gunClipSize > 0) {
        isShooting = false;
        if (soundEmptyClip) soundEmptyClip->Play(Object(), true);
        return;
    }
    if (owner->headAnimator) owner->headAnimator->SetBool("Shooting", true);
    TurnArms(1); // else the shot would go where a moving mouse was a frame ago
    if (gun->handHolding == Firearm::kPair)
        ShootInTurn();
    else
        for (size_t i = 0; i < firearms.size(); ++i) Aim(i);
}

// While the trigger is held, the next gun of a pair is due half a turn after the last shot; else both would fire within
// a frame.
void PlayerWeaponController::ShootInTurn() {
    const size_t next = 1 - lastFirearmShoot;
    Firearm &gun = *firearms.at(next), &last = *firearms.at(lastFirearmShoot);
    if (gun.weaponType == WeaponType::Revolver) {
        if (next == 0) last.timeToFire = kRevolverLag;
    } else if (gun.rapidfire && gun.fireRate > 0) {
        gun.timeToFire = std::max(gun.timeToFire, last.timeToFire - 0.5f / gun.fireRate);
    }
    Aim(next);
}

void PlayerWeaponController::Aim(size_t index) {
    Firearm& gun = *firearms[index];
    const Vec2 astray{Random(-gun.actualSpread, gun.actualSpread), Random(-gun.actualSpread, gun.actualSpread)};
    spreadPoints.at(index)->SetPosition(firePoints_02.at(index)->Position() + Vec3(astray));
    FollowAim(gun);
    gun.shoot = true;
}

void PlayerWeaponController::FollowAim(Firearm& gun) const {
    for (size_t i = 0; i < firearms.size(); ++i)
        if (firearms[i] == &gun) gun.shootingDirection = spreadPoints.at(i)->Position() - firePoints.at(i)->Position();
}

void PlayerWeaponController::EndReloadPose() const {
    for (const Ref<Animator>& figure : {owner->anim, owner->upperBodyAnimator, owner->doubleWeaponRightHandAnimator}) {
        if (!figure) continue;
        figure->ResetTrigger("Reload");
        figure->SetBool("Reloading", false);
    }
}

void PlayerWeaponController::PlayReloadSound() const {
    if (soundReload) soundReload->Play(Object(), true);
}

void PlayerWeaponController::ReadReload(Firearm& gun) {
    bool& shared = owner->userControl->playerInput.reload;
    const bool isPressed = owner->isLocalPlayer && owner->controller->IsHeld("Reload") && !owner->blockReloadInput;
    if (isPressed) shared = true;
    const bool wantsTo = owner->isLocalPlayer ? isPressed : shared;
    if (wantsTo && gun.actualClipSize < gun.GetFinalClipSize(owner)) gun.StartReloading();
}

void PlayerWeaponController::UpdateSpread() {
    const bool widens = isShooting && !firearms[0]->isReloading && !firearms[0]->isAccelerating;
    for (const Ref<Firearm>& gun : firearms) {
        const float change = widens ? gun->SpreadUp : -gun->SpreadDown;
        gun->actualSpread = std::clamp(gun->actualSpread + change * Time::Delta(), 0.f, gun->MaxSpread);
    }
    if (crosshair) crosshair->setSpread(firearms[0]->actualSpread);
}

// The push lasts a fixed time instead of one frame, so that it is the same at any frame rate.
void PlayerWeaponController::PushHeroBack() const {
    for (const Ref<Firearm>& gun : firearms)
        if (gun->timeSinceShot < kPushTime + Time::Delta() / 2) owner->doWeaponKnockback = true;
}

void PlayerWeaponController::LateUpdate() {
    if (isAttackingMelee) MeleeTraceAndColliderRotation();
    PushHeroBack();
    for (size_t i = 0; i < firearms.size(); ++i) {
        if (!firearms[i]->didFireLastFrame) continue;
        lastFirearmShoot = i;
        if (firearms[i]->firearmAnimator) firearms[i]->firearmAnimator->SetTrigger("Shoot");
    }
}

COMPONENT(PlayerWeaponController)
