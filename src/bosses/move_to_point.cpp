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

// Priorities of the mesh. A point gains with every flight that goes elsewhere, and a boss soon leaves the rock again.
constexpr int kGainPerFlight = 5, kGainInTheOpen = 11;
constexpr int kLossBeside = 10, kLossBesideInRock = 110, kLossFartherInRock = 200;

bool IsEnclosedByRock(Vec2 place) {
    constexpr Vec2 kWays[] = {{0, 1}, {-1, 0}, {1, 0}, {0, -1}};
    return std::ranges::all_of(
        kWays, [&](Vec2 way) { return bool(Physics::Ray(place + way * kRockFrom, way, kRockTo - kRockFrom, kWalls)); });
}

// Called on a way through the rock, so that the boss soon comes out of it. The points in the rock lose most, and with
// them `point`, which is its neighbours' neighbour.
void LowerPrioritiesAround(const PathBossPoint& point) {
    for (const Ref<PathBossPoint>& neighbour : point.neighbours) {
        if (!neighbour) continue;
        neighbour->priority -= neighbour->isBehindScene ? kLossBesideInRock : kLossBeside;
        for (const Ref<PathBossPoint>& farther : neighbour->neighbours)
            if (farther && farther->isBehindScene) farther->priority -= kLossFartherInRock;
    }
}

// The host's points are sent with the boss's id, so the client has to learn that before the fight begins.
void TellClientTheBossID() {
    constexpr bool kHasFightStarted = false;
    BossFightStartedMessage::Send(kHasFightStarted);
}

using Places = std::vector<Ref<SceneObject>>;
using Column = PathPoints::ZonesTransforms;

// Points above each other make a column.
std::vector<Column> ColumnsOf(std::vector<Ref<PathBossPoint>> points) {
    const auto fromTopLeft = [](const auto& point) { return std::pair(point->Position().x, -point->Position().y); };
    std::ranges::sort(points, {}, fromTopLeft);
    std::vector<Column> columns;
    float columnX = 0;
    for (const Ref<PathBossPoint>& point : points) {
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

// The shortest column gives the rows, so that every row exists in all columns.
Ref<PathPoints> MakeGrid(const std::vector<Ref<PathBossPoint>>& points) {
    const Ref<SceneObject> home = SceneObject::Make("FlightColumns", points.front()->Object());
    const Ref<PathPoints> grid = home->AddComponent<PathPoints>();
    grid->zonesTransforms = ColumnsOf(points);

    Places topRow, rows = grid->zonesTransforms.front().columnsTransforms;
    for (const Column& column : grid->zonesTransforms) {
        topRow.push_back(column.columnsTransforms.front());
        if (column.columnsTransforms.size() < rows.size()) rows = column.columnsTransforms;
    }
    grid->zonesVerticalBorders = MakeBordersBetween(topRow, *home);
    grid->zonesHorizontalBorders = MakeBordersBetween(rows, *home);
    return grid;
}
}

std::vector<Ref<PathBossPoint>> MoveToPoint::FindPoints() const {
    return pointsMeshTransform ? pointsMeshTransform->GetComponentsInChildren<PathBossPoint>()
                               : FindAllIn<PathBossPoint>(Object().GetScene());
}

// Sorts the room's points into columns when these are first needed.
Ref<PathPoints> MoveToPoint::Columns() {
    if (pathPoints) return pathPoints;
    std::vector<Ref<PathBossPoint>> points = FindPoints();
    std::erase_if(points, [](const Ref<PathBossPoint>& point) { return point->isBehindScene; });
    if (!points.empty()) pathPoints = MakeGrid(points);
    return pathPoints;
}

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

void MoveToPoint::Start() {
    boss = GetComponent<BossStateMachine>();
    if (!objectToRotate) objectToRotate = Object();
    if (FliesOverMesh()) GeneratePathBossPointsNeighbours();
    const bool hasPoints = FliesOverMesh() ? !pathBossPoints.empty() : bool(Columns());
    if (!hasPoints) {
        LogError(Object().Path(), " has nowhere to fly: put some FlightPoint marks into its room");
        return SetEnabled(false);
    }
    if (!FliesOverMesh() && TorvexMultiplayer::IsHost()) TellClientTheBossID();
    if (ChoosesOnItsOwn()) {
        toMovePoint = ChoosePoint();     // of the first flight
        lastChosenPoint = ChoosePoint(); // of the second one
    }
    startPoint = Position();
}

// Returns where the boss flies next, and lets the client know. A `nextPoint` that has been set comes first, once.
Ref<SceneObject> MoveToPoint::ChoosePoint() {
    const Ref<SceneObject> point = nextPoint ? nextPoint : ChooseByType();
    nextPoint = nullptr;
    TellClient(point);
    return point;
}

Ref<SceneObject> MoveToPoint::ChooseByType() {
    if (FliesOverMesh()) return ChooseNeighbour();
    if (moveType == MoveType::PointsInZones) return ChoosePointNearHero();
    return ChooseRandomPoint();
}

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

void MoveToPoint::FollowHostTo(const Ref<SceneObject>& point) {
    PlayTurnSound(); // as the host does when it arrives
    nextPoint = point;
    restLeft = stayOnPositionTime;
    if (FliesOverMesh())
        isFlying = false; // its place comes from the host, and may never quite be that of the last point
}

Ref<SceneObject> MoveToPoint::PointAt(Vec3 place) {
    constexpr float kSamePlace = 1e-5f; // units
    const auto isThere = [&](const auto& point) { return (point->Position() - place).Length() < kSamePlace; };
    if (FliesOverMesh()) {
        const std::vector<Ref<PathBossPoint>> points = FindPoints();
        const auto found = std::ranges::find_if(points, isThere);
        return found == points.end() ? nullptr : Ref<SceneObject>((*found)->Object());
    }
    if (Columns())
        for (const PathPoints::ZonesTransforms& zone : Columns()->zonesTransforms)
            for (const Ref<SceneObject>& point : zone.columnsTransforms)
                if (isThere(point)) return point;
    return {};
}

Rotation MoveToPoint::GetTargetRotation() const {
    const Vec2 way = toMovePoint->Position() - Position();
    return Rotation((std::abs(way.x) < std::abs(way.y) ? 0 : 180) - way.Angle());
}

// `toMovePoint` is the target of this flight, and `lastChosenPoint` that of the next one.
void MoveToPoint::Update() {
    const bool hasTargets = toMovePoint && lastChosenPoint;
    if (!hasTargets) {
        if (!nextPoint) return; // a client waits for its host's first point
        toMovePoint = lastChosenPoint = nextPoint;
        nextPoint = nullptr;
    }
    PlayFlightSounds();
    restLeft -= Time::Delta();
    if (!isFlying) PrepareNextFlight();
    isBehindScene = IsEnclosedByRock(Position());
    Turn();
    if (!stopped) Move();
}

// Called in each frame between two flights.
void MoveToPoint::PrepareNextFlight() {
    const bool hasHostChosen = nextPoint && !ChoosesOnItsOwn();
    if (hasHostChosen) {
        lastChosenPoint = nextPoint;
        nextPoint = nullptr;
        speedInterpolator = 0;
    }
    if (stayOnPostion && isOnCustomPosition) stopped = restLeft > 0;
    if (lastChosenPoint != toMovePoint) TakeNewTarget();
}

void MoveToPoint::Move() {
    const float across = toMovePoint->Position().x - Position().x;
    flyingHorizontalDirection = std::abs(across) > kAbovePoint ? std::copysign(1.f, across) : 0;

    Vec3 target = toMovePoint->Position();
    if (moveType == MoveType::CustomPosition) {
        target = customPosition;
        isOnCustomPosition = false; // unless it arrives below
    }
    const Vec3 way = target - Position();
    const bool isThere = std::abs(way.x) < kAtPoint && std::abs(way.y) < kAtPoint;
    if (isThere)
        Arrive();
    else
        Fly(target);
}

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

// The next flight begins here.
void MoveToPoint::TakeNewTarget() {
    const Ref<SceneObject> left = toMovePoint;
    toMovePoint = lastChosenPoint;
    startPoint = Position();
    if (!FliesOverMesh()) return;
    const PathBossPoint& target = *toMovePoint->GetComponent<PathBossPoint>();
    const bool staysInRock = target.isBehindScene && left->GetComponent<PathBossPoint>()->isBehindScene;
    if (staysInRock) LowerPrioritiesAround(target);
    const bool standsToTurn = stopWhileRotating && GetTargetRotation() != objectToRotate->LocalRotation();
    if (standsToTurn) {
        if (!stopped) PlayTurnSound();
        stopped = true;
    }
}

// Turns a boss that flies over a mesh toward its target. Whoever faces his target need not stand any longer.
void MoveToPoint::Turn() {
    const Rotation wanted = GetTargetRotation(), facing = objectToRotate->LocalRotation();
    if (wanted == facing) stopped = false;
    const bool mayTurn = stopped || !stopWhileRotating;
    if (!FliesOverMesh() || !mayTurn) return;
    const float speed = float(isBehindScene ? behindTheSceneRotationSpeed : rotationSpeedBasic);
    const float degreesASecond = speed * kDegrees * 100; // a speed of 100 is 175 degrees a second
    objectToRotate->SetLocalRotation(facing.Toward(wanted, degreesASecond * Time::Delta()));
}

// Called in each frame in which the boss is at its target, so also while it rests there.
void MoveToPoint::Arrive() {
    const bool hasFlown = isFlying;
    isFlying = false;
    isOnCustomPosition = true;
    if (FliesOverMesh()) CountVisit();
    if (ChoosesOnItsOwn()) {
        speedInterpolator = 0;
        lastChosenPoint = ChoosePoint();
        restLeft = stayOnPositionTime;
        if (hasFlown) PlayTurnSound();
    } else {
        speedInterpolator = kEndOfFlight; // until the host names another point
    }
}

// All other points draw the boss more from now on, and those in the open most if he is in the rock.
void MoveToPoint::CountVisit() const {
    PathBossPoint& reached = *toMovePoint->GetComponent<PathBossPoint>();
    for (const Ref<PathBossPoint>& point : pathBossPoints) {
        point->priority += kGainPerFlight;
        const bool leadsOutOfRock = reached.isBehindScene && !point->isBehindScene;
        if (leadsOutOfRock) point->priority += kGainInTheOpen;
    }
    reached.isBeingVisited = true;
}

void MoveToPoint::Fly(Vec3 target) {
    isFlying = true;
    if (FliesOverMesh())
        FlyStraight(target);
    else
        FlyEased(target);
}

void MoveToPoint::FlyStraight(Vec3 target) {
    const float speed = float(isBehindScene ? behindTheSceneSpeed : linearMovingSpeed);
    const float distance = (target - Position()).Length();
    SetPosition(Lerp(Position(), target, speed * Time::Delta() / distance));
}

// Begins and ends a flight gently, and takes the same time for each.
void MoveToPoint::FlyEased(Vec3 target) {
    speedInterpolator += Time::Delta() * cosinusSpeedModifier;
    if (speedInterpolator > 1) speedInterpolator = kEndOfFlight;
    SetPosition(Lerp(startPoint, target, (1 - std::cos(kPi * speedInterpolator)) / 2));
    if (rotateToMovingDirection) LeanInto(target - startPoint);
}

// Leans into a sideways flight, most half way.
void MoveToPoint::LeanInto(Vec2 way) const {
    const bool isSideways = std::abs(way.y) < std::abs(way.x);
    if (!isSideways) return;
    const float farthest = way.x > 0 ? -maxDeviationAngle : maxDeviationAngle;
    objectToRotate->SetWorldRotation(Rotation(std::sin(kPi * speedInterpolator) * farthest));
}
COMPONENT(MoveToPoint)
