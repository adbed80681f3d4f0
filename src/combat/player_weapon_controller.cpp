#include "combat/player_weapon_controller.h"

#include "combat/firearm.h"
#include "common/current.h"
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
constexpr float kPushTime = 0.1f;               // seconds for which each shot pushes the hero back
constexpr size_t kFirstGun = 0, kSecondGun = 1; // of a pair, in `firearms`
constexpr float kRevolverLag = 0.07f; // seconds from the shot of the first revolver of a pair to that of the second
constexpr float kNearBeat = 0.05f;    // of the clock's beatProximity
constexpr int kRhythmClip = 10;       // shots: it never runs empty
constexpr float kStickAtRest = 0.3f;
constexpr float kBarScale = 3;                                 // of a full reload bar
constexpr int kReloadLayer = 1;                                // of the upper body
constexpr int kStepsOfRaisedArms = 1, kStepsOfLoweredArms = 6; // until they point where the hero aims

// Notes and shows whether a gun spins up or charges.
void SetAccelerating(Firearm& gun, bool isAccelerating) {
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

// While the trigger is held, each gun of a pair fires halfway between two shots of the other, not together with it.
void WaitForOtherGun(Firearm& gun, const Firearm& otherGun) {
    const bool firesWhileHeld = gun.rapidfire && gun.fireRate > 0;
    if (!firesWhileHeld) return;
    const float halfwayToNextShot = 0.5f / gun.fireRate;
    gun.timeToFire = std::max(gun.timeToFire, otherGun.timeToFire - halfwayToNextShot);
}
}

void PlayerWeaponController::zeroSpread() {
    for (const Ref<Firearm>& gun : firearms) gun->actualSpread = 0;
}

// Loads the gun in hand, at once. A pair has one clip for both, which is that of the first gun.
void PlayerWeaponController::fullAmmo() {
    if (firearms.empty()) return;
    firearms[0]->InstantReloadStart();
    ShowClip();
}

// The crosshair shows how full the clip is. A gun that is never empty shows a full one.
void PlayerWeaponController::ShowClip() {
    if (!crosshair || !owner || firearms.empty()) return;
    const Firearm& gun = *firearms[0];
    const int size = gun.GetFinalClipSize(owner);
    const bool isEndless = size <= 0;
    crosshair->UpdateAmmoBar(isEndless ? 1 : gun.actualClipSize, std::max(1, size), gun.isReloading);
}

void PlayerWeaponController::Update() {
    if (!owner) Initialize();
    crosshair = owner->crosshair;
    LookAhead();
    timeSinceLastMeleeAttack += Time::Delta();
    FinishMeleeAttack(); // if it is over, the next one may begin
    if (owner->isInControl) {
        FightAsWanted();
    } else {
        RestHands();
        CountTimeOfPeace(/*isFighting=*/false);
    }
}

// Lets the hero strike, fire and reload as his player wants.
void PlayerWeaponController::FightAsWanted() {
    StrikeIfWanted(); // first, because a strike may put away one gun of a pair
    const bool wantsToFire = ReadWishToFire();
    if (firearms.empty()) {
        RestHands();
        CountTimeOfPeace(wantsToFire); // he raises his arms for that, even without a gun
        return;
    }
    UseGun(*firearms[0], wantsToFire);
    CountTimeOfPeace(isShooting || isClickWaiting || firearms[0]->isReloading || IsAimingWithStick());
}

// A click that only raised the hero's arms still counts in the next frame, when he can fire.
bool PlayerWeaponController::ReadWishToFire() {
    if (!isClickWaiting) return ReadAndRecordTrigger();
    isClickWaiting = false;
    return true;
}

// Called in each frame in which the hero has no gun or isn't controlled. What his gun had charged is lost.
void PlayerWeaponController::RestHands() {
    RestGuns();
    ShowClip();
    ShowReloadBars(false);
}

// Lets the hero fire and reload for one frame.
void PlayerWeaponController::UseGun(Firearm& gun, bool wantsToFire) {
    ContinueReload(gun); // when a reload or a block ends, he can fire in the same frame
    UpdateBlocks(wantsToFire);
    FireOrRest(gun, wantsToFire);
    ReloadIfWanted(gun);
    UpdateSpread(); // by whether he has fired
    RememberTrigger(wantsToFire);
    const bool hasStoppedAiming = !crosshair || crosshair->rawAimInput.Length() < kStickAtRest;
    if (hasStoppedAiming) blockAutoFireUntilReleased = false;
}

// Fires, unless the player doesn't want that or something keeps the hero from it.
void PlayerWeaponController::FireOrRest(Firearm& gun, bool wantsToFire) {
    const Ref<Animator>& face = owner->headAnimator;
    if (face && !isAttackingMelee) face->SetBool("Shooting", false); // until RequestShots asks for a shot
    if (wantsToFire && MayFire(gun))
        FireOrRaiseArms(gun);
    else
        RestOrShootCharge(gun);
}

// In peace the hero's arms are down. Then a click only raises them, and ReadWishToFire repeats it in the next frame.
void PlayerWeaponController::FireOrRaiseArms(Firearm& gun) {
    if (wasInCombatRecently()) {
        PullTrigger(gun);
    } else {
        isClickWaiting = true;
        RaiseArms();
    }
}

// What blocks the hero's gun ends after some seconds, or when he no longer wants to fire.
void PlayerWeaponController::UpdateBlocks(bool wantsToFire) {
    rhythmMissedBeatPenalty -= Time::Delta();
    if (teleportBlockshooting > 0) teleportBlockshooting -= Time::Delta();
    if (wantsToFire) return;
    blockshooting = false;      // some guns need a press for each shot
    teleportBlockshooting = -1; // only the click that chose a place on the map mustn't fire there
}

// Notes for IsNewShot in the next frame whether the player held the trigger, and whether the hero wanted to fire.
void PlayerWeaponController::RememberTrigger(bool wantsToFire) {
    wasJustFireInput = HoldsTrigger();
    wasShootInput = wantsToFire && !isClickWaiting; // a waiting click hasn't fired yet, and is still new then
}

bool PlayerWeaponController::IsAimingWithStick() const {
    return owner->usesPad && crosshair && crosshair->rawAimInput != Vec2();
}

// Aims what the hero throws, and returns its direction. His friend's device throws it where this input record says.
Vec2 PlayerWeaponController::AimThrow() {
    timeSinceWasInCombat = 0; // keeps his arm up: a lowered one would tell the friend another direction
    Platformer2DUserControl::PlayerInput& sentInput = owner->userControl->playerInput;
    if (owner->isLocalPlayer) sentInput.aimDirection = crosshair->Position() - grenadeThrowPoint->Position();
    sentInput.aimDirection = sentInput.aimDirection.Unit();
    sentInput.isAimOfThrow = owner->isLocalPlayer; // so his arms, which aim on, don't change it before it is sent
    return sentInput.aimDirection;
}

// A hero who hasn't fought for a while lowers his arms.
void PlayerWeaponController::CountTimeOfPeace(bool isFighting) {
    if (isFighting) {
        timeSinceWasInCombat = 0;
        timeSinceWasShooting = 0;
    } else {
        timeSinceWasInCombat += Time::Delta();
        timeSinceWasShooting += Time::Delta();
    }
}

// The camera looks from the hero toward his crosshair.
void PlayerWeaponController::LookAhead() {
    if (!crosshair || !cameraPoint) return;
    const Vec2 aim = crosshair->Position() - owner->playerCenter->Position();
    cameraPoint->SetLocalPosition(aim.Unit() * kCameraAhead);
}

// Reloads for one frame, if the gun is being reloaded, and shows how far that is. Else shows how full the clip is.
void PlayerWeaponController::ContinueReload(Firearm& gun) {
    const bool wasReloading = gun.isReloading;
    if (crosshair) crosshair->reloadingGraphic(wasReloading); // for this whole frame, even if it ends now
    const float progress = wasReloading ? gun.Reload(/*animate=*/true) : 1;
    const bool isStillReloading = gun.isReloading;
    if (isStillReloading) {
        ShowReload(progress);
    } else {
        ShowReloadBars(false);
        ShowClip();
    }
}

// The crosshair shows how far the reload is, and for a player with a pad also a bar over his hero's head.
void PlayerWeaponController::ShowReload(float progress) const {
    ShowReloadBars(owner->usesPad && owner->isLocalPlayer);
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

// A remote hero's trigger is read from his input record. A local hero's is noted there, to be sent.
bool PlayerWeaponController::ReadAndRecordTrigger() {
    const Ref<Platformer2DUserControl> control = owner->userControl;
    if (!owner->isLocalPlayer) return control && control->playerInput.shoot;
    const bool isHeld = owner->controller->IsHeld("Fire1") || FiresByItself();
    if (isHeld && control) control->playerInput.shoot = true;
    return isHeld;
}

// On a touch screen, and with a pad if the player has chosen so, a hero who aims at an enemy also fires.
bool PlayerWeaponController::FiresByItself() const {
    if (!owner->usesPad || !crosshair || !crosshair->autoFireFire) return false;
    return crosshair->UsesTouch() || GameOptions::FindInstance()->autoFireEnabled;
}

// A touch screen has no trigger: there a thumb that comes down is the press, wherever it points.
bool PlayerWeaponController::HoldsTrigger() const {
    if (!owner->isLocalPlayer) return false;
    if (owner->controller->IsHeld("Fire1")) return true;
    if (!crosshair || !crosshair->UsesTouch()) return false;
    return crosshair->isRightTouchRegionPressed || crosshair->rawAimInput != Vec2();
}

// Returns false while something keeps the hero from firing.
bool PlayerWeaponController::MayFire(const Firearm& gun) const {
    const Ref<Animator> hands = owner->upperBodyAnimator;
    const bool handsReload =
        hands && (hands->IsIn("Reload_01", kReloadLayer) || hands->IsIn("Reload_02", kReloadLayer));
    const bool strikesWithGunHand = gun.handHolding == Firearm::kPair && blockWhenDoubleHandedWeapon;
    const bool hasJustTravelled = teleportBlockshooting > 0;
    return !handsReload && !strikesWithGunHand && !hasJustTravelled && !blockshooting && !tutorialBlockShooting;
}

// A hero in peace holds his gun down. His first shot waits a frame for this.
void PlayerWeaponController::RaiseArms() {
    timeSinceWasInCombat = 0;
    owner->FlipIfNeeded();
    TurnArms(kStepsOfLoweredArms);
}

// Turns the hero's arms to his aim: a shot can't wait for their own LateUpdate, each call of which turns them a bit.
void PlayerWeaponController::TurnArms(int steps) const {
    if (crosshair) crosshair->LateUpdate();
    Scratch<Ref<ArmRotation>> arms;
    Object().CollectBelow(arms, !kInactiveToo);
    for (const Ref<ArmRotation>& arm : arms)
        for (int i = 0; i < steps && arm->IsEnabled(); ++i) arm->LateUpdate();
}

void PlayerWeaponController::PullTrigger(Firearm& gun) {
    if (IsRhythmGame())
        ShootOnBeat(gun);
    else
        SpinUpAndShoot(gun);
}

// In the rhythm mode each beat is good for one shot or strike.
bool PlayerWeaponController::IsOnFreshBeat() const {
    const Ref<RhythmBasedTime> clock = GameMaster::gm->rhythmBasedTime;
    if (!clock) return false;
    const bool isFresh = clock->currentBeat != rhythmBasedBeatFired;
    const bool isOnBeat = clock->beatProximity > kNearBeat;
    return isFresh && isOnBeat && rhythmMissedBeatPenalty < 0;
}

// In the rhythm mode each shot needs a press of its own, on the beat. Nothing else holds the gun back.
void PlayerWeaponController::ShootOnBeat(Firearm& gun) {
    if (!IsNewShot() || !IsOnFreshBeat()) return;
    for (const Ref<Firearm>& one : firearms) one->timeToFire = 0; // it is ready at once
    Shoot();
    gun.actualClipSize = kRhythmClip; // the gun takes this shot from it later, so it is never empty at the next beat
    isShooting = true;
    UseUpBeat();
    blockAutoFireUntilReleased = true; // who fires only because he aims at an enemy has to stop aiming first
}

// Called for each shot or strike on the beat. Until the next beat IsOnFreshBeat allows no other.
void PlayerWeaponController::UseUpBeat() {
    rhythmBasedBeatFired = GameMaster::gm->rhythmBasedTime->currentBeat;
}

// Called while the hero wants to fire: because his player holds the trigger, or by himself, as he aims at an enemy.
// Returns whether the player has pressed it in this frame, or the hero has begun to want it.
bool PlayerWeaponController::IsNewShot() const {
    const bool wasTriggerHeld = wasJustFireInput, didWantToFire = wasShootInput; // both in the last frame
    const bool hasJustPressed = HoldsTrigger() && !wasTriggerHeld;
    const bool hasJustBegun = !didWantToFire && !blockAutoFireUntilReleased;
    return hasJustPressed || hasJustBegun;
}

// Called while the trigger is pulled. Some guns first spin up or charge, which takes `actualAccelerationTime` more.
void PlayerWeaponController::SpinUpAndShoot(Firearm& gun) {
    isShooting = true; // also while it only spins up or charges
    gun.actualAccelerationTime -= Time::Delta();
    const bool isReady = gun.actualAccelerationTime <= 0;
    SetAccelerating(gun, !isReady);
    if (isReady) ShootWhenReady(gun);
    const bool needsPressForEachShot = !gun.rapidfire;
    if (needsPressForEachShot) WaitForNextPress();
}

// A gun that spins goes on spinning after a shot. A charge gun has to charge anew.
void PlayerWeaponController::ShootWhenReady(Firearm& gun) {
    if (gun.weaponType == WeaponType::ChargeGun) return ShootCharge(gun, Charge::Full);
    gun.actualAccelerationTime = 0;
    gun.alternativeShoot = false;
    Shoot();
}

// Asks for a shot, and charges anew. `alternativeShoot` lets the gun fire the projectile that it has for full charges.
void PlayerWeaponController::ShootCharge(Firearm& gun, Charge charge) {
    gun.alternativeShoot = charge == Charge::Full && gun.alternativeChargedAmmo;
    Shoot();
    gun.actualAccelerationTime = gun.accelerationTime;
}

// Some guns fire only once a press: the player has to let go of the trigger first. Each press costs some steadiness.
void PlayerWeaponController::WaitForNextPress() {
    blockshooting = true;
    for (const Ref<Firearm>& gun : firearms) gun->actualSpread += gun->SpreadUp;
}

// Called while the hero doesn't fire. A charge gun that was let go of too early fires its charge as a plain shot.
void PlayerWeaponController::RestOrShootCharge(Firearm& gun) {
    const bool wasCharging = isShooting && gun.weaponType == WeaponType::ChargeGun && gun.isAccelerating;
    RestGuns(); // ends that, and takes back requests for shots
    if (!wasCharging) return;
    ShootCharge(gun, Charge::Partial);
    SetAccelerating(gun, false);
}

// Called in each frame in which the hero doesn't fire. Takes back his requests, and lets what spins slow down.
void PlayerWeaponController::RestGuns() {
    isShooting = false;
    if (firearms.empty()) return;
    for (const Ref<Firearm>& one : firearms)
        if (!one->IsInSeries()) one->shoot = false; // a series goes on to its end
    Firearm& gun = *firearms[0];
    SlowDown(gun);
    if (gun.weaponType == WeaponType::Minigun) StopRoar(gun);
}

void PlayerWeaponController::StopRoar(Firearm& gun) const {
    const Ref<SceneObject> roar = gun.currentlyPlayedSoundGameObject;
    gun.currentlyPlayedSoundGameObject = nullptr;
    if (roar) roar->GetComponent<SoundEventEmitter>()->Stop();
}

// A gun that spins slows down. The longer it has done so, the more time it needs to spin up again.
void PlayerWeaponController::SlowDown(Firearm& gun) {
    gun.actualAccelerationTime += gun.acceleratingStopTimeModifier * Time::Delta();
    const bool standsStill = gun.actualAccelerationTime >= gun.accelerationTime;
    if (!standsStill) return;
    gun.actualAccelerationTime = gun.accelerationTime;
    SetAccelerating(gun, false);
}

// Asks the guns in hand for a shot, which they fire in their own Update. An empty one only clicks.
void PlayerWeaponController::Shoot() {
    const Firearm& gun = *firearms.at(0);
    const bool isEmpty = gun.gunClipSize > 0 && gun.actualClipSize < 1;
    if (gun.isReloading) {
        lastFirearmShoot = kSecondGun; // so that a pair begins with its first gun when it is loaded
    } else if (isEmpty) {
        if (soundEmptyClip) soundEmptyClip->Play(Object());
    } else {
        RequestShots();
    }
}

// Asks the gun in hand for a shot, or the next one of a pair.
void PlayerWeaponController::RequestShots() {
    if (owner->headAnimator) owner->headAnimator->SetBool("Shooting", true);
    TurnArms(kStepsOfRaisedArms); // else the shot would go where a moving mouse was a frame ago
    const bool isPair = firearms[0]->handHolding == Firearm::kPair;
    if (isPair)
        ShootInTurn();
    else
        AimAndRequestShot(0); // it is the only one
}

// The guns of a pair fire in turn, so this asks the one for a shot that didn't fire last.
void PlayerWeaponController::ShootInTurn() {
    const size_t next = lastFirearmShoot == kFirstGun ? kSecondGun : kFirstGun;
    const bool areRevolvers = firearms.at(next)->weaponType == WeaponType::Revolver;
    if (!areRevolvers)
        WaitForOtherGun(*firearms[next], *firearms.at(lastFirearmShoot));
    else if (next == kFirstGun)
        firearms[kSecondGun]->timeToFire = kRevolverLag; // the second one fires right after the first
    AimAndRequestShot(next);
}

// A gun shoots at its spread point. The less steady it is, the farther chance moves that aside.
void PlayerWeaponController::AimAndRequestShot(size_t index) {
    Firearm& gun = *firearms[index];
    const Vec3 straightAhead = firePoints_02.at(index)->Position();
    const Vec2 astray{Random(-gun.actualSpread, gun.actualSpread), Random(-gun.actualSpread, gun.actualSpread)};
    spreadPoints.at(index)->SetPosition(straightAhead + Vec3(astray));
    FollowAim(gun); // to the point where that is now
    gun.shoot = true;
}

// Points a gun from its muzzle to where its next shot shall go.
void PlayerWeaponController::FollowAim(Firearm& gun) const {
    for (size_t i = 0; i < firearms.size(); ++i)
        if (firearms[i] == &gun) gun.shootingDirection = spreadPoints.at(i)->Position() - firePoints.at(i)->Position();
}

// Takes the hero's hands off the clip.
void PlayerWeaponController::EndReloadPose() const {
    for (const Ref<Animator>& figure : {owner->anim, owner->upperBodyAnimator, owner->doubleWeaponRightHandAnimator}) {
        if (!figure) continue;
        figure->ResetTrigger("Reload");
        figure->SetBool("Reloading", false);
    }
}

void PlayerWeaponController::PlayReloadSound() const {
    if (soundReload) soundReload->Play(Object());
}

// Lets the player reload before the clip is empty.
void PlayerWeaponController::ReloadIfWanted(Firearm& gun) {
    const bool isWanted = ReadAndRecordReload();
    const bool isClipFull = gun.actualClipSize >= gun.GetFinalClipSize(owner);
    if (isWanted && !isClipFull) gun.StartReloading();
}

// A remote hero's key is read from his input record. A local hero's is noted there, to be sent.
bool PlayerWeaponController::ReadAndRecordReload() {
    bool& record = owner->userControl->playerInput.reload;
    if (!owner->isLocalPlayer) return record;
    const bool isHeld = owner->controller->IsHeld("Reload") && !owner->blockReloadInput;
    if (isHeld) record = true;
    return isHeld;
}

// Guns lose their steadiness while they fire, and find it again.
void PlayerWeaponController::UpdateSpread() {
    const Firearm& inHand = *firearms[0];
    const bool isFiring = isShooting && !inHand.isReloading && !inHand.isAccelerating;
    for (const Ref<Firearm>& gun : firearms) {
        const float change = isFiring ? gun->SpreadUp : -gun->SpreadDown;
        gun->actualSpread = std::clamp(gun->actualSpread + change * Time::Delta(), 0.f, gun->MaxSpread);
    }
    if (crosshair) crosshair->setSpread(inHand.actualSpread);
}

// His movement pushes the hero back. It is asked for a fixed time after a shot, so he gets as far at any frame rate.
void PlayerWeaponController::AskForKnockback() const {
    const float halfAFrame = Time::Delta() / 2; // rounds that time to whole frames
    for (const Ref<Firearm>& gun : firearms)
        if (gun->timeSinceShot < kPushTime + halfAFrame) owner->doWeaponKnockback = true;
}

void PlayerWeaponController::LateUpdate() {
    if (isAttackingMelee) MeleeTraceAndColliderRotation(); // the strike follows the hero's aim
    AskForKnockback();
    ReactToShots();
}

// Guns fire in their own Update, if they were asked to and are ready. So only after that their shots can be shown.
void PlayerWeaponController::ReactToShots() {
    for (size_t i = 0; i < firearms.size(); ++i) {
        const bool hasJustFired = firearms[i]->didFireLastFrame; // despite its name, in this frame
        if (!hasJustFired) continue;
        lastFirearmShoot = i; // so the other gun of a pair is next
        if (firearms[i]->firearmAnimator) firearms[i]->firearmAnimator->SetTrigger("Shoot");
    }
}

COMPONENT(PlayerWeaponController)
