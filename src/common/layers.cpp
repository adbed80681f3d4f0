#include "common/layers.h"

#include "engine/objects/component.h"
#include "engine/physics/collider.h"

// Sets the layer of the object and of all below it. What is drawn in a way of its own keeps its layer, and so does a
// collider, whose layer says what it touches.
void GameplayTools::SetChildrenLayers(const Ref<SceneObject>& gameObject, int layer) {
    constexpr int kDrawnInTheirWay[] = {kForegroundLayer, kLightLayer, kDistortionLayer};
    const bool keepsLayer =
        gameObject->GetComponent<Collider>() || std::ranges::count(kDrawnInTheirWay, gameObject->layer);
    if (!keepsLayer) gameObject->layer = layer;
    gameObject->EachChild([&](SceneObject& child) { SetChildrenLayers(child, layer); });
}
