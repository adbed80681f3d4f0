/*
 * Moves a self-played run along through the game's own map, entrance and pick-up calls, with no
 * steering of the hero.
 */
#include "devtools/self_play/shortcuts.h"

#include "common/current.h"
#include "common/prefab_reference.h"
#include "engine/scenes/scene.h"
#include "npcs/interactable_item.h"
#include "world/level_entrance.h"
#include "world/world.h"
#include "world/world_map.h"

void Shortcuts::TravelTo(const std::shared_ptr<Level>& room) {
    // The first entrance that isn't disabled is the target. With all of them disabled, nothing
    // happens.
    for (size_t i = 0; i < room->areEntrancesDisabled.size(); ++i)
        if (!room->areEntrancesDisabled[i])
            return WorldMap::TravelTo(room->position + room->description.entrancesPositions[i], room);
}

std::shared_ptr<Level> Shortcuts::ExitRoom() {
    const World& world = *World::FindInstance();
    // The last column of row 0: in a world 5 wide, that is (4, 0).
    return world.levelsGrid.At(world.worldWidth - 1, 0);
}

void Shortcuts::LeavePage() {
    const Level& room = *CurrentRoom();
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(Scenes::Active())) {
        const int index = room.EntranceAt(entrance->Position());
        // The way out is the opening whose target cell holds no level. A negative index fits no
        // entrance of the room.
        if (index >= 0 && !World::FindInstance()->GetLevelFromGridPosition(room.GetEntranceTargetGridPosition(index)))
            return entrance->EnterEntrance();
    }
}

void Shortcuts::Give(const Ref<PlatformerCharacter2D>& hero, const std::string& item) {
    const Ref<SceneObject> made = InteractableItem::CreateItem(PrefabReference::GetPrefab(item), hero, true);
    InteractableItem::PickUpItem(made, hero, -1, true);
}
