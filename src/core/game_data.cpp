#include "core/session_data.h"

#include "engine/scenes/scene.h"

Ref<GameData> GameData::FindInstance() {
    static Ref<GameData> instance;
    if (!instance) instance = FindFirst<GameData>(Inactive::Include);
    return instance;
}
COMPONENT(GameData, Order{order::kManager})
