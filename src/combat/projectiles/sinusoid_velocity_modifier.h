#pragma once
#include "engine/objects/component.h"

class Ammo;
class Body;

// Lets a projectile fly in a wave about the line on which it was shot, and keeps its picture upright.
class SinusoidVelocityModifier : public Component {
public:
    float additionalVelocity = 5; // units a second to the side; every flight begins with the template's value
    float cycle = 1;              // seconds; each flight takes up to a quarter longer
    FIELDS(additionalVelocity, cycle)

    Vec2 initialVelocity;              // along the line
    Vec2 initialVelocityPerpendicular; // to the side to which the wave swings first, and as long as the wave is high

    float Height() const { return initialVelocityPerpendicular.Length(); } // of the wave, which begins with 1
    void SetHeight(float height) { initialVelocityPerpendicular = initialVelocityPerpendicular.Unit() * height; }
    void Initialize();                // takes the line from the body's velocity; once a flight
    void Calculate();                 // gives the body the velocity of this moment
    void Steer(Vec2 velocity);        // changes the line of flight
    void SwingInFan(float amplitude); // positive is to the left of the line; a single shot swings up first

    void Created() override;
    void Enabled() override;
    void FixedUpdate() override;

private:
    void FlyAlong(Vec2 velocity, float height);
    Vec2 SideOfFirstSwing() const;
    void MirrorPicture();
    void TurnAlong(Vec2 velocity);

    Ref<Body> thisRigidbody;
    Ref<Ammo> ammo;
    float initialAdditionalVelocity = 0, initialCycle = 1;
    float currentTime = 0;
    bool initialized = false, isInFan = false, isFlipped = false;
};
