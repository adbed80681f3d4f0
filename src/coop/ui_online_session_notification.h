#pragma once
#include "engine/objects/component.h"

// Tells what happened in an online session.
class UIOnlineSessionNotification : public Component {
public:
    static inline bool shouldShow = false;

    void Update() override { shouldShow = false; }
};
