#pragma once
#include "engine/objects/component.h"

// Makes its object, with all colliders on it and below it, move by velocity. Units are the game's own, seconds and
// degrees. Velocities can be read and written at any time and are 0 again after the object was inactive. A body rests
// up to 0.06 above the ground, and moves at most 8 units in a step unless it is swept.
class Body : public Component {
public:
    bool isKinematic = false; // moves by its velocity alone: nothing stops it, gravity included
    bool isUpright = false;   // solid contacts don't turn it
    bool isSimulated = true;  // false: it stands still and its colliders touch nothing until this is true again
    // For projectiles. Whatever velocity moves is swept, so that no speed passes through anything. All colliders of
    // such a body are triggers. At each hit, nearest first, the object stands at the place of contact and both sides
    // get TriggerEntered. A handler that turns, moves, stops or switches off the body cancels the hits behind it, and
    // the rest of the step is flown with the new velocity. Placing the object by hand sweeps nothing.
    bool isSwept = false;
    float mass = 1;
    float gravityScale = 1;
    float friction = 0.4f; // of its solid colliders; 0 slides along everything
    float bounce = 0;      // 0: none, 1: all of its speed
    Vec2 velocity;
    float angularVelocity = 0; // degrees a second, counter-clockwise
    FIELDS(isKinematic, isUpright, isSimulated, isSwept, mass, gravityScale, friction, bounce, velocity,
           angularVelocity)

    void AddImpulse(Vec2 impulse) { velocity += impulse / mass; }
    void AddImpulse(Vec2 impulse, Vec2 worldPoint); // off the centre it also turns the body
    // A kick to its spin, with the next step if it is new: heavy and large bodies turn less. To give a piece of any
    // size the same spin, set its angularVelocity.
    void AddTorque(float impulse);
    // Goes there in the next step and is stopped by what is solid on the way. Its velocity stays as it is.
    void MoveTo(Vec2 position);

    Body();
    ~Body() override;

protected:
    void GoLive() override;
    void GoDark() override;

private:
    friend class PhysicsWorld;
    struct State;
    std::unique_ptr<State> state_; // created when the body first goes live
};
