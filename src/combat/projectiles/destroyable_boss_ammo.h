#pragma once
#include "engine/objects/component.h"

// What carries one that is switched on goes when its boss dies. A pooled projectile keeps it, switched off, for the
// next boss.
class DestroyableBossAmmo : public Component {
public:
    static bool IsOn(const SceneObject& object);
    static void Mark(SceneObject& object, bool isBosses);
};
