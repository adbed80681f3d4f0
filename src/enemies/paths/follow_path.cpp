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

// An object that has taken the place of another one is on its way already: see GetCopiedValues.
void FollowPath::Start() {
    if (!Path || replaced) return;
    _currentPoint = std::make_shared<PathDefinition::Enumerator>(Path->GetPathEnumerator());
    HeadForNextPoint(); // the first one
    const bool isPathEmpty = !CurrentPoint();
    if (isPathEmpty) return;
    BeginAtFirstPoint();
    moveType = Path->GetMoveType();
    AdaptSpeedToRoom();
    Effects::Prepare(onTargetParticles, 2);
}

// Some objects already stand between the first point and the second. `reverse` doesn't turn round, but skips a point.
void FollowPath::BeginAtFirstPoint() {
    StartPoint = CurrentPoint()->Position();
    const bool isOnItsWayToSecond = hasInitialPosition;
    if (isOnItsWayToSecond)
        HeadForNextPoint();
    else
        SetPosition(StartPoint);
    if (reverse) HeadForNextPoint();
}

// Called once. In a room whose difficulty was chosen, that sets the speed between its two limits. A limit that isn't
// given comes from the speed of the template.
void FollowPath::AdaptSpeedToRoom() {
    if (minimumSpeed == 0) minimumSpeed = kEasiest * Speed;
    if (maximumSpeed == 0) maximumSpeed = Speed;
    if (const auto chooser = CommonTools::GetComponentInParentsOrTheirChildren<ChooseVariant>(Object()))
        Speed = ::Lerp(minimumSpeed, maximumSpeed, chooser->chosenDifficulty);
}

// Moves the object along its path. With `rotateOnPoint` it also turns, whenever it comes near a point.
void FollowPath::Update() {
    if (!CurrentPoint() || IsAtOnlyPoint()) return;
    const float time = EnemyDelta();
    MoveAlongPath(time * Speed);
    if (rotateOnPoint && targetRotation.IsSet())
        Object().SetLocalRotation(Object().LocalRotation().Toward(targetRotation, kTurnsBy * time));
    firstUpdate = false; // which Arrive asks for
}

// On a path of a single point the object would else arrive there again in every frame.
bool FollowPath::IsAtOnlyPoint() const {
    return Path->Points.size() == 1 && isOnTarget && Position() == CurrentPoint()->Position();
}

// A fast object passes several points in one step, but at most one round of them, as all may lie in one place.
void FollowPath::MoveAlongPath(float step) {
    float stepLeft = step;
    for (size_t passed = 0; stepLeft > 0 && passed <= Path->Points.size() && CurrentPoint(); ++passed) {
        stepLeft = Move(stepLeft);
        const float distance = (CurrentPoint()->Position() - Position()).Length();
        if (rotateOnPoint && distance < kTurnsWithin) LookAlongPath();
        const bool hasArrived = distance == 0 || distance < MaxDistanceToGoal; // which may be 0
        if (!hasArrived) return;
        Arrive();
    }
}

// Moves toward the current point, and returns what is left of the step there. With `Lerp` a step is a share of the way.
float FollowPath::Move(float step) {
    const Vec3 goal = CurrentPoint()->Position(), way = goal - Position();
    if (Type == FollowType::Lerp) {
        SetPosition(::Lerp(Position(), goal, step));
        return 0;
    }
    const float distance = way.Length();
    const bool arrives = distance <= step;
    SetPosition(arrives ? goal : Position() + way * (step / distance));
    return arrives ? step - distance : 0;
}

// Near a point the object begins to turn toward the next one.
void FollowPath::LookAlongPath() {
    const Ref<SceneObject> next = NextPointOfRing();
    if (!next) return;
    const Vec2 awayFromNext = Position() - next->Position(); // the object is drawn facing left
    targetRotation = Rotation(awayFromNext.Angle());
}

// Returns the point after the current one. The last point of a ring lies where the first is, so the second comes next.
Ref<SceneObject> FollowPath::NextPointOfRing() const {
    const std::vector<Ref<SceneObject>>& points = Path->Points;
    if (points.size() < 2) return nullptr;
    if (points.back() == CurrentPoint()) return points[1];
    // Searched from the end, as the later entry counts for a point that is listed twice.
    for (size_t next = points.size() - 1; next > 0; --next)
        if (points[next - 1] == CurrentPoint()) return points[next];
    return nullptr;
}

// The object has reached a point. It shows that, and heads for the next one.
void FollowPath::Arrive() {
    const bool isAtEndOfOneWay = moveType == kOneWay && CurrentPoint() == Path->Points.back();
    if (isAtEndOfOneWay) LeaveEnd(); // first, as it shows its arrival at the start, to which that may take it
    Effects::Show(onTargetParticles, Position());
    if (onTargetSound) onTargetSound->Play(Object());
    HeadForNextPoint();
    const bool hasOnlyBegun = firstUpdate; // the point is the one where it stood from the beginning
    if (!hasOnlyBegun) isOnTarget = true;
    TellClientWhereItIs();
}

void FollowPath::TellClientWhereItIs() const {
    const Ref<PersistentObject> self = GetComponent<PersistentObject>();
    if (self && TorvexMultiplayer::IsHost()) MachineSyncMessage::Send(*self);
}

// From the end of a one-way path the object goes back to the start at once. Some platforms vanish instead, because they
// would carry along whoever stands at the start.
void FollowPath::LeaveEnd() {
    const Ref<MovingPlatform> platform = GetComponent<MovingPlatform>();
    if (platform && platform->isDestroyingOnPathEnd)
        Destroy(Object()); // at the end of this frame
    else
        SetPosition(StartPoint);
}

// Called when this object takes the place of `other`, which is hidden from then on. It goes on from where that one is.
void FollowPath::GetCopiedValues(const FollowPath& other) {
    CopySettings(other);
    CopyProgress(other);
    replaced = true; // so Start doesn't begin anew
}

// All but the sound, and the way of moving: this one keeps a constant speed.
void FollowPath::CopySettings(const FollowPath& other) {
    Type = FollowType::MoveTowarda;
    Path = other.Path;
    Speed = other.Speed;
    minimumSpeed = other.minimumSpeed;
    maximumSpeed = other.maximumSpeed;
    MaxDistanceToGoal = other.MaxDistanceToGoal;
    hasInitialPosition = other.hasInitialPosition;
    reverse = other.reverse;
    onTargetParticles = other.onTargetParticles;
    rotateOnPoint = other.rotateOnPoint;
}

void FollowPath::CopyProgress(const FollowPath& other) {
    _currentPoint = other._currentPoint; // they may share it, as only this one still moves
    StartPoint = other.StartPoint;
    moveType = other.moveType;
    isOnTarget = other.isOnTarget;
    firstUpdate = other.firstUpdate;
    targetRotation = other.targetRotation;
}

// `isGoingToStopOnTarget` stops it at a point. Whoever means a later one switches `isOnTarget` off before.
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
