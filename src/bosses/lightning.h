#pragma once
#include "engine/objects/component.h"

// Takes a bolt from the pool, to which it returns when its animation ends, and enters it into `placed`.
Ref<SceneObject> PlaceBolt(const Ref<SceneObject>& bolt, int& poolIdx, Vec2 place,
                           std::vector<Ref<SceneObject>>& placed);
