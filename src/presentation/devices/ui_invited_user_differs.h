#pragma once
#include "engine/objects/component.h"

// The popup for an invitation that was meant for another user than the current one.
// TODO: the popup's text and buttons.
class UIInvitedUserDiffers : public Component {
public:
    static inline bool shouldShow = false;

    void Show();
};
