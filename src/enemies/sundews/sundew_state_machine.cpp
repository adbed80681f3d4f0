#include "enemies/sundews/sundew_state_machine.h"

#include "common/current.h"
#include "common/geometry.h"
#include "common/parts/effects.h"
#include "enemies/enemy_time.h"
#include "enemies/parts/flippable_object.h"
#include "enemies/parts/invisible_object.h"
#include "engine/animation/animator.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"
#include "world/world.h"

namespace {
constexpr float kStemLength = 3, kWallStemLength = 1; // units from the roots to where its reach begins
constexpr float kHeadroom = 0.5f;                     // units between there and any rock
constexpr float kWithdrawn = 0.5f;                    // seconds until a hiding plant is out of harm's way
constexpr float kWallArc = 1.4137167f;                // radians to each side
constexpr float kHeadTurn = 360;                      // degrees a second

// Returns by how many radians a head turns, counter-clockwise from straight ahead, to look in this direction.
float RadiansFromAhead(Vec2 direction, bool facesRight) {
    const float fromRight = std::atan2(direction.y, direction.x);
    const bool isStraightRight = fromRight == 0;
    if (facesRight || isStraightRight) return fromRight; // it doesn't turn to what is straight behind it
    const float fromLeft = fromRight - kPi;
    const bool isOtherWayShorter = fromLeft < -kPi;
    return isOtherWayShorter ? fromLeft + 2 * kPi : fromLeft;
}
}

// Once it has withdrawn, the plant neither hurts nor is hit, until its next state switches its colliders on again.
void SundewStateMachine::StateHidden::Update() {
    CountBusyEnemy();                         // RandomDirectionShooters take turns by this count
    machine.invisibleObject->isHidden = true; // until its next state has come out
    const bool hasWithdrawn = machine.TimeInActiveState() > kWithdrawn;
    if (hasWithdrawn) {
        machine.damageCollider->SetEnabled(false);
        machine.hitCollider->SetEnabled(false);
    }
    const bool hasPrey = machine.CanAttackPlayer() && World::FindInstance()->CanEnemiesAttack();
    const bool wereRootsShot = machine.rootsRecentlyAttacked;
    if (hasPrey || wereRootsShot) Show();
}

// The plant comes out, and goes on in the state in which its kind attacks.
void SundewStateMachine::StateHidden::Show() {
    if (machine.rootsCollider) {
        machine.rootsCollider->SetEnabled(false); // they can be shot only while the head hides in them
        machine.rootsRecentlyAttacked = false;
    }
    for (const Ref<Animator>& part : {machine.headAnimator, machine.baseAnimator, machine.greenHeadAnimator})
        if (part) part->SetTrigger("Show");
    const SceneObject& roots = machine.baseAnimator->Object();
    Effects::Show(machine.particleOnShow, roots.Position(), roots.WorldRotation());
    machine.Shift(*machine.nextState);
}

void SundewStateMachine::StateHidden::OnLeave(State*) {
    if (machine.soundReveal) machine.soundReveal->Play(machine.Object());
}

// Each kind calls this in its own Start, and adds the state in which it attacks after that. The plant enters its first
// state, in which it hides, only at the first update, as this doesn't call the base's Start.
void SundewStateMachine::Start() {
    AddTwice<StateHidden>(*this);
    Aiming::TargetRandomHero(player);
    player = OrFirstHero(player); // it needs one even when no hero is in play
    hitCollider = GetComponent<Collider>();
    invisibleObject = GetComponent<InvisibleObject>();
    const bool growsOnWall = direction == Direction::Right || direction == Direction::Left;
    isLockedDirection = growsOnWall;
    Effects::Prepare(particleOnShow);
    LieHidden();
}

// At first nothing of the plant can be hit. Its parts stay as they are while the heroes are away.
void SundewStateMachine::LieHidden() {
    for (const Ref<Collider>& collider : {rootsCollider, damageCollider, hitCollider})
        if (collider) collider->SetEnabled(false);
    for (const Ref<Animator>& part : {headAnimator, baseAnimator, greenHeadAnimator})
        if (part) part->keepState = true;
}

bool SundewStateMachine::IsHidden() const {
    return dynamic_cast<StateHidden*>(CurrentState()) != nullptr;
}

// Returns true when the plant can reach its prey, and measures how far that is. If not, it takes the nearest hero.
bool SundewStateMachine::CanAttackPlayer() {
    const Vec2 head = EndOfStem(), prey = player->playerCenter->Position();
    playerDistance = (prey - head).Length();
    const bool isNear = IsInPlay(player) && playerDistance < reactionThreshold * Aiming::SightFactor(player);
    const bool isInReach = isNear && !CommonTools::RaycastFromTo(head, prey, kWalls);
    if (!isInReach) ChooseNearestPrey(); // for the next frame
    return isInReach;
}

void SundewStateMachine::ChooseNearestPrey() {
    if (const Aiming::Hero nearest = SessionData::FindInstance()->GetClosestPlayer(Object())) player = nearest;
}

// Returns where the head will be once the plant has come out. From there it looks for prey, and measures its reach.
// Under low rock the stem is shorter: with its head inside the rock the plant would never see a hero, and never come
// out.
Vec2 SundewStateMachine::EndOfStem() const {
    const float stem = isLockedDirection ? kWallStemLength : kStemLength;
    const Vec2 roots = baseAnimator->Position(), up = CommonTools::DirectionToVector3(direction);
    const Vec2 headroom = up * kHeadroom; // stays free between the head and the rock
    const RayHit rock = CommonTools::RaycastFromTo(roots + headroom, roots + up * (stem + kHeadroom), kWalls);
    return rock ? rock.point - headroom : roots + up * stem;
}

// Aims at the prey, and returns by how many radians the head has to turn for that, counter-clockwise from straight
// ahead. The aim is kept in `directionVector`, because the attack also pushes its victim that way.
float SundewStateMachine::TargetRotation() {
    const Vec2 head = rotatedTransform->Position() + CommonTools::DirectionToVector3(direction);
    const Vec2 prey = Vec2(player->playerCenter->Position()) + targetOffset;
    directionVector = (prey - head).Unit();
    return RadiansFromAhead(directionVector, flippableObject->facingRight);
}

// Looks toward its prey, and returns true when it sees a hero there. That may also be his friend on the way to him.
bool SundewStateMachine::IsSeeingPlayer() const {
    const Vec2 eye = enemyHead->Position();
    const RayHit hit = Physics::Ray(eye, Vec2(player->playerCenter->Position()) - eye, viewDistance, whatToHit);
    if (!hit) return false;
    const std::string& seen = hit.collider->Object().tag;
    return seen == "Player" || seen == "PlayerTrigger"; // his body, or his trigger
}

float SundewStateMachine::CalcPlayerDistance() const {
    return (player->playerCenter->Position() - enemyHead->Position()).Length();
}

bool SundewStateMachine::IsWithinItsArc() {
    return !isLockedDirection || std::abs(TargetRotation()) <= kWallArc;
}

void SundewStateMachine::FacePlayer() {
    if (!isLockedDirection) flippableObject->FlipToPlayer(player);
}

void SundewStateMachine::TurnHeadToward(float radians) {
    const Rotation now = rotatedTransform->WorldRotation(), target(radians / kDegrees);
    rotatedTransform->SetWorldRotation(now.Toward(target, kHeadTurn * Time::Delta()));
}

void SundewStateMachine::OnDestroyCustom() {
    HeroStats::IncrementStat(StatsNames::SundewsKilled, 1);
}
COMPONENT(SundewStateMachine)
