// TODO: entrances, layouts, colours and enemy swaps.
#include "world/level.h"
#include "world/level_entrance.h"

Level::DisabledOnExitGameObjectFromPool::DisabledOnExitGameObjectFromPool(const Ref<SceneObject>& t_gameObject,
                                                                          int t_poolListIdx)
    : gameObjectFromPool(t_gameObject), poolListIdx(t_poolListIdx) {}
// The scene is chosen by the name in the description, so that must be filled in before this is
// called.
void Level::StartLoading() {
    loadingProgress = Scenes::AddInBackground(description.name);
}
void Level::ProcessEntrances() {}
void Level::RestoreSceneState() {
    CreateSpikes();
}
void Level::ApplyStatus() {}
void Level::LevelStart() {}
void Level::StoreSceneState() {}
void Level::TryToAssignPendingObjectIDs() {}
void Level::ReplaceEnemies() {}
void Level::ReplaceSketchEnemies() {}
void Level::UpdateLevelColor() {}
void Level::AddSketchLevelColor() {}
void Level::ReplaceSpritesDefault(SpriteRenderer&) {}
void Level::UpdateWorldMapBackgroundColor() {}

// Returns a step of length 1 that points out of the room. MouthOfCorridor negates it to walk
// inward, and turns that by 90 degrees to find the walls.
Vec2 LevelEntrance::DirectionToVector(Direction side) {
    // Sorted by the index of the side, so a change to that order must be made here too. Index 1
    // gives {1, 0}, and inward is then {-1, 0}.
    constexpr Vec2 kOutward[] = {{0, 1}, {1, 0}, {0, -1}, {-1, 0}};
    return kOutward[Index(side)];
}
void LevelEntrance::PlaceAndEnableEntranceAdd() {}
void LevelEntrance::Enabled() {}
void LevelEntrance::Start() {}
void LevelEntrance::Update() {}
