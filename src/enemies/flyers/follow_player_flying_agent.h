#pragma once
#include "engine/physics/flying_agent.h"

// Takes a flyer straight to a point, through rock too. It keeps apart from the others of its swarm.
class FollowPlayerFlyingAgent : public FlyingAgent {
public:
    Vec2 targetPosition;
    Vec2 velocityVector3; // of the last frame

    // Returns a random point on a circle that no other agent is at or heading for. A crowded circle is widened.
    Vec2 FreePointAround(Vec2 center, float radius) const;
    Vec2 chooseMovementDirection(Vec2 target, Vec2 position) const;

    void Enabled() override;
    void Start() override;
    void LateUpdate() override;

private:
    bool IsTaken(Vec2 point) const;
    void UpdateVelocity();
};
