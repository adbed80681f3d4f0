/*
 * Runs small enemy behaviours in a live fight and compares what the hero and the objects look like
 * afterwards. The tests share one pattern: place an object at a measured spot near the hero, set
 * its public fields, let the game bench run for a known time, then compare positions, health or
 * existence. The table-driven tests use one scene for their rows, so what a row leaves behind can
 * reach the next.
 */
#include "enemies/parts/align_with_ground.h"
#include "enemies/parts/explode_on_player_contact.h"
#include "enemies/parts/move_to_wall.h"
#include "engine/animation/controller.h"
#include "fight_test.h"

#include <nlohmann/json.hpp>

namespace {
class SmallBehavioursTest : public FightTest {
protected:
    int Health() const { return SessionData::FindInstance()->GetActualPlayerHP(hero); }
    // The component is looked up by its class name and the result is dereferenced at once, so the
    // name has to be a registered one.
    static Component& Add(SceneObject& object, const char* type) { return object.AddComponent(*ClassInfo::Find(type)); }
};

TEST_F(SmallBehavioursTest, ABombGoesOffOnceWhenItsFuseHasBurntOrItIsKilled) {
    struct Case {
        float distance, fuse;
        int damage;
        bool isKilled;
        float seconds;
    };
    // The last number is the measured time until death, not the fuse: a fuse of 0.75 is expected
    // to take 1 second. In the last row the hero is 6 away with a reach of 3, so nothing goes off
    // and the wait runs to its limit of 2 seconds.
    for (const Case& c : {Case{2, 0, 5, false, 0},
                          {2, 0.75f, 5, false, 1},
                          {2, 0, 0, false, 0},
                          {2, 9, 5, true, 0},
                          {6, 0, 5, false, 2}}) {
        SCOPED_TRACE(Join(c.distance, " ", c.fuse, " ", c.damage));
        const Ref<DamageableObjectEnemy> enemy = PutEnemy(c.distance);
        const Ref<ExplodeOnPlayerContact> bomb = enemy->Object().AddComponent<ExplodeOnPlayerContact>();
        bomb->damage = c.damage;
        bomb->explosionDistance = 3;
        bomb->timeToExplode = c.fuse;
        const int health = Health();
        int frames = 0;
        game.Frames(1);
        if (c.isKilled) enemy->Kill({}, hero);
        // The comma expression counts a frame and yields false, so a bomb that is already dead
        // leaves the count at 0.
        game.Until([&] { return enemy->isDead || (++frames, false); }, 2);
        EXPECT_NEAR(float(frames) * GameBench::kFrame, c.seconds, 0.05f);
        const int wounded = Health();
        // A killed bomb wounds as well, even with 9 seconds left on its fuse, while one with
        // damage 0 still dies but leaves the health alone.
        EXPECT_EQ(wounded<health, c.damage> 0 && c.distance < 3);
        game.Seconds(2);
        EXPECT_EQ(Health(), wounded);
        DestroyNow(enemy->Object());
    }
}

TEST_F(SmallBehavioursTest, ShotsPassWhatLetThemThroughWhenTheyWereFired) {
    const Ref<DamageableObjectEnemy> ghost = PutEnemy(8);
    Component& passing = Add(ghost->Object(), "DisableCollisionWithPlayersAmmo");
    for (const bool passes : {true, false}) {
        // At speed 40 the 4 units to the ghost take 0.1 seconds. The component must be switched
        // off only after the shot is there: the first shot then meets a ghost that changed its
        // mind in mid-flight, the second one was fired with the component already off.
        game.Put<Body>("RevolverBullet", Vec2(ghost->Position()) - Vec2{4, 0})->velocity = {40, 0};
        passing.SetEnabled(false);
        game.Seconds(0.3f);
        EXPECT_EQ(ghost->Health == 1000, passes);
    }
}

TEST_F(SmallBehavioursTest, SlidersPartAndVanishAtTheWalls) {
    const Asset<AnimatorController> controller = AnimatorController::Add(Json::parse(R"({"animator": "Slider",
        "parameters": {"Visible": true}, "start": "Idle",
        "states": {"Idle": {"next": ["Hide when not Visible"]}, "Hide": {"length": 0.2}}})"));
    const float start = hero->Position().x;
    std::vector<Ref<SceneObject>> sliders;
    for (int i = 0; i < 3; ++i) {
        const Ref<SceneObject> slider = sliders.emplace_back(SceneObject::Make("Slider"));
        slider->SetPosition(hero->playerCenter->Position());
        slider->AddComponent<Animator>()->controller = controller;
        const Ref<MoveToWall> move = slider->AddComponent<MoveToWall>();
        move->centerPoint = slider;
        move->speed = 40;
        move->minDistanceToWall = 2;
    }
    // 40 units a second for 0.25 seconds make 10 units. The three start from one spot, and the
    // first goes left while the other two go right.
    game.Seconds(0.25f);
    EXPECT_NEAR(sliders[0]->Position().x, start - 10, 0.1f);
    EXPECT_NEAR(sliders[1]->Position().x, start + 10, 0.1f);
    EXPECT_NEAR(sliders[2]->Position().x, start + 10, 0.1f);
    game.Seconds(0.6f);
    EXPECT_TRUE(!sliders[0] && sliders[1]) << "the left wall is nearer";
    game.Seconds(0.6f);
    EXPECT_TRUE(!sliders[1] && !sliders[2]);
}

TEST_F(SmallBehavioursTest, AThingIsPutOnTheNearestGround) {
    const Ref<SceneObject> roof = SceneObject::Make("Roof");
    roof->SetPosition({hero->Position().x + 8, Feet() + 8.5f});
    roof->AddComponent<BoxCollider>()->size = {6, 1};
    game.Frames(2);
    struct Case {
        float height;
        bool anyWall;
        float expected, turn;
    };
    // The floor is at 0 and the roof spans 8 to 9. Offsets of 1 and 0.5 put a thing at 1.5 on the
    // floor. From 5.5 the roof's underside is nearer, but it counts only with anyWall: 8 - 1.5 =
    // 6.5, upside down. From 18 nothing is moved.
    for (const Case& c : {Case{3, false, 1.5f, 0},
                          {-1, false, 1.5f, 0},
                          {5.5f, false, 1.5f, 0},
                          {5.5f, true, 6.5f, 180},
                          {18, false, 18, 0}}) {
        const Ref<AlignWithGround> thing = SceneObject::Make("Thing")->AddComponent<AlignWithGround>();
        thing->SetPosition({roof->Position().x, Feet() + c.height});
        thing->offsetFromGround = {0, 1};
        thing->additionalOffset = 0.5f;
        thing->anyWall = c.anyWall;
        thing->Update();
        EXPECT_NEAR(thing->Position().y - Feet(), c.expected, 0.1f) << c.height;
        EXPECT_EQ(thing->Object().WorldRotation().Degrees(), c.turn);
        EXPECT_FALSE(thing->IsEnabled());
    }
}
}
