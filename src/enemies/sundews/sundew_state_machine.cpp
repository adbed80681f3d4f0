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
}

void SundewStateMachine::StateHidden::Update() {
    machine.invisibleObject->isHidden = true;
    if (machine.TimeInActiveState() > kWithdrawn) {
        machine.damageCollider->SetEnabled(false);
        machine.hitCollider->SetEnabled(false);
    }
    ++GameData::ObjectCounter;
    const bool hasPrey = machine.CanAttackPlayer() && World::FindInstance()->CanEnemiesAttack();
    if (hasPrey || machine.rootsRecentlyAttacked) Show();
}

void SundewStateMachine::StateHidden::Show() {
    if (machine.rootsCollider) {
        machine.rootsCollider->SetEnabled(false);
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

void SundewStateMachine::Start() {
    AddTwice<StateHidden>(*this);
    Aiming::ChooseTarget(player);
    player = OrFirstHero(player);
    hitCollider = GetComponent<Collider>();
    isLockedDirection = direction == Direction::Right || direction == Direction::Left;
    invisibleObject = GetComponent<InvisibleObject>();
    for (const Ref<Collider>& collider : {rootsCollider, damageCollider, hitCollider})
        if (collider) collider->SetEnabled(false);
    for (const Ref<Animator>& part : {headAnimator, baseAnimator, greenHeadAnimator})
        if (part) part->keepState = true;
    Effects::Prepare(particleOnShow);
}

bool SundewStateMachine::IsHidden() const {
    return dynamic_cast<StateHidden*>(CurrentState()) != nullptr;
}

bool SundewStateMachine::CanAttackPlayer() {
    const float stem = isLockedDirection ? kWallStemLength : kStemLength;
    const Vec2 roots = baseAnimator->Position(), up = CommonTools::DirectionToVector3(direction);
    // Under low rock the plant looks out from below it. From inside it would never see a hero, and never come out.
    const RayHit rock = CommonTools::RaycastFromTo(roots + up * kHeadroom, roots + up * (stem + kHeadroom), kWalls);
    const Vec2 head = rock ? rock.point - up * kHeadroom : roots + up * stem;
    const Vec2 prey = player->playerCenter->Position();
    playerDistance = (prey - head).Length();
    if (IsInPlay(player) && playerDistance < reactionThreshold * Aiming::SightFactor(player) &&
        !CommonTools::RaycastFromTo(head, prey, kWalls))
        return true;
    if (const Aiming::Hero nearest = SessionData::FindInstance()->GetClosestPlayer(Object())) player = nearest;
    return false;
}

float SundewStateMachine::TargetRotation() {
    const Vec2 from = rotatedTransform->Position() + CommonTools::DirectionToVector3(direction);
    directionVector = (Vec2(player->playerCenter->Position()) + targetOffset - from).Unit();
    float angle = std::atan2(directionVector.y, directionVector.x);
    if (!flippableObject->facingRight && angle != 0) angle -= kPi;
    return angle < -kPi ? angle + 2 * kPi : angle;
}

bool SundewStateMachine::IsSeeingPlayer() const {
    const Vec2 eye = enemyHead->Position();
    const RayHit hit = Physics::Ray(eye, Vec2(player->playerCenter->Position()) - eye, viewDistance, whatToHit);
    return hit && (hit.collider->Object().tag == "PlayerTrigger" || hit.collider->Object().tag == "Player");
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

float SundewStateMachine::TurnHeadToward(float radians) {
    const Rotation before = rotatedTransform->WorldRotation();
    rotatedTransform->SetWorldRotation(before.Toward(Rotation(radians / kDegrees), kHeadTurn * Time::Delta()));
    return before.Signed();
}

float SundewStateMachine::DangerTime() const {
    return TimeInActiveState() * GameMaster::EnemiesGlobalDangerFactor;
}

void SundewStateMachine::OnDestroyCustom() {
    HeroStats::IncrementStat(StatsNames::SundewsKilled, 1);
}
COMPONENT(SundewStateMachine)
