#pragma once
#include "engine/objects/component.h"

// A body loses its velocity while its room sleeps. This gives it back.
class StoreVelocityOnDisable : public Component {
public:
    std::optional<Vec2> velocity;

    void Enabled() override;
};
