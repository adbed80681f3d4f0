// A hero's strike: whom it is meant for, where it points, and when it can hit.
#include "combat/damage/kinds.h"
#include "combat/damage_enemy_on_contact.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/melee_weapon.h"
#include "combat/player_weapon_controller.h"
#include "common/geometry.h"
#include "core/game_master.h"
#include "core/time_manager.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/input/input.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "hero/crosshair.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "presentation/devices/controller_manager.h"
#include "presentation/sound/rhythm_based_time.h"
#include "ui/popups/action_popups.h"

namespace {
using Enemy = Ref<DamageableObjectEnemy>;

// Seconds from the press.
constexpr float kHitsFrom = 0.08f, kHitsUntil = 0.2f, kIsOver = 0.28f, kPairFiresAgain = 0.32f;
constexpr float kBackAtAim = 0.02f; // seconds that the hand takes from the strike to its gun of a pair
constexpr int kStrikeLayer = 8;     // of the body

constexpr float kSight = 8.5f;          // units within which a target is looked for
constexpr float kAbove = 1;             // units to either side that are neither in front nor behind
constexpr float kLevel = 1, kClose = 3; // units: at who is hardly higher, or so near, the swing is level
constexpr float kUpward = 45;           // degrees
constexpr float kSinksIn = 0.025f;      // seconds from the hit to the pause, so that it is seen
constexpr float kStandstill = 0.0001f;  // of the game's speed

Ref<SoundEventEmitter> SwingSound(const PlatformerCharacter2D& hero, MeleeWeapon::MeleeWeaponType weapon) {
    using enum MeleeWeapon::MeleeWeaponType;
    switch (weapon) {
    case Light: return hero.soundMeleeLight;
    case Medium: return hero.soundMeleeMedium;
    case Heavy: return hero.soundMeleeHeavy;
    case FryingPan: return hero.soundMeleeFryingPan;
    }
    return {};
}

// Turns the trail or the hit box of a strike `rise` degrees upward. `side` is where the strike goes, 1 or -1, also when
// the figure that it hangs on has turned round since.
void TurnStrike(SceneObject& part, float rise, float side, Vec2 size) {
    const bool isMirrored = part.Parent()->WorldScale().x * side < 0;
    const float mirror = isMirrored ? -1.f : 1.f;
    part.SetLocalRotation(Rotation(rise * mirror));
    part.SetLocalScale({size.x * mirror, size.y, 1});
}
}

// Asks in every frame whether the player strikes. A press during a strike brings another one after it.
void PlayerWeaponController::ReadMelee() {
    if (!meleeWeaponCollider || !owner->userControl) return; // before the first room
    if (GameData::FindInstance()->gameMode == GameData::GameMode::RhythmBased) {
        const bool isOnBeat = owner->controller->IsHeld("Melee") && IsOnFreshBeat();
        if (!isOnBeat) return;
        if (!isAttackingMelee) rhythmBasedBeatFired = GameMaster::gm->rhythmBasedTime->currentBeat;
    } else {
        const bool isWanted = ReadMeleeButton() || queuedMeleeAttack;
        if (!isWanted || owner->tutorialBlockMelee) return;
        queuedMeleeAttack = isAttackingMelee;
    }
    if (IsAiming()) timeSinceWasInCombat = 0; // the strike goes where he aims, and else where he runs
    if (!isAttackingMelee) owner->FlipIfNeeded();
    MeleeAttack();
}

// Online, a local hero's press is written to his input record, and a remote hero's is read from it.
bool PlayerWeaponController::ReadMeleeButton() const {
    bool& record = owner->userControl->playerInput.melee;
    if (!owner->isLocalPlayer) return record;
    const bool isPressed = owner->controller->WasPressed("Melee");
    if (isPressed) record = true;
    return isPressed;
}

// Help with aiming may still point a stick's aim at an enemy behind a hero who runs away.
bool PlayerWeaponController::IsAiming() const {
    if (!owner->isLocalPlayer) return true; // the other device says where
    if (owner->usesPad) return crosshair && crosshair->rawAimInput != Vec2();
    return !GameMaster::gm->controllerManager->IsMouseLeft();
}

// Begins a strike. FinishMeleeAttack says when it hits and when it is over.
void PlayerWeaponController::MeleeAttack() {
    if (isAttackingMelee) return;
    meleeTraceScale = {Random(0.9f, 1.1f), Random(0.9f, 1.1f)}; // no two strikes look alike
    if (const Ref<PlayerActionPopup> hints = GetComponentInChildren<PlayerActionPopup>(kInactiveToo))
        hints->timeSinceLastMeleeAttack = 0;
    SwingArm();
    PutSecondGunAway();
    if (owner->headAnimator) owner->headAnimator->SetBool("Shooting", true);

    FindClosestEnemyForMeleeAttack();
    isAttackingMelee = true;
    isWindingUp = true;
    timeSinceLastMeleeAttack = 0;
    MeleeTraceAndColliderRotation();
    if (owner->meleeWeapon) SwingSound(*owner, owner->meleeWeapon->meleeWeaponType)->Play();
}

// Plays the strike on the hero's figure. One that follows soon swings back.
void PlayerWeaponController::SwingArm() const {
    constexpr int kForth = 1, kBack = 2;
    const bool followsSoon = timeSinceLastMeleeAttack < maxTimeOfDifferentMeleeAnim;
    const int swing = followsSoon && owner->anim->GetInt("MeleeAnim") == kForth ? kBack : kForth;
    const int handsOnGun = firearms.empty() ? 1 : std::min(firearms[0]->handHolding, 2);
    owner->upperBodyAnimator->SetInt("HandHoldingWeapon", handsOnGun);
    for (const Ref<Animator>& part : {owner->anim, owner->upperBodyAnimator, owner->doubleWeaponRightHandAnimator}) {
        if (!part) continue;
        // The speed is set for each strike, because a figure forgets it whenever its hero is switched off.
        part->SetFloat("MeleeSpeedModifier", owner->meleeWeapon ? owner->meleeWeapon->animationSpeedModifier : 1);
        part->SetInt("MeleeAnim", swing);
        part->SetTrigger("Melee");
    }
}

// With a gun in each hand, one of them has to make room for the strike.
void PlayerWeaponController::PutSecondGunAway() {
    if (firearms.size() < 2 || !firearms[1]->Object().IsActive()) return;
    firearms[1]->Object().SetActive(false);
    blockWhenDoubleHandedWeapon = true;
}

void PlayerWeaponController::TakeSecondGunAgain() {
    if (firearms.size() < 2 || firearms[1]->Object().IsActive()) return;
    firearms[1]->Object().SetActive(true);
    owner->anim->CrossFade("Idle", kBackAtAim, kStrikeLayer);
}

// Lets the strike hit for a moment, and ends it. Called in every frame, so that it also ends soundly when somebody else
// breaks it off.
void PlayerWeaponController::FinishMeleeAttack() {
    if (!meleeWeaponCollider) return;
    const float time = timeSinceLastMeleeAttack;
    if (isAttackingMelee && isWindingUp) {
        isWindingUp = time < kHitsFrom;
        meleeWeaponCollider->SetEnabled(!isWindingUp);
        return; // however long a frame is, the hit box gets one
    }
    if (time >= kIsOver) isAttackingMelee = false;
    if (time >= kHitsUntil || !isAttackingMelee) meleeWeaponCollider->SetEnabled(false);

    const bool hasToTakeSecondGun = blockWhenDoubleHandedWeapon && !isAttackingMelee;
    if (hasToTakeSecondGun) {
        TakeSecondGunAgain();
        if (time >= kPairFiresAgain) blockWhenDoubleHandedWeapon = false;
    }
}

// A hit is felt because the game stands still for a moment. A hero who falls hangs in the air meanwhile.
Routine PlayerWeaponController::MiniPause(float time) {
    co_await Seconds(kSinksIn);
    Vec2& velocity = owner->thisRigidbody->velocity;
    velocity.y = std::max(0.f, velocity.y);
    owner->timeManager->MiniPause(kStandstill, time);
}

// Strikes help with aiming: this one goes toward the nearest enemy, if there is any within sight.
void PlayerWeaponController::FindClosestEnemyForMeleeAttack() {
    closestEnemyForMeleeAttack = nullptr;
    positionOfLastMeleeTarget = kNoMeleeTarget;
    if (owner->usesPad && owner->isDashing) return;
    const Enemies candidates = EnemiesInSight();
    // Whatever is behind the hero is only meant by a player who leaves both sticks alone.
    const bool isIdle = owner->usesPad && crosshair && crosshair->rawAimInput == Vec2() && owner->movementInput == 0 &&
                        !owner->isDashing && !isShooting;
    const Enemies targets = ChooseTargets(candidates, isIdle);
    if (targets.empty()) return;

    closestEnemyForMeleeAttack = ChooseClosestEnemyInFront(candidates, targets);
    if (isIdle && !IsEnemyInFrontOfPlayer(closestEnemyForMeleeAttack)) TurnRound();
    positionOfLastMeleeTarget = closestEnemyForMeleeAttack->BodyCenter();
    const Vec2 way = positionOfLastMeleeTarget - meleeTrace->Position();
    const bool isLevel = std::abs(way.y) < kLevel || way.Length() < kClose;
    AimStrike(isLevel ? Vec2(Facing(), 0) : way);
}

PlayerWeaponController::Enemies PlayerWeaponController::EnemiesInSight() const {
    Enemies found;
    const LayerMask layers = CommonTools::EnemyAndBarrelLayerMask();
    for (const Ref<Collider>& near : Physics::InCircle(owner->playerCenter->Position(), kSight, layers)) {
        const Enemy enemy = near->GetComponent<DamageableObjectEnemy>();
        if (enemy && !enemy->isDead) found.push_back(enemy);
    }
    return found;
}

// Enemies count before things, and who is in front before who is behind.
PlayerWeaponController::Enemies PlayerWeaponController::ChooseTargets(const Enemies& candidates,
                                                                      bool includesBehind) const {
    Enemies enemies, things;
    for (const Enemy& candidate : candidates) {
        const bool isThing = IsLifeless(candidate->damageInfo.source);
        (isThing ? things : enemies).push_back(candidate);
    }
    const Enemies enemiesInFront = InFront(enemies);
    if (!enemiesInFront.empty()) return enemiesInFront;
    if (includesBehind) return enemies.empty() ? things : enemies;
    return InFront(things);
}

PlayerWeaponController::Enemies PlayerWeaponController::InFront(Enemies enemies) const {
    std::erase_if(enemies, [&](const Enemy& enemy) { return !IsEnemyInFrontOfPlayer(enemy); });
    return enemies;
}

void PlayerWeaponController::TurnRound() {
    owner->Flip();
    crosshair->lastPadInput = {Facing(), 0};
    crosshair->UpdatePosition(crosshair->lastPadInput);
}

// Whoever is right above or below the hero counts as in front of him.
bool PlayerWeaponController::IsEnemyInFrontOfPlayer(const Enemy& enemy) const {
    const float ahead = (enemy->Position().x - owner->playerCenter->Position().x) * Facing();
    return ahead > -kAbove;
}

// Returns the nearest target that no wall hides. If walls hide all of them, any enemy around will do.
Enemy PlayerWeaponController::ChooseClosestEnemyInFront(const Enemies& allAround, Enemies targets) const {
    std::erase_if(targets, [&](const Enemy& enemy) {
        return bool(CommonTools::RaycastFromTo(owner->playerCenter->Position(), enemy->BodyCenter(), kWalls));
    });
    return GetClosestEnemy(targets.empty() ? allAround : targets);
}

Enemy PlayerWeaponController::GetClosestEnemy(const Enemies& enemies) const {
    return std::ranges::min(enemies, {}, [&](const Enemy& enemy) {
        return (enemy->Position() - owner->playerCenter->Position()).Length();
    });
}

// Returns 1 when the hero looks to the right, and -1 to the left.
float PlayerWeaponController::Facing() const {
    return owner->facingRight ? 1.f : -1.f;
}

void PlayerWeaponController::AimStrike(Vec2 way) {
    initialMeleeScale = Facing();
    strikeRise = Vec2(way.x * initialMeleeScale, way.y).Angle();
    const bool isUpward = strikeRise > kUpward;
    for (const Ref<Animator>& part : {owner->anim, owner->upperBodyAnimator}) part->SetInt("MeleeType", isUpward);
}

// Points the strike's trail and its hit box. Without a target they follow the mouse, and with a pad stay level.
void PlayerWeaponController::MeleeTraceAndColliderRotation() {
    if (positionOfLastMeleeTarget == kNoMeleeTarget) {
        const Vec2 aim = owner->usesPad ? Vec2(1, 0) : owner->userControl->playerInput.aimDirection;
        AimStrike({std::abs(aim.x) * Facing(), aim.y});
    }
    TurnStrike(*meleeTrace, strikeRise, initialMeleeScale, meleeTraceScale);
    TurnStrike(meleeWeaponCollider->Object(), strikeRise, initialMeleeScale, {1, 1});
}
