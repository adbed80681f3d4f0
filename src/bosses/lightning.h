#pragma once
#include "engine/objects/component.h"

// Takes a bolt from the pool, to which it returns when its animation ends.
Ref<SceneObject> PlaceBolt(const Ref<SceneObject>& boltTemplate, int& poolIdx, Vec2 place);
