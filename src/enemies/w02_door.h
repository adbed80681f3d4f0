#pragma once
#include "engine/objects/component.h"

// A door or a teleport in which an enemy waits for a hero.
// TODO: letting it out, and what a stored run keeps of that.
class W02Door : public Component {
public:
    Ref<SceneObject> enemyInside;
    bool waitForEndAnimation = false; // the enemy comes out when the door is gone
    FIELDS(enemyInside, waitForEndAnimation)

    void GetDoorStatusFromSaveString() {}
};
