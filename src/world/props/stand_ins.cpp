// TODO: the room's props, walls and border.
#include "world/level.h"

// Of these steps of a room, only this one passes work on, to FindLowestCollider; the others change
// nothing.
void Level::ProcessBlockades() {
    FindLowestCollider();
}
void Level::ActivateObjectVariant(const Component&) {}
// Returns the caller's own list, not a copy, with every entry kept, so the result lives only as
// long as that list.
std::vector<Ref<Component>>& Level::DeleteDoubleBarrels(std::vector<Ref<Component>>& replaceableEnemy) {
    return replaceableEnemy;
}
void Level::CreateDestructibles() {}
void Level::RemoveTraps() {}
void Level::RemoveAmmo() {}
void Level::GenerateSketchTrapSpawnPoints() {}
void Level::ChooseEpilogueVariants() {}
void Level::GenerateOneWayList() {}
void Level::CreateAIMap() {}
void Level::SketchbookObjectEnable() {}
void Level::SetComicBorderTransform() {}
void Level::PlaceComicBorderDecorations() {}
