#pragma once
#include "engine/objects/component.h"

class BossStateMachine;
class PathBossPoint;
class PathPoints;
class SoundEventEmitter;

// Flies a boss from point to point. It stands beside the boss's machine, and takes the `FlightPoint`s of its room
// unless it is given others.
class MoveToPoint : public Component {
public:
    // PointsInZones: to the column of points above its target. PointsFromMesh: straight from neighbour to neighbour.
    // CustomPosition: to where the boss's states say. All but the mesh take the same time for every flight.
    CLASS_ENUM(MoveType, PointsInZones, PointsFromMesh, RandomPoints, CustomPosition)

    MoveType moveType = MoveType::PointsInZones;
    Ref<PathPoints> pathPoints;           // read it with Columns()
    Ref<SceneObject> pointsMeshTransform; // the parent of the mesh's points
    Ref<SceneObject> objectToRotate;      // the boss itself if there is none
    bool stayOnPostion = false;           // rests at each point
    float stayOnPositionTime = 0.5f;      // seconds

    // Eased flights.
    float cosinusSpeedModifier = 0.5f;    // flights a second
    bool rotateToMovingDirection = false; // leans into a sideways flight
    float maxDeviationAngle = 0;          // degrees, half way

    // Flights over the mesh. The boss is drawn facing left, and is faster while rock encloses it.
    int linearMovingSpeed = 25, behindTheSceneSpeed = 300;          // units a second
    int rotationSpeedBasic = 75, behindTheSceneRotationSpeed = 800; // hundredths of 175 degrees a second
    bool stopWhileRotating = false;
    int playerPriorityValue = 8;       // the bonus of points near the hero
    float neighbourHoodEpsilon = 0.1f; // see PathBossPoint::FindNeighbours

    Ref<SoundEventEmitter> movementStartSoundEmitter, movementTurnSoundEmitter;
    Ref<SoundEventEmitter> movementSoundLoopEmitter, movementSoundLoopExtraEmitter;
    FIELDS(moveType, pathPoints, pointsMeshTransform, objectToRotate, stayOnPostion, stayOnPositionTime,
           cosinusSpeedModifier, rotateToMovingDirection, maxDeviationAngle, linearMovingSpeed, behindTheSceneSpeed,
           rotationSpeedBasic, behindTheSceneRotationSpeed, stopWhileRotating, playerPriorityValue,
           neighbourHoodEpsilon, movementStartSoundEmitter, movementTurnSoundEmitter, movementSoundLoopEmitter,
           movementSoundLoopExtraEmitter)

    // For the boss's states.
    Ref<SceneObject> toMovePoint;     // the target of this flight
    Ref<SceneObject> lastChosenPoint; // the target of the next one, known as soon as this one ends
    Ref<SceneObject> nextPoint;       // the host's latest choice, until it is taken
    Vec3 customPosition, startPoint;
    float speedInterpolator = 0;         // the progress of an eased flight, from 0 to 1
    float flyingHorizontalDirection = 0; // -1 or 1, and 0 near the target
    bool isFlying = false, isBehindScene = false;
    bool stopped = false;            // it rests, or stands to turn
    bool isOnCustomPosition = false; // it is at its target, in any mode

    Ref<PathPoints> Columns(); // the points by columns; none when the room has no points
    bool IsAtTarget() const { return isOnCustomPosition; }
    Ref<SceneObject> ChoosePoint();
    Ref<SceneObject> ChooseInitialPoint() const; // the nearest point of the mesh
    Ref<SceneObject> PointAt(Vec3 place);        // none where the room has none
    Rotation GetTargetRotation() const;
    void FollowHostTo(const Ref<SceneObject>& point);

    void Start() override;
    void Update() override;

private:
    bool FliesOverMesh() const { return moveType == MoveType::PointsFromMesh; }
    bool ChoosesOnItsOwn() const; // false for a client that must follow the host's points
    std::vector<Ref<PathBossPoint>> FindPoints() const;
    std::vector<Ref<SceneObject>> PossibleTargets();
    bool PreparePoints();
    void ChooseFirstTargets();
    void GeneratePathBossPointsNeighbours();
    Ref<SceneObject> ChooseByType();
    Ref<SceneObject> ChooseNeighbour() const;
    Ref<SceneObject> ChoosePointNearHero();
    Ref<SceneObject> ChooseRandomPoint();
    void TellClient(const Ref<SceneObject>& point); // unless it knows
    Ref<SceneObject> TakeNextPoint();
    void TellClientWhoFlies() const;
    bool HasTargets() const { return toMovePoint && lastChosenPoint; } // of this flight and of the next one
    bool FacesTarget() const;

    // The steps of a frame.
    void FlyOn();
    void PlayFlightSounds();
    void PlayTurnSound();
    void PrepareNextFlight();
    void TakeHostsChoice();
    void SetNextTarget(const Ref<SceneObject>& point);
    void TakeNextTarget();
    void StandToTurn();
    void Turn() const;
    void Move();
    void NoteDirection();
    void LookForNextTarget();
    void StayAtEndOfFlight();
    void RaisePriorities(PathBossPoint& reached);
    void Fly(Vec3 target);
    void FlyStraight(Vec3 target);
    void FlyEased(Vec3 target);
    void AdvanceProgress();
    void LeanInto(Vec2 way, float progress) const;

    Ref<BossStateMachine> boss;
    Ref<SceneObject> toldPoint;
    std::vector<Ref<PathBossPoint>> pathBossPoints;
    float restLeft = 0; // seconds
    bool playedStart = false;
};
