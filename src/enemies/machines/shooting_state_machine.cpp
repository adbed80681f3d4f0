#include "enemies/machines/shooting_state_machine.h"

#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "common/current.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "enemies/enemy_time.h"
#include "enemies/parts/flippable_object.h"
#include "engine/physics/collider.h"
#include "engine/time.h"
#include "hero/figure/animated_rotation.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"
#include "world/world.h"

namespace {
constexpr float kWarningTime = 0.5f; // seconds before a shot
constexpr float kAimed = 1;          // degrees that the gun may be off
constexpr int kLoweringSpeed = 360;  // of the gun, for a blow
constexpr float kBlowEnds = 0.9f;    // of its animation
constexpr AnimatorName kAttackClose = "AttackClose";
}

// Subclasses call this in their own Start. What they change after that still counts, from the first update on.
void ShootingStateMachine::Start() {
    enemy = GetComponent<DamageableObjectEnemy>();
    if (!flippableObject) flippableObject = GetComponent<FlippableObject>();
    if (firearm) firePoint = firearm->firePoint;
    player = OrFirstHero(nullptr); // it has seen nobody yet, but must always have somebody to turn to
    playerSeenTransform = player->playerCenter;
    CompleteSettings();
    Aiming::PrepareSign(fxSee_01, 1);
    Aiming::PrepareSign(fxSee_02, 1);
    AddStates();
    StateMachineComponent::Start();
}

// Works out what the template leaves open.
void ShootingStateMachine::CompleteSettings() {
    if (isAlwaysLookingAtPlayer) isLookingAtPlayer = true; // "always" is also while it sees him
    if (isAlwaysFirearmRotatable) isFirearmRotatable = true;
    const bool hasOwnLayers = whatToHit != LayerMask();
    if (!hasOwnLayers) whatToHit = Aiming::SightLayers();
    timeToFire = Aiming::Hastened(timeToFire); // for one of the challenges
}

// The machine begins with the first of these states. A subclass that attacks in another way adds its own state later,
// and sets `shootingState` to that.
void ShootingStateMachine::AddStates() {
    AddTwice<StateInitial>(*this);
    seeingState = &AddTwice<StateIdleSeeing>(*this);
    notSeeingState = &AddTwice<StateIdleNotSeeing>(*this);
    shootingState = &AddTwice<StateShooting>(*this);
    closeAttackState = &AddTwice<StateCloseAttack>(*this);
}

// Lets the current state act, and then looks for a hero. So a state always acts on what was seen in the frame before.
void ShootingStateMachine::Update() {
    if (enemy->isDead || !player) return;
    StateMachineComponent::Update();
    seePlayer = SearchPlayer();
    viewDistanceModifier = Aiming::SightFactor(player);
    canAttackTimer -= Time::Delta();
    warning.cooldown -= Time::Delta();
    BecomeEliteOnce();
    ShowGlint(IsAboutToShoot());
}

// An elite shoots faster. Start would be too early for this, as the damage model rolls for an elite in its own Start.
void ShootingStateMachine::BecomeEliteOnce() {
    if (isEliteInitialized) return;
    isEliteInitialized = true; // for others than elites, too
    if (!enemy->isElite) return;
    if (firearm) firearm->isElite = true;
    delayOnDamage = 0;
    timeToFire *= eliteTimeToFireFactor2;
}

// Before its first attack the enemy waits for its reaction time, and after that for a countdown.
bool ShootingStateMachine::IsAboutToShoot() const {
    const State* const state = CurrentState();
    if (state == shootingState) return true;
    if (!canShoot) return false;
    if (state == seeingState) return timeToFireNow < kWarningTime;
    const auto* const firstState = dynamic_cast<const StateInitial*>(state);
    if (!firstState || !seePlayer) return false;
    const float reactionTimeLeft = reactionTimeFirst - firstState->seeingPlayerTime;
    return reactionTimeLeft < kWarningTime;
}

void ShootingStateMachine::ShowGlint(bool isShown) {
    if (glint) glint->SetActive(isShown);
}

float ShootingStateMachine::TimeToFire() const {
    return timeToFire / EnemyPace() * poisonModifier;
}

void ShootingStateMachine::OnDamage() {
    timeToFireNow += Aiming::DelayOfHit(delayOnDamage, enemy);
}

// A shot that it was winding up for dies with it.
void ShootingStateMachine::OnKill() {
    if (firearm) firearm->shoot = false;
    ShowGlint(false);
}

// Elites, bosses and machines still shoot in the ice, but only half as often. `eliteFrozen` is on for all of them.
void ShootingStateMachine::OnChangeIsFrozen(bool isFrozen) {
    const bool hasChanged = isFrozen != eliteFrozen;
    if (!HasActed() || !hasChanged) return;
    eliteFrozen = isFrozen;
    timeToFire *= isFrozen ? 2 : 0.5f;
}

// A target who is out of play is given up for another hero. Returns false when there is none.
bool ShootingStateMachine::HasTarget() {
    if (!IsInPlay(player)) Aiming::TargetRandomHero(player);
    return IsInPlay(player);
}

// Called once in each frame. Chooses whom the enemy is after, `player`, and returns true when it sees him.
bool ShootingStateMachine::SearchPlayer(bool checkCanShoot, bool overridePlayer) {
    const bool holdsFireAtCover = checkCanShoot, givesUpWhoHides = overridePlayer; // depends on the kind of enemy
    const bool isSomebodyInView = TakeTargetInView();
    if (!isSomebodyInView) return false;
    const bool isSeen = SpotTarget();
    if (isSeen && holdsFireAtCover) canShoot = !isSeenByHead;         // the head looks over cover that stops shots
    if (!isSeen && givesUpWhoHides) Aiming::TargetRandomHero(player); // for the next frame
    return isSeen;
}

// Keeps its target while he is in view, and else takes his friend. Returns false when neither is in view.
bool ShootingStateMachine::TakeTargetInView() {
    if (!HasTarget()) return false;
    if (PlayerInViewDistance()) return true;
    const Aiming::Hero other = SessionData::FindInstance()->GetOtherAlivePlayer(player);
    const bool isOtherInView = other && IsInView(other);
    if (isOtherInView) player = other;
    return isOtherInView;
}

// The enemy looks from its gun first, and then from its head, which may see the target over a cover that stops shots.
bool ShootingStateMachine::SpotTarget() {
    isSeenByHead = false;
    if (alwaysSeePlayer) {
        playerSeenTransform = player->playerCenter;
        return true;
    }
    const Ref<SceneObject>& gunSight = lookFromFirePoint ? firePoint : secondFirePoint;
    const bool isSeenFromGun = gunSight && SpotTargetFrom(gunSight->Position());
    if (isSeenFromGun) return true;
    isSeenByHead = enemyHead && SpotTargetFrom(enemyHead->Position());
    return isSeenByHead;
}

// Looks for the target's middle, his head and his feet, and remembers the first that it sees.
bool ShootingStateMachine::SpotTargetFrom(Vec2 eye) {
    for (const Ref<SceneObject>& point : {player->playerCenter, player->playerTop, player->playerBottom}) {
        if (!point || !Aiming::Reaches(eye, point->Position() - eye, viewDistance(), whatToHit, player)) continue;
        playerSeenTransform = point;
        return true;
    }
    return false;
}

// Returns true when nothing stands between the part of the hero that the machine saw last and its gun or its head.
bool ShootingStateMachine::HasClearLine() const {
    for (const Ref<SceneObject>& eye : {secondFirePoint, enemyHead}) {
        if (!eye) continue;
        const Vec2 way = playerSeenTransform->Position() - eye->Position();
        if (Aiming::Reaches(eye->Position(), way, way.Length(), whatToHit, player)) return true;
    }
    return false;
}

float ShootingStateMachine::viewDistance() const {
    return Aiming::SightLength(xViewDistance, yViewDistance, viewDistanceModifier);
}

bool ShootingStateMachine::PlayerInViewDistance() const {
    return IsInView(player);
}

// Asks for the box alone, not for walls. One part of the hero may be near enough, and another one level with the enemy.
bool ShootingStateMachine::IsInView(const Aiming::Hero& hero) const {
    const float width = Aiming::SightFactor(hero) * float(xViewDistance) * GameOptions::aspectRatioModifier;
    const float height = Aiming::SightFactor(hero) * float(yViewDistance);
    bool isNear = false, isLevel = false;
    for (const Ref<SceneObject>& point : {hero->playerCenter, hero->playerTop, hero->playerBottom}) {
        const Vec2 way = point->Position() - Position();
        isNear |= std::abs(way.x) <= width;
        isLevel |= std::abs(way.y) <= height;
    }
    return isNear && isLevel;
}

// Returns true when the enemy can strike, and the hero is near enough for that.
bool ShootingStateMachine::PlayerInCloseRange() {
    if (!hasAttackClose || viewDistanceModifier <= 0 || !IsInPlay(player)) return false;
    return (GetComponent<BoxCollider>()->Center() - player->playerCenter->Position()).Length() <= closeAttackDistance;
}

// Called in each frame in which the enemy sees a hero.
void ShootingStateMachine::RotateToPlayerDirection() {
    FlipToPlayer();
    if (isFirearmRotatable) AimFirearmAt(playerSeenTransform->Position());
    if (isLookingAtPlayer) HeadRotation(player->playerCenter->Position());
}

// Called in each frame in which the enemy sees nobody. Some kinds still turn to the nearest hero.
void ShootingStateMachine::NotSeeingRotateToPlayerDirection() {
    const Vec2 hero = WhomItFaces()->playerCenter->Position();
    FlipToPlayer();
    if (isAlwaysFirearmRotatable) AimFirearmAt(hero);
    if (isAlwaysLookingAtPlayer) HeadRotation(hero);
}

// Turns the gun by one frame's step, but not in the frame in which the whole enemy has turned round.
void ShootingStateMachine::AimFirearmAt(Vec2 place) {
    if (!flippedThisFrame) FirearmRotation(place, firearmRotationSpeed);
}

// Turns the enemy round to the hero. Its gun turns after this, but not in a frame in which all of it has turned round.
void ShootingStateMachine::FlipToPlayer() {
    const bool facedRight = flippableObject->facingRight;
    const bool turnsToHidden = alwaysFlipsToPlayer;
    const bool mayTurnRound = flipsToPlayer && (seePlayer || turnsToHidden);
    if (mayTurnRound) flippableObject->FlipToPlayer(WhomItFaces());
    flippedThisFrame = flippableObject->facingRight != facedRight;
}

// While it sees nobody, `player` changes at random between two heroes, and it would shake if it turned to each.
Aiming::Hero ShootingStateMachine::WhomItFaces() const {
    const Aiming::Hero nearest = seePlayer ? nullptr : SessionData::FindInstance()->GetClosestPlayer(Object());
    return nearest ? nearest : player;
}

void ShootingStateMachine::HeadRotation(Vec2 targetPosition) {
    Aiming::TurnHead(*enemyHead, Position().x, targetPosition, float(upHeadLimit), float(downHeadLimit));
}

void ShootingStateMachine::FirearmRotation(Vec2 position, int rotationSpeed) {
    FirearmRotation(position, rotationSpeed, upFirearmLimit, downFirearmLimit);
}

// Turns the gun toward `position` by one frame's step. The limits are degrees up and down from straight ahead.
void ShootingStateMachine::FirearmRotation(Vec2 position, int rotationSpeed, int upLimit, int downLimit) {
    const Vec2 toTarget = position - Vec2(secondFirePoint->Position()); // from behind the muzzle
    const Rotation turn = Aiming::TurnAlong(toTarget, flippableObject->facingRight, float(upLimit), float(downLimit));
    FirearmRotation(turn.Degrees(), rotationSpeed);
}

void ShootingStateMachine::FirearmRotation(float directionAngle, int rotationSpeed) {
    targetRotation = Rotation(directionAngle);
    FirearmRotation(targetRotation, rotationSpeed, /*inverse=*/false);
}

void ShootingStateMachine::FirearmRotation(Rotation rotationQuaternion, int rotationSpeed, bool inverse) {
    const Rotation target = inverse ? Rotation(-rotationQuaternion.Degrees()) : rotationQuaternion;
    TurnGun(firearm, animatedFirearmRotation, target, float(rotationSpeed) * kTurnRate * Time::Delta());
}

// Turns the gun toward `target`, by `step` degrees at most. Where its hand is animated, that one turns it.
void ShootingStateMachine::TurnGun(const Ref<Firearm>& gun, const Ref<AnimatedRotation>& hand, Rotation target,
                                   float step) const {
    if (hand)
        hand->targetAngle = hand->targetAngle.Toward(target, step);
    else
        Aiming::SetTurn(gun->Object(), Object(), Aiming::TurnOf(gun->Object(), Object()).Toward(target, step));
}

Rotation ShootingStateMachine::FirearmTurn() const {
    return animatedFirearmRotation ? animatedFirearmRotation->targetAngle : Aiming::TurnOf(firearm->Object(), Object());
}

// Returns true when the gun points to where it turns. One that can't turn always does.
bool ShootingStateMachine::IsAimed() const {
    if (!firearm || !isFirearmRotatable) return true;
    // The machine has just turned round, and its gun still points to where the hero was.
    if (flippedThisFrame) return false;
    const float degreesOff = Rotation(targetRotation.Degrees() - FirearmTurn().Degrees()).Signed();
    return std::abs(degreesOff) < kAimed;
}

Vec2 ShootingStateMachine::Barrel() const {
    return firePoint->Position() - secondFirePoint->Position();
}

void ShootingStateMachine::SetShootingDirection(Vec2 direction) {
    firearm->shootingDirection = direction;
}

// Without a gun it only goes through the motions.
void ShootingStateMachine::Shoot() {
    animator->SetTrigger("Shoot");
    if (!firearm) return;
    SetShootingDirection(Barrel());
    firearm->InitShoot();
}

// Shows that the enemy has noticed a hero: with one sign for the first time, and another for each later one.
void ShootingStateMachine::ShowNoticing(const State* previousState) const {
    if (dynamic_cast<const StateInitial*>(previousState)) Aiming::ShowSign(fxSee_02, particleSeePoint);
    if (dynamic_cast<const StateIdleNotSeeing*>(previousState)) Aiming::ShowSign(fxSee_01, particleSeePoint);
}

// Keeps its gun on the hero, and shoots after `wait` seconds.
void ShootingStateMachine::Watch(float wait) {
    actualTimeToFire = wait;
    Shift(*seeingState);
}

// Called by a state when its attack is over. The enemy waits for the next one, or looks for the hero if he has hidden.
void ShootingStateMachine::EndAttack() {
    if (seePlayer)
        Watch(TimeToFire());
    else
        Shift(*notSeeingState);
}

// Before its first attack the enemy must have seen a hero for as long as it takes to react.
void ShootingStateMachine::StateInitial::Update() {
    if (machine.seePlayer) {
        seeingPlayerTime += Time::Delta();
        machine.RotateToPlayerDirection();
    } else {
        seeingPlayerTime = 0;
        machine.NotSeeingRotateToPlayerDirection();
    }
    const bool hasReacted = seeingPlayerTime >= machine.reactionTimeFirst;
    const bool mayAttack = World::FindInstance()->CanEnemiesAttack() && machine.canAttackTimer <= 0;
    if (!hasReacted || !mayAttack) return;
    machine.flippableObject->FlipToPlayer(machine.player);
    machine.Shift(machine.fireOnceAfterNoticingPlayer ? *machine.shootingState : *machine.seeingState);
}

void ShootingStateMachine::StateIdleSeeing::OnEnter(State* previousState) {
    machine.ShowNoticing(previousState);
    machine.timeToFireNow = machine.actualTimeToFire;
}

// The enemy counts down to its shot while it sees a hero. It strikes instead when he comes close.
void ShootingStateMachine::StateIdleSeeing::Update() {
    const float wholeWait = machine.actualTimeToFire; // beyond which no hit puts the shot off
    machine.timeToFireNow = std::min(machine.timeToFireNow, wholeWait) - Time::Delta();
    if (machine.PlayerInCloseRange())
        machine.Shift(*machine.closeAttackState);
    else if (machine.seePlayer)
        AimUntilShot();
    else
        machine.Shift(*machine.notSeeingState);
}

// Called in each frame of the countdown. The shot needs a gun that points at the hero by then.
void ShootingStateMachine::StateIdleSeeing::AimUntilShot() {
    machine.RotateToPlayerDirection();
    const float secondsLeft = machine.timeToFireNow;
    if (secondsLeft < kWarningTime) machine.warning.Sound(machine.beforeShootSound, machine.Object());
    // The wait is rounded to the nearest frame, so that a short glimpse is enough at any frame rate.
    const bool hasWaited = secondsLeft < Time::Delta() / 2;
    if (hasWaited && machine.IsAimed() && machine.canShoot) machine.Shift(*machine.shootingState);
}

// Looks round for a hero. Once one is in sight again, the enemy needs its reaction time before it shoots.
void ShootingStateMachine::StateIdleNotSeeing::Update() {
    if (machine.seePlayer)
        machine.Watch(machine.reactionTime);
    else
        machine.NotSeeingRotateToPlayerDirection();
}

void ShootingStateMachine::StateShooting::OnEnter(State* previousState) {
    hasAlreadyShot = false;
    machine.ShowNoticing(previousState);
}

// Fires in the first frame of this state, and stays in it until the gun is done.
void ShootingStateMachine::StateShooting::Update() {
    if (!hasAlreadyShot) {
        hasAlreadyShot = true;
        machine.Shoot();
        if (machine.initShootSound) machine.initShootSound->Play(machine.Object());
    }
    const bool isGunStillFiring = machine.firearm && machine.firearm->shoot;
    if (!isGunStillFiring) machine.EndAttack();
}

void ShootingStateMachine::StateCloseAttack::OnEnter(State*) {
    alreadyAttacked = true;
    actualToCloseAttackTime = 0;
}

// Called while the hero is close. The enemy waits for a moment, and strikes. It shoots again when he gets away.
void ShootingStateMachine::StateCloseAttack::Update() {
    machine.FlipToPlayer();
    if (machine.rotatableWhileAttacking) machine.FirearmRotation(Rotation(0), kLoweringSpeed, /*inverse=*/false);
    if (!machine.PlayerInCloseRange()) return machine.Watch(machine.TimeToFire());
    GiveUpBlowIfCutShort();
    const bool isStriking = HasBlowToLand() || ProgressOfBlow() != 0; // a blow goes on after it has landed
    if (isStriking)
        GoOnWithBlow();
    else
        WaitToStrike();
}

// A stun may end the animation before the blow has landed, and so may heroes who leave the room.
void ShootingStateMachine::StateCloseAttack::GiveUpBlowIfCutShort() {
    const bool wasCutShort = HasBlowToLand() && !IsBlowUnderWay();
    if (wasCutShort) alreadyAttacked = true; // so that it begins another one
}

// Returns how much of the blow's animation has been played, from 0 to 1. Between two blows it is 0.
float ShootingStateMachine::StateCloseAttack::ProgressOfBlow() const {
    const Animator& figure = *machine.animator;
    return figure.IsIn(kAttackClose) ? figure.StateTime() : 0;
}

// Called in each frame of a blow. It lands in the middle of its animation, and at the end the enemy shoots again.
void ShootingStateMachine::StateCloseAttack::GoOnWithBlow() {
    const float progress = ProgressOfBlow();
    if (HasBlowToLand() && progress > Aiming::kBlowLands) {
        alreadyAttacked = true;
        Aiming::Strike(machine.player, *machine.enemy, machine.closeDamage, machine.closeAttackFeedbackModifier);
    }
    if (progress > kBlowEnds) machine.Watch(machine.TimeToFire());
}

// Called in each frame until the next blow, which it begins when the enemy has waited for long enough.
void ShootingStateMachine::StateCloseAttack::WaitToStrike() {
    actualToCloseAttackTime += Time::Delta();
    if (actualToCloseAttackTime < machine.closeAttackTime) return;
    machine.animator->SetTrigger(kAttackClose);
    alreadyAttacked = false;
    actualToCloseAttackTime = 0;
}

// Returns true from the trigger that begins a blow to the end of its animation. The two have the same name, and the
// trigger stays on until the animator has reacted to it.
bool ShootingStateMachine::StateCloseAttack::IsBlowUnderWay() const {
    const Animator& figure = *machine.animator;
    const bool isComing = figure.GetBool(kAttackClose) || figure.NextState().name == kAttackClose.text;
    return isComing || figure.IsIn(kAttackClose);
}
COMPONENT(ShootingStateMachine)
