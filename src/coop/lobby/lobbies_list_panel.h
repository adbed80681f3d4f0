#pragma once
#include "engine/objects/component.h"

// The screen that lists online games to join.
// TODO: the list, and joining a game from it.
class LobbiesListPanel : public Component {
public:
    static inline int64_t connectToLobby = 0; // an invitation that was accepted; 0: none
    static inline std::string sessionHandle;
    bool isGoingToContinue = false; // the saved run will be continued

    void OnlineSessionJoined(); // the host's room was entered
};
