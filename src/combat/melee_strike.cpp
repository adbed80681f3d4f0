// A hero's strike: whom it is meant for, where it points, and when it can hit.
#include "combat/damage/kinds.h"
#include "combat/damage_enemy_on_contact.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/melee_weapon.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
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

constexpr float kTargetsWithin = 8.5f;           // units from the hero
constexpr float kAbove = 1;                      // units to either side that are neither in front nor behind
constexpr float kLevel = 1, kClose = 3;          // units: at who is hardly higher, or so near, the swing is level
constexpr float kUpward = 45;                    // degrees
constexpr int kLevelSwing = 0, kUpwardSwing = 1; // by the animators' MeleeType
constexpr float kSinksIn = 0.025f;               // seconds from the hit to the pause, so that it is seen
constexpr float kStandstill = 0.0001f;           // of the game's speed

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

// Whoever has just struck needs no hint for a while that he can.
void DelayMeleeHint(const PlayerWeaponController& hands) {
    const Ref<PlayerActionPopup> hints = hands.GetComponentInChildren<PlayerActionPopup>(kInactiveToo);
    if (hints) hints->timeSinceLastMeleeAttack = 0;
}

// Plays a strike on one part of the hero's figure.
void PlaySwing(Animator& part, int direction, float speed) {
    part.SetFloat("MeleeSpeedModifier", speed); // anew each time: it is forgotten whenever the hero is switched off
    part.SetInt("MeleeAnim", direction);
    part.SetTrigger("Melee");
}
}

// Lets the hero strike if his player wants it. Called in every frame.
void PlayerWeaponController::StrikeIfWanted() {
    if (!meleeWeaponCollider || !owner->userControl) return; // before the first room
    if (IsRhythmGame())
        StrikeOnBeat();
    else
        StrikeOnPress();
}

// In the rhythm mode the button may be held: each beat brings a strike.
void PlayerWeaponController::StrikeOnBeat() {
    const bool isWanted = owner->controller->IsHeld("Melee") && IsOnFreshBeat();
    if (!isWanted) return;
    FollowAimWhenTurning();
    if (isAttackingMelee) return; // the beat is still free for a shot
    UseUpBeat();
    TurnAndStrike();
}

// A press during a strike brings the next one, as soon as this one is over.
void PlayerWeaponController::StrikeOnPress() {
    const bool isPressed = ReadAndRecordMelee();
    const bool isWanted = (isPressed || queuedMeleeAttack) && !owner->tutorialBlockMelee;
    if (!isWanted) return;
    FollowAimWhenTurning();
    queuedMeleeAttack = isAttackingMelee;
    if (!isAttackingMelee) TurnAndStrike();
}

// A hero in combat turns to where he aims, any other one to where he runs. A remote hero's device sends his aim.
void PlayerWeaponController::FollowAimWhenTurning() {
    if (!owner->isLocalPlayer || IsPlayerAiming()) timeSinceWasInCombat = 0;
}

void PlayerWeaponController::TurnAndStrike() {
    owner->FlipIfNeeded();
    MeleeAttack();
}

// A friend's press has come from his device, into `playerInput`. A press here is noted there, to be sent to him.
bool PlayerWeaponController::ReadAndRecordMelee() {
    Platformer2DUserControl& control = *owner->userControl;
    if (!owner->isLocalPlayer) return control.playerInput.melee;
    const bool isPressed = owner->controller->WasPressed("Melee");
    if (isPressed) control.playerInput.melee = true;
    return isPressed;
}

// A crosshair doesn't tell that: help with aiming may hold it on an enemy behind a hero who runs away.
bool PlayerWeaponController::IsPlayerAiming() const {
    if (owner->usesPad) return IsAimingWithStick();
    const bool isMouseAtRest = GameMaster::gm->controllerManager->IsMouseLeft();
    return !isMouseAtRest;
}

// Begins a strike at an enemy nearby, or where the player aims. From the next frame on FinishMeleeAttack continues it.
void PlayerWeaponController::MeleeAttack() {
    if (isAttackingMelee) return;
    ShowStrike(); // as long as `timeSinceLastMeleeAttack` is that of the strike before
    isAttackingMelee = true;
    isWindingUp = true;
    timeSinceLastMeleeAttack = 0;
    PutSecondGunAway();
    FindClosestEnemyForMeleeAttack();
    MeleeTraceAndColliderRotation(); // toward that enemy, if there is one
    DelayMeleeHint(*this);
}

// Lets the strike be seen and heard.
void PlayerWeaponController::ShowStrike() {
    meleeTraceScale = {Random(0.9f, 1.1f), Random(0.9f, 1.1f)}; // no two strikes look alike
    SwingArm();
    if (owner->headAnimator) owner->headAnimator->SetBool("Shooting", true); // his face is the same as when he fires
    if (owner->meleeWeapon) SwingSound(*owner, owner->meleeWeapon->meleeWeaponType)->Play();
}

// Plays the strike on the hero's figure. One that soon follows another swings back, if that one has swung forth.
void PlayerWeaponController::SwingArm() const {
    constexpr int kForth = 1, kBack = 2;                                  // as the figure's animators know them
    const bool wasLastForth = owner->anim->GetInt("MeleeAnim") == kForth; // they still have that of the last strike
    const bool followsSoon = timeSinceLastMeleeAttack < maxTimeOfDifferentMeleeAnim;
    const int direction = followsSoon && wasLastForth ? kBack : kForth;
    const float speed = owner->meleeWeapon ? owner->meleeWeapon->animationSpeedModifier : 1;
    owner->upperBodyAnimator->SetInt("HandHoldingWeapon", HandsInUse());
    for (const Ref<Animator>& part : {owner->anim, owner->upperBodyAnimator, owner->doubleWeaponRightHandAnimator})
        if (part) PlaySwing(*part, direction, speed);
}

// Returns how many hands the hero's guns need: 1 or 2. The other hand is free for a strike.
int PlayerWeaponController::HandsInUse() const {
    const bool needBothHands = !firearms.empty() && firearms[0]->handHolding != Firearm::kOneHand;
    return needBothHands ? 2 : 1;
}

// With a gun in each hand, one of them has to make room for the strike.
void PlayerWeaponController::PutSecondGunAway() {
    if (firearms.size() < 2 || !firearms[1]->Object().IsActive()) return;
    firearms[1]->Object().SetActive(false);
    blockWhenDoubleHandedWeapon = true;
}

// Called in every frame, with or without a strike: continues one, and clears up once there is none.
void PlayerWeaponController::FinishMeleeAttack() {
    if (!meleeWeaponCollider) return;
    if (isAttackingMelee) ContinueStrike();
    const bool isStillGoingOn = isAttackingMelee; // ContinueStrike may have ended it
    if (isStillGoingOn) return;
    meleeWeaponCollider->SetEnabled(false);          // a strike that was broken off must not hit
    if (blockWhenDoubleHandedWeapon) ReturnToPair(); // whose second gun had made room for the strike
}

// A strike winds up, hits for a moment, and swings on. However long a frame is, the strike hits for a whole one.
void PlayerWeaponController::ContinueStrike() {
    if (isWindingUp) {
        isWindingUp = timeSinceLastMeleeAttack < kHitsFrom;
        meleeWeaponCollider->SetEnabled(!isWindingUp);
        return;
    }
    if (timeSinceLastMeleeAttack >= kHitsUntil) meleeWeaponCollider->SetEnabled(false);
    if (timeSinceLastMeleeAttack >= kIsOver) isAttackingMelee = false;
}

// The second gun of a pair is back in its hand right after a strike, but the pair fires only a little later.
void PlayerWeaponController::ReturnToPair() {
    const bool isSecondGunAway = firearms.size() > 1 && !firearms[1]->Object().IsActive();
    if (isSecondGunAway) {
        firearms[1]->Object().SetActive(true);
        owner->anim->CrossFade("Idle", kBackAtAim, kStrikeLayer);
    }
    if (timeSinceLastMeleeAttack >= kPairFiresAgain) blockWhenDoubleHandedWeapon = false;
}

// Lets a hit be felt: once it is seen, the game stands still for `time` real seconds, and the hero stops falling.
Routine PlayerWeaponController::MiniPause(float time) {
    co_await Seconds(kSinksIn);
    Vec2& velocity = owner->thisRigidbody->velocity;
    velocity.y = std::max(0.f, velocity.y);
    owner->timeManager->MiniPause(kStandstill, time);
}

// Despite its name it also aims the strike at that enemy. Without one the strike follows the player's aim.
void PlayerWeaponController::FindClosestEnemyForMeleeAttack() {
    closestEnemyForMeleeAttack = ChooseTarget();
    if (closestEnemyForMeleeAttack) {
        TurnTo(closestEnemyForMeleeAttack);
        AimStrikeAt(*closestEnemyForMeleeAttack);
    } else {
        positionOfLastMeleeTarget = kNoMeleeTarget;
    }
}

// Returns the enemy or thing whom the strike is meant for, if there is one. With a pad a hero who dashes strikes ahead.
Enemy PlayerWeaponController::ChooseTarget() const {
    const bool strikesAhead = owner->usesPad && owner->isDashing;
    if (strikesAhead) return nullptr;
    const Enemies around = EnemiesAround();
    const Enemies targets = ChooseTargets(around, /*includesBehind=*/IsPadAtRest());
    return targets.empty() ? nullptr : ChooseClosestEnemyInFront(around, targets);
}

// True when the player doesn't say where his hero looks, who then turns to whom he strikes.
bool PlayerWeaponController::IsPadAtRest() const {
    const bool isMoving = owner->movementInput != 0 || owner->isDashing;
    const bool isAiming = crosshair && crosshair->rawAimInput != Vec2();
    return owner->usesPad && crosshair && !isMoving && !isAiming && !isShooting;
}

void PlayerWeaponController::AimStrikeAt(const DamageableObjectEnemy& enemy) {
    positionOfLastMeleeTarget = enemy.BodyCenter();
    const Vec2 way = positionOfLastMeleeTarget - meleeTrace->Position();
    const bool isLevel = std::abs(way.y) < kLevel || way.Length() < kClose;
    AimStrike(isLevel ? Vec2(Facing(), 0) : way);
}

PlayerWeaponController::Enemies PlayerWeaponController::EnemiesAround() const {
    Enemies found;
    const LayerMask layers = CommonTools::EnemyAndBarrelLayerMask();
    for (const Ref<Collider>& near : Physics::InCircle(owner->playerCenter->Position(), kTargetsWithin, layers)) {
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

// Turns the hero round to an enemy behind him, and his aim as well, unless the player himself says where he looks.
void PlayerWeaponController::TurnTo(const Enemy& enemy) {
    if (!IsPadAtRest() || IsEnemyInFrontOfPlayer(enemy)) return;
    owner->Flip();
    crosshair->lastPadInput = {Facing(), 0};
    crosshair->UpdatePosition(crosshair->lastPadInput);
}

// Whoever is right above or below the hero counts as in front of him.
bool PlayerWeaponController::IsEnemyInFrontOfPlayer(const Enemy& enemy) const {
    const float ahead = (enemy->Position().x - owner->playerCenter->Position().x) * Facing();
    return ahead > -kAbove;
}

// Returns the nearest of the `targets` that no wall hides. If all are hidden, it may be any enemy around the hero.
Enemy PlayerWeaponController::ChooseClosestEnemyInFront(const Enemies& allAround, const Enemies& targets) const {
    const auto isBehindWall = [&](const Enemy& enemy) {
        return bool(CommonTools::RaycastFromTo(owner->playerCenter->Position(), enemy->BodyCenter(), kWalls));
    };
    Enemies inTheOpen = targets;
    std::erase_if(inTheOpen, isBehindWall);
    return GetClosestEnemy(inTheOpen.empty() ? allAround : inTheOpen);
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

// A strike without a target follows the mouse. For a player with a pad it stays level.
void PlayerWeaponController::PointStrikeByAim() {
    const Vec2 aim = owner->usesPad ? Vec2(1, 0) : owner->userControl->playerInput.aimDirection;
    AimStrike({std::abs(aim.x) * Facing(), aim.y});
}

// Points the strike as steeply as `way`, and to the side to which the hero looks now.
void PlayerWeaponController::AimStrike(Vec2 way) {
    initialMeleeScale = Facing(); // the side of the strike, which it keeps when he turns round
    const Vec2 asIfToTheRight{way.x * Facing(), way.y};
    strikeDegreesUp = asIfToTheRight.Angle();
    const int swing = strikeDegreesUp > kUpward ? kUpwardSwing : kLevelSwing;
    for (const Ref<Animator>& part : {owner->anim, owner->upperBodyAnimator}) part->SetInt("MeleeType", swing);
}

// Turns the strike's trail and hit box to where it is aimed: at its target, or else where the player aims now.
void PlayerWeaponController::MeleeTraceAndColliderRotation() {
    const bool hasTarget = positionOfLastMeleeTarget != kNoMeleeTarget;
    if (!hasTarget) PointStrikeByAim();
    PointPartOfStrike(*meleeTrace, meleeTraceScale);
    PointPartOfStrike(meleeWeaponCollider->Object(), /*size=*/{1, 1});
}

// The trail and the hit box hang on the hero. If he has turned round during the strike, they are mirrored back.
void PlayerWeaponController::PointPartOfStrike(SceneObject& part, Vec2 size) const {
    const float sideOfHero = part.Parent()->WorldScale().x, sideOfStrike = initialMeleeScale;
    const bool hasHeroTurnedRound = sideOfHero * sideOfStrike < 0;
    const float mirror = hasHeroTurnedRound ? -1.f : 1.f;
    part.SetLocalRotation(Rotation(strikeDegreesUp * mirror));
    part.SetLocalScale({size.x * mirror, size.y, 1});
}
