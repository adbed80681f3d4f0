#include "hero/loadout/rhythm_item.h"

#include "common/prefab_reference.h"
#include "coop/torvex_multiplayer.h"
#include "core/profile/game_data.h"

Ref<SceneObject> RhythmItem(std::string_view name) {
    const bool isOnline = TorvexMultiplayer::Get() && TorvexMultiplayer::Get()->isOnlineMultiplayer;
    if (GameData::FindInstance()->gameMode != GameData::GameMode::RhythmBased || isOnline) return {};
    return PrefabReference::GetPrefab(name);
}
