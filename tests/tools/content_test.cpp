/*
 * Drives the content builder from YAML and SVG text to live objects, and checks both what comes
 * out and which faults are told. The tests write small files into a temporary folder and then call
 * Build, which returns the built documents and adds to the fixture's list of faults, or Open,
 * which also packs them into a bundle that the engine opens, so that templates and scenes can be
 * looked up as in a game. The builder finds documents in the whole folder, so files must be
 * written before either call. The component classes at the top exist for these tests, and content
 * names them like the game's own. One room drawn in text serves several tests, which change a few
 * of its characters before they build it.
 */
#include "checks.h"
#include "common/object_pool.h"
#include "enemies/paths/path_definition.h"
#include "engine/animation/animator.h"
#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "engine/engine.h"
#include "engine/objects/binding.h"
#include "engine/physics/terrain_path.h"
#include "engine/render/sprite_renderer.h"
#include "engine/scenes/room_drawing.h"
#include "engine/scenes/scene.h"
#include "npcs/packages/package_proxy.h"
#include "objects.h"
#include "room_plan.h"
#include "tables.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <nlohmann/json.hpp>

namespace fs = std::filesystem;

ENUM(Grip, Left, Right)

class Part : public Component {
public:
    // The fields differ in kind, from whole number to list of bindings, so that the table of
    // faults further down can provoke a message for a wrong value of each sort.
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
    // Content can set what is listed here, under these names. A misspelt one is answered with the
    // nearest of them, as 'cuont' with 'count'.
    FIELDS(count, speed, hot, label, grip, at, color, numbers, three, next, thing, whenDone)

    void Go() {}
    void Say(const std::string& text) { label = text; }
    // One operation takes no argument and the other wants a text, which gives the tests both
    // mistakes with 'with': leaving it out and writing it where none belongs.
    OPERATIONS(Go, Say)
};
COMPONENT(Part)

class SpecialPart : public Part {};
// Has nothing of its own: it is there so that a derived class can replace its base and can be what
// a Ref<Part> points to.
COMPONENT(SpecialPart)

class Thrower : public Component {
public:
    Ref<Animator> body;
    Ref<SceneObject> thrown;
    bool hides = true;
    // In the needs below, a question mark marks a state that may be missing: no animator here has
    // a Nap, and the unchanged text still builds. "if hides" ties the state Hide to the field
    // hides, so content with hides: false does without it. Needs that begin with body are dropped
    // when that field is left empty.
    FIELDS(body, thrown, hides)
    NEEDS("body states: Idle Nap?", "body states if hides: Hide", "body parameters: Throw", "body events: Release",
          "children: Arm/Hand", "templates: Stone", "fields: thrown")
};
COMPONENT(Thrower)

class StandingThrower : public Thrower {
    // Adds to the needs of the base and loosens one of them: Idle may now be missing and Stand
    // must be there, while the child Arm/Hand is still asked for.
    NEEDS("body states: Idle? Stand")
};
COMPONENT(StandingThrower)

namespace {
class ContentTest : public testing::Test {
protected:
    // The process id keeps test processes that run at the same time out of each other's files.
    const fs::path folder = fs::temp_directory_path() / Join("torvex_content_", getpid());
    // Build adds to this list and doesn't empty it, so a test that builds in a loop clears it
    // before each round.
    Faults faults;
    // Parsed anew for each test, since the fixture is built anew. Tests may therefore change it,
    // as WriteLooks does, without touching the others.
    Json description = Json::parse(ClassInfo::DescribeAll());

    void SetUp() override {
        fs::create_directories(folder);
        Engine::Start({.window = false, .seed = 1});
    }
    void TearDown() override {
        // The engine stops first, because the bundle that Open handed to it lies in the folder
        // that is removed next.
        Engine::Stop();
        fs::remove_all(folder);
    }
    void Write(const std::string& file, const std::string& text) {
        // The file may name subfolders. For a plain name parent_path is empty, and this comes down
        // to the folder itself.
        fs::create_directories((folder / file).parent_path());
        WriteFile(folder / file, text);
    }
    std::vector<Built> Build(const std::string& file) {
        // A new Library for each call, so that it knows what was written since the last one. It
        // covers the whole folder, which is why a bad.yaml can extend a Lamp from lamp.yaml
        // although only bad.yaml is built.
        Library library(folder, description);
        return BuildObjects(library, folder / file, faults);
    }
    // The least that a room needs.
    void WriteLooks() {
        description.at("classes").at("LevelEntrance").erase("needs"); // the game's lights and blockades
        // The numbers are free to choose, but a test below expects one-way platforms on layer 14,
        // as it is written here.
        Write("layers.yaml", "layers: {Default: 0, Foreground: 9, CollisionOneWay: 14}\nsortingLayers: []\n");
        // Gives the letter S its meaning in every drawing, so kRoom needs no entry for it under
        // marks.
        Write("room_letters.yaml", "S: {name: SpawnPoint_01}");
        // The looks Plain and Rich each need their walls. RichLamp is what a Lamp turns into in a
        // room with the look Rich, and the two labels let a test tell which one it got.
        Write("looks.yaml", "template: PlainWalls\n---\ntemplate: RichWalls\n---\n"
                            "template: Lamp\ncomponents: {Part: {label: lamp}}\n---\n"
                            "template: RichLamp\ncomponents: {Part: {label: chandelier}}\n---\n"
                            "template: Spot\ncomponents: {PackageProxy: {}}\n");
    }
    // Builds all files and lets the game open them.
    void Open(std::initializer_list<const char*> files) {
        BundleWriter bundle;
        for (const char* file : files)
            for (const Built& built : Build(file)) bundle.Add(built.kind, built.name, built.value);
        // ADD_FAILURE doesn't end the test, so all faults are shown at once, and the bundle is
        // still written and opened.
        for (const std::string& fault : faults.list) ADD_FAILURE() << fault;
        bundle.Save(folder / "test.bundle");
        Bundles::Open(folder / "test.bundle");
    }
};

// The heir's SpecialPart takes the place of the inherited Part: it keeps the label it doesn't
// mention, overrides the count from 3 to 4, and the Bulb's next, which pointed to the Part on the
// top object, must now point to it.
TEST_F(ContentTest, AClassReplacesItsBaseWithItsFieldsAndWhatReferredToIt) {
    Write("base.yaml", R"(
template: Lamp
components: {Part: {label: plain, count: 3}}
children: {Bulb: {components: {Part: {next: /}}}}
---
template: SpecialLamp
extends: Lamp
components: {SpecialPart: {replaces: Part, count: 4}}
)");
    Open({"base.yaml"});
    const Ref<SceneObject> lamp = Templates::Find("SpecialLamp");
    // Two would mean that the Part still stands beside the class that replaces it.
    ASSERT_EQ(lamp->GetComponents<Part>().size(), 1u);
    const Ref<Part> part = lamp->GetComponent<SpecialPart>();
    ASSERT_TRUE(part);
    EXPECT_EQ(part->label, "plain");
    EXPECT_EQ(part->count, 4);
    EXPECT_EQ(lamp->Child(0)->GetComponent<Part>()->next, part);
}

// Starts from content that meets all needs of Thrower and breaks one thing at a time. Renaming a
// state, parameter, event, child or template must give exactly one fault, and cases with an empty
// message show when a need doesn't apply.
TEST_F(ContentTest, WhatAClassLooksUpMustBeThereOnEveryTemplate) {
    const std::string whole = R"(
animator: Throwing
parameters: {Throw: trigger}
start: Rest
states: {Rest: {events: {1: Release}}, Idle: {}, Hide: {}}
---
template: Stone
---
template: Troll
components: {Thrower: {thrown: Arm, body: Arm}}
children: {Arm: {components: {Animator: {controller: Throwing}}, children: {Hand: {}}}}
)";
    struct Case {
        // Applied in order, each to the first place where the old text stands. That is why one of
        // them is "{Throw:" with its brace: a bare "Throw" would hit the animator's name Throwing
        // first.
        std::vector<std::pair<std::string, std::string>> changes;
        std::string fault; // empty when it builds
    };
    // Some cases need two changes to build again. Hide may be renamed once hides is false, Idle
    // once body is empty, and the Hand once the template is abstract, since an abstract template
    // isn't checked.
    const Case kCases[] = {
        {{}, ""},
        {{{"Idle", "Idel"}}, "'Idle' among the states of the animator Throwing"},
        {{{"{Throw:", "{Trow:"}}, "'Throw' among the parameters"},
        {{{"Release", "Drop"}}, "'Release' among the events"},
        {{{"Hand", "Claw"}}, "a child 'Arm/Hand'"},
        {{{"Stone", "Rock"}}, "the template 'Stone'"},
        {{{"thrown: Arm, ", ""}}, "something in the field thrown"},
        {{{"{controller: Throwing}", "{}"}}, "an Animator with a controller"},
        {{{"Hide", "Duck"}}, "'Hide' among the states"},
        {{{"Hide", "Duck"}, {"body: Arm", "body: Arm, hides: false"}}, ""},
        {{{"Idle", "Idel"}, {"body: Arm", ""}}, ""},
        {{{"Hand", "Claw"}, {"Troll", "Troll\nabstract: true"}}, ""},
        {{{"Thrower", "StandingThrower"}, {"Idle", "Stand"}}, ""},
        {{{"Thrower", "StandingThrower"}, {"Idle", "Stand"}, {"Hand", "Claw"}}, "a child 'Arm/Hand'"},
    };
    for (const auto& [changes, fault] : kCases) {
        std::string text = whole;
        // If the old text is missing, find returns npos and replace throws std::out_of_range, so a
        // case that no longer fits the text above can't pass unnoticed.
        for (const auto& [from, to] : changes) text.replace(text.find(from), from.size(), to);
        Write("troll.yaml", text);
        faults.list.clear();
        Build("troll.yaml");
        // Counts before it compares, so that one mistake which sets off a second fault fails too.
        ASSERT_EQ(faults.list.size(), fault.empty() ? 0u : 1u) << text << testing::PrintToString(faults.list);
        for (const std::string& told : faults.list) EXPECT_NE(told.find(fault), told.npos) << told;
    }
}

// Two copies of an heir stand in one scene, which shows that a reference written inside a template
// leads to the copy's own child, while the scene can still redirect one and a template can be
// meant itself.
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
    // The second lamp reaches into its inherited Bulb and points it to /Owner. Within the template
    // a path such as /Bulb starts at the template's top object, here it starts at the scene. $Lamp
    // means the template and no object of the scene.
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
    // Both lamps have the same name, so a reference looked up by name alone could lead the second
    // one to the first one's Bulb.
    EXPECT_EQ(&first->next->Object(), first->Object().Child(0).Get());
    EXPECT_EQ(&second->next->Object(), second->Object().Child(0).Get());
    EXPECT_EQ(second->next->thing, second->Object().Child(0));
    EXPECT_EQ(second->next->grip, Grip::Right);
    // A single number for the scale goes to x and y and leaves z at 1.
    EXPECT_EQ(second->next->Object().LocalScale(), Vec3(-2, -2, 1));
    EXPECT_EQ(second->Object().Position(), Vec3(9, 0, 1));
    EXPECT_EQ(second->next->next, street->Root("Owner")->GetComponent<Part>());
    // The label is "plain" and not "hot", because $Lamp leads to the base template, which the
    // heir's changes must not reach.
    EXPECT_EQ(street->Root("Owner")->GetComponent<Part>()->next->label, "plain");
    // The binding names Part.Say and the object Bulb, which carries a SpecialPart: an operation of
    // the base can be called on a derived class.
    first->whenDone.at(0).Call();
    EXPECT_EQ(first->next->label, "done");
}

TEST_F(ContentTest, FaultsTellFileLineAndRemedy) {
    // Made for the cases below: the tree has two objects called A, one at the top and one in B,
    // and B has no components.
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
        {"Part: {thing: \"\"}", "expected the name of an object, found an empty text"},
        {"Part: {thing: A}",
         "there are 2 objects 'A': write the way from the top, such as /A, or from here, such as ./A"},
        {"Part: {next: /B}", "'/B' has no Part: it has no components"},
        {"Part: {next: $Lmap}", "there is no template 'Lmap'. Did you mean 'Lamp'?"},
        {"Part: {whenDone: [{call: Part.Goo}]}",
         "Part has no operation 'Goo' that content may call. Did you mean 'Go'?"},
        {"SpecialPart: {replaces: SpecialPart}", "there is no SpecialPart here to replace"},
        {"PrefabInfo: {replaces: Part}", "PrefabInfo is not derived from Part"},
        {"Part: {whenDone: [{call: Part.Say}]}", "Part.Say wants a text: add 'with: ...'"},
        {"Part: {whenDone: [{call: Part.Go, with: 3}]}", "Part.Go takes no argument: remove 'with'"},
    };
    for (const auto& [line, message] : cases) {
        faults.list.clear();
        // Three lines stand before the tested one, hence the 4 in each expected place. Extending
        // Lamp brings in its Part and its children for the cases that refer to them.
        Write("bad.yaml", Join("template: Bad\nextends: Lamp\ncomponents:\n  ", line, "\n"));
        Build("bad.yaml");
        // The count comes first, since faults.list[0] may be read only when there is one.
        ASSERT_EQ(faults.list.size(), 1u) << line;
        EXPECT_EQ(faults.list[0], Join(folder.string(), "/bad.yaml:4: ", message));
    }
}

// An id is worked out from the template's name, or from its former name where the document gives
// one, so that a renamed template keeps the id it had.
TEST_F(ContentTest, AnIdComesFromTheTemplatesNameAndSurvivesARenaming) {
    Write("shots.yaml", R"(
template: Bullet
components: {PrefabInfo: {}}
--- {template: Slug, extends: Bullet, sketch: true}
---
# On one line.
{template: "Pellet", formerly: Shot, extends: Bullet}
---
template: Box
children: {Slug: {template: Slug}, Pellet: {template: Pellet}, Twin: {template: Slug_SKETCH}}
)");
    Open({"shots.yaml"});
    auto idOf = [](const Ref<SceneObject>& object) {
        return object->GetComponent<PrefabInfo>()->projectUniquePrefabID;
    };
    EXPECT_EQ(idOf(Templates::Find("Bullet")), 1441803962); // stored runs rely on the formula
    // Pellet is expected under Shot, its former name. These lines compare with PrefabId itself and
    // would go along with a changed formula; the plain number above is what holds the formula
    // fast.
    const char* names[] = {"Slug", "Shot", "Slug_SKETCH"};
    for (int i = 0; i < 3; ++i) EXPECT_EQ(idOf(Templates::Find("Box")->Child(i)), PrefabId(names[i])) << names[i];
    EXPECT_EQ(idOf(Templates::Find("Slug_SKETCH")), PrefabId("Slug_SKETCH"));
    // Slug asks for a sketch and gets a second template, Slug_SKETCH, with an id of its own.
    // Pellet doesn't ask, so there must be none.
    EXPECT_FALSE(Templates::Has("Pellet_SKETCH"));

    // A new template takes the name that Pellet gave up. Its id would be worked out from "Shot"
    // just like Pellet's, so the two clash although their names differ.
    Write("shot.yaml", "template: Shot\nextends: Bullet\n");
    Library library(folder, description);
    // Pellet is read back from the opened bundle and Shot is built just now, so the check sees
    // both as finished documents.
    CheckTemplates(library,
                   {{"Pellet", *Bundles::ReadJson("template", "Pellet")}, {"Shot", Build("shot.yaml").at(0).value}},
                   faults);
    EXPECT_EQ(faults.list,
              std::vector<std::string>{"the templates 'Pellet' and 'Shot' have the same id: rename the newer one"});
}

// A document with addTo changes a template or scene that stands in another file. With "numbers+"
// it lengthens a list, where plain "numbers" would put a new list in its place.
TEST_F(ContentTest, ThingsAddThemselvesToTemplatesAndScenes) {
    Write("base.yaml", R"(
template: Shelf
components: {Part: {numbers: [1]}}
--- {template: OtherShelf, extends: Shelf, components: {Part: {numbers: [7]}}}
--- {scene: Hall, objects: {Shelf: {template: Shelf}}}
)");
    Write("b.yaml", "addTo: Shelf\ncomponents: {Part: {numbers+: [3], thing: Vase}}\nchildren: {Vase: {}}\n");
    // Written after b.yaml, but its 2 must still come before the 3 from there.
    Write("a.yaml", "addTo: Shelf\ncomponents: {Part: {numbers+: [2]}}\n---\naddTo: Hall\nchildren: {Door: {}}\n");
    Open({"base.yaml", "a.yaml", "b.yaml"});
    const Ref<Scene> hall = Scenes::Add("Hall");
    const Ref<Part> shelf = hall->Root("Shelf")->GetComponent<Part>();
    EXPECT_EQ(shelf->numbers, (std::vector{1, 2, 3}));
    // The reference and the Vase it names arrive in the same addition, so the child must be there
    // before the name is looked up.
    EXPECT_EQ(shelf->thing, shelf->Object().FindChild("Vase"));
    EXPECT_TRUE(shelf->thing && hall->Root("Door"));
    // The heir writes "numbers" without a plus, so its 7 replaces whatever the Shelf has, with the
    // additions included.
    EXPECT_EQ(Templates::Find("OtherShelf")->GetComponent<Part>()->numbers, std::vector{7});
}

TEST_F(ContentTest, DocumentsThatClashOrLeadNowhereAreRefused) {
    // Lamp with sketch: true would make a template of this very name, which is what the second
    // case runs into.
    Write("good.yaml", "{template: Lamp_SKETCH}\n");
    const std::pair<const char*, const char*> cases[] = {
        {"addTo: Shlef", "there is no template or scene 'Shlef'"},
        {"{template: Lamp, sketch: true}", "Lamp_SKETCH has a document of its own"},
        {"{template: Bad, components: {PrefabInfo: {projectUniquePrefabID: 3}}}", "the builder picks the id"},
        {"{template: Bad, children: {A: {components: {PrefabInfo: {}}}}}", "PrefabInfo belongs on the top object"},
        {"{template: Bad, components: {Part: {count+: 1}}}", "count is no list that can grow"},
    };
    for (const auto& [text, message] : cases) {
        faults.list.clear();
        Write("bad.yaml", text);
        Build("bad.yaml");
        ASSERT_EQ(faults.list.size(), 1u) << text;
        // Looks for a part of the message, as the texts in the table leave out the place in front
        // and, in some cases, more.
        EXPECT_NE(faults.list[0].find(message), std::string::npos) << faults.list[0];
    }
}

// A name may be given once for each kind of document: the scene Lamp doesn't clash with the
// template Lamp. Additions and texts have no name of their own and may stand in any number of
// files.
TEST_F(ContentTest, AllNamesThatAreGivenTwiceAreToldAtOnce) {
    const std::string first = folder / "first.yaml", second = folder / "second.yaml";
    Write("first.yaml", "sound: event:/Ring\n--- {template: Lamp}\n--- {addTo: Hud}\n--- {texts: {}}\n");
    Write("second.yaml",
          "template: Lamp\n--- {scene: Lamp}\n--- {addTo: Hud}\n--- {texts: {}}\n---\nsound: event:/Ring\n");
    // Each entry pairs a file with what it adds to, in the order in which the files were given.
    EXPECT_EQ(ReadAdditions({first, second}), Json::array({{first, "Hud"}, {second, "Hud"}}));
    RefuseNamesGivenTwice({first, second}, faults);
    EXPECT_EQ(
        faults.list,
        (std::vector{second + ":1: there is another template 'Lamp' in " + first + ":2: rename one of them",
                     second + ":6: there is another sound 'event:/Ring' in " + first + ":1: rename one of them"}));
}

// A cell of a page with an opening on three sides, a platform, spikes and two marks.
constexpr const char* kRoom = R"(
room: W01_Room_11_00_01
look: Plain
secrets: Left
marks:
  L: {template: Lamp, at: [0, 1]}
drawing: |
  ################    ###############
  ################    ###############
  ##                               ##
  ##                               ##
  ##                               ##
  ##                               ##
  ##                 ####          ##
                     ####
                      ##
             ===
  ##======                  =======##
  ##                               ##
  ##         ===                   ##
  ##                        ===    ##
  ##                               ##
  ##  S    ^^^        L            ##
  ###################################
  ###################################
)";

// Works on its own copy and applies the changes in order, each to the first place where the old
// text stands, so a later one sees what an earlier one wrote. Text that isn't found makes replace
// throw std::out_of_range.
std::string Edited(std::string text, std::initializer_list<std::pair<std::string_view, std::string_view>> changes) {
    for (const auto& [old, changed] : changes) text.replace(text.find(old), old.size(), changed);
    return text;
}

// Follows the unchanged room from its catalogue line to the walls in the scene. The origin is the
// middle of the drawing, a column is 1 unit wide and a row 1.5 units high.
TEST_F(ContentTest, ADrawnRoomGetsItsGeometryOpeningsAndCatalogueLine) {
    WriteLooks();
    Write("room.yaml", kRoom);
    std::vector<Built> built = Build("room.yaml");
    EXPECT_EQ(faults.list, std::vector<std::string>());
    ASSERT_EQ(built.size(), 2u);
    // 35 columns and 18 rows of 1.5 units give 35*27. The left and right openings take the 8th to
    // 10th row, from 3 down to -1.5, so their middle is at 0.75. The gap in the ceiling spans
    // columns 17 to 20: its middle is 18.5 - 18 = 0.5, at the top edge 13.5.
    EXPECT_EQ(built[0].value, "W01_Room_11_00_01*0*0*35*27*0*0*SecretsLeft*3*Left*-16*0.75*Right*16*0.75*Up*0.5*13.5"
                              "*0");

    Open({"looks.yaml", "room.yaml"});
    Scenes::Add("W01_Room_11_00_01");
    Ref<Part> lamp = FindFirst<Part>();
    // L stands in column 21, so x is 21 - 18 = 3. The floor of its row is at 13.5 - 16 * 1.5 =
    // -10.5, and its own "at: [0, 1]" lifts it to -9.5. S in column 5 gets -13 and stays on the
    // floor.
    EXPECT_EQ(lamp->Object().Position(), Vec3(3, -9.5f));
    EXPECT_EQ(FindObject("SpawnPoint_01")->Position(), Vec3(-13, -10.5f));
    EXPECT_EQ(FindObject("F2d_OneWay_01")->layer, 14);

    // Without its openings the room is closed by straight walls: what is inside stays inside.
    Ref<TerrainPath> walls = FindObject("F2d_Blockades")->GetComponent<TerrainPath>();
    // Skips the bar after "drawing:" and the line break behind it. Just the indices of the
    // openings' vertices are taken from this drawing, so it must be the same one that the walls in
    // the scene were built from.
    const RoomDrawing drawing(std::string_view(kRoom).substr(std::string_view(kRoom).find('|') + 2));
    EXPECT_TRUE(walls->Contains({0, -12})); // rock
    EXPECT_FALSE(walls->Contains({20, 1})); // the way out on the right
    std::vector<int> openings;
    for (const auto& opening : drawing.openings)
        openings.insert(openings.end(), opening.vertices.begin(), opening.vertices.end());
    EXPECT_EQ(openings.size(), 12u);
    walls->RemoveVertices(openings);
    walls->Rebuild();
    // These points lie in the three former openings or beyond them, and now count as rock. The
    // ones in the next line lie just inside: the side walls begin at 15.5 and the ceiling at 10.5.
    for (Vec2 closed : {Vec2(20, 1), Vec2(16, 1), Vec2(-16, 1), Vec2(0, 12)}) EXPECT_TRUE(walls->Contains(closed));
    for (Vec2 open : {Vec2(15, 1), Vec2(-15, 1), Vec2(0, 10)}) EXPECT_FALSE(walls->Contains(open));
}

// Both marks stand in the same row, but 'a' has a slope beside and below it and 'b' has flat rock
// below. Taking the floor from the row alone would put them at the same height, with 'a' inside
// the slope.
TEST(RoomDrawingTest, AMarkAtASlopeStandsOnItAndNotInIt) {
    const RoomDrawing room("############\n"
                           "#          #\n"
                           "#          #\n"
                           "#~~        #\n"
                           "###~~a   b #\n"
                           "#####~~#####\n"
                           "############\n");
    EXPECT_GT(room.marks.at(0).position.y, room.marks.at(1).position.y + 0.3f);
}

TEST(RoomDrawingTest, NothingIsLeftOfAWalledUpOpeningUnderALongFlatCeiling) {
    const RoomDrawing drawing("####################\n"
                              "                    \n"
                              "                    \n"
                              "                    \n"
                              "##                ##\n"
                              "####################\n");
    std::set<int> removed;
    for (const auto& opening : drawing.openings) removed.insert(opening.vertices.begin(), opening.vertices.end());
    // The 20 columns reach from -10 to 10 and the rock at the sides is 2 thick, so its inner edges
    // are at -8 and 8. A vertex further out that isn't among the removed ones would be a remnant
    // of an opening.
    for (int i = 0; i < std::ssize(drawing.walls); ++i)
        EXPECT_TRUE(removed.contains(i) || std::abs(drawing.walls[size_t(i)].x) <= 8) << drawing.walls[size_t(i)].x;
}

// The second room has no drawing of its own: it takes the first one's, turned left to right, with
// other walls and lamps. The changes give the first room a platform F, a rock R, a thing M that
// moves along path 1, and two groups of variants.
TEST_F(ContentTest, ATwinIsTheMirroredRoomInAnotherLookWithItsVariantsAndPaths) {
    WriteLooks();
    Write("room.yaml", Edited(kRoom, {{"marks:", "variants: {Pit: [FM, R, \"\"], Guards: [L, \"\"]}\nmarks:\n"
                                                 "  F: \"=\"\n  R: \"#\"\n  M: {name: Lift, path: \"1\"}\n  P: Spot"},
                                      {"at: [0, 1]", "at: [2, 1]"},
                                      {"##         ===              ", "##  M   1  ===  FFF  RR    P"}}) +
                           "--- {room: W02_Room_11_00_01, like: W01_Room_11_00_01, look: Rich, mirror: true}\n");
    Open({"looks.yaml", "room.yaml"});
    Scenes::Add("W02_Room_11_00_01");
    // The lamp belongs to the group Guards and the path to the group Pit, so the search must take
    // in objects that are switched off.
    const Ref<Part> lamp = FindFirst<Part>(Inactive::Include);
    EXPECT_EQ(lamp->label, "chandelier");
    // The mark's offset of 2 is mirrored with it: 3 + 2 = 5 becomes -5. In the same way the 1 in
    // column 9, at 9 - 18 = -9, becomes 9.
    EXPECT_EQ(lamp->Position(), Vec3(-5, -9.5f));
    EXPECT_EQ(FindFirst<PathDefinition>(Inactive::Include)->Points.at(1)->Position(), Vec3(9, -6));
    EXPECT_FALSE(FindFirst<PackageProxy>()); // until the page puts a package there

    const Ref<SceneObject> pit = FindObject("Pit");
    // One child for each entry of Pit, even for the empty one.
    ASSERT_EQ(pit->ChildCount(), 3);
    // FFF fills columns 17 to 19 around the middle column 18, so mirroring leaves it from -1.5 to
    // 1.5. RR in columns 22 and 23 reaches from 3.5 to 5.5 and moves to the other side.
    EXPECT_EQ(pit->Child(0)->GetComponentInChildren<TerrainPath>(kInactiveToo)->vertices,
              (std::vector<Vec2>{{-1.5f, -4.5f}, {1.5f, -4.5f}}));
    EXPECT_TRUE(pit->Child(1)->GetComponentInChildren<TerrainPath>(kInactiveToo)->Contains({-4.5f, -5}));

    // Only groups that change the ways multiply the variants that must be proved.
    Library library(folder, description);
    const RoomPlan plan(library, *library.Find("room", "W02_Room_11_00_01"), faults);
    // The drawn room says "secrets: Left", and the mirror turns that round as well.
    EXPECT_TRUE(plan.IsSecretPossible(RoomDrawing::Side::Right));
    EXPECT_FALSE(plan.IsSecretPossible(RoomDrawing::Side::Left));
    std::vector<std::string> variants;
    // The predicate says which things matter for the ways, here those with a path. Guards has just
    // the lamp, so the three entries of Pit are left instead of 3 * 2 = 6 combinations.
    for (const RoomVariant& each : plan.Variants([](const RoomThing& thing) { return !thing.path.empty(); }))
        variants.push_back(Join(each.drawing.floors.size(), each.drawing.islands.size(), each.things.size()));
    // The digits count platforms, islands of rock and things. The drawing has 5 platforms and 1
    // island. F makes it 6 platforms and M adds a thing, R makes it 2 islands, and the empty entry
    // adds nothing.
    EXPECT_EQ(variants, (std::vector<std::string>{"614", "523", "513"}));
}

// Each case spoils one spot of a good room and expects one fault with its exact text and line.
TEST_F(ContentTest, FaultsInARoomTellTheLine) {
    WriteLooks();
    struct Case {
        const char *old, *changed;
        int line;
        const char* message;
    };
    const Case cases[] = {
        {"S    ^", "S   ?^", 23, "'?' stands for nothing: say under marks what it is"},
        {"L     ", "      ", 6, "the drawing has no 'L': remove it here"},
        {"##         ===   ", "##         ===  ^", 20, "the spikes '^' need rock behind them"},
        {"  ##                               ##", "  ##                               ###", 10,
         "this line is 36 characters wide, the first one only 35"},
        {"  ##                               ##", "  ##                               #", 10,
         "the edge has a hole that leads nowhere: is this line as long as the first one?"},
        {"################    ###############\n  ################    ###############",
         "################    ###############\n  ################ #  ###############", 9,
         "rock in column 18 shuts an opening: leave its way free"},
        {"_11_", "_21_", 2, "this room is 1 by 1 cells: its name must say _Room_11_"},
        {"W01_", "My", 2, "the name of a room must begin with its book: W01_ to W04_"},
        {"################    ###############\n  ################    ###############",
         "######    #########################\n  ######    #########################", 8,
         "the opening in column 9 lies 9.5 columns from the middle of its cell: 6 is the most"},
        {"S    ^", "     ^", 7, "write one 'S' where heroes stand who begin in this room"},
        {"secrets: Left", "bosses: [BossSpider01]", 4, "write a 'B' into the drawing where the boss stands"},
        {"secrets: Left", "variants: {One: [L], Two: [L]}", 4, "'L' belongs to One already: take another letter"},
        {"at: [0, 1]", "path: \"1\"", 6, "the drawing has no '1' for this path"},
        {"template: Lamp, at: [0, 1]", "name: SpawnPoint_Package, at: [0, 5]", 20,
         "in W01_Room_11_00_01 a hero can't get from the opening on the left (line 16, column 1) to whoever waits at "
         "'L' (line 20, column 21): it jumps 4 rows up, and spikes are no floor"},
    };
    for (const Case& each : cases) {
        faults.list.clear();
        Write("room.yaml", Edited(kRoom, {{each.old, each.changed}}));
        Build("room.yaml");
        EXPECT_EQ(faults.list, std::vector{Join(folder.string(), "/room.yaml:", each.line, ": ", each.message)});
    }
}

TEST_F(ContentTest, EverybodyInARoomNeedsAPlaceAndALampACeiling) {
    WriteLooks();
    // The collider is 4 high with its middle 2 above the feet, so the tank fills the space from
    // the ground up to 4. GiantPlace has no collider and refers to the tank, so the room must be
    // measured for whoever may come to stand there. The Chime has a swinging part and must
    // therefore hang from something.
    Write("giant.yaml",
          "template: W02_Tank_01\ncomponents: {Body: {gravityScale: 7}, BoxCollider: {size: [2, 4], offset: [0, 2]}}\n"
          "---\ntemplate: GiantPlace\ncomponents: {ReplaceableEnemy: {replacedEnemyPrefab: $W02_Tank_01}}\n"
          "---\ntemplate: Chime\nat: [0, 1.5]\nchildren: {Bell: {components: {Animator: {controller: Swinging}}}}\n"
          "---\nanimator: Swinging\nstates: {Still: {}}\n");
    struct Case {
        const char *old, *changed, *message;
    };
    // The rock above G in the second case is one row up, 1.5 units over the ground, where the tank
    // needs 4. P in column 30 would need ground from 29 to 31, but the platform below him ends at
    // 29. The Chime in column 6 is fine right under the ceiling and refused further down, and
    // column 18 is in the gap of the ceiling.
    const Case cases[] = {
        {"L            ##", "L  P     G   ##", ""},
        {"##                               ##\n  ##  S    ^^^        L            ##",
         "##                          ###  ##\n  ##  S    ^^^        L        G   ##",
         "in W01_Room_11_00_01 W02_Tank_01 can stand at 'G' (column 30) and would be in the rock: it needs 4 units "
         "above the ground and 2 across"},
        {"L            ##", "L   P G      ##",
         "'G' (column 27) stands in whoever waits at 'P' (column 25): leave 2 columns between them"},
        {"##         ===                   ##", "##         ===               P   ##",
         "whoever waits at 'P' (column 30) would stand in the air: he needs ground for 3 columns"},
        {"##                               ##", "##   C                           ##", ""},
        {"##                 ####          ##", "##   C             ####          ##",
         "'C' (column 6) hangs from nothing: put it right below rock"},
        {"##                               ##", "##               C               ##",
         "'C' (column 18) hangs from nothing: put it right below rock"}, // in an opening
    };
    for (const Case& each : cases) {
        faults.list.clear();
        Write("room.yaml",
              Edited(kRoom, {{"marks:", "marks:\n  G: GiantPlace\n  P: Spot\n  C: Chime"}, {each.old, each.changed}}));
        Build("room.yaml");
        // The marks G, P and C are declared in every case, but each case draws just some of them.
        // The faults about the others are expected and would spoil the count.
        std::erase_if(faults.list, [](const std::string& fault) { return fault.ends_with("remove it here"); });
        ASSERT_EQ(faults.list.size(), *each.message ? 1u : 0u) << each.changed << testing::PrintToString(faults.list);
        if (*each.message) EXPECT_TRUE(faults.list[0].ends_with(each.message)) << faults.list[0];
    }
}

// Values that the game's code takes for granted are refused when content is built, each with a
// remedy. The last case is the counterpart: a trigger is fine on a layer other than Default.
TEST_F(ContentTest, WhatCodeAssumesIsChecked) {
    Write("layers.yaml", "layers: {Default: 0, Player: 2}\nsortingLayers: []\n");
    const std::pair<const char*, const char*> cases[] = {
        {"components: {Firearm: {fireRate: -1}}", "fireRate is below 0: write 0 for one shot a request"},
        {"components: {Firearm: {handHolding: 5}}",
         "handHolding is above 4: write 1 for one hand, 2 for both, 3 for a gun in each"},
        {"components: {Body: {friction: -0.5}}", "friction is below 0: write 0 for what slides along everything"},
        {"components: {Firearm: {ammo: .}, Ammo: {}}",
         "the shots of 'Bad' would not move: give its Firearm a minSpeed and a maxSpeed"},
        {"components: {BoxCollider: {isTrigger: true}}",
         "a trigger on layer Default would be taken for a wall: give 'Bad' another layer"},
        {"components: {CircleCollider: {}}", "only walls and floors may have colliders on layer Default: give 'Bad' "
                                             "another layer or, if it is a wall, the tag Collision"},
        {"{layer: Player, components: {CircleCollider: {isTrigger: true}}}", ""},
    };
    for (const auto& [text, message] : cases) {
        faults.list.clear();
        Write("bad.yaml", Join("template: Bad\n", *text == '{' ? "children:\n  Child: " : "", text, "\n"));
        Build("bad.yaml");
        std::vector<std::string> expected;
        if (*message) expected.push_back(Join(folder.string(), "/bad.yaml:2: ", message));
        EXPECT_EQ(faults.list, expected);
    }
}

// An enemy is refused when its damage source has no row of its own or belongs to another template,
// wherever a room brings it in: as a template, as a replacement or in a list of sources.
TEST_F(ContentTest, AnEnemyThatAContinuedRunWouldLoseOrChangeIsRefused) {
    const auto enemy = [](const char* name, const char* kind) {
        return Join("template: ", name,
                    "\ncomponents:\n  PrefabInfo: {}\n  DamageableObjectEnemy:\n    damageInfo: {source: ", kind,
                    "}\n---\n");
    };
    Write("enemies.yaml", enemy("W02_HeavyGunner_01", "W02HeavyGunner") + enemy("Copy", "W02HeavyGunner") +
                              enemy("Newcomer", "W03SpiderSolo") + enemy("JungleUrn", "DestroyableItem"));
    // Copy shares its source with W02_HeavyGunner_01 and Newcomer's has no template that fits, so
    // both get the same advice. JungleUrn goes through with DestroyableItem.
    const std::string remedy = " would be lost or changed by Save and Continue: give it a DamageSource of its own, and "
                               "that a row in src/common/types/enemy_templates.h";
    const std::tuple<const char*, const char*, std::string> cases[] = {
        {"template: W02_HeavyGunner_01", "", ""},
        {"template: JungleUrn", "", ""},
        {"template: Copy", "enemies.yaml:11: ", "'Copy'" + remedy},
        {"template: Newcomer", "enemies.yaml:17: ", "'Newcomer'" + remedy},
        {"{template: W02_HeavyGunner_01, name: Battery}",
         "room.yaml:4: ", "an enemy with \"Bat\" in its name is never saved: rename 'Battery'"},
        {"components: {ReplaceableEnemy: {replacedEnemyPrefab: $Copy}}", "room.yaml:4: ", "'Copy'" + remedy},
        {"components: {ReplacementInfo: {possibleReplacementList: [{source: W03SpiderSolo}]}}",
         "room.yaml:4: ", "'W03SpiderSolo'" + remedy},
    };
    for (const auto& [object, place, message] : cases) {
        faults.list.clear();
        Write("room.yaml", Join("scene: Cave\nobjects:\n  Thing:\n    ", object, "\n"));
        Build("room.yaml");
        std::vector<std::string> expected;
        if (!message.empty()) expected.push_back(Join(folder.string(), "/", place, message));
        EXPECT_EQ(faults.list, expected) << object;
    }
}

TEST_F(ContentTest, WhateverHurtsNeedsAPortrait) {
    const auto hurts = [](const char* name, const char* type, const char* kind) {
        return Join("---\ntemplate: ", name, "\ncomponents: {", type, ": {damageInfo: {source: ", kind, "}}}\n");
    };
    // Each entry takes 3 lines. A_Blade and Tank share a source, and A_Blade comes first by name
    // and in the file, but the fault must lead to Tank, the enemy itself, whose template line is 6
    // + 2 = 8.
    Write("things.yaml", hurts("A_Blade", "DealDamageOnContact", "W02Tank") +
                             hurts("Bomb", "DealDamageOnContact", "W02LandMine") +
                             hurts("Tank", "DamageableObjectEnemy", "W02Tank") +
                             hurts("Urn", "DamageableObjectEnemy", "DestroyableItem"));
    // Builds both files anew with the given portraits and hands all templates over together, since
    // a missing portrait shows only when the ones that hurt are compared with the children of
    // Portraits.
    const auto check = [&](const char* portraits) {
        Write("portraits.yaml", Join("template: Portraits\nchildren: {NotSet: {}, ", portraits, "}\n"));
        std::map<std::string, Json> templates;
        for (const char* file : {"things.yaml", "portraits.yaml"})
            for (const Built& built : Build(file)) templates[built.name] = built.value;
        Library library(folder, description);
        CheckTemplates(library, templates, faults);
    };
    // A portrait covers the source it is named after and also those it lists, so this one child
    // serves both the tank and the land mine. The Urn's source needs none.
    check("W02Tank: {components: {Portrait: {sources: [W02LandMine]}}}");
    EXPECT_EQ(faults.list, std::vector<std::string>());
    check("W02LandMine: {}");
    ASSERT_EQ(faults.list.size(), 1u);
    EXPECT_TRUE(faults.list[0].starts_with(Join(folder.string(), "/things.yaml:8: "))) << faults.list[0];
    EXPECT_NE(faults.list[0].find("add a child 'W02Tank' to Portraits"), std::string::npos) << faults.list[0];
}

TEST_F(ContentTest, TextsComeFromAllFilesAndEnglishHasEveryOne) {
    Write("languages.yaml", "[en, de]");
    // An entry can hold its languages and further entries side by side: Back inside Menu becomes
    // the text Menu.Back, which shop.yaml then writes with the dot and so gives a second time.
    Write("menu.yaml", "template: Menu\n---\ntexts:\n  Menu: {en: Menu, Back: {en: Don't go, de: Zurück}}\n");
    Write("shop.yaml", "texts:\n  Menu.Back: {en: Away}\n  Buy: {de: Kaufen}\n  Sell: {en: Sell, now}\n");
    const std::string menu = folder / "menu.yaml", shop = folder / "shop.yaml";
    const Json tables = ReadTexts(folder / "languages.yaml", {menu, shop}, faults);
    // Menu and Sell have no German and fall back to English. Buy has no English and is left out,
    // even though its German is there.
    EXPECT_EQ(tables["de"], (Json{{"Menu", "Menu"}, {"Menu.Back", "Zurück"}, {"Sell", "Sell"}}));
    // The first of the two texts is kept, and its straight apostrophe is turned into a curly one.
    EXPECT_EQ(tables["en"]["Menu.Back"], "Don’t go");
    ASSERT_EQ(faults.list.size(), 3u);
    EXPECT_EQ(faults.list[0], shop + ":2: there is another text 'Menu.Back' in " + menu + ":4: remove one of them");
    EXPECT_EQ(faults.list[1], shop + ":3: the text 'Buy' has no English: add 'en: ...'");
    // In "{en: Sell, now}" the comma ends the text, so YAML reads "Sell" and a stray key "now".
    // The fault keeps half a sentence from slipping through.
    EXPECT_TRUE(faults.list[2].ends_with("a text with a comma needs quotes")) << faults.list[2];
}

// Pivots are given in the picture's units with y downwards. They are taken relative to the
// parent's pivot, or to data-origin at the top, then divided by data-scale with y turned round.
TEST_F(ContentTest, AFigureIsATreeOfPartsAtTheirPivots) {
    Write("bat.svg", R"(<svg viewBox="0 0 100 100" data-scale="10" data-origin="50 100">
<g id="wing" data-pivot="30 40" data-parent="body"/><g id="body" data-pivot="50 60" data-grip="50 80"/></svg>)");
    Write("bat.yaml", "template: Bat\nfigure: bat\nchildren: {body/wing: {tag: Soft}}\n");
    Open({"bat.yaml"});
    Ref<SceneObject> bat = Templates::Find("Bat");
    Ref<SceneObject> body = bat->Child(0);
    // From the origin (50, 100) to the pivot (50, 60) it is 40 upwards, and 40 / 10 = 4. The
    // wing's (30, 40) is 20 to the left of the body's pivot and 20 above it, hence (-2, 2).
    EXPECT_EQ(body->LocalPosition(), Vec3(0, 4));
    ASSERT_EQ(body->ChildCount(), 2);
    EXPECT_EQ(body->Child(0)->name, "wing");
    EXPECT_EQ(body->Child(0)->LocalPosition(), Vec3(-2, 2));
    EXPECT_EQ(body->Child(0)->tag, "Soft");
    EXPECT_EQ(body->Child(1)->LocalPosition(), Vec3(0, -2)); // the grip
    Ref<SpriteRenderer> wing = body->Child(0)->GetComponent<SpriteRenderer>(),
                        front = body->GetComponent<SpriteRenderer>();
    EXPECT_EQ(wing->sprite->name, "bat/wing");
    // The wing is a child of the body but stands before it in the file, so it is drawn behind its
    // parent.
    EXPECT_LT(wing->order, front->order); // drawn in the order of the file
}

TEST_F(ContentTest, AFigureCanBeLikeAnotherOne) {
    Write("bat.svg", R"(<svg viewBox="0 0 100 100" data-scale="10" data-origin="50 100">
<g id="wing" data-pivot="30 40" data-parent="body"/><g id="body" data-pivot="50 60"/></svg>)");
    // The new figure writes down just what differs: the wing gets a claw and keeps the pivot and
    // parent it has in the bat, and the fangs are an added part.
    Write("vampire.svg",
          R"(<svg data-like="bat"><g id="wing" data-claw="20 40"/><g id="fangs" data-parent="body"/></svg>)");
    Write("bat.yaml", "template: Vampire\nfigure: vampire\n");
    Open({"bat.yaml"});
    Ref<SceneObject> body = Templates::Find("Vampire")->Child(0);
    ASSERT_EQ(body->ChildCount(), 2);
    EXPECT_EQ(body->Child(0)->LocalPosition(), Vec3(-2, 2));
    // The claw at (20, 40) is measured from the inherited pivot (30, 40): 10 to the left makes -1.
    EXPECT_EQ(body->Child(0)->Child(0)->LocalPosition(), Vec3(-1, 0));
    // Placement comes from the bat, but a part that the new figure draws itself has its picture
    // there too.
    EXPECT_EQ(body->Child(0)->GetComponent<SpriteRenderer>()->sprite->name, "vampire/wing");
    EXPECT_EQ(body->Child(1)->name, "fangs");
}

TEST_F(ContentTest, RememberedObjectsOfARoomHaveNumbersOfTheirOwn) {
    // The class is described by hand with the one field that matters here, since the builder goes
    // by the description.
    description["classes"]["PersistentObject"] = {
        {"abstract", false},
        {"bases", Json::array()},
        {"operations", Json::object()},
        {"fields", {{{"field", "SceneUniqueObjectID"}, {"kind", "number"}, {"name", "int"}}}}};
    // Builds three objects, of which the first has no number, the second has what is passed in and
    // the third has 30, and returns the numbers they end up with.
    auto numbers = [&](const char* second) {
        Write("scene.yaml", Join("scene: Hall\nobjects:\n  A: {components: {PersistentObject: {}}}\n",
                                 "  B: {components: {PersistentObject: ", second, "}}\n",
                                 "  C: {components: {PersistentObject: {SceneUniqueObjectID: 30}}}\n"));
        Json found = Json::array();
        const std::vector<Built> built = Build("scene.yaml");
        for (const Json& object : built.at(0).value["objects"])
            found.push_back(object["components"][0]["fields"]["SceneUniqueObjectID"]);
        return found;
    };
    // Objects without a number go on from the highest one given, in steps of 20: 30 leads to 50
    // and then 70. The given 30 stays as it is.
    EXPECT_EQ(numbers("{}"), (Json{50, 70, 30}));
    EXPECT_EQ(faults.list, std::vector<std::string>());
    numbers("{SceneUniqueObjectID: 45}");
    EXPECT_EQ(faults.list, std::vector<std::string>{folder.string() +
                                                    "/scene.yaml:5: SceneUniqueObjectID 30 of 'C' is too near to 45 of "
                                                    "'B': keep 20 numbers between them"});
}
}
