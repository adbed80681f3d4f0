#pragma once
#include "core/synced_object.h"

// A trap that shoots fireballs at regular intervals.
// TODO: the shooting; only the timer that co-op synchronises exists.
class FireCannon_01 : public SyncedObject {
public:
    float currentTime = 0; // seconds until the next shot
};
