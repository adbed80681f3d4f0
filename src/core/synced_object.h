#pragma once
#include "engine/objects/component.h"

// Base of what two devices know by the same number: the heroes have 1 and 2, everything else gets the next one from 100
// on when the host makes it. A client hears its numbers from the host.
class SyncedObject : public Component {
public:
    int objectID = -1;                         // none yet
    Vec2 remotePosition, remoteMovementVector; // as the other device last told
    int lastReceivedObjectPositionMessageFrame = 0;
    FIELDS(objectID)

    void AssignNextObjectID();

    void Created() override { AssignNextObjectID(); }
    void Start() override; // the host enters it into the room's list

private:
    static inline int objectIDCounter = 100; // grows for as long as the program runs
};
