#include "core/game_data.h"
#include "engine/engine.h"
#include "engine/scenes/scene.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include <set>

namespace {
template <class Names, class List> void ExpectNamed(const List& list) {
    for (size_t i = 0; i < list.size(); ++i) EXPECT_EQ(list[i].name, NameOf(Names(i)));
}

// Records are found by their place in the list, so one that slipped would give every player somebody else's.
TEST(ProfileContentTest, RecordsStandInTheirPlaces) {
    std::unique_ptr<char, decltype(&SDL_free)> folder(SDL_GetBasePath(), SDL_free);
    Engine::Start({.contentFolder = std::string(folder.get()) + "../content", .window = false, .seed = 1});
    Ref<GameData> data = Templates::Find("GameData")->GetComponent<GameData>();
    ExpectNamed<GameData::PlayerParameterType>(data->defaultPlayerParameters);
    ExpectNamed<GameData::ChallengeType>(data->challenges);
    ExpectNamed<GameData::AchievementName>(data->achievements);
    ExpectNamed<GameData::PlayerCustomizableType>(data->playerCustomizables);

    std::set<ItemInfo::ItemGroup> groups;
    for (const GameData::BlueprintCollectionStatus& blueprint : data->blueprintsStatusList)
        groups.insert(blueprint.itemGroup);
    EXPECT_EQ(groups.size(), Index(ItemInfo::ItemGroup::NumGroups));
    EXPECT_EQ(data->blueprintsStatusList.size(), groups.size());
    EXPECT_EQ(data->storyFragmentsList.size(), Index(GameData::StoryVariant::EpilogueEntered));
    EXPECT_TRUE(std::ranges::is_sorted(data->heroLevelCostList) && data->heroLevelCostList.at(0) > 0);
    Engine::Stop();
}
}
