/*
 * Runs the whole game without a window for one test at a time, in steps of a fixed length and with
 * a known seed. A bench starts the engine when it is built and stops it when it goes, putting back
 * the globals that would leak into the next test. Scenes and runs are opened through it, input is
 * pushed through it, and time passes only when a test asks for frames. Waiting is built on Until,
 * which gives up after a limit instead of hanging.
 */
#include "game_bench.h"

#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/profile/storage_module.h"
#include "core/settings/game_options.h"
#include "core/start/common_elements_loader.h"
#include "devtools/quick_start.h"
#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "engine/log.h"
#include "engine/time.h"
#include "engine/ui/reading_time.h"
#include "progression/tutorial.h"
#include "world/world.h"

#include <SDL.h>

#include <cstdlib>
#include <filesystem>

namespace {
// Read once when the program starts, and put back by the destructor after each test.
const float kUsualDanger = GameMaster::EnemiesGlobalDangerFactor;

// SDL's path ends with a separator, so the rest can follow directly. The string belongs to the
// caller and is freed once it has been copied.
std::string ContentFolder() {
    char* beside = SDL_GetBasePath();
    std::string folder = Join(beside, "../content");
    SDL_free(beside);
    return folder;
}

// Other pages, and other luck: TORVEX_SEED=7 .ci/tests
uint64_t OtherSeed() {
    // Without the variable, or with a text that isn't a number, this gives 0 and the tests keep
    // their own seeds. With 7, a bench asked for seed 23 runs with 30.
    const char* seed = std::getenv("TORVEX_SEED");
    return seed ? std::strtoull(seed, nullptr, 10) : 0;
}

// The folder is worked out and emptied only on the first call; later calls return the same path
// and leave the files alone.
std::string SaveFolder() {
    static const std::string folder = [] {
        const std::filesystem::path path = std::filesystem::temp_directory_path() / Join("torvex-bench-", getpid());
        std::filesystem::remove_all(path); // a program that was killed may have had the same number
        return path.string();
    }();
    return folder;
}
}

GameBench::GameBench(Content content, uint64_t seed) : content_(content), seed_(seed + OtherSeed()) {
    hasWholeGame = content == Everything;
    Tutorial::isLeftOut = true;    // a test that wants it says so
    StorageModule::notice.clear(); // that of an earlier test would raise a popup
    StartEngine();
}
// Shared by the constructor and Restart. The seed is the same each time, and the save folder isn't
// emptied, so a restarted game finds what was saved before.
void GameBench::StartEngine() {
    Engine::Start({.contentFolder = ContentFolder(), .saveFolder = SaveFolder(), .window = false, .seed = seed_});
    // Bundles are closed right after the start. Start opens the folder again if a test asks for a
    // scene that isn't known.
    if (content_ == Tables) Bundles::CloseAll();
    CommonElementsLoader::ResetToInitialValues();
    World::additiveElementsLoaded = false;
}
// The engine stops first, so nothing in it still uses the globals or the save folder when they are
// reset and removed.
GameBench::~GameBench() {
    Engine::Stop();
    hasWholeGame = false;
    // Globals outlive the engine, and would reach the next test.
    GameMaster::EnemiesGlobalDangerFactor = kUsualDanger;
    GameOptions::noBloodMode = GameOptions::noBloodModeUserSetting = GameOptions::keepMusicWhileMinimized = false;
    std::filesystem::remove_all(SaveFolder());
}

void GameBench::Restart(std::string_view scene) {
    Engine::Stop();
    StartEngine();
    Start(scene);
}

void GameBench::Start(std::string_view scene) {
    // No name means the game's first scene, by its index.
    if (scene.empty()) return Scenes::Load(0);
    if (!Bundles::Has("scene", scene)) Bundles::OpenFolder(folders::Content() + "/AssetBundles");
    Scenes::Load(scene);
}

// A world must exist already. Time that stands still counts as not played, so a page that has
// loaded but is still paused doesn't pass.
bool GameBench::IsPagePlayed() {
    return World::FindInstance()->isDoneLoading && Time::Scale() != 0;
}

// Works from any state: without a world it first loads a room that has one and gives it two
// frames. It throws if the page doesn't open in time, so a test never goes on with half a page.
void GameBench::StartRun(int book, int page) {
    if (!World::FindInstance()) {
        Start(QuickStart::kQuickestRoom);
        Frames(2);
    }
    // The author would shut the heroes in on their way through the page.
    for (auto& fragment : GameData::FindInstance()->storyFragmentsList) fragment.visited = true;
    QuickStart::NewRun(book, page);
    if (!Until(IsPagePlayed)) throw GameError("the page did not open");
}

// Goes through a full restart, so the run can only come from the save folder. Returns false if
// there is nothing to continue or the page doesn't open in time.
bool GameBench::ContinueRun() {
    Restart(QuickStart::kQuickestRoom);
    Frames(2);
    return QuickStart::Continue() && Until(IsPagePlayed);
}

const DrawnRoom& GameBench::DrawRoom(std::string_view drawing) {
    // A new drawing replaces the former room, so a reference to the old one must not be used
    // afterwards.
    return room_.emplace(drawing);
}
const DrawnRoom& GameBench::Room() const {
    if (!room_) throw GameError("no room is drawn yet");
    return *room_;
}

Ref<SceneObject> GameBench::Put(std::string_view templateName, Vec2 place) {
    return Instantiate(Templates::Find(templateName), place);
}

// Stays pushed until it is called again with 0. Only the first player's actions are remembered,
// and the entry is erased before it is added, so holding twice doesn't list it twice.
void GameBench::Hold(const std::string& action, float amount, int player) {
    Input::Player(player).Push(action, amount);
    if (player != 0) return;
    std::erase(held_, action);
    if (amount != 0) held_.push_back(action);
}
// Waits out the time in which a text is to be read, up to the usual limit of Until, and goes on
// without an error if that runs out.
void GameBench::Read() {
    Until([] { return !ReadingTime::IsRunning(); });
}
void GameBench::Press(const std::string& action, int player) {
    Read();
    Tap(action, player);
}
// Unlike Press, it doesn't wait for reading time. No frame runs here, so the caller must let some
// pass before the effect can be seen.
void GameBench::Tap(const std::string& action, int player) {
    Input::Player(player).Push(action, 1);
    Input::Player(player).Push(action, 0);
}

void GameBench::Frames(int count) {
    while (count-- > 0) Engine::Frame(kFrame);
}
bool GameBench::Until(const std::function<bool()>& condition, float longest) {
    // The condition is checked before each frame, so nothing runs if it holds already, and once
    // more at the end, so the last frame counts too. It may be asked twice in a row and should
    // have no side effects.
    for (int frames = int(longest / kFrame); frames > 0 && !condition(); --frames) Frames(1);
    return condition();
}
