#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// Drops potions, repair kits and grenades where enemies died. One serves the whole game.
class SpawnConsumablesOnDestroy : public Component {
public:
    std::vector<Ref<SceneObject>> consumablesPrefabs;
    Ref<SceneObject> grenadesConsumable;
    FIELDS(consumablesPrefabs, grenadesConsumable)
    Ref<SceneObject> consumableTransform2; // where they appear in the epilogue

    void CreateObjectPools();
    // TODO: roll and drop consumables.
    void OnDestroyCustom(const Ref<SceneObject>&, const Ref<PlatformerCharacter2D>&) {}
};
