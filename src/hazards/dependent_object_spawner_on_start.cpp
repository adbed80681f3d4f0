#include "hazards/dependent_object_spawner_on_start.h"

#include "combat/damageable_object_enemy.h"
#include "combat/gameplay_tools.h"
#include "common/current.h"
#include "common/layers.h"
#include "common/object_pool.h"
#include "common/prefab_reference.h"
#include "coop/messages/enemy_messages.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "engine/log.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "hazards/blockade_wall.h"
#include "npcs/interactable_item.h"
#include "world/level.h"

namespace {
constexpr int kMostPlaceDraws = 200;
constexpr float kAwayFromEntrances = 6;                // units
constexpr float kHalfFoot = 0.6f, kLongestDrop = 2.5f; // units: what a thing stands on, and how far it may fall there

bool IsAwayFromEntrances(Vec2 place) {
    return !GameplayTools::CheckIfPositionIsOutsideOfEnterance(place, kAwayFromEntrances);
}

// Only a grenadier may have been stored before he had laid any.
bool IsGrenadierWithoutMines(const Ref<DamageableObjectEnemy>& owner) {
    const bool isGrenadier = owner && owner->damageInfo.source == DamageSource::W02SoldierGrenadier;
    return isGrenadier && !owner->dependantSpawnerAlreadySpawned;
}

void ShutRoomFrom(SceneObject& object) {
    if (!object.GetComponent<RoomClosing>()) object.AddComponent<RoomClosing>()->sketchBlockade = true;
}

// Enemies from packages are the same in every book, and only get more health.
void ToughenForBook(const SceneObject& spawned) {
    const Ref<DamageableObjectEnemy> enemy = spawned.GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
    if (enemy) enemy->Health = int(float(enemy->Health) * GameMaster::gm->worldMimicHealthScaleModifier());
}
}

// The host creates what its object brings along, once in the object's life. For a stored enemy, that is stored, too.
void DependentObjectSpawnerOnStart::Start() {
    if (TorvexMultiplayer::IsClient() || alreadySpawned) return;
    if (!loadedFromSave || IsGrenadierWithoutMines(GetComponent<DamageableObjectEnemy>())) Spawn();
}

// Draws a template, a point and a place, and creates what its object brings along. The client is told all three and
// does the same. Each spawner uses only those that its fields leave to chance.
std::vector<Ref<SceneObject>> DependentObjectSpawnerOnStart::Spawn() {
    const int objectIndex = Random(0, int(objectsToSpawnsPrefabs.size()));
    const int drawnPoint = Random(0, int(spawnPointsTransforms.size()));
    const int pointIndex = randomPlace ? FindClearPoint(drawnPoint) : drawnPoint;
    const Vec3 place = RandomPlaceWithin(randomPositionRange);
    const std::vector<Ref<SceneObject>> spawned = SpawnWithParameters(objectIndex, pointIndex, place);

    const Ref<SyncedObject> synced = GetComponentInParent<SyncedObject>(kInactiveToo);
    OnStartSpawnMessage::Send(synced ? synced->objectID : 0, objectIndex, pointIndex, place);
    RememberThatItHasSpawned();
    return spawned;
}

// So that it doesn't spawn again, even when its owner comes from a stored run.
void DependentObjectSpawnerOnStart::RememberThatItHasSpawned() {
    alreadySpawned = true;
    const Ref<DamageableObjectEnemy> owner = GetComponent<DamageableObjectEnemy>();
    if (owner) owner->dependantSpawnerAlreadySpawned = true;
}

// Called on both devices with the same draws. Each kind of spawner uses only those that it leaves to chance.
std::vector<Ref<SceneObject>> DependentObjectSpawnerOnStart::SpawnWithParameters(int objectIndex, int pointIndex,
                                                                                 Vec3 chosenPosition) {
    if (randomPostionInRange) return SpawnAround(chosenPosition);
    if (randomPlace) return SpawnTogether(spawnPointsTransforms.at(size_t(pointIndex))->Position());
    std::vector<Ref<SceneObject>> spawned;
    if (randomObject)
        for (const Ref<SceneObject>& point : spawnPointsTransforms) SpawnAtPoint(size_t(objectIndex), *point, spawned);
    else
        for (size_t i = 0; i < CountToSpawn(); ++i) SpawnAtPoint(i, *spawnPointsTransforms.at(i), spawned);
    return spawned;
}

// Puts the first thing at that place if it is clear, and the others somewhere around the spawner: at the same place
// several would look like one.
std::vector<Ref<SceneObject>> DependentObjectSpawnerOnStart::SpawnAround(Vec3 firstPlace) const {
    const float range = randomPositionRange * CurrentRoom()->gridSize.Length(); // farther away in a larger room
    std::vector<Ref<SceneObject>> spawned;
    for (size_t i = 0; i < CountToSpawn(); ++i) {
        const Vec3 place = FindClearPlace(i == 0 ? firstPlace : RandomPlaceWithin(range), range);
        spawned.push_back(Instantiate(objectsToSpawnsPrefabs.at(spawnAll ? i : 0), place));
    }
    return spawned;
}

// Puts one of each template at the same place, if they can stand there. Only spawners that create all (`spawnAll`) do
// that. The others create nothing.
std::vector<Ref<SceneObject>> DependentObjectSpawnerOnStart::SpawnTogether(Vec3 place) const {
    std::vector<Ref<SceneObject>> spawned;
    if (!spawnAll || !CanStandAt(place)) return spawned;
    for (const Ref<SceneObject>& original : objectsToSpawnsPrefabs) spawned.push_back(Instantiate(original, place));
    return spawned;
}

// Puts something at the point, unless a wall is too near.
void DependentObjectSpawnerOnStart::SpawnAtPoint(size_t index, const SceneObject& point,
                                                 std::vector<Ref<SceneObject>>& spawned) const {
    if (!IsClearOfWalls(point.Position())) return;
    spawned.push_back(Instantiate(objectsToSpawnsPrefabs.at(index), point.Position()));
}

size_t DependentObjectSpawnerOnStart::CountToSpawn() const {
    return spawnAll ? objectsToSpawnsPrefabs.size() : size_t(numberOfObjectsToSpawn);
}

bool DependentObjectSpawnerOnStart::IsClearOfWalls(Vec2 place) const {
    return GameplayTools::CheckWallCollision(place, minimumDistanceToWall);
}

// Returns whether a thing has ground there, so that it stays beside its owner.
bool DependentObjectSpawnerOnStart::CanStandAt(Vec2 place) const {
    const auto hasGround = [&](float aside) {
        return bool(Physics::Ray(place + Vec2(aside, 0), {0, -1}, kLongestDrop, kGround));
    };
    return IsClearOfWalls(place) && hasGround(-kHalfFoot) && hasGround(kHalfFoot);
}

Vec3 DependentObjectSpawnerOnStart::RandomPlaceWithin(float range) const {
    return Position() + Vec3{Random(-range, range), Random(-range, range)};
}

// Returns the first point, from `firstTry` on, at which a thing can stand. Returns `firstTry` when there is none; then
// nothing is put there.
int DependentObjectSpawnerOnStart::FindClearPoint(int firstTry) const {
    const int count = int(spawnPointsTransforms.size());
    for (int i = 0; i < count; ++i) {
        const int index = (firstTry + i) % count;
        if (CanStandAt(spawnPointsTransforms[size_t(index)]->Position())) return index;
    }
    return firstTry;
}

// Draws places until one is away from walls and openings. After too many (the last has the number 199) it takes any.
Vec3 DependentObjectSpawnerOnStart::FindClearPlace(Vec3 firstTry, float range) const {
    const auto isClear = [this](Vec2 place) { return IsClearOfWalls(place) && IsAwayFromEntrances(place); };
    Vec3 place = firstTry;
    for (int draw = 0; draw < kMostPlaceDraws; ++draw) {
        if (isClear(place)) return place;
        place = RandomPlaceWithin(range);
    }
    if (!isClear(place)) LogWarning("DependentObjectSpawnerOnStart ", kMostPlaceDraws - 1);
    return place;
}
COMPONENT(DependentObjectSpawnerOnStart)

// On the host's device the object with this id has brought something along. The client puts the same at the same place.
void OnStartSpawnMessage::Process() {
    const int pointIndex = chosenCount; // despite its name
    const Vec3 place{chosenPositionX, chosenPositionY};
    for (const Ref<SyncedObject>& owner : FindAllIn<SyncedObject>(Scenes::Active())) {
        if (owner->objectID != spawnerId) continue;
        const auto spawner = owner->GetComponentInChildren<DependentObjectSpawnerOnStart>();
        if (spawner) spawner->SpawnWithParameters(chosenObjectIdx, pointIndex, place);
    }
}

void SketchTrapObjectSpawner::Start() {
    const bool isOneCell = CurrentRoom()->gridSize.Length() < 1.9f;
    if (TorvexMultiplayer::IsHost()) numberOfObjectsToSpawn = isOneCell ? 2 : Random(2, 5);
}

// Returns where the host has told its skulls to be (`AnnounceSkulls`). The room keeps that until they are here, too.
std::vector<Vec2> SketchTrapObjectSpawner::PlacesOfHostsSkulls() const {
    const int skullID = objectsToSpawnsPrefabs.at(0)->GetComponent<PrefabInfo>()->projectUniquePrefabID;
    std::vector<Vec2> places;
    for (const Level::ObjectIDPendingAssignment& told : CurrentRoom()->objectIDsPendingAssignment)
        if (told.prefabID == skullID && ssize(places) < numberOfObjectsToSpawn) places.push_back(told.objectPosition);
    return places;
}

std::vector<Ref<SceneObject>> SketchTrapObjectSpawner::SpawnWhereHostHas() {
    const std::vector<Vec2> places = PlacesOfHostsSkulls();
    if (places.empty()) return DependentObjectSpawnerOnStart::Spawn(); // anywhere, or nothing would ever open the room
    std::vector<Ref<SceneObject>> spawned;
    for (const Vec2 place : places) spawned.push_back(Instantiate(objectsToSpawnsPrefabs[0], Vec3(place)));
    alreadySpawned = true;
    return spawned;
}

// Springs a package that was a trap, and returns the skulls that come out of it. The room shuts until they are dead.
// Both devices call this: a package has no id by which the host could tell the client to spawn.
std::vector<Ref<SceneObject>> SketchTrapObjectSpawner::Spawn() {
    const bool isHost = TorvexMultiplayer::IsHost();
    const std::vector<Ref<SceneObject>> skulls = isHost ? DependentObjectSpawnerOnStart::Spawn() : SpawnWhereHostHas();
    sketchSpawnedGameObjects = skulls; // whose death opens the room
    ShutRoomFrom(Object());
    for (const Ref<SceneObject>& skull : skulls) ToughenForBook(*skull);
    if (isHost) AnnounceSkulls();
    return skulls;
}

// Tells the client the ids and places of the skulls, so that it puts its own at the same places.
void SketchTrapObjectSpawner::AnnounceSkulls() const {
    for (const Ref<SceneObject>& skull : sketchSpawnedGameObjects)
        AssignObjectIDMessage::Send(*skull->GetComponentInChildren<SyncedObject>(kInactiveToo));
}

// The package was a trap: a monster comes out, and the room shuts until it is dead. Each device calls this for itself.
void SketchTrapObjectSpawner::SpawnPackageMonster() {
    const Ref<SceneObject> monster = Instantiate(PrefabReference::GetPrefab("W00_Package_Monster"), Position());
    sketchSpawnedGameObjects.push_back(monster);
    ShutRoomFrom(*monster);
    ToughenForBook(*monster);
    alreadySpawned = true;
}

// Called for each blockade that shuts the room. It opens once all its fighters are dead: here, the enemies that came
// out of the package. Those who are gone already are listed too (as none), because without fighters it would never
// open.
void SketchTrapObjectSpawner::TakeBlockade(const Ref<BlockadeWall>& blockade) {
    for (const Ref<SceneObject>& enemy : sketchSpawnedGameObjects) {
        const auto fighter = enemy ? enemy->GetComponentInChildren<DamageableObjectBase>(kInactiveToo) : nullptr;
        blockade->fighters.push_back(fighter);
    }
}

// Returns whether what came out of the package still fights.
static bool IsLivingEnemy(const Ref<SceneObject>& spawned) {
    const auto enemy = spawned ? spawned->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo) : nullptr;
    return enemy && !enemy->isDead;
}

// The package can be opened again, and the room turns back from pencil, when the last of its enemies is dead.
void SketchTrapObjectSpawner::Update() {
    const bool isAnyAlive = std::ranges::any_of(sketchSpawnedGameObjects, IsLivingEnemy);
    const bool hasLastDied = wasSketchEnemiesAlive && !isAnyAlive;
    wasSketchEnemiesAlive = isAnyAlive;
    if (!hasLastDied) return;

    const Ref<InteractableItem> package = GetComponent<InteractableItem>();
    if (package && package->sketchBlockade) package->sketchBlockade->SetActive(false); // which kept it shut
    CurrentRoom()->isHalfSketchActive = false;
    FlashWhite(Position());
}
COMPONENT(SketchTrapObjectSpawner)
