#include "core/asset_bundle_loader.h"
#include "core/common_elements_loader.h"
#include "core/game_master.h"
#include "core/time_manager.h"
#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "engine/log.h"
#include "engine/time.h"
#include "game_bench.h"
#include "presentation/sound/music_manager.h"
#include "ui/main_menu.h"
#include "ui/ui_root.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {
bool IsOpen() {
    return CommonElementsLoader::wasPersistentElementsLoadingFinished && GameMaster::gm;
}

TEST(BootTest, TheLogoPlaysOutBeforeTheTitle) {
    GameBench game;
    game.Start();
    game.Seconds(1);
    EXPECT_TRUE(FindObject("LoadingScreen"));
    EXPECT_FALSE(GameMaster::gm);
    ASSERT_TRUE(game.Until(IsOpen, 20));
    EXPECT_GE(Time::Now(), 2.4); // half a second of paper, then the logo
    game.Frames(10);
    EXPECT_FALSE(FindObject("LoadingScreen"));
    EXPECT_FALSE(FindObject("LoadingCamera"));
    EXPECT_EQ(GameMaster::gm->GetGameState(), GameMaster::GameState::MainMenu);
    EXPECT_EQ(GameMaster::gm->musicManager->menuStatus, MusicManager::MenuStatus::Active);
    EXPECT_FALSE(GameMaster::gm->isGamePlay());
    EXPECT_EQ(Time::Scale(), 1);

    // Back to the menu later on: everything is there, so no loading screen is seen.
    Scenes::Load("MainMenu");
    EXPECT_FALSE(game.Until([] { return bool(FindObject("LoadingScreen")); }, 0.1f));
    EXPECT_EQ(FindAll<GameMaster>(Inactive::Include).size(), 1u);
}

TEST(BootTest, ARoomStartsAtOnceWithAllThatItNeeds) {
    GameBench game;
    game.Start("W01_Room_11_00_01");
    game.Frames(1);
    ASSERT_TRUE(GameMaster::gm);
    EXPECT_EQ(Scenes::Active().name, "W01_Room_11_00_01");
    EXPECT_TRUE(Scenes::Find("AdditionalW01"));
    EXPECT_TRUE(Scenes::Find("AdditionalW01S01"));
    EXPECT_TRUE(game.Until(GameBench::IsPagePlayed, 1)); // the page around it is loaded meanwhile
    EXPECT_EQ(GameMaster::gm->GetGameState(), GameMaster::GameState::Gameplay);
    EXPECT_TRUE(GameMaster::gm->isGamePlay());
    EXPECT_EQ(AssetBundleLoader::instance->currentlyLoadedWorld, 0);
}

TEST(BootTest, OneWorldIsOpenAtATime) {
    GameBench game;
    Ref<AssetBundleLoader> bundles = SceneObject::Make("Bundles")->AddComponent<AssetBundleLoader>();
    bundles->Initialize({});
    bundles->StartRoutine(bundles->LoadInitialAssets(false));
    EXPECT_EQ(bundles->initialLoadingProgress, 1);
    EXPECT_FALSE(Bundles::Has("scene", "AdditionalW01"));
    bundles->SetCurrentWorld(0);
    EXPECT_TRUE(Bundles::Has("scene", "AdditionalW01"));
    bundles->SetCurrentWorld(1); // has no content yet, which is no more than logged
    EXPECT_FALSE(Bundles::Has("scene", "AdditionalW01"));
}

TEST(BootTest, TheFirstRoomCanBeStartedWithoutKnowingIt) {
    GameBench game;
    game.Start("CommonElements");
    game.Frames(3);
    EXPECT_TRUE(Scenes::Active().name.starts_with("W01_Room_11_00_0"));
    EXPECT_TRUE(Scenes::Find("AdditionalW01")); // also for the second scene in a row
    EXPECT_EQ(FindAll<GameMaster>(Inactive::Include).size(), 1u);
}

TEST(BootTest, MissingAndDamagedPicturesDontKeepAnybodyFromPlaying) {
    GameBench game;
    std::string folder = std::filesystem::temp_directory_path() / Join("torvex-damaged-", getpid());
    std::filesystem::create_directories(folder + "/AssetBundles");
    WriteFile(folder + "/AssetBundles/playeratlas", "not a bundle");
    folders::Set(folder, folders::Saves());
    game.Start();
    EXPECT_TRUE(game.Until(IsOpen, 20));
    CommonElementsLoader::LoadWorldAdditive(0, 0); // its scenes are missing as well
    std::filesystem::remove_all(folder);
}

TEST(BootTest, WhoLosesTheLineIsBackAtTheTitle) {
    GameBench game;
    game.Start("W01_Room_11_00_01");
    game.Seconds(0.5f);
    GameMaster::gm->ForceQuitToMainMenu();
    game.Seconds(0.5f);
    EXPECT_EQ(Scenes::Active().name, "MainMenu");
    EXPECT_EQ(GameMaster::gm->GetGameState(), GameMaster::GameState::MainMenu);
    EXPECT_EQ(UIRoot::Get()->MainMenu()->GetActualPanel(), MainMenu::Panel::Main);
    EXPECT_EQ(Time::Scale(), 1);
}
}
