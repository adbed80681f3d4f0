#include "hero/loadout/rhythm_item.h"

#include "common/current.h"
#include "common/prefab_reference.h"
#include "coop/torvex_multiplayer.h"

// Returns the weapon with which every hero begins in the rhythm mode, whatever he has chosen. In other modes, and
// online, the choice counts, and there is none.
Ref<SceneObject> RhythmItem(GameData::PlayerCustomizableType slot) {
    const bool isOnline = TorvexMultiplayer::Get() && TorvexMultiplayer::Get()->isOnlineMultiplayer;
    if (!IsRhythmGame() || isOnline) return {};
    using enum GameData::PlayerCustomizableType;
    if (slot == Weapon) return PrefabReference::GetPrefab("Carbine");
    if (slot == Melee) return PrefabReference::GetPrefab("Machete");
    return {};
}
