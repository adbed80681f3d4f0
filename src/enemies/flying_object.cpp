#include "enemies/flying_object.h"

#include "combat/damageable_object_base.h"
#include "combat/projectiles/ammo.h"
#include "common/geometry.h"
#include "common/parts/effects.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "enemies/enemy_time.h"
#include "enemies/flyers/follow_player_flying_agent.h"
#include "enemies/parts/flippable_object.h"
#include "enemies/shooters/aiming.h"
#include "enemies/shooters/shooting_object.h"
#include "engine/animation/animator.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

namespace {
constexpr float kPushTime = 0.25f;   // seconds
constexpr float kChaseAfterHit = 7;  // seconds
constexpr float kFrozenGravity = 7;  // as for those who walk
constexpr float kGapToRock = 0.75f;  // units from a flyer's middle
constexpr float kBodyRadius = 0.35f; // units: its agent never takes it nearer to rock
constexpr float kRoamStep = 10;      // units from one point of its roaming to the next
constexpr float kRoamArrived = 3;    // units
constexpr float kGapToEntrance = 6;  // units: it never roams to where heroes come in
constexpr float kMuchNearer = 1.5f;  // a hero who is so many times nearer than a free flyer keeps makes it give way
constexpr float kInnerMargin = 0.3f; // units
constexpr Vec3 kAnkles{0, 0.2f};
}

Vec2 HitKnockback::Faded() const {
    const float left = std::max(0.f, 1 - timeSinceWasHit / kPushTime);
    return externalHitVelocity * (left * left * left);
}

void HitKnockback::Add(Vec2 push) {
    externalHitVelocity = Faded() + push;
    timeSinceWasHit = 0;
}

void HitKnockback::FixedUpdate() {
    timeSinceWasHit += Time::FixedDelta();
    if (timeSinceWasHit < kPushTime) GetComponent<FlyingObject>()->Move(Faded() * Time::FixedDelta());
}

void FlyingObject::Created() {
    initalAlwaysGoToPlayerValue = alwaysGoToPlayer;
    flippableObject = GetComponent<FlippableObject>();
    animator = GetComponentInChildren<Animator>();
    body = GetComponent<Body>();
    agent = GetComponent<FlyingAgent>();
    hitKnockback = Object().AddComponent<HitKnockback>();
    if (!agent) return;
    agent->maxSpeed *= EnemyPace();
    agent->closestIfUnreachable = true; // the hero may be where it can't get
}

void FlyingObject::Start() {
    Aiming::TargetRandomHero(player);
    explorationPoint = Position(); // from where it begins to roam
    Effects::Prepare(particleOnSee);
}

// Without this the agent would carry a frozen or stunned flyer on to its last destination.
void FlyingObject::Disabled() {
    if (agent) agent->Stop();
    if (const auto freeAgent = GetComponent<FollowPlayerFlyingAgent>()) freeAgent->targetPosition = Position();
}

void FlyingObject::SetSteering(bool steers) {
    SetEnabled(steers);
    if (agent) agent->SetEnabled(steers);
}

// Lets the flyer fly by itself, or leaves it to the physics: it drifts on then and, if its body has gravity, falls.
void FlyingObject::SetFlying(bool flies) {
    SetSteering(flies);
    if (flies)
        Float();
    else if (body)
        body->isKinematic = false;
}

// A kinematic body keeps its velocity, so one that was falling would sink for ever.
void FlyingObject::Float() {
    if (!body || body->isKinematic) return;
    body->isKinematic = true;
    body->velocity = {};
    body->gravityScale = 0;
}

// Moves sideways first and then up or down, so that the flyer slides along rock instead of stopping there.
void FlyingObject::Move(Vec2 step) {
    if (ignoreCollision) return SetPosition(Position() + Vec3(step));
    for (const Vec2 part : {Vec2{step.x, 0}, Vec2{0, step.y}}) {
        Vec2 freePart = part;
        if (const RayHit rock = Physics::Ray(Position(), part, part.Length() + kGapToRock, kWalls))
            freePart = part.Unit() * std::max(0.f, rock.distance - kGapToRock);
        // The ray passes beside a corner that the flyer would be pressed into.
        const Vec3 place = Position() + Vec3(freePart);
        std::array<Ref<Collider>, 1> corner;
        if (Physics::InCircle(place, kBodyRadius, kWalls, corner) == 0) SetPosition(place);
    }
}

// Moves away from the hero by one frame's step. `pace` is that step for a sixtieth of a second, sideways and upward.
void FlyingObject::StepBack(const PlatformerCharacter2D& hero, Vec2 pace) {
    const Vec2 away = (Vec2(Position()) - hero.thisCollider->Center()).Unit();
    Move(away * pace * (60 * Time::Delta()));
}

void FlyingObject::Update() {
    CountBusyEnemy(); // RandomDirectionShooters take turns by this count
    if (!agent) return;
    const Ref<DamageableObjectBase> health = GetComponent<DamageableObjectBase>();
    const bool isDead = health && health->isDead;
    if (isDead)
        StopForGood();
    else
        Steer();
}

void FlyingObject::StopForGood() {
    if (body) body->velocity = {};
    agent->SetEnabled(false);
}

// Called in each frame in which the flyer flies by itself. Chooses where it wants to go, and its agent takes it there.
void FlyingObject::Steer() {
    AdaptToCamouflage();
    Float(); // its body may have been left to the physics before
    FaceItsWay();
    damageTakenTime -= Time::Delta(); // what is left of the chase that a hit has begun
    const Aiming::Hero nearest = SessionData::FindInstance()->GetClosestPlayer(Object());
    if (!nearest) return;
    player = nearest;
    if (World::FindInstance()->CanEnemiesAttack()) ChaseOrRoam();
    agent->mass = float(isFollowingPlayer ? activeMass : idleMass);
}

// Some flyers follow a hero whom they don't see, but not while he is in camouflage.
void FlyingObject::AdaptToCamouflage() {
    const bool needsNoSight = initalAlwaysGoToPlayerValue;
    if (!needsNoSight || !player) return;
    if (GetComponent<Ammo>()) return; // guided projectiles, which fly by this class, too, are not deceived
    const bool isCamouflaged = ItemValue(player, Modifier::Camouflage) >= 1;
    alwaysGoToPlayer = !isCamouflaged;
}

// Turns the flyer to where it flies, and tilts its figure along its way. Chargers tilt theirs themselves.
void FlyingObject::FaceItsWay() {
    if (!flippableObject) return;
    const Vec2 way = agent->MovingDirection();
    if (way.x != 0 && flipToMovementDirection) flippableObject->SetFacingRight(way.x > 0);
    if (!GetComponent<ICharger>()) RotateTowardsDirection(way);
}

// A flyer follows a hero whom it sees, and else roams.
void FlyingObject::ChaseOrRoam() {
    const float distance = (player->playerCenter->Position() - Position()).Length();
    const bool seesHero = IsNearEnoughToSee(distance) && HasClearLineToHero();
    const bool wasFollowing = isFollowingPlayer;
    isFollowingPlayer = MustFollow() || seesHero || (wasFollowing && KeepsTrack(distance));

    if (isFollowingPlayer) {
        Follow(distance, seesHero);
        if (!wasFollowing) Aiming::ShowSign(particleOnSee, particleOnSeeTransform);
    } else {
        Explore();
        if (wasFollowing) explorationPoint = Position(); // it has lost him here, and roams from here from now on
    }
}

bool FlyingObject::IsNearEnoughToSee(float distance) const {
    return MustFollow() || distance < seePlayerRadius * Aiming::SightFactor(player);
}

// A flyer that follows a hero goes on when he hides near by, but loses him when he is farther away.
bool FlyingObject::KeepsTrack(float distance) const {
    return IsNearEnoughToSee(distance) && distance < followPlayerRadius;
}

// For some time after a hit the flyer follows its hero wherever he is, and some kinds always do.
bool FlyingObject::MustFollow() const {
    const bool wasHitLately = damageTakenTime > 0;
    return wasHitLately || alwaysGoToPlayer;
}

// The line ends just above the hero's feet, which may rest in the outline of the ground.
bool FlyingObject::HasClearLineToHero() const {
    return !CommonTools::RaycastFromTo(Position(), player->Position() + kAnkles, kWalls);
}

// Comes as near to its hero as its attack needs, and stays there. One that charges steers itself meanwhile.
void FlyingObject::Follow(float distance, bool isLineClear) {
    const Ref<ICharger> charger = GetComponent<ICharger>();
    if (charger && charger->HasOwnDestination()) return;
    const bool isChargeBlocked = charger && !charger->HasClearLine();
    const bool isNearEnough = distance <= minimumPlayerDistance && !isChargeBlocked && CanAttackAlong(isLineClear);
    if (!isNearEnough)
        Approach();
    else if (ignoreCollision)
        GiveWayToHero(distance);
    else
        agent->SetDestination(Position()); // stays where it is
}

// Returns false while rock is in the way of its attack, which doesn't matter to those that fly through it.
bool FlyingObject::CanAttackAlong(bool isLineClear) const {
    if (ignoreCollision) return true;
    const Ref<ShootingObject> shooter = GetComponent<ShootingObject>();
    return isLineClear && !(shooter && shooter->IsShotBlocked());
}

// A flyer that ignores rock stays beside its hero until he comes too near, and then flies to another point around him.
void FlyingObject::GiveWayToHero(float distance) {
    const float leastDistance = minimumPlayerDistance / kMuchNearer;
    const float room = distance - leastDistance;
    const bool isTooNear = room < kInnerMargin, hasJustComeTooNear = isTooNear && isInRange;
    isInRange = !isTooNear;
    if (hasJustComeTooNear) ChoosePointOnCircle();
}

void FlyingObject::ChoosePointOnCircle() {
    const auto freeAgent = GetComponent<FollowPlayerFlyingAgent>();
    if (freeAgent) freeAgent->targetPosition = freeAgent->FreePointAround(player->Position(), minimumPlayerDistance);
}

// One that ignores rock heads for another random point around him in each frame. From afar they all lie the same way.
void FlyingObject::Approach() {
    if (ignoreCollision)
        ChoosePointOnCircle();
    else
        agent->SetDestination(player->Position());
}

// Flies to the point that it has chosen. Once it is there, or if it can't get there, it chooses the next.
void FlyingObject::Explore() {
    const bool hasArrived = (explorationPoint - Vec2(Position())).Length() <= kRoamArrived;
    if (!hasArrived) {
        // If its agent can't get there, it takes the nearest point that it can reach as its goal.
        agent->SetDestination(explorationPoint);
        const bool canGetThere = agent->Goal() == explorationPoint;
        if (canGetThere) return;
    }
    ChooseExplorationPoint();
}

// Tries a random point a little way off. With rock in between the old one stays, and Explore asks again next time.
void FlyingObject::ChooseExplorationPoint() {
    const Vec2 candidate = explorationPoint + RandomDirection() * kRoamStep;
    const bool isClear = !CommonTools::RaycastFromTo(Position(), candidate, kWalls);
    if (isClear) explorationPoint = candidate;
    for (const Vec2 entrance : World::FindInstance()->currentLevel->description.entrancesPositions) {
        const bool wouldBlockEntrance = (entrance - explorationPoint).Length() < kGapToEntrance;
        if (wouldBlockEntrance) explorationPoint = Position();
    }
}

// Returns by how many degrees to tilt the figure, so that it points along `direction`.
float FlyingObject::CalculateRotation(Vec2 direction) const {
    const float fromRight = direction.Angle();
    const bool isStandingStill = fromRight == 0; // or flying straight to the right, which also needs no tilt
    if (!flippableObject || isStandingStill) return 0;
    const float fromLeft = Rotation(fromRight - 180).Signed();               // the figure is drawn facing left
    const float tilt = flippableObject->facingRight ? -fromRight : fromLeft; // mirrored, it tilts the other way
    return rotateToDirectionFactor * tilt;
}

void FlyingObject::RotateTowardsDirection(Vec2 direction) {
    if (animator) animator->Object().SetLocalRotation(Rotation(CalculateRotation(direction)));
}

void FlyingObject::RotateTowardsDirection(float angle, float speed) {
    SceneObject& figure = animator->Object();
    figure.SetLocalRotation(figure.LocalRotation().Toward(Rotation(angle), speed));
}

void FlyingObject::OnDamage() {
    damageTakenTime = kChaseAfterHit;
}

// Called when ice takes hold of the flyer, and when that ends. In the ice it falls, unless its kind stays in the air.
void FlyingObject::OnChangeIsFrozen(bool value) {
    if (!body) return;
    const bool isFrozen = value, falls = isFrozen && fallIfFrozen;
    body->gravityScale = falls ? kFrozenGravity : 0;
    if (falls)
        body->isKinematic = false;
    else
        Float();
}

// While it is poisoned, the flyer is only half as fast.
void FlyingObject::OnChangeIsPoison(bool isPoisoned) {
    const bool wasPoisoned = saveBeforePoison;
    if (!agent || wasPoisoned == isPoisoned) return;
    saveBeforePoison = isPoisoned;
    if (isPoisoned) {
        maxSpeed = agent->maxSpeed; // both are kept until the poison ends
        acceleration = agent->accelerationRate;
        agent->maxSpeed /= 2;
        agent->accelerationRate /= 2;
    } else {
        agent->maxSpeed = maxSpeed;
        agent->accelerationRate = acceleration;
    }
}
COMPONENT(HitKnockback)
COMPONENT(FlyingObject)
