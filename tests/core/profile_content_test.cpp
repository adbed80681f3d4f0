/*
 * Starts the engine without a window on the content folder beside the program's own, and checks
 * the data found there. One test reads the lists in the GameData template itself, the other adds a
 * scene and looks at the living component after a frame. The engine is started and stopped around
 * each test, so neither sees what the other has done.
 */
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "engine/engine.h"
#include "engine/log.h"
#include "engine/scenes/scene.h"
#include "hero/platformer_character_2d.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include <set>

namespace {
// The list sets the length of the loop: entry 3 has to carry the name that NameOf gives for value
// 3.
template <class Names, class List> void ExpectNamed(const List& list) {
    for (size_t i = 0; i < list.size(); ++i) EXPECT_EQ(list[i].name, NameOf(Names(i)));
}

// With the game's own content, as it was built last.
class ProfileContentTest : public testing::Test {
protected:
    void SetUp() override {
        // SDL hands over this string and expects it back through SDL_free. The path ends with a
        // separator, so "../content" can follow directly.
        std::unique_ptr<char, decltype(&SDL_free)> folder(SDL_GetBasePath(), SDL_free);
        Engine::Start({.contentFolder = std::string(folder.get()) + "../content", .window = false, .seed = 1});
    }
    void TearDown() override {
        // The listener writes to a string local to its test, which is gone by now, so it has to go
        // before stopping can log anything.
        StopListeningToLog();
        Engine::Stop();
    }
};

// Records are found by their place in the list, so one that slipped would give every player somebody else's.
TEST_F(ProfileContentTest, RecordsStandInTheirPlaces) {
    Ref<GameData> data = Templates::Find("GameData")->GetComponent<GameData>();
    ExpectNamed<GameData::PlayerParameterType>(data->defaultPlayerParameters);
    ExpectNamed<GameData::ChallengeType>(data->challenges);
    ExpectNamed<GameData::AchievementName>(data->achievements);
    ExpectNamed<GameData::PlayerCustomizableType>(data->playerCustomizables);

    std::set<ItemGroup> groups;
    for (const GameData::BlueprintCollectionStatus& blueprint : data->blueprintsStatusList)
        groups.insert(blueprint.itemGroup);
    // Together the two sizes rule out gaps and doubles: a group listed twice makes the list longer
    // than the set.
    EXPECT_EQ(groups.size(), Index(ItemGroup::NumGroups));
    EXPECT_EQ(data->blueprintsStatusList.size(), groups.size());
    EXPECT_EQ(data->storyFragmentsList.size(), Index(GameData::StoryVariant::EpilogueEntered));
    // With the costs in rising order, a first one above zero means that no level is free.
    EXPECT_TRUE(std::ranges::is_sorted(data->heroLevelCostList) && data->heroLevelCostList.at(0) > 0);
}

TEST_F(ProfileContentTest, TheProfileIsThereWhenTheManagersAre) {
    std::string errors;
    ListenToLog([&](LogLevel level, const std::string& text) {
        if (level == LogLevel::Error) errors += text + "\n";
    });
    SceneObject::Make("BuildVersion")->AddComponent<BuildVersion>();
    Scenes::Add("PersistentElements");
    Engine::Frame(0.02f);
    Ref<GameData> data = GameData::FindInstance();
    EXPECT_TRUE(data->wasStartCalled);
    EXPECT_EQ(data->trapRemovalMode, GameData::TrapRemovalMode::Remove87Evenly);
    EXPECT_EQ(data->sessionData->players.size(), 2u);
    EXPECT_EQ(data->getCurrentLevelUpCost(), data->heroLevelCostList[0]);
    EXPECT_TRUE(GameData::HasSomethingToUnlock(1));
    data->sessionData->ModifyHP(data->sessionData->player, 0);
    EXPECT_EQ(data->sessionData->player->playerData.MaxHealth, 100);
    EXPECT_EQ(errors, "");
}
}
