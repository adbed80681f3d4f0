/*
 * Starts the game in several ways and checks what is there afterwards: by way of the title,
 * straight into a room, with broken content, and as a program with a command line. Tests of the
 * first kind drive a GameBench inside the test process, where Frames, Seconds and Until move the
 * time on between two looks at the state. The others launch the built torvex through the shell and
 * judge it by its exit status, its output and the files it leaves. IsOpen is the shared sign that
 * loading is over, and Reader records what could be read in each drawn frame.
 */
#include "core/game_master.h"
#include "core/start/asset_bundle_loader.h"
#include "core/start/common_elements_loader.h"
#include "core/time_manager.h"
#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "engine/data/save_folder.h"
#include "engine/log.h"
#include "engine/render/kept_picture.h"
#include "engine/render/painter.h"
#include "engine/render/sprite.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/text.h"
#include "expected_errors.h"
#include "game_bench.h"
#include "npc_windows.h"
#include "presentation/sound/music_manager.h"
#include "run_tools.h"
#include "ui/panels/main_menu.h"
#include "ui/panels/main_panel.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/ui_root.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {
// Callers use GameMaster::gm right after waiting for this, so the loader's flag alone wouldn't do:
// the pointer has to be set, too.
bool IsOpen() {
    return CommonElementsLoader::wasPersistentElementsLoadingFinished && GameMaster::gm;
}

TEST(BootTest, TheLogoPlaysOutBeforeTheTitle) {
    GameBench game;
    game.Start();
    game.Seconds(0.5f);
    // Half a second in, the loading screen must be up while there is no game master yet.
    EXPECT_TRUE(FindObject("LoadingScreen"));
    EXPECT_FALSE(GameMaster::gm);
    ASSERT_TRUE(game.Until(IsOpen, 20));
    EXPECT_GE(Time::Now(), 0.64); // the wait of half a second, then the splash of ink
    EXPECT_LT(Time::Now(), 0.85); // the rest of 1.3 s is for opening the window and for the title's first frames
    // The loading screen and its camera may outlast the moment when IsOpen becomes true, so they
    // get ten frames to go.
    game.Frames(10);
    EXPECT_FALSE(FindObject("LoadingScreen"));
    EXPECT_FALSE(FindObject("LoadingCamera"));
    EXPECT_EQ(GameMaster::gm->GetGameState(), GameMaster::GameState::MainMenu);
    EXPECT_EQ(GameMaster::gm->musicManager->menuStatus, MusicManager::MenuStatus::Active);
    EXPECT_FALSE(GameMaster::gm->isGamePlay());
    EXPECT_EQ(Time::Scale(), 1);

    // Back to the menu later on: everything is there, so no loading screen is seen.
    Scenes::Load("MainMenu");
    // Until is meant to run out here: false says that no check within 0.1 s has found a loading
    // screen.
    EXPECT_FALSE(game.Until([] { return bool(FindObject("LoadingScreen")); }, 0.1f));
    // Switched-off objects are counted as well, so a second game master can't hide by being
    // inactive.
    EXPECT_EQ(FindAll<GameMaster>(Inactive::Include).size(), 1u);
}

// Opens something in the middle of a frame, and notes what can be read whenever the window is drawn.
struct Reader : Drawable {
    // Runs once, in the next Update after it was set.
    std::function<void()> open;
    // Gets one entry for each Draw. The test clears it before it opens something, and needs at
    // least one entry before it calls back().
    std::vector<std::string> seen;
    void Update() override {
        // The exchange empties the member before the call, so the next frame doesn't open the same
        // thing again.
        if (open) std::exchange(open, {})();
    }
    void Draw(Painter&) override {
        // An entry begins with the room's name, so a change of room shows even if all texts stay
        // the same.
        std::string& all = seen.emplace_back(CurrentRoom()->description.name);
        // Texts below the HUD's parent are left out. The red part of the colour is noted besides
        // the words, so a text that is there but still changes its red gives a different entry.
        for (const Ref<Text>& text : UIRoot::Get()->GetComponentsInChildren<Text>())
            if (!text->Object().IsBelow(*Hud()->Object().Parent())) all += Join('\n', text->text, ' ', text->color.r);
    }
};

TEST(BootTest, ScreensComeUpWithAllTheirPicturesAndTexts) {
    GameBench game;
    Engine::Start({.contentFolder = folders::Content(),
                   .saveFolder = folders::Saves(),
                   .width = 320,
                   .height = 180,
                   .window = true,
                   .seed = 1});
    game.Start();
    // The flag alone comes too early for this test: the loading screen must be gone and the
    // picture whole before the atlases are looked at.
    const auto isTitleSeen = [] { return IsOpen() && !FindObject("LoadingScreen") && Renderer::IsPictureWhole(); };
    ASSERT_TRUE(game.Until(isTitleSeen, 20));
    // The title must do with its own atlas: nothing of "core" may be loaded when it is first seen.
    // The menus follow while the title stands, and all of "core" must be there once a run has
    // started.
    EXPECT_EQ(Atlases::Progress("loadingatlases.title"), 1);
    EXPECT_EQ(Atlases::Progress("core"), 0);
    EXPECT_TRUE(game.Until([] { return Atlases::Progress("core.menus") == 1; }, 20));
    EXPECT_EQ(Atlases::Progress("core/"), 0);
    EXPECT_EQ(Atlases::Progress("loadingatlases.splash"), 0); // nobody sees it again
    game.StartRun(0, 1);
    EXPECT_EQ(Atlases::Progress("core"), 1);

    static const ClassRegistration<Reader> registered("TestReader");
    const Ref<Reader> reader = SceneObject::Make("Reader")->AddComponent<Reader>();
    // The second way below goes to another room, and the reader has to live through that to go on
    // noting.
    KeepAcrossScenes(reader->Object());
    const auto armourer =
        PutBesideHero(game, *std::ranges::find(kNpcWindows, std::string_view("Armorer"), &NpcWindow::name));
    const std::vector<World::Room> rooms = RunTools::TheWorld().RoomsOfGrid();
    const World::Room roomOfBoss = *std::ranges::find_if(rooms, [](const auto& room) { return room->HasBoss(); });
    // One way opens a window over the room, the other changes the room itself.
    const std::function<void()> ways[] = {[&] { armourer->OpenPackage(); },
                                          [&] { RunTools::TheWorld().GoTo(roomOfBoss); }};
    for (const auto& open : ways) {
        // Gives the reader frames to draw, so that its last entry is the state before anything is
        // opened.
        game.Frames(2);
        const std::string before = reader->seen.back();
        reader->seen.clear();
        reader->open = open;
        game.Frames(8);
        // Drops the frames from before the change. What is first then is the first new sight, and
        // it must equal the last: old, old, new, new passes, while old, half, new fails because
        // half differs from new. If nothing has changed, at(0) throws and the test fails.
        std::erase(reader->seen, before);
        EXPECT_EQ(reader->seen.at(0), reader->seen.back());
        // A window left open would be part of what the next way starts from.
        if (const auto window = InteractableItemUI::Shown()) window->ExitUI();
        game.Until(GameBench::IsPagePlayed, 1);
    }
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
    // Worlds are counted from 0 here, so the one whose scenes begin with W01 is number 0.
    EXPECT_EQ(AssetBundleLoader::instance->currentlyLoadedWorld, 0);
}

TEST(BootTest, OneWorldIsOpenAtATime) {
    GameBench game;
    Ref<AssetBundleLoader> bundles = SceneObject::Make("Bundles")->AddComponent<AssetBundleLoader>();
    bundles->Initialize({});
    // No frame runs before the next line, so the routine has to reach its end within this call.
    bundles->StartRoutine(bundles->LoadInitialAssets(false));
    EXPECT_EQ(bundles->initialLoadingProgress, 1);
    EXPECT_FALSE(Bundles::Has("scene", "AdditionalW01"));
    bundles->SetCurrentWorld(0);
    EXPECT_TRUE(Bundles::Has("scene", "AdditionalW01"));
    bundles->SetCurrentWorld(1); // has no content yet, which is no more than logged
    // The world before is closed even though the new one brings nothing.
    EXPECT_FALSE(Bundles::Has("scene", "AdditionalW01"));
}

TEST(BootTest, TheFirstRoomCanBeStartedWithoutKnowingIt) {
    GameBench game;
    game.Start("CommonElements");
    game.Frames(3);
    // The last digit is left open, as more than one room may come first.
    EXPECT_TRUE(Scenes::Active().name.starts_with("W01_Room_11_00_0"));
    EXPECT_TRUE(Scenes::Find("AdditionalW01")); // also for the second scene in a row
    EXPECT_EQ(FindAll<GameMaster>(Inactive::Include).size(), 1u);
}

TEST(BootTest, MissingAndDamagedPicturesDontKeepAnybodyFromPlaying) {
    ExpectedErrors errors{"is missing"};
    GameBench game;
    // The process number keeps test runs at the same time out of each other's folder.
    std::string folder = std::filesystem::temp_directory_path() / Join("torvex-damaged-", getpid());
    std::filesystem::create_directories(folder + "/AssetBundles");
    // This one file is there but can't be read as a bundle, while the rest of the content is
    // missing, so both kinds of trouble meet in one start.
    WriteFile(folder + "/AssetBundles/playeratlas", "not a bundle");
    // Has to come before Start, which then finds this folder as its content.
    folders::Set(folder, folders::Saves());
    game.Start();
    EXPECT_TRUE(game.Until(IsOpen, 20));
    // Nothing is checked after this call: it is enough that it returns.
    CommonElementsLoader::LoadWorldAdditive(0, 0); // its scenes are missing as well
    std::filesystem::remove_all(folder);
}

TEST(BootTest, TheProgramFailsAndNamesTheFileWhenItsCoreContentIsCut) {
    namespace fs = std::filesystem;
    // The link names the running test itself. Two steps up lead from /b/tests/run to /b, where
    // torvex and its content lie.
    const fs::path built = fs::read_symlink("/proc/self/exe").parent_path().parent_path();
    const fs::path folder = built / Join("cut-", getpid()); // the program looks for its content beside itself
    fs::create_directories(folder / "content");
    // A hard link gives the program a path of its own in this folder, while a symbolic link would
    // be resolved to the built one. It needs the same file system, which is why the folder lies
    // below the built one.
    fs::create_hard_link(built / "torvex", folder / "torvex");
    const std::string whole = ReadFile(built / "content/core.bundle").value();
    WriteFile(folder / "content/core.bundle", whole.substr(0, whole.size() / 2));
    // The status would also differ from 0 if the shell couldn't enter the folder, so the log is
    // checked as well.
    EXPECT_NE(std::system(
                  Join("cd ", folder, " && SDL_VIDEODRIVER=offscreen ./torvex --frames 2 --saves . >log 2>&1").c_str()),
              0);
    const std::string log = ReadFile(folder / "log").value_or("");
    // The line break in the text sought makes sure that the file's name ends its line and that
    // advice follows.
    EXPECT_NE(log.find("content/core.bundle\nInstall"), log.npos) << log;
    fs::remove_all(folder);
}

TEST(BootTest, ASecondGameEndsOrIsForPracticeAndLeavesTheProgressAlone) {
    namespace fs = std::filesystem;
    const fs::path built = fs::read_symlink("/proc/self/exe").parent_path().parent_path();
    const fs::path saves = fs::temp_directory_path() / Join("torvex-second-", getpid());
    // The lock is held by the test process while each program below runs.
    ASSERT_TRUE(LockFolder(saves)); // as the first game does
    for (const char* practice : {"", " --room W01_PracticeRoom_Flat", " --boss W01BossNest --mode Easy"}) {
        const std::string line = Join("SDL_VIDEODRIVER=offscreen ", built / "torvex", " --frames 2 --saves ", saves);
        // For the empty text *practice is the closing zero, so the right side is false and the
        // program must fail. For the two others it is true and the status must be 0.
        EXPECT_EQ(std::system((line + practice + " >/dev/null 2>&1").c_str()) == 0, *practice != 0) << practice;
        // Looked at after each run, so whatever a program writes there is blamed on its own
        // command line.
        EXPECT_TRUE(fs::is_empty(saves)) << practice;
    }
    fs::remove_all(saves);
}

TEST(BootTest, AWrongCommandLineFailsAndSaysWhatIsRight) {
    const std::filesystem::path built = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
    for (const auto& [line, answer] :
         {std::pair{"--server --frames 3", "--server needs a value: HOST[:PORT]"},
          {"--room-server 99999", "'99999' is no port"},
          {"--self-play --mode Difficult", "Easy Normal Hard Harder TimeShift RhythmBased"},
          {"--self-play --mode RhythmBased --book 4", "RhythmBased has no epilogue"},
          {"--frames 2 --mode Easy", "--mode goes with --boss"},
          {"--frames 2 --boss W01BossNest --room W01_PracticeRoom_Range", "leave out --room or --boss"},
          {"--frames 2 --room Nowhere", " W01_PracticeRoom_Range "},
          {"--frames 2 --picture /nowhere/picture.png", "picture.png wasn't saved"},
          {"--describe-classes /proc/classes.json", "Can't write /proc/classes.json"}}) {
        // Errors are joined to the normal output, so the answer is found on whichever of the two
        // it is printed.
        FILE* program = popen(Join("SDL_VIDEODRIVER=offscreen ", built / "torvex", " ", line, " 2>&1").c_str(), "r");
        std::string text;
        // An int holds EOF apart from all 256 values of a byte. Reading to the end also lets the
        // program write everything before pclose waits for it.
        for (int letter; (letter = std::fgetc(program)) != EOF;) text += char(letter);
        EXPECT_NE(pclose(program), 0) << line;
        EXPECT_NE(text.find(answer), text.npos) << line << ": " << text;
    }
}

TEST(BootTest, WhoLosesTheLineIsBackAtTheTitle) {
    GameBench game;
    game.Start("W01_Room_11_00_01");
    game.Seconds(0.5f);
    game.Press("Pause");
    game.Seconds(0.5f);
    const SceneObject& pause = UIRoot::Get()->PauseMenuPanel()->Object();
    ASSERT_TRUE(pause.IsActive());
    // The way back starts with the pause menu open, so the menu, the time scale and the game state
    // all have to be put right by this one call.
    GameMaster::gm->ForceQuitToMainMenu();
    game.Seconds(0.5f);
    EXPECT_FALSE(pause.IsActive());
    EXPECT_TRUE(UIRoot::Get()->MainPanel()->Object().IsActive());
    EXPECT_TRUE(EventSystem::Current());
    EXPECT_EQ(Scenes::Active().name, "MainMenu");
    EXPECT_EQ(GameMaster::gm->GetGameState(), GameMaster::GameState::MainMenu);
    EXPECT_EQ(UIRoot::Get()->MainMenu()->GetActualPanel(), MainMenu::Panel::Main);
    EXPECT_EQ(Time::Scale(), 1);
}
}
