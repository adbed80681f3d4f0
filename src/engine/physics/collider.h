#pragma once
#include "engine/objects/component.h"
#include "engine/physics/layers.h"
#include "engine/physics/shape.h"

#include <span>

class Body;

// A solid contact that has just begun, as Component::Collided gets it. It is told to the objects that hold the two
// colliders and to those that hold their bodies, after the step: velocities are the new ones. The velocity of a body
// that just landed has a tiny part along the normal, either way, so compare with 0.01 and never with 0.
struct Collision {
    struct Contact {
        Vec2 point, normal; // the normal points toward the receiver
    };
    Ref<Collider> own, other;
    std::span<const Contact> contacts; // at least one
};

// A shape in the world. It moves with its object at once, so a query made right after a move sees the new place.
// Solid ones stop bodies and report Collided, unless neither of the two can be pushed; triggers stop nothing and report
// TriggerEntered and TriggerLeft with everything that their layer touches, other triggers and things without a body
// included. Colliders of one body, or of one object, never touch each other.
//
// The fields may be written at any time and act from the next fixed step; Apply() makes them act at once.
class Collider : public Component {
public:
    bool isTrigger = false;
    Vec2 offset; // from the object's origin, in its own space
    FIELDS(isTrigger, offset)

    void Apply();

    // These work for disabled and inactive colliders too.
    Rect Bounds() const; // in the world; of an inverted terrain: its outline's
    Vec2 Center() const { return Bounds().Center(); }
    bool Contains(Vec2 point) const;
    Vec2 NearestPoint(Vec2 point) const; // the point itself when it is inside
    bool Touches(const Collider& other) const;

    // Lets the two colliders pass through each other from the next step on, even if they already touch. This lasts
    // until it is revoked or one of them is disabled.
    void Ignore(const Ref<Collider>& other, bool ignore = true);
    bool Ignores(const Collider& other) const;

    // Returns the body on this object or on the nearest parent. Empty for walls and other static colliders.
    Ref<Body> GetBody() const;

    Collider();
    ~Collider() override;

protected:
    void GoLive() override;
    void GoDark() override;
    virtual void Build(Shape& shape) const = 0; // its shape in the world as the fields are now
    virtual size_t Stamp() const = 0;           // changes whenever the fields describe a different shape

private:
    friend class PhysicsWorld;
    struct State;
    const Shape& ShapeNow() const;
    void ForgetIgnored();
    mutable std::unique_ptr<State> state_; // what the physics knows of it; created when that is first needed
    std::vector<Ref<Collider>> ignored_;
};

class BoxCollider : public Collider {
public:
    Vec2 size{1, 1};
    FIELDS(size)

protected:
    void Build(Shape& shape) const override;
    size_t Stamp() const override;
};

class CircleCollider : public Collider {
public:
    float radius = 0.5f; // grows with the larger of the object's two scales
    FIELDS(radius)

protected:
    void Build(Shape& shape) const override;
    size_t Stamp() const override;
};

class PolygonCollider : public Collider {
public:
    std::vector<Vec2> points; // at least three, in either direction, not crossing itself
    FIELDS(points)

protected:
    void Build(Shape& shape) const override;
    size_t Stamp() const override;
};
