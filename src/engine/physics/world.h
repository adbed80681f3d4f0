#pragma once
#include "engine/physics/body.h"
#include "engine/physics/physics.h"

#include <box2d/box2d.h>

// The inside of the physics. Solid things live in a Box2D world at a quarter of the game's scale, where its tolerances
// suit figures of three units. Triggers, sweeps and queries are ours and work on the shapes kept here. Only what is
// live is in either, so sleeping rooms cost nothing.
constexpr float kScale = 0.25f;
inline b2Vec2 ToBox2D(Vec2 v) {
    return {v.x * kScale, v.y * kScale};
}
inline Vec2 FromBox2D(b2Vec2 v) {
    return {v.x / kScale, v.y / kScale};
}

// Box2D ends the program over anything else.
inline bool IsNumber(const Placement& place) {
    return std::isfinite(place.position.x + place.position.y + place.rotation);
}

inline Collider& ColliderOf(b2Fixture* fixture) {
    return *reinterpret_cast<Collider*>(fixture->GetUserData().pointer);
}

// An entry in one of the trees: a whole collider, or one edge of a long outline.
struct Proxy {
    static constexpr size_t kWhole = SIZE_MAX;
    Collider* collider;
    size_t edge;
    int id;
};

struct Collider::State {
    bool isLive = false;
    bool isPresent = false; // live, and its body is simulated
    bool wasTrigger = false;
    bool hasChanged = false, mustLook = false;

    Body* body = nullptr;
    bool bodyKnown = false;
    uint32_t parentChanges = 0; // when its body was looked for

    Shape shape;
    size_t stamp = 0;
    int layer = 0; // as of the last step
    b2DynamicTree* tree = nullptr;
    std::vector<Proxy> proxies;

    b2Body* post = nullptr; // holds the fixtures of solid things without a body
    std::vector<b2Fixture*> fixtures;
    std::vector<Vec2> fixtureCorners; // as the fixtures were made, seen from the body

    std::vector<Collider*> touching;          // the colliders for which TriggerEntered was sent
    size_t listed = 0;                        // its place in the list of live ones
    uint32_t lives = 0;                       // how often it went live
    uint32_t seen = 0;                        // the number of the last `look` that found it
    bool isTouched = false, isPassed = false; // scratch flags of the running sweep

    bool IsLong() const { return shape.kind == Shape::Outside || shape.points.size() > 12; }
};

struct Body::State {
    bool isLive = false;
    b2Body* body = nullptr; // none while it is swept or not simulated
    std::vector<Collider*> colliders;
    size_t listed = 0;
    // The values last exchanged with the Body. A difference means that the game has set the field.
    Vec2 position, velocity;
    float rotation = 0, angularVelocity = 0, mass = 0, friction = 0, bounce = 0;
    bool isSwept = false, isSimulated = true, massKnown = false;
    float kick = 0; // to its spin, for when its mass is known
    Vec2 target;
    bool hasTarget = false;
};

class PhysicsWorld : b2ContactFilter {
public:
    static std::unique_ptr<PhysicsWorld> current; // while the engine runs

    PhysicsWorld();
    ~PhysicsWorld() override = default;

    void Add(Collider& collider);
    void Remove(Collider& collider);
    void Add(Body& body);
    void Remove(Body& body);
    void Changed(Collider& collider); // to be brought up to date before the next query or step
    void FilterChanged(Collider& collider);

    void Refresh(); // brings everything that moved or changed up to date
    void Step(float seconds);

    // Calls `visit(const b2DynamicTree&)` for the tree of each of these layers. Walls come first: they end most rays.
    template <class Visit> void EachTree(LayerMask layers, const Visit& visit) const {
        for (uint32_t left = layers.bits; left != 0; left &= left - 1) visit(trees[size_t(std::countr_zero(left))]);
    }

    // Calls `visit(const Proxy&)` for everything near the box that was on one of these layers.
    template <class Visit> void Near(const Box& box, LayerMask layers, const Visit& visit) const {
        struct Callback {
            const b2DynamicTree& tree;
            const Visit& visit;
            bool QueryCallback(int id) {
                visit(*static_cast<const Proxy*>(tree.GetUserData(id)));
                return true;
            }
        };
        EachTree(layers, [&](const b2DynamicTree& tree) {
            Callback callback{tree, visit};
            tree.Query(&callback, {{box.min.x, box.min.y}, {box.max.x, box.max.y}});
        });
    }

    // One for each layer: a look for heroes must not walk through hundreds of bullets and shells.
    std::array<b2DynamicTree, 32> trees;
    std::vector<Collider*> longOnes; // live outlines that are in their tree edge by edge
    uint32_t look = 0;               // every pass over the trees has its own number

    static Collider::State& StateOf(const Collider& collider) { return *collider.state_; }
    static Body::State& StateOf(const Body& body) { return *body.state_; }
    static bool IsTrigger(const Collider& collider);

private:
    struct Touch { // of two solid fixtures
        uint64_t pair, lives;
        size_t place; // in the solver's list
        Collider *a, *b;
        b2Contact* contact;
        bool isTurned;
        bool IsSamePair(const Touch& other) const { return pair == other.pair && lives == other.lives; }
        bool operator<(const Touch& other) const {
            return pair != other.pair ? pair < other.pair : lives < other.lives;
        }
    };
    struct Meeting {
        Ref<Collider> a, b;
        size_t firstContact = 0, contactCount = 0;
    };
    struct Face {
        Collider* collider;
        Vec2 a, b;
    };
    struct Hit {
        Collider *own = nullptr, *other = nullptr;
        float part = 1;
    };
    struct Flight { // of one shape, as far as it gets in this step
        Collider& own;
        Sweep sweep;
        float moment; // the part of the way in which hits count as one
        Hit& first;
    };

    // Upkeep, in world.cpp
    bool ShouldCollide(b2Fixture* a, b2Fixture* b) override;
    void Refresh(Collider& collider);
    void FindBody(Collider& collider);
    void PlaceInTree(Collider& collider);
    void TakeFromTree(Collider& collider);
    void MakeSolid(Collider& collider);
    void DropFixtures(Collider& collider);
    void MakeFixtures(Collider& collider, b2Body& holder, const std::vector<Vec2>& corners);
    void MakeGround(Collider& collider, b2Body& holder, const std::vector<Vec2>& corners);
    static void AddFixture(Collider& collider, b2Body& holder, const b2Shape& shape);
    void Wake(b2Body& holder, const Box& near);
    void MoveByHand(Body& body);

    // One step, in step.cpp and meetings.cpp
    void NoticeWrittenFields();
    void ChooseSolver(Body& body);
    void Prepare(Body& body, float seconds);
    void SetMass(Body& body);
    void ReadBack(Body& body);
    void FindContacts();
    void TellContacts();
    void Fly(Body& body, float seconds);
    Hit FirstHit(Body& body, Vec2 way);
    void FirstHit(Collider& own, Vec2 way, Hit& first);
    static void Offer(const Flight& flight, Collider& other, float part);
    bool IsAhead(const Flight& flight, Collider& other) const;
    static void MeetCircle(const Flight& flight, Collider& other);
    void AddFaces(const Proxy& proxy, const Box& box);
    void MeetFaces(const Flight& flight) const;

    // Trigger pairs, in meetings.cpp
    static bool IsThere(const Ref<Collider>& collider);
    static bool MayTouch(const Collider& a, const Collider& b);
    void Look(Collider& collider);
    void FindMeetings(Collider& collider);
    void TellMeetings();
    void Begin(Collider& a, Collider& b);
    void End(Collider& a, Collider& b);
    void EndPairs(Collider& collider, bool withSolidOnly);

    b2World world_;
    std::vector<Body*> bodies_;
    std::vector<Collider*> live_;
    std::vector<SceneObject*> moved_;
    std::vector<Collider*> changed_, changing_, looking_, lookingNow_;
    std::vector<Vec2> corners_;
    std::vector<Touch> touches_, oldTouches_;
    std::vector<Meeting> contacts_, left_, entered_;
    std::vector<Collision::Contact> contactPoints_;
    std::vector<Ref<Body>> flying_;
    std::pair<Collider*, Collider*> untold_; // the first collider has not yet been told that it met the second
    std::vector<Face> faces_;
};
