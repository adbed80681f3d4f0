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

// By MeleeWeaponType.
constexpr Ref<SoundEventEmitter> PlatformerCharacter2D::*kSwings[] = {
    &PlatformerCharacter2D::soundMeleeLight, &PlatformerCharacter2D::soundMeleeMedium,
    &PlatformerCharacter2D::soundMeleeHeavy, &PlatformerCharacter2D::soundMeleeFryingPan};

// `side` is where the strike goes, also when the figure that it hangs on has turned round since.
void Point(SceneObject& part, float rise, float side, Vec2 size) {
    const float mirror = part.Parent()->WorldScale().x * side < 0 ? -1.f : 1.f;
    part.SetLocalRotation(Rotation(rise * mirror));
    part.SetLocalScale({size.x * mirror, size.y, 1});
}
}

void PlayerWeaponController::ReadMelee() {
    if (!meleeWeaponCollider || !owner->userControl) return; // before the first room
    const InputPlayer& keys = *owner->controller;
    if (GameData::FindInstance()->gameMode == GameData::GameMode::RhythmBased) {
        if (!keys.IsHeld("Melee") || !IsOnFreshBeat()) return;
        if (!isAttackingMelee) rhythmBasedBeatFired = GameMaster::gm->rhythmBasedTime->currentBeat;
    } else {
        bool& shared = owner->userControl->playerInput.melee;
        const bool isPressed = owner->isLocalPlayer ? keys.WasPressed("Melee") : shared;
        if (owner->isLocalPlayer && isPressed) shared = true;
        if (!(isPressed || queuedMeleeAttack) || owner->tutorialBlockMelee) return;
        queuedMeleeAttack = isAttackingMelee;
    }
    if (IsAiming()) timeSinceWasInCombat = 0; // the strike goes where he aims, and else where he runs
    if (!isAttackingMelee) owner->FlipIfNeeded();
    MeleeAttack();
}

// Help with aiming may still point a stick's aim at an enemy behind a hero who runs away.
bool PlayerWeaponController::IsAiming() const {
    if (!owner->isLocalPlayer) return true; // the other device says where
    if (owner->usesPad) return crosshair && crosshair->rawAimInput != Vec2();
    return !GameMaster::gm->controllerManager->IsMouseLeft();
}

void PlayerWeaponController::MeleeAttack() {
    if (isAttackingMelee) return;
    meleeTraceScale = {Random(0.9f, 1.1f), Random(0.9f, 1.1f)};
    if (const Ref<PlayerActionPopup> hints = GetComponentInChildren<PlayerActionPopup>(kInactiveToo))
        hints->timeSinceLastMeleeAttack = 0;
    const int swing =
        timeSinceLastMeleeAttack < maxTimeOfDifferentMeleeAnim && owner->anim->GetInt("MeleeAnim") == 1 ? 2 : 1;
    owner->upperBodyAnimator->SetInt("HandHoldingWeapon", firearms.empty() ? 1 : std::min(firearms[0]->handHolding, 2));
    for (const Ref<Animator>& part : {owner->anim, owner->upperBodyAnimator, owner->doubleWeaponRightHandAnimator}) {
        if (!part) continue;
        // The speed is set for each strike, because a figure forgets it whenever its hero is switched off.
        part->SetFloat("MeleeSpeedModifier", owner->meleeWeapon ? owner->meleeWeapon->animationSpeedModifier : 1);
        part->SetInt("MeleeAnim", swing);
        part->SetTrigger("Melee");
    }
    if (firearms.size() > 1 && firearms[1]->Object().IsActive()) { // that hand strikes
        firearms[1]->Object().SetActive(false);
        blockWhenDoubleHandedWeapon = true;
    }
    if (owner->headAnimator) owner->headAnimator->SetBool("Shooting", true);

    FindClosestEnemyForMeleeAttack();
    isAttackingMelee = isWindingUp = true;
    timeSinceLastMeleeAttack = 0;
    MeleeTraceAndColliderRotation();
    if (owner->meleeWeapon) ((*owner).*kSwings[Index(owner->meleeWeapon->meleeWeaponType)])->Play();
}

// Asked in every frame, so that a strike also ends soundly when somebody else breaks it off.
void PlayerWeaponController::FinishMeleeAttack() {
    if (!meleeWeaponCollider) return;
    const float time = timeSinceLastMeleeAttack;
    if (isAttackingMelee && isWindingUp) { // however long a frame is, the hit box gets one
        isWindingUp = time < kHitsFrom;
        meleeWeaponCollider->SetEnabled(!isWindingUp);
        return;
    }
    if (time >= kIsOver) isAttackingMelee = false;
    if (time >= kHitsUntil || !isAttackingMelee) meleeWeaponCollider->SetEnabled(false);
    if (isAttackingMelee || !blockWhenDoubleHandedWeapon) return;
    if (firearms.size() > 1 && !firearms[1]->Object().IsActive()) {
        firearms[1]->Object().SetActive(true);
        owner->anim->CrossFade("Idle", kBackAtAim, kStrikeLayer);
    }
    if (time >= kPairFiresAgain) blockWhenDoubleHandedWeapon = false;
}

Routine PlayerWeaponController::MiniPause(float time) {
    co_await Seconds(kSinksIn);
    Vec2& velocity = owner->thisRigidbody->velocity;
    velocity.y = std::max(0.f, velocity.y);
    owner->timeManager->MiniPause(kStandstill, time);
}

void PlayerWeaponController::FindClosestEnemyForMeleeAttack() {
    closestEnemyForMeleeAttack = nullptr;
    positionOfLastMeleeTarget = kNoMeleeTarget;
    if (owner->usesPad && owner->isDashing) return;
    std::vector<Enemy> candidates;
    for (const Ref<Collider>& near :
         Physics::InCircle(owner->playerCenter->Position(), kSight, LayerMask{"Enemy", "Barrel"}))
        if (const Enemy enemy = near->GetComponent<DamageableObjectEnemy>(); enemy && !enemy->isDead)
            candidates.push_back(enemy);

    // Enemies count before things, and whatever is behind the hero only for a player who leaves both sticks alone.
    const bool isIdle = owner->usesPad && crosshair && crosshair->rawAimInput == Vec2() && owner->movementInput == 0 &&
                        !owner->isDashing && !isShooting;
    std::vector<Enemy> targets;
    for (const auto& [things, behindToo] : {std::pair{false, false}, {false, isIdle}, {true, isIdle}}) {
        for (const Enemy& enemy : candidates)
            if (IsLifeless(enemy->damageInfo.source) == things && (behindToo || IsEnemyInFrontOfPlayer(enemy)))
                targets.push_back(enemy);
        if (!targets.empty()) break;
    }
    if (targets.empty()) return;

    closestEnemyForMeleeAttack = ChooseClosestEnemyInFront(candidates, targets);
    if (isIdle && !IsEnemyInFrontOfPlayer(closestEnemyForMeleeAttack)) {
        owner->Flip();
        crosshair->lastPadInput = {Facing(), 0};
        crosshair->UpdatePosition(crosshair->lastPadInput);
    }
    positionOfLastMeleeTarget = closestEnemyForMeleeAttack->BodyCenter();
    const Vec2 way = positionOfLastMeleeTarget - meleeTrace->Position();
    AimStrike(std::abs(way.y) < kLevel || way.Length() < kClose ? Vec2(Facing(), 0) : way);
}

bool PlayerWeaponController::IsEnemyInFrontOfPlayer(const Enemy& damageableObjectEnemy) const {
    return (damageableObjectEnemy->Position().x - owner->playerCenter->Position().x) * Facing() > -kAbove;
}

Enemy PlayerWeaponController::ChooseClosestEnemyInFront(const std::vector<Enemy>& enemiesInFront,
                                                        std::vector<Enemy> actualEnemiesInFrontList) const {
    std::erase_if(actualEnemiesInFrontList, [&](const Enemy& enemy) {
        return bool(CommonTools::RaycastFromTo(owner->playerCenter->Position(), enemy->BodyCenter(), kWalls));
    });
    return GetClosestEnemy(actualEnemiesInFrontList.empty() ? enemiesInFront : actualEnemiesInFrontList);
}

Enemy PlayerWeaponController::GetClosestEnemy(const std::vector<Enemy>& enemiesInFront) const {
    return std::ranges::min(enemiesInFront, {}, [&](const Enemy& enemy) {
        return (enemy->Position() - owner->playerCenter->Position()).Length();
    });
}

float PlayerWeaponController::Facing() const {
    return owner->facingRight ? 1.f : -1.f;
}

void PlayerWeaponController::AimStrike(Vec2 way) {
    initialMeleeScale = Facing();
    strikeRise = Vec2(way.x * initialMeleeScale, way.y).Angle();
    for (const Ref<Animator>& part : {owner->anim, owner->upperBodyAnimator})
        part->SetInt("MeleeType", strikeRise > kUpward);
}

// Without a target a strike follows the mouse, and with a pad stays level.
void PlayerWeaponController::MeleeTraceAndColliderRotation() {
    if (positionOfLastMeleeTarget == kNoMeleeTarget) {
        const Vec2 aim = owner->usesPad ? Vec2(1, 0) : owner->userControl->playerInput.aimDirection;
        AimStrike({std::abs(aim.x) * Facing(), aim.y});
    }
    Point(*meleeTrace, strikeRise, initialMeleeScale, meleeTraceScale);
    Point(meleeWeaponCollider->Object(), strikeRise, initialMeleeScale, {1, 1});
}
