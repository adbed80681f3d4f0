#include "enemies/flying_object.h"

#include "combat/damageable_object_base.h"
#include "combat/projectiles/ammo.h"
#include "common/geometry.h"
#include "common/parts/effects.h"
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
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
constexpr float kBody = 0.35f;       // units around its middle: its agent never takes it nearer to rock
constexpr float kRoamStep = 10;      // units from one point of its roaming to the next
constexpr float kRoamArrived = 3;    // units
constexpr float kGapToEntrance = 6;  // units: it never roams to where heroes come in
constexpr float kInnerCircle = 1.5f; // a free flyer gives way at its distance divided by this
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
    agent->maxSpeed *= GameMaster::EnemiesGlobalDangerFactor;
    agent->closestIfUnreachable = true;
}

void FlyingObject::Start() {
    Aiming::ChooseTarget(player);
    explorationPoint = Position();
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

void FlyingObject::SetFlying(bool flies) {
    SetSteering(flies);
    if (flies)
        Float();
    else if (body)
        body->isKinematic = false;
}

// A kinematic body keeps its velocity, so one that was falling would sink for ever.
void FlyingObject::Float() {
    if (!body || std::exchange(body->isKinematic, true)) return;
    body->velocity = {};
    body->gravityScale = 0;
}

void FlyingObject::Move(Vec2 step) {
    if (ignoreCollision) return SetPosition(Position() + Vec3(step));
    for (Vec2 part : {Vec2{step.x, 0}, Vec2{0, step.y}}) {
        if (const RayHit rock = Physics::Ray(Position(), part, part.Length() + kGapToRock, kWalls))
            part = part.Unit() * std::max(0.f, rock.distance - kGapToRock);
        // The ray passes beside a corner that the flyer would be pressed into.
        const Vec3 place = Position() + Vec3(part);
        std::array<Ref<Collider>, 1> corner;
        if (Physics::InCircle(place, kBody, kWalls, corner) == 0) SetPosition(place);
    }
}

void FlyingObject::StepBack(const PlatformerCharacter2D& hero, Vec2 pace) {
    Move((Vec2(Position()) - hero.thisCollider->Center()).Unit() * pace * (60 * Time::Delta()));
}

void FlyingObject::Update() {
    ++GameData::ObjectCounter;
    if (!agent) return;
    if (const auto health = GetComponent<DamageableObjectBase>(); health && health->isDead) {
        if (body) body->velocity = {};
        return agent->SetEnabled(false);
    }
    if (initalAlwaysGoToPlayerValue && player && !GetComponent<Ammo>())
        alwaysGoToPlayer = ItemValue(player, Modifier::Camouflage) < 1;
    Float();
    FaceItsWay();
    damageTakenTime -= Time::Delta();

    const Aiming::Hero nearest = SessionData::FindInstance()->GetClosestPlayer(Object());
    if (!nearest) return;
    player = nearest;
    if (World::FindInstance()->CanEnemiesAttack()) ChaseOrRoam();
    agent->mass = float(isFollowingPlayer ? activeMass : idleMass);
}

void FlyingObject::FaceItsWay() {
    if (!flippableObject) return;
    const Vec2 way = agent->MovingDirection();
    if (way.x != 0 && flipToMovementDirection) flippableObject->SetFacingRight(way.x > 0);
    if (!GetComponent<ICharger>()) RotateTowardsDirection(way);
}

void FlyingObject::ChaseOrRoam() {
    const float distance = (player->playerCenter->Position() - Position()).Length();
    const bool isForced = damageTakenTime > 0 || alwaysGoToPlayer, wasFollowing = isFollowingPlayer;
    const bool isInSight = isForced || distance < seePlayerRadius * Aiming::SightFactor(player);
    // The line ends just above the hero's feet, which may rest in the outline of the ground.
    const bool isLineClear = isInSight && !CommonTools::RaycastFromTo(Position(), player->Position() + kAnkles, kWalls);
    isFollowingPlayer = isInSight && (isLineClear || isForced || (wasFollowing && distance < followPlayerRadius));

    if (isFollowingPlayer) {
        Steer(distance, isLineClear);
        if (!wasFollowing) Aiming::ShowSign(particleOnSee, particleOnSeeTransform);
    } else {
        Explore();
        if (wasFollowing) explorationPoint = Position();
    }
}

void FlyingObject::Steer(float distance, bool isLineClear) {
    const Ref<ICharger> charger = GetComponent<ICharger>();
    if (charger && charger->HasOwnDestination()) return;
    const Ref<ShootingObject> shooter = GetComponent<ShootingObject>();
    const bool isWayClear = isLineClear && !(shooter && shooter->IsShotBlocked());
    if (distance > minimumPlayerDistance || (!isWayClear && !ignoreCollision) || (charger && !charger->HasClearLine()))
        Approach();
    else if (!ignoreCollision)
        agent->SetDestination(Position());
    else if (distance - minimumPlayerDistance / kInnerCircle >= kInnerMargin)
        isInRange = true;
    else if (std::exchange(isInRange, false))
        Approach();
}

void FlyingObject::Approach() {
    if (!ignoreCollision)
        agent->SetDestination(player->Position());
    else if (const auto freeAgent = GetComponent<FollowPlayerFlyingAgent>())
        freeAgent->targetPosition = freeAgent->FreePointAround(player->Position(), minimumPlayerDistance);
}

void FlyingObject::Explore() {
    if ((explorationPoint - Vec2(Position())).Length() > kRoamArrived) {
        agent->SetDestination(explorationPoint);
        if (agent->Goal() == explorationPoint) return;
    }
    const Vec2 candidate = explorationPoint + RandomDirection() * kRoamStep;
    if (!CommonTools::RaycastFromTo(Position(), candidate, kWalls)) explorationPoint = candidate;
    for (const Vec2 entrance : World::FindInstance()->currentLevel->description.entrancesPositions)
        if ((entrance - explorationPoint).Length() < kGapToEntrance) explorationPoint = Position();
}

float FlyingObject::CalculateRotation(Vec2 direction) const {
    const float angle = direction.Angle();
    if (!flippableObject || angle == 0) return 0;
    return rotateToDirectionFactor * (flippableObject->facingRight ? -angle : Rotation(angle - 180).Signed());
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

void FlyingObject::OnChangeIsFrozen(bool value) {
    if (!body) return;
    const bool falls = value && fallIfFrozen;
    body->gravityScale = falls ? kFrozenGravity : 0;
    if (falls)
        body->isKinematic = false;
    else
        Float();
}

void FlyingObject::OnChangeIsPoison(bool isPoisoned) {
    if (!agent || std::exchange(saveBeforePoison, isPoisoned) == isPoisoned) return;
    if (isPoisoned) {
        maxSpeed = agent->maxSpeed;
        acceleration = agent->accelerationRate;
    }
    const float share = isPoisoned ? 0.5f : 1;
    agent->maxSpeed = maxSpeed * share;
    agent->accelerationRate = acceleration * share;
}
COMPONENT(HitKnockback)
COMPONENT(FlyingObject)
