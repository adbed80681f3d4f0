/*
 * Runs small components for a counted number of frames and checks what they have done to their
 * objects by then. A test makes its objects switched off, adds components and sets their fields,
 * and then switches them on, which starts them with everything in place. Components whose types
 * aren't declared here are added by name, and their fields and methods are reached through the
 * class description. Frame counts are chosen just before and just after the moment at which
 * something is due, so a changed delay or frame length upsets them.
 */
#include "bare_engine_test.h"
#include "common/parts/activators.h"
#include "common/parts/forwarders.h"
#include "common/parts/lifetimes.h"
#include "common/parts/render_line_to_point.h"
#include "common/position_history.h"
#include "common/types/damage_callbacks.h"
#include "engine/animation/animator.h"
#include "engine/animation/controller.h"
#include "engine/render/line_renderer.h"
#include "engine/render/sprite_renderer.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"

#include <gtest/gtest.h>

namespace {
// Stands in for the parts of an object that want to be told something: it counts the calls at the
// end of a life and keeps the names of animation events in the order they came.
class Witness : public Component, public IOnDestroy, public IAnimationEventListener {
public:
    int ends = 0;
    std::vector<std::string> heard;
    void OnDestroyCustom() override { ++ends; }
    void ReceiveEvent(const std::string& eventName) override { heard.push_back(eventName); }
};
COMPONENT(Witness)

class SmallComponentsTest : public BareEngineTest {
protected:
    // Writes a reference into a field that is known by name alone. The cast isn't checked, so the
    // field must really be a Ref<SceneObject>.
    static void Link(Component& component, const char* field, const Ref<SceneObject>& target) {
        *static_cast<Ref<SceneObject>*>(component.Class().Fields().Find(field)->In(&component)) = target;
    }
};

TEST_F(SmallComponentsTest, PooledThingsLiveAnewInEveryUse) {
    Ref<SceneObject> gib = Make("Gib");
    Ref<SpriteRenderer> sprite = gib->AddComponent<SpriteRenderer>();
    sprite->color = {0.5f, 0.25f, 1, 0.8f};
    Ref<Witness> witness = gib->AddComponent<Witness>();
    Ref<ObjectTimeDestroy> time = gib->AddComponent<ObjectTimeDestroy>();
    time->withFade = time->onDestoyCustom = time->disableInstead = true;
    gib->SetActive(true);
    Frames(6);
    EXPECT_FLOAT_EQ(sprite->color.a, 0.8f);
    Frames(2);
    // The fade starts from the sprite's own 0.8 and has taken a quarter of it by now; the colour
    // itself stays.
    EXPECT_NEAR(sprite->color.a, 0.6f, 1e-3);
    EXPECT_EQ(sprite->color.r, 0.5f);

    gib->SetActive(false); // the heroes left the room
    // The new use must begin with a full life. Were the eight frames above still counted, the gib
    // would be gone before the next nine are over.
    gib->SetActive(true);
    EXPECT_FLOAT_EQ(sprite->color.a, 0.8f);
    Frames(9);
    EXPECT_TRUE(gib->IsActive());
    // Being switched off from outside before its time isn't an end, so nobody was told.
    EXPECT_EQ(witness->ends, 0);
    Frames(2);
    EXPECT_FALSE(gib->IsActive());
    // With disableInstead the object stays for its next use, but its components still hear of the
    // end, once.
    EXPECT_EQ(witness->ends, 1);

    time->disableInstead = false;
    gib->SetActive(true);
    Frames(12);
    // A reference to a destroyed object turns false, which is how the tests here see that
    // something is gone.
    EXPECT_FALSE(gib);
}

TEST_F(SmallComponentsTest, APlaceOfAMomentAgoIsRemembered) {
    Ref<SceneObject> hero = Make("Hero");
    Ref<PositionHistory> history = hero->AddComponent<PositionHistory>();
    EXPECT_EQ(history->GetPosition(3), Vec3()); // asked before it runs
    hero->SetActive(true);
    for (int i = 1; i <= 80; ++i) {
        hero->SetPosition(Vec3(float(i), 0));
        Engine::Frame(0.1f);
    }
    Vec3 newest = history->GetPosition(0);
    // Leaves open whether the last sample was taken at 79 or at 80; the checks below count from
    // it.
    EXPECT_GE(newest.x, 79);
    EXPECT_EQ(history->GetPosition(0.2f), newest - Vec3(2, 0));
    // Samples are 0.1 apart, and 0.24 still gives the one two steps back.
    EXPECT_EQ(history->GetPosition(0.24f), newest - Vec3(2, 0));
    // An age beyond the record gives the oldest sample. It lies 49 steps back, so 50 are kept of
    // the 80 frames.
    EXPECT_EQ(history->GetPosition(100), newest - Vec3(49, 0));
    history->ClearHistory();
    // With no samples left, the answer is where the hero stands now.
    EXPECT_EQ(history->GetPosition(100), Vec3(80, 0));
}

TEST_F(SmallComponentsTest, ThingsAreSwitchedInTime) {
    Ref<SceneObject> lamp = Make("Lamp"), shade = Make("Shade");
    shade->SetActive(true);
    Ref<ObjectActivator> later = Make("Later")->AddComponent<ObjectActivator>();
    later->activatedObject = lamp;
    // The empty reference comes first on purpose: it must be passed over without keeping shade
    // from being switched off.
    later->deactivatedObjects = {{}, shade};
    // Falls between the fourth and the fifth frame, where the two checks below stand.
    later->delay = 0.45f;
    later->autoDestroy = true;
    later->Object().SetActive(true);
    Frames(4);
    EXPECT_TRUE(!lamp->IsActive() && shade->IsActive());
    Frames(1);
    EXPECT_TRUE(lamp->IsActive() && !shade->IsActive());
    EXPECT_FALSE(later);

    Ref<EnableObjectAfterTime> wait = Make("Wait")->AddComponent<EnableObjectAfterTime>();
    wait->objectToEnable = shade;
    wait->Object().SetActive(true);
    Frames(4);
    EXPECT_TRUE(shade->IsActive());
    wait->Object().SetActive(false);
    wait->Object().SetActive(true);
    Frames(9);
    EXPECT_FALSE(shade->IsActive() || wait->IsEnabled());
    // The component had disabled itself when it was done. Enabling it starts another wait, for
    // which six frames are too few and eight are enough.
    wait->SetEnabled(true);
    Frames(6);
    EXPECT_FALSE(shade->IsActive());
    Frames(2);
    EXPECT_TRUE(shade->IsActive());

    Ref<SceneObject> screen = Make("Screen");
    Component& dimmer = Add(screen, "DisableOthersWhileActive");
    Ref<SceneObject> sleeper = Make("Sleeper");
    *static_cast<std::vector<Ref<SceneObject>>*>(dimmer.Class().Fields().Find("disabledObjects")->In(&dimmer)) = {
        lamp, sleeper};
    screen->SetActive(true);
    Frames(1);
    // Somebody else switches the lamp on while the screen is up; the next frame must put it out
    // again.
    lamp->SetActive(true);
    Frames(1);
    EXPECT_FALSE(lamp->IsActive());
    screen->SetActive(false);
    // What was on before the screen came is given back. The sleeper was off already and has to
    // stay so.
    EXPECT_TRUE(lamp->IsActive() && !sleeper->IsActive());
}

TEST_F(SmallComponentsTest, AnimationsTellTheMachineBesideOrAboveThem) {
    // The family is Top, Enemy and, side by side in it, Figure and Gun. The animator and the
    // forwarder sit on Figure, so Gun is beside them and the other two are above.
    Ref<SceneObject> top = SceneObject::Make("Top"), enemy = SceneObject::Make("Enemy", top),
                     figure = Make("Figure", enemy);
    Ref<Witness> above = top->AddComponent<Witness>(), machine = enemy->AddComponent<Witness>(),
                 beside = SceneObject::Make("Gun", enemy)->AddComponent<Witness>();
    Component& forwarder = Add(figure, "AnimationEventForwarder", {{"eventListenerInTopParent", true}});
    Ref<Animator> animator = figure->AddComponent<Animator>();
    // The event belongs to the second state, so it comes after Wait has run out, and once within
    // the ten frames.
    animator->controller = AnimatorController::Add(Json::parse(
        R"({"animator": "Shot", "start": "Wait", "states": {"Wait": {"length": 0.15, "next": "Shoot"},
            "Shoot": {"events": {"0.5": "Shoot"}}}})"));
    figure->SetActive(true);
    Frames(10);
    EXPECT_EQ(beside->heard, std::vector<std::string>{"Shoot"});
    EXPECT_EQ(machine->heard.size(), 2u); // found beside and above
    EXPECT_EQ(above->heard.size(), 1u);
    EXPECT_EQ(forwarder.Class().name, "AnimationEventForwarder");
}

TEST_F(SmallComponentsTest, AHiddenButtonComesBackAsItWas) {
    Ref<SceneObject> button = Make("Button");
    Ref<Animator> animator = button->AddComponent<Animator>();
    animator->controller = AnimatorController::Add(Json::parse(
        R"({"animator": "Glow", "parameters": {"On": false, "Speed": 1.5, "Press": "trigger"}, "start": "Off",
            "states": {"Off": {}, "Lit": {"length": 2}}})"));
    Component& keeper = Add(button, "AnimatorKeeper");
    button->SetActive(true);
    // The controller starts Speed at 1.5, yet it reads 0 after the keeper's first start.
    EXPECT_EQ(animator->GetFloat("Speed"), 0); // there was nothing to restore yet
    animator->SetBool("On", true);
    animator->SetTrigger("Press");
    animator->Play("Lit", 0, 0.5f);
    Frames(2);
    float time = animator->StateTime();
    // Called by name, while the button is still switched on and its animator in the state that has
    // to come back.
    keeper.Class().Call(keeper, "Disable");
    button->SetActive(false);
    Frames(3);
    button->SetActive(true);
    // The bool comes back, but a trigger that was set before the button vanished must not go off
    // afterwards.
    EXPECT_TRUE(animator->GetBool("On") && !animator->GetBool("Press"));
    EXPECT_TRUE(animator->IsIn("Lit"));
    EXPECT_NEAR(animator->StateTime(), time, 1e-3);
}

TEST_F(SmallComponentsTest, PicturesOfATurningPartDependOnItsAngle) {
    Ref<SceneObject> arm = SceneObject::Make("Arm"), front = Make("Front");
    Ref<SpriteRenderer> sprite = front->AddComponent<SpriteRenderer>();
    Link(Add(front, "EnableChildSpritesDependingOnAngle", {{"minAngle", -30}, {"maxAngle", 30}}), "rotatingTransform",
         arm);
    front->SetActive(true);
    // The limits themselves are outside, and angles count round the circle: 330 is -30 and hides
    // the sprite, 331 is -29 and shows it.
    for (auto [degrees, isShown] :
         {std::pair{0, true}, {29, true}, {30, false}, {180, false}, {330, false}, {331, true}}) {
        arm->SetLocalRotation(Rotation(float(degrees)));
        Frames(1);
        EXPECT_EQ(sprite->IsEnabled(), isShown) << degrees;
    }
}

TEST_F(SmallComponentsTest, ALineWithoutATargetThinsOut) {
    Ref<SceneObject> drone = SceneObject::Make("Drone"), shield = SceneObject::Make("Shield", drone),
                     target = SceneObject::Make("Target");
    target->SetPosition(Vec3(4, 1));
    Ref<LineRenderer> line = shield->AddComponent<LineRenderer>();
    shield->AddComponent<RenderLineToPoint>()->targetTransform = target;
    Frames(2);
    EXPECT_EQ(line->points, (std::vector<Vec3>{{0, 0}, {4, 1}}));
    DestroyNow(target);
    Frames(1);
    EXPECT_NEAR(line->widthMultiplier, 0.5f, 1e-3);
    // The shield has left the drone in the first frame without a target, and two frames later it
    // is gone as a whole.
    EXPECT_FALSE(shield->Parent());
    Frames(2);
    EXPECT_FALSE(shield);
}
}
