#pragma once
#include "engine/objects/component.h"

class FlyingAgent;

// The push that a flyer gets from a hit. It fades within a quarter of a second.
class HitKnockback : public Component {
public:
    Vec2 externalHitVelocity; // as it was at the hit
    float timeSinceWasHit = 0;

    void Add(Vec2 push); // adds to the rest of the previous push

    void FixedUpdate() override;

private:
    Vec2 Faded() const;
};

// An enemy that flies.
// TODO: choosing a hero and flying toward it; only the fields that others read exist.
class FlyingObject : public Component {
public:
    Ref<FlyingAgent> agent;
    Ref<HitKnockback> hitKnockback;
    bool isFollowingPlayer = false, alwaysGoToPlayer = false; // the second also follows a hero that it cannot see

    void SetFlying(bool flies); // false lets it fall

    void Created() override;
};
