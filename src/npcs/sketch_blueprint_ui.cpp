/*
 * Marks an achievement as met once every book has everything unlocked.
 */
#include "npcs/sketch_blueprint_ui.h"

#include "common/current.h"
#include "core/game_data.h"

void SketchBlueprintUI::CheckUnlockAllItemsAchievement() {
    // Inclusive, so the epilogue must be complete too.
    for (int book = 0; book <= kEpilogue; ++book)
        if (!GameData::HasEverythingUnlocked(book)) return;
    GameData::FindInstance()->achievements[Index(GameData::AchievementName::UnlockAllItems)].conditionMet = true;
}
COMPONENT(SketchBlueprintUI)
