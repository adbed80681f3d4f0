#include "hero/loadout/rhythm_item.h"

#include "common/prefab_reference.h"
#include "coop/torvex_multiplayer.h"

// Returns what every hero begins with in the rhythm mode, whatever he has chosen; none where the choice counts.
Ref<SceneObject> RhythmItem(GameData::PlayerCustomizableType slot) {
    const bool isOnline = TorvexMultiplayer::Get() && TorvexMultiplayer::Get()->isOnlineMultiplayer;
    const bool isRhythm = GameData::FindInstance()->gameMode == GameData::GameMode::RhythmBased;
    if (!isRhythm || isOnline) return {};
    using enum GameData::PlayerCustomizableType;
    if (slot == Weapon) return PrefabReference::GetPrefab("Carbine");
    if (slot == Melee) return PrefabReference::GetPrefab("Machete");
    return {};
}
