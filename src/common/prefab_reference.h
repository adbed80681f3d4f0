#pragma once
#include "engine/objects/component.h"

// The templates that code looks up, each in a field of its own.
class PrefabReference : public Component {
public:
    Ref<SceneObject> package; // of an ordinary package; it holds the catalogue of all items
    FIELDS(package)

    static inline Ref<PrefabReference> instance;
    static Ref<PrefabReference> GetInstance();
};
