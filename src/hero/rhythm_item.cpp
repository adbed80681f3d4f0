/*
 * Looks up a hero's starting item by two indices, after checking that the game mode allows it.
 */
#include "hero/rhythm_item.h"

#include "coop/torvex_multiplayer.h"
#include "core/game_data.h"
#include "npcs/interactable_item.h"

Ref<SceneObject> RhythmItem(size_t list, size_t entry) {
    const bool isOnline = TorvexMultiplayer::Get() && TorvexMultiplayer::Get()->isOnlineMultiplayer;
    if (GameData::FindInstance()->gameMode != GameData::GameMode::RhythmBased || isOnline) return {};
    const auto& lists = InteractableItem::Catalogue();
    // The order matters: with two lists, list 2 fails the first test, so lists[2] is never read.
    return list < lists.size() && entry < lists[list].list.size() ? lists[list].list[entry] : nullptr;
}
