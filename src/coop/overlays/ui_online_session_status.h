#pragma once
#include "engine/objects/component.h"

// An overlay that says why the game is waiting for the other player.
// TODO: showing the text.
class UIOnlineSessionStatus : public Component {
public:
    std::string lastTagSet; // the key of the text

    void EnableAndSetMessage(const std::string& tag);
};
