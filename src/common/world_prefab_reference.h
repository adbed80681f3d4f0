#pragma once
#include "engine/objects/component.h"

// The templates that look different in each comic book. One stands in the scene that all rooms of a book share.
class WorldPrefabReference : public Component {
public:
    static inline Ref<WorldPrefabReference> worldInstance;
    static Ref<WorldPrefabReference> GetInstance();

    void Created() override { KeepAcrossScenes(Object()); }
};
