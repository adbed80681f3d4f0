#pragma once
#include "engine/objects/component.h"

// A thing of a room that is known by a number from the room's own scene: to the room, which keeps what was chosen for
// it, and to both devices of an online game.
class PersistentObject : public Component {
public:
    // What is kept of it. A choice of -1 has not been made yet.
    struct Status {
        int SceneUniqueObjectID = 0;
        bool isDestroyed = false;
        int chosenAppearance = 0;
        int chosenEnabled = 0; // 0 is shown, 1 hidden
        float chosenDifficulty = 0;
        int chosenSequence = 0, chosenDirection = 0; // of a lift's path
        bool enemyInside = false;                    // of a door
    };
    // For components on the same object that have a part in the status.
    class IPersistentStatus {
    public:
        virtual ~IPersistentStatus() = default;
        virtual void ApplyStatus(Status status) = 0;
        virtual void GetStatus(Status& status) = 0;
    };

    bool isDestroyed = false; // and so it stays when the heroes come back
    int SceneUniqueObjectID = -1;
    FIELDS(isDestroyed, SceneUniqueObjectID)

    Status GetStatus() const;
    void ApplyStatus(Status status); // one that says so destroys the object
};
