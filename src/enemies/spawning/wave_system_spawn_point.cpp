#include "enemies/spawning/wave_system_spawn_point.h"

#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/layers.h"
#include "common/odds.h"
#include "common/parts/effects.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "enemies/flying_object.h"
#include "enemies/machines/wall_turret_shooting_machine.h"
#include "enemies/parts/flippable_object.h"
#include "engine/log.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "hazards/sketch_level_trap.h"
#include "world/level.h"

namespace {
constexpr float kThreatOfCell = 10;
constexpr float kFloorBelow = 5; // units
constexpr float kComesAt = 0.8f; // of the marker's last state
constexpr int kEffects = 8;
constexpr int kWholeRoom = 100; // units
constexpr int kNoID = -1;
constexpr DamageSource kNeedRock[] = {DamageSource::Spider, DamageSource::W02SpiderBot, DamageSource::W01Spider02};

// Each enemy is a threat of its own size, and a room bears only so much of that together. Larger rooms bear more.
bool IsTooDangerous(const SceneObject& original) {
    const Ref<DamageableObjectEnemy> enemy = original.GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
    if (!enemy) return false;
    const Level& room = *CurrentRoom();
    const float mostThreat = room.sizeThreatModifier * kThreatOfCell;
    return float(room.threatLevel + enemy->threatLevel) > mostThreat;
}

// The fight would never end with an enemy whom no hero can get at.
void KeepWithinReach(DamageableObjectEnemy& enemy) {
    // A flyer that lost the hero from sight below a high ceiling would stay there.
    if (const Ref<FlyingObject> flyer = enemy.GetComponent<FlyingObject>()) flyer->alwaysGoToPlayer = true;
    // A gun stays sunk in the wall, where it can't be hit, while no hero is near.
    if (const auto gun = enemy.GetComponent<WallTurretShootingMachine>())
        gun->minShowPlayerDistance = gun->maxShowPlayerDistance = kWholeRoom;
}
}

std::vector<Vec2> WaveSystemSpawnPoint::PlacesOf(const Points& points) {
    std::vector<Vec2> places;
    for (const Ref<WaveSystemSpawnPoint>& point : points) places.push_back(point->Position());
    return places;
}

Ref<SceneObject> WaveSystemSpawnPoint::GetEnemy(DamageSource source) {
    return Level::GetReplacementForIndex(source);
}

// Chooses among the kinds that fit this place, by their odds. The book's first kind takes part even if it doesn't fit.
DamageSource WaveSystemSpawnPoint::RandomizeEnemy() {
    StrikeOffUnfitKinds();
    std::vector<DamageSource> kinds;
    std::vector<int> odds;
    for (const ReplacementInfo::PossibleReplacement& entry : possibleEnemiesList) {
        const bool isOfThisBook = bool(GetEnemy(entry.source));
        const bool isFirst = kinds.empty(), mayCome = entry.possible || isFirst;
        if (!isOfThisBook || !mayCome) continue;
        kinds.push_back(entry.source);
        odds.push_back(entry.replacementOdds);
    }
    const int chosen = GameplayTools::ChooseFromOddsTable(odds);
    return kinds.at(size_t(std::max(0, chosen))); // the first one if all odds are 0
}

// A kind that is too dangerous for the room, or couldn't walk here, doesn't come from this point any more.
void WaveSystemSpawnPoint::StrikeOffUnfitKinds() {
    const bool isOverFloor = bool(Physics::Ray(Position(), {0, -1}, kFloorBelow, LayerMask::Of(kOneWayLayer)));
    for (ReplacementInfo::PossibleReplacement& entry : possibleEnemiesList) {
        const Ref<SceneObject> original = GetEnemy(entry.source);
        const bool cannotWalkHere = isOverFloor && std::ranges::count(kNeedRock, entry.source) > 0;
        if (original && (cannotWalkHere || IsTooDangerous(*original))) entry.possible = false;
    }
}

// Called on the host before a fight. Makes `count` enemies, who wait for their turn at random points.
void WaveSystemSpawnPoint::FillQueues(const Points& points, int count) {
    for (int i = 0; i < count; ++i) {
        const int place = Random(0, int(points.size()));
        Queue(points, int(points.at(size_t(place))->RandomizeEnemy()), place, kNoID);
    }
    TellQueues(points);
}

// Tells the client which enemies wait at which point, so that it can make the same ones. Each gets an id for that,
// because several of a kind may wait in one place.
void WaveSystemSpawnPoint::TellQueues(const Points& points) {
    if (TorvexMultiplayer::IsClient()) return;
    std::vector<int> kinds, pointNumbers, ids; // an entry for each enemy
    for (size_t number = 0; number < points.size(); ++number) {
        for (const Ref<SceneObject>& object : points[number]->queuedEnemies) {
            DamageableObjectEnemy& enemy = *object->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
            enemy.AssignNextObjectID(); // which both devices use from now on
            kinds.push_back(int(enemy.damageInfo.source));
            pointNumbers.push_back(int(number));
            ids.push_back(enemy.objectID);
        }
    }
    if (!kinds.empty()) PreInstantiateEnemiesWavePointMessage::Send(kinds, pointNumbers, ids, PlacesOf(points));
}

void WaveSystemSpawnPoint::FillQueues(const Points& points, const std::vector<int>& kinds,
                                      const std::vector<int>& places, const std::vector<int>& ids) {
    if (std::ranges::any_of(points, [](const auto& point) { return !point->queuedEnemies.empty(); })) return;
    for (size_t i = 0; i < kinds.size(); ++i) Queue(points, kinds[i], places[i], ids[i]);
}

// Makes an enemy, and lets it wait at the point with this number. With kNoID it gets its id later: see TellQueues.
void WaveSystemSpawnPoint::Queue(const Points& points, int kind, int pointNumber, int id) {
    const Ref<SceneObject> original = GetEnemy(DamageSource(kind));
    const bool isPoint = pointNumber >= 0 && pointNumber < ssize(points);
    if (!original || !isPoint) // the other device may name any numbers
        return LogWarning("A wave has no enemy ", kind, " for its point ", pointNumber);
    WaveSystemSpawnPoint& spot = *points[size_t(pointNumber)];
    const Ref<SceneObject> enemy = Instantiate(original, spot.Position());
    enemy->SetActive(false);
    enemy->SetParent(spot.Object());
    spot.queuedEnemies.push_back(enemy);
    if (id != kNoID)
        TorvexMultiplayer::UpdateSyncedObject(*enemy->GetComponentInChildren<SyncedObject>(kInactiveToo), id);
}

// Ends the point's turn early. An enemy that has come fights on. One that hasn't is destroyed. It is also taken out of
// the queue, because messages name the next one by its place there.
void WaveSystemSpawnPoint::Cancel() {
    const bool hasTurn = IsEnabled(); // a point is enabled only for its turn
    if (!hasTurn) return;
    StopRoutines();
    const bool isStillToCome = !enemySpawned;
    if (isStillToCome) Destroy(TakeFromQueue());
    EndTurn();
}

// Begins the point's turn. Also called when the room wakes up in the middle of one: the enemy may have come already.
void WaveSystemSpawnPoint::Enabled() {
    if (enemySpawned) return;
    StartRoutine(EnableAfter(time)); // its marker
    Effects::Prepare(onSpawnParticles, kEffects);
    if (!sketchLevelTrap) sketchLevelTrap = GetComponentInParent<SketchLevelTrap>(kInactiveToo);
}

Routine WaveSystemSpawnPoint::EnableAfter(float seconds) {
    co_await Seconds(seconds);
    markerAnimator->Object().Parent()->SetActive(true);
}

// The enemy comes when the point's marker has nearly vanished. Its turn ends when that enemy is dead or gone.
void WaveSystemSpawnPoint::Update() {
    if (!enemySpawned) {
        const bool hasMarkerVanished =
            markerAnimator->IsActiveAndEnabled() && markerAnimator->HasPassed("Hide", kComesAt);
        if (hasMarkerVanished) Spawn();
        return;
    }
    const Ref<DamageableObjectBase> enemy =
        actualEnemy ? actualEnemy->GetComponentInChildren<DamageableObjectBase>(kInactiveToo) : nullptr;
    if (!enemy || enemy->isDead) EndTurn();
}

// Takes the enemy that the wave has chosen out of the queue. The other device may have named one that isn't there.
Ref<SceneObject> WaveSystemSpawnPoint::TakeFromQueue() {
    const bool isInQueue = chosenEnemyIdx >= 0 && chosenEnemyIdx < std::ssize(queuedEnemies);
    if (!isInQueue) {
        LogWarning(Object().name, " has no enemy ", chosenEnemyIdx, " in its queue");
        return nullptr;
    }
    const Ref<SceneObject> chosen = queuedEnemies[size_t(chosenEnemyIdx)];
    queuedEnemies.erase(queuedEnemies.begin() + chosenEnemyIdx);
    return chosen;
}

// Lets the chosen enemy come. Even if there is none, `enemySpawned` is on, so that Update ends this turn.
void WaveSystemSpawnPoint::Spawn() {
    enemySpawned = true;
    actualEnemy = TakeFromQueue();
    if (!actualEnemy) return; // on the other device it was killed as soon as it came
    actualEnemy->SetPosition(Position());
    actualEnemy->SetWorldRotation(Rotation(0));
    actualEnemy->SetActive(true);
    Effects::Show(onSpawnParticles, Position());

    const Ref<DamageableObjectEnemy> enemy = actualEnemy->GetComponentInChildren<DamageableObjectEnemy>();
    if (!enemy) return;
    AddToRoom(enemy);
    KeepWithinReach(*enemy);
    const Ref<FlippableObject> facing = enemy->GetComponent<FlippableObject>();
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->GetClosestPlayer(actualEnemy);
    if (facing && hero) facing->FlipToPlayer(hero);
}

// The enemy counts among those of the room and of its trap. EndTurn takes its threat off the room's again.
void WaveSystemSpawnPoint::AddToRoom(const Ref<DamageableObjectEnemy>& enemy) {
    CurrentRoom()->enemiesOnLevel.push_back(enemy);
    if (sketchLevelTrap) sketchLevelTrap->enemiesOnLevel.push_back(enemy);
    threatLevel = enemy->threatLevel;
    CurrentRoom()->threatLevel += threatLevel;
}

// Called when the point's enemy is dead, or was cancelled. A trap counts both as killed, because it waits for a number
// of enemies. The point hides its marker, and rests until the wave enables it for another turn.
void WaveSystemSpawnPoint::EndTurn() {
    if (sketchLevelTrap) ++sketchLevelTrap->alreadyKilledEnemies;
    actualEnemy = nullptr;
    enemySpawned = false;
    SceneObject& marker = *markerAnimator->Object().Parent();
    marker.SetActive(false);
    SetEnabled(false);
    CurrentRoom()->threatLevel -= threatLevel;
    threatLevel = 0;
}
COMPONENT(WaveSystemSpawnPoint)
