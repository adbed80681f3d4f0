#pragma once
#include "engine/objects/ref.h"
#include "engine/physics/layers.h"

class SceneObject;

// The layers of content/layers.yaml that code knows by number.
constexpr int kForegroundLayer = 9;
constexpr int kOneWayLayer = 14; // floors that can be jumped through
constexpr int kLightLayer = 27;  // objects on it are not drawn but light others
constexpr int kDistortionLayer = 28;
constexpr int kNeutralsLayer = 30; // harmless creatures

constexpr LayerMask kGround = kWalls | LayerMask::Of(kOneWayLayer); // all that can be stood on

namespace GameplayTools {
// Sets the layer of an object and all below it, except of colliders, foregrounds and lights.
void SetChildrenLayers(const Ref<SceneObject>& gameObject, int layer);
}
