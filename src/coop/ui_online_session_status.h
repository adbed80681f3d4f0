#pragma once
#include "engine/objects/component.h"

// Lies over the game and says what the other player is being waited for.
class UIOnlineSessionStatus : public Component {
public:
    std::string lastTagSet; // the key of the text

    void EnableAndSetMessage(const std::string& tag);
};
