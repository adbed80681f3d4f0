#pragma once
#include "engine/objects/component.h"

// A thing of a room that both devices know by the same number, from the room's own scene.
class PersistentObject : public Component {
public:
    int SceneUniqueObjectID = -1;
    bool isDestroyed = false; // and so it stays when the heroes come back
    FIELDS(SceneUniqueObjectID, isDestroyed)

    void Start() override; // the room knows it from then on
};
