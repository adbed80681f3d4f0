/*
 * Runs scenes and templates through an engine without a window and checks in which order their
 * components wake, start and go. The fixture writes a small bundle to a temporary file and opens
 * it; scenes then load from it by name or number, and time passes only through Engine::Frame.
 * Components append what happens to them to one shared list, and Take hands that list over and
 * empties it, so an expectation covers the steps since the previous Take. The last tests read
 * records without a scene.
 */
#include "engine/data/bundle.h"
#include "engine/engine.h"
#include "engine/log.h"
#include "engine/scenes/scene.h"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

#include <filesystem>
#include <unistd.h>

namespace {
std::vector<std::string> steps;

class Greeter {
public:
    virtual ~Greeter() = default;
    virtual std::string Greet() const = 0;
};

// The greeter is not among the FIELDS, so a written record leaves it out, yet Instantiate still
// carries it over to a copy.
class Dweller : public Component, public Greeter {
public:
    std::string sound = "hum";
    Ref<Dweller> friendOfIt;
    Ref<Greeter> greeter;
    std::vector<int> numbers;
    FIELDS(sound, friendOfIt, numbers)
    AUTHORED(greeter)

    std::string Greet() const override { return sound; }
    void Created() override { Note("created"); }
    void Enabled() override { Note("enabled"); }
    void Start() override { Note("start"); }
    void Disabled() override { Note("disabled"); }
    void Note(const char* step) const { steps.push_back(Name() + " " + step); }
};
COMPONENT(Dweller)

// Puts its scene to sleep before anybody else in it starts.
class Activator : public Dweller {
public:
    void Start() override {
        Dweller::Start();
        Object().GetScene().SetRootsActive(false);
    }
};
COMPONENT(Activator, Order{order::kSceneActivator})

// Leaves something behind whenever it goes.
class Splitter : public Component {
public:
    // What is left behind carries a Splitter too, so it leaves something in its turn. Clearing a
    // scene must cope with objects that appear while it is being cleared.
    void Disabled() override { Leave("shell"); }
    void Destroyed() override { Leave("spark"); }
    static void Leave(const char* what) { SceneObject::Make(what)->AddComponent<Splitter>(); }
};
COMPONENT(Splitter)

class ScenesTest : public testing::Test {
protected:
    const std::string path = std::filesystem::temp_directory_path() / ("torvex_scenes" + std::to_string(getpid()));

    void SetUp() override {
        Engine::Start({.window = false, .seed = 1});
        BundleWriter bundle;
        auto object = [](const char* name, const char* component, Json fields = Json::object()) {
            // The extra braces make a list with one object in it; without them the two pairs would
            // become a single object.
            return Json{{"name", name}, {"components", {{{"class", component}, {"fields", fields}}}}};
        };
        // The order gives the scenes their numbers, counted from 0: Load(1) means the Cave.
        bundle.Add("list", "scenes", Json{"Hall", "Cave"});
        bundle.Add("scene", "Hall", Json{{"objects", {object("lamp", "Dweller")}}});
        bundle.Add("scene", "Cave", Json{{"objects", {object("bat", "Dweller"), object("switch", "Activator")}}});
        // A number where the name should be text makes this scene fail while it is read.
        bundle.Add("scene", "Broken", Json{{"objects", {{{"name", 5}}}}});
        bundle.Add("template", "Egg",
                   Json{{"objects", {object("Egg", "Dweller", {{"friendOfIt", {{"template", "Hen"}}}})}}});
        bundle.Add("template", "Hen",
                   Json{{"objects", {object("Hen", "Dweller", {{"friendOfIt", {{"template", "Egg"}}}})}}});
        bundle.Save(path);
        ASSERT_TRUE(Bundles::Open(path));
        // The list outlives a test, so steps noted before this one must go.
        steps.clear();
    }
    void TearDown() override {
        Engine::Stop();
        std::filesystem::remove(path);
    }
    static std::vector<std::string> Take() { return std::exchange(steps, {}); }
};
using Steps = std::vector<std::string>;

TEST_F(ScenesTest, ABackgroundLoadWaitsForPermissionAndSleepsBeforeAnybodyStarts) {
    Scenes::Add("Hall");
    Take();
    auto load = Scenes::AddInBackground("Cave");
    load->allowActivation = false;
    load->placing = [](Scene& scene) { steps.push_back("placing " + scene.name); };
    load->loaded = [](Scene& scene) { steps.push_back("loaded " + scene.name); };
    Engine::Frame(0.02f);
    Engine::Frame(0.02f);
    // The lamp was created and enabled before the last Take, and the first frame starts it.
    // Nothing of the Cave appears, because the load halts at 0.9 until it is allowed to go on.
    EXPECT_EQ(Take(), (Steps{"lamp start"}));
    EXPECT_EQ(load->progress, 0.9f);
    EXPECT_FALSE(load->isDone);
    load->allowActivation = true;
    Engine::Frame(0.02f);
    // The bat is listed first in the scene, but the Order of the switch puts it ahead. Its Start
    // turns the roots off, so there is no "bat start" here.
    EXPECT_EQ(Take(), (Steps{"placing Cave", "switch created", "switch enabled", "bat created", "bat enabled",
                             "loaded Cave", "switch start", "bat disabled", "switch disabled"}));
    EXPECT_EQ(load->progress, 1);
    EXPECT_EQ(Scenes::Active().name, "Hall");
    load->scene->SetRootsActive(true);
    Engine::Frame(0.02f);
    // The switch has started before and does not start twice; for the bat this is the first
    // chance.
    EXPECT_EQ(Take(), (Steps{"bat enabled", "switch enabled", "bat start"}));
}

TEST_F(ScenesTest, AReplacingLoadWaitsForTheFramesEndAndCancelsWhatIsNotPlaced) {
    Ref<Scene> hall = Scenes::Add("Hall");
    Ref<SceneObject> kept = SceneObject::Make("kept");
    KeepAcrossScenes(kept);
    auto load = Scenes::AddInBackground("Hall");
    load->allowActivation = false;
    Engine::Frame(0.02f);
    // Load only asks for the change: the hall lives on until the next frame is over.
    Scenes::Load(1);
    EXPECT_TRUE(hall);
    Engine::Frame(0.02f);
    EXPECT_FALSE(hall);
    EXPECT_TRUE(kept);
    EXPECT_TRUE(load->isDone && load->failed);
    // Permission that comes after the cancelling must not bring a second Hall in.
    load->allowActivation = true;
    Engine::Frame(0.02f);
    EXPECT_EQ(Scenes::Active().name, "Cave");
    EXPECT_EQ(Scenes::Find("Hall"), nullptr);
}

TEST_F(ScenesTest, ALoadThatFailsSaysSoAndLeavesNothing) {
    Scenes::Add("Hall");
    EXPECT_THROW(Scenes::Load("Nowhere"), GameError);
    EXPECT_THROW(Scenes::Add("Broken"), std::exception);
    for (const char* name : {"Nowhere", "Broken"}) {
        // In the background a failure does not throw; it shows in the flags and calls whenFailed
        // during the frame.
        auto load = Scenes::AddInBackground(name);
        bool wasTold = false;
        load->whenFailed = [&] { wasTold = true; };
        Engine::Frame(0.02f);
        EXPECT_TRUE(load->isDone && load->failed && wasTold) << name;
    }
    EXPECT_EQ(Scenes::Loaded().size(), 2u); // the hall and what is kept
}

TEST_F(ScenesTest, WhatALeavingSceneStillMakesGoesWithIt) {
    Scenes::Add("Hall");
    for (int i = 0; i < 3; ++i) SceneObject::Make("splitter")->AddComponent<Splitter>();
    Scenes::Load("Cave");
    Engine::Frame(0.02f);
    Engine::Frame(0.02f);
    EXPECT_TRUE(FindAll<Splitter>(Inactive::Include).empty());
    EXPECT_EQ(Scenes::Active().Roots().size(), 2u);
}

TEST_F(ScenesTest, TemplatesReferToEachOtherAndPassOnWhatIsWrittenToThem) {
    Ref<Dweller> egg = Templates::Find("Egg")->GetComponent<Dweller>();
    EXPECT_EQ(egg->friendOfIt->friendOfIt, egg);
    EXPECT_TRUE(egg->Object().IsActive());
    egg->sound = "crack";
    // This reference points into the object that is copied, so the copy gets one to itself. The
    // friend lies outside, so both keep the same Hen.
    egg->greeter = Ref<Greeter>(egg);
    egg->numbers = {1};
    EXPECT_EQ(Take(), Steps{});

    Ref<Dweller> copy = Instantiate(egg);
    EXPECT_EQ(Take(), (Steps{"Egg(Clone) created", "Egg(Clone) enabled"}));
    EXPECT_EQ(copy->friendOfIt, egg->friendOfIt);
    EXPECT_EQ(copy->greeter, copy);
    copy->sound = "peep";
    EXPECT_EQ(copy->greeter->Greet(), "peep");
    // The copy alone counts as living; the two templates make it three.
    EXPECT_EQ(FindAll<Dweller>().size(), 1u);
    EXPECT_EQ(FindAll<Dweller>(Inactive::IncludeWithTemplates).size(), 3u);

    // A living object that becomes part of a template stops running, and runs again when it leaves.
    copy->Object().SetParent(egg->Object());
    copy->Object().SetParent(nullptr);
    EXPECT_EQ(Take(), (Steps{"Egg(Clone) disabled"}));
    EXPECT_EQ(Templates::Find("Nothing"), nullptr);
}

TEST_F(ScenesTest, ARecordIsReadIntoAComponentWithoutAnObject) {
    std::unique_ptr<Component> made = ClassInfo::Find("Dweller")->make();
    auto& dweller = static_cast<Dweller&>(*made);
    // The record read next has no "numbers", so these must survive it and turn up in the written
    // text.
    FromJson(dweller.numbers, std::string_view("[3,4]"));
    dweller.Class().Fields().Read(&dweller, Json::parse(R"({"sound":"a;b","unknown":1,"greeter":2})"), nullptr);
    EXPECT_EQ(dweller.sound, "a;b");
    std::string json;
    dweller.Class().Fields().Write(&dweller, json);
    // The semicolon is written as an escape and reads back as the same character. A reference to
    // nothing becomes instanceID 0.
    EXPECT_EQ(json, R"({"sound":"a\u003bb","friendOfIt":{"instanceID":0},"numbers":[3,4]})");
    EXPECT_THROW(dweller.Object(), GameError);
    EXPECT_EQ(Take(), Steps{});
}

// A host could have ended his friends' games with it.
TEST_F(ScenesTest, ARecordThatNestsWithoutEndIsRefused) {
    // The brackets balance, so the text is whole JSON. A reader that calls itself for every level
    // would use up the stack before it could throw.
    const std::string deep = std::string(200'000, '[') + std::string(200'000, ']');
    std::vector<int> numbers;
    EXPECT_THROW(FromJson(numbers, std::string_view(deep)), GameError);
}
}
