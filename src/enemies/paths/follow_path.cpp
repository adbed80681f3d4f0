#include "enemies/paths/follow_path.h"

#include "common/parts/effects.h"
#include "common/search.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "enemies/enemy_time.h"
#include "engine/animation/animator.h"
#include "hazards/platforms/moving_platform.h"
#include "presentation/sound/sound_trigger.h"
#include "world/persistent_object.h"
#include "world/variants/choose_variant.h"

namespace {
constexpr float kEasiest = 0.7f;                                         // of the speed
constexpr float kTurnsWithin = 4;                                        // units from a point
constexpr float kTurnsBy = 300;                                          // degrees a second
constexpr int kOneWay = int(PathDefinition::MoveType::OneDirection) + 1; // as GetMoveType counts
}

void FollowPath::Start() {
    if (!Path || replaced) return;
    _currentPoint = std::make_shared<PathDefinition::Enumerator>(Path->GetPathEnumerator());
    _currentPoint->MoveNext();
    if (!CurrentPoint()) return;
    StartPoint = CurrentPoint()->Position();
    if (hasInitialPosition)
        _currentPoint->MoveNext();
    else
        SetPosition(StartPoint);
    moveType = Path->GetMoveType();
    AdaptSpeedToRoom();
    if (reverse) _currentPoint->MoveNext();
    Effects::Prepare(onTargetParticles, 2);
}

void FollowPath::AdaptSpeedToRoom() {
    if (minimumSpeed == 0) minimumSpeed = kEasiest * Speed;
    if (maximumSpeed == 0) maximumSpeed = Speed;
    if (const auto chooser = CommonTools::GetComponentInParentsOrTheirChildren<ChooseVariant>(Object()))
        Speed = ::Lerp(minimumSpeed, maximumSpeed, chooser->chosenDifficulty);
}

void FollowPath::Update() {
    if (!CurrentPoint()) return;
    if (isOnTarget && Path->Points.size() == 1 && Position() == CurrentPoint()->Position()) return; // at home
    const float time = EnemyDelta();
    float step = time * Speed;
    // A fast object passes several points in a frame. One round is enough: all points may lie in one place.
    for (size_t passed = 0; step > 0 && passed <= Path->Points.size() && CurrentPoint(); ++passed) {
        step = Move(step);
        const float distance = (CurrentPoint()->Position() - Position()).Length();
        if (rotateOnPoint && distance < kTurnsWithin) LookAlongPath();
        if (distance > 0 && distance >= MaxDistanceToGoal) break;
        Arrive();
    }
    if (rotateOnPoint && targetRotation.IsSet())
        Object().SetLocalRotation(Object().LocalRotation().Toward(targetRotation, kTurnsBy * time));
    firstUpdate = false;
}

float FollowPath::Move(float step) {
    const Vec3 goal = CurrentPoint()->Position(), way = goal - Position();
    if (Type == FollowType::Lerp) {
        SetPosition(::Lerp(Position(), goal, step));
        return 0;
    }
    const float length = way.Length();
    if (length <= step) {
        SetPosition(goal);
        return step - length;
    }
    SetPosition(Position() + way * (step / length));
    return 0;
}

void FollowPath::LookAlongPath() {
    const std::vector<Ref<SceneObject>>& points = Path->Points;
    const auto current = std::find(points.rbegin(), points.rend(), CurrentPoint());
    if (points.size() < 2 || current == points.rend()) return;
    const Ref<SceneObject>& next = current == points.rbegin() ? points[1] : *std::prev(current);
    if (next) targetRotation = Rotation(Vec2(Position() - next->Position()).Angle());
}

void FollowPath::Arrive() {
    if (moveType == kOneWay && CurrentPoint() == Path->Points.back()) {
        const auto platform = GetComponent<MovingPlatform>();
        if (platform && platform->isDestroyingOnPathEnd)
            Destroy(Object()); // from the start it would carry along whoever stands there
        else
            SetPosition(StartPoint);
    }
    Effects::Show(onTargetParticles, Position());
    if (onTargetSound) onTargetSound->Play(Object());
    _currentPoint->MoveNext();
    if (!firstUpdate) isOnTarget = true;
    if (const auto self = GetComponent<PersistentObject>(); self && TorvexMultiplayer::IsHost())
        MachineSyncMessage::Send(*self);
}

void FollowPath::GetCopiedValues(const FollowPath& other) {
    Type = FollowType::MoveTowarda;
    Path = other.Path;
    Speed = other.Speed;
    minimumSpeed = other.minimumSpeed;
    maximumSpeed = other.maximumSpeed;
    MaxDistanceToGoal = other.MaxDistanceToGoal;
    _currentPoint = other._currentPoint;
    StartPoint = other.StartPoint;
    moveType = other.moveType;
    hasInitialPosition = other.hasInitialPosition;
    isOnTarget = other.isOnTarget;
    firstUpdate = other.firstUpdate;
    reverse = other.reverse;
    onTargetParticles = other.onTargetParticles;
    rotateOnPoint = other.rotateOnPoint;
    targetRotation = other.targetRotation;
    replaced = true;
}

void FollowPathWithMovingAnimation::Update() {
    if (isGoingToStopOnTarget && isOnTarget) isStopped = true;
    animator->SetBool("Move", !isStopped);
    if (isStopped) return;
    FollowPath::Update();
    if (!CurrentPoint()) return;
    const float x = Position().x, goal = CurrentPoint()->Position().x;
    if (x != goal) animator->SetInt("MovingDirection", x < goal); // straight up and down it keeps its direction
}
COMPONENT(FollowPath)
COMPONENT(FollowPathWithMovingAnimation)
