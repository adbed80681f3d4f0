#include "enemies/machines/shooting_state_machine.h"

#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "common/current.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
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

// Subclasses call this first, and then change what they do in another way.
void ShootingStateMachine::Start() {
    enemy = GetComponent<DamageableObjectEnemy>();
    if (!flippableObject) flippableObject = GetComponent<FlippableObject>();
    if (firearm) firePoint = firearm->firePoint;
    if (isAlwaysLookingAtPlayer) isLookingAtPlayer = true; // "always" is also while it sees him
    if (isAlwaysFirearmRotatable) isFirearmRotatable = true;
    if (whatToHit == LayerMask()) whatToHit = Aiming::SightLayers();
    timeToFire = Aiming::Hastened(timeToFire);
    Aiming::PrepareSign(fxSee_01, 1);
    Aiming::PrepareSign(fxSee_02, 1);

    player = OrFirstHero(nullptr); // never empty, although it has seen nobody yet
    playerSeenTransform = player->playerCenter;
    AddStates();
    StateMachineComponent::Start();
}

// The machine begins with the first of these states. The others are known by what they are for: a subclass that attacks
// in another way adds its own state later, and sets `shootingState` to that. All machines add their states with
// AddTwice, because devices tell each other a state by its number.
void ShootingStateMachine::AddStates() {
    AddTwice<StateInitial>(*this);
    seeingState = &AddTwice<StateIdleSeeing>(*this);
    notSeeingState = &AddTwice<StateIdleNotSeeing>(*this);
    shootingState = &AddTwice<StateShooting>(*this);
    closeAttackState = &AddTwice<StateCloseAttack>(*this);
}

void ShootingStateMachine::Update() {
    if (enemy->isDead || !player) return;
    StateMachineComponent::Update(); // comes first: the states act on what it saw in the previous frame
    seePlayer = SearchPlayer();
    viewDistanceModifier = Aiming::SightFactor(player);
    canAttackTimer -= Time::Delta();
    warning.cooldown -= Time::Delta();
    BecomeEliteOnce();
    ShowGlint(IsAboutToShoot());
}

// BecomeEliteOnce cannot run in Start, because the damage model rolls for an elite in its own Start.
void ShootingStateMachine::BecomeEliteOnce() {
    if (isEliteInitialized) return;
    isEliteInitialized = true;
    if (!enemy->isElite) return;
    if (firearm) firearm->isElite = true;
    delayOnDamage = 0;
    timeToFire *= eliteTimeToFireFactor2;
}

bool ShootingStateMachine::IsAboutToShoot() const {
    const State& state = *CurrentState();
    if (const auto* first = dynamic_cast<const StateInitial*>(&state))
        return seePlayer && canShoot && reactionTimeFirst - first->seeingPlayerTime < kWarningTime;
    return &state == shootingState || (&state == seeingState && canShoot && timeToFireNow < kWarningTime);
}

void ShootingStateMachine::ShowGlint(bool isShown) {
    if (glint) glint->SetActive(isShown);
}

float ShootingStateMachine::TimeToFire() const {
    return timeToFire / GameMaster::EnemiesGlobalDangerFactor * poisonModifier;
}

void ShootingStateMachine::OnDamage() {
    timeToFireNow += Aiming::DelayOfHit(delayOnDamage, enemy);
}

// A shot that it was winding up for dies with it.
void ShootingStateMachine::OnKill() {
    if (firearm) firearm->shoot = false;
    ShowGlint(false);
}

// In the ice the enemy waits twice as long between two shots. Only elites, bosses and machines shoot there at all.
void ShootingStateMachine::OnChangeIsFrozen(bool isFrozen) {
    const bool hasStarted = isEliteInitialized;
    if (!hasStarted || isFrozen == eliteFrozen) return;
    eliteFrozen = isFrozen;
    timeToFire *= isFrozen ? 2 : 0.5f;
}

bool ShootingStateMachine::HasTarget() {
    if (!IsInPlay(player)) Aiming::ChooseTarget(player);
    return IsInPlay(player);
}

// Called in each frame. Chooses `player`, the hero whom the enemy is after, and returns true when it sees him.
bool ShootingStateMachine::SearchPlayer() {
    const bool isSomebodyInView = TakeTargetInView();
    if (!isSomebodyInView) return false;
    const bool isSeen = SpotTarget();
    if (!isSeen) Aiming::ChooseTarget(player); // this one hides, so next time it may look for his friend
    return isSeen;
}

// Keeps its target while he is in view. If he isn't, a friend who has come nearer will do. Returns false for nobody.
bool ShootingStateMachine::TakeTargetInView() {
    if (!HasTarget()) return false;
    if (PlayerInViewDistance()) return true;
    const Aiming::Hero other = SessionData::FindInstance()->GetOtherAlivePlayer(player);
    const bool isOtherInView = other && IsInView(other);
    if (isOtherInView) player = other;
    return isOtherInView;
}

// Returns true when the enemy sees its target. It looks from the gun first, either from the muzzle or from behind it,
// and then from the head, which may see him over a cover that stops shots.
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

// Looks from the gun or the head to the very point that the machine saw.
bool ShootingStateMachine::HasClearLine() const {
    return std::ranges::any_of(std::array{secondFirePoint, enemyHead}, [&](const Ref<SceneObject>& eye) {
        if (!eye) return false;
        const Vec2 way = playerSeenTransform->Position() - eye->Position();
        return Aiming::Reaches(eye->Position(), way, way.Length(), whatToHit, player);
    });
}

float ShootingStateMachine::viewDistance() const {
    return Aiming::SightLength(xViewDistance, yViewDistance, viewDistanceModifier);
}

bool ShootingStateMachine::PlayerInViewDistance() const {
    return IsInView(player);
}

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

bool ShootingStateMachine::PlayerInCloseRange() {
    if (!hasAttackClose || viewDistanceModifier <= 0 || !IsInPlay(player)) return false;
    return (GetComponent<BoxCollider>()->Center() - player->playerCenter->Position()).Length() <= closeAttackDistance;
}

void ShootingStateMachine::RotateToPlayerDirection() {
    FlipToPlayer();
    if (isFirearmRotatable) AimFirearmAt(playerSeenTransform->Position());
    if (isLookingAtPlayer) HeadRotation(player->playerCenter->Position());
}

// While it sees nobody, the enemy still turns round to the nearest hero. Only with the "always" flags its gun and its
// head follow him, too.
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

// Turns the enemy round to the hero, if it can turn. The gun, which comes next, reads from `flippedThisFrame` whether
// it has just done so.
void ShootingStateMachine::FlipToPlayer() {
    const bool facedRight = flippableObject->facingRight;
    const bool mayTurnRound = flipsToPlayer && (alwaysFlipsToPlayer || seePlayer);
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

// Turns the gun toward `position` by one frame's step, but no further than the limits, in degrees from straight ahead.
void ShootingStateMachine::FirearmRotation(Vec2 position, int rotationSpeed, int upLimit, int downLimit) {
    const Vec2 alongBarrel = position - secondFirePoint->Position(); // which begins there
    const Rotation turn =
        Aiming::TurnAlong(alongBarrel, flippableObject->facingRight, float(upLimit), float(downLimit));
    FirearmRotation(turn.Degrees(), rotationSpeed);
}

void ShootingStateMachine::FirearmRotation(float directionAngle, int rotationSpeed) {
    targetRotation = Rotation(directionAngle);
    FirearmRotation(targetRotation, rotationSpeed, false);
}

void ShootingStateMachine::FirearmRotation(Rotation rotationQuaternion, int rotationSpeed, bool inverse) {
    const Rotation target = inverse ? Rotation(-rotationQuaternion.Degrees()) : rotationQuaternion;
    TurnGun(firearm, animatedFirearmRotation, target, float(rotationSpeed) * kTurnRate * Time::Delta());
}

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

bool ShootingStateMachine::IsAimed() const {
    if (!firearm || !isFirearmRotatable) return true;
    // The machine has just turned round, and its gun still points to where the hero was.
    if (flippedThisFrame) return false;
    return std::abs(Rotation(targetRotation.Degrees() - FirearmTurn().Degrees()).Signed()) < kAimed;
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

void ShootingStateMachine::ShowNoticing(const State* previousState) const {
    if (dynamic_cast<const StateInitial*>(previousState)) Aiming::ShowSign(fxSee_02, particleSeePoint);
    if (dynamic_cast<const StateIdleNotSeeing*>(previousState)) Aiming::ShowSign(fxSee_01, particleSeePoint);
}

void ShootingStateMachine::Watch(float wait) {
    actualTimeToFire = wait;
    Shift(*seeingState);
}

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

// Follows the hero with its gun, and shoots when `timeToFireNow` is over. That began with `actualTimeToFire`.
void ShootingStateMachine::StateIdleSeeing::Update() {
    // Hits put the shot off, but never beyond the whole wait.
    machine.timeToFireNow = std::min(machine.timeToFireNow, machine.actualTimeToFire) - Time::Delta();

    if (machine.PlayerInCloseRange()) return machine.Shift(*machine.closeAttackState);
    if (!machine.seePlayer) return machine.Shift(*machine.notSeeingState);

    machine.RotateToPlayerDirection();
    if (machine.timeToFireNow < kWarningTime) machine.warning.Sound(machine.beforeShootSound, machine.Object());
    // The wait is rounded to the nearest frame, so that a short glimpse is enough at any frame rate.
    const bool hasWaited = machine.timeToFireNow < Time::Delta() / 2;
    if (hasWaited && machine.IsAimed() && machine.canShoot) machine.Shift(*machine.shootingState);
}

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

// Waits for a moment, and strikes: `alreadyAttacked` is off from the beginning of the blow until it lands. The enemy
// goes back to shooting when the blow is over, or when the hero gets away.
void ShootingStateMachine::StateCloseAttack::Update() {
    machine.FlipToPlayer();
    if (machine.rotatableWhileAttacking) machine.FirearmRotation(Rotation(0), kLoweringSpeed, false);
    if (!machine.PlayerInCloseRange()) return machine.Watch(machine.TimeToFire());

    const bool wasCutShort = !alreadyAttacked && !IsBlowUnderWay(); // by a stun, or because the room was left
    if (wasCutShort) alreadyAttacked = true;

    const Animator& figure = *machine.animator;
    const float progress = figure.IsIn(kAttackClose) ? figure.StateTime() : 0; // of the blow, from 0 to 1
    const bool isWaiting = alreadyAttacked && progress == 0;
    if (isWaiting) return WaitToStrike();
    if (!alreadyAttacked && progress > Aiming::kBlowLands) LandBlow();
    if (progress > kBlowEnds) machine.Watch(machine.TimeToFire());
}

void ShootingStateMachine::StateCloseAttack::WaitToStrike() {
    actualToCloseAttackTime += Time::Delta();
    if (actualToCloseAttackTime >= machine.closeAttackTime) BeginBlow();
}

void ShootingStateMachine::StateCloseAttack::BeginBlow() {
    machine.animator->SetTrigger(kAttackClose);
    alreadyAttacked = false;
    actualToCloseAttackTime = 0;
}

void ShootingStateMachine::StateCloseAttack::LandBlow() {
    alreadyAttacked = true;
    Aiming::Strike(machine.player, *machine.enemy, machine.closeDamage, machine.closeAttackFeedbackModifier);
}

bool ShootingStateMachine::StateCloseAttack::IsBlowUnderWay() const {
    const Animator& figure = *machine.animator;
    const bool isComing = figure.GetBool(kAttackClose) || figure.NextState().name == kAttackClose.text;
    return isComing || figure.IsIn(kAttackClose);
}
COMPONENT(ShootingStateMachine)
