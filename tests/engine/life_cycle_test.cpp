/*
 * Checks when components get their steps, from creation to destruction, and what happens when a
 * step changes the scene around it. Recorder writes each step into one shared list and can then
 * run a reaction; a test switches objects on or off, runs frames, and compares the list with the
 * order it expects. Other tests cover routines, timers, copies, searches, transforms and memory.
 * The last one lets many Rascals do random things to each other while they watch their own steps.
 */
#include "allocations.h"
#include "engine/engine.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"

#include <gtest/gtest.h>

namespace {
std::vector<std::string> steps;

class Recorder : public Component {
public:
    std::string label = "a";
    Ref<Recorder> other;
    std::vector<int> numbers;
    // Runs inside the step itself, so a test can switch, move or destroy objects in the middle of
    // a pass.
    std::function<void(const std::string&)> react;
    FIELDS(label, other, numbers)

    void Created() override { Note("created"); }
    void Enabled() override { Note("enabled"); }
    void Start() override { Note("start"); }
    void Update() override { Note("update"); }
    void LateUpdate() override { Note("late"); }
    void Disabled() override { Note("disabled"); }
    void Destroyed() override { Note("destroyed"); }

    // The step is listed before the reaction runs, so whatever the reaction sets off at once
    // stands after it.
    void Note(const std::string& step) {
        steps.push_back(label + " " + step);
        if (react) react(step);
    }
    // Writes before it waits, and the first stretch runs within StartRoutine. Count(2) thus lists
    // "waits 0" at once, "waits 1" a frame later and "done" after another.
    Routine Count(int frames) {
        for (int i = 0; i < frames; ++i) {
            steps.push_back(Join(label, " waits ", i));
            co_await NextFrame();
        }
        steps.push_back(label + " done");
    }
};
COMPONENT(Recorder)

class EarlyRecorder : public Recorder {
public:
    int extra = 7;
    FIELDS(extra)
};
// The negative number puts it ahead of a plain Recorder, even one on its parent.
COMPONENT(EarlyRecorder, Order{-5})

class Flicker : public Component {
public:
    int frames = 0;
    void Update() override { ++frames; }
};
COMPONENT(Flicker)

class LateFlicker : public Flicker {};
COMPONENT(LateFlicker, Order{5})

// In any of its steps it may do anything to anybody, and watches whether its own steps come as promised.
class Rascal : public Component {
public:
    static constexpr size_t kMost = 80;
    // The references may have gone empty; Somebody clears those out before it draws.
    static inline std::vector<Ref<Rascal>> all;
    static inline std::vector<std::string> faults;
    static inline int deeds = 0;

    void Created() override { Step("Created", !created && !on, created, true); }
    void Enabled() override { Step("Enabled", created && !on && Object().IsActive(), on, true); }
    void Start() override { Step("Start", on && !started, started, true); }
    void FixedUpdate() override { Step("FixedUpdate", on && started, started, true); }
    void Update() override { Step("Update", on && started, started, true); }
    void LateUpdate() override { Step("LateUpdate", on && started, started, true); }
    void Disabled() override { Step("Disabled", on, on, false); }
    void Destroyed() override { Step("Destroyed", created && !on, gone, true); }
    // Has no end of its own, so it must be ended from outside. The reference to itself turns empty
    // with the component, which shows up a routine that is resumed after its writer has gone.
    Routine Loiter() {
        Ref<Rascal> self = *this;
        while (true) {
            if (!self) faults.push_back("a routine without its writer");
            co_await (Random(0, 2) ? NextFrame() : EndOfFrame());
        }
    }

    static Ref<SceneObject> Somebody() {
        std::erase_if(all, [](const Ref<Rascal>& each) { return !each; });
        return all.empty() ? Ref<SceneObject>() : Ref<SceneObject>(all[size_t(Random(0, int(all.size())))]->Object());
    }

private:
    // What has happened so far. Being switched off does not clear started, so a second Start
    // counts as a fault.
    bool created = false, on = false, started = false, gone = false;

    // Checks the promise against the marks as they were, and notes these in the fault. The mark is
    // set before Act, because the deed may call further steps of this same component. Act comes
    // last, as it may destroy the component. About one step in twelve acts.
    void Step(const char* step, bool isRight, bool& mark, bool now) {
        if (!isRight || gone) faults.push_back(Join(step, created, on, started, gone));
        mark = now;
        if (Random(0, 12) == 0) Act();
    }
    void Act() {
        ++deeds;
        Ref<SceneObject> other = Somebody(), third = Somebody();
        if (!other) return;
        switch (Random(0, 10)) {
        case 0: return Destroy(other);
        case 1: return DestroyNow(other);
        case 2: return DestroyComponent(other->GetComponent<Rascal>(), Random(0.f, 0.1f));
        case 3:
        case 4: return other->SetActive(!other->IsActiveSelf());
        case 5:
            if (Ref<Rascal> rascal = other->GetComponent<Rascal>()) rascal->SetEnabled(!rascal->IsEnabled());
            return;
        // An object must not hang below itself, so if the third is the same one or lies beneath
        // it, it goes to the top instead.
        case 6: return other->SetParent(third == other || third->IsBelow(*other) ? Ref<SceneObject>() : third);
        case 7: {
            Ref<Rascal> rascal = other->GetComponent<Rascal>();
            // Run by this Rascal but written by another, so either can go first while the routine
            // is under way.
            if (rascal) StartRoutine(rascal->Loiter());
            return;
        }
        default:
            // A copy brings the children along, so the number can rise above kMost; it just stops
            // further copying.
            if (all.size() < kMost)
                for (const Ref<Rascal>& each : Instantiate(other)->GetComponentsInChildren<Rascal>(kInactiveToo))
                    all.push_back(each);
        }
    }
};
COMPONENT(Rascal)

class LifeCycleTest : public testing::Test {
protected:
    void SetUp() override { Engine::Start({.window = false, .seed = 1}); }
    void TearDown() override {
        Engine::Stop();
        // Cleared after the stop, which may itself still note steps.
        steps.clear();
    }
    static Ref<Recorder> Make(const char* label, const Ref<SceneObject>& parent = {}) {
        Ref<SceneObject> object = SceneObject::Make(label, parent);
        // Switched off before the component is added, so that no step comes until the test asks
        // for it, and the label is set by then.
        object->SetActive(false);
        Ref<Recorder> recorder = object->AddComponent<Recorder>();
        recorder->label = label;
        return recorder;
    }
    static std::vector<std::string> Take() { return std::exchange(steps, {}); }
};
using Steps = std::vector<std::string>;

TEST_F(LifeCycleTest, StepsComeInOrderAndStartsWaitForTheFrame) {
    Ref<Recorder> a = Make("a");
    EXPECT_EQ(Take(), Steps{});
    a->Object().SetActive(true);
    EXPECT_EQ(Take(), (Steps{"a created", "a enabled"}));
    Engine::Frame(0.02f);
    EXPECT_EQ(Take(), (Steps{"a start", "a update", "a late"}));
    a->SetEnabled(false);
    a->SetEnabled(false);
    Engine::Frame(0.02f);
    a->SetEnabled(true);
    EXPECT_EQ(Take(), (Steps{"a disabled", "a enabled"}));
    // Destroy waits for the end of the frame: the reference still holds, and update and late come
    // once more before the object goes.
    Destroy(a->Object());
    EXPECT_TRUE(a);
    Engine::Frame(0.02f);
    EXPECT_EQ(Take(), (Steps{"a update", "a late", "a disabled", "a destroyed"}));
    EXPECT_EQ(a, nullptr);
    EXPECT_THROW(a->Update(), GameError);
}

TEST_F(LifeCycleTest, WhatIsSwitchedOnDuringAPassJoinsTheNext) {
    Ref<Recorder> a = Make("a"), b = Make("b");
    a->Object().SetActive(true);
    b->Object().SetActive(true);
    Engine::Frame(0.02f);
    b->Object().SetActive(false);
    Take();
    // b is enabled at once, but the pass of updates under way leaves it out, so its first step is
    // the late one. It has started before, so no start is listed.
    a->react = [&](const std::string& step) {
        if (step == "update") b->Object().SetActive(true);
    };
    Engine::Frame(0.02f);
    EXPECT_EQ(Take(), (Steps{"a update", "b enabled", "a late", "b late"}));
}

TEST_F(LifeCycleTest, OrderNumbersComeBeforeSceneOrder) {
    Ref<SceneObject> parent = SceneObject::Make("parent");
    parent->SetActive(false);
    parent->AddComponent<Recorder>()->label = "late";
    // The child comes first in spite of its parent, since order numbers are compared before places
    // in the scene. That holds for created and enabled as well.
    SceneObject::Make("child", parent)->AddComponent<EarlyRecorder>()->label = "early";
    parent->SetActive(true);
    EXPECT_EQ(Take(), (Steps{"early created", "early enabled", "late created", "late enabled"}));
    Engine::Frame(0.02f);
    EXPECT_EQ(Take(), (Steps{"early start", "late start", "early update", "late update", "early late", "late late"}));
}

TEST_F(LifeCycleTest, WhatDisabledSwitchesOnWaitsForTheEndOfThePass) {
    Ref<Recorder> a = Make("a");
    Ref<Recorder> b = Make("b", a->Object()), c = Make("c");
    b->Object().SetActive(true);
    a->Object().SetActive(true);
    Take();
    // Runs while a is being switched off with its child. b still gets its disabled; what was
    // switched on meanwhile, c and the rescued b, waits until that pass is through, and a is
    // destroyed last.
    a->react = [&](const std::string& step) {
        if (step == "disabled") {
            c->Object().SetActive(true);
            b->Object().SetParent(nullptr); // saved from going with its parent
        }
    };
    DestroyNow(a->Object());
    EXPECT_EQ(Take(), (Steps{"a disabled", "b disabled", "c created", "c enabled", "b enabled", "a destroyed"}));
    EXPECT_TRUE(b);
}

TEST_F(LifeCycleTest, CopiesPointIntoThemselvesAndShareNothing) {
    Ref<Recorder> a = Make("a"), outside = Make("x");
    Ref<Recorder> b = Make("b", a->Object());
    a->other = b;
    b->other = outside;
    a->numbers = {1, 2};
    // A reference to something within the copied tree leads to its copy, while one to the outside
    // stays as it was.
    Ref<Recorder> copy = Instantiate(a);
    EXPECT_EQ(copy->Object().name, "a(Clone)");
    EXPECT_EQ(&copy->other->Object(), copy->Object().Child(0).Get());
    EXPECT_EQ(copy->other->other, outside);
    copy->numbers.push_back(3);
    EXPECT_EQ(a->numbers.size(), 2u);
    EXPECT_EQ(ToJson(a->numbers), "[1,2]");
}

TEST_F(LifeCycleTest, RoutinesEndWithTheirObjectOnly) {
    Ref<Recorder> a = Make("a");
    a->Object().SetActive(true);
    Take();
    a->StartRoutine(a->Count(2));
    EXPECT_EQ(Take(), (Steps{"a waits 0"}));
    // Switching off the component does not touch its routine, but switching off the object ends it
    // for good. As the component stays disabled, the last frame lists no updates either.
    a->SetEnabled(false);
    Engine::Frame(0.02f);
    Engine::Frame(0.02f);
    EXPECT_EQ(Take(), (Steps{"a disabled", "a waits 1", "a done"}));
    a->StartRoutine(a->Count(5));
    a->Object().SetActive(false);
    a->Object().SetActive(true);
    Take();
    Engine::Frame(0.02f);
    EXPECT_EQ(Take(), Steps{});
}

TEST_F(LifeCycleTest, ALastingRoutineSleepsWithItsObjectAndThenGoesOn) {
    Ref<Recorder> a = Make("a");
    a->Object().SetActive(true);
    a->SetEnabled(false);
    const RoutineId routine = a->StartLastingRoutine(a->Count(2));
    // The routine now sleeps: four frames pass without a step, and it then goes on with "waits 1".
    // It still counts as running until the object is destroyed.
    a->Object().SetActive(false);
    Take();
    for (int i = 0; i < 4; ++i) Engine::Frame(0.02f);
    EXPECT_EQ(Take(), Steps{});
    a->Object().SetActive(true);
    Engine::Frame(0.02f);
    EXPECT_EQ(Take(), (Steps{"a waits 1"}));
    a->Object().SetActive(false);
    EXPECT_TRUE(Routines::IsRunning(routine));
    DestroyNow(a->Object());
    EXPECT_FALSE(Routines::IsRunning(routine));
}

TEST_F(LifeCycleTest, AnErrorIsLoggedWithItsPlaceAndTheFrameGoesOn) {
    Ref<Recorder> a = Make("a"), b = Make("b");
    a->Object().SetActive(true);
    b->Object().SetActive(true);
    a->react = [&](const std::string& step) {
        // other is empty here, so this throws. The engine logs object, component and step, then
        // carries on with b.
        if (step == "update") a->other->Note("never");
    };
    std::string message;
    ListenToLog([&](LogLevel, const std::string& text) { message = text; });
    Engine::Frame(0.02f);
    StopListeningToLog();
    EXPECT_EQ(message, "a: Recorder in Update: used an empty reference to a Recorder");
    EXPECT_EQ(steps.back(), "b late");
}

TEST_F(LifeCycleTest, AnObjectStaysAsItIsWhenItsPlaceOrSizeIsNoNumber) {
    const Ref<SceneObject> drop = SceneObject::Make("drop");
    // Not a number and infinity: 1 divided by the smallest float exceeds the range of a float. One
    // bad part has the whole vector refused, so the scale keeps its sound parts too.
    for (const float wrong : {std::sqrt(-1.f), 1 / std::numeric_limits<float>::denorm_min()}) {
        drop->SetPosition({wrong, 0});
        drop->SetLocalScale({1, wrong, 1});
        EXPECT_TRUE(drop->Position() == Vec3() && drop->LocalScale() == Vec3(1, 1, 1));
    }
}

TEST_F(LifeCycleTest, MirroredParentsTurnTheirChildrenTheOtherWay) {
    Ref<SceneObject> parent = SceneObject::Make("parent"), arm = SceneObject::Make("arm", parent);
    parent->SetLocalScale({-1, 1, 1});
    arm->SetLocalRotation(Rotation(30));
    // The mirrored parent turns 30 into -30, which is 330. Setting 20 in the world likewise needs
    // -20, or 340, within the parent.
    EXPECT_EQ(arm->WorldRotation(), Rotation(330));
    arm->SetWorldRotation(Rotation(20));
    EXPECT_EQ(arm->LocalRotation(), Rotation(340));
    arm->SetPosition({3, 2});
    EXPECT_EQ(arm->LocalPosition(), Vec3(-3, 2));
    arm->SetParent(nullptr);
    EXPECT_EQ(arm->Position(), Vec3(3, 2));
    EXPECT_EQ(arm->WorldRotation(), Rotation(20));
}

TEST_F(LifeCycleTest, FixedStepsFollowTheCarriedTimeToTheNearestCount) {
    Time::SetFixedDelta(0.02f);
    // 0.019 / 0.02 = 0.95 rounds to one step and leaves a debt of 0.001. The next frame makes it
    // 0.002, and a scale of 0 adds nothing. The hitch then gives (0.35 - 0.002) / 0.02 = 17.4, so
    // 17 steps.
    EXPECT_EQ(Time::BeginFrame(0.019f), 1);
    EXPECT_EQ(Time::BeginFrame(0.019f), 1);
    Time::SetScale(0);
    EXPECT_EQ(Time::BeginFrame(0.1f), 0);
    EXPECT_EQ(Time::Delta(), 0);
    Time::SetScale(1);
    EXPECT_EQ(Time::BeginFrame(9), 17); // a hitch counts as 0.35 s
}

TEST_F(LifeCycleTest, WhatIsDestroyedWhileOthersGoIsNotForgotten) {
    Ref<Recorder> a = Make("a"), b = Make("b"), c = Make("c");
    for (const Ref<Recorder>& each : {a, b, c}) each->Object().SetActive(true);
    // A chain within one frame: the end of a asks for that of component b, whose end asks for
    // object c. Asking twice for a does no harm, and the search already leaves it out.
    a->react = [&](const std::string& step) {
        if (step == "destroyed") DestroyComponent(b);
    };
    b->react = [&](const std::string& step) {
        if (step == "destroyed") Destroy(c->Object());
    };
    Destroy(a->Object());
    Destroy(a->Object());
    EXPECT_EQ(FindAll<Recorder>().size(), 2u);
    Engine::Frame(0.02f);
    EXPECT_FALSE(b);
    EXPECT_FALSE(c);
    EXPECT_TRUE(FindObject("b"));
}

TEST_F(LifeCycleTest, SearchResultsMayBeDestroyedOneByOne) {
    Ref<Recorder> top = Make("top");
    for (int i = 0; i < 5; ++i) Make("child", top->Object())->Object().SetActive(true);
    top->Object().SetActive(true);
    // Destroying the top takes its children along, so later references in the list are empty by
    // the time they are reached.
    for (const Ref<Recorder>& each : FindAll<Recorder>())
        if (each) DestroyNow(each->Object());
    EXPECT_TRUE(FindAll<Recorder>(Inactive::Include).empty());
    Ref<Recorder> late = Make("late");
    Destroy(late->Object(), 0.05f); // counts although it is inactive
    for (int i = 0; i < 2; ++i) Engine::Frame(0.02f);
    EXPECT_TRUE(late);
    Engine::Frame(0.02f);
    EXPECT_FALSE(late);
}

// Whatever a step does to its own object: on and off alternate, and nothing comes after the end.
TEST_F(LifeCycleTest, AnObjectMaySwitchItselfOffInAnyStep) {
    for (const char* moment : {"created", "enabled", "start", "update", "late", "disabled"})
        for (const char* deed : {"off", "off and on", "away", "now away", "below another"}) {
            Ref<Recorder> a = Make("a"), other = Make("off");
            Ref<SceneObject> object = a->Object();
            int on = 0;
            bool isOver = false;
            // did lets the deed happen once; switching off and on would otherwise call the same
            // step again without end. The running count of on must alternate between 0 and 1.
            a->react = [&, did = false](const std::string& step) mutable {
                EXPECT_FALSE(isOver) << moment << ", " << deed;
                on += step == "enabled" ? 1 : step == "disabled" ? -1 : 0;
                EXPECT_TRUE(on == 0 || on == 1) << moment << ", " << deed;
                EXPECT_TRUE(step != "update" || on == 1) << moment << ", " << deed;
                isOver = step == "destroyed";
                if (step != moment || std::exchange(did, true)) return;
                std::string what = deed;
                if (what.starts_with("off")) object->SetActive(false);
                if (what == "off and on") object->SetActive(true);
                if (what == "away") Destroy(object);
                if (what == "now away") DestroyNow(object);
                // The new parent is inactive, so moving below it switches the object off.
                if (what == "below another") object->SetParent(other->Object());
            };
            object->SetActive(true);
            for (int i = 0; i < 3; ++i) Engine::Frame(0.02f);
            for (int i = 0; i < 2 && object; ++i) object->SetActive(false); // once more if it insists
            Engine::Frame(0.02f);
            EXPECT_EQ(on, 0) << moment << ", " << deed;
            // The reaction refers to variables of this round, so the object must be gone before
            // they are.
            if (object) DestroyNow(object);
            Engine::Frame(0.02f);
        }
}

TEST_F(LifeCycleTest, RoutinesEndWithTheirWriterAtOnce) {
    Ref<Recorder> writer = Make("writer"), host = Make("host");
    writer->Object().SetActive(true);
    host->Object().SetActive(true);
    // The host runs it, but its code belongs to the writer and uses the writer's label, so it has
    // to end with either of them.
    RoutineId routine = host->StartRoutine(writer->Count(9));
    RoutineId own = host->StartRoutine(host->Count(9));
    EXPECT_TRUE(Routines::IsRunning(routine));
    DestroyNow(Ref<Component>(writer));
    EXPECT_FALSE(Routines::IsRunning(routine));
    EXPECT_TRUE(Routines::IsRunning(own));
    host->react = [&](const std::string& step) {
        if (step == "update") host->StopRoutine(own);
    };
    Engine::Frame(0.02f);
    EXPECT_FALSE(Routines::IsRunning(own));
}

TEST_F(LifeCycleTest, RepeatedCallsCatchUpWithTheFrame) {
    Ref<Recorder> a = Make("a");
    a->Object().SetActive(true);
    int calls = 0, last = 0;
    a->CallRepeatedly(0, 0.00125f, [&] { ++calls; });
    // The first timer gets 0.02 / 0.00125 = 16 calls in the frame besides the one at once. This
    // one could make 20, but its fifth call switches the object off, which cuts off its catching
    // up and silences both from then on.
    a->CallRepeatedly(0, 0.001f, [&] {
        if (++last == 5) a->Object().SetActive(false);
    });
    Engine::Frame(0.02f);
    EXPECT_EQ(calls, 17); // the first at once
    EXPECT_EQ(last, 5);
    Engine::Frame(0.02f);
    EXPECT_EQ(calls, 17);
}

TEST_F(LifeCycleTest, PassesFollowTheOrderOfTheScene) {
    Ref<Recorder> a = Make("a"), b = Make("b"), c = Make("c");
    for (const Ref<Recorder>& each : {a, b, c}) each->Object().SetActive(true);
    Engine::Frame(0.02f);
    a->Object().SetParent(c->Object());
    // 5 is beyond the last place, so b goes to the end. With a now below c, the order is c, a, b.
    b->Object().SetSiblingIndex(5);
    Take();
    Engine::Frame(0.02f);
    EXPECT_EQ(Take(), (Steps{"c update", "a update", "b update", "c late", "a late", "b late"}));
    EXPECT_EQ(FindAll<Recorder>(), (std::vector<Ref<Recorder>>{c, a, b}));
}

TEST_F(LifeCycleTest, SwitchingOnAndOffAsksForNoMemory) {
    std::vector<Ref<SceneObject>> objects;
    for (int i = 0; i < 100; ++i) {
        objects.push_back(SceneObject::Make("spark"));
        SceneObject::Make("light", objects.back())->AddComponent<Flicker>();
        objects.back()->AddComponent<LateFlicker>();
    }
    auto frame = [&] {
        for (const Ref<SceneObject>& object : objects) object->SetActive(false);
        for (const Ref<SceneObject>& object : objects) object->SetActive(true);
        Engine::Frame(0.02f);
    };
    // These rounds let the lists grow to the size they need. After that, a frame with every object
    // switched must allocate nothing.
    for (int i = 0; i < 3; ++i) frame();
    size_t before = Allocations();
    frame();
    EXPECT_EQ(Allocations(), before);
}

TEST_F(LifeCycleTest, StepsComeAsPromisedWhateverTheyDoToEachOther) {
    for (uint64_t seed = 1; seed <= 200; ++seed) {
        SeedRandom(seed);
        for (int frame = 0; frame < 60; ++frame) {
            // Fills up to 20, since Rascals destroy each other all the time. New ones may land
            // below an existing one.
            while (Rascal::all.size() < Rascal::kMost / 4)
                Rascal::all.push_back(SceneObject::Make("rascal", Rascal::Somebody())->AddComponent<Rascal>());
            // They also switch each other off, so a few are woken in each frame to keep steps
            // coming.
            for (int i = 0; i < 3; ++i)
                if (Ref<SceneObject> object = Rascal::Somebody()) object->SetActive(true);
            Engine::Frame(0.02f);
        }
        // The seed fixes the random deeds, so the number in the message is enough to repeat a
        // failure.
        EXPECT_EQ(std::exchange(Rascal::faults, {}), Steps{}) << "seed " << seed;
        Rascal::all.clear();
        Scenes::Clear();
    }
    // Guards against passing for want of action: without deeds there could hardly be a fault.
    EXPECT_GT(Rascal::deeds, 10000);
}
}
