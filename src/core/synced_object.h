#pragma once
#include "engine/objects/component.h"

// Base of objects that both devices identify by the same id. The heroes have 1 and 2; the host numbers all others from
// 100 on and sends the ids to the client.
class SyncedObject : public Component {
public:
    static constexpr int kFirstHostID = 100;

    int objectID = -1;                         // -1 until an id is assigned
    Vec2 remotePosition, remoteMovementVector; // as last received, or put there since
    int lastReceivedObjectPositionMessageFrame = 0;
    float resendPositionCountdown = 0;   // frames until the host sends its position again
    std::vector<int> syncedRandomValues; // what the host has drawn for it
    FIELDS(objectID)

    void AssignNextObjectID();
    static int NextID() { return objectIDCounter; }
    int TemplateNumber() const; // of the template that it was made from; bosses have -1

    void Created() override { AssignNextObjectID(); }
    void Start() override; // registers the object with the room, if it has an id already

private:
    static inline int objectIDCounter = kFirstHostID; // grows for as long as the program runs
};
