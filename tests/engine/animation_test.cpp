/*
 * Exercises the animator from JSON documents: ways between states, fades, events, clips that write
 * to objects and fields, layers, and the checking and merging of the documents themselves. The
 * fixture builds a guard with one arm, loads a document through Use, and steps the engine in
 * frames of 0.1 seconds, so that state times and angles can be worked out by hand. Helper
 * components listen to events and act at chosen points of a frame, which shows the order in which
 * things happen.
 */
#include "engine/animation/animator.h"
#include "engine/animation/controller.h"
#include "engine/engine.h"
#include "engine/render/camera.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"

#include "allocations.h"
#include "expected_errors.h"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace {
using Texts = std::vector<std::string>;

// Has a field of several kinds a clip can write, and listens to events. FIELDS and OPERATIONS make
// its members reachable from a document by names such as "TestLantern.width" and
// "TestLantern.Ring".
class TestLantern : public Component, public AnimationEvents {
public:
    Color color{0, 0, 0, 1};
    float width = 2;
    int sparks = 1;
    bool burns = false;
    std::string sign = "plain";
    FIELDS(color, width, sparks, burns, sign)
    OPERATIONS(Ring)

    Texts heard;
    std::function<void(const std::string&)> react;
    void AnimationEvent(const std::string& text) override {
        // Recorded before the reaction, so that an event whose listener throws or switches the
        // object off is still in the list.
        heard.push_back(text);
        if (react) react(text);
    }
    void Ring(int times) { heard.push_back("rings " + std::to_string(times)); }
    void LateUpdate() override {
        // Gives tests a hook that runs after the animator has written its pose in a frame. It is
        // not added to the heard texts.
        if (react) react("late");
    }
};
COMPONENT(TestLantern)

class TestSleeper : public Component {
public:
    void Start() override { GetComponent<Animator>()->SetBool("Lies", true); }
};
COMPONENT(TestSleeper)

class TestAlarm : public Component {
public:
    Ref<SceneObject> sleeper;
    // Wakes the sleeper in the middle of a frame, so its Start and its animator's first step fall
    // into that same frame.
    void Update() override { sleeper->SetActive(true); }
};
COMPONENT(TestAlarm)

class AnimatorTest : public testing::Test {
protected:
    void SetUp() override {
        Engine::Start({.window = false, .seed = 1});
        object = SceneObject::Make("Guard");
        arm = SceneObject::Make("arm", object);
        // The arm is drawn at 10 degrees and poses add to that, so a pose of 90 is expected as 100
        // throughout.
        arm->SetLocalRotation(Rotation(10));
    }
    void TearDown() override { Engine::Stop(); }

    void Use(const char* document) {
        // Switched off while the animator is added and given its controller, so that it wakes with
        // the document in place.
        object->SetActive(false);
        animator = object->AddComponent<Animator>();
        animator->controller = AnimatorController::Add(Json::parse(document));
        object->SetActive(true);
    }
    static void Frames(int count, float seconds = 0.1f) {
        while (count-- > 0) Engine::Frame(seconds);
    }

    Ref<SceneObject> object, arm;
    Ref<Animator> animator;
};

TEST_F(AnimatorTest, WaysLeadFromStateToState) {
    Use(R"({"animator": "Ways", "parameters": {"Shoot": "trigger", "Move": false, "Kind": 1, "Dead": false},
        "start": "Idle", "any": "Dead when Dead", "states": {
        "Idle": {"next": ["Walk when Move and Kind == 2", "Shoot when Shoot"]},
        "Shoot": {"length": 0.25, "next": "Idle", "tag": "Busy"},
        "Walk": {"loop": true, "next": "Idle when not Move fade 0.2"},
        "Dead": {}}})");
    animator->SetTrigger("Shoot");
    EXPECT_TRUE(animator->IsIn("Idle")); // the frame's animators have yet to come
    // The trigger is used up by the way it opens, so it reads false right after.
    Frames(1);
    EXPECT_EQ(animator->State().name, "Shoot");
    EXPECT_EQ(animator->State().tag, "Busy");
    EXPECT_FALSE(animator->GetBool("Shoot"));
    // Shoot has had 0.3 seconds by now and lasts 0.25; the remaining 0.05 is passed on to Idle
    // rather than lost.
    Frames(2);
    EXPECT_TRUE(animator->IsIn("Idle")); // 0.05 s of the last frame belong to it
    EXPECT_NEAR(animator->StateTime(), 0.05f, 1e-5f);

    animator->SetBool("Move", true);
    Frames(1);
    // Kind is still 1, and the way to Walk needs both conditions.
    EXPECT_TRUE(animator->IsIn("Idle"));
    animator->SetInt("Kind", 2);
    Frames(21);
    EXPECT_TRUE(animator->IsIn("Walk"));
    // The time of a looping state runs on over its rounds. The first of the 21 frames already
    // counts for Walk in full.
    EXPECT_NEAR(animator->StateTime(), 2.1f, 1e-4f);
    animator->SetBool("Move", false);
    // A fade of 0.2 takes two frames, and the new state becomes the current one only when it is
    // complete.
    Frames(1);
    EXPECT_TRUE(animator->IsIn("Walk")); // while it fades, the one being left is the current one
    EXPECT_TRUE(animator->InTransition());
    EXPECT_EQ(animator->NextState().name, "Idle");
    Frames(1);
    EXPECT_TRUE(animator->IsIn("Idle"));
    EXPECT_FALSE(animator->InTransition());

    animator->SetBool("Dead", true);
    Frames(5);
    EXPECT_NEAR(animator->StateTime(), 0.5f, 1e-5f); // a bool doesn't start the same state anew
}

TEST_F(AnimatorTest, AFadeHoldsNothingUp) {
    Use(R"({"animator": "Hop", "poses": {"up": {"arm": 100}}, "parameters": {"Air": true}, "start": "Jump", "states": {
        "Jump": {"length": 0.1, "keys": "up", "next": "Fall fade 1"}, "Fall": {"next": "Land when not Air fade 0.3"}, "Land": {}}})");
    // Jump ends after 0.1 seconds and the fade of 1 second begins. After 0.6 seconds it is half
    // done, so half of the pose is left: 10 + 50 = 60.
    Frames(6);
    EXPECT_TRUE(animator->IsIn("Jump"));
    EXPECT_NEAR(arm->LocalRotation().Degrees(), 60, 1e-3f);
    // Fall's own way opens while the fade into Fall is still running. It is taken without waiting
    // for the rest of that second.
    animator->SetBool("Air", false);
    Frames(1);
    EXPECT_TRUE(animator->IsIn("Fall"));
    Frames(1);
    EXPECT_EQ(animator->NextState().name, "Land");
    // The new fade has to start from the angle reached so far. About 50 degrees in 0.3 seconds is
    // less than 17 a frame, within the limit of 20; starting from Fall's resting arm would drop it
    // in a single frame.
    for (float before = arm->LocalRotation().Degrees(), now; before > 10.001f;
         before = now) { // the arm sinks without a jerk
        Frames(1);
        now = arm->LocalRotation().Degrees();
        EXPECT_TRUE(now < before && now > before - 20) << before << " " << now;
    }
    EXPECT_TRUE(animator->IsIn("Land"));
}

TEST_F(AnimatorTest, WaitingForAStateNeverHangs) {
    Use(R"({"animator": "Waits", "start": "Hide", "states": {"Hide": {"length": 0.1, "next": "Hidden"}, "Hidden": {}}})");
    EXPECT_FALSE(animator->HasPassed("Hide", 0.8f));
    Frames(1, 0.3f); // so slow a frame that the state came and went in it
    EXPECT_TRUE(animator->IsIn("Hidden"));
    EXPECT_TRUE(animator->HasPassed("Hide", 0.8f));
    Frames(1);
    // A state that is already left counts as passed only for the frame in which it went by.
    EXPECT_FALSE(animator->HasPassed("Hide", 0.8f));
    // A state the document doesn't have counts as passed, and so does everything asked without a
    // controller, so that code waiting for it goes on.
    EXPECT_TRUE(animator->HasPassed("Gone"));
    EXPECT_FALSE(animator->IsIn("Gone"));
    EXPECT_FALSE(animator->HasState("Gone"));
    // Playing an unknown state leaves the current one as it is.
    animator->Play("Gone");
    EXPECT_TRUE(animator->IsIn("Hidden"));
    animator->controller = {};
    EXPECT_TRUE(animator->HasPassed("Hide"));
    EXPECT_EQ(animator->State().name, "");
}

TEST_F(AnimatorTest, AStartDecidesHowItBeginsHoweverSlowTheFrame) {
    // Begins lasts 0.02 seconds, far less than a frame, so the choice between Heap and Idle falls
    // in the animator's first step. Ways are tried in the order written, and Idle has no
    // condition.
    Use(R"({"animator": "Wakes", "parameters": {"Lies": false}, "start": "Begins", "states": {
        "Begins": {"length": 0.02, "next": ["Heap when Lies", "Idle"]}, "Heap": {}, "Idle": {}}})");
    object->SetActive(false);
    // Added while the object is off, so its Start waits until the alarm wakes it. It must set Lies
    // before the animator takes that first step, or Idle would win.
    object->AddComponent<TestSleeper>();
    SceneObject::Make("Alarm")->AddComponent<TestAlarm>()->sleeper = object;
    Frames(1);
    EXPECT_TRUE(animator->IsIn("Heap"));
}

TEST_F(AnimatorTest, ParametersAreForgiving) {
    ExpectedErrors errors{"has no parameter 'Nothing'"};
    Use(R"({"animator": "Parameters", "parameters": {"Dead": false, "Hit": "trigger", "Speed": 1.5, "Variant": 1},
        "start": "Idle", "states": {"Idle": {"next": "Down when Dead"}, "Down": {}}})");
    EXPECT_EQ(animator->GetFloat("Speed"), 1.5f);
    EXPECT_EQ(animator->GetInt("Variant"), 1);
    EXPECT_EQ(animator->Parameters().size(), 4u);
    // A trigger can be raised as if it were a bool, and ResetTriggers lowers it again.
    animator->SetBool("Hit", true);
    EXPECT_TRUE(animator->GetBool("Hit"));
    animator->ResetTriggers();
    EXPECT_FALSE(animator->GetBool("Hit"));
    // An unknown name is reported as an error but doesn't throw.
    animator->SetTrigger("Nothing");
    EXPECT_FALSE(animator->HasParameter("Nothing"));
    // A plain bool set as a trigger behaves like one: it opens the way once and is false
    // afterwards.
    animator->SetTrigger("Dead");
    Frames(1);
    EXPECT_TRUE(animator->IsIn("Down"));
    EXPECT_FALSE(animator->GetBool("Dead"));
}

TEST_F(AnimatorTest, EachEventComesOnceAndInOrder) {
    Ref<TestLantern> lantern = object->AddComponent<TestLantern>();
    // Event times are parts of the state's length, from 0 to 1. With a length of 1 second they are
    // also seconds.
    Use(R"({"animator": "Events", "start": "Attack", "states": {
        "Attack": {"length": 1, "next": "Idle",
            "events": {"0": "start", "0.5": ["half", {"call": "TestLantern.Ring", "with": 3}], "1": "end"}},
        "Idle": {"loop": true, "length": 0.1, "events": {"0": "tick"}}}})");
    lantern->react = [&](const std::string& text) {
        // The failure must not swallow what follows: the call to Ring at the same point and the
        // later events are still expected.
        if (text == "half") throw std::runtime_error("a listener that fails");
    };
    Frames(1, 0.25f);
    EXPECT_EQ(lantern->heard, Texts{"start"});
    // Four frames of 0.25 reach exactly 1, so "end" comes, and Idle's "tick" at its start follows
    // in the same step.
    Frames(3, 0.25f);
    EXPECT_EQ(lantern->heard, (Texts{"start", "half", "rings 3", "end", "tick"}));
    lantern->heard.clear();
    Frames(1, 0.33f);
    EXPECT_EQ(lantern->heard, Texts{"tick"}); // three rounds in one step
    lantern->heard.clear();
    lantern->react = [&](const std::string&) { object->SetActive(false); };
    // The frame covers 0.4 to 0.7. "start" lies before that and isn't sent; "half" switches the
    // object off, which also stops the Ring due at the same point.
    animator->Play("Attack", 0, 0.4f);
    Frames(1, 0.3f);
    EXPECT_EQ(lantern->heard, Texts{"half"}); // what is switched off hears no more
}

TEST_F(AnimatorTest, ClipsWriteOnlyWhatTheyMove) {
    Ref<TestLantern> lantern = arm->AddComponent<TestLantern>();
    Ref<SceneObject> flash = SceneObject::Make("Flash", arm);
    // The guard has no part called "wing"; the rest of the clip is played all the same. A turn
    // adds to the drawn angle, while fields such as width take the clip's value as it is.
    Use(R"({"animator": "Clips", "parameters": {"Go": "trigger"}, "start": "Idle", "states": {
        "Idle": {"next": "Attack when Go"},
        "Attack": {"length": 1, "next": "Idle", "parts": {
            "arm": {"turn": {"0": 0, "1": "100 steady"}, "move": {"0": [0, 0], "1": [2, 4, "steady"]}, "scale": -2,
                "tint": "#ff0000", "alpha": {"0": 0, "1": "1 steady"}, "TestLantern.width": {"0": 0, "1": "10 steady"},
                "TestLantern.sparks": 7, "TestLantern.burns": true, "TestLantern.sign": {"0": "danger", "0.7": "gone"},
                "TestLantern.enabled": {"0": true, "0.7": false}},
            "arm/Flash": {"show": {"0": true, "0.7": false}}, "wing": {"turn": 5}}}}})");
    Frames(1);
    EXPECT_EQ(arm->LocalRotation(), Rotation(10));
    animator->SetTrigger("Go");
    // Halfway through a clip of 1 second: 10 + 50 degrees, 4 / 2 = 2 upwards, alpha 0.5 and width
    // 5, not added to the 2 it had. The scale applies to x and y and leaves z at 1.
    Frames(5);
    EXPECT_NEAR(arm->LocalRotation().Degrees(), 60, 1e-3f);
    EXPECT_NEAR(arm->LocalPosition().y, 2, 1e-4f);
    EXPECT_EQ(arm->LocalScale(), Vec3(-2, -2, 1));
    EXPECT_NEAR(lantern->color.a, 0.5f, 1e-5f);
    EXPECT_EQ(lantern->color.WithAlpha(1), (Color{1, 0, 0, 1}));
    EXPECT_NEAR(lantern->width, 5, 1e-4f);
    EXPECT_EQ(lantern->sparks, 7);
    EXPECT_TRUE(lantern->burns);
    EXPECT_EQ(lantern->sign, "danger");
    lantern->react = [&](const std::string& step) {
        // Set in LateUpdate, after the clip's turn was written, so it holds for the rest of the
        // frame.
        if (step == "late") arm->SetLocalRotation(Rotation(180)); // aiming
    };
    Frames(1);
    EXPECT_EQ(arm->LocalRotation(), Rotation(180));
    // Now at 0.8. The clip switched the lantern off at 0.7, so nothing aims any more and the arm
    // shows the clip again: 10 + 80 = 90. The aimed 180 has not become the new starting angle.
    Frames(2);
    EXPECT_EQ(lantern->sign, "gone");
    EXPECT_FALSE(lantern->IsEnabled());
    EXPECT_FALSE(flash->IsActive());
    EXPECT_NEAR(arm->LocalRotation().Degrees(), 90, 1e-3f);

    // A copy of the living figure is placed as it was drawn.
    lantern->react = nullptr;
    Ref<SceneObject> copy = Instantiate(object);
    EXPECT_EQ(copy->GetComponent<Animator>()->State().name, "Idle");
    copy->GetComponent<Animator>()->SetTrigger("Go");
    // The copy is 0.4 into its clip: 10 + 40 = 50. Had it taken the arm as posed when copied, at
    // 90, it would be far off. The original meanwhile passes the end of its clip and falls back to
    // Idle.
    Frames(4);
    EXPECT_NEAR(copy->FindChild("arm")->LocalRotation().Degrees(), 50, 1e-3f);

    // Idle moves nothing, so what Attack wrote goes back to its drawn value, the switched-off
    // lantern and the hidden flash included.
    EXPECT_EQ(arm->LocalRotation(), Rotation(10));
    EXPECT_EQ(arm->LocalScale(), Vec3(1, 1, 1));
    EXPECT_EQ(lantern->color, (Color{0, 0, 0, 1}));
    EXPECT_EQ(lantern->sign, "plain");
    EXPECT_EQ(lantern->sparks, 1);
    EXPECT_TRUE(lantern->IsEnabled());
    EXPECT_TRUE(flash->IsActive());
    arm->SetLocalRotation(Rotation(33));
    Frames(2);
    EXPECT_EQ(arm->LocalRotation(), Rotation(33)); // returned once, then left alone
}

TEST_F(AnimatorTest, PosesBlendAndLayersCover) {
    Ref<SceneObject> leg = SceneObject::Make("leg", object), farLeg = SceneObject::Make("leg-far", object);
    // "swapped" trades the angles of leg and leg-far, so one pose serves for both steps. The
    // second layer is limited to the arm, and the 5 degrees that its pose has for the leg must not
    // show.
    Use(R"({"animator": "Poses", "poses": {"step": {"leg": 40, "leg-far": -20, "arm": 30}, "aim": {"arm": 90, "leg": 5}},
        "states": {"Run": {"loop": true, "keys": {"0": "step", "0.5": "step swapped"}}},
        "layers": [{"name": "Upper", "only": "arm", "states": {"Aim": {"keys": "aim"}}}]})");
    // A quarter of the way lies midway between the two keys: (40 - 20) / 2 = 10 for both legs. The
    // last row is not compared; its zeros mark it as the one that only sets up the check after the
    // loop.
    const std::tuple<float, float, float> kLegs[] = {{0.25f, 10, 10}, {0.5f, -20, 40}, {0.75f, 10, 10}, {0.1f, 0, 0}};
    for (auto [part, near, far] : kLegs) {
        animator->Play("Run", 0, part);
        // Writes the pose without letting time pass.
        animator->Advance(0);
        if (near == 0) continue;
        EXPECT_NEAR(leg->LocalRotation().Signed(), near, 1e-3f) << part;
        EXPECT_NEAR(farLeg->LocalRotation().Signed(), far, 1e-3f) << part;
        // 10 + 90 from the covering layer, not 10 + 30 from the run.
        EXPECT_NEAR(arm->LocalRotation().Signed(), 100, 1e-3f) << part;
    }
    // At 0.1, a fifth of the way to the next key, a straight line from 40 to -20 would already be
    // at 28. Staying above 33 shows that the motion slows down near its keys.
    EXPECT_GT(leg->LocalRotation().Signed(), 33); // at rest where the motion turns back
    // The poses have been written several times by now, so buffers are filled; from here on,
    // stepping must not allocate.
    const size_t before = Allocations();
    for (int i = 0; i < 100; ++i) animator->Advance(0.016f);
    EXPECT_EQ(Allocations(), before);
}

TEST_F(AnimatorTest, SwitchingOffResetsOrFreezes) {
    Use(R"({"animator": "Switches", "parameters": {"Open": false}, "start": "Shut", "states": {
        "Shut": {"next": "Open when Open"}, "Open": {"keys": "up"}}, "poses": {"up": {"arm": 90}}})");
    auto open = [&] {
        animator->SetBool("Open", true);
        Frames(2);
        return animator->IsIn("Open") && arm->LocalRotation() == Rotation(100);
    };
    EXPECT_TRUE(open());
    // Switching the object off puts the arm back as drawn and returns the state and the parameters
    // to their beginnings.
    object->SetActive(false);
    EXPECT_FALSE(animator->IsLive());
    EXPECT_EQ(arm->LocalRotation(), Rotation(10));
    object->SetActive(true);
    EXPECT_TRUE(animator->IsIn("Shut"));
    EXPECT_FALSE(animator->GetBool("Open"));

    EXPECT_TRUE(open());
    // Switching off only the animator freezes it: the time stays at 0.2 over three frames and the
    // pose stays on the arm. Afterwards it goes on from there.
    animator->SetEnabled(false);
    Frames(3);
    EXPECT_NEAR(animator->StateTime(), 0.2f, 1e-5f);
    EXPECT_EQ(arm->LocalRotation(), Rotation(100));
    animator->SetEnabled(true);
    Frames(1);
    EXPECT_NEAR(animator->StateTime(), 0.3f, 1e-5f);
    // A frozen animator starts over too when its object goes off and on in the meantime.
    animator->SetEnabled(false);
    object->SetActive(false);
    Frames(1);
    object->SetActive(true);
    animator->SetEnabled(true);
    EXPECT_TRUE(animator->IsIn("Shut"));

    // With this set, the state survives the object being switched off; Rebind still starts over.
    animator->keepState = true;
    EXPECT_TRUE(open());
    object->SetActive(false);
    object->SetActive(true);
    EXPECT_TRUE(animator->IsIn("Open"));
    animator->Rebind();
    EXPECT_TRUE(animator->IsIn("Shut"));
    EXPECT_EQ(arm->LocalRotation(), Rotation(10));
    // Destroyed while it is frozen, the animator must leave nothing behind that the following
    // frames would stumble over.
    animator->SetEnabled(false);
    DestroyNow(object);
    Frames(2);
    EXPECT_FALSE(animator);
}

TEST_F(AnimatorTest, OutOfSightOnlyTheLooksRest) {
    Ref<SceneObject> eye = SceneObject::Make("Eye");
    eye->tag = "MainCamera";
    eye->AddComponent<Camera>();
    Ref<TestLantern> lantern = object->AddComponent<TestLantern>();
    Use(R"({"animator": "Far", "states": {"Burn": {"parts": {"arm": {"turn": 50}, ".": {"TestLantern.burns": true}}}}})");
    // Out of the camera's view, time goes on and fields are still written, since game logic may
    // depend on them; only the arm's turn is left out. Back in view, the pose is there after one
    // frame: 10 + 50 = 60.
    animator->posesUnseen = false;
    object->SetPosition({500, 0});
    Frames(2);
    EXPECT_NEAR(animator->StateTime(), 0.2f, 1e-5f);
    EXPECT_TRUE(lantern->burns);
    EXPECT_EQ(arm->LocalRotation(), Rotation(10));
    object->SetPosition({5, 0});
    Frames(1);
    EXPECT_EQ(arm->LocalRotation(), Rotation(60));
}

TEST_F(AnimatorTest, MenusGoOnInAPause) {
    // The state's speed is read from a parameter, here 2.
    Use(R"({"animator": "Clock", "parameters": {"Pace": 2.0}, "states": {"Idle": {"speed": "Pace"}}})");
    Time::SetScale(0);
    Frames(1);
    float before = animator->StateTime();
    Frames(2);
    EXPECT_EQ(animator->StateTime(), before);
    animator->unscaledTime = true;
    animator->speed = 0.5f;
    // 2 frames of 0.1, times 2 from the parameter, times 0.5 from the animator, make 0.2. Without
    // unscaledTime the time scale of 0 had held it still.
    Frames(2);
    EXPECT_NEAR(animator->StateTime() - before, 0.2f, 1e-5f);
}

TEST_F(AnimatorTest, NothingIsDrawnWithoutItsPose) {
    Ref<TestLantern> lantern = arm->AddComponent<TestLantern>();
    Use(R"({"animator": "Muzzle", "states": {"Blink": {"parts": {".": {"scale": 3}}}}})");
    object->SetActive(false);
    EXPECT_EQ(object->LocalScale().x, 1);
    // The arm leaves the guard so that its lantern goes on running while the guard is off;
    // otherwise nobody would be there to wake it.
    arm->SetParent(nullptr);
    lantern->react = [&](const std::string&) {
        // Called from LateUpdate, so late in the frame that the regular turn of the animators may
        // be over. The scale must still be 3 by the end of that frame, or the object would be
        // drawn once at its own size.
        object->SetActive(true);
        EXPECT_EQ(object->LocalScale().x, 1); // as drawn, for those who start with it
    };
    Frames(1);
    EXPECT_EQ(object->LocalScale().x, 3);
}

TEST(AnimatorContent, SaysWhatIsWrong) {
    // Each document has a single mistake and must give a single message, so one fault may not drag
    // others along. The first rows have no "start" and are not blamed for it, as one state needs
    // none; the third has two states and does.
    const std::pair<const char*, const char*> kCases[] = {
        {R"({"states": {"A": {"next": "B"}}})", "states/A/next: there is no state 'B'"},
        {R"({"states": {"A": {"next": "A when Go"}}})", "states/A/next: there is no parameter 'Go'"},
        {R"({"states": {"A": {}, "B": null}})", "start: say which state is the first"},
        {R"({"states": {"A": {"lenght": 2}}})", "'lenght' means nothing here"},
        {R"({"states": {"A": {"length": 0}}})", "must be above 0"},
        {R"({"states": {"A": {"keys": "run"}}})", "there is no pose 'run'"},
        {R"({"states": {"A": {"parts": {"arm": {"turn": {"2": 1}}}}}})", "parts/arm/turn: '2' is no part"},
        {R"({"states": {"A": {"parts": {"arm": {"TestLantern.size": 1}}}}})", "TestLantern has no 'size'"},
        {R"({"states": {"A": {"events": {"0": {"call": "TestLantern.Sing"}}}}})", "TestLantern has no 'Sing'"},
    };
    // The description of the classes lets the check tell which fields and operations a component
    // has.
    Json classes = Json::parse(ClassInfo::DescribeAll());
    for (auto [document, expected] : kCases) {
        Texts faults = animator_content::Faults(Json::parse(document), classes);
        ASSERT_EQ(faults.size(), 1u) << document;
        EXPECT_NE(faults[0].find(expected), std::string::npos) << faults[0];
    }
    // An empty document is reported as a fault as well, without throwing.
    EXPECT_EQ(animator_content::Faults(Json(), classes).size(), 1u);
}

TEST(AnimatorContent, OneAnimatorExtendsAnother) {
    Json base = Json::parse(R"({"animator": "Base", "parameters": {"Go": "trigger"}, "start": "A",
                                "states": {"A": {"length": 2, "tag": "x"}, "B": {}}})");
    // States are merged field by field: A gets its new length and keeps the tag. A null removes B,
    // which the base has, but stays as it is for C, which the base lacks.
    Json own =
        Json::parse(R"({"animator": "Own", "extends": "Base", "states": {"A": {"length": 3}, "B": null, "C": null}})");
    Json whole =
        animator_content::Complete(own, [&](const std::string& name) { return name == "Base" ? &base : nullptr; });
    EXPECT_EQ(whole, Json::parse(R"({"animator": "Own", "parameters": {"Go": "trigger"}, "start": "A",
                                     "states": {"A": {"length": 3, "tag": "x"}, "C": null}})"));
    // A base that can't be found throws, and so does a document that extends itself, which would
    // otherwise go round in circles.
    EXPECT_THROW(animator_content::Complete(own, [](const std::string&) { return nullptr; }), GameError);
    EXPECT_THROW(animator_content::Complete(own, [&](const std::string&) { return &own; }), GameError);
}
}
