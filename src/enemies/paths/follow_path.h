#pragma once
#include "enemies/paths/path_definition.h"

class Animator;
class SoundTrigger;

// Moves its object along a path, from point to point: saws, platforms, turrets on rails, enemies, parts of bosses.
class FollowPath : public Component {
public:
    CLASS_ENUM(FollowType, MoveTowarda, Lerp) // constant speed; or slowing toward each point
    FollowType Type = FollowType::MoveTowarda;
    Ref<PathDefinition> Path;
    float Speed = 1; // units a second
    // The speeds in the easiest and hardest rooms. 0 means 0.7 times `Speed` for the minimum, and `Speed` for the
    // maximum.
    float minimumSpeed = 0, maximumSpeed = 0;
    float MaxDistanceToGoal = 0.2f;  // near enough to go on to the next point
    bool hasInitialPosition = false; // begins where it stands, on its way to the second point
    bool reverse = false;            // begins one point further on
    Ref<SceneObject> onTargetParticles;
    Ref<SoundTrigger> onTargetSound;
    bool rotateOnPoint = false; // turns with the path
    FIELDS(Type, Path, Speed, minimumSpeed, maximumSpeed, MaxDistanceToGoal, hasInitialPosition, reverse,
           onTargetParticles, onTargetSound, rotateOnPoint)
    NEEDS("parameters: Move? MovingDirection?")

    std::shared_ptr<PathDefinition::Enumerator> _currentPoint; // null before Start
    Vec3 StartPoint;                                           // where a one-way follower restarts
    int moveType = 0;                                          // see PathDefinition::GetMoveType
    bool isOnTarget = false;                                   // it has reached a point since its first frame
    bool firstUpdate = true;
    Rotation targetRotation;
    bool replaced = false; // it has replaced another follower

    void GetCopiedValues(const FollowPath& other); // continues from where `other` is

    void Start() override;
    void Update() override;

protected:
    Ref<SceneObject> CurrentPoint() const { return _currentPoint ? _currentPoint->Current() : nullptr; }

private:
    void BeginAtFirstPoint();
    void HeadForNextPoint() { _currentPoint->MoveNext(); }
    void AdaptSpeedToRoom();
    bool IsAtOnlyPoint() const;
    void MoveAlongPath(float step);
    float Move(float step); // toward the current point; returns what is left of the step
    void LookAlongPath();
    Ref<SceneObject> NextPointOfRing() const;
    void Arrive();
    void LeaveEnd();
    void TellClientWhereItIs() const;
    void CopySettings(const FollowPath& other);
    void CopyProgress(const FollowPath& other);
};

// A path follower with legs or wheels, which the animator moves.
class FollowPathWithMovingAnimation : public FollowPath {
public:
    Ref<Animator> animator;
    bool isStopped = false, isGoingToStopOnTarget = false; // the second stops it for good at the next point
    FIELDS(animator, isStopped, isGoingToStopOnTarget)

    void Update() override;
};
