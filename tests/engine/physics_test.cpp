/*
 * Runs the real engine without a window and checks bodies, triggers, projectiles, layers, rays and
 * terrain by where things end up and who is told. Objects made by the helpers carry a Touchy,
 * which writes its callbacks into the shared list notes, the receiver's name first. Take() hands
 * that list over and empties it, so a check sees what came since the last one. Frames() advances
 * by 0.02 seconds, the same as the fixed step, so places can be worked out by hand. SetUp() and
 * TearDown() start and stop the engine around each test.
 */
#include "engine/physics/physics.h"

#include "allocations.h"
#include "engine/engine.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "engine/physics/particle_touch.h"
#include "engine/physics/terrain_path.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace {
using Notes = std::vector<std::string>;
// Shared by all Touchy components, so the order of notes from different objects is kept too.
Notes notes;

// Writes "a + b" when a is told that b came in, "a - b" when it left, and "a hit b" for a solid
// collision. A pair therefore gives two notes if both sides are told.
class Touchy : public Component {
public:
    // Runs after the note is written, in the middle of the physics step, so a test can change the
    // world at that very moment.
    std::function<void(const Ref<Collider>&)> whenEntered;
    Vec2 landingVelocity, normal;

    void TriggerEntered(const Ref<Collider>& other) override {
        notes.push_back(Name() + " + " + other->Name());
        if (whenEntered) whenEntered(other);
    }
    void TriggerLeft(const Ref<Collider>& other) override { notes.push_back(Name() + " - " + other->Name()); }
    void Collided(const Collision& collision) override {
        notes.push_back(Name() + " hit " + collision.other->Name());
        normal = collision.contacts.front().normal;
        // The velocity as the callback finds it. An object without a body, such as the ground,
        // leaves the value alone.
        if (Ref<Body> body = GetComponent<Body>()) landingVelocity = body->velocity;
    }
    void ParticlesTouched(const Ref<Collider>& other) override { notes.push_back(Name() + " burns " + other->Name()); }
};
COMPONENT(Touchy)

class PhysicsTest : public testing::Test {
protected:
    void SetUp() override {
        Engine::Start({.window = false, .seed = 1});
        // Equal to the frame time in Frames(), so that a frame carries one step.
        Time::SetFixedDelta(0.02f);
        notes.clear();
    }
    void TearDown() override { Engine::Stop(); }

    static Notes Take() { return std::exchange(notes, {}); }
    // Capital letters sort first, which is why "Wall hit box" is expected before "box hit Wall".
    static Notes TakeSorted() { // where it doesn't matter who is told first
        std::sort(notes.begin(), notes.end());
        return Take();
    }
    static void Frames(int count) {
        for (int i = 0; i < count; ++i) Engine::Frame(0.02f);
    }
    static Ref<SceneObject> Make(const char* name, Vec2 position) {
        Ref<SceneObject> object = SceneObject::Make(name);
        object->SetPosition(position);
        object->AddComponent<Touchy>();
        return object;
    }
    // The position is the centre of the box. The fields are set after AddComponent() has run, so
    // Apply() follows once they all have their values.
    static Ref<BoxCollider> Box(const char* name, Vec2 position, Vec2 size, bool isTrigger = false) {
        Ref<BoxCollider> box = Make(name, position)->AddComponent<BoxCollider>();
        box->size = size;
        box->isTrigger = isTrigger;
        box->Apply();
        return box;
    }
    // A swept circle without gravity that isn't a trigger. What it meets is told with "+" notes,
    // even solid things, and it flies on unless a handler changes its velocity.
    static Ref<Body> Bullet(const char* name, Vec2 position, Vec2 velocity, float radius = 0.2f) {
        Ref<SceneObject> object = Make(name, position);
        object->AddComponent<CircleCollider>()->radius = radius;
        Ref<Body> body = object->AddComponent<Body>();
        body->isSwept = true;
        body->gravityScale = 0;
        body->velocity = velocity;
        return body;
    }
    // The object is named "Wall" and stands at the origin, so the vertices are world positions.
    // They take effect with Rebuild().
    static Ref<TerrainPath> Terrain(std::vector<Vec2> vertices, TerrainFill fill) {
        Ref<TerrainPath> path = Make("Wall", {})->AddComponent<TerrainPath>();
        path->vertices = std::move(vertices);
        path->fill = fill;
        path->Rebuild();
        return path;
    }
    // Inverted means that everything outside the outline is solid, however far away; two tests
    // below start or look out there.
    static Ref<TerrainPath> Room() { // 20 wide, 10 high, free inside
        return Terrain({{-10, 0}, {-10, 10}, {10, 10}, {10, 0}}, TerrainFill::InvertedClosed);
    }
    static Touchy& Of(const Ref<Collider>& collider) { return *collider->GetComponent<Touchy>(); }
    static Touchy& Of(const Ref<Body>& body) { return *body->GetComponent<Touchy>(); }
};

TEST_F(PhysicsTest, BodiesFallLandOnceAndTellBothSides) {
    // The outline is given in both directions of winding, and neither may turn the ground inside
    // out.
    for (bool isClockwise : {true, false}) {
        std::vector<Vec2> ground{{-9, -2}, {-9, 0}, {9, 0}, {9, -2}};
        if (!isClockwise) std::reverse(ground.begin(), ground.end());
        Ref<TerrainPath> wall = Terrain(ground, TerrainFill::Closed);
        Ref<BoxCollider> box = Box("box", {0, 3}, {1, 1});
        Ref<Body> body = box->Object().AddComponent<Body>();
        body->gravityScale = 2;
        Frames(1);
        // One step of fall: gravity times the scale of 2 times 0.02 seconds.
        EXPECT_NEAR(body->velocity.y, -Physics::kGravity * 2 * 0.02f, 1e-4f);
        Frames(60);
        // The ground's surface is at 0 and the box is 1 high, so its centre rests at 0.5.
        EXPECT_NEAR(box->Position().y, 0.5f, 0.1f);
        EXPECT_EQ(TakeSorted(), (Notes{"Wall hit box", "box hit Wall"}));
        EXPECT_NEAR(Of(body).normal.y, 1, 1e-4f);
        // When the landing is told the fall has already been stopped, so the handler sees almost
        // no speed.
        EXPECT_NEAR(Of(body).landingVelocity.y, 0, 0.01f);
        wall->Rebuild();
        Frames(5);
        EXPECT_EQ(Take(), Notes{}) << "rebuilding the ground is no landing";
        DestroyNow(wall->Object());
        DestroyNow(box->Object());
    }
}

TEST_F(PhysicsTest, BodiesStayInsideARoomAtAnySpeedOfTheSolver) {
    Room();
    Ref<CircleCollider> ball = Make("ball", {0, 5})->AddComponent<CircleCollider>();
    Ref<Body> body = ball->Object().AddComponent<Body>();
    body->bounce = 1;
    // 3 units to the side and 1.8 up in each step. A bounce of 1 is meant to keep the ball fast
    // for all 200 steps.
    body->velocity = {150, 90};
    for (int i = 0; i < 200; ++i) {
        Frames(1);
        ASSERT_LT(std::abs(ball->Position().x), 10) << i;
        ASSERT_LT(std::abs(ball->Position().y - 5), 5) << i;
    }
}

TEST_F(PhysicsTest, ALineHoldsFromAboveUntilItIsIgnored) {
    // The line is drawn from left to right and from right to left, and must carry in both cases.
    // Its middle vertex at 0 is the joint that the hero slides over.
    for (float direction : {1.f, -1.f}) {
        Ref<TerrainPath> floor = Terrain({{-5 * direction, 0}, {0, 0}, {5 * direction, 0}}, TerrainFill::None);
        Ref<BoxCollider> hero = Box("hero", {-1, 1}, {1, 1});
        Ref<Body> body = hero->Object().AddComponent<Body>();
        body->isUpright = true;
        body->friction = 0;
        for (int i = 0; i < 40; ++i) {
            body->velocity.x = 3;
            Frames(1);
        }
        EXPECT_NEAR(hero->Position().y, 0.5f, 0.1f);
        // 40 steps of 3 * 0.02 make 2.4, from -1 to 1.4 at best. Getting caught at the joint would
        // leave the hero near 0.
        EXPECT_GT(hero->Position().x, 1.3f) << "and doesn't stumble over its joints";
        hero->Ignore(floor);
        Frames(40);
        EXPECT_LT(hero->Position().y, -1);
        DestroyNow(floor->Object());
        DestroyNow(hero->Object());
    }
}

TEST_F(PhysicsTest, BodySwitchesActInTheNextStep) {
    Ref<BoxCollider> box = Box("box", {0, 0}, {1, 1});
    Ref<Body> body = box->Object().AddComponent<Body>();
    body->isKinematic = true;
    body->velocity = {5, 0};
    body->angularVelocity = 90;
    Frames(50);
    // 50 steps are one second: 5 units and 90 degrees. Height 0 shows that gravity leaves a
    // kinematic body alone.
    EXPECT_NEAR(box->Position().x, 5, 1e-3f);
    EXPECT_NEAR(box->Position().y, 0, 1e-3f);
    EXPECT_NEAR(box->Object().WorldRotation().Degrees(), 90, 0.1f);
    body->isSimulated = false;
    Frames(5);
    EXPECT_NEAR(box->Position().x, 5, 1e-3f);
    // A body that isn't simulated stays where it is but can't be found by a query either.
    EXPECT_TRUE(Physics::InCircle({5, 0}, 1, kAllLayers).empty());
    body->isSimulated = true;
    body->isKinematic = false;
    Frames(5);
    EXPECT_LT(box->Position().y, -0.01f);
    // A velocity set while the object is active is lost when it is switched off. One set while it
    // is off survives until it is switched on.
    body->velocity = {1, 1};
    box->Object().SetActive(false);
    EXPECT_EQ(body->velocity, Vec2());
    body->velocity = {3, 0};
    box->Object().SetActive(true);
    Frames(1);
    EXPECT_EQ(body->velocity.x, 3) << "what is set before the activation counts";
}

TEST_F(PhysicsTest, ImpulsesAndMovesAreStoppedByWalls) {
    Room();
    Ref<BoxCollider> box = Box("box", {0, 5}, {1, 1});
    Ref<Body> body = box->Object().AddComponent<Body>();
    body->gravityScale = 0;
    body->mass = 2;
    Frames(1);
    body->AddImpulse({4, 0});
    // Impulse 4 on mass 2 gives a velocity of 2, at once and without a step.
    EXPECT_EQ(body->velocity, Vec2(2, 0));
    // Pushes upwards at a point 0.5 to the right of the centre, which turns the box
    // counterclockwise.
    body->AddImpulse({0, 1}, {0.5f, 5});
    EXPECT_GT(body->angularVelocity, 0);
    body->isUpright = true;
    body->velocity = {0, 1};
    body->angularVelocity = 0;
    body->MoveTo({6, 5});
    Frames(1);
    EXPECT_NEAR(box->Position().x, 6, 0.01f);
    // MoveTo() brings the body there within one step and leaves the velocity that was set before
    // as it was.
    EXPECT_EQ(body->velocity, Vec2(0, 1));
    body->MoveTo({13, 5});
    Frames(1);
    // The wall is at 10 and half the box is 0.5, so a move towards 13 ends at 9.5.
    EXPECT_NEAR(box->Position().x, 9.5f, 0.1f);
}

TEST_F(PhysicsTest, AKickTurnsANewBodyLikeOneThatHasBeenThere) {
    const auto put = [](Vec2 place) {
        const Ref<Body> body = Box("box", place, {2, 2})->Object().AddComponent<Body>();
        body->gravityScale = 0;
        return body;
    };
    // Three ways to get a torque: old has been through a step, upright had its rotation locked
    // during that step, and fresh hasn't seen a step yet. All must turn alike.
    const Ref<Body> old = put({-5, 0}), upright = put({0, 8});
    upright->isUpright = true;
    Frames(1);
    upright->isUpright = false;
    const Ref<Body> fresh = put({5, 0});
    for (const Ref<Body>& body : {old, fresh, upright}) body->AddTorque(10);
    Frames(1);
    EXPECT_NEAR(fresh->angularVelocity, old->angularVelocity, 0.01f);
    EXPECT_NEAR(upright->angularVelocity, old->angularVelocity, 0.01f);
    // 10 / (2/3) = 15. The torque acts as one kick and isn't multiplied by the step's 0.02.
    EXPECT_NEAR(old->angularVelocity, 15, 0.1f); // a box of this size is as hard to turn as 2/3 of its mass
}

TEST_F(PhysicsTest, TriggersMeetWhateverTheyAre) {
    enum Kind { Nothing, Kinematic, Dynamic };
    // 3 * 3 * 2 = 18 combinations. The first box is a trigger in each, and whatever the bodies, a
    // pair must begin and end with one note for each side.
    for (Kind first : {Nothing, Kinematic, Dynamic})
        for (Kind second : {Nothing, Kinematic, Dynamic})
            for (bool secondIsTrigger : {false, true}) {
                SCOPED_TRACE(Join(first, second, secondIsTrigger));
                Ref<BoxCollider> a = Box("a", {0, 0}, {2, 2}, true), b = Box("b", {5, 0}, {2, 2}, secondIsTrigger);
                for (auto [collider, kind] : {std::pair(a, first), {b, second}}) {
                    if (kind == Nothing) continue;
                    Ref<Body> body = collider->Object().AddComponent<Body>();
                    body->isKinematic = kind == Kinematic;
                    body->gravityScale = 0;
                }
                Frames(2);
                EXPECT_EQ(Take(), Notes{});
                b->SetPosition({1, 0});
                Frames(3);
                EXPECT_EQ(Take().size(), 2u);
                // Together with the new size the box becomes 3 wide, from -0.5 to 2.5, and still
                // overlaps the first one. The contact must go on without notes, though the shape
                // has changed.
                b->Object().SetLocalScale({-2, 1, 1});
                b->size = {1.5f, 1};
                Frames(2);
                b->Object().SetParent(SceneObject::Make("parent"));
                Frames(2);
                EXPECT_EQ(Take(), Notes{}) << "scaling, mirroring, resizing and re-parenting are no events";
                a->SetPosition({0, 4});
                Frames(1);
                EXPECT_EQ(Take().size(), 2u);
                DestroyNow(a->Object());
                DestroyNow(b->Object());
            }
}

TEST_F(PhysicsTest, APairEndsInsideTheCallThatEndsIt) {
    // A way to end a contact and who hears of it. An object that is inactive or destroyed is told
    // nothing; if just its collider goes, its Touchy is still there and told too.
    struct Case {
        const char* what;
        std::function<void(BoxCollider&)> act;
        Notes expected;
    };
    const Case cases[] = {
        {"disabled", [](BoxCollider& b) { b.SetEnabled(false); }, {"b - a", "a - b"}},
        {"deactivated", [](BoxCollider& b) { b.Object().SetActive(false); }, {"a - b"}},
        {"destroyed", [](BoxCollider& b) { DestroyNow(b.Object()); }, {"a - b"}},
        {"component destroyed", [](BoxCollider& b) { DestroyNow(Ref<Component>(b)); }, {"b - a", "a - b"}},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.what);
        Ref<BoxCollider> a = Box("a", {0, 0}, {2, 2}, true), b = Box("b", {1, 0}, {2, 2});
        Frames(1);
        EXPECT_EQ(Take(), (Notes{"a + b", "b + a"}));
        // No frame lies between this call and the check, so the notes must be written before the
        // call returns.
        each.act(*b);
        EXPECT_EQ(Take(), each.expected);
        Frames(1);
        EXPECT_EQ(Take(), Notes{});
        // Empty once the collider was destroyed; then there is nothing to switch on again.
        if (b) {
            // Both switches are set, whichever of them the case had turned off.
            b->Object().SetActive(true);
            b->SetEnabled(true);
            Frames(1);
            EXPECT_EQ(Take().size(), 2u) << "switched on again it begins anew";
            DestroyNow(b->Object());
        }
        DestroyNow(a->Object());
        // Throws away the notes that destroying the two boxes has just caused.
        Take();
    }
}

TEST_F(PhysicsTest, ASolidThingThatBecomesATriggerBeginsAnew) {
    Ref<BoxCollider> b = Box("b", {1, 0}, {2, 2});
    Box("a", {0, 0}, {2, 2}, true);
    Box("c", {1, 0}, {1, 1});
    Frames(1);
    Take();
    b->isTrigger = true;
    Frames(1);
    // The contact with a existed before but ends and begins anew. The one with c is new, because
    // two solid boxes without bodies report nothing to each other.
    EXPECT_EQ(Take(), (Notes{"b - a", "a - b", "b + a", "a + b", "b + c", "c + b"}));
    b->isTrigger = false;
    Frames(1);
    // Back to solid, only the pair with c ends. The one with a goes on, since a is still a
    // trigger.
    EXPECT_EQ(Take(), (Notes{"b - c", "c - b"}));
}

TEST_F(PhysicsTest, AnEnterIsDroppedWhenAnEarlierHandlerSwitchedOneSideOff) {
    Ref<BoxCollider> hero = Box("hero", {0, 0}, {1, 1});
    Ref<BoxCollider> first = Box("first", {0, 0}, {1, 1}, true), second = Box("second", {0, 0}, {1, 1}, true);
    // The two zones get layers that don't collide with each other, so only pairs with the hero
    // remain.
    second->Object().layer = 2;
    first->Object().layer = 3;
    Layers::Set(
        Json::parse(R"({"layers": {"Default": 0, "A": 2, "B": 3}, "collide": [["Default", "A"], ["Default", "B"]]})"));
    Of(hero).whenEntered = [&](const Ref<Collider>&) { hero->Object().SetActive(false); };
    Frames(2);
    Notes told = Take();
    ASSERT_EQ(told.size(), 3u) << "the other side of that pair is told of both, the second zone of nothing";
    // "hero + " has 7 characters, so the rest is the name of the zone that came first. Which of
    // the two it is stays open.
    std::string zone = told[0].substr(7);
    EXPECT_EQ(told, (Notes{"hero + " + zone, zone + " + hero", zone + " - hero"}));
}

TEST_F(PhysicsTest, LayersDecideWhoTouches) {
    Layers::Set(Json::parse(R"({"layers": {"Default": 0, "Hero": 5, "Shot": 31}, "collide": [["Hero", "Default"]]})"));
    Box("zone", {0, 0}, {2, 2}, true);
    Ref<BoxCollider> hero = Box("hero", {0, 0}, {1, 1});
    Frames(1);
    // The boxes overlap, but both are on Default, and Default with Default isn't listed.
    EXPECT_EQ(Take(), Notes{});
    hero->Object().layer = Layers::Find("Hero");
    Frames(1);
    EXPECT_EQ(Take().size(), 2u);
    // The zone overlaps the circle too but is on another layer, so the mask leaves it out.
    EXPECT_EQ(Physics::InCircle({0, 0}, 1, LayerMask{"Hero"}), std::vector<Ref<Collider>>{hero});
    EXPECT_THROW(Layers::Find("Nobody"), GameError);
    LayerMask mask;
    FromJson(mask, Json{"Hero", "Shot"});
    // Bits 5 and 31: 32 + 2147483648. The result is a text, while reading takes names as well as a
    // plain number, as the 32 below shows.
    EXPECT_EQ(ToJson(mask), "2147483680");
    FromJson(mask, Json(32u));
    EXPECT_EQ(mask, LayerMask{"Hero"});
}

TEST_F(PhysicsTest, IgnoringActsOnWhatTouchesAlready) {
    Ref<BoxCollider> floor = Box("floor", {0, -1}, {10, 2}), box = Box("box", {0, 0.5f}, {1, 1});
    Ref<BoxCollider> zone = Box("zone", {0, 0.5f}, {3, 1}, true);
    box->Object().AddComponent<Body>();
    Frames(100); // by now it sleeps
    Take();
    // The box sleeps on the floor and overlaps the zone. Ignoring must wake it, so that it falls,
    // and end the contact that already exists.
    box->Ignore(floor);
    box->Ignore(zone);
    Frames(1);
    EXPECT_EQ(Take(), (Notes{"box - zone", "zone - box"}));
    Frames(40);
    EXPECT_LT(box->Position().y, -1);
    box->SetEnabled(false);
    EXPECT_FALSE(floor->Ignores(*box)) << "forgotten when one of them is switched off";

    // 500 * 0.02 = 10 units a step, from -9 to 1 and on to 11, so it passes through the zone
    // between -1.5 and 1.5 without a note.
    Ref<Body> bullet = Bullet("bullet", {-9, 0.5f}, {500, 0});
    bullet->GetComponent<Collider>()->Ignore(zone);
    Take();
    Frames(2);
    EXPECT_EQ(Take(), Notes{});
}

TEST_F(PhysicsTest, BodiesAsleepFallWhenTheirGroundGoesAway) {
    // Each way takes the floor's top, at 0, from under a box that has fallen asleep. "Shrunk", for
    // example, lowers it to -1 + 0.25 = -0.75.
    const std::pair<const char*, std::function<void(BoxCollider&)>> ways[] = {
        {"moved",
         [](BoxCollider& floor) {
             floor.SetPosition({100, 0});
         }},
        {"sunk",
         [](BoxCollider& floor) {
             floor.SetPosition({0, -2});
         }},
        {"shrunk",
         [](BoxCollider& floor) {
             floor.size = {10, 0.5f};
         }},
        {"made a trigger", [](BoxCollider& floor) { floor.isTrigger = true; }},
        {"disabled", [](BoxCollider& floor) { floor.SetEnabled(false); }},
        {"on another layer", [](BoxCollider& floor) { floor.Object().layer = 1; }},
    };
    Layers::Set(Json::parse(R"({"layers": {"Default": 0, "Nothing": 1}, "collide": [["Default", "Default"]]})"));
    for (const auto& [what, act] : ways) {
        Ref<BoxCollider> floor = Box("floor", {0, -1}, {10, 2}), box = Box("box", {0, 0.55f}, {1, 1});
        box->Object().AddComponent<Body>();
        // Two seconds, enough for the box to settle and fall asleep. A floor that changes without
        // waking it would leave it hanging in the air.
        Frames(100);
        float resting = box->Position().y;
        EXPECT_NEAR(resting, 0.5f, 0.1f);
        act(*floor);
        Frames(20);
        EXPECT_LT(box->Position().y, resting - 0.3f) << what;
        DestroyNow(floor->Object());
        DestroyNow(box->Object());
    }
}

TEST_F(PhysicsTest, ProjectilesMeetEverythingInOrderAtAnySpeed) {
    Room();
    Box("enemy", {4, 5}, {0.1f, 2});
    Box("marker", {9.9f, 5}, {0.2f, 4}, true);
    // 2000 * 0.02 = 40 units in a single step, twice the width of the room.
    Ref<Body> bullet = Bullet("bullet", {-5, 5}, {2000, 0});
    std::vector<float> places;
    Of(bullet).whenEntered = [&](const Ref<Collider>& other) {
        // The body already stands at the place of the contact when its handler runs, not at the
        // end of the step.
        places.push_back(bullet->Position().x);
        if (other->Name() == "Wall") bullet->velocity = {};
    };
    Frames(1);
    Notes told = Take();
    // Only the first six notes, three contacts with two sides each, are compared.
    told.resize(6);
    EXPECT_EQ(told, (Notes{"bullet + enemy", "enemy + bullet", "bullet + marker", "marker + bullet", "bullet + Wall",
                           "Wall + bullet"}));
    // The enemy's left side is at 3.95 and the radius is 0.2, which gives 3.75. In the same way
    // the wall at 10, third in the list, gives 9.8.
    EXPECT_NEAR(places.at(0), 3.75f, 0.02f);
    EXPECT_NEAR(places.at(2), 9.8f, 0.02f);
    Frames(3);
    EXPECT_EQ(Take(), Notes{}) << "each is told once";
}

TEST_F(PhysicsTest, AtOneMomentMarkersComeBeforeTheirWall) {
    // Both boxes have the same place and size, so the bullet reaches them at the same moment. The
    // marker must come first though the wall was made first.
    Box("wall", {5, 0}, {2, 2});
    Box("marker", {5, 0}, {2, 2}, true);
    Bullet("bullet", {0, 0}, {1000, 0});
    Frames(1);
    Notes told = Take();
    EXPECT_EQ(told.at(0), "bullet + marker");
    // Index 2 because each contact writes two notes.
    EXPECT_EQ(told.at(2), "bullet + wall");
}

TEST_F(PhysicsTest, AHandlerThatTurnsTheProjectileCancelsWhatLiesBehind) {
    Room();
    Box("shield", {2, 5}, {0.1f, 2});
    Box("behind", {4, 5}, {0.1f, 2});
    Ref<Body> bullet = Bullet("bullet", {0, 5}, {300, 0});
    Of(bullet).whenEntered = [&](const Ref<Collider>&) { bullet->velocity.x *= -1; };
    Frames(1);
    EXPECT_EQ(Take().at(0), "bullet + shield");
    // The shield is touched at 1.95 - 0.2 = 1.75. Of the 6 units of this step 4.25 are left, and
    // they lead back to -2.5, so the box behind is never reached.
    EXPECT_NEAR(bullet->Position().x, 1.75f - (6 - 1.75f), 0.05f) << "the rest of the step is flown back";

    // Between two walls of one terrain it is told at each of them.
    Bullet("other", {0, 0.5f}, {});
    bullet->SetPosition({-5, 5});
    // 30 units in one step: 4.8 up to the ceiling, 9.6 down and 9.6 up again make 24 and three
    // contacts. The remaining 6 end at 9.8 - 6 = 3.8.
    bullet->velocity = {0, 1500};
    Of(bullet).whenEntered = [&](const Ref<Collider>&) { bullet->velocity.y *= -1; };
    Take();
    Frames(1);
    Notes told = Take();
    EXPECT_EQ(std::count(told.begin(), told.end(), "bullet + Wall"), 3);
    EXPECT_GT(bullet->Position().y, 0);
    EXPECT_LT(bullet->Position().y, 10);
}

TEST_F(PhysicsTest, ProjectilesThatStartInsideSomethingMeetItAtOnce) {
    Room();
    // Outside the room the terrain is solid, so the bullet starts within the wall and both sides
    // are told in the first step.
    Ref<Body> bullet = Bullet("bullet", {-12, 5}, {-10, 0});
    Frames(1);
    EXPECT_EQ(Take(), (Notes{"bullet + Wall", "Wall + bullet"}));
    bullet->SetPosition({9, 5});
    Frames(1);
    EXPECT_EQ(Take(), (Notes{"bullet - Wall", "Wall - bullet"})) << "placing it by hand sweeps nothing";
    // Destroy() doesn't remove the object at once. The bullet still exists for the rest of its
    // step, but the wall, 0.15 behind the first contact, must not be told any more.
    Of(bullet).whenEntered = [&](const Ref<Collider>&) { Destroy(bullet->Object()); };
    bullet->velocity = {1000, 0};
    Box("late", {9.9f, 5}, {0.1f, 1}, true);
    Frames(1);
    EXPECT_EQ(Take(), (Notes{"bullet + late", "late + bullet", "late - bullet"}))
        << "nothing more is met by what is to be destroyed";
}

TEST_F(PhysicsTest, AWallMovesIntoAStandingProjectile) {
    Bullet("mine", {0, 0}, {});
    Ref<BoxCollider> wall = Box("wall", {5, 0}, {2, 2});
    Frames(1);
    EXPECT_EQ(Take(), Notes{});
    // The projectile doesn't move, so its own sweep would find nothing; the contact must come from
    // the wall's new place.
    wall->SetPosition({1, 0});
    Frames(1);
    EXPECT_EQ(Take().size(), 2u);
}

TEST_F(PhysicsTest, RaysAndAreasSeeTheWorldAsItIsNow) {
    Ref<TerrainPath> room = Room();
    Ref<BoxCollider> box = Box("box", {5, 5}, {2, 2}, true);
    struct Case {
        Vec2 from, direction;
        float length;
        Collider* collider;
        float distance;
        Vec2 normal;
    };
    // Distances are in world units even if the direction isn't of length 1, as in the first case.
    // A ray that starts inside something solid hits at distance 0 with a normal against its
    // direction. No direction or next to no length finds nothing.
    const Case cases[] = {
        {{0, 5}, {2, 0}, 20, box.Get(), 4, {-1, 0}},
        {{0, 5}, {1, 0}, 3, nullptr, 0, {}},
        {{0, 5}, {-1, 0}, 20, room.Get(), 10, {1, 0}},
        {{0, 1}, {0, -1}, 20, room.Get(), 1, {0, 1}},
        {{5, 5}, {0, 1}, 20, box.Get(), 0, {0, -1}},
        {{-30, 5}, {1, 0}, 20, room.Get(), 0, {-1, 0}}, // solid outside, far from every edge
        {{5, 5}, {0, 0}, 20, nullptr, 0, {}},
        {{5, 5}, {1, 0}, 0, nullptr, 0, {}},
        {{9, 5}, {1, 0}, 1e-9f, nullptr, 0, {}},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(&each - cases);
        RayHit hit = Physics::Ray(each.from, each.direction, each.length, kAllLayers);
        EXPECT_EQ(hit.collider.Get(), each.collider);
        EXPECT_NEAR(hit.distance, each.distance, 1e-3f);
        EXPECT_NEAR((hit.normal - each.normal).Length(), 0, 1e-3f);
        // A hit at distance 0 is exactly at the start. Without a hit the point keeps its default.
        if (each.distance == 0) {
            EXPECT_EQ(hit.point, each.collider ? each.from : Vec2());
        }
    }

    // No frame runs between the move and the query, which must still see the new place.
    box->SetPosition({-5, 5});
    EXPECT_EQ(Physics::Ray({0, 5}, {1, 0}, 20, kAllLayers).collider, room);
    // Hits come nearest first, so with room for one result below the box is kept and the terrain
    // dropped.
    std::vector<RayHit> all = Physics::RayAll({0, 5}, {-1, 0}, 20, kAllLayers);
    ASSERT_EQ(all.size(), 2u);
    EXPECT_EQ(all[0].collider, box);
    EXPECT_EQ(all[1].collider, room);
    std::array<RayHit, 1> one;
    EXPECT_EQ(Physics::RayAll({0, 5}, {-1, 0}, 20, kAllLayers, one), 1);
    EXPECT_EQ(one[0].collider, box);

    // The box's lower side is at 4, which is 0.5 away: a radius of 0.4 misses it and 0.6 reaches
    // it.
    EXPECT_EQ(Physics::InCircle({-5, 3.5f}, 0.4f, kAllLayers).size(), 0u);
    EXPECT_EQ(Physics::InCircle({-5, 3.5f}, 0.6f, kAllLayers).size(), 1u);
    EXPECT_EQ(Physics::InCircle({-5, -40}, 0.1f, kAllLayers), std::vector<Ref<Collider>>{room});
    EXPECT_EQ(Physics::InBox({-3.2f, 5}, {1, 1}, kAllLayers).size(), 0u);
    // Turned by 45 degrees a square of side 1 reaches 0.707 to the side, from -3.4 to -4.107 and
    // past the box's edge at -4. Unturned it would end at -3.9.
    EXPECT_EQ(Physics::InBox({-3.4f, 5}, {1, 1}, kAllLayers, 45).size(), 1u);
}

TEST_F(PhysicsTest, CollidersKnowTheirPlaceSwitchedOffToo) {
    Ref<BoxCollider> box = Box("box", {2, 3}, {2, 4});
    box->offset = {1, 0};
    box->Object().SetLocalScale({-1, 1, 1});
    for (bool isActive : {true, false}) {
        box->Object().SetActive(isActive);
        // The mirrored offset moves the centre from 2 to 1, so with a size of 2 by 4 the box
        // begins at (0, 1).
        EXPECT_EQ(box->Bounds(), Rect(0, 1, 2, 4));
        EXPECT_TRUE(box->Contains({0.5f, 4}));
        EXPECT_EQ(box->NearestPoint({5, 2}), Vec2(2, 2));
        EXPECT_EQ(box->NearestPoint({1, 2}), Vec2(1, 2));
    }
    box->Object().SetActive(true);
    // A scale of zero leaves no area. The engine just has to get through the next frames.
    box->Object().SetLocalScale({0, 0, 0});
    Frames(2);
}

TEST_F(PhysicsTest, TerrainIsEditedWhilePlaying) {
    // A floor with a pit between x = 2 and x = 4.
    Ref<TerrainPath> ground =
        Terrain({{-9, -5}, {-9, 0}, {2, 0}, {2, -3}, {4, -3}, {4, 0}, {9, 0}, {9, -5}}, TerrainFill::Closed);
    EXPECT_FALSE(ground->Contains({3, -1}));
    // Leaves out the two corners at the bottom of the pit, so that the outline runs straight from
    // (2, 0) to (4, 0). The vertices themselves are kept: 6 in the outline, 8 in the list.
    ground->excluded = {{2, -3}, {4, -3}};
    EXPECT_FALSE(ground->Contains({3, -1})) << "only Rebuild() changes the collider";
    int builds = ground->builds;
    ground->Rebuild();
    EXPECT_GT(ground->builds, builds);
    EXPECT_TRUE(ground->Contains({3, -1}));
    EXPECT_EQ(ground->Outline().size(), 6u);
    EXPECT_EQ(ground->vertices.size(), 8u);
    ground->excluded.clear();
    // The indices are unsorted and name 4 twice; still exactly the vertices 2 to 5 go. Four
    // remain, so index 7 below is out of range.
    ground->RemoveVertices({4, 2, 3, 4, 5});
    ground->Rebuild();
    EXPECT_EQ(ground->Outline(), (std::vector<Vec2>{{-9, -5}, {-9, 0}, {9, 0}, {9, -5}}));
    EXPECT_THROW(ground->RemoveVertices({7}), GameError);
    EXPECT_EQ(Physics::Ray({3, 5}, {0, -1}, 20, kWalls).distance, 5);
}

TEST_F(PhysicsTest, SleepingRoomsAreOutOfTheWorld) {
    Room();
    Ref<Body> body = Box("box", {0, 5}, {1, 1})->Object().AddComponent<Body>();
    Frames(3);
    Scenes::Active().SetRootsActive(false);
    // Switching the scene's roots off clears the velocity, takes the walls out of queries and
    // freezes the position. Switched on again, the box falls to the floor.
    EXPECT_EQ(body->velocity, Vec2());
    EXPECT_FALSE(Physics::Ray({0, 5}, {1, 0}, 100, kAllLayers));
    Vec3 position = body->Position();
    Frames(5);
    EXPECT_EQ(body->Position(), position);
    Scenes::Active().SetRootsActive(true);
    Frames(100);
    EXPECT_NEAR(body->Position().y, 0.5f, 0.1f);
}

TEST_F(PhysicsTest, CollidersMoveBetweenBodies) {
    Ref<BoxCollider> enemy = Box("enemy", {0, 0}, {2, 2}, true), charge = Box("charge", {0, 0}, {1, 1}, true);
    Ref<Body> body = enemy->Object().AddComponent<Body>();
    body->isKinematic = true;
    Frames(1);
    EXPECT_EQ(Take().size(), 2u);
    charge->Object().SetParent(enemy->Object());
    // The collider belongs to its new parent's body at once, before the next step.
    EXPECT_EQ(charge->GetBody(), body);
    Frames(1);
    EXPECT_EQ(Take().size(), 2u) << "colliders of one body don't touch";
    Box("hero", {0, 0}, {1, 1});
    enemy->SetEnabled(false);
    Frames(1);
    // The enemy's own collider is off, but its object carries the body that the charge now belongs
    // to. It is therefore told of the hero along with the charge.
    EXPECT_EQ(TakeSorted(), (Notes{"charge + hero", "enemy + hero", "hero + charge"}))
        << "the object with the body is told too";
}

TEST_F(PhysicsTest, ASteadyStepAsksForNoMemory) {
    Room();
    for (int i = 0; i < 20; ++i) {
        Ref<Body> bullet = Bullet("bullet", {float(i) / 2 - 5, 5}, {30, float(i)});
        Of(bullet).whenEntered = [body = bullet.Get()](const Ref<Collider>& other) {
            // Sends a bullet that reaches the wall back towards the middle, so contacts keep
            // coming for as long as the test runs.
            if (other->Name() == "Wall") body->velocity = (Vec2{0, 5} - Vec2(body->Position())) * 5;
        };
        Box("box", {float(i) - 10, 3}, {0.5f, 0.5f}, i % 2)->Object().AddComponent<Body>()->bounce = 1;
    }
    // The list must not grow while allocations are counted. The notes themselves are short, like
    // "bullet + Wall", to fit into a std::string without memory of its own.
    notes.reserve(100000);
    auto step = [] {
        Physics::Step(0.02f);
        Physics::Ray({0, 5}, {1, 0.1f}, 50, kAllLayers);
    };
    // Lets the engine's buffers reach their full size before the counting starts.
    for (int i = 0; i < 200; ++i) step();
    size_t before = Allocations();
    // Keeps the reserved space and makes the last check show that contacts did happen in the 20
    // counted steps.
    notes.clear();
    for (int i = 0; i < 20; ++i) step();
    EXPECT_EQ(Allocations() - before, 0u);
    EXPECT_GT(notes.size(), 0u);
}

TEST_F(PhysicsTest, ParticlesReportSolidThingsOnceAFrame) {
    Ref<SceneObject> flame = Make("flame", {0, 0});
    flame->AddComponent<ParticleTouch>();
    Box("hero", {3, 0}, {1, 1});
    Box("zone", {3, 0}, {1, 1}, true);
    Frames(5);
    // In the first five frames the flame hasn't reached the hero yet; the notes come from the zone
    // that lies over him.
    EXPECT_EQ(Take(), (Notes{"hero + zone", "zone + hero"}));
    Frames(20);
    Notes told = Take();
    EXPECT_GT(told.size(), 2u);
    // At most one note for each of the 20 frames, however many particles touch the hero.
    EXPECT_LE(told.size(), 20u);
    EXPECT_EQ(told[0], "flame burns hero");
}
}
