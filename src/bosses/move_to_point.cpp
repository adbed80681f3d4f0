#include "bosses/move_to_point.h"

#include "bosses/boss_state_machine.h"
#include "bosses/path_boss_point.h"
#include "common/current.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "core/synced_object.h"
#include "enemies/paths/path_points.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/log.h"
#include "engine/physics/physics.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kAtPoint = 0.2f;            // units, across and up
constexpr float kAbovePoint = 3;            // units across, within which a flight has no direction
constexpr float kEndOfFlight = 0.99f;       // progress
constexpr float kSameColumn = 0.5f;         // units across
constexpr float kRockFrom = 2, kRockTo = 4; // units from the boss, where it feels for rock

// Priorities of the mesh. A point gains while the boss is at another one, and a boss soon leaves the rock again.
constexpr int kGain = 5, kGainInTheOpen = 11;
constexpr int kLossBeside = 10, kLossBesideInRock = 110, kLossFartherInRock = 200;

// True when there is rock on all four sides, a few units away.
bool IsEnclosedByRock(Vec2 place) {
    constexpr Vec2 kWays[] = {{0, 1}, {-1, 0}, {1, 0}, {0, -1}};
    return std::ranges::all_of(
        kWays, [&](Vec2 way) { return bool(Physics::Ray(place + way * kRockFrom, way, kRockTo - kRockFrom, kWalls)); });
}

// Makes the flight after this `point` lead out of the rock: a boss flies to the neighbour with the highest priority,
// and those in the rock (`isBehindScene`) lose most of it.
void LeadOutOfRock(const PathBossPoint& point) {
    for (const Ref<PathBossPoint>& neighbour : point.neighbours) {
        if (!neighbour) continue;
        neighbour->priority -= neighbour->isBehindScene ? kLossBesideInRock : kLossBeside;
        for (const Ref<PathBossPoint>& farther : neighbour->neighbours)
            if (farther && farther->isBehindScene) farther->priority -= kLossFartherInRock;
    }
}

bool IsPointInRock(SceneObject& point) {
    return point.GetComponent<PathBossPoint>()->isBehindScene;
}

// Speeds of turning are given in units of 1.75 degrees a second.
float DegreesASecond(int turningSpeed) {
    return float(turningSpeed) * kDegrees * 100;
}

using Places = std::vector<Ref<SceneObject>>;
using Column = PathPoints::ZonesTransforms;

// Sorts points from left to right, and those at exactly the same x from the top down.
std::vector<Ref<PathBossPoint>> SortedFromTopLeft(std::vector<Ref<PathBossPoint>> points) {
    const auto fromTopLeft = [](const auto& point) { return std::pair(point->Position().x, -point->Position().y); };
    std::ranges::sort(points, {}, fromTopLeft);
    return points;
}

// Points above each other make a column.
std::vector<Column> ColumnsOf(const std::vector<Ref<PathBossPoint>>& points) {
    std::vector<Column> columns;
    float columnX = 0;
    for (const Ref<PathBossPoint>& point : SortedFromTopLeft(points)) {
        const bool beginsColumn = columns.empty() || point->Position().x - columnX > kSameColumn;
        if (beginsColumn) {
            columns.emplace_back();
            columnX = point->Position().x;
        }
        columns.back().columnsTransforms.push_back(point->Object());
    }
    return columns;
}

// Puts a border half way between each two places that follow each other.
Places MakeBordersBetween(const Places& places, SceneObject& parent) {
    Places borders;
    for (size_t i = 1; i < places.size(); ++i) {
        const Ref<SceneObject> border = SceneObject::Make("Border", parent);
        border->SetPosition((places[i - 1]->Position() + places[i]->Position()) / 2);
        borders.push_back(border);
    }
    return borders;
}

Places TopRowOf(const std::vector<Column>& columns) {
    Places row;
    for (const Column& column : columns) row.push_back(column.columnsTransforms.front());
    return row;
}

const Places& ShortestOf(const std::vector<Column>& columns) {
    const auto height = [](const Column& column) { return column.columnsTransforms.size(); };
    return std::ranges::min_element(columns, {}, height)->columnsTransforms;
}

// Sorts the points into columns and rows with borders between them, by which a boss finds the point above a hero.
Ref<PathPoints> MakeColumnsWithBorders(const std::vector<Ref<PathBossPoint>>& points) {
    const Ref<SceneObject> parent = SceneObject::Make("FlightColumns", points.front()->Object()); // goes with its room
    const Ref<PathPoints> made = parent->AddComponent<PathPoints>();
    const std::vector<Column> columns = ColumnsOf(points);
    made->zonesTransforms = columns;
    made->zonesVerticalBorders = MakeBordersBetween(TopRowOf(columns), *parent);
    // The shortest column sets the rows, so that each of them exists in all columns.
    made->zonesHorizontalBorders = MakeBordersBetween(ShortestOf(columns), *parent);
    return made;
}
}

std::vector<Ref<PathBossPoint>> MoveToPoint::FindPoints() const {
    return pointsMeshTransform ? pointsMeshTransform->GetComponentsInChildren<PathBossPoint>()
                               : FindAllIn<PathBossPoint>(Object().GetScene());
}

// Returns the room's points by columns, into which they are sorted when these are first needed.
Ref<PathPoints> MoveToPoint::Columns() {
    if (pathPoints) return pathPoints;
    std::vector<Ref<PathBossPoint>> points = FindPoints();
    std::erase_if(points, [](const Ref<PathBossPoint>& point) { return point->isBehindScene; });
    if (!points.empty()) pathPoints = MakeColumnsWithBorders(points);
    return pathPoints;
}

// Makes a mesh of the room's points, in which each one knows its neighbours.
void MoveToPoint::GeneratePathBossPointsNeighbours() {
    pathBossPoints = FindPoints();
    for (const Ref<PathBossPoint>& point : pathBossPoints) {
        point->playerHighPriority = playerPriorityValue;
        point->FindNeighbours(pathBossPoints, neighbourHoodEpsilon);
    }
}

bool MoveToPoint::ChoosesOnItsOwn() const {
    return TorvexMultiplayer::IsHost() || moveType == MoveType::CustomPosition;
}

// Gets the room's points ready for the way in which the boss flies. Returns false when there are none.
bool MoveToPoint::PreparePoints() {
    if (!FliesOverMesh()) return bool(Columns());
    GeneratePathBossPointsNeighbours();
    return !pathBossPoints.empty();
}

// Called as the boss appears. A client's boss gets its targets from the host, unless its own states say where it flies.
void MoveToPoint::Start() {
    boss = GetComponent<BossStateMachine>();
    if (!objectToRotate) objectToRotate = Object();
    if (!PreparePoints()) {
        LogError(Object().Path(), " has nowhere to fly: put some FlightPoint marks into its room");
        return SetEnabled(false);
    }
    TellClientWhoFlies();
    startPoint = Position();
    if (!ChoosesOnItsOwn()) return;
    toMovePoint = ChoosePoint();
    lastChosenPoint = ChoosePoint(); // the target after that; over a mesh both are the nearest point at first
}

// The client needs the boss's id to understand which points it chooses. A message about the fight brings that. Over a
// mesh the one that begins the fight, when the card is closed, comes soon enough.
void MoveToPoint::TellClientWhoFlies() const {
    if (!FliesOverMesh() && TorvexMultiplayer::IsHost()) BossFightStartedMessage::Send(/*started=*/false);
}

// Returns where the boss flies next, and lets the client know.
Ref<SceneObject> MoveToPoint::ChoosePoint() {
    const Ref<SceneObject> point = nextPoint ? TakeNextPoint() : ChooseByType();
    TellClient(point);
    return point;
}

// Each point that the host has named is flown to only once.
Ref<SceneObject> MoveToPoint::TakeNextPoint() {
    const Ref<SceneObject> point = nextPoint;
    nextPoint = nullptr;
    return point;
}

// How a boss chooses its next point depends on how it flies.
Ref<SceneObject> MoveToPoint::ChooseByType() {
    if (FliesOverMesh()) return ChooseNeighbour();
    if (moveType == MoveType::PointsInZones) return ChoosePointNearHero();
    return ChooseRandomPoint();
}

// Returns the neighbour that draws the boss most, or at first the nearest point. Without a neighbour the boss stays.
Ref<SceneObject> MoveToPoint::ChooseNeighbour() const {
    if (!lastChosenPoint) return ChooseInitialPoint();
    const Ref<PathBossPoint> best = lastChosenPoint->GetComponent<PathBossPoint>()->GetNeighbourWithHighestPriority();
    return best ? Ref<SceneObject>(best->Object()) : lastChosenPoint;
}

Ref<SceneObject> MoveToPoint::ChooseInitialPoint() const {
    const auto distance = [this](const auto& point) { return Vec2(point->Position() - Position()).Length(); };
    return std::ranges::min(pathBossPoints, {}, distance)->Object();
}

Ref<SceneObject> MoveToPoint::ChoosePointNearHero() {
    const Ref<PlatformerCharacter2D> hero = OrFirstHero(boss && IsInPlay(boss->player) ? boss->player : nullptr);
    return Columns()->GetPointInVerticalColumn(hero->playerCenter->Position(), true);
}

Ref<SceneObject> MoveToPoint::ChooseRandomPoint() {
    const bool isFree = ChoosesOnItsOwn() || !lastChosenPoint;
    return isFree ? Columns()->GetRandomPoint(lastChosenPoint) : lastChosenPoint;
}

// Each new point is told once. A CustomPosition isn't, because the boss's states set it on both devices.
void MoveToPoint::TellClient(const Ref<SceneObject>& point) {
    if (TorvexMultiplayer::IsClient() || moveType == MoveType::CustomPosition) return;
    if (point == toldPoint) return;
    toldPoint = point;
    if (const Ref<SyncedObject> flyer = GetComponentInChildren<SyncedObject>())
        ChosenPathPointMessage::Send(*flyer, point->Position());
}

// Called on a client when the host's boss has chosen its next `point`. This one rests like it, and flies there, too.
void MoveToPoint::FollowHostTo(const Ref<SceneObject>& point) {
    // Over a mesh the host corrects its place all the time, so it may never quite reach its last target.
    if (FliesOverMesh()) isFlying = false;
    restLeft = stayOnPositionTime;
    PlayTurnSound();
    nextPoint = point;
}

// Returns the point that the host means by its place. Both devices have the same room, so the places are the same, too.
Ref<SceneObject> MoveToPoint::PointAt(Vec3 place) {
    constexpr float kSamePlace = 1e-5f; // units
    for (const Ref<SceneObject>& point : PossibleTargets())
        if ((point->Position() - place).Length() < kSamePlace) return point;
    return {};
}

// Returns all points to which the boss may fly: those of the mesh, or those of all columns.
std::vector<Ref<SceneObject>> MoveToPoint::PossibleTargets() {
    std::vector<Ref<SceneObject>> targets;
    if (FliesOverMesh()) {
        for (const Ref<PathBossPoint>& point : FindPoints()) targets.push_back(point->Object());
    } else if (const Ref<PathPoints> columns = Columns()) {
        for (const Column& column : columns->zonesTransforms)
            targets.insert(targets.end(), column.columnsTransforms.begin(), column.columnsTransforms.end());
    }
    return targets;
}

Rotation MoveToPoint::GetTargetRotation() const {
    const Vec2 way = toMovePoint->Position() - Position();
    return Rotation((std::abs(way.x) < std::abs(way.y) ? 0 : 180) - way.Angle());
}

// A client's boss waits here until its host has named its first target (`nextPoint`).
void MoveToPoint::Update() {
    const bool canBegin = !HasTargets() && nextPoint;
    if (canBegin) {
        lastChosenPoint = TakeNextPoint();
        toMovePoint = lastChosenPoint; // the host hasn't chosen a further one yet
    }
    if (HasTargets()) FlyOn();
}

// One frame of a flight, or of the time between two flights, in which the boss may have to stand.
void MoveToPoint::FlyOn() {
    PlayFlightSounds();
    isBehindScene = IsEnclosedByRock(Position()); // there it turns and flies faster
    restLeft -= Time::Delta();
    if (!isFlying) PrepareNextFlight(); // decides whether it stands
    if (FliesOverMesh()) Turn();
    if (stopped) return;
    NoteDirection();
    Move();
}

// Called in each frame between two flights. `stopped` says whether the boss has to rest or to turn first.
void MoveToPoint::PrepareNextFlight() {
    const bool hasHostChosen = nextPoint && !ChoosesOnItsOwn();
    if (hasHostChosen) SetNextTarget(TakeNextPoint());
    const bool restsHere = stayOnPostion && IsAtTarget();
    if (restsHere) stopped = restLeft > 0;
    const bool hasNewTarget = lastChosenPoint != toMovePoint;
    if (hasNewTarget) TakeNextTarget();
    if (FacesTarget()) stopped = false; // it needn't turn any more; that ends a rest, too
}

// The boss flies there after its rest, and that flight begins anew.
void MoveToPoint::SetNextTarget(const Ref<SceneObject>& point) {
    lastChosenPoint = point;
    speedInterpolator = 0; // the progress of a flight
}

// Brings the boss nearer to its target by one frame. Once it is there, it looks for the next one.
void MoveToPoint::Move() {
    const Vec3 target = moveType == MoveType::CustomPosition ? customPosition : toMovePoint->Position();
    const Vec3 way = target - Position();
    isOnCustomPosition = std::abs(way.x) < kAtPoint && std::abs(way.y) < kAtPoint; // IsAtTarget returns it
    if (IsAtTarget())
        LookForNextTarget();
    else
        Fly(target);
}

// Notes for the animators whether the boss flies left or right to its point. A custom position has no part in it.
void MoveToPoint::NoteDirection() {
    const float across = toMovePoint->Position().x - Position().x;
    const bool isAbovePoint = std::abs(across) <= kAbovePoint;
    flyingHorizontalDirection = isAbovePoint ? 0 : std::copysign(1.f, across);
}

// One sound begins the first flight, and others go on all the time. All wait until the boss's card is closed.
void MoveToPoint::PlayFlightSounds() {
    if (!boss || !boss->bossFightStarted) return;
    if (!playedStart && movementStartSoundEmitter) movementStartSoundEmitter->Play();
    playedStart = true;
    for (const Ref<SoundEventEmitter>& loop : {movementSoundLoopEmitter, movementSoundLoopExtraEmitter})
        if (loop) loop->KeepPlaying();
}

void MoveToPoint::PlayTurnSound() {
    if (movementTurnSoundEmitter && boss && boss->bossFightStarted) movementTurnSoundEmitter->Play();
}

// The point that was chosen last becomes the target, to which the boss will fly from where it is. Over a mesh it may
// have to turn there first.
void MoveToPoint::TakeNextTarget() {
    const Ref<SceneObject> formerTarget = toMovePoint;
    toMovePoint = lastChosenPoint;
    startPoint = Position();
    if (!FliesOverMesh()) return;
    const bool staysInRock = IsPointInRock(*formerTarget) && IsPointInRock(*toMovePoint);
    if (staysInRock) LeadOutOfRock(*toMovePoint->GetComponent<PathBossPoint>()); // by the flight after this one
    const bool mustTurnFirst = stopWhileRotating && !FacesTarget();
    if (mustTurnFirst) StandToTurn();
}

// The boss stands until it faces its target. If it stands already, because it rests, it turns without a sound.
void MoveToPoint::StandToTurn() {
    if (!stopped) PlayTurnSound();
    stopped = true;
}

bool MoveToPoint::FacesTarget() const {
    return objectToRotate->LocalRotation() == GetTargetRotation();
}

// Turns a boss over a mesh toward its target for one frame. Some turn only while they stand (`stopWhileRotating`).
void MoveToPoint::Turn() const {
    const bool mayTurn = stopped || !stopWhileRotating;
    if (!mayTurn) return;
    const float speed = DegreesASecond(isBehindScene ? behindTheSceneRotationSpeed : rotationSpeedBasic);
    objectToRotate->SetLocalRotation(
        objectToRotate->LocalRotation().Toward(GetTargetRotation(), speed * Time::Delta()));
}

// Called as the boss arrives, and in each further frame until it rests or flies on.
void MoveToPoint::LookForNextTarget() {
    if (FliesOverMesh()) RaisePriorities(/*reached=*/*toMovePoint->GetComponent<PathBossPoint>()); // it chooses by them
    if (ChoosesOnItsOwn())
        ChooseNextTarget();
    else
        speedInterpolator = kEndOfFlight; // a client's boss stays there until the host has chosen

    isFlying = false; // not before ChooseNextTarget, which asks whether the boss has just arrived
}

// The boss flies there after its rest, which begins now.
void MoveToPoint::ChooseNextTarget() {
    SetNextTarget(ChoosePoint());
    restLeft = stayOnPositionTime;
    const bool hasJustArrived = isFlying;
    if (hasJustArrived) PlayTurnSound();
}

// A boss flies to points of high priority. Each one gains until it is reached, and then begins again at 0.
void MoveToPoint::RaisePriorities(PathBossPoint& reached) {
    for (const Ref<PathBossPoint>& point : pathBossPoints) {
        point->priority += kGain;
        const bool leadsOutOfRock = reached.isBehindScene && !point->isBehindScene;
        if (leadsOutOfRock) point->priority += kGainInTheOpen;
    }
    reached.isBeingVisited = true; // its own Update then sets its priority to 0
}

void MoveToPoint::Fly(Vec3 target) {
    isFlying = true;
    if (FliesOverMesh())
        FlyStraight(target);
    else
        FlyEased(target);
}

// At the same speed all the way, and faster through rock.
void MoveToPoint::FlyStraight(Vec3 target) {
    const float speed = float(isBehindScene ? behindTheSceneSpeed : linearMovingSpeed);
    const float distance = (target - Position()).Length(); // not 0, because a boss at its target doesn't fly
    SetPosition(Lerp(Position(), target, speed * Time::Delta() / distance));
}

// Begins and ends a flight gently, and takes the same time for each. `speedInterpolator` is its progress, from 0 to 1.
void MoveToPoint::FlyEased(Vec3 target) {
    const float flightsASecond = cosinusSpeedModifier;
    speedInterpolator += Time::Delta() * flightsASecond;
    if (speedInterpolator > 1) speedInterpolator = kEndOfFlight; // near enough for the boss to count as there
    const float shareOfWay = (1 - std::cos(kPi * speedInterpolator)) / 2;
    SetPosition(Lerp(startPoint, target, shareOfWay));
    if (rotateToMovingDirection) LeanInto(target - startPoint, /*progress=*/speedInterpolator);
}

// Leans into a sideways flight: most half way (a `progress` of 0.5), and not at all at its ends.
void MoveToPoint::LeanInto(Vec2 way, float progress) const {
    const bool isSideways = std::abs(way.y) < std::abs(way.x);
    if (!isSideways) return;
    const float farthest = way.x > 0 ? -maxDeviationAngle : maxDeviationAngle;
    objectToRotate->SetWorldRotation(Rotation(std::sin(kPi * progress) * farthest));
}
COMPONENT(MoveToPoint)
