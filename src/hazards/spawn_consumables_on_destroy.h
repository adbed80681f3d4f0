#pragma once
#include "engine/objects/component.h"

// Drops potions, repair kits and grenades where enemies died. One serves the whole game.
class SpawnConsumablesOnDestroy : public Component {
public:
    std::vector<Ref<SceneObject>> consumablesPrefabs;
    Ref<SceneObject> grenadesConsumable;
    FIELDS(consumablesPrefabs, grenadesConsumable)

    void CreateObjectPools();
};
