#pragma once
#include "engine/objects/component.h"

// A thing of a room that both devices know by the same number, from the room's own scene.
class PersistentObject : public Component {
public:
    int SceneUniqueObjectID = -1;
    FIELDS(SceneUniqueObjectID)

    void Start() override; // the room knows it from then on
};
