#pragma once
#include "engine/objects/component.h"

// Somebody else was invited to a game than the one who plays.
class UIInvitedUserDiffers : public Component {
public:
    static inline bool shouldShow = false;

    void Show();
};
