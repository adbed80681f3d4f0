/*
 * Compiles the examples of the README as real components and plays them in an engine without a
 * window. ReadmeTest looks for the text of the README in this very source, ignoring blanks but not
 * comments, so even a remark added inside an example makes it fail until the README has it too.
 * The other tests share a fixture that starts and stops the engine around them; they build a few
 * objects, let frames pass and look at what has become of the scene.
 */
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "enemies/state_machine_component.h"
#include "engine/animation/animator.h"
#include "engine/animation/controller.h"
#include "engine/data/files.h"
#include "engine/engine.h"
#include "engine/input/input.h"
#include "engine/log.h"
#include "engine/physics/collider.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"

#include <SDL.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

// The examples in the engine's README. A change here belongs there, too.
namespace {
// The angle follows a sine over the time since the start: with the defaults it is 30 * sin(pi / 2)
// = 30 degrees after 0.5 seconds, a quarter of the period, and -30 after 1.5 seconds.
class Pendulum : public Component {
public:
    float reach = 30; // degrees to each side
    float period = 2; // seconds
    FIELDS(reach, period)

    void Update() override {
        time += Time::Delta();
        Object().SetLocalRotation(Rotation(reach * std::sin(time / period * 2 * kPi)));
    }

private:
    float time = 0;
};
COMPONENT(Pendulum)

class Fuse : public Component {
public:
    Ref<SceneObject> bang; // a template
    float length = 1.5f;   // seconds
    FIELDS(bang, length)

    void Start() override { StartRoutine(Burn(length)); }

    Routine Burn(float seconds) {
        co_await Seconds(seconds);
        Instantiate(bang, Position());
        co_await NextFrame(); // the bang covers what disappears
        Destroy(Object());
    }
};
COMPONENT(Fuse)

class Gate : public StateMachineComponent {
public:
    Ref<Animator> animator;
    FIELDS(animator)
    NEEDS("animator states: Open", "animator parameters: Open")

    void Start() override {
        Add<StateClosed>(*this); // it begins with the first one
        Add<StateOpening>(*this);
        Add<StateStanding>(*this);
        StateMachineComponent::Start();
    }
    void TriggerEntered(const Ref<Collider>&) override {
        if (CurrentState() == GetStates()[0]) Shift<StateOpening>();
    }

private:
    struct StateClosed : StateOf<Gate> {
        using StateOf::StateOf;
        void OnEnter(State*) override { machine.animator->SetBool("Open", false); }
    };
    struct StateOpening : StateOf<Gate> {
        using StateOf::StateOf;
        void OnEnter(State*) override { machine.animator->SetBool("Open", true); }
        void Update() override {
            if (machine.animator->HasPassed("Open")) Shift<StateStanding>();
        }
    };
    struct StateStanding : StateOf<Gate> {
        using StateOf::StateOf;
        void Update() override {
            if (After(3)) Shift<StateClosed>();
        }
    };
};
COMPONENT(Gate)

class Anvil : public Component {
public:
    Ref<SceneObject> sparks; // a template with a PrefabInfo
    FIELDS(sparks)

    void Start() override { Effects::Prepare(sparks, 5); }
    void TriggerEntered(const Ref<Collider>& hammer) override { Effects::Show(sparks, hammer->Position()); }
};
COMPONENT(Anvil)

class RestPanel : public Component {
public:
    Ref<Button> goOn;
    FIELDS(goOn)
    OPERATIONS(Close)

    void Enabled() override {
        Time::SetScale(0);
        goOn->Select();
    }
    void Disabled() override { Time::SetScale(1); }
    void Close() { Object().SetActive(false); }
};
COMPONENT(RestPanel)

std::string WithoutBlanks(std::string text) {
    // Passing a negative char to isspace is undefined, and bytes of UTF-8 beyond ASCII are
    // negative where char is signed.
    std::erase_if(text, [](char c) { return std::isspace(static_cast<unsigned char>(c)); });
    return text;
}

TEST(ReadmeTest, ShowsTheExamplesAsTheyAreCompiled) {
    char* beside = SDL_GetBasePath();
    std::string top = Join(beside, "../../");
    SDL_free(beside);
    if (!ReadFile(top + "check")) top += "../"; // build/sanitize lies one folder deeper
    std::string readme = ReadFile(top + "src/engine/README.md").value();
    std::string compiled = WithoutBlanks(ReadFile(top + "tests/engine/readme_examples_test.cpp").value());
    int examples = 0;
    for (size_t at = 0; (at = readme.find("```cpp", at)) != std::string::npos; ++examples) {
        // 6 is the length of the opening fence. The search goes on 3 characters behind the closing
        // one, so that a closing fence is not taken for the start of the next example.
        size_t from = at + 6;
        at = readme.find("```", from);
        std::string example = readme.substr(from, at - from);
        EXPECT_NE(compiled.find(WithoutBlanks(example)), std::string::npos) << example;
        at += 3;
    }
    // Without the count the test would also pass if the loop found no example.
    EXPECT_EQ(examples, 5);
}

class ReadmeExamplesTest : public testing::Test {
protected:
    void SetUp() override { Engine::Start({.window = false, .seed = 1}); }
    void TearDown() override { Engine::Stop(); }

    template <class T> static Ref<T> Make(const Ref<SceneObject>& parent = {}) {
        return SceneObject::Make(std::string(TypeName<T>()), parent)->AddComponent<T>();
    }
    // Copies made from the kept template carry its name with "(Clone)" behind it, which is how the
    // tests find them.
    static Ref<SceneObject> MakeTemplate(const char* name) {
        Ref<SceneObject> object = SceneObject::Make(name);
        object->AddComponent<PrefabInfo>()->projectUniquePrefabID = 1;
        return Templates::Keep(object);
    }
    // Within the fixture this hides the Seconds that a routine awaits. It plays frames of 0.05
    // seconds until their sum reaches the wanted time, about 20 for one second.
    static void Seconds(float seconds) {
        for (float passed = 0; passed < seconds; passed += 0.05f) Engine::Frame(0.05f);
    }
};

// The fuse reads its template when it has burnt down, not when it starts. At 0.5 seconds it still
// burns; 1.8 seconds cover its 1.5 and the extra frame after which it destroys its own object, and
// the Ref to it turns false.
TEST_F(ReadmeExamplesTest, APendulumSwingsAndAFuseBurnsDown) {
    Ref<Pendulum> pendulum = Make<Pendulum>();
    Ref<Fuse> fuse = Make<Fuse>();
    fuse->bang = MakeTemplate("Bang");
    Seconds(0.5f);
    EXPECT_NEAR(pendulum->Object().LocalRotation().Degrees(), 30, 0.1f);
    EXPECT_FALSE(FindObject("Bang(Clone)"));
    Seconds(1.3f);
    EXPECT_TRUE(FindObject("Bang(Clone)"));
    EXPECT_FALSE(fuse);
}

TEST_F(ReadmeExamplesTest, AGateOpensAndCloses) {
    Ref<Gate> gate = Make<Gate>();
    gate->animator = Make<Animator>(gate->Object());
    gate->animator->controller = AnimatorController::Add(Json::parse(R"({"animator": "Gate",
        "parameters": {"Open": false}, "start": "Closed", "states": {
        "Closed": {"next": ["Open when Open"]}, "Open": {"length": 0.5, "next": ["Closed when not Open"]}}})"));
    Seconds(0.2f);
    EXPECT_TRUE(gate->animator->IsIn("Closed"));
    gate->TriggerEntered({});
    Seconds(1);
    EXPECT_TRUE(gate->animator->IsIn("Open"));
    Seconds(3);
    EXPECT_TRUE(gate->animator->IsIn("Closed"));
}

// The template must be set before the first frame, in which Start prepares five copies. Showing
// one takes it from these, so there are still five afterwards, the inactive ones included.
TEST_F(ReadmeExamplesTest, AnAnvilSparksWithoutMakingAnythingNew) {
    Make<ObjectPool>();
    Ref<Anvil> anvil = Make<Anvil>();
    anvil->sparks = MakeTemplate("Sparks");
    Engine::Frame(0.02f);
    Ref<BoxCollider> hammer = Make<BoxCollider>();
    hammer->SetPosition({4, 0});
    anvil->TriggerEntered(hammer);
    Ref<SceneObject> sparks = FindObject("Sparks(Clone)");
    ASSERT_TRUE(sparks);
    EXPECT_EQ(sparks->Position().x, 4);
    EXPECT_EQ(FindAll<PrefabInfo>(Inactive::Include).size(), 5u);
}

// The window stays inactive while it is built, because Enabled selects the button and needs goOn
// by then. The click calls Close by its name; that deactivates the window, and Disabled sets the
// time going again.
TEST_F(ReadmeExamplesTest, AWindowStopsTheGameUntilItsButtonIsClicked) {
    Make<EventSystem>();
    Ref<SceneObject> window = SceneObject::Make("Window");
    window->SetActive(false);
    Ref<RestPanel> panel = window->AddComponent<RestPanel>();
    panel->goOn = Make<Button>(window);
    panel->goOn->whenClicked = {{Ref<Component>(panel), "Close", {}}};
    window->SetActive(true);
    EXPECT_TRUE(EventSystem::Current()->Selected() == &panel->goOn->Object());
    Engine::Frame(0.02f);
    EXPECT_EQ(Time::Delta(), 0);
    panel->goOn->Click();
    Engine::Frame(0.02f);
    EXPECT_GT(Time::Delta(), 0);
}
}
