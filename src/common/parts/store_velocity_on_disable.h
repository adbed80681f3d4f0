#pragma once
#include "engine/objects/component.h"

// Restores a body's velocity, which is lost while its room is inactive.
class StoreVelocityOnDisable : public Component {
public:
    std::optional<Vec2> velocity;

    void Enabled() override;
};
