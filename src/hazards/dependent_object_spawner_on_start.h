#pragma once
#include "engine/objects/component.h"
#include "world/room_closing.h"

// Creates what its object brings along, such as a soldier's mines, but never close to a wall. The host draws the
// places.
class DependentObjectSpawnerOnStart : public Component {
public:
    std::vector<Ref<SceneObject>> objectsToSpawnsPrefabs, spawnPointsTransforms;
    int numberOfObjectsToSpawn = 0;
    bool spawnAll = true; // one of each template, in place of that number
    // Without one of these, each template stands at the point of the same index.
    bool randomPlace = false;                                  // all stand at one of the points
    bool randomObject = false;                                 // one of the templates stands at every point
    bool randomPostionInRange = false;                         // all stand somewhere around the spawner
    float randomPositionRange = 20, minimumDistanceToWall = 2; // units
    FIELDS(objectsToSpawnsPrefabs, spawnPointsTransforms, numberOfObjectsToSpawn, spawnAll, randomPlace, randomObject,
           randomPostionInRange, randomPositionRange, minimumDistanceToWall)

    bool alreadySpawned = false;
    bool loadedFromSave = false; // its owner comes from a stored run, and so do its companions

    virtual std::vector<Ref<SceneObject>> Spawn();
    std::vector<Ref<SceneObject>> SpawnWithParameters(int objectIndex, int pointIndex, Vec3 chosenPosition);

    void Start() override;

private:
    void RememberThatItHasSpawned();
    std::vector<Ref<SceneObject>> SpawnAround(Vec3 firstPlace) const;
    std::vector<Ref<SceneObject>> SpawnTogether(Vec3 place) const;
    void SpawnAtPoint(size_t index, const SceneObject& point, std::vector<Ref<SceneObject>>& spawned) const;
    size_t CountToSpawn() const;
    bool IsClearOfWalls(Vec2 place) const;
    bool CanStandAt(Vec2 place) const;
    Vec3 RandomPlaceWithin(float range) const;
    int FindClearPoint(int firstTry) const;
    Vec3 FindClearPlace(Vec3 firstTry, float range) const;
};

// Lets the skulls or the monster out of a trapped package, and keeps the room shut until they are dead.
class SketchTrapObjectSpawner : public DependentObjectSpawnerOnStart, public BlockadeOwner {
public:
    std::vector<Ref<SceneObject>> sketchSpawnedGameObjects;
    NEEDS("templates: W00_Package_Monster")

    std::vector<Ref<SceneObject>> Spawn() override;
    void SpawnPackageMonster();
    void TakeBlockade(const Ref<BlockadeWall>& blockade) override;

    void Start() override;
    void Update() override;

private:
    std::vector<Vec2> PlacesOfHostsSkulls() const;
    std::vector<Ref<SceneObject>> SpawnWhereHostHas();
    void AnnounceSkulls() const;

    bool wasSketchEnemiesAlive = false;
};
