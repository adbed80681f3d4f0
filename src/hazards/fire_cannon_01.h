#pragma once
#include "core/synced_object.h"
#include "world/props/removable_trap.h"

// Shoots balls of fire in a rhythm of its own.
// TODO: the shooting.
class FireCannon_01 : public SyncedObject, public RemovableTrap {
public:
    float pauseTime = 0, minimumPauseTime = 0, maximumPauseTime = 0; // seconds between two shots
    float ammoSpeed = 10;                                            // units a second
    float currentTime = 0;                                           // seconds until the next shot
    bool wasFirstUpdate = false;

    void CalculateDelayAndCurrentTime() {}            // after pauseTime was changed. TODO: comes with the shooting
    void GetCopiedValues(const FireCannon_01& other); // goes on in that one's rhythm
};
