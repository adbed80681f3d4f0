#pragma once
#include "engine/objects/component.h"

// Marks an object that is destroyed when its boss dies. Only an enabled mark counts; a pooled projectile keeps a
// disabled one for later use.
class DestroyableBossAmmo : public Component {
public:
    static bool IsOn(const SceneObject& object);
    static void Mark(SceneObject& object, bool isBosses);
};
