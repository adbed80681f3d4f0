#pragma once
#include "engine/objects/component.h"

class Collectible;

// Turns a destroyed enemy, boss or package into drops.
class SpawnCollectiblesOnDestroy : public Component {
public:
    Ref<SceneObject> colleciblesTransform;                  // where they appear; around the object if there is none
    Ref<SceneObject> spawnedCollectible, healthCollectible; // templates
    int enemyBaseInk = 30;
    FIELDS(colleciblesTransform, spawnedCollectible, healthCollectible, enemyBaseInk)

    Ref<Collectible> InstantiateCollectible(const Ref<SceneObject>& prefab);
};
