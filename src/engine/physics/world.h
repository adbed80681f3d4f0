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

// Returns how hard a body is to turn, in the game's units.
inline float InertiaOf(const b2Body& solved) {
    return solved.GetInertia() / (kScale * kScale);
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
    bool isPresent = false;      // live, and its body is simulated
    bool wasTrigger = false;     // as of the last step
    bool hasChanged = false;     // it is in the list of those to be rebuilt
    bool mustCheckPairs = false; // it is in the list of those whose pairs may begin or end in this step

    Body* body = nullptr; // the one that moves it; none for walls
    bool isBodyKnown = false;
    uint32_t parentChangesThen = 0; // when its body was looked for

    Shape shape; // in the world
    size_t stamp = 0;
    int layer = 0; // as of the last step
    b2DynamicTree* tree = nullptr;
    std::vector<Proxy> proxies;

    b2Body* post = nullptr; // holds the fixtures of solid things without a body
    std::vector<b2Fixture*> fixtures;
    std::vector<Vec2> fixtureCorners; // as the fixtures were made, seen from the body
    float fixtureRadius = 0;          // the same, of a circle

    std::vector<Collider*> touching; // the other halves of its trigger pairs
    size_t listed = 0;               // its place in the list of live ones
    uint32_t lives = 0;              // how often it went live
    uint32_t foundBy = 0;            // the number of the last search that found it
    size_t obstacle = 0;             // its place among the obstacles of the flight that found it

    bool IsLong() const { return shape.kind == Shape::Outside || shape.points.size() > 12; }
    bool MustFindBody() const { return !isBodyKnown || parentChangesThen != parentChanges; }
};

struct Body::State {
    bool isLive = false;
    b2Body* solved = nullptr; // its counterpart in the solver; none while it is swept or not simulated
    std::vector<Collider*> colliders;
    size_t listed = 0; // its place in the list of live ones
    // The values last exchanged with the Body. A difference means that the game has set the field.
    Vec2 position, velocity;
    float rotation = 0, angularVelocity = 0, mass = 0, friction = 0, bounce = 0;
    bool isSwept = false, isSimulated = true;
    bool isWeighed = false;     // the solver knows how heavy it is, and how hard to turn
    float waitingTorque = 0;    // which it got before it was weighed
    std::optional<Vec2> target; // of MoveTo, until the step that goes there is over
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
    void RebuildLater(Collider& collider); // to be brought up to date before the next query or step
    void FilterChanged(Collider& collider);

    void BringUpToDate(); // all that has moved or changed; every query and step begins with it
    void NoticeWrittenFields(const Collider& live);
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
    // Live outlines that are in their tree edge by edge. What lies deep inside one is near none of its edges, so every
    // search asks these, too.
    std::vector<Collider*> longOnes;

    // A search marks whom it has found, because a long outline comes up once for each of its edges. Only one search
    // runs at a time.
    void BeginSearch() { ++search_; }
    bool WasFound(const Collider& collider) const { return StateOf(collider).foundBy == search_; }
    void MarkFound(const Collider& collider) { StateOf(collider).foundBy = search_; }

    static Collider::State& StateOf(const Collider& collider) { return *collider.state_; }
    static Body::State& StateOf(const Body& body) { return *body.state_; }
    static bool IsLive(const Body& body) { return body.state_ && body.state_->isLive; }
    static bool IsTrigger(const Collider& collider);
    static bool Touches(const Shape& area, const Proxy& proxy);

private:
    struct SolidPair { // names two colliders that touch
        uint32_t slotOfA, slotOfB;
        uint32_t livesOfA, livesOfB; // one that was switched off and on again makes a new contact
        auto operator<=>(const SolidPair&) const = default;
    };
    struct Touch { // of two solid fixtures
        SolidPair pair;
        size_t place; // in the solver's list
        Collider *a, *b;
        b2Contact* contact;
        bool isTurned; // the solver has b first
    };
    struct Meeting {
        Ref<Collider> a, b;
    };
    struct News { // that one collider has met another
        const Collider *receiver = nullptr, *met = nullptr;
        bool operator==(const News&) const = default;
    };
    struct NewContact {
        Ref<Collider> a, b;
        size_t firstPoint, pointCount; // in the two lists of points
    };
    struct Hit {
        Collider *own = nullptr, *other = nullptr;
        float part = 1; // of the way, from 0 to 1
    };
    struct Flight { // of one shape, as far as it gets in this step
        Collider& own;
        Sweep sweep;
        float sameMoment; // hits that are nearer together than this part of the way count as one
        Hit first;        // of this shape or another one of its body
    };
    struct Obstacle { // a collider near the way of a flight
        Collider* collider;
        bool isTouched = false;  // the two are a pair already
        bool holdsStart = false; // the flight starts inside it
        bool isAhead = false;    // it may still be met on the way
    };
    struct Face { // an edge of an obstacle, near the way
        size_t obstacle;
        Vec2 start, end;
    };
    enum class Partners { All, SolidOnes };

    // Upkeep, in world.cpp
    bool ShouldCollide(b2Fixture* a, b2Fixture* b) override;
    void ReleaseColliders(Body& body);
    void NoticeMovedObjects();
    void Rebuild(Collider& collider);
    void JoinBody(Collider& collider);
    static void LeaveBody(Collider& collider);
    void PlaceInTree(Collider& collider);
    void AddToTree(Collider& collider, b2DynamicTree& tree, bool isByEdges);
    static void MoveInTree(Collider& collider);
    void TakeFromTree(Collider& collider);
    void CallOffUpdates(Collider& collider);
    void UpdateFixtures(Collider& collider);
    void FitFixtures(Collider& collider, b2Body& holder, const Placement& place);
    b2Body* FindOrPlaceHolder(Collider& collider);
    void PlacePost(Collider& collider);
    void DropPost(Collider& collider);
    void MakeFixtures(Collider& collider, b2Body& holder, const std::vector<Vec2>& corners);
    template <class Kind> void MakeOneFixture(Collider& collider, b2Body& holder, const Kind& shape);
    static void MakeGround(Collider& collider, b2Body& holder, const std::vector<Vec2>& corners);
    static void MakeClosedGround(Collider& collider, b2Body& holder, std::vector<b2Vec2> chain);
    static void MakeLine(Collider& collider, b2Body& holder, std::vector<b2Vec2> chain);
    static void AddFixture(Collider& collider, b2Body& holder, const b2Shape& shape);
    static void DropFixtures(Collider& collider);
    void WakeAround(b2Body& holder, const Box& near);
    static void NoticeMove(Body& body);

    // One step, in step.cpp
    void PassChangesToSolver(float seconds);
    void ApplyWrittenFields(Collider& collider);
    void Prepare(Body& body, float seconds);
    void CreateOrRemoveCounterpart(Body& body);
    void CreateCounterpart(Body& body);
    static void PassProperties(Body& body);
    static void PassVelocity(Body& body, float seconds);
    void WeighChangedBodies();
    static void Weigh(Body& body);
    static void GiveWaitingTorque(Body& body);
    static void ReadBack(Body& body);
    static void BeginMoveTo(Body& body, float seconds);
    static void EndMoveTo(Body& body);
    static void MoveObject(Body& body);
    void FindNewContacts();
    void ListTouches();
    static Touch TouchOf(b2Contact& contact, size_t place);
    void AddNewContact(std::span<const Touch> touches);
    void TellContacts();

    // The flight of projectiles, in meetings.cpp
    void FlyAll(float seconds);
    void Fly(Body& body, float seconds);
    static bool IsFlying(const Ref<Body>& body);
    void PairWithHit(const Ref<Body>& projectile, const Hit& hit);
    Hit FirstHit(const Body& body, Vec2 way);
    Hit NearerHit(Collider& own, Vec2 way, const Hit& firstSoFar);
    void ListObstacles(const Flight& flight);
    void AddLongOutlines(const Flight& flight, const Box& nearWay);
    void AddObstacle(const Flight& flight, Collider& other);
    static Obstacle SeenFromStart(const Flight& flight, Collider& other);
    void AddFaces(const Proxy& proxy, const Box& nearWay);
    static void MeetWhole(Flight& flight, const Obstacle& obstacle);
    static void MeetCircle(Flight& flight, Collider& other);
    void MeetFaceAtStart(Flight& flight, const Face& face);
    void MeetFaceAhead(Flight& flight, const Face& face) const;
    static void KeepIfFirst(Flight& flight, Collider& other, float part);

    // Trigger pairs, in meetings.cpp: two colliders that touch, at least one of them a trigger
    static bool IsThere(const Ref<Collider>& collider);
    static bool MayTouch(const Collider& a, const Collider& b);
    static bool MayPair(const Collider& a, const Collider& b);
    void CheckPairsLater(Collider& collider);
    void CheckPairs();
    void ChangeNotedPairs();
    void NoteChangedPairs(Collider& collider);
    void FindPartners(const Collider& collider, std::vector<Collider*>& partners);
    static bool IsFlightStillNear(const Collider& a, const Collider& b);
    void BeginPair(Collider& a, Collider& b);
    void TellFirstOfPair(Collider& a, Collider& b);
    static void TellSecondOfPair(Collider& a, Collider& b);
    void TellParted(Collider& collider, const Ref<Collider>& other);
    void EndPair(Collider& a, Collider& b);
    void EndPairs(Collider& collider, Partners partners);

    b2World world_;
    std::vector<Body*> bodies_;
    std::vector<Collider*> live_;
    // These lists are members to keep their memory: a step allocates nothing.
    std::vector<SceneObject*> moved_;
    std::vector<Collider*> changed_, rebuilding_;
    std::vector<Vec2> corners_;
    std::vector<Touch> touches_, oldTouches_; // of this step and the last one, in order
    std::vector<NewContact> newContacts_;
    std::vector<Collision::Contact> contactsForA_, contactsForB_; // at the same points, with opposite normals
    std::vector<Ref<Body>> flying_;
    std::vector<Obstacle> obstacles_; // what the flight that is being searched may meet
    std::vector<Face> faces_;
    std::vector<Collider*> toCheck_;
    std::vector<Meeting> parted_, entered_;
    News notYetTold_;     // while TellFirstOfPair tells the other one
    uint32_t search_ = 0; // the number of the present search
};
