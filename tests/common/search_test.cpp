/*
 * Builds small families of scene objects from indented text and checks what the search helpers
 * find in them, by name and by component. Results are turned into "parent/name" strings before
 * they are compared, which tells objects of the same name apart. The engine is started and stopped
 * around every test, and the objects stay findable through the scene even where a test drops what
 * Make returns. The last test needs no family: it takes a grid to JSON and back.
 */
#include "common/array2d.h"
#include "common/search.h"
#include "engine/engine.h"
#include "engine/render/sprite_renderer.h"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace {
// A family to search in, written as it is indented; "-" begins what is switched off, "*" what has a picture.
class SearchTest : public testing::Test {
protected:
    void SetUp() override { Engine::Start({.window = false, .seed = 1}); }
    void TearDown() override { Engine::Stop(); }

    static Ref<SceneObject> Make(std::initializer_list<std::string_view> lines) {
        // The path from the root to the latest object, one entry per depth. A line may go at most
        // one level deeper than the line before it, or at() throws.
        std::vector<Ref<SceneObject>> line;
        for (std::string_view text : lines) {
            size_t depth = text.find_first_not_of(' ');
            std::string_view name = text.substr(text.find_first_not_of(" -*"));
            Ref<SceneObject> object = SceneObject::Make(std::string(name), depth ? line.at(depth - 1) : nullptr);
            if (text.find('*') != text.npos) object->AddComponent<SpriteRenderer>();
            if (text.find('-') != text.npos) object->SetActive(false);
            // Drops what belongs to an earlier branch: after "  Lamp" the line " Arm" cuts the
            // path back to Gun, then takes the place below it.
            line.resize(depth);
            line.push_back(object);
        }
        return line.front();
    }
    static std::string NameOf(const Ref<SceneObject>& object) {
        return object ? object->Parent() ? object->Parent()->name + "/" + object->name : object->name : "none";
    }
    static std::string OwnerOf(const Ref<SpriteRenderer>& found) {
        return found ? NameOf(Ref<SceneObject>(found->Object())) : "none";
    }
};

TEST_F(SearchTest, NamesAreFoundDepthFirstBelowTheStart) {
    Ref<SceneObject> top = Make({"Gun", " -Off", "  Lamp", " Arm", "  Gun", "  Lamp", "   Lamp", " Lamp"});
    struct {
        std::string_view name;
        bool contains, activeOnly;
        std::string_view expected;
    } cases[] = {{"Gun", false, false, "Arm/Gun"},  {"Lamp", false, false, "Off/Lamp"},
                 {"Lamp", false, true, "Arm/Lamp"}, {"lamp", false, false, "none"},
                 {"am", true, false, "Off/Lamp"},   {"am", false, false, "none"},
                 {"", true, false, "Gun/Off"},      {"", true, true, "Gun/Arm"}};
    for (const auto& c : cases)
        EXPECT_EQ(NameOf(CommonTools::FindInHierarchy(top, c.name, c.contains, c.activeOnly)), c.expected) << c.name;

    std::vector<std::string> all;
    for (const auto& object : CommonTools::FindAllInHierarchy(top, "Lamp")) all.push_back(NameOf(object));
    // The lamp inside Arm/Lamp is missing because the search doesn't go on below a match. What is
    // switched off counts here.
    EXPECT_EQ(all, (std::vector<std::string>{"Off/Lamp", "Arm/Lamp", "Gun/Lamp"}));
}

TEST_F(SearchTest, ScenesAreSearchedWhereTheyAreSwitchedOn) {
    Make({"-Hidden", " Door"});
    Make({"House", " -Cellar", "  Door", " Hall", "  Door"});
    Make({"Door"});
    // Hidden and Cellar are switched off and hide their doors too; Hall comes before the third
    // family.
    EXPECT_EQ(NameOf(CommonTools::FindObjectInScene(Scenes::Active(), "Door")), "Hall/Door");
    EXPECT_EQ(NameOf(CommonTools::FindObjectInScene(Scenes::Active(), "Hidden")), "none");
    EXPECT_EQ(NameOf(CommonTools::FindObjectInScene(Scenes::Active(), "House")), "House");
}

TEST_F(SearchTest, ComponentsAreFoundInTheFamily) {
    Ref<SceneObject> top = Make({"*Top", " Arm", "  *Hand", " -*Leg"});
    // Hand is a grandchild and Top is the start itself, so neither counts, while Leg does although
    // it is switched off.
    EXPECT_EQ(OwnerOf(CommonTools::GetComponentInChildrenOnly<SpriteRenderer>(top)), "Top/Leg");
    EXPECT_EQ(OwnerOf(CommonTools::GetComponentInHierarchy<SpriteRenderer>(top)), "Arm/Hand");
    EXPECT_EQ(OwnerOf(CommonTools::GetComponentInHierarchy<SpriteRenderer>(top->Child(1))), "none");

    EXPECT_EQ(OwnerOf(CommonTools::GetComponentInParentsOrTheirChildren<SpriteRenderer>(top)), "none");
    EXPECT_EQ(OwnerOf(CommonTools::GetComponentInParentsOrTheirChildren<SpriteRenderer>(top->Child(0))), "Top");
    Ref<SceneObject> room = Make({"Room", " -*Shelf", "  Book", " *Table"});
    EXPECT_EQ(OwnerOf(CommonTools::GetComponentInParentsOrTheirChildren<SpriteRenderer>(room->Child(0)->Child(0))),
              "Room/Shelf");
}

TEST_F(SearchTest, AGridIsStoredColumnByColumn) {
    CommonTools::Array2DWrapper<bool> grid(2, 3);
    grid.At(0, 2) = grid.At(1, 0) = true;
    std::string json = ToJson(grid);
    // A cell lies at x * sizeY + y: (0, 2) is entry 2 and (1, 0) is entry 3.
    EXPECT_EQ(json, R"({"array2DAsList":[false,false,true,true,false,false],"sizeX":2,"sizeY":3})");
    CommonTools::Array2DWrapper<bool> back;
    FromJson(back, Json::parse(json));
    EXPECT_TRUE(back.At(1, 0));
    EXPECT_FALSE(back.At(1, 1));
    // Entry 0 * 3 + 3 exists and belongs to (1, 0), so y must be checked by itself.
    EXPECT_THROW(back.At(0, 3), GameError);
    FromJson(back, Json{{"sizeY", 9}}); // a damaged record
    EXPECT_ANY_THROW(back.At(1, 8));
}
}
