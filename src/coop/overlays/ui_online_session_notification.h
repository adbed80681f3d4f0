#pragma once
#include "engine/objects/component.h"

// The popup that reports events of an online session.
// TODO: the popup itself; so far a request to show it is dropped.
class UIOnlineSessionNotification : public Component {
public:
    static inline bool shouldShow = false;

    void EnableAndSetMessage(const std::string&, const std::string&) {}
    void Update() override { shouldShow = false; }
};
