#pragma once
#include "engine/objects/component.h"

// Achievements of a games service. This build has none, so nothing leaves the device.
class AndroidGameCenter : public Component {
public:
    void UnlockAchievement(const std::string&) {}
};
