#pragma once
#include "core/synced_object.h"

// Shoots balls of fire in a rhythm of its own.
class FireCannon_01 : public SyncedObject {
public:
    float currentTime = 0; // seconds until the next shot
};
