#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "engine/engine.h"
#include "engine/objects/binding.h"
#include "engine/scenes/scene.h"
#include "objects.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace fs = std::filesystem;

ENUM(Grip, Left, Right)

class Part : public Component {
public:
    int count = 0;
    float speed = 1;
    bool hot = false;
    std::string label;
    Grip grip = Grip::Left;
    Vec2 at;
    Color color;
    std::vector<int> numbers;
    std::array<int, 3> three{};
    Ref<Part> next;
    Ref<SceneObject> thing;
    std::vector<Binding> whenDone;
    FIELDS(count, speed, hot, label, grip, at, color, numbers, three, next, thing, whenDone)

    void Go() {}
    void Say(const std::string& text) { label = text; }
    OPERATIONS(Go, Say)
};
COMPONENT(Part)

class SpecialPart : public Part {};
COMPONENT(SpecialPart)

namespace {
class ContentTest : public testing::Test {
protected:
    const fs::path folder = fs::temp_directory_path() / Join("torvex_content_", getpid());
    Faults faults;

    void SetUp() override {
        fs::create_directories(folder);
        Engine::Start({.window = false, .seed = 1});
    }
    void TearDown() override {
        Engine::Stop();
        fs::remove_all(folder);
    }
    void Write(const std::string& file, const std::string& text) {
        fs::create_directories((folder / file).parent_path());
        WriteFile(folder / file, text);
    }
    std::vector<Built> Build(const std::string& file) {
        Library library(folder, Json::parse(ClassInfo::DescribeAll()));
        return BuildObjects(library, folder / file, faults);
    }
    // Builds all files and lets the game open them.
    void Open(std::initializer_list<const char*> files) {
        BundleWriter bundle;
        for (const char* file : files)
            for (const Built& built : Build(file)) bundle.Add(built.kind, built.name, built.value);
        for (const std::string& fault : faults.list) ADD_FAILURE() << fault;
        bundle.Save(folder / "test.bundle");
        Bundles::Open(folder / "test.bundle");
    }
};

TEST_F(ContentTest, TemplatesInheritAndKeepTheirReferencesWhereverTheyStand) {
    Write("base.yaml", R"(
template: Lamp
components:
  Part: {label: plain, count: 3, next: /Bulb}
children:
  Bulb:
    at: [0, 2]
    components: {SpecialPart: {thing: ., grip: Right}}
---
template: HotLamp
extends: Lamp
components:
  Part: {label: hot, whenDone: [{call: Part.Say, on: Bulb, with: done}]}
children:
  Bulb: {scale: -2}
)");
    Write("scene.yaml", R"(
scene: Street
objects:
  - HotLamp: {template: HotLamp, at: [5, 0]}
  - HotLamp: {template: HotLamp, at: [9, 0, 1], children: {Bulb: {components: {SpecialPart: {next: /Owner}}}}}
  - Owner: {components: {Part: {next: $Lamp}}}
)");
    Open({"base.yaml", "scene.yaml"});
    Ref<Scene> street = Scenes::Add("Street");
    ASSERT_EQ(street->Roots().size(), 3u);
    Ref<Part> first = street->Roots()[0]->GetComponent<Part>(), second = street->Roots()[1]->GetComponent<Part>();
    EXPECT_EQ(first->label, "hot");
    EXPECT_EQ(first->count, 3);
    EXPECT_EQ(&first->next->Object(), first->Object().Child(0).Get());
    EXPECT_EQ(&second->next->Object(), second->Object().Child(0).Get());
    EXPECT_EQ(second->next->thing, second->Object().Child(0));
    EXPECT_EQ(second->next->grip, Grip::Right);
    EXPECT_EQ(second->next->Object().LocalScale(), Vec3(-2, -2, 1));
    EXPECT_EQ(second->Object().Position(), Vec3(9, 0, 1));
    EXPECT_EQ(second->next->next, street->Root("Owner")->GetComponent<Part>());
    EXPECT_EQ(street->Root("Owner")->GetComponent<Part>()->next->label, "plain");
    first->whenDone.at(0).Call();
    EXPECT_EQ(first->next->label, "done");
}

TEST_F(ContentTest, FaultsTellFileLineAndRemedy) {
    Write("lamp.yaml", "template: Lamp\ncomponents: {Part: {}}\nchildren: {A: {}, B: {children: {A: {}}}}\n");
    const std::pair<const char*, const char*> cases[] = {
        {"Part: {cuont: 3}", "Part has no field 'cuont'. Did you mean 'count'?"},
        {"Prat: {}", "there is no component class 'Prat'. Did you mean 'Part'?"},
        {"Part: {count: 010}", "expected a number such as 10 or 0.5, found '010'. Write it without leading zeros"},
        {"Part: {count: 1.5}", "expected a whole number, found '1.5'"},
        {"Part: {speed: fast}", "expected a number such as 10 or 0.5, found 'fast'"},
        {"Part: {speed: \"2\"}", "expected a number such as 10 or 0.5, found the text \"2\""},
        {"Part: {hot: yes}", "expected true or false, found 'yes'"},
        {"Part: {grip: Rihgt}", "Grip has no member 'Rihgt'. Did you mean 'Right'?"},
        {"Part: {at: [1]}", "expected 2 numbers, found 1"},
        {"Part: {color: red}", "expected a colour such as \"#ff8a1f\", found 'red'"},
        {"Part: {numbers: 3}", "expected a list, found '3'"},
        {"Part: {three: [1, 2]}", "expected a list of 3 entries, found 2"},
        {"Part: {count: 1, count: 2}", "'count' stands here a second time (first in line 4): remove one of them"},
        {"Part: {thing: Nobody}", "there is no object 'Nobody' in this tree"},
        {"Part: {thing: A}",
         "there are 2 objects 'A': write the way from the top, such as /A, or from here, such as ./A"},
        {"Part: {next: /B}", "'/B' has no Part: it has no components"},
        {"Part: {next: $Lmap}", "there is no template 'Lmap'. Did you mean 'Lamp'?"},
        {"Part: {whenDone: [{call: Part.Goo}]}",
         "Part has no operation 'Goo' that content may call. Did you mean 'Go'?"},
        {"Part: {whenDone: [{call: Part.Say}]}", "Part.Say wants a text: add 'with: ...'"},
        {"Part: {whenDone: [{call: Part.Go, with: 3}]}", "Part.Go takes no argument: remove 'with'"},
    };
    for (const auto& [line, message] : cases) {
        faults.list.clear();
        Write("bad.yaml", Join("template: Bad\nextends: Lamp\ncomponents:\n  ", line, "\n"));
        Build("bad.yaml");
        ASSERT_EQ(faults.list.size(), 1u) << line;
        EXPECT_EQ(faults.list[0], Join(folder.string(), "/bad.yaml:4: ", message));
    }
}
}
