#pragma once
#include "engine/objects/component.h"

// The games of others that can be joined.
class LobbiesListPanel : public Component {
public:
    static inline int64_t connectToLobby = 0; // an invitation that was accepted; 0: none
    static inline std::string sessionHandle;
    bool isGoingToContinue = false; // with the stored run
};
