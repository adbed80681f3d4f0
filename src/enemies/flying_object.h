#pragma once
#include "engine/objects/component.h"

class FlyingAgent;

// The push that a flyer gets from a hit. It fades within a quarter of a second.
class HitKnockback : public Component {
public:
    Vec2 externalHitVelocity; // as it was at the hit
    float timeSinceWasHit = 0;

    void Add(Vec2 push); // to what is left of the last one

    void FixedUpdate() override;

private:
    Vec2 Faded() const;
};

// An enemy that flies.
class FlyingObject : public Component {
public:
    Ref<FlyingAgent> agent;
    Ref<HitKnockback> hitKnockback;
    bool isFollowingPlayer = false, alwaysGoToPlayer = false; // also when it sees no hero

    void SetFlying(bool flies); // or it falls

    void Created() override;
};
