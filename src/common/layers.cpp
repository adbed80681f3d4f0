#include "common/layers.h"

#include "engine/objects/component.h"
#include "engine/physics/collider.h"

void GameplayTools::SetChildrenLayers(const Ref<SceneObject>& gameObject, int layer) {
    constexpr int kKept[] = {kForegroundLayer, kLightLayer, kDistortionLayer};
    if (!gameObject->GetComponent<Collider>() && !std::ranges::count(kKept, gameObject->layer))
        gameObject->layer = layer;
    gameObject->EachChild([&](SceneObject& child) { SetChildrenLayers(child, layer); });
}
