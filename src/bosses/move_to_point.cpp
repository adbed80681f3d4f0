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

void LowerPrioritiesAround(const PathBossPoint& point) {
    for (const Ref<PathBossPoint>& neighbour : point.neighbours) {
        if (!neighbour) continue;
        neighbour->priority -= neighbour->isBehindScene ? kLossBesideInRock : kLossBeside;
        for (const Ref<PathBossPoint>& farther : neighbour->neighbours)
            if (farther && farther->isBehindScene) farther->priority -= kLossFartherInRock;
    }
}

Ref<SceneObject> BorderBetween(const Ref<SceneObject>& a, const Ref<SceneObject>& b, SceneObject& parent) {
    const Ref<SceneObject> border = SceneObject::Make("Border", parent);
    border->SetPosition((a->Position() + b->Position()) / 2);
    return border;
}

// Points above each other make a column. The shortest column gives the rows, so that every row exists in all of them.
Ref<PathPoints> SortIntoColumns(std::vector<Ref<PathBossPoint>> points) {
    const Ref<SceneObject> home = SceneObject::Make("FlightColumns", points.front()->Object());
    const Ref<PathPoints> grid = home->AddComponent<PathPoints>();
    auto& zones = grid->zonesTransforms;
    std::ranges::sort(points, {},
                      [](const auto& point) { return std::pair(point->Position().x, -point->Position().y); });
    for (const Ref<PathBossPoint>& point : points) {
        if (zones.empty() || point->Position().x - zones.back().columnsTransforms[0]->Position().x > kSameColumn)
            zones.emplace_back();
        zones.back().columnsTransforms.push_back(point->Object());
    }
    for (size_t i = 1; i < zones.size(); ++i)
        grid->zonesVerticalBorders.push_back(
            BorderBetween(zones[i - 1].columnsTransforms[0], zones[i].columnsTransforms[0], *home));
    const auto& rows = std::ranges::min_element(zones, {}, [](const auto& zone) {
                           return zone.columnsTransforms.size();
                       })->columnsTransforms;
    for (size_t i = 1; i < rows.size(); ++i)
        grid->zonesHorizontalBorders.push_back(BorderBetween(rows[i - 1], rows[i], *home));
    return grid;
}
}

std::vector<Ref<PathBossPoint>> MoveToPoint::FindPoints() const {
    return pointsMeshTransform ? pointsMeshTransform->GetComponentsInChildren<PathBossPoint>()
                               : FindAllIn<PathBossPoint>(Object().GetScene());
}

Ref<PathPoints> MoveToPoint::Columns() {
    if (pathPoints) return pathPoints;
    std::vector<Ref<PathBossPoint>> points = FindPoints();
    std::erase_if(points, [](const Ref<PathBossPoint>& point) { return point->isBehindScene; });
    if (!points.empty()) pathPoints = SortIntoColumns(std::move(points));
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
    if (FliesOverMesh() ? pathBossPoints.empty() : !Columns()) {
        LogError(Object().Path(), " has nowhere to fly: put some FlightPoint marks into its room");
        return SetEnabled(false);
    }
    if (!FliesOverMesh() && TorvexMultiplayer::IsHost())
        BossFightStartedMessage::Send(false); // the points need the boss's id
    if (ChoosesOnItsOwn()) {
        toMovePoint = ChoosePoint();
        lastChosenPoint = ChoosePoint();
    }
    startPoint = Position();
}

Ref<SceneObject> MoveToPoint::ChoosePoint() {
    Ref<SceneObject> point = std::exchange(nextPoint, nullptr);
    if (!point)
        point = FliesOverMesh()                       ? ChooseNeighbour()
                : moveType == MoveType::PointsInZones ? ChoosePointNearHero()
                                                      : ChooseRandomPoint();
    TellClient(point);
    return point;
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

void MoveToPoint::TellClient(const Ref<SceneObject>& point) {
    if (TorvexMultiplayer::IsClient() || moveType == MoveType::CustomPosition) return; // its states say where it goes
    if (std::exchange(toldPoint, point) == point) return;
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

void MoveToPoint::Update() {
    if (!toMovePoint || !lastChosenPoint) {
        if (!nextPoint) return;
        toMovePoint = lastChosenPoint = std::exchange(nextPoint, nullptr);
    }
    PlayFlightSounds();
    if (nextPoint && !ChoosesOnItsOwn() && !isFlying) {
        lastChosenPoint = std::exchange(nextPoint, nullptr);
        speedInterpolator = 0;
    }
    Rest();
    if (lastChosenPoint != toMovePoint && !isFlying) TakeNewTarget();
    isBehindScene = IsEnclosedByRock(Position());
    Turn();
    if (stopped) return;

    const float across = toMovePoint->Position().x - Position().x;
    flyingHorizontalDirection = std::abs(across) > kAbovePoint ? std::copysign(1.f, across) : 0;
    const bool isCustom = moveType == MoveType::CustomPosition;
    if (isCustom) isOnCustomPosition = false;
    const Vec3 target = isCustom ? customPosition : toMovePoint->Position();
    if (std::abs(target.x - Position().x) < kAtPoint && std::abs(target.y - Position().y) < kAtPoint)
        Arrive();
    else
        Fly(target);
}

void MoveToPoint::PlayFlightSounds() {
    if (!boss || !boss->bossFightStarted) return;
    if (!std::exchange(playedStart, true) && movementStartSoundEmitter) movementStartSoundEmitter->Play();
    for (const Ref<SoundEventEmitter>& loop : {movementSoundLoopEmitter, movementSoundLoopExtraEmitter})
        if (loop) loop->KeepPlaying();
}

void MoveToPoint::PlayTurnSound() {
    if (movementTurnSoundEmitter && boss && boss->bossFightStarted) movementTurnSoundEmitter->Play();
}

void MoveToPoint::Rest() {
    restLeft -= Time::Delta();
    if (stayOnPostion && isOnCustomPosition && !isFlying) stopped = restLeft > 0;
}

void MoveToPoint::TakeNewTarget() {
    const Ref<SceneObject> left = std::exchange(toMovePoint, lastChosenPoint);
    startPoint = Position();
    if (!FliesOverMesh()) return;
    const PathBossPoint& target = *toMovePoint->GetComponent<PathBossPoint>();
    if (target.isBehindScene && left->GetComponent<PathBossPoint>()->isBehindScene) LowerPrioritiesAround(target);
    if (!stopWhileRotating || GetTargetRotation() == objectToRotate->LocalRotation()) return;
    if (!stopped) PlayTurnSound();
    stopped = true;
}

void MoveToPoint::Turn() {
    const Rotation wanted = GetTargetRotation(), facing = objectToRotate->LocalRotation();
    if (wanted == facing) stopped = false;
    if (!FliesOverMesh() || (stopWhileRotating && !stopped)) return;
    const float speed = float(isBehindScene ? behindTheSceneRotationSpeed : rotationSpeedBasic) * kDegrees * 100;
    objectToRotate->SetLocalRotation(facing.Toward(wanted, speed * Time::Delta()));
}

// A boss that stays where it is arrives in every frame.
void MoveToPoint::Arrive() {
    const bool hasFlown = std::exchange(isFlying, false);
    isOnCustomPosition = true;
    speedInterpolator = 0;
    if (FliesOverMesh()) {
        PathBossPoint& reached = *toMovePoint->GetComponent<PathBossPoint>();
        for (const Ref<PathBossPoint>& point : pathBossPoints)
            point->priority += kGainPerFlight + (reached.isBehindScene && !point->isBehindScene ? kGainInTheOpen : 0);
        reached.isBeingVisited = true;
    }
    if (!ChoosesOnItsOwn()) {
        speedInterpolator = kEndOfFlight; // until the host names another point
        return;
    }
    lastChosenPoint = ChoosePoint();
    restLeft = stayOnPositionTime;
    if (hasFlown) PlayTurnSound();
}

void MoveToPoint::Fly(Vec3 target) {
    isFlying = true;
    speedInterpolator += Time::Delta() * cosinusSpeedModifier;
    if (speedInterpolator > 1) speedInterpolator = kEndOfFlight;
    if (FliesOverMesh()) {
        const float step = float(isBehindScene ? behindTheSceneSpeed : linearMovingSpeed) * Time::Delta();
        return SetPosition(Lerp(Position(), target, step / (target - Position()).Length()));
    }
    SetPosition(Lerp(startPoint, target, (1 - std::cos(kPi * speedInterpolator)) / 2));
    const Vec2 way = target - startPoint;
    if (rotateToMovingDirection && std::abs(way.y) < std::abs(way.x))
        objectToRotate->SetWorldRotation(
            Rotation(std::sin(kPi * speedInterpolator) * (way.x > 0 ? -maxDeviationAngle : maxDeviationAngle)));
}
COMPONENT(MoveToPoint)
