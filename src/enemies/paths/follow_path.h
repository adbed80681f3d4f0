#pragma once
#include "enemies/paths/path_definition.h"

class Animator;
class SoundTrigger;

// Moves its object along a path, from point to point: saws, platforms, turrets on rails, enemies, parts of bosses.
class FollowPath : public Component {
public:
    CLASS_ENUM(FollowType, MoveTowarda, Lerp) // at one speed; slower and slower toward each point
    FollowType Type = FollowType::MoveTowarda;
    Ref<PathDefinition> Path;
    float Speed = 1; // units a second
    // In the easiest and the hardest rooms. 0 stands for 0.7 of the speed, and for the speed.
    float minimumSpeed = 0, maximumSpeed = 0;
    float MaxDistanceToGoal = 0.2f;  // near enough to go on to the next point
    bool hasInitialPosition = false; // begins where it stands, on its way to the second point
    bool reverse = false;            // begins one point further on
    Ref<SceneObject> onTargetParticles;
    Ref<SoundTrigger> onTargetSound;
    bool rotateOnPoint = false; // turns with the path
    FIELDS(Type, Path, Speed, minimumSpeed, maximumSpeed, MaxDistanceToGoal, hasInitialPosition, reverse,
           onTargetParticles, onTargetSound, rotateOnPoint)

    std::shared_ptr<PathDefinition::Enumerator> _currentPoint; // none before the start
    Vec3 StartPoint;                                           // where one begins anew that only goes one way
    int moveType = 0;                                          // see PathDefinition::GetMoveType
    bool isOnTarget = false;                                   // it has come to a point since its first frame
    bool firstUpdate = true;
    Rotation targetRotation;
    bool replaced = false; // it goes on for another follower

    void GetCopiedValues(const FollowPath& other); // goes on in that one's place

    void Start() override;
    void Update() override;

protected:
    Ref<SceneObject> CurrentPoint() const { return _currentPoint ? _currentPoint->Current() : nullptr; }

private:
    void AdaptSpeedToRoom();
    float Move(float step); // returns what is left of the step
    void LookAlongPath();
    void Arrive();
};

// One with legs or wheels, which the animator moves.
class FollowPathWithMovingAnimation : public FollowPath {
public:
    Ref<Animator> animator;
    bool isStopped = false, isGoingToStopOnTarget = false; // at the next point, for good
    FIELDS(animator, isStopped, isGoingToStopOnTarget)

    void Update() override;
};
