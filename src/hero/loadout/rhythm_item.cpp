#include "hero/loadout/rhythm_item.h"

#include "common/prefab_reference.h"
#include "coop/torvex_multiplayer.h"

Ref<SceneObject> RhythmItem(GameData::PlayerCustomizableType slot) {
    const bool isOnline = TorvexMultiplayer::Get() && TorvexMultiplayer::Get()->isOnlineMultiplayer;
    if (GameData::FindInstance()->gameMode != GameData::GameMode::RhythmBased || isOnline) return {};
    using enum GameData::PlayerCustomizableType;
    return slot == Weapon  ? PrefabReference::GetPrefab("Carbine")
           : slot == Melee ? PrefabReference::GetPrefab("Machete")
                           : nullptr;
}
